#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <vector>

class SXRawNote;
class ZKSoundFile;

/// A sound that is dragged over a note view, and where the view would have it. Its waveform follows the pitches of its
/// notes.
struct SXDroppedSound {
    ZKSoundFile* file;
    ZKList* notes; ///< null without analysis
    ZKRect rect;

    double timeOffset = 0;    ///< of the notes' times in the sound
    double startTime = 0;     ///< at the left edge
    double firstNoteTime = 0; ///< nothing is drawn before
    double secondsPerPixel = 0;
    int32_t samplesPerPixel = 0;

    int32_t lowestKey = 0;
    int32_t highestKey = 0;
    float keyHeight = 0;      ///< 0 where the waveform stands in the middle
    float zeroKeyY = 0;       ///< from the upper edge to the middle of key 0
    float waveformHeight = 0; ///< half the height of the loudest sound

    SXRawNote* getFirstNote() const;
    SXRawNote* getLastNote() const;
    void findKeys();
    /// In the middle, over nearly all of the height.
    void fillHeight();
    void drawWaveform(ZKGraphicsContext* context) const;

private:
    float findPeak(double time, std::vector<float>& samples) const;
};
