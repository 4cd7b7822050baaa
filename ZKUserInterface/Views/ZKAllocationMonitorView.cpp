#include "ZKUserInterface/Views/ZKAllocationMonitorView.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Monitors/ZKAllocationClassCtrl.h"

#include <algorithm>
#include <string_view>

ZK_DESCRIBE(ZKAllocationMonitorView);

namespace {

constexpr float headerHeight = 13;
constexpr float rowHeight = 12;
constexpr float barX = 250;
constexpr int64_t bytesPerPixel = 16;

/// One for all monitors.
struct Settings {
    int32_t sortKey = ZKAllocationMonitorView::ByCurrentObjects;
    bool showsTotals = false;
    bool showsBytes = false;
    bool updatesAutomatically = false;
};

Settings settings;

void useColor(float red, float green, float blue) {
    ZKGraphicsContext::getCurrentContext()->setColor(ZKColor::colorWithRGB(red, green, blue));
}

std::string_view getName(ZKClassDescription* description) {
    ZKString* name = description->getClassname();
    return name ? std::string_view(name->getCString()) : std::string_view();
}

} // namespace

// -- Settings

void ZKAllocationMonitorView::setSortKey(int32_t sortKey) {
    settings.sortKey = sortKey;
    setNeedsDisplay();
}

void ZKAllocationMonitorView::setShowsTotals(bool shows) {
    settings.showsTotals = shows;
    setNeedsDisplay();
}

void ZKAllocationMonitorView::setShowsBytes(bool shows) {
    settings.showsBytes = shows;
    setNeedsDisplay();
}

void ZKAllocationMonitorView::setUpdatesAutomatically(bool updates) {
    settings.updatesAutomatically = updates;
    ZKLog("ZKAllocationMonitorView::setUpdatesAutomatically(YES) is not supported anymore.");
}

void ZKAllocationMonitorView::handleNotification(ZKNotification*) {
    if (settings.updatesAutomatically)
        update();
}

// -- Snapshots

void ZKAllocationMonitorView::update() {
    Snapshot& snapshot = _snapshots.back();
    snapshot.clear();
    for (ZKClassDescription* description :
         ZKEach<ZKClassDescription>(ZKClassDescription::getRegisteredClassDescriptions())) {
        const int64_t current = description->getInstanceCount();
        const int64_t bytes = current * description->getInstanceSize();
        snapshot.push_back({description, current, description->getCreatedInstanceCount(), bytes,
                            bytes + description->getExtraBytes()});
    }
    constexpr float width = 5000;
    const float height = rowHeight * static_cast<float>(snapshot.size());
    if (getBounds().width < width || getBounds().height < height)
        setFrameSize({width, height});
    setNeedsDisplay();
}

void ZKAllocationMonitorView::takeSnapshot() {
    _snapshots.emplace_back();
    setNeedsDisplay();
}

void ZKAllocationMonitorView::setSnapshotIndex(int32_t index) {
    _snapshotIndex = index;
    setNeedsDisplay();
}

void ZKAllocationMonitorView::setComparesWithPreviousSnapshot(bool compares) {
    _comparesWithPreviousSnapshot = compares;
    setNeedsDisplay();
}

ZKAllocationMonitorView::Snapshot ZKAllocationMonitorView::getRows() const {
    const auto index = static_cast<size_t>(_snapshotIndex);
    if (index >= _snapshots.size())
        return {};
    Snapshot rows = _snapshots[index];
    if (_comparesWithPreviousSnapshot && index > 0) {
        for (Statistics& row : rows)
            for (const Statistics& former : _snapshots[index - 1])
                if (former.description == row.description)
                    row = {row.description, row.current - former.current, row.total - former.total,
                           row.bytes - former.bytes, row.totalBytes - former.totalBytes};
    }
    if (_comparesWithPreviousSnapshot)
        std::erase_if(rows, [](const Statistics& row) { return row.current == 0; });
    std::stable_sort(rows.begin(), rows.end(), [](const Statistics& a, const Statistics& b) {
        switch (settings.sortKey) {
        case ByCurrentObjects: return a.current > b.current;
        case ByTotalObjects: return a.total > b.total;
        case ByBytes: return a.totalBytes > b.totalBytes;
        default: return getName(a.description) < getName(b.description);
        }
    });
    return rows;
}

// -- Drawing

void ZKAllocationMonitorView::drawRect(ZKRect rect) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    useColor(0.95f, 0.95f, 1);
    context->fillRect(rect);
    context->setFont(ZKFont::getDefaultFont());
    drawHeader();
    float y = headerHeight;
    for (const Statistics& row : getRows()) {
        if (y + rowHeight >= rect.y && y <= rect.y + rect.height)
            drawRow(row, y);
        y += rowHeight;
    }
}

void ZKAllocationMonitorView::drawHeader() {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(ZKColor::blackColor());
    context->drawString("Classname"_zk, 2, 10);
    context->drawString(settings.showsBytes    ? "Current Objects / Bytes"_zk
                        : settings.showsTotals ? "Current Objects / Total Objects"_zk
                                               : "Current Objects"_zk,
                        barX, 10);
}

void ZKAllocationMonitorView::drawRow(const Statistics& row, float y) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    const float width = getBounds().width;
    if (row.description == _selectedClass) {
        useColor(0.9f, 0.9f, 0.9f);
        context->fillRect({0, y, width, rowHeight});
        context->setLineWidth(1);
        useColor(0.7f, 0.7f, 0.85f);
        context->drawLine(0, y, width, y);
        useColor(1, 1, 1);
        context->drawLine(0, y + rowHeight, width, y + rowHeight);
    }
    context->setColor(ZKColor::blackColor());
    context->drawString(row.description->getClassname(), 2, y + 10);
    if (settings.showsBytes) {
        drawBar(row.totalBytes / bytesPerPixel, y, 0.9f, 0.3f, 0.95f);
        drawBar(row.bytes / bytesPerPixel, y, 0.8f, 0.1f, 0.9f);
    } else if (settings.showsTotals) {
        drawBar(row.total, y, 0.5f, 0.5f, 1);
    }
    drawBar(row.current, y, 0, 0, 0.75f);
    drawLabel(row, y);
}

void ZKAllocationMonitorView::drawBar(int64_t value, float y, float red, float green, float blue) {
    useColor(red, green, blue);
    ZKGraphicsContext::getCurrentContext()->fillRect({barX, y + 1, static_cast<float>(std::max(int64_t{0}, value)), 9});
}

// A long bar has its label inside, outlined so that it is legible there.
void ZKAllocationMonitorView::drawLabel(const Statistics& row, float y) {
    static ZKByteFormatter* const formatter = ZKNew<ZKByteFormatter>().detach();
    constexpr int64_t longBar = 75;
    const auto current = static_cast<int32_t>(row.current);
    ZKString* label = ZKString::createWithFormat("%i", current);
    int64_t length = row.current;
    if (settings.showsBytes) {
        ZKString* bytes = formatter->getStringForFloatValue(static_cast<float>(row.totalBytes));
        label = ZKString::createWithFormat("%i / %s", current, bytes ? bytes : ""_zk);
        length = row.totalBytes / bytesPerPixel;
    } else if (settings.showsTotals) {
        label = ZKString::createWithFormat("%i / %i", current, static_cast<int32_t>(row.total));
        length = row.total;
    }
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    useColor(0, 0, 0.75f);
    if (length <= longBar && row.current <= longBar) {
        context->drawString(label, barX + 5 + static_cast<float>(std::max(int64_t{0}, length)), y + 9);
        return;
    }
    for (const ZKPoint offset : {ZKPoint{3, 9}, {1, 9}, {2, 10}, {2, 8}})
        context->drawString(label, barX + offset.x, y + offset.y);
    useColor(0.9f, 0.9f, 1);
    context->drawString(label, barX + 2, y + 9);
}

// -- Choosing a class

void ZKAllocationMonitorView::selectRowAtPoint(ZKPoint point) {
    const Snapshot rows = getRows();
    const float row = (point.y - headerHeight) / rowHeight;
    const bool isRow = row >= 0 && row < static_cast<float>(rows.size());
    _selectedClass = isRow ? rows[static_cast<size_t>(row)].description : nullptr;
    setNeedsDisplay();
}

void ZKAllocationMonitorView::mouseDown(ZKPoint point, int32_t, int32_t clickCount) {
    selectRowAtPoint(point);
    if (clickCount != 2 || !_selectedClass)
        return;
    const ZKRef<ZKAllocationClassCtrl> controller = ZKNew<ZKAllocationClassCtrl>();
    controller->setMonitoredClass(_selectedClass);
    controller->openWindow();
}

void ZKAllocationMonitorView::mouseDragged(ZKPoint point, ZKPoint, int32_t) { selectRowAtPoint(point); }
void ZKAllocationMonitorView::mouseUp(ZKPoint point, int32_t) { selectRowAtPoint(point); }
