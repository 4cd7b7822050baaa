#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

/// The places where the user begins in the Tune Depot: the volumes, and after them folders of his own, which he drops
/// on their table. The preferences keep these.
class SXDepotPlaces : public ZKObject, public ZKTableViewDataSource, public ZKTableViewDelegate {
    ZK_OBJECT(SXDepotPlaces, ZKObject)
public:
    void initObject() override;

    ZKList* getAllRootPaths() const;
    int32_t getVolumeCount() const;
    void refreshSystemRootPaths();
    bool isVolume(ZKFilePath* path) const;
    /// On which it lies, or null. One volume may lie in another.
    ZKFilePath* getVolumeOfPath(ZKFilePath* path, bool prefersInnermost) const;

    /// Takes over what installers have announced, too.
    void loadUserRootPaths();
    bool isUserRoot(ZKFilePath* path) const;
    void removeUserRoot(ZKFilePath* path);

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    int32_t validateDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;
    bool acceptDrop(ZKTableView* tableView, ZKPasteboard* pasteboard, int32_t row) override;

    /// What a preference or an installer names. Null for no path.
    static ZKFilePath* getPath(ZKObject* posixPath);

private:
    void readUserRootPaths();
    void saveUserRootPaths() const;
    void addUserRoot(ZKFilePath* path);

    ZKRef<ZKList> _systemRootPaths;
    ZKRef<ZKList> _userRootPaths;
};
