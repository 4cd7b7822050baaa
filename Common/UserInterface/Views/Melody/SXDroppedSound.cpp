/*
 * Works out the keys and the waveform of a sound that hovers over a note view. Drawing goes column
 * by column: each pixel gets a time, the note sounding then gives the height of the middle, and
 * the peak of the file around it gives the length of the bar.
 */
#include "Common/UserInterface/Views/Melody/SXDroppedSound.h"

#include "Common/Model/SourceWaves/SXRawNote.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"

#include <algorithm>

SXRawNote* SXDroppedSound::getFirstNote() const { return notes->getFirstObject<SXRawNote>(); }

SXRawNote* SXDroppedSound::getLastNote() const { return notes->getLastObject<SXRawNote>(); }

void SXDroppedSound::findKeys() {
    // Needs at least one note, whose key is the first value for both limits.
    lowestKey = highestKey = getLastNote()->getKey();
    for (const SXRawNote* note : ZKEach<SXRawNote>(notes)) {
        lowestKey = std::min(lowestKey, note->getKey());
        highestKey = std::max(highestKey, note->getKey());
    }
}

void SXDroppedSound::fillHeight() {
    constexpr float usedPart = 0.95F;
    // Zero tells drawWaveform to stay in the middle. A height of 100 gives a waveformHeight of
    // 47.5.
    keyHeight = 0;
    waveformHeight = usedPart * rect.height / 2;
}

float SXDroppedSound::findPeak(double time, std::vector<float>& samples) const {
    const auto count = static_cast<int64_t>(samples.size());
    const int64_t first = ZKTruncateToInt64(time * file->getSampleRate());
    // Columns whose samples don't lie wholly within the file count as silent.
    if (count == 0 || first < 0 || first + count > file->getSampleCount())
        return 0;
    file->getSamplesOfChannelForRange(samples.data(), 0, first, static_cast<int32_t>(count));
    return std::clamp(*std::ranges::max_element(samples), 0.0F, 1.0F);
}

void SXDroppedSound::drawWaveform(ZKGraphicsContext* context) const {
    std::vector<float> samples(static_cast<size_t>(std::max(samplesPerPixel, 0)));
    // Kept from column to column, as time just grows; the notes have to be sorted by start.
    int32_t noteIndex = 0;
    for (float x = 0; x < rect.width; ++x) {
        const double time = startTime + x * secondsPerPixel;
        if (time < firstNoteTime)
            continue;
        float middle = rect.height / 2;
        if (keyHeight > 0) {
            while (noteIndex + 1 < notes->getCount() &&
                   notes->getObjectAtIndex<SXRawNote>(noteIndex + 1)->getStartTime() <= time)
                ++noteIndex;
            middle = zeroKeyY - static_cast<float>(notes->getObjectAtIndex<SXRawNote>(noteIndex)->getKey()) * keyHeight;
        }
        const float height = findPeak(time + timeOffset, samples) * waveformHeight;
        // Silence still leaves a line one pixel high.
        context->fillRect({x, middle - height, 1, 2 * height + 1});
    }
}
