// A sound that is dragged over the editor is seen where its notes would come: at their times and pitches.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/Model/Time/ZTToneScale.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColor.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float centsPerKey = 100;
constexpr float waveformPart = 0.95F; // of the height, where it has all of it

/// Where the sound is drawn. A column of pixels is so many seconds of the sound as it lasts when it is played.
struct SoundLayout {
    ZKRect rect;
    double startTime = 0;     ///< in the sound, at the left edge
    double firstNoteTime = 0; ///< nothing is drawn before
    double secondsPerPixel = 0;
    float waveformHeight = 0;  ///< half the height of the loudest sound
    bool followsNotes = false; ///< else it stands in the middle
};

float findPeak(ZKSoundFile* soundFile, double time, std::vector<float>& samples) {
    const auto count = static_cast<int64_t>(samples.size());
    const int64_t first = ZKTruncateToInt64(time * soundFile->getSampleRate());
    if (count == 0 || first < 0 || first + count > soundFile->getSampleCount())
        return 0;
    soundFile->getSamplesOfChannelForRange(samples.data(), 0, first, static_cast<int32_t>(count));
    return std::clamp(*std::ranges::max_element(samples), 0.0F, 1.0F);
}

void drawLabel(const char* adaptedText, const char* originalText, bool isAdapted, ZKString* name, float y) {
    constexpr float x = 10;
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(isAdapted ? ZKColor::colorWithRGB(1, 0, 0) : ZKColor::colorWithRGB(0, 0, 1));
    ZKString* text = ZKLocalizedString(isAdapted ? adaptedText : originalText, "EditorWindow");
    context->drawString(isAdapted && name ? ZKString::createWithFormatString(text, name) : text, x, y);
}

/// As "A", or as "Am" for a scale with a minor third.
ZKString* getKeyName(ZTToneScale* toneScale) {
    constexpr int32_t minorThird = 3;
    ZKString* name = toneScale->getNoteName(toneScale->getKeyBaseNote(), false);
    const bool isMinor = toneScale->getNotesPerOctave() == 12 && toneScale->isScaleNoteUsedAtIndex(minorThird) &&
                         !toneScale->isScaleNoteUsedAtIndex(minorThird + 1);
    return isMinor ? ZKString::createWithFormat("%@m", name) : name;
}

} // namespace

struct SXEditorView::DroppedSound {
    ZKSoundFile* file;
    ZKList* notes; ///< null without analysis
    SoundLayout layout;

    SXRawNote* getFirstNote() const { return notes->getFirstObject<SXRawNote>(); }
    SXRawNote* getLastNote() const { return notes->getLastObject<SXRawNote>(); }
};

ZKRect SXEditorView::createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo* info) {
    if (!soundFile || !getArrangement() || !_dropFileInfo)
        return {};
    const float x = convertPointFromRootView(info->getLocation()).x;
    DroppedSound sound{soundFile, notes, {}};
    if (notes) {
        placeDroppedNotes(sound, x);
        if (!ZKRectContainsRect(getVisibleRect(), sound.layout.rect)) {
            if (updateFrameForContent(sound.layout.rect))
                placeDroppedNotes(sound, x);
            const ZKRect visibleRect = getVisibleRect();
            const ZKRect rect = sound.layout.rect;
            const float space = std::max(visibleRect.height - rect.height, 0.0F);
            scrollRectToVisible({visibleRect.x, rect.y - space / 2, visibleRect.width, rect.height + space});
        }
    } else
        placeDroppedRange(sound);
    drawDroppedSound(sound);
    return _dropImage ? sound.layout.rect : ZKRect{};
}

// -- Its place

void SXEditorView::placeDroppedNotes(DroppedSound& sound, float x) {
    constexpr float leastHeight = 300; // in cents
    constexpr float amplitudePart = 0.25F;
    SoundLayout& layout = sound.layout;
    const auto* last = sound.getLastNote();
    double tempoRatio = 1;
    layout.startTime = layout.firstNoteTime = sound.getFirstNote()->getStartTime();
    if (adaptsNotesToTempo()) {
        const double tempo =
            SXMidiFileFromSxdReader::getTempoAtTime(_dropFileInfo, sound.getFirstNote()->getStartBeat());
        tempoRatio = getArrangement()->getTimeTrack()->getTempoAtTime(getTimeAtX(x)) / tempo;
        layout.startTime = sound.getFirstNote()->getSourceStartTime();
    }
    layout.secondsPerPixel = tempoRatio / _pixelsPerSecond;
    const double duration = last->getStartTime() + last->getTimeLength() - layout.startTime;

    int32_t lowestKey = last->getKey();
    int32_t highestKey = lowestKey;
    for (const SXRawNote* note : ZKEach<SXRawNote>(sound.notes)) {
        lowestKey = std::min(lowestKey, note->getKey());
        highestKey = std::max(highestKey, note->getKey());
    }
    const float keyHeight = centsPerKey * _pixelsPerCent;
    const float notesHeight = static_cast<float>(highestKey - lowestKey + 1) * keyHeight;
    const float height = std::max(notesHeight, leastHeight * _pixelsPerCent);
    const float top = _originY - (static_cast<float>(highestKey) + 0.5F) * keyHeight - (height - notesHeight) / 2;
    layout.rect = {getDropXAtX(x), top, static_cast<float>(duration / layout.secondsPerPixel), height};
    layout.followsNotes = lowestKey != highestKey;
    layout.waveformHeight =
        layout.followsNotes ? _pixelsPerCent * _amplitudeScale * amplitudePart : waveformPart * height / 2;
}

void SXEditorView::placeDroppedRange(DroppedSound& sound) {
    constexpr float centsHigh = 400;
    SoundLayout& layout = sound.layout;
    const SXTimeRange range = getDropRange(sound.file);
    const ZKRect visibleRect = getVisibleRect();
    const float height = centsHigh * _pixelsPerCent;
    layout.startTime = layout.firstNoteTime = range.start;
    layout.secondsPerPixel = 1 / _pixelsPerSecond;
    layout.rect = {0, visibleRect.y + (visibleRect.height - height) / 2,
                   static_cast<float>(range.end - range.start) * _pixelsPerSecond, height};
    layout.waveformHeight = waveformPart * height / 2;
}

// -- Its image

void SXEditorView::drawDroppedSound(DroppedSound& sound) {
    constexpr float widest = 1000;
    ZKRect& rect = sound.layout.rect;
    rect.width = std::min(rect.width, widest);
    _dropImage = nullptr;
    if (rect.width < 1 || rect.height < 1)
        return;
    _dropImage = ZKImage::createWithSize(rect.width, rect.height);
    _dropImage->lockFocus();
    const ZKScopeExit end([this] { _dropImage->unlockFocus(); });
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getAppearance()->getWhiteColor());
    context->fillRect({0, 0, rect.width, rect.height});
    context->setColor(getAppearance()->getDarkGrayColor());
    drawDroppedWaveform(context, sound);

    constexpr float tempoLine = 15;
    constexpr float pitchLine = 27;
    context->setFont(ZKFont::getDefaultFont());
    drawLabel("Adapting Tempo", "Using Original Tempo", _dropFileHasNotes && adaptsNotesToTempo(), nullptr, tempoLine);
    drawLabel("Adapting to Tone Scale %@", "Using Original Pitch", _dropFileHasNotes && isScaleSnapActive(),
              getKeyName(_toneScale), pitchLine);
}

void SXEditorView::drawDroppedWaveform(ZKGraphicsContext* context, const DroppedSound& sound) {
    const SoundLayout& layout = sound.layout;
    const double timeOffset = SXMidiFileFromSxdReader::getTimeOffset(_dropFileInfo);
    std::vector<float> samples(
        static_cast<size_t>(std::max(ZKTruncate(sound.file->getSampleRate() / _pixelsPerSecond), 0)));
    int32_t noteIndex = 0;
    for (float x = 0; x < layout.rect.width; ++x) {
        const double time = layout.startTime + x * layout.secondsPerPixel;
        if (time < layout.firstNoteTime)
            continue;
        float middle = layout.rect.height / 2;
        if (layout.followsNotes) {
            while (noteIndex + 1 < sound.notes->getCount() &&
                   sound.notes->getObjectAtIndex<SXRawNote>(noteIndex + 1)->getStartTime() <= time)
                ++noteIndex;
            const auto key = static_cast<float>(sound.notes->getObjectAtIndex<SXRawNote>(noteIndex)->getKey());
            middle = _originY - key * centsPerKey * _pixelsPerCent - layout.rect.y;
        }
        const float height = findPeak(sound.file, time + timeOffset, samples) * layout.waveformHeight;
        context->fillRect({x, middle - height, 1, 2 * height + 1});
    }
}

// -- Where it goes

ZKRect SXEditorView::getDropRectAtPoint(ZKRect rect, ZKPoint point) {
    return {getDropXAtX(point.x), rect.y, rect.width, rect.height};
}

SXMelody* SXEditorView::getMelodyForDrop(ZKPoint) { return getCurrentMelody(); }

void SXEditorView::adaptNotesToToneScale(ZKList* notes, SXMelody* melody) {
    if (notes && notes->getCount() > 0 && melody && _dropFileHasNotes && snapsPitchToScale())
        melody->applyToneScaleToNotes(_toneScale, notes, SnapsToScaleSteps, false, 0, true, nullptr, 0);
}

void SXEditorView::concludeDrop(ZKDraggingInfo* info) {
    redrawSecondaryView();
    Inherited::concludeDrop(info);
}
