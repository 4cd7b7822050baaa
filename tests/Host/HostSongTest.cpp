/*
 * Writes small MIDI files byte by byte, reads them as a HostSong and checks times, tempos, ends
 * and what is kept of a damaged file. Most tests start from the song of writeSong(), whose tempo
 * change makes quarter notes and seconds run differently, and some patch its bytes before reading.
 * The last test plays that song through a HostInstance into a plug-in that marks the frames where
 * messages arrive.
 */
#include "Host/HostSong.h"

#include "Host/HostInstance.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/Platform/TestFolder.h"

#include <gtest/gtest.h>

#include <cmath>
#include <filesystem>

namespace {

/// Two tracks: tempos of 120 and, after a bar, 60 quarter notes a minute, and a meter; and three notes.
std::string writeSong(const TestFolder& folder) {
    // Times are written seven bits to a byte, with the high bit set on all but the last. 0x8B 0x20
    // is 11 * 128 + 32 = 1,440 ticks, three quarter notes of 480, and 0x83 0x60 is 3 * 128 + 96 =
    // 480.
    const std::string conductor{
        0x00,   '\xFF', 0x51,   0x03, 0x07, '\xA1', 0x20,       // 500,000 microseconds
        0x00,   '\xFF', 0x58,   0x04, 0x03, 0x02,   0x18, 0x08, // 3/4
        '\x8B', 0x20,   '\xFF', 0x51, 0x03, 0x0F,   0x42, 0x40, // after three quarters, 1,000,000
        0x00,   '\xFF', 0x2F,   0x00};
    const std::string notes{0x00,   '\x90', 60,     100, '\x83', 0x60, '\x80', 60,   0, // a quarter note
                            '\x8B', 0x20,   '\x90', 62,  100,    0x00, '\xFF', 0x2F, 0x00};
    const auto track = [](const std::string& events) {
        // The length is given since the text holds zeros. Only the lowest byte of the track size
        // is filled in, so the events must stay below 256 bytes.
        return std::string("MTrk\0\0\0", 7) + static_cast<char>(events.size()) + events;
    };
    // The last two bytes, 0x01E0, are the 480 ticks of a quarter note.
    return folder.write("song.mid", std::string("MThd\0\0\0\6\0\1\0\2\1\xE0", 14) + track(conductor) + track(notes));
}

TEST(HostSong, FollowsTheTemposOfItsFile) {
    const TestFolder folder;
    const HostSong song = HostSong::read(writeSong(folder));
    ASSERT_EQ(song.getMessages().size(), 3);
    EXPECT_DOUBLE_EQ(song.getMessages()[1].quarterNote, 1);
    EXPECT_DOUBLE_EQ(song.getMessages()[2].quarterNote, 4);
    EXPECT_DOUBLE_EQ(song.getSecondsAt(3), 1.5);
    // Three quarter notes at 120 take 1.5 seconds and the fourth at 60 takes one more, so the last
    // message stands at 2.5.
    EXPECT_DOUBLE_EQ(song.getDuration(), 2.5);
    // Goes there and back on both sides of the tempo change, right on it, and past the last
    // message, where the last tempo goes on.
    for (const double quarterNote : {0.0, 0.7, 3.0, 3.5, 9.0})
        EXPECT_NEAR(song.getQuarterNoteAt(song.getSecondsAt(quarterNote)), quarterNote, 1e-9);

    const PlugInTransport transport = song.getTransportAt(2);
    EXPECT_DOUBLE_EQ(transport.tempo, 60);
    EXPECT_EQ(transport.meterNumerator, 3);
    // At 2 seconds, 1.5 have gone to the first three quarter notes, and the remaining half second
    // at 60 adds half of one.
    EXPECT_EQ(transport.tickPosition, 3.5 * transport.ticksPerQuarterNote);
}

TEST(HostSong, LastsUntilItsLongestTrackEnds) {
    const TestFolder folder;
    std::string file = folder.read(writeSong(folder).substr(folder.path().size() + 1));
    // The zero before the last end-of-track event is its delta time. Two bytes take its place, so
    // the track's size byte has to grow by one as well.
    file.replace(file.rfind("\xFF\x2F") - 1, 1, "\x83\x60").at(file.rfind("MTrk") + 7) += 1; // a quarter note later
    const HostSong song = HostSong::read(folder.write("longer.mid", file));
    // The duration still ends with the last message at quarter note 4, while the end follows the
    // track to quarter note 5, a second later.
    EXPECT_DOUBLE_EQ(song.getDuration(), 2.5);
    EXPECT_DOUBLE_EQ(song.getEnd(), 3.5);
}

// As where two songs were joined. What stands at the start is for the synthesizer, which has nothing to reset there.
TEST(HostSong, KnowsWhereItSwitchesGeneralMidiOn) {
    const TestFolder folder;
    const std::string on("\xF0\5\x7E\x7F\x09\1\xF7", 7), other("\xF0\5\x7E\x7F\6\1\xF7", 7);
    // A quarter note is one tick here, so the three messages stand at 0, 1 and 2. The first is
    // left out for standing at the start and the second for being another message, which leaves
    // the one at 2.
    const std::string events = std::string(1, 0) + on + '\1' + other + '\1' + on + std::string("\0\xFF\x2F\0", 4);
    const HostSong song = HostSong::read(folder.write(
        "song.mid", std::string("MThd\0\0\0\6\0\0\0\1\0\1MTrk\0\0\0", 21) + static_cast<char>(events.size()) + events));
    ASSERT_EQ(song.getMessages().size(), 1);
    EXPECT_EQ(song.getMessages()[0].bytes[0], HostSong::reset);
    EXPECT_EQ(song.getMessages()[0].quarterNote, 2);
}

TEST(HostSong, TakesAsLongAsItsFilmFrames) {
    const TestFolder folder;
    std::string file = folder.read(writeSong(folder).substr(folder.path().size() + 1));
    // A negative first byte gives frames a second and the second byte gives ticks a frame: 0xE7 is
    // -25 and 0x28 is 40, so 1,000 ticks a second. The last message at tick 1,920 then stands at
    // 1.92 seconds. 0xE3, or -29, stands for 29.97.
    for (const auto& [division, ticksPerSecond] :
         {std::pair{std::string("\xE7\x28"), 25 * 40.0}, {"\xE2\x50", 30 * 80.0}, {"\xE3\x02", 29.97 * 2}}) {
        // Bytes 12 and 13 are the division, the last field of the header.
        const HostSong song = HostSong::read(folder.write("film.mid", file.replace(12, 2, division)));
        EXPECT_NEAR(song.getDuration(), 4 * 480 / ticksPerSecond, 0.001) << "whatever its tempos are";
    }
}

TEST(HostSong, HasWhatStandsBeforeADamage) {
    const TestFolder folder;
    const std::string path = writeSong(folder);
    const auto size = std::filesystem::file_size(path);
    EXPECT_FALSE(HostSong::read(path).isDamaged());
    // The file ends with a note of five bytes and an end-of-track event of four. Losing up to four
    // bytes keeps all three messages, the fifth breaks the last note, and the tenth breaks the
    // note-off before it. The numbers rise, so each round only shortens the file.
    for (const auto& [missing, messageCount] : {std::pair{1, 3}, {4, 3}, {5, 2}, {9, 2}, {10, 1}}) {
        std::filesystem::resize_file(path, size - static_cast<uintmax_t>(missing));
        const HostSong song = HostSong::read(path);
        EXPECT_TRUE(song.isDamaged());
        EXPECT_EQ(song.getMessages().size(), messageCount) << missing;
        // The tempos are in the first track, which these cuts do not reach.
        EXPECT_DOUBLE_EQ(song.getSecondsAt(4), 2.5);
    }
    // Cuts into the first track, of which 18 of 27 bytes remain, so no notes are left to play.
    std::filesystem::resize_file(path, 40);
    EXPECT_THROW(HostSong::read(path), ZKException*);
}

// Nor do others mind.
TEST(HostSong, TakesTracksThatEndByTheirLengthsAlone) {
    const std::string endOfTrack("\0\xFF\x2F\0", 4);
    const auto track = [](const std::string& events) {
        return std::string("MTrk\0\0\0", 7) + static_cast<char>(events.size()) + events;
    };
    const std::string name("\0\xFF\3\4Bass", 8), first("\0\x90\x3C\x64", 4), second("\1\x90\x3E\x64", 4);
    const auto read = [&](const std::string& end, const std::string& rest) {
        const TestFolder folder;
        return HostSong::read(folder.write("song.mid", std::string("MThd\0\0\0\6\0\1\0\2\0\1", 14) +
                                                           track(first + end) + track(name + second + end) + rest));
    };
    // In turn: tracks with no end-of-track event, tracks with bytes after it that their size
    // includes, and three stray bytes behind the last track.
    for (const auto& [end, rest] : {std::pair{std::string(), std::string()},
                                    {endOfTrack + "padding", std::string()},
                                    {std::string(), std::string("\x1A\0\0", 3)}}) {
        const HostSong song = read(end, rest);
        EXPECT_FALSE(song.isDamaged());
        ASSERT_EQ(song.getMessages().size(), 2);
        EXPECT_EQ(song.getMessages()[1].quarterNote, 1);
        EXPECT_EQ(song.getTrackName(song.getMessages()[1].track), "Bass");
    }
    // What follows the last track here is a whole note event, which counts as damage where the
    // stray bytes above do not.
    EXPECT_TRUE(read("", second).isDamaged()) << "a track may be longer than it says";
}

/// Writes its packets down, and puts a one where each message stands.
class PacketCounter final : public PlugInProcess {
public:
    explicit PacketCounter(PlugInHost* host) : _host(host) {}
    int32_t initialize() override { return 0; }
    // The type's create function makes it with new, so it deletes itself, and nothing may use it
    // afterwards.
    void destroy() override { delete this; }
    void render(const float* const*, float* const* outputs, int32_t) override {
        const PlugInTransport& transport = _host->getTransport();
        // Adds instead of setting, so the mark stays above zero when several messages share a
        // frame.
        for (int32_t index = 0; index < transport.packetCount; ++index)
            outputs[0][transport.packets[index].frameOffset] += 1;
    }
    int32_t getControlCount() override { return 0; }
    uint32_t getControlId(int32_t) override { return 0; }
    const char* getControlNames(int32_t) override { return ""; }
    bool isControlAutomatable(int32_t) override { return false; }
    double getControlValue(int32_t) override { return 0; }
    void setControlValue(int32_t, double) override {}
    void getControlText(int32_t, double, char*, int32_t) override {}
    int32_t getChunkSize(uint32_t, int32_t* size) override { return *size = 0; }
    int32_t getChunk(uint32_t, void*, int32_t) override { return 0; }
    int32_t setChunk(uint32_t, const void*, int32_t) override { return 0; }
    void idle() override {}
    void getEditorSize(int32_t*, int32_t*) override {}
    bool openEditor(uintptr_t) override { return false; }
    void closeEditor() override {}
    void redrawEditor(int32_t, int32_t, int32_t, int32_t) override {}

private:
    PlugInHost* _host;
};

/// The frames at which the plug-in gets messages.
std::vector<int32_t> findMessages(HostInstance& instance, int32_t frameCount, int32_t bufferSize) {
    const TestFolder folder;
    const HostSong song = HostSong::read(writeSong(folder));
    std::vector<float> sound(static_cast<size_t>(frameCount));
    for (int32_t frame = 0; frame < frameCount; frame += bufferSize) {
        float* const channel = &sound[static_cast<size_t>(frame)];
        // The last buffer is cut to what remains, so a buffer size of 100,000 plays everything in
        // one call.
        instance.play(song, frame, {&channel, 1}, std::min(bufferSize, frameCount - frame));
    }
    std::vector<int32_t> frames;
    for (int32_t frame = 0; frame < frameCount; ++frame)
        if (sound[static_cast<size_t>(frame)] != 0)
            frames.push_back(frame);
    return frames;
}

TEST(HostInstance, GivesEachMessageOnceWhateverTheBuffersAre) {
    const PlugInType type{.productId = plugInCode("test"),
                          .channelCount = 1,
                          .create = [](PlugInHost* host) -> PlugInProcess* { return new PacketCounter(host); }};
    for (const int32_t bufferSize : {1, 64, 500, 100000}) {
        SCOPED_TRACE(bufferSize);
        HostInstance instance(type, 1000);
        // At 1,000 frames a second, the messages at 0, 0.5 and 2.5 seconds stand at these frames.
        EXPECT_EQ(findMessages(instance, 3000, bufferSize), (std::vector<int32_t>{0, 500, 2500}));
        HostInstance cycling(type, 1000);
        cycling.setCycle(3, 5); // from 1500 to 3500, where the last note is held
        // At 3500 the song jumps back to quarter note 3 and the held note gets its release. The
        // note starts again 1,000 frames into the cycle, at 4500, and is released at the next
        // jump, at 5500.
        EXPECT_EQ(findMessages(cycling, 6000, bufferSize), (std::vector<int32_t>{0, 500, 2500, 3500, 4500, 5500}));
    }
}

} // namespace
