#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <span>

/// The shape of a note: how loud it is at each column of pixels, above its middle and mirrored below it. It is drawn in
/// the context's colour, from 0, 0 on.
class SXNoteShape {
public:
    /// The envelope has half the height of each column; behind its end the last value goes on.
    SXNoteShape(ZKSize size, std::span<const float> envelope, float columnsPerValue = 1);

    /// Leaves out what the rectangle doesn't need. False when that is all.
    bool limitToRect(ZKRect rect);

    /// Of a note that is less than two columns wide a single one is drawn.
    void stroke(ZKGraphicsContext* context) const;
    /// Up to the middle of the line that `stroke` draws, or smaller and with fewer points.
    void fill(ZKGraphicsContext* context, float scale = 1, int32_t step = 1) const;

    /// What `fill` fills, from there on.
    ZKRef<ZKDrawPath> createPath(ZKPoint origin) const;

private:
    template <class Outline>
    void trace(Outline* outline, ZKPoint offset, float scale, int32_t step) const;
    float getHeight(int32_t column) const;

    std::span<const float> _envelope;
    float _columnsPerValue;
    float _middle;
    int32_t _firstColumn = 0;
    int32_t _lastColumn;
};
