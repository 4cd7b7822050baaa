/*
 * Declares the controller between a checklist document and its window. It is data source and
 * delegate of the outline and delegate of the display groups at once, so one object answers what a
 * row shows, whether it can be edited and where a new verdict goes. It keeps no copy of the tree,
 * only references to its views.
 */
#pragma once

#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"
#include "ZKUserInterface/Tables/ZKOutlineViewDataSource.h"
#include "ZKUserInterface/Tables/ZKOutlineViewDelegate.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

class ZKBetaChecklistLine;

/// The window in which a tester works through a checklist: the chapters with his verdicts, and beside them what he says
/// about the selected line.
class ZKBetaChecklistController : public ZKWindowController,
                                  public ZKOutlineViewDataSource,
                                  public ZKTableViewDelegate,
                                  public ZKOutlineViewDelegate,
                                  public ZKDisplayGroupDelegate {
    ZK_OBJECT(ZKBetaChecklistController, ZKWindowController)
public:
    void openWindow() override;
    /// Saves, where the user wants that.
    void windowDidResignKey() override;
    void breakResponderChain() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;

    // Null as the item asks for the top rows.
    ZKList* getChildrenOfItem(ZKOutlineView* outlineView, ZKObject* item) override;
    ZKObject* getObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* item, ZKTableColumn* column) override;
    void setObjectValueOfItem(ZKOutlineView* outlineView, ZKObject* value, ZKObject* item,
                              ZKTableColumn* column) override;

    void willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column, ZKControl* cell) override;
    bool shouldEditCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    // Tracking follows editing, so that a mouse press reaches the combo box just where a verdict
    // can be chosen.
    bool shouldTrackCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override {
        return shouldEditCell(tableView, row, column);
    }

    bool displayGroupShouldEditKeyPathOfObject(ZKDisplayGroup* group, ZKObject* object, ZKString* keyPath) override;

private:
    void addStateColumn();
    // Empties the display group when the selected item isn't a line.
    void showSelectedLine();

    // These three are set while openWindow() loads the user interface, and are null before.
    ZKRef<ZKOutlineView> _outlineView;
    ZKRef<ZKDisplayGroup> _displayGroup; ///< has the selected line
    ZKRef<ZKModuleView> _moduleView;     ///< shows its report
};
