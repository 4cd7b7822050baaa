/*
 * Turns an envelope into a closed outline: along the top from left to right, then back along the
 * mirrored bottom. Stroking, filling and making a path share one trace, so that they differ just
 * in offset, scale and step. Limit the shape before drawing, as this narrows the columns that the
 * trace visits. The envelope is a view, and its values have to outlive the shape.
 */
#include "Common/UserInterface/Appearances/SXNoteShape.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>

// A note ends where the next one begins: the last column is that one's.
SXNoteShape::SXNoteShape(ZKSize size, std::span<const float> envelope, float columnsPerValue)
    : _envelope(envelope), _columnsPerValue(columnsPerValue), _middle(size.height * 0.5F),
      _lastColumn(std::max(ZKTruncate(size.width) - 2, 0)) {}

// Narrows the columns in place. A note 100 wide ends at column 98; a rectangle at x 20 that is 10
// wide leaves columns 15 to 34. When the result is false the columns are as before.
bool SXNoteShape::limitToRect(ZKRect rect) {
    constexpr float margin = 5; // so that nobody sees where it is cut off
    const float right = rect.x + rect.width - 1;
    if (right < 0 || rect.x > static_cast<float>(_lastColumn + 1))
        return false;
    // The first column has to be found before the last: it is the lower bound of the next clamp
    // and must not exceed the upper one.
    _firstColumn = std::clamp(ZKTruncate(rect.x - margin), 0, _lastColumn);
    _lastColumn = std::clamp(ZKTruncate(right + margin), _firstColumn, _lastColumn);
    return true;
}

float SXNoteShape::getHeight(int32_t column) const {
    // With 4 columns for each value, column 10 reads value 2. An empty envelope has height 0,
    // which makes the outline a flat line.
    const int32_t last = static_cast<int32_t>(_envelope.size()) - 1;
    return last < 0 ? 0 : _envelope[std::clamp(ZKTruncate(static_cast<float>(column) / _columnsPerValue), 0, last)];
}

template <class Outline>
void SXNoteShape::trace(Outline* outline, ZKPoint offset, float scale, int32_t step) const {
    const auto getX = [&](int32_t column) { return static_cast<float>(column) + offset.x; };
    const float y = _middle + offset.y;
    outline->moveTo(getX(_firstColumn), y);
    // Stops short of the last column, which is added on its own, since a larger step may miss it:
    // columns 0 to 8 in steps of 3 give 0, 3, 6 and then 8. The way back visits 8, 5 and 2. The
    // step has to be positive, or the loops don't end.
    for (int32_t column = _firstColumn; column < _lastColumn; column += step)
        outline->lineTo(getX(column), y - getHeight(column) * scale);
    outline->lineTo(getX(_lastColumn), y - getHeight(_lastColumn) * scale);
    for (int32_t column = _lastColumn; column >= _firstColumn; column -= step)
        outline->lineTo(getX(column), y + getHeight(column) * scale);
    outline->lineTo(getX(_firstColumn), y);
}

void SXNoteShape::stroke(ZKGraphicsContext* context) const {
    context->setLineWidth(1);
    trace(context, {0, 0}, 1, 1);
    context->strokePath();
}

// The scale shrinks the heights towards the middle and leaves the width as it is.
void SXNoteShape::fill(ZKGraphicsContext* context, float scale, int32_t step) const {
    trace(context, {0.5F, 0.5F}, scale, step);
    context->fillPath();
}

// The path has the same half pixel as the fill, so that the two coincide. Limits set before apply
// here as well, and count from the note's own left edge, not from the origin.
ZKRef<ZKDrawPath> SXNoteShape::createPath(ZKPoint origin) const {
    ZKRef<ZKDrawPath> path = ZKNew<ZKDrawPath>();
    trace(path.get(), {origin.x + 0.5F, origin.y + 0.5F}, 1, 1);
    return path;
}
