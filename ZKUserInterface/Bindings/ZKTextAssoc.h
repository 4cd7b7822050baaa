#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"
#include "ZKUserInterface/Text/ZKTextViewDelegate.h"

/// Shows a text of the selected objects in a text view. What the user types is written when he ends editing.
class ZKTextAssoc : public ZKAssociation, public ZKTextViewDelegate {
    ZK_OBJECT(ZKTextAssoc, ZKAssociation)
public:
    ZKTextAssoc() { setMultipleSelectionSupported(true); }

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    void subjectChanged() override;
    bool isEditable() override;
    void beginEditing() override;
    /// Whether every change is written at once.
    void setTakesValuesContinuously(bool takes) { _takeValuesContinuously = takes; }
    /// Marks a text that the model would refuse.
    virtual void validateText();

    bool textShouldEndEditing(ZKTextView* view, ZKDictionary** errorInfo) override;
    void textDidChange(ZKTextView* view) override;

private:
    ZKTextView* getTextView() const;
    bool showText(ZKTextView* textView);
    void writeText(ZKTextView* textView);

    bool _wasEditable = false; ///< before there was a connection
    bool _takeValuesContinuously = false;
};
