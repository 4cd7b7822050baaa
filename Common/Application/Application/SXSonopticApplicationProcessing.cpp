// Scripts that analyse sound files, render them anew, or arrange them for the user.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Export/SXExportPanel.h"
#include "Common/Application/Scripting/SXScriptParameters.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Detection/SXDetectSoundfileParameters.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/Melody/Segments/SXWaveSegment.h"
#include "Common/Model/SourceWaves/SXProcessSoundfileParams.h"
#include "Common/Model/SourceWaves/SXReplacedSound.h"
#include "Common/Model/SourceWaves/SXSoundChecksum.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Common/Model/SourceWaves/SXSourceWavePool.h"
#include "Common/Model/SourceWaves/SXUnreadableSound.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/SoundFiles/SXSaveMelodyDefinition.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "Platform/Files.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKWritingFailure.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cmath>

namespace {

using Choice = SXScriptParameters::Choice;

constexpr char detectCommand[] = "DetectSoundfile";
constexpr char processCommand[] = "ProcessSoundfile";

/// Sounds are also changed by what others do when they hear of a change.
void deliverNotifications() { ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications(); }

// -- Paths

ZKString* requireString(const SXScriptParameters& parameters, const char* command, const char* key) {
    // Raising does not return, so callers can use the result without checking whether the
    // parameter was given.
    if (!parameters.has(key))
        SXRaiseScriptingException("%s: %s not defined.", command, key);
    return parameters.getString(key);
}

ZKFilePath* requireFile(ZKString* text, const char* command) {
    ZKFilePath* path = ZKFilePath::createWithPosixPath(text);
    if (!path)
        SXRaiseScriptingException("%s: %@ is invalid.", command, text);
    // Whatever is not a file ends here, so a script that names a folder as its source is told that
    // it does not exist.
    if (!path->isFile())
        SXRaiseScriptingException("%s: %@ does not exist.", command, text);
    return path;
}

/// Where the script wants a file or folder. The type may be null.
ZKFilePath* requireDestination(ZKString* text, ZKFileType* type, bool mustBeWritable) {
    // The text is taken apart because the directory has to be there already, while the file or
    // folder in it may still have to be made. The name and type are then joined to the directory
    // again.
    ZKString* directoryText = text->getStringByDeletingLastPathComponent();
    ZKFilePath* directory = ZKFilePath::createWithPosixPath(directoryText);
    if (!directory)
        SXRaiseScriptingException("%s: directory %@ is invalid.", processCommand, directoryText);
    ZKString* name = text->getLastPathComponent();
    if (type && name->getLength() == 0) // the first sound would be hidden there, and the others skipped
        SXRaiseScriptingException("%s: %@ is invalid.", processCommand, text);
    ZKFilePath* path = directory->getPathToFileWithNameAndFileType(name, type);
    // Found out before anything is rendered, so a script fails at once and not after the work.
    // Callers that only want to know the path pass false and get it for a read-only directory too.
    if (mustBeWritable &&
        (!directory->isDirectory() || platform::isReadOnly(directory->getPosixPath()->getUTF8String()))) {
        ZKString* message =
            ZKString::createWithFormat("%s: directory %@ cannot be written.", processCommand, directoryText);
        // The finished message is passed as an argument and not as the format, because a path in
        // it may contain a percent sign.
        SXRaiseScriptingException("%@", ZKExplainWritingFailure(message, path));
    }
    if (!path)
        SXRaiseScriptingException("%s: %@ is invalid.", processCommand, text);
    return path;
}

} // namespace

ZKFilePath* SXSonopticApplication::getSourceSoundfilePath(ZKAction* action) {
    // Null comes back only for a null action. A parameter that is not given, or a file that is not
    // there, raises instead.
    return action ? requireFile(requireString(SXScriptParameters(action), processCommand, "sourceSoundfile"),
                                processCommand)
                  : nullptr;
}

ZKFilePath* SXSonopticApplication::getDestinationSoundfilePath(ZKAction* action, SXProcessSoundfileParams* parameters,
                                                               bool mustBeWritable) {
    if (!action || !parameters)
        return nullptr;
    // The type of the file follows from the format in the parameters, so readSoundFormatParameters
    // has to run first. In the other order the path would be built for whatever format stood there
    // before.
    return requireDestination(requireString(SXScriptParameters(action), processCommand, "destinationSoundfile"),
                              ZKSoundFile::getFileTypeForFormat(parameters->_soundFileFormat), mustBeWritable);
}

ZKFilePath* SXSonopticApplication::getDestinationFolderPath(ZKAction* action, bool mustBeWritable) {
    // A folder has no file type, so its name is not checked for being empty as that of a sound is.
    return action ? requireDestination(requireString(SXScriptParameters(action), processCommand, "destinationFolder"),
                                       nullptr, mustBeWritable)
                  : nullptr;
}

// -- Formats

namespace {

/// The rate that is wanted, if sounds are rendered with it.
double findSampleRate(double wanted) {
    // The null device is asked only for its list of rates. Callers compare the answer with what
    // they wanted: a difference means that the rate is not available and the default would take
    // its place.
    const ZKRef<ZKAudioNullDevice> device = ZKNew<ZKAudioNullDevice>();
    const bool isAvailable = device->getAvailableSampleRates()->containsObject(ZKNumber::createWithDouble(wanted));
    return isAvailable ? wanted : device->getDefaultSampleRate();
}

} // namespace

void SXSonopticApplication::readSoundFormatParameters(ZKAction* action, SXProcessSoundfileParams* parameters,
                                                      ZKFilePath* source) {
    static constexpr Choice fileFormats[] = {
        {"SND", ZKSoundFileSND}, {"WAV", ZKSoundFileWAVE}, {"AIFF", ZKSoundFileAIFF}, {"SDII", ZKSoundFileSDII}};
    static constexpr Choice sampleFormats[] = {{"PCM16Int", ZKAudioInt16},
                                               {"PCM24Int", ZKAudioInt24},
                                               {"PCM32Int", ZKAudioInt32},
                                               {"PCMFloat", ZKAudioFloat32}};
    // Without a source there is nothing to take formats from, so the parameters stay as they are,
    // even those that do not depend on it.
    if (!action || !parameters || !source)
        return;
    const SXScriptParameters script(action);
    script.take("soundFormatsFromSource", parameters->_soundFormatsFromSource);
    // Either all three formats come from the source or all three from the script. With the first,
    // format parameters that the script also gives are not looked at.
    if (parameters->_soundFormatsFromSource) {
        const ZKRef<ZKSoundFile> soundFile = ZKNew<ZKSoundFile>();
        soundFile->openForReading(source);
        parameters->_soundFileFormat = soundFile->getFileType();
        parameters->_sampleRate = soundFile->getSampleRate();
        const int32_t format = soundFile->getSampleFormat();
        const bool isKnown = std::ranges::any_of(sampleFormats, [&](const Choice& c) { return c.value == format; });
        // A source can have a sample format that is not among the four offered here. It is then
        // written with 16 bits, while its file type and rate are kept.
        parameters->_sampleFormat = isKnown ? format : int32_t{ZKAudioInt16};
        soundFile->close();
    } else {
        // What the script does not give keeps the value the parameters already have.
        parameters->_soundFileFormat =
            script.getChoice("soundFileFormat", fileFormats).value_or(parameters->_soundFileFormat);
        parameters->_sampleFormat = script.getChoice("sampleFormat", sampleFormats).value_or(parameters->_sampleFormat);
        parameters->_sampleRate = script.getPositiveNumber("sampleRate").value_or(parameters->_sampleRate);
        // A rate that the script names has to be available, or the script ends here. A rate taken
        // from the source is not checked, and logOtherSampleRate reports a difference after the
        // export.
        if (findSampleRate(parameters->_sampleRate) != parameters->_sampleRate)
            SXRaiseScriptingException("Parameter 'sampleRate' has invalid data!");
    }
    script.take("skipIfTargetExists", parameters->_skipIfTargetExists);
    script.take("shouldAllowUserEditing", parameters->_shouldAllowUserEditing);
}

// -- Analysing

namespace {

ZKRef<SXDetectSoundfileParameters> readDetectionParameters(const SXScriptParameters& script) {
    // Limits given as note names are widened by this factor on both sides. A single note of 440 Hz
    // gives a range from about 419 to 462 Hz.
    constexpr float tolerance = 1.05F; // nobody plays or sings in tune throughout
    ZKRef<SXDetectSoundfileParameters> detection = ZKNew<SXDetectSoundfileParameters>();
    // The type of the value is taken from the setter, so one helper serves setters for different
    // number types. If the script does not give the key, the setter is not called and the default
    // stays.
    const auto takeNumber = [&]<class Value>(const char* key, void (SXDetectSoundfileParameters::*set)(Value value)) {
        if (const std::optional<double> number = script.getNumber(key))
            (detection.get()->*set)(static_cast<Value>(*number));
    };
    // Scripts give flags as numbers, and every number but 0 means yes. An absent flag is not the
    // same as 0: it leaves the default alone.
    const auto takeFlag = [&]<class Value>(const char* key, void (SXDetectSoundfileParameters::*set)(Value value)) {
        if (const std::optional<double> number = script.getNumber(key))
            (detection.get()->*set)(*number != 0);
    };
    using D = SXDetectSoundfileParameters;
    takeNumber("lowPitchLimit", &D::setLowPitchLimit);
    takeNumber("highPitchLimit", &D::setHighPitchLimit);
    // Later values replace earlier ones, so the order decides: a note name wins over a limit given
    // as a number, and singlePitchName wins over lowPitchName. The loop for the high limit follows
    // the same order.
    for (const char* key : {"lowPitchName", "singlePitchName"})
        if (const std::optional<float> frequency = script.getFrequencyOfNote(key))
            detection->setLowPitchLimit(*frequency / tolerance);
    for (const char* key : {"highPitchName", "singlePitchName"})
        if (const std::optional<float> frequency = script.getFrequencyOfNote(key))
            detection->setHighPitchLimit(*frequency * tolerance);
    // One flag of the script stands for five settings that belong together. If it is absent, none
    // of them is touched, which differs from giving 0, as that selects percussive separation and
    // full sensitivity.
    if (const std::optional<double> pitched = script.getNumber("isPitchedSound")) {
        const bool isPitched = *pitched != 0;
        detection->setNotesHaveTonalMeaning(isPitched);
        detection->setWantsEventBasedPlayAlgorithm(!isPitched);
        detection->setSeparationPeakLimit(1);
        detection->setNoteSeparationMode(isPitched ? D::Melodic : D::Percussive);
        detection->setPitchDetectionSensitivity(isPitched ? 0.4F : 1);
    }
    script.getNumber("separateNotes"); // scripts have these, but the detection decides
    takeFlag("setMargins", &D::setShouldSetMargins);
    script.getNumber("detectTempo");
    takeFlag("setTempoZeroToSoundZero", &D::setShouldSetTempoZeroToSoundZero);
    takeFlag("needsChecking", &D::setNeedsChecking);
    if (const std::optional<double> tempo = script.getNumber("tempo")) {
        // The tempo counts as the user's only together with the mode set below, so the two are
        // changed as a pair.
        detection->setUserDefinedTempo(*tempo);
        detection->setTempoDefinitionMode(D::TempoFromUser);
    }
    takeNumber("forwardHandleRatio", &D::setForwardHandleRatio);
    takeNumber("backwardHandleRatio", &D::setBackwardHandleRatio);
    takeNumber("forwardHandleLimit", &D::setForwardHandleLimit);
    takeNumber("backwardHandleLimit", &D::setBackwardHandleLimit);
    takeFlag("adaptPitchTransition", &D::setShouldAdaptPitchTransition);
    return detection;
}

/// None that is damaged, of a former take, or only in memory because it could not be stored.
bool hasUsableAnalysis(ZKFilePath* path, ZKString* text) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    bool isDetected = false;
    int32_t problem = 0;
    // The results come back through the captured variables, so they may be read only after this
    // call.
    pool->lookIntoDocument([&] { problem = pool->readSXDInfo(nullptr, path, &isDetected, nullptr); });
    // Raises only if the pool can also name a problem with the sound itself. A failure without one
    // is left to the checks below, and the sound can then be detected anew.
    if (problem != 0 && pool->getReadingProblem(path))
        SXRaiseScriptingException("%s: %@ is invalid.", detectCommand, text);
    ZKFilePath* sxdFilePath = pool->getSXDFilePath(path);
    // All four have to hold. If one fails, the answer is no and detectSoundfile analyses the sound
    // again, which costs time but never skips a sound for an analysis that can't be used.
    return isDetected && SXIsAnalysisThere(sxdFilePath) && !SXIsAnalysisOfOtherSound(sxdFilePath, path) &&
           pool->canOpenSourceWave(path);
}

/// While it shows the detection, the program also hears that the user has gone to another one.
[[nodiscard]] auto showDetection(ZKFilePath* path) {
    ZKProgressPanel* progress = ZKProgressPanel::getSharedProgressPanel();
    progress->setProgress(0);
    progress->setCancelable(false);
    progress->setTitle(ZKLocalizedString("Batch Detect Sound Files", "TuneDepot"));
    progress->setMessage(
        ZKString::createWithFormatString(ZKLocalizedString("Detecting %s", "TuneDepot"), path->getLastPathComponent()));
    progress->begin();
    // The panel ends when the returned object does, so the caller has to keep it in a variable, or
    // the panel would close before the work begins. The pointer is captured by value because the
    // local variable is gone by then. Exceptions are held back, since one that leaves a destructor
    // ends the program.
    return ZKScopeExit([progress] { ZKCallWithoutRaising([progress] { progress->endAfterDelay(1); }); });
}

void logDetected(ZKString* text) { ZKActionQueue::logForScript("Sound File %@ has already been detected.", text); }

/// Where it can't be stored, as on a disk that is read-only, the analysis is still there for the rest of the script.
/// The log tells it, in place of an alert for each sound.
void saveDetected(SXSourceWave* sourceWave) {
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    sourceWave->refreshSavedPitchValues();
    // Nothing is written if the source wave asks for no writing and its file is there. If the file
    // is gone, it is written even though nothing has changed.
    if (!sourceWave->needsSXDWrite() && SXIsAnalysisThere(pool->getSXDFilePath(sourceWave->getSoundFilePath())))
        return; // written as one that nobody has corrected
    ZKActionQueue* queue = ZKActionQueue::getRunningQueue();
    // The writing has to stay on the left of the condition: it must happen even if no script is
    // running, when there is only no queue to take the failure.
    if (!pool->writeSXDFile(sourceWave) && queue)
        queue->logFailure(SXExplainUnsavedMelodyDefinition(sourceWave, "Application"));
}

[[noreturn]] void refuseSound(const char* command, ZKFilePath* path) {
    // The pool may have no explanation. The message then ends after its first sentence, and the
    // separator and the last argument are empty, so that no null gets into the format.
    ZKString* problem = SXSourceWavePool::getSharedPool()->getReadingProblem(path);
    SXRaiseScriptingException("%s: %@ cannot be opened.%s%@", command, path->getPosixPath(), problem ? "\n\n" : "",
                              problem ? problem : ZKString::getEmptyString());
}

} // namespace

void SXSonopticApplication::detectSoundfile(ZKAction* action) {
    const SXScriptParameters script(action);
    ZKString* text = requireString(script, detectCommand, "sourceSoundfile");
    ZKFilePath* path = requireFile(text, detectCommand);
    // Checked before the melody and the panel are made, so running a script again over many sounds
    // passes quickly over those that are done.
    if (hasUsableAnalysis(path, text))
        return logDetected(text);
    const ZKRef<SXMelody> melody = ZKNew<SXMelody>();
    // The melody only serves the detection, so its segments are removed on every way out, also
    // when the sound is refused. Locals end in reverse order: the progress panel goes first, then
    // the segments, and the melody last.
    const ZKScopeExit end([&] { ZKCallWithoutRaising([&] { melody->removeAllWaveSegments(); }); });
    const ZKRef<SXDetectSoundfileParameters> parameters = readDetectionParameters(script);
    const auto endOfDetection = showDetection(path);
    if (!melody->takeNotesFromSoundFile(nullptr, path, parameters, nullptr, nullptr, nullptr))
        refuseSound(detectCommand, path);
    SXSourceWave* sourceWave = melody->getWaveSegmentOfFirstNote()->getSourceWave();
    SXSourceWavePool* pool = SXSourceWavePool::getSharedPool();
    // Asked after the detection and not before, because another script may have stored its own
    // analysis while this one was at work. That one is then taken over and not overwritten.
    if (!pool->isSXDFileSavedByOthers(sourceWave)) {
        saveDetected(sourceWave);
        return;
    }
    pool->takeSXDFile(sourceWave); // of a script that runs beside this one
    logDetected(text);
}

// -- Rendering

namespace {

SXMelody* getFirstMelody(SXArrangement* arrangement) {
    // Null if no melody has notes, which callers have to check before they use it.
    return arrangement->getMelodiesWithNotes()->getFirstObject<SXMelody>();
}

ZKRef<SXPlayAlgorithmParams> readPlayAlgorithm(const SXScriptParameters& script, SXMelody* melody) {
    static constexpr Choice algorithms[] = {{"Time", 1}, {"Voice1", 11}, {"Voice2", 12}, {"Voice3", 13}};
    // An algorithm named by the script wins. Without one, the detection parameters kept with the
    // sound decide between percussive and normal playing.
    if (const std::optional<int32_t> algorithm = script.getChoice("playAlgorithm", algorithms))
        return SXPlayAlgorithmParams::createWithAlgorithmIndex(*algorithm);
    const SXSourceWave* sourceWave = melody->getWaveSegmentOfFirstNote()->getSourceWave();
    // Only the answer 1 counts as yes, and a sound without a source wave is played in the normal
    // way.
    const bool isEventBased =
        sourceWave && sourceWave->getDetectSoundfileParameters()->wantsEventBasedPlayAlgorithm() == 1;
    return isEventBased ? SXPlayAlgorithmParams::createPercussive() : SXPlayAlgorithmParams::create();
}

void readSoundChanges(const SXScriptParameters& script, SXProcessSoundfileParams* parameters,
                      SXArrangement* arrangement) {
    // Both end up in the same duration factor, so the second would silently replace the first.
    if (script.has("durationFactor") && script.has("tempoBPM"))
        SXRaiseScriptingException("%s: Only durationFactor OR tempoBPM can be given!", processCommand);
    script.take("pitchOffset", parameters->_pitchOffset);
    script.take("formantOffset", parameters->_formantOffset);
    const double tempo = arrangement->getTimeTrack()->getFirstBarPosition()->getTempo();
    // The factor is a length and not a speed: a sound at 120 BPM that shall have 60 gets 120 / 60
    // = 2 and lasts twice as long. The sound's own tempo is read from its first bar.
    if (const std::optional<double> newTempo = script.getPositiveNumber("tempoBPM"))
        parameters->_durationFactor = static_cast<float>(tempo / *newTempo);
    if (const std::optional<double> factor = script.getPositiveNumber("durationFactor"))
        parameters->_durationFactor = static_cast<float>(*factor);
}

// An octave has 1200 cents and doubles the frequency: 1200 gives 2, -1200 gives 0.5, and 0 gives
// 1, which changes nothing.
float getRatio(float cents) { return std::exp2(cents / 1200); }

/// Answers whether anything has changed.
bool changePhrase(SXArrangement* arrangement, const SXProcessSoundfileParams& parameters) {
    // Computed factors are seldom exactly 1, so very small differences count as no change. A pitch
    // offset of 0.05 cents, for example, is ignored and the melodies are not updated for it.
    constexpr float smallestFactor = 0.00001F;
    constexpr float smallestOffset = 0.1F; // cents
    const bool changesTempo = std::abs(parameters._durationFactor - 1) > smallestFactor;
    const bool changesPitch = std::abs(parameters._pitchOffset) > smallestOffset;
    const bool changesFormant = std::abs(parameters._formantOffset) > smallestOffset;
    if (changesTempo) {
        // The arrangement takes a speed, the inverse of the duration: a factor of 2 gives a play
        // tempo of 0.5.
        arrangement->setPlayTempo(1 / parameters._durationFactor);
        arrangement->updateTempoAdaptedMelodies();
        // Delivered at once and not at the end, so that what others do about the tempo is done
        // before the pitch is applied, and before the sound is exported.
        deliverNotifications();
    }
    if (changesPitch) {
        arrangement->_setArrPitch(getRatio(parameters._pitchOffset));
        arrangement->applyGlobalOffsetsToMelodies();
        deliverNotifications();
    }
    if (changesFormant)
        arrangement->_setArrFormant(getRatio(parameters._formantOffset));
    return changesTempo || changesPitch || changesFormant;
}

/// For when the user has edited the sound.
void proposeExport(const SXProcessSoundfileParams& parameters) {
    // No destination is given here, only the formats. The script's choice then stands in the panel
    // when the user exports.
    SXExportPanel::getSharedPanel()->setFileSettings(nullptr, parameters._soundFileFormat, parameters._sampleFormat,
                                                     parameters._sampleRate);
}

bool exportFirstTrack(SXArrangement* arrangement, ZKFilePath* path, const SXProcessSoundfileParams& parameters) {
    // Only the mixer track of the first track is rendered, and only from the start of the first
    // note to the end of the last. Time before the first note does not become silence in the file.
    return SXExportPanel::getSharedPanel()->exportAudio(
        arrangement, {.mixerTracks = ZKList::createWithObjects(arrangement->getTrackAtIndex(0)->getMixerTrack()),
                      .path = path,
                      .fileFormat = parameters._soundFileFormat,
                      .sampleFormat = parameters._sampleFormat,
                      .sampleRate = parameters._sampleRate,
                      .start = arrangement->getFirstNoteStartTime(),
                      .end = arrangement->getLastNoteEndTime()});
}

SXEditorController* showEditorForScript(SXArrangementDocument* document, ZKList* melodies) {
    SXEditorController* controller = document->getEditorController(); // a single sound opens in one
    if (!controller)
        controller = document->createEditorController(melodies);
    // Relies on the first melody being there and having a note. Callers pass melodies with notes
    // only.
    controller->getEditorView()->centerOnNote(melodies->getFirstObject<SXMelody>()->getFirstNote());
    controller->showWindow();
    return controller;
}

void logExistingTarget(ZKFilePath* target) {
    ZKActionQueue::logForScript("%@ already exists and has been skipped.", target->getPosixPath());
}

void logOtherSampleRate(ZKFilePath* target, double wanted) {
    // The same lookup that refuses a rate named by the script. Here the file is already written,
    // so the difference is only logged.
    const double sampleRate = findSampleRate(wanted);
    // The format wants whole numbers, so the rates are cut to integers first. Passing a double for
    // %d would be undefined.
    if (sampleRate != wanted)
        ZKActionQueue::logForScript("%@ has %d Hz, and not the %d Hz of its source.", target->getPosixPath(),
                                    ZKTruncate(sampleRate), ZKTruncate(wanted));
}

} // namespace

bool SXSonopticApplication::openSourceOfScript(ZKFilePath* path) {
    // The flag is true only while the document is being opened, and the guard lowers it again even
    // if opening raises. Otherwise documents that the user opens later would count as those of a
    // script.
    _scripting.opensSource = true;
    const ZKScopeExit end([this] { _scripting.opensSource = false; });
    return openDocumentWithFilePath(path);
}

// What it opens is its own, and closed in the end. A song, a page or another script would leave it the user's song.
void SXSonopticApplication::processSoundfile(ZKAction* action) {
    const SXScriptParameters script(action);
    const ZKRef<SXProcessSoundfileParams> parameters = ZKNew<SXProcessSoundfileParams>();
    // Held by references, since the paths are needed until the end, long after the calls that made
    // them.
    const ZKRef<ZKFilePath> source = getSourceSoundfilePath(action);
    readSoundFormatParameters(action, parameters, source);
    const ZKRef<ZKFilePath> destination = getDestinationSoundfilePath(action, parameters, true);
    // Comes before the source is opened, so skipping a sound costs no more than reading the
    // parameters.
    if (destination->isFile() && parameters->_skipIfTargetExists)
        return logExistingTarget(destination);
    // The order matters: opening comes last and happens only for a sound that can be imported and
    // has no document yet. A source that is already open is refused, because the document closed
    // at the end would be the user's.
    if (!SXArrangementDocument::isImportable(source) || getDocumentForFilePath(source) || !openSourceOfScript(source))
        refuseSound(processCommand, source);
    // The document just opened is the last in the list. The reference is declared before the guard
    // and so outlives it, which lets the guard close the windows of a document that still exists.
    const ZKRef<SXArrangementDocument> document = getArrangementDocuments()->getLastObject<SXArrangementDocument>();
    bool isForUser = false;
    // Closes the document on every way out, also when something below raises, unless it has been
    // handed to the user.
    const ZKScopeExit end([&] {
        if (!isForUser)
            ZKCallWithoutRaising([&] { document->closeWindows(); });
    });
    SXArrangement* arrangement = document->getArrangement();
    SXMelody* melody = getFirstMelody(arrangement);
    // A document can open and still hold no notes. There is nothing to render then, and the sound
    // is refused like one that can't be opened.
    if (!melody)
        refuseSound(processCommand, source);
    readSoundChanges(script, parameters, arrangement);
    melody->applyPlayAlgorithmParams(readPlayAlgorithm(script, melody), nullptr);
    const bool isChanged = changePhrase(arrangement, *parameters);

    if (parameters->_shouldAllowUserEditing) {
        if (isChanged) {
            // Acts on the current arrangement, so the document opened above has to be the current
            // one. False makes the change apply to all notes and not just those in the play range.
            resetTimeScaleKeepingPosition(false);
            deliverNotifications();
        }
        proposeExport(*parameters);
        // The document was opened from the source, so the window is given the name of the result
        // that the script wants.
        showEditorForScript(document, ZKList::createWithObjects(melody))
            ->setTitleOfResult(destination->getLastPathComponent());
        // Set only after the editor is shown. If a step before this raises, the guard still closes
        // the document.
        isForUser = true;
        return letUserEditProcessedSound(document);
    }
    // Writing would replace a sound that an open song is using. This is asked only when the script
    // itself writes the file, not when the user edits first.
    if (SXIsPlayedBySong(destination))
        SXRaiseScriptingException("%s: %@ is played by an open song.", processCommand, destination->getPosixPath());
    if (!exportFirstTrack(arrangement, destination, *parameters)) {
        // The panel may have no reason to give, and the message then consists of its first
        // sentence only.
        ZKString* reason = SXExportPanel::getSharedPanel()->getFailure();
        SXRaiseScriptingException("%s: %@ cannot be written.%s%@", processCommand, destination->getPosixPath(),
                                  reason ? "\n\n" : "", reason ? reason : ZKString::getEmptyString());
    }
    logOtherSampleRate(destination, parameters->_sampleRate);
}

// -- An arrangement of several files

// A folder that is there is done with: what the script adds then belongs to nothing, and nothing else is changed.
void SXSonopticApplication::newArrangementForProcessing(ZKAction* action) {
    const SXScriptParameters script(action);
    bool skipsIfTargetExists = true;
    script.take("skipIfTargetExists", skipsIfTargetExists);
    const ZKRef<ZKFilePath> folder = getDestinationFolderPath(action, true);
    // Comes before newDocument, so a skipped folder leaves no empty song behind. The action is
    // taken out of its document first, then the skip is logged.
    if (skipsIfTargetExists && folder->isDirectory()) {
        ZKActionQueue::leaveOutDocumentOfAction();
        return logExistingTarget(folder);
    }
    newDocument();
    auto* document = getArrangementDocuments()->getLastObject<SXArrangementDocument>();
    SXArrangement* arrangement = document->getArrangement();
    SXTimeTrack* timeTrack = arrangement->getTimeTrack();
    // Marks the time as coming from the user before the tempo is set, and does so even if the
    // script gives none. The new document then keeps the tempo it started with.
    timeTrack->_setDetectionState(SXTimeIsFromUser);
    if (const std::optional<double> tempo = script.getPositiveNumber("tempo"))
        timeTrack->setTempoOfBarPosition(timeTrack->getFirstBarPosition(), *tempo, true);
    // Kept in the application because it is needed only by a later action:
    // runArrangementForUserEditing reads it once all sounds have been added.
    script.take("importedSoundsShouldAdaptTempo", _scripting.soundsAdaptTempo);
    // A first proposal that names the folder. The formats are replaced when
    // runArrangementForUserEditing proposes those it has read.
    SXExportPanel::getSharedPanel()->setFileSettings(folder, ZKSoundFileWAVE, ZKAudioInt16, 44100);
}

SXArrangementDocument* SXSonopticApplication::getArrangementOfScript() const {
    // The document bound to the action wins over the one in front, so a user who changes windows
    // does not redirect the script. The current document is used only if the action has none of
    // this type.
    auto* document = ZKCast<SXArrangementDocument>(ZKActionQueue::getDocumentOfAction());
    return document ? document : getCurrentDocument();
}

void SXSonopticApplication::addSoundfileForProcessing(ZKAction* action) {
    const ZKRef<SXArrangementDocument> document = getArrangementOfScript();
    // Without a document the sounds still to come would have no place either, so the whole script
    // is ended and not just this action.
    if (!document)
        return ZKActionQueue::endScriptOfAction(ZKLocalizedString("The document has been closed.", "Application"));
    const SXScriptParameters script(action);
    const ZKRef<ZKFilePath> source = getSourceSoundfilePath(action);
    // Only the last part of the destination is used, as a name: "/Songs/Lead.wav" becomes
    // "Lead.wav". Nothing is written there, so the directory is not checked.
    ZKString* name = requireString(script, processCommand, "destinationSoundfile")->getLastPathComponent();
    if (!document->importSoundFile(source))
        refuseSound(processCommand, source);
    // Takes the sound just imported to be the last melody with notes, and gives it the name and
    // the play algorithm.
    auto* melody = document->getArrangement()->getMelodiesWithNotes()->getLastObject<SXMelody>();
    melody->setNameFromUser(name);
    // The title of the mixer track follows the name of the melody. Either track can be null, and
    // the melody then keeps its name without a titled track.
    if (SXMelodyTrack* track = melody->getTrack(); track && track->getMixerTrack())
        track->getMixerTrack()->setTitle(name);
    melody->applyPlayAlgorithmParams(readPlayAlgorithm(script, melody), nullptr);
}

void SXSonopticApplication::runArrangementForUserEditing(ZKAction* action) {
    const ZKRef<SXArrangementDocument> document = getArrangementOfScript();
    SXArrangement* arrangement = document ? document->getArrangement() : nullptr;
    SXMelody* first = arrangement ? getFirstMelody(arrangement) : nullptr;
    // With no document, or none of its melodies having notes, there is nothing to show, and the
    // action ends without raising.
    if (!first)
        return;
    const ZKRef<SXProcessSoundfileParams> parameters = ZKNew<SXProcessSoundfileParams>();
    // If the script wants the formats of its source, the sound behind the first melody stands for
    // all of them, even if the others have different formats.
    readSoundFormatParameters(action, parameters,
                              first->getWaveSegmentOfFirstNote()->getSourceWave()->getSoundFilePath());
    proposeExport(*parameters);
    const ZKRef<ZKList> melodies = arrangement->getMelodiesWithNotes();
    // Done before the play range is set, since adapting the timing can move notes and the range is
    // read from the first and last of them.
    if (_scripting.soundsAdaptTempo)
        for (SXMelody* melody : ZKEach<SXMelody>(melodies))
            melody->adaptOriginalTimingToScore();
    // The range covers all notes and is widened or moved to bars by the snapping, so it need not
    // match the note times exactly.
    arrangement->setPlayRange(SXArrangement::SXSnapToBars, arrangement->getFirstNoteStartTime(),
                              arrangement->getLastNoteEndTime(), true);
    SXEditorController* controller = showEditorForScript(document, melodies);
    controller->getEditorView()->setAudibleTracksMode(SXEditorView::CurrentTrack);
    // Comes last, when the range, the editor and the audible track are in place for the user.
    letUserEditProcessedSound(document);
}
