/*
 * Takes a sound file that is dragged over a note view, shows where it would land, and inserts it
 * into a melody when it is dropped. The first hover reads the file's analysis, the dragged range
 * and the notes in it, and align works out how the first note relates to the grid; later hovers
 * just move the frame. place and getDropTime use the same offsets, so that the image and the
 * inserted sound agree. insert relies on what hovering has left behind, and has the notes detected
 * first when the file came without them. forget ends a drag and clears the offsets, the image and
 * the frame.
 */
#include "Common/UserInterface/Views/Melody/SXSoundFileDrop.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/Notes/SXLiesMostlyIn.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SXModelServices.h"
#include "Common/Model/SourceWaves/SXBarWalk.h"
#include "Common/Model/SourceWaves/SXMidiFileFromSxdReader.h"
#include "Common/Model/SourceWaves/SXRawNote.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Appearances/SXAppearance.h"
#include "Common/UserInterface/Appearances/SXSkinColor.h"
#include "Common/UserInterface/Views/Melody/SXDroppedSound.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXViewPasteboard.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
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
        // The inherited method is asked first, and its answer passes through unchanged unless it
        // is text under the path type.
        ZKObject* object = SXViewPasteboard::getObjectForType(type);
        auto* text = ZKCast<ZKString>(object);
        return text && type->isEqualToCString("ZKPosixPathPboardType") ? ZKFilePath::createWithPosixPath(text) : object;
    }
};

/// Null when it is no sound, or several: they would all want the same place.
ZKFilePath* getSoundFilePath(ZKDraggingInfo* info) {
    DragPasteboard pasteboard(info->getPasteboard());
    ZKFilePath* sound = SXSourceWavePool::getSharedPool()->readSoundFileFromPasteboard(&pasteboard);
    ZKList* files = info->getPasteboard()->getFilePaths();
    if (!sound || !files || files->getCount() == 1)
        return sound;
    const auto isOtherSound = [sound](ZKFilePath* file) { // and not its other side, or its analysis
        // A file counts as another sound if it can be read as one and belongs to a different sound
        // path. A text file dragged along with one sound therefore doesn't prevent the drop.
        return !sound->isEqual(ZKSoundFile::findSoundFilePath(file)) && ZKSoundFile::isReadableFile(file);
    };
    return std::ranges::any_of(ZKEach<ZKFilePath>(files), isOtherSound) ? nullptr : sound;
}

/// Null for a damaged file.
template <class Open>
auto openOrNull(Open open) -> decltype(open()) {
    // The exception ends here, so callers check for null and refuse the file instead of breaking
    // off the drag.
    try {
        return open();
    } catch (ZKException* exception) {
        exception->log();
        return nullptr;
    }
}

} // namespace

// Looks at the offered types alone and opens no file; readFile finds out later whether the path
// leads to a usable sound.
bool SXSoundFileDrop::isOfferedBy(ZKDraggingInfo* info) {
    ZKList* types = info->getPasteboard() ? info->getPasteboard()->getTypes() : nullptr;
    return types && types->containsObject("ZKPosixPathPboardType"_zk);
}

int32_t SXSoundFileDrop::getOperation(ZKDraggingInfo* info) {
    const bool canCopy = info->getOperationMask() & (ZKDraggingInfo::Copy | ZKDraggingInfo::Generic);
    return canCopy ? ZKDraggingInfo::Copy : ZKDraggingInfo::None;
}

// -- Hovering

int32_t SXSoundFileDrop::hover(ZKDraggingInfo* info) {
    // A width of 0 means that nothing has been read yet. This must come before _analysis is tested
    // below, because readFile sets it, and leaves it null for a file that can't be dropped.
    const ZKRect rect = _frame.width == 0 ? readFile(info) : _frame;
    const ZKRect frame =
        _analysis ? _view->getDropRectAtPoint(rect, _view->convertPointFromRootView(info->getLocation())) : ZKRect{};
    if (frame.width <= 0 || frame.height <= 0) {
        forget();
        return ZKDraggingInfo::None;
    }
    // The list is evaluated from left to right: first the former frame, while _frame takes the new
    // one, then the new frame. Both places are marked, and on the first hover the empty former one
    // is skipped.
    for (const ZKRect changed : {std::exchange(_frame, frame), frame})
        if (changed != ZKRect{})
            _view->setNeedsDisplayInRect(ZKGrowRect(changed, 1));
    return getOperation(info);
}

void SXSoundFileDrop::scroll(ZKDraggingInfo* info) {
    constexpr double interval = 0.05;
    ZKClipView* clipView = _view->getEnclosingClipView();
    if (!clipView)
        return;
    const ZKRect formerRect = _view->getVisibleRect();
    clipView->autoscrollForDrag(info);
    // The clip view did not move, because the pointer is not at an edge or the end is reached, so
    // the timer has nothing left to repeat.
    if (_view->getVisibleRect() == formerRect)
        return stopScrolling();
    _lastInfo = info;
    // While the pointer rests at an edge no new drag events need come, so the timer repeats the
    // last one 20 times a second. There is one timer for the whole scroll; later calls just
    // replace _lastInfo.
    if (!_scrollTimer)
        _scrollTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* object) {
                auto* drop = static_cast<SXSoundFileDrop*>(object);
                // The update can lead to forget, which clears _lastInfo, so the info is held by a
                // reference of its own during the call.
                drop->_view->dragUpdated(ZKRef<ZKDraggingInfo>(drop->_lastInfo));
            },
            this, interval, true);
}

void SXSoundFileDrop::stopScrolling() {
    _lastInfo = nullptr;
    if (const ZKRef<ZKTimer> timer = std::exchange(_scrollTimer, nullptr))
        timer->invalidate();
}

// _hasNotes and the range are left as they are, since readFile sets them again before a new frame
// can appear.
void SXSoundFileDrop::forget() {
    stopScrolling();
    _analysis = nullptr;
    _image = nullptr;
    _beatZeroTime = 0;
    _snapOffset = _silenceQuanta = 0;
    _keepsSilence = false;
    if (std::exchange(_frame, {}) != ZKRect{})
        _view->setNeedsDisplay();
}

// -- What is dragged

/// Answers the place of its image. Without analysis info afterwards, it can't be dropped.
ZKRect SXSoundFileDrop::readFile(ZKDraggingInfo* info) {
    forget();
    const ZKRef<ZKFilePath> path =
        _view->getArrangement() && _view->acceptsSoundFileDrops() ? getSoundFilePath(info) : nullptr;
    if (!path)
        return {};
    const ZKRef<ZKDictionary> analysis =
        openOrNull([&] { return SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(path); });
    _hasNotes = SXMidiFileFromSxdReader::hasNotes(analysis);
    // Without notes the sound can be dropped just where the view takes unanalysed files;
    // insertInto then has them detected.
    if (!analysis || (!_hasNotes && !_view->acceptsUnanalysedSoundFiles()))
        return {};
    // The range and _analysis have to be set before getNotes, which reads both.
    readRange(info);
    _analysis = analysis;
    const ZKRef<ZKList> notes = getNotes();
    const ZKRef<ZKSoundFile> soundFile = openOrNull([&] { return ZKSoundFile::soundFileWithPath(path); });
    // A range may lie where nothing is sung or played. Such a part is refused, and align can count
    // on a first note.
    if (!soundFile || (_hasNotes && notes->getCount() == 0)) {
        _analysis = nullptr;
        return {};
    }
    if (notes)
        align(notes);
    return _view->createDropImage(soundFile, notes, info);
}

/// A part of the sound, as "start,length".
void SXSoundFileDrop::readRange(ZKDraggingInfo* info) {
    // These values stand for the whole sound, and remain if the text is missing or has other than
    // two parts. "12.5,4" gives a start of 12.5 and a duration of 4 seconds.
    _rangeStart = -1;
    _rangeDuration = 0;
    auto* text = ZKCast<ZKString>(info->getPasteboard()->getObjectForType("SXTimeRangePBoardType"_zk));
    const ZKList* numbers = text ? text->getComponentsSeparatedByString(","_zk) : nullptr;
    if (!numbers || numbers->getCount() != 2)
        return;
    _rangeStart = numbers->getObjectAtIndex<ZKString>(0)->getFloatValue();
    _rangeDuration = numbers->getObjectAtIndex<ZKString>(1)->getFloatValue();
}

SXTimeRange SXSoundFileDrop::getRange(ZKSoundFile* soundFile) const {
    if (_rangeDuration < shortestRange)
        return {0, soundFile->getDuration()};
    // A start before the sound moves to 0 and the length stays: -0.5 with a duration of 2 becomes
    // 0 to 2.
    const double start = std::max(_rangeStart, 0.0F);
    return {start, start + _rangeDuration};
}

/// Null without analysis.
ZKRef<ZKList> SXSoundFileDrop::getNotes() const {
    if (!SXMidiFileFromSxdReader::hasNotes(_analysis))
        return nullptr;
    ZKList* allNotes = _analysis->getObjectForKey<ZKList>("notes"_zk);
    // This is the list of the analysis itself, so callers should not change it.
    if (_rangeDuration < shortestRange)
        return allNotes;
    // Note times are counted from the time offset, the range from the beginning of the file. With
    // an offset of 0.2, a range from 10 seconds is compared with note times from 9.8.
    const double start = _rangeStart - SXMidiFileFromSxdReader::getTimeOffset(_analysis);
    const ZKRef<ZKList> notes = ZKNew<ZKList>();
    for (SXRawNote* note : ZKEach<SXRawNote>(allNotes))
        if (SXLiesMostlyIn(note->getStartTime(), note->getStartTime() + note->getTimeLength(), start,
                           start + _rangeDuration))
            notes->addObject(note);
    return notes;
}

namespace {

// Rounds to the nearest quantum, for beats from 0 on: 24.6 quanta become 25.1 and are cut to 25.
int32_t getQuanta(double beats) { return ZKTruncate(beats * SXQuantaPerQuarterNote + 0.5); }

} // namespace

/// The first note goes to the grid. But a voice that enters later than others keeps the silence that it was recorded
/// with, so that they are together when they are dropped on the same line.
void SXSoundFileDrop::align(ZKList* notes) {
    // Needs at least one note and an _analysis. A dragged range never keeps its silence, since it
    // was cut out on purpose.
    constexpr double longestBreath = 1.5; // seconds
    const auto* first = notes->getFirstObject<SXRawNote>();
    const double timeOffset = SXMidiFileFromSxdReader::getTimeOffset(_analysis);
    _keepsSilence = _rangeDuration < shortestRange && first->getStartTime() + timeOffset > longestBreath;
    if (_keepsSilence) {
        const double tempo = SXMidiFileFromSxdReader::getTempoAtTime(_analysis, 0);
        // The time offset is rounded to whole beats, so that the first note keeps its place within
        // the beat. At tempo 120, an offset of 0.5 seconds is 1 beat; a first note at beat 11 then
        // has 12 beats of silence before it.
        _silenceQuanta = getQuanta(first->getStartBeat() + std::round(timeOffset * tempo / 60));
    } else if (_view->snapsTimeToGrid() || _view->adaptsNotesToTempo())
        alignToGrid(first);
}

// Finds two deviations of the first note: _snapOffset, its distance in quanta from the nearest
// line of the grid, and _beatZeroTime, the seconds by which it strays from its own beat.
// getDropTime adds them to the place the user points at. A negative grid stands for bars, and 0
// for no grid, which leaves _snapOffset alone.
void SXSoundFileDrop::alignToGrid(const SXRawNote* first) {
    const double beat = first->getStartBeat();
    const int32_t quanta = getQuanta(beat);
    const int32_t grid = _view->getQuantizeQuanta();
    if (grid < 0) {
        const int32_t quantaPerBar = _view->getArrangement()->getTimeTrack()->getQuantaPerBarAtTime(beat);
        SXBarWalk bars(_analysis->getObjectForKey<ZKList>("timeSignatures"_zk));
        bars.goTo(beat);
        _snapOffset = quanta - getQuanta(bars.getStartOfBar(beat));
        if (_snapOffset > quantaPerBar / 2)
            _snapOffset -= quantaPerBar;
    } else if (grid > 0) {
        // With a grid of 96, a note at 250 has a remainder of 58. That is more than half, so it
        // becomes 58 - 96 = -38: the note comes 38 quanta before the line at 288.
        _snapOffset = quanta % grid;
        if (_snapOffset > grid / 2)
            _snapOffset -= grid;
    }
    const double tempo = SXMidiFileFromSxdReader::getTempoAtTime(_analysis, beat);
    // At tempo 120, a note on beat 4 is due after 4 * 60 / 120 = 2 seconds. If it starts at 2.03,
    // it is 0.03 seconds late and stays so after the drop. Without a tempo there is nothing to
    // compare with.
    _beatZeroTime = tempo > 0 ? first->getStartTime() - beat * 60 / tempo : 0;
}

/// Also when its notes were detected only as it was dropped.
bool SXSoundFileDrop::followsTempo() const {
    return _view->adaptsNotesToTempo() && SXMidiFileFromSxdReader::hasNotes(_analysis);
}

/// On the grid, where there is one.
int32_t SXSoundFileDrop::getQuantaAtX(float x) const {
    const SXTimeTrack* timeTrack = _view->getArrangement()->getTimeTrack();
    double time = _view->getTimeAtX(x);
    int32_t grid = _view->snapsTimeToGrid() || _view->adaptsNotesToTempo() ? _view->getQuantizeQuanta() : 0;
    // The time track is asked for the nearest bar first; the grid is then 0, so that the
    // conversion doesn't round a second time.
    if (grid < 0) {
        time = timeTrack->getNearestBarTime(time);
        grid = 0;
    }
    return timeTrack->getQuantaForTime(time, grid);
}

// Needs an arrangement. It reads the offsets that align has set, so it gives the final time only
// after the notes are known.
double SXSoundFileDrop::getDropTime(int32_t quanta) const {
    const SXTimeTrack* timeTrack = _view->getArrangement()->getTimeTrack();
    const double dropTime = timeTrack->getTimeForQuanta(quanta + _snapOffset);
    // The recording that a song was made of begins at time 0, beside its first bar.
    const double halfBeat = 30 / timeTrack->getTempoAtTime(dropTime);
    // At tempo 120 half a beat is 0.25 seconds. If the song's first quantum lies at 0.1, a sound
    // that keeps its silence goes to 0 instead, in step with the recording.
    if (_keepsSilence && !followsTempo() && quanta == 0 && std::abs(dropTime) < halfBeat)
        return 0;
    return _view->snapsTimeToGrid() && !followsTempo() ? _beatZeroTime + dropTime : dropTime;
}

double SXSoundFileDrop::getDropTimeAtX(float x) const {
    return _view->getArrangement() ? getDropTime(getQuantaAtX(x)) : 0;
}

float SXSoundFileDrop::getDropXAtX(float x) const { return _view->getXForTime(getDropTimeAtX(x)); }

// Describes the sound as it would lie in the view at x: its horizontal place, its scale, and where
// in the file it starts. Notes may be null, but not an empty list. The height is not set here for
// a sound without notes.
SXDroppedSound SXSoundFileDrop::place(ZKSoundFile* soundFile, ZKList* notes, float x) const {
    SXDroppedSound sound{.file = soundFile, .notes = notes, .secondsPerPixel = 1 / _view->getPixelsPerSecond()};
    sound.timeOffset = SXMidiFileFromSxdReader::getTimeOffset(_analysis);
    sound.samplesPerPixel = ZKTruncate(soundFile->getSampleRate() / _view->getPixelsPerSecond());
    sound.rect.x = getDropXAtX(x);
    if (!notes) {
        const SXTimeRange range = getRange(soundFile);
        sound.startTime = sound.firstNoteTime = range.start;
        // A range of 4 seconds at 100 pixels per second is 400 wide.
        sound.rect.width = static_cast<float>(range.end - range.start) * _view->getPixelsPerSecond();
        return sound;
    }
    const SXRawNote* first = sound.getFirstNote();
    const SXRawNote* last = sound.getLastNote();
    sound.startTime = sound.firstNoteTime = first->getStartTime();
    if (_view->adaptsNotesToTempo()) {
        const double tempo = SXMidiFileFromSxdReader::getTempoAtTime(_analysis, first->getStartBeat());
        // A song at 60 and a sound at 120 give a factor of 0.5: each pixel covers half as many
        // seconds of the sound, and the image gets twice as wide.
        if (tempo > 0)
            sound.secondsPerPixel *=
                _view->getArrangement()->getTimeTrack()->getTempoAtTime(_view->getTimeAtX(x)) / tempo;
        sound.startTime = first->getSourceStartTime();
    }
    // Comes last because it replaces either start above. In note times, minus the offset is the
    // beginning of the file, so the width includes the silence before the first note;
    // firstNoteTime keeps the note itself.
    if (_keepsSilence)
        sound.startTime = -sound.timeOffset;
    sound.rect.width =
        static_cast<float>((last->getStartTime() + last->getTimeLength() - sound.startTime) / sound.secondsPerPixel);
    sound.findKeys();
    return sound;
}

// -- Its image

template <class Draw>
void SXSoundFileDrop::drawImage(ZKSize size, Draw draw) {
    _image = ZKImage::createWithSize(size.width, size.height);
    _image->lockFocus();
    // The focus is given back even if drawing throws; otherwise later drawing would still go into
    // the image.
    const ZKScopeExit end([this] { _image->unlockFocus(); });
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(_view->getAppearance()->getWhiteColor());
    context->fillRect({0, 0, size.width, size.height});
    draw(context);
}

// The image is a small blank square, while the returned rectangle has the length of the sound.
// Notes from 2 to 6 seconds at 50 pixels per second make it 200 wide.
ZKRect SXSoundFileDrop::makeTile(ZKSoundFile* soundFile, ZKList* notes) {
    constexpr float tileSize = 16;
    constexpr float height = 100;
    drawImage({tileSize, tileSize}, [](ZKGraphicsContext*) {});
    double duration = soundFile->getDuration();
    if (notes) {
        const auto* last = notes->getLastObject<SXRawNote>();
        duration = last->getStartTime() + last->getTimeLength() - notes->getFirstObject<SXRawNote>()->getStartTime();
    }
    return {0, 0, static_cast<float>(duration) * _view->getPixelsPerSecond(), height};
}

ZKRect SXSoundFileDrop::makeImage(SXDroppedSound& sound, const char* table, ZKString* pitchText) {
    constexpr float widest = 1000;
    // Changes the caller's sound too, so that its waveform is drawn for the limited width.
    sound.rect.width = std::min(std::ceil(sound.rect.width), widest);
    _image = nullptr;
    // Written as a negation so that a width or height that is not a number is refused as well.
    if (!(sound.rect.width >= 1 && sound.rect.height >= 1))
        return {};
    drawImage({sound.rect.width, sound.rect.height}, [&](ZKGraphicsContext* context) {
        ZKAppearance* appearance = _view->getAppearance();
        context->setColor(SXGetSkinColor("wave"_zk, appearance->getDarkGrayColor()));
        sound.drawWaveform(context);

        // What does not fit into a short sound would only hide its notes.
        const auto drawLabel = [&](const char* originalText, ZKString* adaptedText, float y) {
            constexpr float margin = 10;
            ZKString* text = adaptedText ? adaptedText : ZKLocalizedString(originalText, table);
            // A text 80 wide needs an image of at least 100, for the margin on both sides.
            if (appearance->getSystemFont()->getStringWidth(text).width + 2 * margin > sound.rect.width)
                return;
            context->setColor(SXGetSkinColor("ink"_zk, adaptedText
                                                           ? SXAppearance::getSharedAppearance()->getHighlightColor()
                                                           : appearance->getBlackColor()));
            context->drawString(text, margin, y);
        };
        context->setFont(appearance->getSystemFont());
        drawLabel("Using Original Tempo",
                  _view->adaptsNotesToTempo() ? ZKLocalizedString("Adapting Tempo", table) : nullptr, 15);
        drawLabel("Using Original Pitch", pitchText, 27);
    });
    return sound.rect;
}

/// What lies below shines through.
void SXSoundFileDrop::draw(ZKRect rect) const {
    if (_frame == ZKRect{})
        return;
    ZKGraphicsContext* context = _view->getGraphicsContext();
    context->saveGraphicsState();
    // The clip keeps the half-transparent image from being laid twice over parts that this pass
    // doesn't draw anew.
    context->clipToRect(rect);
    if (_image)
        _image->compositeToPoint({_frame.x, _frame.y}, ZKImage::HalfTransparent);
    _view->drawFrameRect(_frame);
    context->restoreGraphicsState();
}

// -- Dropping it

namespace {

/// Nothing can be written beside a library's sound.
void tellOfMissingNotes() {
    if (ZKApplication* application = ZKApplication::getApplication())
        application->runAlertPanel(
            ZKLocalizedString("Adding Melody", "Arrangement"),
            ZKLocalizedString("This sound has no notes in its library, and can only be heard there.", "Arrangement"),
            ZKLocalizedString("OK", "Arrangement"));
}

} // namespace

// Nobody concludes a drop that has failed, be it for a lack of memory.
bool SXSoundFileDrop::insert(ZKDraggingInfo* info) {
    const ZKRef<SXZoroView> view = _view; // the detection lets others act
    bool isInserted = false;
    // After a successful drop the image and the frame are left for whoever concludes it.
    const ZKScopeExit end([&] {
        if (!isInserted)
            forget();
    });
    const ZKPoint point = _view->convertPointFromRootView(info->getLocation());
    // Hovering is made up for, since the steps below need the frame, _analysis and _hasNotes.
    if (_frame.width == 0)
        _view->dragUpdated(info); // it has not even hovered
    const ZKRef<ZKFilePath> path = _frame.width != 0 ? getSoundFilePath(info) : nullptr;
    if (path && !_hasNotes && !SXSourceWavePool::isOutsideFileArchive(path)) {
        tellOfMissingNotes();
        return false;
    }
    // The melody is asked for just when there is a file to put into it.
    const ZKRef<SXMelody> melody = path ? _view->getMelodyForDrop(point) : nullptr;
    const ZKRef<ZKList> notes = melody ? insertInto(melody, path, point.x) : nullptr;
    isInserted = notes && notes->getCount() > 0;
    if (!isInserted)
        return false;
    if (ZKApplication* application = ZKApplication::getApplication())
        application->noteRecentDocument(path);
    // The tempo compensation follows once the notes have their final pitches, and the undo name is
    // set when nothing can fail any more.
    _view->adaptNotesToToneScale(notes, melody);
    if (melody->getPlayTempoAdaption() != 0)
        melody->updateTempoCompensation();
    _view->setUndoActionName(ZKLocalizedString("Adding Melody", "Arrangement"), false);
    return true;
}

ZKList* SXSoundFileDrop::insertInto(SXMelody* melody, ZKFilePath* path, float x) {
    const ZKRef<ZKSoundFile> soundFile = openOrNull([&] { return ZKSoundFile::soundFileWithPath(path); });
    if (!soundFile || !SXModelServices::get()->prepareForSoundFile(path))
        return nullptr;
    const SXTimeRange range = getRange(soundFile);
    // Read before detection, which lets the user scroll or zoom meanwhile: the sound belongs where
    // the pointer was when it was dropped. The time has to wait, because align may set the offsets
    // during detection.
    const int32_t quanta = getQuantaAtX(x);
    ZKProgressPanel* panel = _hasNotes ? nullptr : ZKProgressPanel::getSharedProgressPanel();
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
    // _hasNotes still tells how the file came. isAnalysed is also true when detect has just found
    // notes.
    const bool isAnalysed = _hasNotes || detect(path);
    if (!_view->getArrangement())
        return nullptr; // it was closed meanwhile
    const int32_t scoreGrid = followsTempo() ? _view->getQuantizeQuanta() : 0;
    // A sound that keeps its silence starts with the beginning of the file, unless its notes
    // follow a score grid. Then it starts with the first note, which moves on by the silence:
    // dropped at beat 4 with 12 beats of silence, it comes to beat 16. Without silence
    // _silenceQuanta is 0 and adds nothing.
    const bool beginsWithNote = isAnalysed && (!_keepsSilence || scoreGrid != 0);
    const double time = getDropTime(beginsWithNote ? quanta + _silenceQuanta : quanta);
    return melody->insertSoundFileAtTime(path, scoreGrid, beginsWithNote, _view->getEffectiveQuantizeQuanta(), time,
                                         range.end - range.start, range.start);
}

/// So that it comes to the same place as when it is dropped once more. False where no notes are heard.
bool SXSoundFileDrop::detect(ZKFilePath* path) {
    SXSourceWavePool::getSharedPool()->ensureDetected(SXDetectSoundfileParameters::createForSoundFile(path), path);
    // The analysis read while hovering had no notes, so it is replaced by the one that detection
    // has left.
    _analysis = openOrNull([&] { return SXMidiFileFromSxdReader::getSharedReader()->getSxdInfo(path); });
    const ZKRef<ZKList> notes = getNotes();
    // The arrangement may have been closed during detection, and alignToGrid reads its time track.
    if (!notes || notes->getCount() == 0 || !_view->getArrangement())
        return false;
    align(notes);
    return true;
}
