/*
 * Carries out the export command for the selected tracks, from the first check to the written
 * files. For sound, the time range is checked against the selection, a path is asked for, a folder
 * is made or the file names are checked, and the request built from the settings goes to
 * exportAudio. The path has to be stored in _savePath before the request is built, because
 * createRequest reads it there. One file per marker or per note adds parts to the request, each
 * with its own path, start and end. MIDI takes a shorter way through its own save panel and the
 * arrangement's exportMidiFiles.
 */
#include "Common/Application/Export/SXExportPanel.h"
#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXReplacedSound.h"
#include "Platform/Errors.h"
#include "Platform/Files.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Panels/ZKFilePanel.h"

// What happens when the user says "Save As": the choices are checked, a place is asked for, and one or many files are
// written. The panel stays open unless all went well.

void SXExportPanel::tell(const char* message, ZKString* reason) {
    // The message is looked up in the "Export" table, so callers pass it untranslated. The reason
    // is shown as it comes and has to be in the user's language already.
    ZKString* text = ZKLocalizedString(message, "Export");
    ZKApplication::getApplication()->runAlertPanel(
        ZKLocalizedString("Export", "Export"), reason ? ZKString::createWithFormat("%@\n\n%@", text, reason) : text);
}

// An empty selection ends here without a word; the code further on takes the first selected track
// for granted. Every kind other than Audio goes to MIDI.
void SXExportPanel::runExport() {
    if (getSelectedTracks()->getCount() == 0)
        return;
    if (_kind == Audio)
        exportAudioCommand();
    else
        exportMidiCommand();
}

// -- Sound

// Null where nothing does.
const char* SXExportPanel::findWhatForbidsTimeRange(ZKList* mixerTracks) {
    const bool isSingle = mixerTracks->getCount() == 1;
    const bool areAllPhrases = std::ranges::all_of(
        ZKEach<ZKAudioMixerTrack>(mixerTracks), [](auto* track) { return track->getType() == ZKAudioMixerAudioTrack; });
    // The order of the checks counts. The contents of a track are looked at only once it is known
    // to be the single one and of the audio type. Two tracks with FileForEachNote are thus refused
    // for their number, whether they have notes or not.
    switch (_settings.getTimeRange()) {
    case OwnRangeOfEachTrack:
        if (_settings.isMixdown())
            return "Cannot use 'Individual Range for each Track' Option when Exporting Stereo Mix.";
        if (!areAllPhrases)
            return "Cannot use 'Individual Range for each Track' Option when Exporting Group or ReWire tracks.";
        return nullptr;
    case FileForEachMarker:
        if (_settings.isMixdown())
            return "Cannot use 'Individual File for each Marker Region' Option when Exporting Stereo Mix.";
        if (!isSingle)
            return "You can only use 'Individual File for each Marker Region' Option for a Single Track.";
        if (!areAllPhrases)
            return "Cannot use 'Individual File for each Marker Region' Option when Exporting Group or ReWire tracks.";
        if (_arrangement->getTimeTrack()->getTimeMarkers()->getCount() == 0)
            return "There are no Markers defined to use 'Individual File for each Marker Region' Option.";
        return nullptr;
    case FileForEachNote:
        if (_settings.isMixdown())
            return "Cannot use 'Individual File for each Note' Option when Exporting Stereo Mix.";
        if (!isSingle)
            return "You can only use 'Individual File for each Note' Option for a Single Track.";
        if (!areAllPhrases)
            return "Cannot use 'Individual File for each Note' Option when Exporting Group or ReWire tracks.";
        if (!hasNotes(getTrack(mixerTracks->getFirstObject<ZKAudioMixerTrack>())))
            return "There are no Notes on the selected Track to use 'Individual File for each Note' Option.";
        return nullptr;
    default: return nullptr;
    }
}

bool SXExportPanel::writesIntoFolder(ZKList* mixerTracks) {
    // This leans on the order of TimeRange: FileForEachMarker and all that follows it write
    // several files. One track with EntireArrangement gives a file, two tracks give a folder, and
    // one track with FileForEachMarker gives a folder even if there is a single marker.
    return !_settings.isMixdown() && (mixerTracks->getCount() > 1 || _settings.getTimeRange() >= FileForEachMarker);
}

ZKFilePath* SXExportPanel::askForPath(bool isFolder) {
    ZKFileType* type = ZKSoundFile::getFileTypeForFormat(_settings.getFileFormat());
    ZKFilePath* proposal = _savePath;
    // createFolder refuses a directory that exists, so proposing the same one again would lead
    // straight to an error.
    if (proposal && isFolder && ZKFilePath::createWithPosixPath(proposal->getPosixPath())->isDirectory()) {
        proposal = proposal->getDirectory(); // the last export's own folder takes no other one
    } else if (proposal) {
        // The name stays and only its ending follows the present choice: "Song.wav" becomes "Song"
        // beside it for a folder, or "Song" with the extension of the chosen format for a file.
        ZKString* name = proposal->getLastPathComponentWithoutExtension();
        proposal = isFolder ? proposal->getDirectory()->getPathToFileWithName(name)
                            : proposal->getDirectory()->getPathToFileWithNameAndFileType(name, type);
    }
    return ZKApplication::getApplication()->runSavePanel(proposal,
                                                         isFolder ? nullptr : ZKList::createWithObjects(type));
}

namespace {

/// A sound in two files gets names that tell the side.
ZKRef<ZKList> getWrittenFiles(ZKFilePath* path, bool isSplit) {
    if (!isSplit)
        return ZKList::createWithObjects(path);
    // If a partner is found, the given path is itself one of the two files. Otherwise both names
    // are derived from it, one for side 0 and one for side 1, and the list does not hold the given
    // path object.
    if (ZKFilePath* partner = ZKSoundFile::getPartnerFilePath(path, nullptr, false))
        return ZKList::createWithObjects(path, partner);
    ZKRef<ZKList> files = ZKNew<ZKList>();
    for (int32_t side : {0, 1})
        files->addObject(ZKSoundFile::getPartnerFilePath(path, &side, true));
    return files;
}

/// After a failure the user gives the same name again.
void removeIfEmpty(ZKFilePath* folder) { platform::removeFolder(folder->getPosixPath()->getUTF8String()); }

} // namespace

// The user has been asked about the name that he gave. Nothing may take the place of a recording while its song is
// open: that would play its own edits a second time, and the original would be gone.
bool SXExportPanel::mayWriteFiles(ZKFilePath* path, bool isSplit) {
    const ZKRef<ZKList> files = getWrittenFiles(path, isSplit);
    for (ZKFilePath* file : ZKEach<ZKFilePath>(files)) {
        // All files are checked here before the next loop asks about any of them, so nobody agrees
        // to replace one side and is then refused because of the other.
        if (!SXIsPlayedBySong(file))
            continue;
        tell("Please choose another name.",
             ZKString::createWithFormatString(
                 ZKLocalizedString("%@ cannot be replaced, as an open song plays its sound.", "Export"),
                 file->getLastPathComponent()));
        return false;
    }
    // The comparison is by pointer: getWrittenFiles puts the very object of the caller into the
    // list, and that is the name already asked about. Names derived for the sides are other
    // objects and are asked about here.
    for (ZKFilePath* file : ZKEach<ZKFilePath>(files))
        if (file != path && !ZKFilePanel::mayReplace(file))
            return false;
    return true;
}

bool SXExportPanel::createFolder(ZKFilePath* folder) {
    // Each way to fail shows its own message, so callers just return on false. An existing
    // directory is refused even when it is empty.
    if (folder->isFile())
        tell("Cannot overwrite file.");
    else if (folder->isDirectory())
        tell("Cannot overwrite directory.");
    else if (folder->createDirectory())
        return true;
    else
        tell("Cannot create directory.");
    return false;
}

// An analysis ends with the notes, and so does its sound.
SXAudioExportRequest SXExportPanel::createRequest(ZKList* mixerTracks) {
    const bool writesAnalyses = !_settings.isMixdown() && _settings.writesAnalyses();
    // The layout counts only while its pop-up is shown; otherwise it is 0, whatever the settings
    // remember. In the same way files are spotted only if the switch exists and is on. The fields
    // for parts are left to exportAudioCommand.
    return {
        .mixerTracks = mixerTracks,
        .path = _savePath,
        .fileFormat = _settings.getFileFormat(),
        .sampleFormat = _settings.getSampleFormat(),
        .layout = _layoutPopUp ? _settings.getLayout() : 0,
        .isMixdown = _settings.isMixdown(),
        .usesOwnRanges = _settings.getTimeRange() == OwnRangeOfEachTrack,
        .writesAnalyses = writesAnalyses,
        .spotsFiles = _spotSwitch && _spotSwitch->getIntValue() != 0,
        .sampleRate = _settings.getSampleRate(),
        .start = getRangeStart(),
        .end = getRangeEnd(),
        .ringsOut =
            _settings.getTimeRange() == EntireArrangement && !writesAnalyses && findNeeds(mixerTracks).isRateLimited,
    };
}

void SXExportPanel::exportAudioCommand() {
    const ZKRef<ZKList> mixerTracks = getSelectedTracks();
    if (const char* message = findWhatForbidsTimeRange(mixerTracks))
        return tell(message);
    const bool isFolder = writesIntoFolder(mixerTracks);
    const ZKRef<ZKFilePath> path = askForPath(isFolder);
    if (!path)
        return;
    // Kept even if the export fails later, so the next save panel starts from this name.
    _savePath = path;
    if (isFolder && !createFolder(_savePath))
        return;
    // Runs on every way out from here, after success too, so removeIfEmpty has to leave a folder
    // with files in it alone. It is set up after createFolder has succeeded, which means that the
    // folder is one made by this call.
    const ZKScopeExit end([&] {
        if (isFolder)
            removeIfEmpty(path);
    });
    SXAudioExportRequest request = createRequest(mixerTracks);
    // Without a folder and without a mixdown there is exactly one track, so the first one decides.
    // A mono track with layout 1 still gives one file, and a stereo track gives two.
    const bool isStereo =
        _settings.isMixdown() || mixerTracks->getFirstObject<ZKAudioMixerTrack>()->getChannelFormat() != ZKAudioMono;
    // A folder needs no such check, as it has just been created.
    if (!isFolder && !mayWriteFiles(_savePath, isStereo && request.layout == 1))
        return;
    // Set for markers but not for notes. With the other time ranges the parts stay as
    // createRequest left them.
    request.needsAllParts = _settings.getTimeRange() == FileForEachMarker;
    if (request.needsAllParts)
        request.parts = findPartsForMarkers(request);
    else if (_settings.getTimeRange() == FileForEachNote)
        request.parts = findPartsForNotes(request);
    SXAudioExportPeaks peaks;
    if (!exportAudio(_arrangement, request, &peaks))
        return tell("Export failed.", _failure);
    // exportAudio may return true although the user has stopped it. What was rendered is then
    // still judged for loudness, but the panel stays open.
    askToLowerGains(peaks, request);
    if (!_isCancelled)
        endPanel(Exported);
}

ZKList* SXExportPanel::makeMarkerFileNames(ZKList* markers, ZKFilePath* folder, ZKString* extension) {
    ZKList* names = ZKNew<ZKList>().autorelease();
    ZKString* prefix = folder->getLastPathComponentWithoutExtension();
    // The folder's name goes before the title: "Song" and "Verse" give "SongVerse". The names
    // found so far are handed to findFreeFileName, so that markers with the same title can be told
    // apart. There is one name per marker, in the same order.
    for (SXTimeMarker* marker : ZKEach<SXTimeMarker>(markers)) {
        ZKString* name =
            ZKFilePath::createFileNameFromString(ZKString::createWithFormat("%@%@", prefix, marker->getTitle()));
        names->addObject(SXAudioExport::findFreeFileName(name, extension, folder, names));
    }
    return names;
}

std::vector<SXAudioExportPart> SXExportPanel::findPartsForMarkers(const SXAudioExportRequest& request) {
    ZKList* markers = _arrangement->getTimeTrack()->getTimeMarkers();
    const ZKRef<ZKList> names = makeMarkerFileNames(
        markers, request.path, ZKSoundFile::getFileTypeForFormat(request.fileFormat)->getExtension());
    std::vector<SXAudioExportPart> parts;
    // Names and markers are paired by index. No extension is added here, so the names have to
    // carry it already.
    for (int32_t index = 0; index < markers->getCount(); ++index) {
        const SXTimeMarker* marker = markers->getObjectAtIndex<SXTimeMarker>(index);
        parts.push_back({request.path->getPathToFileWithName(names->getObjectAtIndex<ZKString>(index)),
                         marker->getStartTime(), marker->getEndTime()});
    }
    return parts;
}

// A breath, or what else has no pitch, goes with the note before it.
std::vector<SXExportPanel::Range> SXExportPanel::findRangesOfNotes(SXMelody* melody) {
    std::vector<Range> ranges;
    // Leading notes without pitch have no note before them and are left out. The search stops at
    // the last note, so a melody of nothing but breaths still gives one range, that of its last
    // breath.
    SXMelodyNote* note = melody->getFirstNote();
    while (note && note->isNonTonal() && note->getNextNote())
        note = note->getNextNote();
    for (; note; note = note->getNextNote()) {
        // The start is taken before the inner loop moves on. With a note at 0.5 to 1, a breath at
        // 1 to 1.3 and a note at 1.3 to 2, the ranges are 0.5 to 1.3 and 1.3 to 2.
        const double start = note->getStartTime();
        while (note->getNextNote() && note->getNextNote()->isNonTonal())
            note = note->getNextNote();
        ranges.push_back({start, note->getEndTime()});
    }
    return ranges;
}

std::vector<SXAudioExportPart> SXExportPanel::findPartsForNotes(const SXAudioExportRequest& request) {
    ZKFileType* type = ZKSoundFile::getFileTypeForFormat(request.fileFormat);
    ZKString* name = request.path->getLastPathComponentWithoutExtension();
    SXTrack* track = getTrack(request.mixerTracks->getFirstObject<ZKAudioMixerTrack>());
    std::vector<SXAudioExportPart> parts;
    // Counted up before use, so the files are "Song001", "Song002" and so on; from 1000 on the
    // number simply gets longer. As no number comes twice, no free name has to be looked for.
    int32_t number = 0;
    for (const Range& range : findRangesOfNotes(track->getMelody()))
        parts.push_back(
            {request.path->getPathToFileWithNameAndFileType(ZKString::createWithFormat("%@%03d", name, ++number), type),
             range.start, range.end});
    return parts;
}

// -- MIDI

void SXExportPanel::exportMidiCommand() {
    if (_settings.getTimeRange() == OwnRangeOfEachTrack)
        return tell("Cannot use 'Individual Range for each Track' Option for MIDI Export.");
    // A mixdown is one MIDI file. Otherwise there is no file type, and the chosen path becomes a
    // new folder.
    ZKList* types = _settings.isMixdown() ? ZKList::createWithObjects(ZKMidiFileReader::getFileType()) : nullptr;
    const ZKRef<ZKFilePath> path = ZKApplication::getApplication()->runSavePanel(nullptr, types);
    if (!path || (!_settings.isMixdown() && !createFolder(path)))
        return;
    const ZKScopeExit end([&] {
        if (!_settings.isMixdown())
            removeIfEmpty(path);
    });
    // Without the pop-up the notes are quantized.
    const bool isQuantized = !_midiQuantizePopUp || _midiQuantizePopUp->getIntValue() != 0;
    bool isWritten = false;
    try {
        isWritten = _arrangement->exportMidiFiles(getSelectedTracks(), _settings.isMixdown(), isQuantized, path,
                                                  getRangeStart(), getRangeEnd());
    } catch (ZKException* exception) {
        exception->log(); // there is no place for the file
    }
    // The last error is read before the scope exit above tries to remove the folder, which could
    // set another one.
    if (isWritten)
        endPanel(Exported);
    else
        tell("Export failed.", ZKString::createWithUTF8String(platform::errorText(platform::lastError())));
}
