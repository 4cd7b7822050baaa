#pragma once

#include "ZKUserInterface/Bindings/ZKAssociation.h"

/// Lets the user choose values by a combo box, which may be a text, the number of an item, an object or several (see
/// ZKComboBox::Mode). "objects", "titles" or "title" say what the items are.
class ZKComboBoxAssoc : public ZKAssociation {
    ZK_OBJECT(ZKComboBoxAssoc, ZKAssociation)
public:
    void loadItems();

    ZKString* getDisplayName() override;
    bool canBindObject(ZKObject* object) override;
    ZKList* getAspects() override;
    ZKList* getAspectKinds() override;
    void establishConnection() override;
    void breakConnection() override;
    void subjectChanged() override;
    void performAction(ZKAction* action) override;

private:
    ZKComboBox* getComboBox() const;
    void addItem(ZKObject* title, ZKObject* object);
    void addObjects();
    void addTitles();
    void addPotentialValues();

    bool isSelectionEditable();
    bool showValue(ZKComboBox* comboBox);
    void showText(ZKComboBox* comboBox);
    void selectGlobalIDs(ZKComboBox* comboBox, ZKList* globalIDs);
    void writeValue(ZKComboBox* comboBox);
    void writeSelectedObjects(ZKComboBox* comboBox);

    bool _shouldResetComboBoxOnSubjectChanged = true;
    bool _hasLoadedItems = false;
    ZKRef<ZKObject> _refusedValue; ///< the last one that cannot be shown as a text
};
