// Sound files that are dragged over a note view, from other programs or from another window of ours. Their notes go
// into the melody below the pointer.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXBarWalk.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Views/Melody/SXDroppedSound.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXViewPasteboard.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "ZKUserInterface/Transfer/ZKDraggingInfo.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"
#include "ZKUserInterface/Views/ZKClipView.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float shortestRange = 0.01F; // in seconds; a shorter one stands for the whole sound

/// What is dragged, as the model reads it. Other programs name a file by its path alone.
class DragPasteboard : public SXViewPasteboard {
public:
    using SXViewPasteboard::SXViewPasteboard;
    ZKObject* getObjectForType(ZKString* type) override {
        ZKObject* object = SXViewPasteboard::getObjectForType(type);
        auto* text = ZKCast<ZKString>(object);
        return text && type->isEqualToCString("ZKPosixPathPboardType") ? ZKFilePath::createWithPosixPath(text) : object;
    }
};

/// Null when it is no sound.
ZKFilePath* getSoundFilePath(ZKDraggingInfo* info) {
    DragPasteboard pasteboard(info->getPasteboard());
    return SXSourceWavePool::getSharedPool()->readSoundFileFromPasteboard(&pasteboard);
}

/// Null for a damaged file.
template <class Open>
auto openOrNull(Open open) -> decltype(open()) {
    try {
        return open();
    } catch (ZKException* exception) {
        exception->log();
        return nullptr;
    }
}

/// The sound itself stays where it is.
int32_t getDropOperation(ZKDraggingInfo* info) {
    const bool canCopy = info->getOperationMask() & (ZKDraggingInfo::Copy | ZKDraggingInfo::Generic);
    return canCopy ? ZKDraggingInfo::Copy : ZKDraggingInfo::None;
}

/// Whether more of the note lies in the range than outside, on the side where it leaves it.
bool isMostlyIn(const SXRawNote* note, double start, double end) {
    const double noteStart = note->getStartTime();
    const double noteEnd = noteStart + note->getTimeLength();
    if (noteEnd <= start || noteStart >= end)
        return false;
    if (noteStart < start && noteEnd > end)
        return (noteEnd - noteStart) * 0.5 < end - start;
    if (noteStart < start)
        return start - noteStart < noteEnd - start;
    return noteEnd <= end || noteEnd - end < end - noteStart;
}

} // namespace

bool SXZoroView::offersSoundFile(ZKDraggingInfo* info) const {
    ZKList* types = _acceptsDrops && info->getPasteboard() ? info->getPasteboard()->getTypes() : nullptr;
    return types && types->containsObject("ZKPosixPathPboardType"_zk);
}

// -- Hovering

int32_t SXZoroView::dragEntered(ZKDraggingInfo* info) {
    return offersSoundFile(info) ? getDropOperation(info) : Inherited::dragEntered(info);
}

int32_t SXZoroView::dragUpdated(ZKDraggingInfo* info) {
    scrollForDrag(info);
    if (!offersSoundFile(info))
        return Inherited::dragUpdated(info);
    const ZKRect rect = _dropHighlightRect.width == 0 ? prepareDroppedFile(info) : _dropHighlightRect;
    const ZKRect dropRect =
        _dropFileInfo ? getDropRectAtPoint(rect, convertPointFromRootView(info->getLocation())) : ZKRect{};
    if (dropRect.width <= 0 || dropRect.height <= 0) {
        forgetDrop();
        return ZKDraggingInfo::None;
    }
    for (const ZKRect changed : {std::exchange(_dropHighlightRect, dropRect), dropRect})
        if (changed != ZKRect{})
            setNeedsDisplayInRect(ZKGrowRect(changed, 1));
    return getDropOperation(info);
}

/// Goes on while the pointer rests at the edge.
void SXZoroView::scrollForDrag(ZKDraggingInfo* info) {
    constexpr double interval = 0.05;
    ZKClipView* clipView = getEnclosingClipView();
    if (!clipView)
        return;
    const ZKRect formerRect = getVisibleRect();
    clipView->autoscrollForDrag(info);
    if (getVisibleRect() == formerRect)
        return stopDropScrolling();
    _dropDragInfo = info;
    if (!_dropScrollTimer)
        _dropScrollTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* object) {
                auto* view = static_cast<SXZoroView*>(object);
                view->dragUpdated(ZKRef<ZKDraggingInfo>(view->_dropDragInfo));
            },
            this, interval, true);
}

void SXZoroView::stopDropScrolling() {
    _dropDragInfo = nullptr;
    if (const ZKRef<ZKTimer> timer = std::exchange(_dropScrollTimer, nullptr))
        timer->invalidate();
}

void SXZoroView::dragExited(ZKDraggingInfo* info) {
    forgetDrop();
    Inherited::dragExited(info);
}

void SXZoroView::forgetDrop() {
    stopDropScrolling();
    _dropFileInfo = nullptr;
    _dropImage = nullptr;
    _dropBeatZeroTime = 0;
    _dropSnapOffset = 0;
    if (std::exchange(_dropHighlightRect, {}) != ZKRect{})
        setNeedsDisplay();
}

// -- What is dragged

/// Answers the place of its image. Without analysis info afterwards, it can't be dropped.
ZKRect SXZoroView::prepareDroppedFile(ZKDraggingInfo* info) {
    forgetDrop();
    const ZKRef<ZKFilePath> path = getArrangement() && acceptsSoundFileDrops() ? getSoundFilePath(info) : nullptr;
    if (!path)
        return {};
    const ZKRef<ZKDictionary> analysis =
        openOrNull([&] { return SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(path); });
    _dropFileHasNotes = SXMidiFileFromSxdReader::hasNotes(analysis);
    if (!analysis || (!_dropFileHasNotes && !acceptsUnanalysedSoundFiles()))
        return {};
    readDropRange(info);
    _dropFileInfo = analysis;
    const ZKRef<ZKList> notes = getDroppedNotes();
    const ZKRef<ZKSoundFile> soundFile = openOrNull([&] { return ZKSoundFile::soundFileWithPath(path); });
    if (!soundFile || (_dropFileHasNotes && notes->getCount() == 0)) {
        _dropFileInfo = nullptr;
        return {};
    }
    if (notes)
        alignDropToGrid(notes);
    return createDropImage(soundFile, notes, info);
}

/// A part of the sound, as "start,length".
void SXZoroView::readDropRange(ZKDraggingInfo* info) {
    _dropRangeStart = -1;
    _dropRangeDuration = 0;
    auto* text = ZKCast<ZKString>(info->getPasteboard()->getObjectForType("SXTimeRangePBoardType"_zk));
    const ZKList* numbers = text ? text->getComponentsSeparatedByString(","_zk) : nullptr;
    if (!numbers || numbers->getCount() != 2)
        return;
    _dropRangeStart = numbers->getObjectAtIndex<ZKString>(0)->getFloatValue();
    _dropRangeDuration = numbers->getObjectAtIndex<ZKString>(1)->getFloatValue();
}

SXTimeRange SXZoroView::getDropRange(ZKSoundFile* soundFile) const {
    if (_dropRangeDuration < shortestRange)
        return {0, soundFile->getDuration()};
    const double start = std::max(_dropRangeStart, 0.0F);
    return {start, start + _dropRangeDuration};
}

/// Null without analysis.
ZKRef<ZKList> SXZoroView::getDroppedNotes() {
    if (!_dropFileHasNotes)
        return nullptr;
    ZKList* allNotes = _dropFileInfo->getObjectForKey<ZKList>("notes"_zk);
    if (_dropRangeDuration < shortestRange)
        return allNotes;
    const double start = _dropRangeStart - SXMidiFileFromSxdReader::getTimeOffset(_dropFileInfo);
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (SXRawNote* note : ZKEach<SXRawNote>(allNotes))
        if (isMostlyIn(note, start, start + _dropRangeDuration))
            notes->addObject(note);
    return notes;
}

void SXZoroView::alignDropToGrid(ZKList* notes) {
    if (!snapsTimeToGrid() && !adaptsNotesToTempo())
        return;
    const auto getQuanta = [](double beats) { return ZKTruncate(beats * SXQuantaPerQuarterNote + 0.5); };
    const auto* first = notes->getFirstObject<SXRawNote>();
    const double beat = first->getStartBeat();
    const int32_t quanta = getQuanta(beat);
    const int32_t grid = getQuantizeQuanta();
    if (grid < 0) {
        const int32_t quantaPerBar = getArrangement()->getTimeTrack()->getQuantaPerBarAtTime(beat);
        SXBarWalk bars(_dropFileInfo->getObjectForKey<ZKList>("timeSignatures"_zk));
        bars.goTo(beat);
        _dropSnapOffset = quanta - getQuanta(bars.getStartOfBar(beat));
        if (_dropSnapOffset > quantaPerBar / 2)
            _dropSnapOffset -= quantaPerBar;
    } else if (grid > 0) {
        _dropSnapOffset = quanta % grid;
        if (_dropSnapOffset > grid / 2)
            _dropSnapOffset -= grid;
    }
    const double tempo = SXMidiFileFromSxdReader::getTempoAtTime(_dropFileInfo, beat);
    _dropBeatZeroTime = tempo > 0 ? first->getStartTime() - beat * 60 / tempo : 0;
}

double SXZoroView::getDropTimeAtX(float x) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return 0;
    const SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    double time = getTimeAtX(x);
    int32_t grid = snapsTimeToGrid() || adaptsNotesToTempo() ? getQuantizeQuanta() : 0;
    if (grid < 0) {
        time = timeTrack->getNearestBarTime(time);
        grid = 0;
    }
    const double dropTime = timeTrack->getTimeForQuanta(timeTrack->getQuantaForTime(time, grid) + _dropSnapOffset);
    const bool followsTempo = adaptsNotesToTempo() && _dropFileHasNotes;
    return snapsTimeToGrid() && !followsTempo ? _dropBeatZeroTime + dropTime : dropTime;
}

/// A plain tile: views that know pitches make their own.
ZKRect SXZoroView::createDropImage(ZKSoundFile* soundFile, ZKList* notes, ZKDraggingInfo*) {
    constexpr float tileSize = 16;
    constexpr float height = 100;
    _dropImage = ZKImage::createWithSize(tileSize, tileSize);
    _dropImage->lockFocus();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getAppearance()->getWhiteColor());
    context->fillRect({0, 0, tileSize, tileSize});
    _dropImage->unlockFocus();
    if (!notes)
        return {0, 0, static_cast<float>(soundFile->getDuration()) * _pixelsPerSecond, height};
    const auto* last = notes->getLastObject<SXRawNote>();
    const double duration =
        last->getStartTime() + last->getTimeLength() - notes->getFirstObject<SXRawNote>()->getStartTime();
    return {0, 0, static_cast<float>(duration) * _pixelsPerSecond, height};
}

SXDroppedSound SXZoroView::placeDroppedSound(ZKSoundFile* soundFile, ZKList* notes, float x) {
    SXDroppedSound sound{.file = soundFile, .notes = notes, .secondsPerPixel = 1 / _pixelsPerSecond};
    sound.timeOffset = SXMidiFileFromSxdReader::getTimeOffset(_dropFileInfo);
    sound.samplesPerPixel = ZKTruncate(soundFile->getSampleRate() / _pixelsPerSecond);
    sound.rect.x = getDropXAtX(x);
    if (!notes) {
        const SXTimeRange range = getDropRange(soundFile);
        sound.startTime = sound.firstNoteTime = range.start;
        sound.rect.width = static_cast<float>(range.end - range.start) * _pixelsPerSecond;
        return sound;
    }
    const SXRawNote* first = sound.getFirstNote();
    const SXRawNote* last = sound.getLastNote();
    sound.startTime = sound.firstNoteTime = first->getStartTime();
    if (adaptsNotesToTempo()) {
        const double tempo = SXMidiFileFromSxdReader::getTempoAtTime(_dropFileInfo, first->getStartBeat());
        if (tempo > 0)
            sound.secondsPerPixel *= getArrangement()->getTimeTrack()->getTempoAtTime(getTimeAtX(x)) / tempo;
        sound.startTime = first->getSourceStartTime();
    }
    sound.rect.width =
        static_cast<float>((last->getStartTime() + last->getTimeLength() - sound.startTime) / sound.secondsPerPixel);
    sound.findKeys();
    return sound;
}

void SXZoroView::drawDroppedSound(SXDroppedSound& sound, const char* table, ZKString* pitchText) {
    constexpr float widest = 1000;
    sound.rect.width = std::min(std::ceil(sound.rect.width), widest);
    _dropImage = nullptr;
    if (!(sound.rect.width >= 1 && sound.rect.height >= 1))
        return;
    _dropImage = ZKImage::createWithSize(sound.rect.width, sound.rect.height);
    _dropImage->lockFocus();
    const ZKScopeExit end([this] { _dropImage->unlockFocus(); });
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getAppearance()->getWhiteColor());
    context->fillRect({0, 0, sound.rect.width, sound.rect.height});
    context->setColor(getAppearance()->getDarkGrayColor());
    sound.drawWaveform(context);

    const auto drawLabel = [&](const char* originalText, ZKString* adaptedText, float y) {
        constexpr float x = 10;
        context->setColor(adaptedText ? SXAppearance::getSharedAppearance()->getHighlightColor()
                                      : getAppearance()->getBlackColor());
        context->drawString(adaptedText ? adaptedText : ZKLocalizedString(originalText, table), x, y);
    };
    const bool adaptsTempo = _dropFileHasNotes && adaptsNotesToTempo();
    context->setFont(getAppearance()->getSystemFont());
    drawLabel("Using Original Tempo", adaptsTempo ? ZKLocalizedString("Adapting Tempo", table) : nullptr, 15);
    drawLabel("Using Original Pitch", pitchText, 27);
}

// -- Dropping

bool SXZoroView::prepareDrop(ZKDraggingInfo* info) {
    stopDropScrolling();
    return offersSoundFile(info);
}

// Nobody concludes a drop that has failed.
bool SXZoroView::performDrop(ZKDraggingInfo* info) {
    const ZKRef<SXZoroView> self = this; // the detection lets others act
    const ZKPoint point = convertPointFromRootView(info->getLocation());
    if (_dropHighlightRect.width == 0)
        dragUpdated(info); // it has not even hovered
    const ZKRef<ZKFilePath> path = _dropHighlightRect.width != 0 ? getSoundFilePath(info) : nullptr;
    const ZKRef<SXMelody> melody = path ? getMelodyForDrop(point) : nullptr;
    const ZKRef<ZKList> notes = melody ? insertDroppedFile(melody, path, getDropTimeAtX(point.x)) : nullptr;
    if (!notes || notes->getCount() == 0) {
        forgetDrop();
        return false;
    }
    if (ZKApplication* application = ZKApplication::getApplication())
        application->noteRecentDocument(path);
    adaptNotesToToneScale(notes, melody);
    if (melody->getPlayTempoAdaption() != 0)
        melody->updateTempoCompensation();
    return true;
}

ZKList* SXZoroView::insertDroppedFile(SXMelody* melody, ZKFilePath* path, double time) {
    const ZKRef<ZKSoundFile> soundFile = openOrNull([&] { return ZKSoundFile::soundFileWithPath(path); });
    if (!soundFile)
        return nullptr;
    const SXTimeRange range = getDropRange(soundFile);
    const bool hasNotes = _dropFileHasNotes;
    ZKProgressPanel* panel = hasNotes ? nullptr : ZKProgressPanel::getSharedProgressPanel();
    if (panel) {
        panel->setProgress(0);
        panel->setCancelable(false);
        panel->setTitle(ZKLocalizedString("Detecting", "Melody"));
        panel->setMessage(ZKLocalizedString("Detecting Audio File", "Melody"));
        panel->begin();
    }
    const ZKScopeExit end([=] {
        if (panel)
            panel->closeAndDetach();
    });
    return melody->insertSoundFileAtTime(path, adaptsNotesToTempo() ? getQuantizeQuanta() : 0, hasNotes,
                                         getEffectiveQuantizeQuanta(), time, range.end - range.start, range.start);
}

void SXZoroView::concludeDrop(ZKDraggingInfo*) {
    forgetDrop();
    setNeedsDisplay();
}
