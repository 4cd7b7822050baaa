/*
 * Keeps track of recordings that would be lost from view if their song were not saved, and says
 * where their files are. Running takes are read from the mixers of the open songs. Once a take has
 * stopped, only the list from the last call of follow still knows it, so follow has to be called
 * while a recording runs and again afterwards. createSentences speaks of that list, while
 * keepRunning looks at the mixers afresh and has the buffers written to disk.
 */
#include "Common/Application/Application/SXUnsavedTakes.h"

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/SourceWaves/SXSourceWave.h"
#include "Platform/Storing.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <algorithm>
#include <iterator>

namespace {

std::vector<ZKSoundFile*> findRunningFiles(SXArrangementDocument* song) {
    std::vector<ZKSoundFile*> files;
    ZKAudioMixer* mixer = song && song->getArrangement() ? song->getArrangement()->getAudioMixer() : nullptr;
    // Also ends here for documents that are not songs, which arrive as null from the cast.
    if (!mixer || mixer->getRecordingMode() != ZKAudioMixer::PunchRecording)
        return files;
    for (const ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(mixer->getTracks()))
        if (ZKSoundFile* file = track->getRecordingSoundFile())
            files.push_back(file);
    return files;
}

ZKString* tellOfTake(ZKFilePath* path, bool isRunning) {
    return ZKString::createWithFormatString(
        isRunning ? ZKLocalizedString("The recording that was running is in %@.", "Application")
                  : ZKLocalizedString("A recording that was not saved is in %@.", "Application"),
        path->getPosixPath());
}

/// Or a copy of it beside the song's file.
bool isPlayedIn(SXArrangementDocument* song, ZKFilePath* take) {
    // Only the file names are compared, since a copy lies in another folder under the same name.
    return std::ranges::any_of(
        ZKEach<SXSourceWave>(song->getArrangement()->getSourceWaves()), [take](const SXSourceWave* sound) {
            return sound->getSoundFilePath()->getLastPathComponent()->isEqual(take->getLastPathComponent());
        });
}

} // namespace

// They lie in one folder. Where its disk doesn't answer, songs on other ones are still to be kept.
void SXUnsavedTakes::keepRunning(ZKApplication* application, ZKList* sentences) {
    constexpr platform::Milliseconds longestWait(2000);
    std::vector<ZKSoundFile*> takes;
    for (ZKDocument* document : ZKEach<ZKDocument>(application->getDocuments()))
        std::ranges::copy(findRunningFiles(ZKCast<SXArrangementDocument>(document)), std::back_inserter(takes));
    // The sentences come before any access to the disk, so the user learns of the takes even if it
    // doesn't answer within two seconds.
    for (const ZKSoundFile* take : takes)
        sentences->addObject(tellOfTake(take->getFilePath(), true));
    if (takes.empty() ||
        !platform::doesDiskAnswer(takes.front()->getFilePath()->getDirectory()->getPosixPath()->getUTF8String(),
                                  longestWait))
        return;
    for (ZKSoundFile* take : takes)
        ZKCallWithoutRaising([take] { take->syncWriteBuffersInCrash(); });
}

std::vector<SXUnsavedTakes::Take> SXUnsavedTakes::findRunning(ZKApplication* application) {
    std::vector<Take> takes;
    for (ZKDocument* document : ZKEach<ZKDocument>(application->getDocuments())) {
        auto* song = ZKCast<SXArrangementDocument>(document);
        for (ZKSoundFile* file : findRunningFiles(song))
            takes.push_back({song, file->getFilePath(), State::Running});
    }
    return takes;
}

// No state means that the take can be forgotten: its song is closed, or saved with nothing to
// redo. The song's pointer is only compared until it is found among the open documents, as it may
// be that of a closed one.
std::optional<SXUnsavedTakes::State> SXUnsavedTakes::findState(const Take& take, ZKApplication* application) {
    for (ZKDocument* document : ZKEach<ZKDocument>(application->getDocuments())) {
        if (document != take.song)
            continue;
        auto* song = ZKCast<SXArrangementDocument>(document);
        if (song->isDocumentEdited())
            return State::Unsaved;
        // The user may have taken it back only to hear the difference.
        if (song->getUndoManager()->canRedo() && (take.state == State::Undone || !isPlayedIn(song, take.path)))
            return State::Undone;
    }
    return std::nullopt;
}

bool SXUnsavedTakes::follow(ZKApplication* application) {
    // Running takes come first, and an older entry is looked at only if its path is not among
    // them. A take that stops in an edited song turns from running to unsaved, and drops out once
    // the song is saved.
    std::vector<Take> takes = findRunning(application);
    for (const Take& take : _takes)
        if (std::ranges::find(takes, take.path, &Take::path) == takes.end())
            if (const std::optional<State> state = findState(take, application))
                takes.push_back({take.song, take.path, *state});
    // Compared before the move, which empties the new list.
    const bool hasChanged = takes != _takes;
    _takes = std::move(takes);
    return hasChanged;
}

// Takes that were undone stay in the list but are not mentioned.
ZKList* SXUnsavedTakes::createSentences() const {
    ZKRef<ZKList> sentences = ZKNew<ZKList>();
    for (const Take& take : _takes)
        if (take.state != State::Undone && take.path->isFile()) // one in which nothing was recorded is gone
            sentences->addObject(tellOfTake(take.path, take.state == State::Running));
    return sentences.autorelease();
}
