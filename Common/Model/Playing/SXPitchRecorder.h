#pragma once

#include <vector>

/// Takes down the pitch and the level of what is rendered, so that an exported file need not be analysed again. The
/// tables of a source wave have the same form.
struct SXPitchRecorder {
    double slotRate = 0;        ///< entries a second
    std::vector<float> periods; ///< in samples of what is rendered; as many as levels
    std::vector<float> levels;  ///< below 0 where there is no pitch
};
