#pragma once

#include "ZKUserInterface/Tables/ZKTableView.h"

class SXDepotPlaces;

/// The places where the user begins in the Tune Depot, with a line between the volumes and his own.
class SXFileBrowserRootTableView : public ZKTableView {
    ZK_OBJECT(SXFileBrowserRootTableView, ZKTableView)
public:
    /// Not retained.
    void setPlaces(const SXDepotPlaces* places) { _places = places; }
    void drawRect(ZKRect rect) override;

private:
    const SXDepotPlaces* _places = nullptr;
};
