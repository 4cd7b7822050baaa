#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <limits>
#include <vector>

/// The rectangle that a text is laid out in, with the lines that came of it, from top to bottom.
class ZKLayoutContainer : public ZKObject {
    ZK_OBJECT(ZKLayoutContainer, ZKObject)
public:
    static constexpr float unlimited = std::numeric_limits<float>::max();

    void setSize(ZKSize size) { _size = size; }
    ZKSize getSize() const { return _size; }
    void setWidth(float width) { _size.width = width; }
    bool hasUnlimitedWidth() const { return _size.width == unlimited; }
    /// Cuts it to the container's width.
    ZKRect constrainRect(ZKRect rect) const;

    const ZKListOf<ZKLayoutLine>& getLines() const { return _lines; }
    void addLine(ZKLayoutLine* line);
    void removeAllLines() { _lines.removeAll(); }
    void replaceLines(int32_t first, int32_t count, const std::vector<ZKRef<ZKLayoutLine>>& lines);
    /// Not retained.
    void setLayout(ZKTypographicLayout* layout) { _layout = layout; }
    ZKTypographicLayout* getLayout() const { return _layout; }

private:
    ZKSize _size;
    ZKListOf<ZKLayoutLine> _lines;
    ZKTypographicLayout* _layout = nullptr;
};
