// Plays a song through the plug-in into a sound file, as a host does: ./run --help

#include "tools/Play/DemoPhrases.h"
#include "tools/Play/DemoSong.h"
#include "tools/Play/PhraseProgram.h"
#include "tools/Play/ProgressBar.h"
#include "tools/Play/SongPlayer.h"

#include "Orvo/Engine/OVLaunch.h"
#include "Orvo/Engine/OVSoundbankWriter.h"
#include "Orvo/Engine/OrvoEngine.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iostream>
#include <optional>

namespace {

constexpr const char* usage = R"(usage: ./run [options] [song.mid]

Plays a song through the instrument into a sound file; without one, the demo song.

    --soundbank FILE     the phrases that play it (the demo soundbank, which the first run makes)
    --output FILE        the sound file (the song's name with .wav, in this folder)
    --sample-rate RATE   from 8000 to 192000 (44100)
    --buffer-size SIZE   how many frames the host asks for at once, from 1 to 100000 (512)
    --help               this text

A track that has the name of a phrase or of a folder in the soundbank plays that.
)";

// Kept apart from other runtime errors so that main can answer it with status 2 and a hint at
// --help. As it derives from std::exception, its handler has to stand before that one.
class UsageError : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// An empty string means that the option was not given: run then falls back on the demo song or the
// demo soundbank, and getOutput makes up a file name.
struct Options {
    std::string song;
    std::string soundbank;
    std::string output;
    int32_t sampleRate = 44100;
    int32_t bufferSize = 512;
    bool showsHelp = false;
};

// The text has to be a number from its first character to its last, as std::from_chars stops
// without an error at the first one that doesn't fit: "512" passes, while "512x", "+512" and an
// empty text are refused. A number too large for int32_t comes back as an error, before the range
// is looked at.
int32_t parseNumber(const std::string& option, const std::string& text, int32_t lowest, int32_t highest) {
    int32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size() || number < lowest || number > highest)
        throw UsageError(option + " takes a number from " + std::to_string(lowest) + " to " + std::to_string(highest) +
                         ", not \"" + text + "\".");
    return number;
}

// Options and the song may come in any order, and an option that is given twice keeps its last
// value. Reading goes on after --help, so a wrong option behind it still raises UsageError.
Options parseOptions(const std::vector<std::string>& words) {
    Options options;
    for (auto word = words.begin(); word != words.end(); ++word) {
        const std::string& option = *word;
        // Moves the loop's own iterator on to the value, so that the loop doesn't read it again as
        // an option or a song. The reference `option` stays with the string before it, which keeps
        // the messages right. A value may begin with a dash.
        const auto takeValue = [&]() -> const std::string& {
            if (word + 1 == words.end())
                throw UsageError(option + " needs a value.");
            return *++word;
        };
        if (option == "--help" || option == "-h")
            options.showsHelp = true;
        else if (option == "--soundbank")
            options.soundbank = takeValue();
        else if (option == "--output")
            options.output = takeValue();
        else if (option == "--sample-rate")
            options.sampleRate = parseNumber(option, takeValue(), 8000, 192000);
        else if (option == "--buffer-size")
            options.bufferSize = parseNumber(option, takeValue(), 1, 100000);
        else if (option.starts_with('-'))
            throw UsageError("There is no option " + option + ".");
        else if (!options.song.empty())
            throw UsageError("One song at a time, please.");
        else
            options.song = option;
    }
    return options;
}

/// What the program makes for itself, and can make again.
std::filesystem::path getCacheFolder() {
    const char* caches = std::getenv("XDG_CACHE_HOME");
    const char* home = std::getenv("HOME");
    // A variable that is set but empty counts as missing. XDG_CACHE_HOME=/c leads to /c/orvo, and
    // HOME=/h alone to /h/.cache/orvo.
    const std::filesystem::path folder = caches && *caches ? std::filesystem::path(caches)
                                         : home && *home   ? std::filesystem::path(home) / ".cache"
                                                           : std::filesystem::temp_directory_path();
    std::filesystem::create_directories(folder / "orvo");
    return folder / "orvo";
}

ZKFilePath* asFilePath(const std::filesystem::path& path) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path.string()));
}

// Works in two steps: the phrases are written into a folder beside the soundbank, then the writer
// makes the soundbank from that folder.
void makeDemoSoundbank(const std::filesystem::path& soundbank) {
    std::cout << "Making the demo soundbank. This is done once.\n";
    const std::filesystem::path folder = soundbank.parent_path() / "phrases";
    // What a run that broke off has left there would otherwise get into the soundbank.
    std::filesystem::remove_all(folder);
    // Clears the folder on every way out of the function, exceptions included. The form with an
    // error code is used because a failure to remove must not throw while another exception is
    // under way.
    const ZKScopeExit clean([&] {
        std::error_code error;
        std::filesystem::remove_all(folder, error);
    });
    ProgressBar progress;
    DemoPhrases::write(folder.string(), [&](int32_t number, int32_t count, const std::string& name) {
        // The phrases take the first fifth of the bar and the writer the rest. Numbers are taken
        // to count from 1: the third phrase of ten shows 0.04 here, and the sixth of ten shows 0.6
        // below.
        progress.show(0.2 * (number - 1) / count, "playing " + name);
    });
    OVSoundbankWriter writer("org.orvo.demo"_zk, "Demo"_zk,
                             "These phrases come with the instrument. Play them wherever you like."_zk);
    writer.setProgress([&](int32_t number, int32_t count, ZKString* name) {
        progress.show(0.2 + 0.8 * (number - 1) / count, "listening to " + name->getUTF8String());
    });
    if (!writer.write(asFilePath(folder), asFilePath(soundbank)))
        throw std::runtime_error("The demo soundbank can't be written to " + soundbank.string() + ".");
    progress.end();
}

/// The only soundbank that the plug-in finds in its settings.
ZKRef<OVSoundbank> useSoundbank(const std::filesystem::path& path) {
    ZKRef<OVSoundbank> soundbank = OVSoundbank::createSoundbankWithPath(asFilePath(std::filesystem::absolute(path)));
    // Tried before the registry is touched, so a file that can't be opened leaves the registry as
    // it was.
    if (!soundbank || !soundbank->openFileArchive())
        throw std::runtime_error(path.string() + " is no soundbank.");
    OVSoundbankRegistry* registry = OVSoundbankRegistry::getSharedRegistry();
    // This empties the shared registry and then stores it, so run has to set ORVO_SETTINGS_FOLDER
    // before it comes here.
    registry->getSoundbanks()->removeAllObjects();
    registry->getSoundbanks()->addObject(soundbank);
    registry->writeSoundbankRegistry();
    registry->mountSoundbanks();
    return soundbank;
}

void playSong(const std::string& song, OVSoundbank* soundbank, const Options& options, const std::string& output) {
    if (!std::filesystem::is_regular_file(song))
        throw std::runtime_error("There is no file " + song + ".");
    HostSong hostSong;
    std::vector<SongPart> parts;
    // Whatever ZKException either reader raises is reported in words that name the file.
    try {
        hostSong = HostSong::read(song);
        parts = SongPart::read(song);
    } catch (ZKException*) {
        throw std::runtime_error(song + " is no MIDI file.");
    }
    // Found out before the output is opened, so that a song without notes doesn't cost an earlier
    // sound file.
    if (parts.empty())
        throw std::runtime_error(song + " has no notes.");

    ProgressBar progress;
    const HostPlugIn plugIn(PLUG_IN);
    SongPlayer player(plugIn, hostSong, options.sampleRate);
    for (size_t index = 0; index < parts.size(); ++index) {
        // Getting ready fills the first half of the bar: with four parts it stands at 0, 12, 25
        // and 37 percent. Channels count from 0 here but are shown from 1.
        progress.show(0.5 * static_cast<double>(index) / static_cast<double>(parts.size()),
                      "getting ready: " + (parts[index].name.empty()
                                               ? "channel " + std::to_string(parts[index].channel + 1)
                                               : parts[index].name));
        // The PhraseProgram lives for this statement alone; the player gets the bytes of its
        // state.
        player.addPart(parts[index], PhraseProgram(soundbank, parts[index]).makeSessionState());
    }

    constexpr double ringingSeconds = 2;
    // Two more seconds let the last notes ring: a song of 10 seconds at 44100 has 529200 frames.
    const auto frameCount = static_cast<int64_t>((hostSong.getDuration() + ringingSeconds) * options.sampleRate);
    const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
    file->openForWriting(asFilePath(output), ZKSoundFileWAVE, ZKAudioStereo, options.sampleRate, ZKAudioInt16, false,
                         nullptr);
    std::vector<float> left(static_cast<size_t>(options.bufferSize));
    std::vector<float> right(left.size());
    float* const channels[] = {left.data(), right.data()};
    for (int64_t frame = 0; frame < frameCount; frame += options.bufferSize) {
        // A pool for each buffer, so that its objects don't pile up in the one of main until the
        // song is over.
        const ZKPoolScope pool;
        progress.show(0.5 + 0.5 * static_cast<double>(frame) / static_cast<double>(frameCount), "playing");
        player.play(left.data(), right.data(), options.bufferSize);
        // The player is always asked for a whole buffer, and the file takes only what is left of
        // the song. Of 529200 frames in buffers of 512, the last one gives 304.
        file->appendSamples(channels, static_cast<int32_t>(std::min<int64_t>(options.bufferSize, frameCount - frame)));
    }
    file->close();
    progress.end();
}

// The folder of the song is dropped, so "songs/tune.mid" ends up as "tune.wav" in the present
// folder.
std::string getOutput(const Options& options) {
    if (!options.output.empty())
        return options.output;
    return options.song.empty() ? "demo-song.wav" : std::filesystem::path(options.song).stem().string() + ".wav";
}

void run(const Options& options) {
    ZKLogOff(); // people read this
    const std::filesystem::path cache = getCacheFolder();
    setenv("ORVO_SETTINGS_FOLDER", (cache / "settings").c_str(), 1); // the user's own stay as they are
    // Comes after the settings folder is set, and lasts until run returns, so that all work with
    // soundbanks and the player falls within its lifetime.
    const OVLaunch launch;

    std::filesystem::path soundbankPath = options.soundbank;
    if (soundbankPath.empty()) {
        soundbankPath = cache / ("Demo." + OVSoundbank::getSoundbankFileType()->getExtension()->getUTF8String());
        // A demo soundbank that exists is used as it is; it has to be deleted to be made again.
        if (!std::filesystem::exists(soundbankPath))
            makeDemoSoundbank(soundbankPath);
    }
    const ZKRef<OVSoundbank> soundbank = useSoundbank(soundbankPath);

    std::string song = options.song;
    if (song.empty()) {
        song = (cache / "demo-song.mid").string();
        // Written anew on each run. The unnamed stream closes at the end of this statement, so the
        // file is complete when playSong reads it.
        std::ofstream(song, std::ios::binary) << DemoSong::makeFile();
    }
    const std::string output = getOutput(options);
    playSong(song, soundbank, options, output);
    std::cout << "The song is in " << std::filesystem::absolute(output).string() << "\n";
}

int fail(const std::string& reason, int status) {
    std::cerr << reason << "\n";
    return status;
}

} // namespace

int main(int count, char** words) {
    // Stands outside the try block, so that it is still there while the handlers read an
    // exception.
    const ZKPoolScope pool;
    try {
        const Options options = parseOptions({words + 1, words + count});
        if (options.showsHelp)
            std::cout << usage;
        else
            run(options);
        return 0;
    } catch (const UsageError& error) {
        // Status 2 stands for a wrong command line, 1 for any other failure that is caught here.
        return fail(std::string(error.what()) + " See ./run --help", 2);
    } catch (ZKException* exception) {
        ZKString* reason = exception->getReason();
        // An exception whose reason is null or empty is told by its name instead.
        return fail(reason && reason->getLength() > 0 ? reason->getUTF8String() : exception->getName()->getUTF8String(),
                    1);
    } catch (const std::exception& error) {
        return fail(error.what(), 1);
    }
}
