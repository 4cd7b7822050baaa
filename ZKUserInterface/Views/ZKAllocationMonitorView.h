#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Shows how many objects of each class there are, and how much memory they take, while allocations are monitored.
/// Snapshots are kept, and each can be compared with the one before it.
class ZKAllocationMonitorView : public ZKView {
    ZK_OBJECT(ZKAllocationMonitorView, ZKView)
public:
    enum SortKey : int32_t { ByCurrentObjects, ByTotalObjects, ByBytes, ByClassname };

    // -- For all of these views

    void setSortKey(int32_t sortKey);
    void setShowsTotals(bool shows);
    /// Comes before the totals.
    void setShowsBytes(bool shows);
    void setUpdatesAutomatically(bool updates);

    // -- Snapshots

    /// Counts anew, into the last one.
    void update();
    /// An empty one, behind the others.
    void takeSnapshot();
    void setSnapshotIndex(int32_t index);
    void setComparesWithPreviousSnapshot(bool compares);
    ZKClassDescription* getSelectedClass() const { return _selectedClass; }

    void handleNotification(ZKNotification* notification) override;
    void drawRect(ZKRect rect) override;
    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;

private:
    struct Statistics {
        ZKClassDescription* description = nullptr; ///< lives as long as the program
        int64_t current = 0;
        int64_t total = 0;
        int64_t bytes = 0;
        int64_t totalBytes = 0;
    };
    using Snapshot = std::vector<Statistics>;

    Snapshot getRows() const;
    void selectRowAtPoint(ZKPoint point);
    void drawHeader();
    void drawRow(const Statistics& row, float y);
    void drawBar(int64_t value, float y, float red, float green, float blue);
    void drawLabel(const Statistics& row, float y);

    std::vector<Snapshot> _snapshots{1};
    int32_t _snapshotIndex = 0;
    bool _comparesWithPreviousSnapshot = false;
    ZKClassDescription* _selectedClass = nullptr;
};
