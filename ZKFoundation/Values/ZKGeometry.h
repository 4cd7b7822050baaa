#pragma once

#include <cstdint>

/// A place in a view, in points.
struct ZKPoint {
    float x = 0;
    float y = 0;

    bool operator==(const ZKPoint&) const = default;
};

struct ZKSize {
    float width = 0;
    float height = 0;

    bool operator==(const ZKSize&) const = default;
};

/// Covers x ... x + width - 1 and y ... y + height - 1: the edges belong to the rectangle.
struct ZKRect {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;

    bool operator==(const ZKRect&) const = default;
};

constexpr int32_t ZKInvalidCharacterRangeLocation = -1;

/// A run of characters, elements or time steps; a location of -1 means "not found".
struct ZKRange {
    int32_t location = 0;
    int32_t length = 0;

    bool operator==(const ZKRange&) const = default;
};

/// How many objects may stand at one end of a relationship.
struct ZKCardinality {
    static constexpr int32_t many = 268435455;

    int32_t minimum = 0;
    int32_t maximum = 1;

    bool operator==(const ZKCardinality&) const = default;
};

/// Turns a negative width or height into the same rectangle with a positive one.
ZKRect ZKMakeRect(float x, float y, float width, float height);
ZKRect ZKCenterSizeInRect(ZKRect rect, ZKSize size);
/// Moves every edge outwards by the margin; a negative margin shrinks.
ZKRect ZKGrowRect(ZKRect rect, float margin);
ZKRect ZKUnionRect(ZKRect a, ZKRect b);
ZKRect ZKIntersectionRect(ZKRect a, ZKRect b);
/// The last column that belongs to the rectangle.
constexpr float ZKGetLastX(ZKRect rect) { return rect.x + rect.width - 1; }
/// The first column beside it.
constexpr float ZKGetEndX(ZKRect rect) { return rect.x + rect.width; }
/// The first row below it.
constexpr float ZKGetEndY(ZKRect rect) { return rect.y + rect.height; }
bool ZKPointInRect(ZKPoint point, ZKRect rect);
/// True when b lies inside a.
bool ZKRectContainsRect(ZKRect a, ZKRect b);
bool ZKRectsIntersect(ZKRect a, ZKRect b);
