/*
 * A sound file is followed here through its whole life: how it is named, written, put in its
 * place, found again, joined with a partner and read in parts. Most checks write a small WAVE file
 * into a temporary folder and read it back, with counted samples that tell their own position.
 * Writing goes from opening through appending to closing, and several tests break this path with a
 * full disk or a missing close, then look at what is left in the folder. Files made by the static
 * functions belong to the pool in scope, so the end of a pool also ends a file that was not
 * closed.
 */
#include "SampleSounds.h"
#include "ZKAudio/Processing/ZKAudioSampleRing.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include "tests/Platform/Child.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <functional>
#include <numeric>
#include <optional>
#include <utility>

namespace {

// 1, 2, 3 ... in 32768th.
std::vector<float> count(int32_t first, int32_t number) {
    std::vector<float> samples(static_cast<size_t>(number));
    // Dividing by 32768, a power of two, is exact in a float, so the samples can be compared for
    // equality after they were stored with 16 bits.
    for (float& sample : samples)
        sample = static_cast<float>(first++) / 32768;
    return samples;
}

// Writes one or two channels: with one, front and back are the same, so both pointers are valid in
// either case. The channels are copied because they are handed to appendSamples through pointers
// that are not const. ASSERT_TRUE needs a function that returns void, and its failure ends this
// function but not the test that called it.
void writeWave(const std::string& path, std::vector<std::vector<float>> channels, int32_t sampleRate = 44100,
               bool splitStereo = false) {
    ZKPoolScope pool;
    ZKSoundFile* file = ZKSoundFile::soundFileForWriting(
        pathOf(path), ZKSoundFileWAVE, static_cast<int32_t>(channels.size()), sampleRate, ZKAudioInt16, splitStereo);
    ASSERT_TRUE(file);
    float* buffers[] = {channels.front().data(), channels.back().data()};
    file->appendSamples(buffers, static_cast<int32_t>(channels.front().size()));
    file->close();
}

TEST(ZKSoundFile, DescribesItself) {
    const TestFolder folder;
    // 22050 samples at 44100 Hz are the half second that is expected below.
    writeWave(folder / "file.wav", {count(1, 22050), count(1, 22050)});
    ZKPoolScope pool;
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file.wav"));
    ASSERT_TRUE(file);
    EXPECT_EQ(textOf(file->getFormatDescription()), "WAVE, 16 bit linear PCM, Stereo");
    EXPECT_EQ(file->getDuration(), 0.5);
    EXPECT_EQ(file->getFileType(), ZKSoundFileWAVE);
    EXPECT_EQ(describe(file->getValueForKey("channelCount"_zk)), "2");
    EXPECT_FALSE(ZKSoundFile::soundFileWithPath(nullptr));
    EXPECT_FALSE(ZKSoundFile::soundFileWithPath(pathOf(folder / "none.wav")));
}

TEST(ZKSoundFile, AnswersSilenceAroundTheSound) {
    constexpr int32_t length = 10;
    const TestFolder folder;
    writeWave(folder / "file.wav", {count(1, length)});
    ZKPoolScope pool;
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file.wav"));
    // The ranges lie inside the sound, overlap its ends, or miss it. From -3, five samples are
    // three zeros, then 1 and 2. The low 32 bits of 1 << 40 are zero, so a start cut to 32 bits
    // would wrongly answer the beginning of the sound.
    for (const auto& [start, number] : std::vector<std::pair<int64_t, int32_t>>{{0, 10},
                                                                                {3, 4},
                                                                                {5, 20},
                                                                                {-3, 5},
                                                                                {-3, 20},
                                                                                {-9, 5},
                                                                                {10, 3},
                                                                                {int64_t{1} << 40, 3},
                                                                                {-(int64_t{1} << 40), 3},
                                                                                {4, 0}}) {
        std::vector<float> expected(static_cast<size_t>(number));
        for (int32_t i = 0; i < number; ++i)
            if (start + i >= 0 && start + i < length)
                expected[static_cast<size_t>(i)] = static_cast<float>(start + i + 1) / 32768;
        EXPECT_EQ(readFloats(file, 0, start, number), expected) << start << ", " << number;
    }
    EXPECT_EQ(readFloats(file, 7, 0, 10), count(1, 10)) << "a channel beyond the last one";
    file->close();
    std::vector<float> samples(1);
    // Once closed, the file answers false even for a sample that it gave before.
    EXPECT_FALSE(file->getSamplesOfChannelForRange(samples.data(), 0, 0, 1));
}

TEST(ZKSoundFile, WritesWhatFitsTheFormat) {
    const TestFolder folder;
    std::vector<float> samples = {2, -2, 0.5f};
    writeWave(folder / "file.wav", {samples});
    // Samples that are too loud are held at 32766 on either side and do not wrap around, while 0.5
    // is stored as 16384.
    EXPECT_EQ(readSampleSound(folder / "file.wav").channels.front(), (std::vector<int32_t>{32766, -32766, 16384}));
}

// Writes down what it is told.
class Listener : public ZKObject {
public:
    void handleNotification(ZKNotification* notification) override {
        ZKDictionary* userInfo = ZKCast<ZKDictionary>(notification->getUserInfo());
        heard += textOf(notification->getName()) + " " + describe(userInfo->getObjectForKey("sampleCount"_zk)) + "\n";
    }

    std::string heard;
};

TEST(ZKSoundFile, TellsWhenItGrows) {
    const TestFolder folder;
    ZKPoolScope pool;
    const ZKRef<Listener> listener = ZKNew<Listener>();
    // No sender is given, as writeWave makes the file itself and does not hand it out, so the
    // names are heard from any file.
    for (ZKString* name : {"ZKSoundFileWillAppendSamplesNotification"_zk, "ZKSoundFileDidAppendSamplesNotification"_zk})
        ZKNotificationCenter::getDefaultCenter()->addObserver(listener, name);
    writeWave(folder / "file.wav", {count(1, 3)});
    EXPECT_EQ(listener->heard, "ZKSoundFileWillAppendSamplesNotification 3\n"
                               "ZKSoundFileDidAppendSamplesNotification 3\n");
}

TEST(ZKSoundFile, TakesAFormerFilesPlaceOnlyWhenItIsWhole) {
    const TestFolder folder;
    // Ways in which writing can end, each with the file still open when it is called. Only the
    // last may replace the former file. The full disks live inside the functions, so there is room
    // again before the folder is checked.
    const std::pair<const char*, std::function<void(ZKSoundFile*)>> ends[] = {
        {"stopped",
         [](ZKSoundFile* file) {
             file->keepFormerFile();
             file->close();
         }},
        {"forgotten", [](ZKSoundFile*) {}},
        {"no room",
         [](ZKSoundFile* file) {
             // 1000 frames need 4000 bytes in one file, or 2000 in each file of a pair, more than
             // the 1000 that the disk is given. After the failed append, close has to fail too and
             // not pass the file off as whole.
             std::vector<float> samples(1000);
             float* buffers[] = {samples.data(), samples.data()};
             const FullDisk disk(1000);
             EXPECT_THROW(file->appendSamples(buffers, 1000), ZKException*);
             EXPECT_THROW(file->close(), ZKException*);
         }},
        {"no room at the end",
         [](ZKSoundFile* file) {
             // The ten frames were appended before the disk was full, so here it is the closing
             // that fails.
             const FullDisk disk(0);
             EXPECT_THROW(file->close(), ZKException*);
             EXPECT_TRUE(file->hasKeptFormerFile());
         }},
        {"whole",
         [](ZKSoundFile* file) {
             file->close();
             EXPECT_FALSE(file->hasKeptFormerFile());
         }},
    };
    for (const bool isSplit : {false, true})
        for (const auto& [name, end] : ends) {
            // For a pair, the former file stands where the right half will go, so the second of
            // the two files is the one that must wait for its place.
            const std::string path = folder.write(isSplit ? "Mix.R.wav" : "Mix.wav", "former");
            {
                // Ends before the checks below, since a file that was not closed is given up when
                // the pool lets go of it.
                const ZKPoolScope pool;
                ZKSoundFile* file = ZKSoundFile::soundFileForWriting(pathOf(folder / "Mix.wav"), ZKSoundFileWAVE,
                                                                     ZKAudioStereo, 44100, ZKAudioInt16, isSplit);
                std::vector<float> samples = count(1, 10);
                float* buffers[] = {samples.data(), samples.data()};
                file->appendSamples(buffers, 10);
                EXPECT_EQ(folder.read(isSplit ? "Mix.R.wav" : "Mix.wav"), "former") << name;
                end(file);
            }
            const bool isWhole = std::string_view(name) == "whole";
            EXPECT_EQ(folder.read(isSplit ? "Mix.R.wav" : "Mix.wav") == "former", !isWhole) << name;
            // An unfinished file must not be left beside the former one. A whole pair is two
            // files, and its left one is not removed below, so that case has to stay the last: a
            // later one would count the file, too.
            EXPECT_EQ(folder.count(), isSplit && isWhole ? 2 : 1) << name;
            std::filesystem::remove(path);
        }
}

TEST(ZKSoundFile, AppearsOnlyWhenItIsWholeWhereItCouldBeRepeated) {
    for (const bool isClosed : {false, true}) {
        const TestFolder folder;
        const ZKPoolScope pool;
        {
            const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
            // Has to be set before the file is opened. A recording is to survive a crash as far as
            // it got, while a file that can be made again shows nothing before close, not even
            // after secure.
            file->setCanRepeat(true);
            file->openForWriting(pathOf(folder / "Mix.wav"), ZKSoundFileWAVE, ZKAudioMono, 44100, ZKAudioInt16);
            std::vector<float> samples = count(1, 10);
            float* buffers[] = {samples.data()};
            file->appendSamples(buffers, 10);
            file->secure();
            EXPECT_EQ(folder.count(), 0) << "which a crash would leave";
            if (isClosed)
                file->close();
        }
        // The file is destroyed at the end of the block above. Without close it leaves nothing,
        // neither under its name nor under another.
        EXPECT_EQ(folder.count(), isClosed ? 1 : 0);
    }
}

TEST(ZKSoundFile, LeavesNoFileWhereItCannotBegin) {
    for (const bool isSplit : {false, true}) {
        const TestFolder folder;
        const ZKPoolScope pool;
        const auto create = [&] {
            return ZKSoundFile::soundFileForWriting(pathOf(folder / "Take.wav"), ZKSoundFileWAVE, ZKAudioStereo, 44100,
                                                    ZKAudioInt16, isSplit);
        };
        {
            // The disk has no room from the start, so not even the beginning of the file can be
            // written, and the half made file has to be taken away again.
            const FullDisk disk(0);
            EXPECT_FALSE(create());
        }
        EXPECT_EQ(folder.count(), 0);
        // A folder now holds the name. For a pair it is the name of the right file, so the left
        // one has to go as well when the right one cannot be made: the one entry counted is the
        // folder.
        std::filesystem::create_directory(folder / (isSplit ? "Take.R.wav" : "Take.wav"));
        EXPECT_FALSE(create());
        EXPECT_EQ(folder.count(), 1);
    }
}

/// A disk that refuses the first samples which it is given, and then takes them.
class HesitantDisk : public ZKObject {
public:
    void handleNotification(ZKNotification*) override {
        // The notification comes before the samples are written, so the disk is full during the
        // first append. It stays full until the second is announced, and later ones find it free.
        if (std::exchange(_isFirst, false))
            _refusal.emplace(0);
        else
            _refusal.reset();
    }

private:
    bool _isFirst = true;
    std::optional<FullDisk> _refusal;
};

TEST(ZKSoundFile, IsWholeWhenWhatFailedIsWrittenAgain) {
    for (const bool isExport : {false, true}) {
        const TestFolder folder;
        const ZKPoolScope pool;
        const ZKRef<ZKSoundFile> file = ZKNew<ZKSoundFile>();
        file->setCanRepeat(isExport);
        file->openForWriting(pathOf(folder / "Take.wav"), ZKSoundFileWAVE, ZKAudioMono, 44100, ZKAudioInt16);
        file->openWriteBuffers(4, 1);
        const std::vector<float> samples = count(1, 12);
        const auto record = [&](int32_t start) {
            const float* const buffers[] = {samples.data() + start};
            file->recordSamples(buffers, 4);
        };
        record(0);
        const ZKRef<HesitantDisk> disk = ZKNew<HesitantDisk>();
        ZKNotificationCenter::getDefaultCenter()->addObserver(disk, "ZKSoundFileWillAppendSamplesNotification"_zk);
        // Samples 0 to 3 meet the full disk here, and the call does not throw. They have to be
        // kept, because the next sync must write them before 4 to 7.
        file->syncWriteBuffers();
        record(4);
        file->syncWriteBuffers();
        {
            // Securing fails on the full disk but must not spoil the file. The block ends before
            // the last samples are recorded, so that close has room.
            const FullDisk full(0);
            file->secure();
        }
        record(8);
        EXPECT_NO_THROW(file->close());
        ZKSoundFile* written = ZKSoundFile::soundFileWithPath(pathOf(folder / "Take.wav"));
        ASSERT_TRUE(written);
        // All twelve in their order: the failed samples are neither missing nor written twice.
        EXPECT_EQ(readFloats(written, 0, 0, 12), samples);
    }
}

// -- Stereo pairs

TEST(ZKSoundFile, KnowsTheNamesOfStereoPairs) {
    // A side mark is an L or R behind a dot or a hyphen, so L.wav has none. The case of the
    // extension is kept. A known extension stays behind a new mark, while .mp3 counts as part of
    // the name and gets the mark at its end.
    constexpr struct {
        const char* name;
        const char* partner; // null for none
        int32_t side;
        const char* leftName; // the name with a mark of its own
    } cases[] = {
        {"Take.L.wav", "Take.R.wav", 0, "Take.L.L.wav"}, {"Take-R.aiff", "Take-L.aiff", 1, "Take-R.L.aiff"},
        {"Take.R.WAV", "Take.L.WAV", 1, "Take.R.L.WAV"}, {"Take.L", "Take.R", 0, "Take.L.L"},
        {"Take.wav", nullptr, 42, "Take.L.wav"},         {"L.wav", nullptr, 42, "L.L.wav"},
        {"Take.L.mp3", nullptr, 42, "Take.L.mp3.L"},
    };
    ZKPoolScope pool;
    for (const auto& [name, partner, side, leftName] : cases) {
        // The 42 shows whether the function has set the channel: it stays where there is no
        // partner, and becomes 0 for a left file and 1 for a right one.
        int32_t channel = 42;
        ZKFilePath* path = pathOf("/folder/" + std::string(name));
        EXPECT_EQ(textOf(ZKSoundFile::getPartnerFilePath(path, &channel, false)),
                  partner ? "/folder/" + std::string(partner) : "(none)");
        EXPECT_EQ(channel, side) << name;
        // With true as the last argument the channel is given and not asked for: 0 makes the name
        // of a left file, even from a name that already has a mark.
        channel = 0;
        EXPECT_EQ(textOf(ZKSoundFile::getPartnerFilePath(path, &channel, true)), "/folder/" + std::string(leftName));
    }
}

TEST(ZKSoundFile, JoinsTwoMonoFiles) {
    const TestFolder folder;
    // The name has no mark, so the pair is stored as Take.L.wav and Take.R.wav. The right channel
    // starts at 101, which tells the two apart: its sixth sample is 106.
    writeWave(folder / "Take.wav", {count(1, 10), count(101, 10)}, 44100, true);
    EXPECT_EQ(folder.count(), 2u);
    ZKPoolScope pool;
    const auto open = [&](const char* name) { return ZKSoundFile::soundFileWithPath(pathOf(folder / name)); };
    // Take.L.wav is whole in each of the cases below, so open gives a file here even when the
    // partner is damaged.
    const auto isJoined = [&](const char* name) { return open(name)->isSplitStereo(); };
    const auto find = [&](const char* name) { return textOf(ZKSoundFile::findSoundFilePath(pathOf(folder / name))); };

    ZKSoundFile* file = open("Take.L.wav");
    ASSERT_TRUE(file && file->isSplitStereo());
    EXPECT_EQ(file->getChannelFormat(), ZKAudioStereo);
    EXPECT_EQ(textOf(file->getFilePathOfChannel(1)), folder / "Take.R.wav");
    EXPECT_EQ(readFloats(file, 0, 5, 5), count(6, 5));
    EXPECT_EQ(readFloats(file, 1, 5, 5), count(106, 5));
    EXPECT_EQ(readFloats(open("Take.R.wav"), 0, 0, 10), count(101, 10)) << "the file that was asked for comes first";
    // While the two belong together, either name leads to the left file, so that the pair is found
    // once.
    EXPECT_EQ(find("Take.R.wav"), folder / "Take.L.wav");
    EXPECT_EQ(find("Take.L.wav"), folder / "Take.L.wav");

    // From here on Take.R.wav is replaced again and again while the left file stays as it is.
    // Length, rate and channel count must match for a pair, and a right file that does not match
    // is found under its own name.
    writeWave(folder / "Take.R.wav", {count(101, 9)});
    EXPECT_FALSE(isJoined("Take.L.wav")) << "another length";
    EXPECT_EQ(find("Take.R.wav"), folder / "Take.R.wav") << "a sound of its own";
    writeWave(folder / "Take.R.wav", {count(101, 10)}, 48000);
    EXPECT_FALSE(isJoined("Take.L.wav")) << "another rate";
    writeWave(folder / "Take.R.wav", {count(101, 10), count(101, 10)});
    EXPECT_FALSE(isJoined("Take.L.wav")) << "more channels";
    EXPECT_EQ(find("Take.R.wav"), folder / "Take.R.wav");
    // A partner that cannot be read must not keep the left file from opening alone.
    folder.write("Take.R.wav", "RIFF, and then nothing");
    EXPECT_FALSE(isJoined("Take.L.wav")) << "a damaged file";
}

// -- Names

TEST(ZKSoundFile, FindsFreeNames) {
    // The number goes before the side mark, and Taken.1.wav is taken as well, so the next is 2. A
    // given name loses its own extension and gets that of the path, and slashes become
    // underscores. With unique false, even a taken name is given back.
    constexpr struct {
        const char* path;
        const char* name;
        const char* suffix;
        // A file name has at most 31 characters, and reserve keeps some of them free. 27 digits
        // and .wav make 31; with 10 reserved, 13 digits, .s, -R and .wav make 21. The name is cut
        // before the suffix and the mark, which both stay whole.
        int32_t reserve;
        bool unique;
        const char* expected;
    } cases[] = {
        {"Voice.L.wav", nullptr, nullptr, 0, true, "Voice.1.L.wav"},
        {"Voice.L.wav", nullptr, nullptr, 0, false, "Voice.L.wav"},
        {"Voice.wav", nullptr, nullptr, 0, true, "Voice.wav"},
        {"Taken.wav", nullptr, nullptr, 0, true, "Taken.2.wav"},
        {"Taken.wav", nullptr, ".sono", 0, true, "Taken.sono.wav"},
        {"x.wav", "Taken.WAV", nullptr, 0, true, "Taken.2.wav"},
        {"x.aif", "a/b\\c", nullptr, 0, true, "a_b_c.aif"},
        {"x.wav", "1234567890123456789012345678901234567890", nullptr, 0, true, "123456789012345678901234567.wav"},
        {"x.wav", "1234567890123456789012345678901234567890-R", ".s", 10, true, "1234567890123.s-R.wav"},
    };
    const TestFolder folder;
    for (const char* name : {"Voice.L.wav", "Taken.wav", "Taken.1.wav"})
        folder.write(name, "");
    ZKPoolScope pool;
    for (const auto& [path, name, suffix, reserve, unique, expected] : cases)
        EXPECT_EQ(textOf(ZKSoundFile::createUniqueFilePath(
                      pathOf(folder / path), name ? ZKString::createWithCString(name) : nullptr,
                      suffix ? ZKString::createWithCString(suffix) : nullptr, reserve, unique)),
                  folder / expected);
}

TEST(ZKSoundFile, KnowsReadableFiles) {
    const TestFolder folder;
    writeWave(folder / "sound.wav", {count(1, 10)});
    writeWave(folder / "sound.txt", {count(1, 10)});
    folder.write("text.wav", "text");
    ZKPoolScope pool;
    const auto isReadable = [&](const char* name) { return ZKSoundFile::isReadableFile(pathOf(folder / name)); };
    // Both the extension and the content have to fit: sound.txt holds the same sound as sound.wav,
    // and text.wav has just the right name.
    EXPECT_TRUE(isReadable("sound.wav"));
    EXPECT_FALSE(isReadable("sound.txt"));
    EXPECT_FALSE(isReadable("text.wav"));
    EXPECT_FALSE(isReadable("."));
    // A no must not be remembered, or a file that was looked at too early would stay unreadable. A
    // yes is remembered, so later changes to that file go unnoticed.
    folder.write("text.wav", folder.read("sound.wav"));
    EXPECT_TRUE(isReadable("text.wav")) << "it was still being copied";
    folder.write("sound.wav", "text");
    EXPECT_TRUE(isReadable("sound.wav")) << "a yes is kept";
}

TEST(ZKSoundFile, KnowsTheKindsOfFiles) {
    ZKPoolScope pool;
    EXPECT_EQ(describe(ZKFileType::getExtensionsOfFileTypes(ZKSoundFile::getWritableFileTypes())),
              "['wave', 'wav', 'aiff', 'aif', 'snd', 'au']");
    // The format numbers are written out, so a change of the constants shows here. SND and AU are
    // two names of one format, 0 stands for an unknown one, and Sound Designer II has a number
    // although it is not among the writable types.
    constexpr struct {
        const char* text;
        int32_t fileFormat;
    } cases[] = {{"WAVE", 2}, {"AIFC", 3}, {"SND", 1}, {"AU", 1}, {"SD2", 4}, {"Sound Designer II", 4}, {"MP3", 0}};
    for (const auto& [text, fileFormat] : cases)
        EXPECT_EQ(ZKSoundFile::getFileFormatForTypeName(ZKString::createWithCString(text)), fileFormat) << text;
}

// -- Rings

TEST(ZKSoundFile, FillsARingWithWhatItLacks) {
    const TestFolder folder;
    // Sample i has the value i / 32768, so each place in the ring tells which sample it holds.
    writeWave(folder / "file.wav", {count(0, 100)});
    ZKPoolScope pool;
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file.wav"));
    ZKAudioSampleRing ring(8);
    // The ring holds 8 samples and moves just as far as a request needs. After 0 to 7, samples 2
    // to 5 are there already; 6 to 11 move the start to 12 - 8 = 4, and 3 to 4 move it back to 3.
    // A start before the sound becomes 0, and from 95 on the last three places are behind the end
    // and silent.
    constexpr struct {
        int64_t start;
        int32_t count;
        int64_t ringStart;
    } steps[] = {{0, 3, 0},   {2, 4, 0},   {6, 6, 4},   {3, 2, 3},  {50, 8, 50},
                 {49, 8, 49}, {47, 1, 47}, {10, 8, 10}, {-4, 6, 0}, {95, 8, 95}};
    for (const auto& step : steps) {
        ASSERT_TRUE(file->fillSampleRing(&ring, 0, step.start, step.count));
        EXPECT_EQ(ring.start, step.ringStart);
        // The whole ring is checked and not just the samples asked for, because those kept from
        // earlier steps must still be right. Sample i lies at i & mask, so it keeps its place when
        // the start moves.
        for (int64_t i = ring.start; i < ring.start + ring.capacity; ++i)
            EXPECT_EQ(ring.storage[static_cast<size_t>(i & ring.mask)], i < 100 ? static_cast<float>(i) / 32768 : 0)
                << i << " from " << step.start;
    }
    file->close();
    EXPECT_FALSE(file->fillSampleRing(&ring, 0, 20, 8));
    // After a failed fill the ring must not pass for filled, and -1 is a start that none of the
    // steps above leaves behind.
    EXPECT_EQ(ring.start, -1);
}

} // namespace
