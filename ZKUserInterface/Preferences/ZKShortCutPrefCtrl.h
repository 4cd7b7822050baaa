#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"
#include "ZKUserInterface/Tables/ZKOutlineViewDataSource.h"

class ZKShortCutTableView;

/// The page of the preferences on which the user gives actions their keys: he selects an action and presses the key.
class ZKShortCutPrefCtrl : public ZKPreferenceController, public ZKOutlineViewDataSource {
    ZK_OBJECT(ZKShortCutPrefCtrl, ZKPreferenceController)
public:
    /// Of the files that keys are exported to. Without one there are none.
    static void setFileType(ZKFileType* fileType);

    ZKSize getSizeForWidth(float width, float height) override { return {width, 300}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void updateControls() override { reloadData(); }
    void reloadData();

    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    /// Every key that is pressed in the table.
    void handleEvent(ZKEvent* event) override;

    ZKList* getChildrenOfItem(ZKOutlineView* outlineView, ZKObject* item) override;
    ZKObject* getObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) override;

private:
    void createTable(ZKWindow* window, ZKRect frame);
    void createOptionsButton(ZKWindow* window, ZKRect place);
    ZKString* getSelectedActionName();
    bool mayTakeKey(ZKEvent* key);
    /// Null takes the action's key away.
    void assignKeyToSelectedAction(ZKEvent* key);
    void keysDidChange();
    void importKeys();
    void exportKeys();
    void resetKeys();

    ZKRef<ZKShortCutTableView> _tableView;
    ZKRef<ZKScrollView> _scrollView;
    ZKRef<ZKPullDownButton> _optionsButton;
};
