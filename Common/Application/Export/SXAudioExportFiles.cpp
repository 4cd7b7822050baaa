// The files of an export: their names, and what becomes of them once they are written.

#include "Common/Application/Export/SXAudioExport.h"

#include "Common/Model/CommonModel.h"
#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SourceWaves/SXReplacedSound.h"
#include "ZKAudio/SoundFiles/Chunks/ZKSoundFileInstrumentChunk.h"
#include "ZKAudio/SoundFiles/ZKSoundFileSpotting.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKVisibleFileName.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <cmath>

// -- Names

ZKString* SXAudioExport::findFreeFileName(ZKString* name, ZKString* extension, ZKFilePath* folder, ZKList* takenNames) {
    // An extension that is null or empty adds no dot: the name then stands alone.
    const auto complete = [extension](ZKString* stem) {
        return extension && extension->getLength() > 0 ? ZKString::createWithFormat("%@.%@", stem, extension) : stem;
    };
    // Both places are asked, as the files of one export get their names before any of them is
    // written: the folder alone would not know those just given away. A folder of that name counts
    // as taken, too.
    const auto isTaken = [&](ZKString* fileName) {
        ZKFilePath* path = folder->getPathToFileWithName(fileName);
        return takenNames->containsObject(fileName) || (path && (path->isFile() || path->isDirectory()));
    };
    ZKString* fileName = complete(name);
    // The number goes behind the bare name and not behind the last attempt, so that "Bass_1" is
    // followed by "Bass_2" and not by "Bass_1_2".
    for (int32_t number = 1; isTaken(fileName); ++number)
        fileName = complete(ZKString::createWithFormat("%@_%i", name, number));
    return fileName;
}

namespace {

/// Without an extension that the title may have.
ZKString* removeSoundExtension(ZKString* name) {
    // The dot is counted with the extension: "Bass.wav" has 8 characters, less 3 and 1 leaves
    // "Bass". One extension is removed at most, as the first match returns.
    for (ZKFileType* type : ZKEach<ZKFileType>(ZKSoundFile::getWritableFileTypes()))
        for (ZKString* extension : ZKEach<ZKString>(type->getExtensions()))
            if (name->hasSuffix(ZKString::createWithFormat(".%@", extension)))
                return name->getSubstringToIndex(name->getLength() - extension->getLength() - 1);
    return name;
}

} // namespace

// A track whose title makes no name is called by its place among those of the mixer.
ZKList* SXAudioExport::createTrackFilePaths(ZKList* mixerTracks, ZKFilePath* folder, int32_t fileFormat) {
    ZKList* paths = ZKNew<ZKList>().autorelease();
    // Grows with each track, so that a later one sees the names given to those before it.
    const ZKRef<ZKList> names = ZKNew<ZKList>();
    ZKString* extension = ZKSoundFile::getFileTypeForFormat(fileFormat)->getExtension();
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixerTracks)) {
        ZKString* title = ZKFilePath::createFileNameFromString(track->getTitle() ? track->getTitle() : ""_zk);
        ZKString* name = ZKGetVisibleFileName(removeSoundExtension(title));
        if (name->getLength() == 0) {
            // The place is counted from 1 among the visible tracks of the mixer, not among those
            // exported: the third track is "Track 3" even when it is exported alone. The list is
            // asked only for a track without a mixer.
            ZKList* siblings = track->getMixer() ? track->getMixer()->getVisibleTracks() : mixerTracks;
            name = ZKString::createWithFormatString(ZKLocalizedString("Track %d", "Arrangement"),
                                                    siblings->getIndexOfObjectIdenticalTo(track) + 1);
        }
        // Two tracks called "Bass" get "Bass.wav" and "Bass_1.wav", the second because the first
        // name is in the list by then.
        names->addObject(findFreeFileName(name, extension, folder, names));
        paths->addObject(folder->getPathToFileWithName(names->getLastObject<ZKString>()));
    }
    return paths;
}

// -- Written files

bool SXAudioExport::isWhole(ZKSoundFile* file) {
    // Stores the reason where there is one. A file that gave way to the former one may have none:
    // the answer is then false, while _failure stays as it was.
    if (ZKString* failure = file->getRecordingFailure())
        _failure = failure;
    return !file->getRecordingFailure() && !file->hasKeptFormerFile();
}

// Of a file for each side, the names tell which.
bool SXAudioExport::finishMixdown() {
    SXRemoveFormerAnalysis(_mixdown);
    if (!isWhole(_mixdown))
        return false;
    // Opened anew from what is on the disk. A file that can't be opened or holds no samples counts
    // as a failure, even though its recording reported none.
    const ZKRef<ZKSoundFile> file = ZKSoundFile::soundFileWithPath(_mixdown->getFilePathOfChannel(0));
    if (!file || file->getSampleCount() == 0)
        return false;
    spot(file);
    return true;
}

void SXAudioExport::spot(ZKSoundFile* file) {
    // A file that the user has stopped is cut short and does not belong in the editor's tracks.
    if (!_request.spotsFiles || _isCancelled)
        return;
    const int16_t fileCount = file->isSplitStereo() ? 2 : 1;
    for (int16_t side = 0; side < fileCount; ++side)
        ZKSoundFileSpotRegionInHostEditor(file, side, _spottedChannelCount);
    // Raised only after the loop, so that both sides of a split file are passed the same count: a
    // mono, a split and another mono file get 0, 1 and 3.
    _spottedChannelCount += fileCount;
}

// Also after a failure: the song would take what is left for a recording.
bool SXAudioExport::takeFile(ZKAudioMixerTrack* mixerTrack, bool isPlayed) {
    const ZKRef<ZKSoundFile> file = mixerTrack->takeRecordedSoundFile();
    // isPlayed is asked first: after a failed pass isWhole is not called, and the reason that the
    // pass has stored is not replaced.
    bool isWritten = isPlayed && file && isWhole(file);
    // The call stands ahead of isWritten so that it is made for any file there is, also one that
    // failed. Behind it, the call would be skipped for those.
    const bool needsAnalysis = file && SXRemoveFormerAnalysis(file) && isWritten && !_isCancelled;
    const auto analysis = std::ranges::find(_analyses, getTrack(mixerTrack), &SXExportedAnalysis::getTrack);
    if (analysis != _analyses.end()) {
        // A file whose analysis can't be written counts as failed: it is not spotted, and the
        // caller gets false.
        if (ZKString* failure = needsAnalysis ? analysis->write(file->getFilePath()) : nullptr) {
            _failure = failure;
            isWritten = false;
        }
        // Taken out whether it was written or not, so that the next pass can't find one of this
        // pass for the same track.
        _analyses.erase(analysis);
    }
    if (isWritten)
        spot(file);
    return isWritten;
}

// -- A single pitch lets samplers play the file at the right key

void SXAudioExport::mixerTrackDidFinishRecording(ZKAudioMixer* mixer, ZKAudioMixerTrack* mixerTrack,
                                                 ZKSoundFile* soundFile) {
    // Looks for the one key that all notes share which are heard nearly whole. A second key ends
    // the search, and the file gets no pitch at all.
    constexpr float centsInKey = 100;
    constexpr double enoughOfNote = 0.9;
    SXTrack* track = getTrack(mixerTrack);
    if (!soundFile->getInfoDictionary() || !track || !track->getMelody())
        return;
    std::optional<int32_t> key;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(track->getMelody()->getMelodyNotes())) {
        // The overlap of the note with what is exported, negative for a note outside. Of a note
        // from 1 to 2, a start at 1.05 leaves 0.95, which is enough; a start at 1.2 leaves 0.8,
        // and the note is passed over.
        const double heard = std::min(note->getEndTime(), _end) - std::max(note->getStartTime(), _start);
        if (note->isNonTonal() || heard < enoughOfNote * (note->getEndTime() - note->getStartTime()))
            continue;
        // Rounded to the nearest key: a pitch of 6930 is 69.3 and gives 69, one of 6960 gives 70.
        const int32_t noteKey = ZKTruncate<int32_t>(std::round(note->getPitch() / centsInKey));
        if (key && *key != noteKey)
            return;
        key = noteKey;
    }
    // Also the way out when no note counted. MIDI keys range from 0 to 127.
    if (!key || *key < 0 || *key > 127)
        return;
    ZKSoundFileInstrumentChunk* chunk =
        ZKSoundFileInstrumentChunk::chunkWithValues(soundFile->getFileType(), *key, 0, 0, 127, 1, 127, 0);
    if (!chunk)
        return;
    const ZKRef<ZKDictionary> chunks = ZKNew<ZKDictionary>();
    chunks->setObjectForKey(chunk, chunk->getDictionaryKey());
    soundFile->getInfoDictionary()->setObjectForKey(chunks, "chunks"_zk);
}
