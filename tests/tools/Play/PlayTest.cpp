/*
 * Runs the built program in processes of its own and judges it from outside: by its two output
 * streams, its exit code and the files it leaves in a temporary folder. A typical test renders a
 * small soundbank from computed tones, writes a MIDI file, starts the program and measures onsets,
 * pitch or level in the resulting sound. Tests of failures compare the message and look at the
 * former files instead. The editor runs on a virtual desktop, driven by shell scripts that share
 * the variables of one common opening.
 */
#include "Platform/Platform.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Common/Model/Playing/SampleMeasures.h"
#include "tests/Orvo/Engine/SampleInstrument.h"
#include "tests/Platform/TestFolder.h"
#include "tests/Platform/UserInterface/TestDesktop.h"
#include "tests/ZKFoundation/Files/Bytes.h"
#include "tools/Play/DemoSoundbank.h"
#include "tools/Play/Progress.h"
#include "tools/Play/WrittenSong.h"

#include <gmock/gmock.h>

#include <complex>
#include <filesystem>
#include <numbers>

using namespace testing;

namespace {

/// The program as somebody starts it.
class PlayTest : public Test {
protected:
    struct Answer {
        std::string output;
        std::string errors;
        int exitCode;
    };

    static Answer play(std::vector<std::string> arguments) { return start(PLAY, std::move(arguments)); }
    /// On a disk with little room for each file.
    static Answer playWithLittleRoom(std::vector<std::string> arguments) {
        // The shell takes the program as $0 and the arguments as "$@". A file beyond the limit
        // would normally end the program by SIGXFSZ; an ignored signal stays ignored across exec,
        // so the write fails with "File too large" instead, which the program can report.
        arguments.insert(arguments.begin(), {"-c", "trap '' XFSZ; ulimit -f 200; exec \"$0\" \"$@\"", PLAY});
        return start("/bin/sh", std::move(arguments));
    }

    static Answer start(const std::string& program, std::vector<std::string> arguments) {
        platform::Pipe output, errors;
        platform::Process process =
            platform::Process::start({program, std::move(arguments), nullptr, &output, &errors});
        // Both pipes are read to their ends before the wait, as a process blocks once it has
        // filled a pipe that nobody empties. The exit code is asked for only after the process has
        // ended.
        Answer answer{readAll(output), readAll(errors), 0};
        while (process.isRunning())
            platform::sleepFor(platform::Milliseconds(1));
        answer.exitCode = process.exitCode().value();
        return answer;
    }

    static std::string readAll(platform::Pipe& pipe) {
        std::string text;
        char bytes[1000];
        // A failed read counts as the end, just as an empty one does.
        while (const size_t count = pipe.read(bytes, sizeof bytes).value_or(0))
            text.append(bytes, count);
        return text;
    }

    /// Four short tones of that key, one a beat at 100 quarter notes a minute.
    static DemoPhrase makeBeats(const std::string& name, int32_t key) {
        return {name, key, 4, [=](MelodySynthesizer&) {
                    StereoSound sound;
                    constexpr int32_t framesPerBeat = StereoSound::sampleRate * 60 / 100;
                    // Key 57 is twelve semitones below key 69, so it gives 440 / 2 = 220 Hz.
                    const double frequency = 440 * std::exp2((key - 69) / 12.0);
                    for (int32_t frame = 0; frame < 4 * framesPerBeat; ++frame) {
                        const double time = frame % framesPerBeat / double(StereoSound::sampleRate);
                        // Each tone reaches full level in half a millisecond, which makes a sharp
                        // onset. After the 0.6 seconds of a beat it has decayed to exp(-12), about
                        // 0.000006, so the next onset stands out from near silence.
                        const double level = std::min(1.0, time * 2000) * std::exp(-time * 20);
                        double value = 0;
                        for (int32_t partial = 1; partial <= 6; ++partial)
                            value += std::sin(2 * std::numbers::pi * frequency * partial * time) / partial;
                        sound.left.push_back(static_cast<float>(value * level));
                    }
                    sound.right = sound.left;
                    return sound.level();
                }};
    }

    /// A tone of that key that is held.
    static DemoPhrase makeTone(const std::string& name, int32_t key) {
        // Four beats in 3 seconds make a tempo of 80. Unlike the beats, this has no decay, so a
        // change of level in a played song comes from the program and not from the recording.
        return {name, key, 4, [=](MelodySynthesizer&) {
                    StereoSound sound;
                    const double step =
                        2 * std::numbers::pi * 440 * std::exp2((key - 69) / 12.0) / StereoSound::sampleRate;
                    for (int32_t frame = 0; frame < 3 * StereoSound::sampleRate; ++frame) {
                        double value = 0;
                        for (int32_t partial = 1; partial <= 6; ++partial)
                            value += std::sin(step * partial * frame) / partial;
                        sound.left.push_back(static_cast<float>(value));
                    }
                    sound.right = sound.left;
                    return sound.level();
                }};
    }

    void writePiano(const std::string& name) const {
        Progress progress(false);
        // The piano has a single recording, at key 57, which is the A3 that the songs play.
        const DemoPhrase piano[] = {makeBeats("Instruments/001 Piano/57", 57)};
        DemoSoundbank::write(folder / name, piano, progress);
    }

    /// Opens the editor on a desktop of its own. The script uses that and ends it; the answer says how it has ended.
    std::string useEditor(const std::string& script) const {
        TestDesktop desktop;
        writePiano("piano.vaspen");
        // Home and cache lie in the test's folder, so sessions appear under caches/orvo there and
        // the user's own stay untouched. The loop waits for the window, after which a script can
        // rely on $window and $editor.
        const std::string start = R"(
            export HOME="$1" XDG_CACHE_HOME="$1/caches"; cd "$1"
            "$0" --editor --soundbank piano.vaspen > output 2> errors & editor=$!
            until window=$(xdotool search --onlyvisible --name 'Vaspen Instrument'); do sleep 0.1; done
            )";
        // The wait yields the editor's exit code, so a script that doesn't end the editor would
        // hang here.
        const std::string finish = "\nwait $editor; echo ended with $?; cat errors >&2";
        return desktop.run("sh", {"-c", start + script + finish, PLAY, folder.path()});
    }

    static std::vector<float> readLeft(const std::string& path) {
        const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
        file->openForReading(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(path)));
        std::vector<float> samples(static_cast<size_t>(file->getSampleCount()));
        EXPECT_TRUE(file->readSamplesOfChannel(samples.data(), 0, 0, file->getSampleCount(), true));
        return samples;
    }

    ZKPoolScope pool;
    TestFolder folder;
};

TEST_F(PlayTest, PlaysPhrasesInTheTempoAndTheKeysOfTheSong) {
    Progress progress(false);
    const DemoPhrase phrases[] = {makeBeats("Tones/Beats", 57)};
    DemoSoundbank::write(folder / "beats.vaspen", phrases, progress);
    // Each note lasts four quarter notes. The first four beats are 60 / 90 = 0.667 seconds apart;
    // at 2.667 seconds the tempo becomes 120 and they follow every 0.5 seconds. The recording has
    // tempo 100, so it must be stretched for one note and shortened for the other.
    const WrittenSong song{"Song", {{0, 90}, {1, 120}}, {{"Phrase: Beats", 100, 64, "A3 A4"}}};
    const std::string midiFile = folder.write("song.mid", song.makeMidiFile());
    // These names look like the program's own intermediate files. It must pick others, such as
    // "song.wav.draft 2" below, and leave these as they are.
    for (const char* name : {"song.wav.draft", "song.wav.new"})
        folder.write(name, "of the user");

    const Answer answer = play(
        {midiFile, "--soundbank", folder / "beats.vaspen", "--output", folder / "song.wav", "--buffer-size", "300"});
    EXPECT_EQ(answer.errors, "");
    EXPECT_THAT(answer.output, EndsWith("The song is in " + (folder / "song.wav") + "\n"));
    ASSERT_EQ(answer.exitCode, 0);

    const std::vector<float> sound = readLeft(folder / "song.wav");
    const std::vector<int32_t> onsets = SampleBeats::findOnsets(sound);
    std::vector<double> times;
    for (const int32_t frame : onsets)
        times.push_back(frame / 44100.0);
    constexpr double slow = 60 / 90.0, fast = 60 / 120.0, second = 4 * slow;
    EXPECT_THAT(times, Pointwise(DoubleNear(0.005), {0.0, slow, 2 * slow, 3 * slow, second, second + fast,
                                                     second + 2 * fast, second + 3 * fast}));
    ASSERT_EQ(times.size(), 8);
    for (size_t beat = 0; beat < 8; ++beat) {
        SCOPED_TRACE(beat);
        const double expected = beat < 4 ? 220 : 440;
        // The window starts after the attack and ends within 0.1 seconds, before the tone has
        // faded much. A4 must sound an octave higher than the recording.
        EXPECT_NEAR(getCents(findPitch(sound, {onsets[beat] + 300, onsets[beat] + 4000}, expected), expected), 0, 30);
    }
    EXPECT_NEAR(std::ranges::max(sound), 0.9, 0.1); // as loud as it can be
    EXPECT_LT(std::ranges::max(sound), 0.95);

    const std::string otherSong =
        folder.write("other.mid", WrittenSong{"Song", {}, {{"Phrase: Tones", 100, 64, "A3"}}}.makeMidiFile());
    const Answer missing = play({otherSong, "--soundbank", folder / "beats.vaspen", "--output", folder / "song.wav"});
    EXPECT_EQ(missing.errors, "The soundbank has no phrase \"Tones\", or it is damaged.\n") << "which is a folder";

    folder.write("master.wav", "protected");
    std::filesystem::permissions(folder / "master.wav", std::filesystem::perms::owner_read);
    // The link leads to the song that is being played, so comparing the two path names alone would
    // not reveal that the output replaces the input.
    std::filesystem::create_symlink(folder / "other.mid", folder / "link.wav");
    for (const auto& [output, error] :
         {std::pair{"master.wav", "cannot be written"}, std::pair{"other.mid", "would take the place of"},
          std::pair{"link.wav", "would take the place of"}}) {
        const std::string former = folder.read(output);
        const Answer refusal = play({otherSong, "--output", folder / output});
        EXPECT_THAT(refusal.errors, HasSubstr(error));
        EXPECT_EQ(refusal.exitCode, 1);
        EXPECT_EQ(folder.read(output), former);
    }

    // Opening a pipe for writing normally waits until somebody reads it, and nobody does here. The
    // program has to recognize the pipe before that.
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_EQ(play({otherSong, "--output", folder / "pipe"}).errors, (folder / "pipe") + " is a device or a pipe.\n");
    EXPECT_TRUE(std::filesystem::is_fifo(folder / "pipe"));

    const std::string before = folder.read("song.wav");
    const size_t fileCount = folder.count();
    // The sound is larger than the limit allows, so writing breaks off midway. The former song.wav
    // must survive and the unfinished draft must be gone, which the unchanged file count shows.
    const Answer failure =
        playWithLittleRoom({midiFile, "--soundbank", folder / "beats.vaspen", "--output", folder / "song.wav"});
    EXPECT_EQ(failure.errors, (folder / "song.wav.draft 2") + ": File too large\n");
    EXPECT_EQ(failure.exitCode, 1);
    EXPECT_EQ(folder.read("song.wav"), before);
    EXPECT_EQ(folder.count(), fileCount);
    EXPECT_EQ(folder.read("song.wav.draft") + folder.read("song.wav.new"), "of the userof the user");
}

// As a service may start it. What it says must not go into a file that it writes.
TEST_F(PlayTest, PlaysTheSameWhereNobodyHearsWhatItSays) {
    Progress progress(false);
    const DemoPhrase phrases[] = {makeBeats("Tones/Beats", 57)};
    DemoSoundbank::write(folder / "beats.vaspen", phrases, progress);
    const std::string song =
        folder.write("song.mid", WrittenSong{"Song", {}, {{"Phrase: Beats", 100, 64, "A3"}}}.makeMidiFile());
    const auto playTo = [&](const char* name, const std::string& closing) {
        return start("/bin/sh", {"-c", "exec \"$0\" \"$@\" " + closing, PLAY, song, "--soundbank",
                                 folder / "beats.vaspen", "--output", folder / name})
            .exitCode;
    };
    EXPECT_EQ(playTo("heard.wav", ""), 0);
    // A newly opened file gets the lowest free descriptor. With 1 or 2 closed, that could be the
    // sound file, and messages meant for the terminal would land in it.
    for (const char* closing : {"<&- >&- 2>&-", ">&-", "2>&-"}) {
        EXPECT_EQ(playTo("unheard.wav", closing), 0) << closing;
        // EXPECT_EQ would print both sound files on a difference.
        EXPECT_TRUE(folder.read("unheard.wav") == folder.read("heard.wav")) << closing;
    }
}

TEST_F(PlayTest, HoldsAPhraseThroughItsPauses) {
    Progress progress(false);
    const DemoPhrase phrases[] = {makeBeats("Tones/Beats", 57)};
    DemoSoundbank::write(folder / "beats.vaspen", phrases, progress);
    // The note is never released, so it lasts until the track ends, four ticks later at one tick a
    // quarter note. The explicit lengths, 25 here and 22 for the header, are needed because the
    // text contains zero bytes; 25 is also the track length 0x19.
    const std::string toTheEnd("\0\xFF\x03\x0DPhrase: Beats\0\x90\x39\x64\x04\xFF\x2F\0", 25); // 4 quarter notes
    const std::string song =
        folder.write("song.mid", std::string("MThd\0\0\0\6\0\0\0\1\0\1MTrk\0\0\0\x19", 22) + toTheEnd);
    EXPECT_EQ(play({song, "--soundbank", folder / "beats.vaspen", "--output", folder / "song.wav"}).errors, "");
    // The tones fade to almost nothing between the beats. Taking such a pause for the end would
    // lose the later onsets.
    EXPECT_EQ(SampleBeats::findOnsets(readLeft(folder / "song.wav")).size(), 4);
}

// A short buffer may lie where a loud sound passes zero.
TEST_F(PlayTest, PlaysToTheEndAlsoInSmallBuffers) {
    writePiano("piano.vaspen");
    const std::string song = folder.write("song.mid", WrittenSong{"Song", {}, {{"", 100, 64, "A3"}}}.makeMidiFile());
    const auto countFrames = [&](const std::string& bufferSize) {
        const std::string sound = folder / "song.wav";
        EXPECT_EQ(
            play({song, "--soundbank", folder / "piano.vaspen", "--output", sound, "--buffer-size", bufferSize}).errors,
            "");
        return static_cast<int64_t>(readLeft(sound).size());
    };
    // The larger buffer may carry up to 512 frames more past the end, so that much is allowed. A
    // song that stops at the first quiet buffer of four frames would be far shorter.
    EXPECT_GE(countFrames("4"), countFrames("512") - 512);
}

TEST_F(PlayTest, ReplacesOnlyItsOwnFilesUnderANameThatNobodyGave) {
    writePiano("piano.vaspen");
    folder.write("song.mid", WrittenSong{"Song", {}, {{"", 100, 64, "A3"}}}.makeMidiFile());
    const auto playInFolder = [this](const std::string& options) {
        const std::string script = R"(cd "$1" && exec "$0" song.mid --soundbank piano.vaspen )" + options;
        return start("/bin/sh", {"-c", script, PLAY, folder.path()});
    };
    const std::string sound = folder.write("song.wav", "a recording");
    const std::string refusal =
        sound + " exists already, and may be a recording. Remove it, or choose a name with --output.\n";
    // Without --output the name follows from the song, and a file there that the program didn't
    // make is kept, with its 11 bytes. Naming it explicitly permits replacing it. From then on the
    // file is the program's own, so the run without a name succeeds too.
    EXPECT_EQ(playInFolder("").errors, refusal);
    EXPECT_EQ(std::filesystem::file_size(sound), 11U);
    EXPECT_EQ(playInFolder("--output song.wav").errors, "");
    EXPECT_EQ(playInFolder("").errors, "") << "people play a song again and again";
    {
        // The file stays open until the end of this block, so both runs meet it, with and without
        // a name given.
        const platform::File playedBySong = platform::File::open(sound, {});
        for (const char* options : {"", "--output song.wav"})
            EXPECT_EQ(playInFolder(options).errors, sound + " is open in another program.\n");
    }

    std::filesystem::remove(sound);
    // The name now leads to a recording elsewhere. The earlier right to replace song.wav must not
    // extend to it, and the link itself must stay.
    std::filesystem::create_symlink(folder.write("guitar.wav", "a recording"), sound);
    EXPECT_EQ(playInFolder("").errors, refusal);
    EXPECT_TRUE(std::filesystem::is_symlink(sound));
}

TEST_F(PlayTest, LetsNotesFadeAndPlaysWhatADamagedFileHas) {
    Progress progress(false);
    // A phrase or a folder with the name of the track is not meant by that.
    const DemoPhrase tone[] = {makeTone("Instruments/001 Piano/57", 57), makeBeats("Beats/Beats", 57)};
    DemoSoundbank::write(folder / "tone.vaspen", tone, progress);
    const std::string song = WrittenSong{"Beats", {{0, 120}}, {{"Beats", 127, 64, "A3"}}}.makeMidiFile();
    // A MIDI track closes with FF 2F 00. Without the last two bytes the end mark is incomplete,
    // but the note before it is whole and must still be played.
    const std::string midiFile = folder.write("song.mid", song.substr(0, song.size() - 2));
    const Answer answer = play({midiFile, "--soundbank", folder / "tone.vaspen", "--output", folder / "song.wav"});
    EXPECT_EQ(answer.errors, "");
    EXPECT_THAT(answer.output, HasSubstr("\n" + midiFile + " is damaged, and ends early.\n"));

    const std::vector<float> sound = readLeft(folder / "song.wav");
    const auto findLevel = [&](double seconds) {
        const auto start = sound.begin() + static_cast<std::ptrdiff_t>(seconds * 44100);
        return *std::max_element(start, start + 441);
    };
    // The note ends after four quarter notes at tempo 120, which is 2 seconds. The level then
    // falls evenly over 0.2 seconds: at 2.1 half of 0.9 is left, at 2.2 almost nothing. Each level
    // is the highest sample within 10 milliseconds.
    EXPECT_NEAR(findLevel(1.9), 0.9, 0.1);
    EXPECT_NEAR(findLevel(2.1), 0.45, 0.1);
    EXPECT_LT(findLevel(2.2), 0.05);
    EXPECT_NEAR(static_cast<double>(sound.size()) / 44100, 2.22, 0.03);
}

TEST_F(PlayTest, BendsWhereTheWheelMovesWhateverTheBufferIs) {
    Progress progress(false);
    const DemoPhrase piano[] = {makeTone("Instruments/001 Piano/57", 57)};
    DemoSoundbank::write(folder / "piano.vaspen", piano, progress);
    // The delta time 87 40 is 7 * 128 + 64 = 960 ticks, so two quarter notes or 1 second at the
    // default tempo. The wheel therefore goes fully up at frame 44100, while the note is held for
    // another second.
    const std::string song = folder.write(
        "song.mid", fromHex("4D 54 68 64 00 00 00 06 00 00 00 01 01 E0 4D 54 72 6B 00 00 00 11 " // 480 ticks a quarter
                            "00 90 39 64 87 40 E0 7F 7F 87 40 80 39 00 00 FF 2F 00"));
    // The buffer of 100000 frames is longer than the 88200 of the notes. A bend applied only at
    // the start of a buffer would miss its place.
    ASSERT_EQ(
        play({song, "--soundbank", folder / "piano.vaspen", "--output", folder / "song.wav", "--buffer-size", "100000"})
            .exitCode,
        0);
    const std::vector<float> sound = readLeft(folder / "song.wav");
    EXPECT_NEAR(getCents(findPitch(sound, {10000, 40000}, 220), 220), 0, 10);
    // Fully up means two semitones: 220 * 2^(2/12) is about 247 Hz. The windows keep clear of
    // frame 44100 on both sides.
    EXPECT_NEAR(getCents(findPitch(sound, {48000, 80000}, 247), 220), 200, 10);
}

// The stops are an octave apart. Where they stay while the pitch moves, the ninth harmonic takes the eighth one's
// place.
TEST_F(PlayTest, MovesTheStopsOfAnOrganWithItsPitchButNotAThroat) {
    const auto playStops = [](MelodySynthesizer&) {
        StereoSound sound;
        for (int32_t frame = 0; frame < 3 * StereoSound::sampleRate; ++frame) {
            const double phase = 2 * std::numbers::pi * 220 * frame / StereoSound::sampleRate;
            sound.left.push_back(
                static_cast<float>(std::sin(phase) + std::sin(2 * phase) + std::sin(4 * phase) + std::sin(8 * phase)));
        }
        sound.right = sound.left;
        return sound.level();
    };
    Progress progress(false);
    const DemoPhrase organ[] = {{"Instruments/017 Organ/57", 57, 4, playStops}};
    DemoSoundbank::write(folder / "organ.vaspen", organ, progress);
    // The programs are hexadecimal, 16 and 52 counted from zero. The organ folder is numbered from
    // one, so 017 belongs to 16. The other program has no folder here and must still sound, as the
    // comparison below fails on silence.
    for (const auto& [program, movesStops] : {std::pair{"10", true}, {"34", false}}) {
        SCOPED_TRACE(program);
        // The first note is key 55 with the wheel at rest, the second key 57 with the wheel fully
        // down. Both should sound at 196 Hz, so both ways of moving the pitch are covered.
        const std::string song = folder.write(
            "song.mid",
            fromHex("4D 54 68 64 00 00 00 06 00 00 00 01 01 E0 4D 54 72 6B 00 00 00 1D 00 C0 " +
                    std::string(program) + // and two semitones below the recording, by the key and the wheel
                    " 00 90 37 64 87 40 80 37 00 00 E0 00 00 00 90 39 64 87 40 80 39 00 00 FF 2F 00"));
        ASSERT_EQ(play({song, "--soundbank", folder / "organ.vaspen", "--output", folder / "song.wav"}).exitCode, 0);
        const std::vector<float> sound = readLeft(folder / "song.wav");
        // Measures one harmonic of the 196 Hz tone by correlating half a second with a rotating
        // phasor. The sine window fades both edges, so that a strong neighbour 196 Hz away leaks
        // little. The eighth harmonic of the recording lies at 1760 Hz, close to the ninth here,
        // 1764 Hz. The two first frames fall into the first and the second note.
        const auto findHarmonic = [&](size_t firstFrame, double harmonic) {
            constexpr size_t length = 22050;
            const double step = 2 * std::numbers::pi * 220 * std::exp2(-2 / 12.0) * harmonic / 44100;
            std::complex<double> sum;
            for (size_t frame = 0; frame < length; ++frame)
                sum += std::polar(sound.at(firstFrame + frame) * std::sin(std::numbers::pi * double(frame) / length),
                                  step * double(frame));
            return std::abs(sum);
        };
        for (const size_t firstFrame : {10000, 60000})
            EXPECT_GT(findHarmonic(firstFrame, movesStops ? 8 : 9), 3 * findHarmonic(firstFrame, movesStops ? 9 : 8))
                << firstFrame;
    }
}

TEST_F(PlayTest, SaysInOneSentenceWhatIsWrong) {
    const std::string song = folder.write("song.mid", WrittenSong{"Song", {}, {{"A", 100, 64, "A3"}}}.makeMidiFile());
    const std::string text = folder.write("text", "What is no MIDI file.");
    const std::string silence = folder.write("silence.mid", WrittenSong{"Song", {}, {}}.makeMidiFile());
    // FF FF FF 7F is the longest delta time MIDI can express, 268435455 ticks. At 480 a quarter
    // note and tempo 120 that is about 279620 seconds, or 12 billion frames, more than the 32-bit
    // sizes in a WAV file can count.
    const std::string days =
        folder.write("days.mid", fromHex("4D 54 68 64 00 00 00 06 00 00 00 01 01 E0 4D 54 72 6B 00 00 00 0F "
                                         "00 90 3C 64 FF FF FF 7F 80 3C 00 00 FF 2F 00")); // one note of 77 hours
    const std::string held =
        folder.write("held.mid", fromHex("4D 54 68 64 00 00 00 06 00 00 00 01 01 E0 4D 54 72 6B 00 00 00 0B "
                                         "00 90 3C 64 FF FF FF 7F FF 2F 00")); // the same, until the track ends
    // Common file systems allow 255 bytes in a name.
    const std::string longPath = folder / (std::string(300, 'a') + ".wav");
    // Wrong usage ends with 2 and points to the help; a file that can't be used ends with 1. In
    // both cases nothing may appear on the normal output.
    const struct {
        std::vector<std::string> arguments;
        int exitCode;
        std::string sentence;
    } cases[] = {
        {{"--loud"}, 2, "There is no option --loud. See ./run --help."},
        {{"--sample-rate", "fast"},
         2,
         "--sample-rate takes a number from 8000 to 192000, not \"fast\". See ./run --help."},
        {{"--buffer-size"}, 2, "--buffer-size needs a value behind it. See ./run --help."},
        {{song, text}, 2, "One song is played at a time: " + song + " or " + text + ". See ./run --help."},
        {{"--editor", song}, 2, "The editor plays no song, such as " + song + ". See ./run --help."},
        {{folder / "missing.mid"}, 1, "There is no file " + (folder / "missing.mid") + "."},
        {{text}, 1, text + " is no MIDI file, or it is damaged."},
        {{silence}, 1, silence + " has no notes."},
        {{days}, 1, days + " lasts longer than a sound file can."},
        {{held}, 1, held + " lasts longer than a sound file can."},
        {{song, "--output", longPath}, 1, longPath + ": File name too long."},
        {{song, "--soundbank", text}, 1, text + " is no soundbank, or it is damaged."},
    };
    for (const auto& [arguments, exitCode, sentence] : cases) {
        const Answer answer = play(arguments);
        EXPECT_EQ(answer.errors, sentence + "\n");
        EXPECT_EQ(answer.output, "");
        EXPECT_EQ(answer.exitCode, exitCode);
    }
}

TEST_F(PlayTest, LeavesNothingBehindWhenItIsStopped) {
    writePiano("piano.vaspen");
    std::string notes;
    // At 2 seconds a note the song lasts over an hour, so it can't finish before it is stopped.
    for (int32_t note = 0; note < 2000; ++note)
        notes += "A3 ";
    const std::string song =
        folder.write("song.mid", WrittenSong{"Song", {}, {{"", 100, 64, notes.c_str()}}}.makeMidiFile());
    std::filesystem::create_directories(folder / "made/temporary");
    // The current folder and the one for temporary files both lie under "made", while the log goes
    // outside it and doesn't count as a leftover. The log is created beforehand, since the
    // background job may open it later than the first grep, whose complaint would spoil the check
    // of the errors.
    const char* const stopWhilePlaying = R"(
        export TMPDIR="$1/temporary"; cd "$1"; shift
        : > ../output
        "$0" "$@" > ../output & until grep -q Playing ../output; do sleep 0.01; done
        kill $!; wait $!)";
    const Answer answer =
        start("/bin/sh", {"-c", stopWhilePlaying, PLAY, folder / "made", song, "--soundbank", folder / "piano.vaspen"});
    // A program that SIGTERM itself ends would be reported as 143. The 130 shows that it caught
    // the signal and left by its own exit, after tidying up.
    EXPECT_EQ(answer.exitCode, 130);
    EXPECT_EQ(answer.errors, "");
    std::vector<std::string> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(folder / "made"))
        files.push_back(entry.path().filename());
    EXPECT_THAT(files, ElementsAre("temporary"));
}

TEST_F(PlayTest, SaysThatItsSoundbankWasCutOffWhileItPlayed) {
    writePiano("piano.vaspen");
    std::string notes;
    for (int32_t note = 0; note < 100; ++note)
        notes += "A3 ";
    const std::string song =
        folder.write("song.mid", WrittenSong{"Song", {}, {{"", 100, 64, notes.c_str()}}}.makeMidiFile());
    // The soundbank is emptied only once playing has begun, so it was whole when the program
    // opened it. The exit code 1 also shows that no signal ended the program, as the shell would
    // report that as more than 128.
    const char* const cutOffWhilePlaying = R"(
        cd "$1"; : > output
        "$0" song.mid --soundbank piano.vaspen --output song.wav > output & until grep -q Playing output; do sleep 0.01; done
        : > piano.vaspen; wait $!)";
    const Answer answer = start("/bin/sh", {"-c", cutOffWhilePlaying, PLAY, folder.path()});
    EXPECT_EQ(answer.exitCode, 1);
    EXPECT_EQ(answer.errors, folder / "song.wav" + " may lack sounds, as " + folder / "piano.vaspen" +
                                 " has changed meanwhile. Please play the song again.\n");
}

TEST_F(PlayTest, EndsWhileItsEditorWaitsForTheUser) {
    // The click is repeated each second until the menu shows, because the editor may not react to
    // the first one yet. Only then is it told to end.
    const char* const stopWhileAMenuIsOpen = R"(
        until xdotool search --onlyvisible --name Menu; do
            xdotool mousemove --window $window 635 97 click 1; sleep 1
        done
        kill $editor)";
    EXPECT_THAT(useEditor(stopWhileAMenuIsOpen), HasSubstr("ended with 0"));
    EXPECT_FALSE(folder.read("caches/orvo/Editor.session").empty()) << "what was done there is lost";
}

TEST_F(PlayTest, KeepsWhatWasDoneInItsEditorBeforeItCrashes) {
    // SIGKILL can't be caught, so what is in the session must have been saved earlier. The loop
    // gives the editor about 60 seconds for that and goes on as soon as the file has content.
    useEditor(R"(
        for i in $(seq 600); do [ -s caches/orvo/Editor.session ] && break; sleep 0.1; done
        kill -KILL $editor)");
    EXPECT_FALSE(folder.read("caches/orvo/Editor.session").empty());
}

TEST_F(PlayTest, KeepsWhatWasDoneInItsEditorElsewhereWhereItsDiskFails) {
    folder.write("Editor.session", "kept before");
    // A folder under the session's name makes saving there impossible. The home folder already has
    // an Editor.session, so the rescued one has to take the next free name, and the exit code
    // tells of the failure.
    const char* const closeEditor = R"(
        rm -f caches/orvo/Editor.session; mkdir caches/orvo/Editor.session # nothing can be written there any more
        kill $editor)";
    EXPECT_THAT(useEditor(closeEditor), HasSubstr("ended with 1"));
    EXPECT_THAT(folder.read("errors"), HasSubstr("is in " + folder / "Editor 2.session"));
    EXPECT_FALSE(folder.read("Editor 2.session").empty());
    EXPECT_EQ(folder.read("Editor.session"), "kept before");
}

TEST_F(PlayTest, SetsASessionOfItsEditorAsideThatItCannotRead) {
    std::filesystem::create_directories(folder / "caches/orvo");
    folder.write("caches/orvo/Editor.session", "of a newer version");
    // The click changes the song, which makes the editor save. It is repeated until the unreadable
    // session has appeared under its new name.
    const char* const raiseTempo = R"(
        for i in $(seq 60); do
            xdotool mousemove --window $window 232 61 click 1; sleep 1
            [ -s "caches/orvo/Editor (unreadable).session" ] && break
        done
        kill $editor)";
    useEditor(raiseTempo);
    EXPECT_EQ(folder.read("caches/orvo/Editor (unreadable).session"), "of a newer version");
    // The old text has 18 bytes, so this size shows that a new session was written.
    EXPECT_GT(folder.read("caches/orvo/Editor.session").size(), 100U);
}

TEST_F(PlayTest, RefusesASoundbankThatWasCopiedInPart) {
    writePiano("whole.vaspen");
    const std::string whole = folder.read("whole.vaspen");
    // Half of the file is still recognized as a soundbank, unlike plain text. The damage shows
    // only when the piano's sounds are needed, so the message names the instrument.
    const std::string part = folder.write("part.vaspen", whole.substr(0, whole.size() / 2));
    const std::string song = folder.write("song.mid", WrittenSong{"Song", {}, {{"", 100, 64, "A3"}}}.makeMidiFile());
    const Answer answer = play({song, "--soundbank", part, "--output", folder / "song.wav"});
    EXPECT_EQ(answer.errors, "The soundbank is damaged: it lacks the sounds of \"001 Piano\".\n");
    EXPECT_EQ(answer.exitCode, 1);
}

TEST_F(PlayTest, RefusesASongWhosePhrasesCannotBeRead) {
    const auto writeDamaged = [this](const char* name, const char* place) {
        Progress progress(false);
        const DemoPhrase phrase[] = {makeBeats(place, 57)};
        DemoSoundbank::write(folder / name, phrase, progress);
        std::string soundbank = folder.read(name);
        // Zeros replace 100 bytes from the first such mark on. The length stays the same, so
        // whatever follows keeps its position and only this part is unreadable. The assertion
        // leaves just the lambda when the mark is absent.
        const size_t analysis = soundbank.find("ZKOA");
        ASSERT_NE(analysis, soundbank.npos);
        folder.write(name, soundbank.replace(analysis, 100, 100, '\0'));
    };
    writeDamaged("phrases.vaspen", "Tones/Beats");
    writeDamaged("notes.vaspen", "Instruments/001 Piano/57");
    // A track without a name reaches the damaged phrase with C1 but not with A3, where the song
    // merely stays silent and succeeds. An empty sentence therefore stands for exit code 0.
    const struct {
        const char* soundbank;
        const char* track;
        const char* notes;
        const char* sentence;
    } cases[] = {
        {"phrases.vaspen", "Phrase: Beats", "A3", "The soundbank has no phrase \"Beats\", or it is damaged.\n"},
        {"phrases.vaspen", "", "C1", "The soundbank has no phrase \"Beats\", or it is damaged.\n"},
        {"phrases.vaspen", "", "A3", ""}, // which has no phrase in the whole soundbank, either
        {"notes.vaspen", "", "A3", "The soundbank is damaged: it lacks the sounds of \"001 Piano\".\n"},
    };
    for (const auto& [soundbank, track, notes, sentence] : cases) {
        const std::string song =
            folder.write("song.mid", WrittenSong{"Song", {}, {{track, 100, 64, notes}}}.makeMidiFile());
        const Answer answer = play({song, "--soundbank", folder / soundbank, "--output", folder / "song.wav"});
        EXPECT_EQ(answer.errors, sentence);
        EXPECT_EQ(answer.exitCode, *sentence ? 1 : 0);
    }
}

TEST_F(PlayTest, LeavesInstrumentsSilentThatTheSoundbankLacks) {
    Progress progress(false);
    const DemoPhrase bass[] = {makeBeats("Instruments/033 Bass/45", 45)};
    DemoSoundbank::write(folder / "bass.vaspen", bass, progress);
    const DemoPhrase riff[] = {makeBeats("Riff", 45)};
    DemoSoundbank::write(folder / "riff.vaspen", riff, progress);
    // The escape and the carriage return in the name would control a terminal, so the program
    // prints a space for each, hence two in a row. The second track has no name and is given by
    // its number in the file, where another track precedes these two.
    const std::string piano = folder.write(
        "piano.mid",
        WrittenSong{"Song", {}, {{"Grand\x1b\rPiano", 100, 64, "A3 C4"}, {"", 100, 64, "A3"}}}.makeMidiFile());
    for (const char* soundbank : {"bass.vaspen", "riff.vaspen"}) {
        const Answer answer = play({piano, "--soundbank", folder / soundbank, "--output", folder / "piano.wav"});
        EXPECT_EQ(answer.errors, "");
        EXPECT_THAT(answer.output,
                    HasSubstr("\nNotes of \"Grand  Piano\" are silent: the soundbank has no sounds for them.\n"
                              "Notes of track 3 are silent: the soundbank has no sounds for them.\n"
                              "The song is in "));
        EXPECT_EQ(answer.exitCode, 0);
        // The file is still written, and with silence rather than with the bass or the riff in
        // place of the piano.
        EXPECT_EQ(std::ranges::max(readLeft(folder / "piano.wav")), 0);
    }
}

// The nearest sound would be another drum.
TEST_F(PlayTest, LeavesDrumsSilentThatTheSoundbankLacks) {
    Progress progress(false);
    const DemoPhrase snare[] = {makeBeats("Instruments/Drums/38", 57)};
    DemoSoundbank::write(folder / "snare.vaspen", snare, progress);
    // Status 99 is a note on the drum channel. The clap, key 39, comes at once and the snare, key
    // 38, 960 ticks or 1 second later. If the snare stood in for the clap, the first onset would
    // be near frame 0 instead of 44100.
    const std::string song = folder.write(
        "song.mid", fromHex("4D 54 68 64 00 00 00 06 00 00 00 01 01 E0 4D 54 72 6B 00 00 00 12 " // a clap, then a snare
                            "00 99 27 64 87 40 99 26 64 87 40 89 26 00 00 FF 2F 00"));
    const Answer answer = play({song, "--soundbank", folder / "snare.vaspen", "--output", folder / "song.wav"});
    EXPECT_THAT(answer.output, HasSubstr("Notes of track 1 are silent: the soundbank has no sounds for them.\n"));
    const std::vector<int32_t> onsets = SampleBeats::findOnsets(readLeft(folder / "song.wav"));
    ASSERT_FALSE(onsets.empty());
    EXPECT_NEAR(onsets[0], 44100, 200);
}

} // namespace
