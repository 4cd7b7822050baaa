// Plays a song through the plug-in into a sound file. "./run --help" tells how.

#include "Host/HostException.h"
#include "Orvo/Engine/OVLaunch.h"
#include "Orvo/Engine/OrvoEngine.h"
#include "Platform/FileVersion.h"
#include "Platform/FreePath.h"
#include "Platform/OpenFiles.h"
#include "Platform/Output.h"
#include "Platform/OwnFiles.h"
#include "Platform/Platform.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tools/Play/DemoSong.h"
#include "tools/Play/DemoSoundbank.h"
#include "tools/Play/EditorSession.h"
#include "tools/Play/PhraseProgram.h"
#include "tools/Play/PlayOptions.h"
#include "tools/Play/Progress.h"
#include "tools/Play/SongRenderer.h"
#include "tools/Play/WithPool.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>
#include <set>

namespace {

/// For what the program makes for itself, and can make again.
std::string provideFolder() {
    const std::string folder = platform::specialFolder(platform::SpecialFolder::caches) + "/orvo";
    std::error_code error;
    std::filesystem::create_directories(folder, error);
    // A folder that is there already is no error.
    if (error)
        throw HostException("The folder " + folder + " cannot be made: " + error.message() + ".");
    return folder;
}

std::string provideTemporaryFolder() {
    std::string folder = platform::makeTemporaryFolder();
    if (folder.empty())
        throw HostException("No temporary folder can be made: " + platform::errorText(platform::lastError()) + ".");
    return folder;
}

std::string provideDemoSong(const std::string& folder) {
    const std::string path = folder + "/Demo Song.mid";
    // Binary, so that no byte of the song is changed as a line end.
    std::ofstream file(path, std::ios::binary);
    file << createDemoSong().makeMidiFile();
    // Closing writes what is still buffered, so only after it does the check below see a full disk
    // as well.
    file.close();
    if (!file)
        throw HostException("The demo song cannot be written to " + path + ".");
    return path;
}

ZKRef<OVSoundbank> readSoundbank(const std::string& path) {
    // Asked first, so that a wrong path and a damaged file get different messages.
    if (!platform::fileInfo(path))
        throw HostException("There is no file " + path + ".");
    const ZKRef<OVSoundbank> soundbank =
        OVSoundbank::createSoundbankWithPath(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)));
    if (!soundbank)
        throw HostException(path + " is no soundbank, or it is damaged.");
    return soundbank;
}

/// Lets this program and the plug-in find the soundbank, in place of an older one.
void registerSoundbank(OVSoundbank* soundbank) {
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    // At most one soundbank with this identifier is to be found, so the older one has to leave the
    // list before the new one joins it.
    if (OVSoundbank* older = registry->getSoundbankWithIdentifier(soundbank->getIdentifier()))
        registry->getSoundbanks()->removeObject(older);
    registry->getSoundbanks()->addObject(soundbank);
    // Written after both changes, so that the stored registry already names the new soundbank.
    registry->writeSoundbankRegistry();
    registry->mountSoundbanks();
}

HostSong readSong(const std::string& path) {
    if (!platform::fileInfo(path))
        throw HostException("There is no file " + path + ".");
    try {
        return HostSong::read(path);
    } catch (ZKException*) {
        // The ZKException is replaced by a sentence that names the file; main prints it.
        throw HostException(path + " is no MIDI file, or it is damaged.");
    }
}

/// Before the song is played, which may take a while.
void checkOutput(const std::string& path, const PlayOptions& options) {
    // Never empty, as provideOutput passes an absolute path; a bare file name would have no folder
    // to look up.
    const std::string folder = std::filesystem::path(path).parent_path();
    const auto folderInfo = platform::fileInfo(folder);
    if (!folderInfo || !folderInfo->isFolder)
        throw HostException("There is no folder " + folder + ".");
    const auto info = platform::fileInfo(path);
    if (info && info->isFolder)
        throw HostException(path + " is a folder.");
    std::error_code error;
    // A file that does not exist yet has a type of its own, not_found, and passes. The type none
    // means that the path could not be examined at all.
    const std::filesystem::file_status status = std::filesystem::status(path, error);
    if (status.type() == std::filesystem::file_type::none) // such as for a name that is too long
        throw HostException(path + ": " + error.message() + ".");
    if (std::filesystem::is_other(status))
        throw HostException(path + " is a device or a pipe.");
    if (info && platform::isReadOnly(path))
        throw HostException(path + " cannot be written.");
    // Compared as files and not as names, so that another spelling of the path is noticed too. An
    // empty option means the demo, which has no file of the user's to protect.
    for (const std::string& source : {options.song, options.soundbank})
        if (!source.empty() && platform::isSameFile(path, source))
            throw HostException("The sound would take the place of " + source + ", from which it is made.");
    // Only for a name the user has not chosen. With --output an existing file is replaced without
    // this question.
    if (info && options.output.empty() && !SongRenderer::hasRendered(path))
        throw HostException(path +
                            " exists already, and may be a recording. Remove it, or choose a name with --output.");
    if (info && platform::isOpenElsewhere(path))
        throw HostException(path + " is open in another program.");
}

std::string getAbsolutePath(const std::string& path) { return std::filesystem::absolute(path).lexically_normal(); }

/// Where the user says nothing else, the file takes the place of a link that somebody may have put there.
std::string provideOutput(const PlayOptions& options, const std::string& usualName) {
    const std::string path = getAbsolutePath(options.output.empty() ? usualName : options.output);
    checkOutput(path, options);
    // After the checks, so that a path that is refused keeps what is there. The link goes and not
    // the file it leads to, which rendering would otherwise overwrite.
    if (options.output.empty())
        platform::removeLink(path);
    return path;
}

ZKRef<OVSoundbank> provideSoundbank(const PlayOptions& options, const std::string& folder, Progress& progress) {
    // The demo soundbank is provided only when the user names none. That may take a while, so it
    // gets the progress.
    ZKRef<OVSoundbank> soundbank = readSoundbank(options.soundbank.empty() ? DemoSoundbank::provide(folder, progress)
                                                                           : getAbsolutePath(options.soundbank));
    // Has to be done before the plug-in plays, as the plug-in looks for the soundbank in the
    // registry.
    registerSoundbank(soundbank);
    return soundbank;
}

/// Each has some 10 MB.
constexpr size_t greatestPartCount = 500;

/// By its name, or else as the file numbers it.
std::string getTitle(const HostSong& song, int32_t track) {
    const std::string name = song.getTrackName(track);
    // Tracks count from 0 here but from 1 for the user: track 2 without a name is "track 3".
    return name.empty() ? "track " + std::to_string(track + 1) : '"' + name + '"';
}

// Goes from the quick checks to the slow work: the song and the output path are judged before a
// soundbank is provided or a note is played, so that a mistake shows at once. Then each part gets
// a state for its instance, and the renderer does the rest. Notes on the outcome come last.
void play(const PlayOptions& options, const std::string& folder, platform::EndRequests& endRequests) {
    Progress progress(platform::isOutputTerminal(), &endRequests);
    const std::string path = options.song.empty() ? provideDemoSong(folder) : getAbsolutePath(options.song);
    const HostSong song = readSong(path);
    const std::vector<SongPart> parts = SongPart::findAll(song);
    if (parts.empty())
        throw HostException(path + " has no notes.");
    if (parts.size() > greatestPartCount)
        throw HostException(path + " has more sounds at once than a machine bears.");
    const double longestDuration = SongRenderer::getLongestDuration(options.sampleRate);
    // A held phrase can outlast the song itself, so each part's end is checked as well as the
    // song's duration.
    const auto isTooLong = [=](const SongPart& part) { return part.getEnd() > longestDuration; };
    if (song.getDuration() > longestDuration || std::ranges::any_of(parts, isTooLong))
        throw HostException(path + " lasts longer than a sound file can.");
    const std::string output = provideOutput(options, std::filesystem::path(path).stem().string() + ".wav");
    const ZKRef<OVSoundbank> soundbank = provideSoundbank(options, folder, progress);
    const std::string soundbankPath = soundbank->getSourceFilePosixPath()->getUTF8String();
    // Taken before the programs are made and compared after rendering, to notice a soundbank that
    // is replaced while the plug-in reads it.
    const std::optional<platform::FileVersion> soundbankVersion = platform::fileVersion(soundbankPath);
    std::vector<SongPlayer::Track> tracks;
    // A set, so that each track is reported once, however many of its notes are silent, and in the
    // order of the file.
    std::set<int32_t> silentTracks;
    // A pool for each part frees what its program leaves behind before the next begins, instead of
    // piling it up for hundreds of parts.
    for (const SongPart& part : parts)
        withPool([&] {
            const PhraseProgram program(soundbank, part);
            tracks.push_back({part, program.makeSessionState()});
            for (const SongNote& note : part.notes)
                if (!program.hasPhrase(note.key))
                    silentTracks.insert(note.track);
        });

    const HostPlugIn plugIn(PLUG_IN);
    SongRenderer(plugIn, options.sampleRate, options.bufferSize).render(song, tracks, output, progress);
    // Before anything else is printed, so that the messages do not mix with the progress.
    progress.finish();
    // The sound file is already written by now and stays; the exception only makes the program end
    // with a failure and say why.
    if (platform::fileVersion(soundbankPath) != soundbankVersion) // what the plug-in can't read of it is silent
        throw HostException(output + " may lack sounds, as " + soundbankPath +
                            " has changed meanwhile. Please play the song again.");
    // No failure: what could be read has been played, and the exit code stays 0.
    if (song.isDamaged())
        std::cout << path << " is damaged, and ends early.\n";
    for (const int32_t track : silentTracks)
        std::cout << "Notes of " << getTitle(song, track) << " are silent: the soundbank has no sounds for them.\n";
    std::cout << "The song is in " << output << '\n';
}

// It begins with the drums, a loop on each key.
void showEditor(const PlayOptions& options, const std::string& folder, platform::EndRequests& endRequests) {
    Progress progress(platform::isOutputTerminal(), &endRequests);
    const ZKRef<OVSoundbank> soundbank = provideSoundbank(options, folder, progress);
    progress.finish();
    // The state is a plain vector of bytes, so it outlasts the pool in which the program was made.
    const std::vector<std::byte> state = withPool([&] { return PhraseProgram(soundbank, "Drums").makeSessionState(); });
    const HostPlugIn plugIn(PLUG_IN);
    EditorSession session(plugIn, folder + "/Editor.session");
    // The name comes from the session, with a free path made of it, so that without --output an
    // earlier recording is not in the way.
    session.run(options, state, provideOutput(options, platform::freePath(session.getName(), ".wav")), endRequests);
}

void launchAndPlay(const PlayOptions& options) {
    platform::EndRequests endRequests([]() noexcept {});
    // Fetched first, as the demo files and the editor's settings and session all live in it.
    const std::string folder = provideFolder();
    // The user's own settings stay as they are, and those of the editor are there again the next time.
    const std::string settings = options.showsEditor ? folder + "/Settings" : provideTemporaryFolder();
    // Before the launch below, so that whatever reads the variable from then on finds this folder.
    setenv("ORVO_SETTINGS_FOLDER", settings.c_str(), true);
    // Declared before the launch, so it runs after the launch has been undone, and the temporary
    // folder is there until then. It also runs when an exception passes. The editor's folder is
    // kept.
    const ZKScopeExit end([&] {
        if (!options.showsEditor)
            platform::removeTree(settings);
    });
    const OVLaunch launch;
    // Both functions take the same arguments, so the option only picks one. A ZKException from
    // either leaves as a std::runtime_error, which main can catch and print.
    withPool([&] { (options.showsEditor ? showEditor : play)(options, folder, endRequests); });
}

// Messages go to the error stream, so the output holds only what a successful run says.
int fail(int exitCode, const std::string& sentence) {
    std::cerr << sentence << '\n';
    return exitCode;
}

} // namespace

int main(int argumentCount, char** arguments) {
    platform::provideStandardStreams();
    // The outermost pool, for what is released outside the pools of withPool.
    const ZKPoolScope pool;
    ZKLogOff();
    try {
        // The first argument is the program's own name, and is left out.
        launchAndPlay(PlayOptions::parse(std::span(arguments, static_cast<size_t>(argumentCount)).subspan(1)));
        return 0;
    } catch (const Stopped&) {
        return 130; // as shells have it after Control-C
    } catch (const WrongOption& exception) {
        return fail(2, exception.what() + std::string(" See ./run --help."));
    } catch (const std::exception& exception) {
        return fail(1, exception.what());
    }
}
