#pragma once

#include "ZKUserInterface/Application/ZKResponder.h"
#include "ZKUserInterface/Panels/ZKFileChooser.h"
#include "ZKUserInterface/Panels/ZKFileList.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

/// The window in which the user looks for files, a folder, or a name to save under.
class ZKFilePanel : public ZKResponder, public ZKTableViewDataSource, public ZKTableViewDelegate {
    ZK_OBJECT(ZKFilePanel, ZKResponder)
public:
    std::vector<std::string> run(const ZKFileQuestion& question);
    /// Asks the user where a file of that name exists.
    static bool mayReplace(ZKFilePath* path);

    // -- Sent by its controls

    void performOK(ZKAction* action);
    void performCancel(ZKAction* action);
    /// By a double click.
    void openRow(ZKAction* action);
    void chooseFolder(ZKAction* action);
    void chooseFilter(ZKAction* action);
    /// For the one that it lies in.
    void leaveFolder();

    // -- For the list

    int32_t getNumberOfRows(ZKTableView* tableView) override { return _files.getCount(); }
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void selectionDidChange(ZKTableView* tableView) override;

    /// The panel has the keyboard again.
    void handleNotification(ZKNotification* notification) override;

private:
    void makeControls();
    void makeFilters();
    void showFolder(ZKFilePath* folder);
    const std::vector<std::string>& getChosenExtensions() const;
    void updateList();
    void showParents();
    /// That many folders upwards.
    void showParent(int32_t index);
    std::vector<int32_t> getSelectedRows() const;
    bool openSelectedFolder();
    void finish(std::vector<std::string> answer);
    void finishSaving();

    ZKFileQuestion _question;
    std::vector<std::string> _answer;
    bool _isAsking = false;
    ZKFileList _files;
    std::vector<std::vector<std::string>> _filters; ///< the extensions of each item of the filter button
    ZKRef<ZKList> _parents;                         ///< the folders that the folder button offers
    ZKRef<ZKView> _view;
    ZKRef<ZKPopUpButton> _folderButton;
    ZKRef<ZKPopUpButton> _filterButton;
    ZKRef<ZKTableView> _table;
    ZKRef<ZKTextField> _nameField;
};
