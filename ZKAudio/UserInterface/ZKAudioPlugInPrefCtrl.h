#pragma once

#include "ZKUserInterface/Preferences/ZKPreferenceController.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

#include <array>

class ZKAudioPlugInDescription;

/// All known plug-ins, and which of them menus offer. The user chooses where those of others lie, has them tested once
/// more, and reads what a test has printed.
class ZKAudioPlugInPrefCtrl : public ZKPreferenceController, public ZKTableViewDataSource, public ZKTableViewDelegate {
    ZK_OBJECT(ZKAudioPlugInPrefCtrl, ZKPreferenceController)
public:
    ZKSize getSizeForWidth(float width, float height) override { return {width, 226}; }
    void createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) override;
    void removeControls() override;
    void performAction(ZKAction* action) override;

    /// Asks before one that has failed its test.
    void setPlugInEnabled(ZKAudioPlugInDescription* plugIn, bool isEnabled);
    /// Sorted by the columns that the user has chosen.
    void reloadPlugIns();

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void sortingDidChange(ZKTableView* tableView) override { reloadPlugIns(); }
    void willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column, ZKControl* cell) override;
    ZKColor* getTextColor(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;

private:
    static const ZKActionTable<ZKAudioPlugInPrefCtrl>& getActions();
    enum Column : int32_t { Active, Title, Manufacturer, Validity, Version, ColumnCount };

    void createFolderRow(float x, float y, float width);
    void showFolder();
    void createTable(ZKRect frame);
    void addColumn(Column column, ZKString* title, float width, bool isSortingAllowed);
    ZKAudioPlugInDescription* getPlugIn(int32_t row) const;
    ZKAudioPlugInDescription* getSelectedPlugIn() const;
    void updateButtons();
    void showLog(ZKAudioPlugInDescription* plugIn);
    void testSelectedPlugIns();
    void searchPlugIns();
    void chooseFolder();

    ZKRef<ZKList> _plugIns;
    ZKRef<ZKTableView> _tableView;
    ZKRef<ZKScrollView> _scrollView;
    std::array<ZKRef<ZKTableColumn>, ColumnCount> _columns;
    ZKRef<ZKButton> _vstSwitch;
    ZKRef<ZKTextField> _folderField;
    ZKRef<ZKButton> _showLogButton;
};
