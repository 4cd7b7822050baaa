#pragma once

#include "Common/Model/SourceWaves/SXRawNote.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Graphics/ZKColor.h"

#include <optional>
#include <span>
#include <vector>

class ZKSoundFile;

/// How the picture of a sound is drawn. The modes are those of SXSoundFileOverView.
struct SXOverviewLook {
    int32_t displayMode = 0;
    float pixelsPerSecond = 0;
    int32_t pixelsPerThird = 0;
    ZKRef<ZKColor> waveformColor;
    ZKRef<ZKColor> noteWaveformColor;
    ZKRef<ZKColor> noteWaveformEdgeColor;
    ZKRef<ZKColor> staffColor;
    ZKRef<ZKColor> barlineColor;
};

/// Draws the picture of a sound into the current context: its waveform, and the notes that the analysis has found.
class SXOverviewPainter {
public:
    /// The analysis is a dictionary of SXMidiFileFromSxdReader; the plain waveform needs none.
    SXOverviewPainter(const SXOverviewLook& look, ZKSoundFile* soundFile, ZKDictionary* analysis);

    void draw(ZKSize size);

private:
    void drawStaff();
    void drawBarLines();
    void drawScoreNotes();
    void drawWaveform(ZKColor* color);
    void drawWaveformOfNotes();
    void drawColumn(float x, float middle, float height, ZKColor* color);
    void prepareToRead();
    /// Nothing outside the sound.
    std::optional<float> readPeak(float x);
    /// Reads ahead.
    std::span<const float> readColumn(int64_t first);
    float getYForKey(int32_t key) const;

    const SXOverviewLook& _look;
    ZKSoundFile* _soundFile;
    ZKRef<ZKDictionary> _analysis;
    double _timeOffset = 0;
    std::vector<const SXRawNote*> _notes;
    int32_t _lowestLineKey = 0;
    int32_t _samplesPerColumn = 0; ///< 0 where there are too few to be seen
    std::vector<float> _samples;   ///< of several columns
    int64_t _firstSample = 0;
    ZKSize _size;
    float _middle = 0;
    ZKGraphicsContext* _context = nullptr;
};
