#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Text/ZKTextViewDelegate.h"

/// Shows a value of the selected objects in a control, and writes back what the user makes of it. A value that the
/// model refuses does not stay in the control.
class ZKControlAssoc : public ZKAssociation, public ZKTextViewDelegate {
    ZK_OBJECT(ZKControlAssoc, ZKAssociation)
public:
    void initObject() override;

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    void subjectChanged() override;
    bool isAffectedByKeyPath(ZKString* keyPath) override;
    bool isEditable() override;
    void beginEditing() override;
    void performAction(ZKAction* action) override;

    bool textShouldEndEditing(ZKTextView* view, ZKDictionary** errorInfo) override;
    void textDidBeginEditing(ZKTextView* view) override;
    void textDidChange(ZKTextView* view) override;
    void textDidCancelEditing() override;

private:
    ZKControl* getControl() const;
    bool takesActions() const;
    void showLimits(ZKControl* control);
    void showValue(ZKControl* control, ZKObject* value);
    bool isOnlyLookedAt(ZKTextField* field, ZKDisplayGroup* group);
    void writeValue(ZKControl* control);
};
