#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"

/// Lets the user choose a value by a pop-up button. What is bound says what the value is:
///
///     "value"                 the number of the chosen item
///     "titles"                its title
///     "value" and "objects"   one of these objects, whose titles are the items
class ZKPopUpButtonAssoc : public ZKAssociation {
    ZK_OBJECT(ZKPopUpButtonAssoc, ZKAssociation)
public:
    /// A first item for no object.
    virtual bool includesEmptyItem() { return true; }
    virtual ZKString* getEmptyItemTitle();

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    void subjectChanged() override;
    void performAction(ZKAction* action) override;

protected:
    ZKPopUpButton* getPopUpButton() const;
    static ZKString* getChangeActionName();
    void forgetObjects() { _cachedObjects = nullptr; }

private:
    struct Choice;

    bool showChosenItem(ZKPopUpButton* button);
    void showObjects(ZKPopUpButton* button);
    Choice getChoice();
    void selectObject(ZKPopUpButton* button, ZKObject* object);
    ZKObject* getChosenValue(ZKPopUpButton* button);
    ZKObject* getChosenObject(ZKPopUpButton* button);

    ZKRef<ZKList> _cachedObjects; ///< those of the items
    bool _isUpdating = false;
};
