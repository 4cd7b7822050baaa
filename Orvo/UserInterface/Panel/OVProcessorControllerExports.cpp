// The selected key as a sound file, which the instrument itself plays, and as a MIDI file.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/SXMelodyMidiOutput.h"
#include "Common/Model/SourceWaves/SXReplacedSound.h"
#include "Orvo/Engine/OVKeyMapping.h"
#include "Orvo/Engine/OVProgram.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSettings.h"
#include "Orvo/UserInterface/Sheets/OVExportMidiSheet.h"
#include "ZKAudio/Midi/ZKMidiFileReader.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Views/ZKRootView.h"

#include <cmath>
#include <limits>

namespace {

// Null also when there is no application to ask; askWhereToExport treats that like a panel that
// gave no file.
ZKFilePath* askForFile(ZKFileType* type) {
    ZKApplication* application = ZKApplication::getApplication();
    return application ? application->runSavePanel(nullptr, ZKList::createWithObjects(type)) : nullptr;
}

/// Null where nothing does.
ZKString* findWhatForbidsReplacing(ZKFilePath* sound) {
    return SXIsPlayedBySong(sound)
               ? ZKString::createWithFormatString(ZKLocalizedString("%@ cannot be replaced, as an open song plays its "
                                                                    "sound. Please choose another name.",
                                                                    "Application"),
                                                  sound->getLastPathComponent())
               : nullptr;
}

/// One round of the phrase; 0 when it has none.
int32_t countFrames(const SXArrangement* phrase, double sampleRate) {
    const double seconds = phrase->getArrPlayRangeEndPos() - phrase->getArrPlayRangeStartPos();
    // The play tempo acts as a ratio: 4 seconds at 44100 Hz and a play tempo of 2 make 88200
    // frames.
    const double frames = seconds * sampleRate / phrase->getArrPlayTempo();
    // A tempo of 0 can give infinity or no number at all, and both fail these comparisons, so the
    // conversion to an integer stays within its range.
    return frames > 0 && frames < std::numeric_limits<int32_t>::max() ? static_cast<int32_t>(frames) : 0;
}

} // namespace

/// Both are null when there is nothing to do. The host may put another phrase on the key while the user is asked: then
/// that is exported.
std::pair<ZKRef<OVKeyMapping>, ZKRef<ZKFilePath>> OVProcessorController::askWhereToExport(ZKFileType* type) {
    // Comes first because the user is told about it, while a key with nothing on it ends silently
    // below.
    if (_selectedKeyMapping && _selectedKeyMapping->hasMissingSounds()) {
        tellUser("The sounds of this phrase are missing."_zk);
        return {};
    }
    if (!_selectedKeyMapping || !_selectedArrangement)
        return {};
    // The number of the key is kept while the panel is open, not the mapping, which is looked up
    // again afterwards.
    const int32_t key = _selectedKeyMapping->getKey();
    const ZKRef<ZKFilePath> path = askForFile(type);
    if (!path || !getProgram())
        return {};
    // The key may be empty by now. As the user has already chosen a file, that is reported and not
    // passed over.
    OVKeyMapping* mapping = getProgram()->getKeyMapping(key);
    if (mapping && mapping->getPhrase())
        return {mapping, path};
    tellThatFileWasNotSaved(path);
    return {};
}

// -- Sound

void OVProcessorController::exportSelectedKeyAsSound() {
    constexpr double secondsWaiting = 10;
    constexpr double pollInterval = 0.5;
    // The members for the export hold one at a time, so a second must not start before
    // finishSoundExport has emptied them.
    if (isExportingSound())
        return;
    // Keeps the controller alive while the save panel is open.
    const ZKRef<OVProcessorController> self = this;
    const auto [mapping, path] = askWhereToExport(ZKSoundFile::getWAVEFileType());
    const ZKRef<OVInstrument> instrument = getInstrument();
    // A cancelled panel and a phrase without length both come out as 0 and end here.
    const int32_t frames = mapping ? countFrames(mapping->getPhrase(), instrument->getSampleRate()) : 0;
    if (frames == 0)
        return;
    // Has to be asked before the file is opened for writing at that path.
    if (ZKString* problem = findWhatForbidsReplacing(path))
        return tellUser(problem);
    // Any format other than mono is recorded in stereo.
    const int32_t channels = instrument->getOutputChannelFormat() == ZKAudioMono ? ZKAudioMono : ZKAudioStereo;
    const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->setCanRepeat(true);
    try {
        file->openForWriting(path, ZKSoundFileWAVE, channels, instrument->getSampleRate(), ZKAudioInt24);
    } catch (ZKException* exception) {
        exception->log();
        return tellThatFileWasNotSaved(path);
    }
    file->openWriteBuffers(instrument->getBufferSize(), secondsWaiting);
    // The frame count and the file are in place before the key is pressed, or the beginning of the
    // sound could be missed.
    mapping->setSamplesToRecord(frames);
    mapping->setRecordingFile(file);
    _exportedKeyMapping = mapping;
    _exportedFrameCount = frames;
    if (!pressKey(mapping->getKey()))
        mapping->setSamplesToRecord(0); // the timer finds that there is no sound, and tells the user
    _exportSheet = ZKViewController::loadViewControllerFromUserInterface("Export"_zk, nullptr);
    showSheet(_exportSheet);
    if (ZKRootView* rootView = getView()->getRootView())
        rootView->makeFirstResponder(getView()); // Escape ends it
    // The timer gets a bare pointer to the controller, so finishSoundExport must invalidate it
    // when the export ends.
    _exportTimer = ZKTimer::scheduledTimerWithFunction(pollSoundExport, this, pollInterval, true);
}

// It may also end because the key sounds no more, or because the host plays nothing at all.
void OVProcessorController::pollSoundExport(void* controller) {
    // Holds the controller until the message has been shown, even if ending the export lets go of
    // it elsewhere.
    const ZKRef<OVProcessorController> self = static_cast<OVProcessorController*>(controller);
    const ZKRef<OVKeyMapping> mapping = self->_exportedKeyMapping;
    // Waits while frames are still wanted and the key still sounds. If either stops, the export is
    // finished and judged.
    if (mapping->getSamplesToRecord() > 0 && mapping->isPlayedInEditor())
        return;
    // Fetched before finishSoundExport takes it off the mapping, as the reason for a failure is
    // read from it afterwards.
    const ZKRef<ZKSoundFile> file = mapping->getRecordingFile();
    if (self->finishSoundExport())
        return;
    ZKString* message = ZKLocalizedString("The sound could not be exported completely.", "Application");
    // A failure noted during recording comes first; only without one is an open song looked for as
    // the reason.
    ZKString* reason = file->getRecordingFailure();
    if (!reason)
        reason = findWhatForbidsReplacing(file->getFilePath());
    tellUser(reason ? ZKString::createWithFormat("%@\n\n%@", message, reason) : message);
}

// A buffer that is being played may still have the file. It queues its samples into a file that takes no more. Nothing
// is left of a part: neither in a former sound's place nor under a new name.
bool OVProcessorController::finishSoundExport() {
    // The members are emptied as they are read, so a second call finds no mapping and returns true
    // without doing anything.
    if (const ZKRef<ZKTimer> timer = std::exchange(_exportTimer, nullptr))
        timer->invalidate();
    const ZKRef<OVKeyMapping> mapping = std::exchange(_exportedKeyMapping, nullptr);
    if (!mapping)
        return true;
    mapping->setSamplesToRecord(0); // until then the key plays on
    releaseKey(mapping->getKey());
    if (const ZKRef<ZKViewController> sheet = std::exchange(_exportSheet, nullptr))
        endSheet(sheet);
    // Held here because the mapping lets go of the file in the next line, before it is closed.
    const ZKRef<ZKSoundFile> file = mapping->getRecordingFile();
    mapping->setRecordingFile(nullptr);
    // Judged twice: before closing, to decide whether to discard, and after it, because closing
    // can fail too. With 88200 frames expected, a file of 60000 is not whole.
    const auto isWhole = [&] {
        return !file->getRecordingFailure() && !file->hasKeptFormerFile() &&
               file->getSampleCount() >= _exportedFrameCount;
    };
    // Turns an exception into a failure noted in the file, where isWhole finds it, so that the
    // remaining steps still run.
    const auto attempt = [&](void (ZKSoundFile::*step)()) {
        try {
            (file->*step)();
        } catch (ZKException* exception) {
            file->reportRecordingFailure(exception);
        }
    };
    // Goes before the first judgement, so that a failure in closing the buffers counts in it.
    attempt(&ZKSoundFile::closeWriteBuffers);
    if (!isWhole() || SXIsPlayedBySong(file->getFilePath())) // somebody may have opened a song meanwhile
        file->discard();
    attempt(&ZKSoundFile::close);
    SXRemoveFormerAnalysis(file);
    return isWhole();
}

// -- MIDI

OVExportMidiSettings* OVProcessorController::getMidiExportSettings() {
    // Read from the preferences once, at first use. The sheet and the export share this object, so
    // what is set in the sheet applies to the export.
    if (!_midiExportSettings) {
        _midiExportSettings = ZKNew<OVExportMidiSettings>();
        _midiExportSettings->readFromPreferences();
    }
    return _midiExportSettings;
}

// Opens the sheet with the shared settings; the file itself is written by exportSelectedKeyAsMidi.
void OVProcessorController::exportMidi(ZKAction*) {
    if (!_selectedKeyMapping)
        return;
    OVExportMidiSheet* sheet = OVExportMidiSheet::createSheet();
    sheet->setProcessorController(this);
    sheet->setSettings(getMidiExportSettings());
    showSheet(sheet);
}

void OVProcessorController::exportSelectedKeyAsMidi() {
    const ZKRef<OVProcessorController> self = this;
    const auto [mapping, path] = askWhereToExport(ZKMidiFileReader::getFileType());
    if (!mapping)
        return;
    const ZKRef<SXArrangement> phrase = mapping->getPhrase();
    // Preparing the mixer and the MIDI outputs changes the phrase, and the pause keeps that out of
    // the undo history until the method returns.
    const ZKUndoPause pause(phrase->getUndoManager());
    // The loop below takes a mixer track from each track with a melody, so the mixer must exist
    // first.
    if (!phrase->hasAudioMixer())
        phrase->setupAudioMixer();
    const ZKRef<ZKList> mixerTracks = ZKNew<ZKList>();
    for (SXTrack* track : ZKEach<SXTrack>(phrase->getTracks())) {
        SXMelody* melody = track->getMelody();
        // Tracks without a melody are left out of the list and so out of the export.
        if (!melody)
            continue;
        SXMelodyMidiOutput* output = melody->getMidiOutput();
        output->_setShouldUsePitchBend(getMidiExportSettings()->usesPitchBend());
        output->_setPitchBendMode(SXMelodyMidiOutput::BendFromEachNote);
        output->_setPitchBendRange(getMidiExportSettings()->getPitchBendRange());
        mixerTracks->addObject(track->getMixerTrack());
    }
    // Stays false when an exception is thrown, so that both kinds of failure lead to the same
    // message.
    bool isWritten = false;
    try {
        isWritten = phrase->exportMidiFiles(mixerTracks, true, getMidiExportSettings()->isQuantized(), path,
                                            phrase->getArrPlayRangeStartPos(), phrase->getArrPlayRangeEndPos());
    } catch (ZKException* exception) {
        exception->log(); // there is no place for the file
    }
    if (!isWritten)
        tellThatFileWasNotSaved(path);
}
