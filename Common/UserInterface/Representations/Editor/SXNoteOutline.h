#pragma once

#include "Common/UserInterface/Appearances/SXAppearance.h"

#include <vector>

class SXNote;

/// How loud a note is along its width: half its height, for each column of pixels. It is worked out when it is first
/// drawn, and kept.
class SXNoteOutline {
public:
    struct Sound {
        SXNote* note;
        double startTime; ///< when its first column is played
        double secondsPerColumn;
        float pixelsPerEnergy;
        float exponent = 1;
        bool showsMuted = true; ///< else a muted note is flat
    };
    /// Does nothing while it has that many columns already.
    void follow(const Sound& sound, float width);
    void clear() { _columns.clear(); }
    operator SXAppearance::Envelope() const { return _columns; }

private:
    std::vector<float> _columns;
};
