/*
 * Checks how the messages of a song are divided into parts, and how a channel's controllers become
 * gains and pitch. The tests write songs as MIDI bytes, let SongPart::findAll divide them and
 * compare the notes that come out, with their times in seconds. makeSong lets the time of a
 * message be read as a second, and describeParts turns parts into short texts that a table can
 * hold. One test reads its song from a file instead, since it needs tracks with names. The last
 * test asks ChannelMix for moments that lie between the messages.
 */
#include "tools/Play/SongPart.h"

#include "tests/Platform/TestFolder.h"
#include "tools/Play/ChannelMix.h"

#include <gmock/gmock.h>

#include <cmath>

using namespace testing;

namespace {

/// At 60 quarter notes a minute, so that they are seconds.
HostSong makeSong(const std::vector<HostSong::Message>& messages) {
    std::vector<HostSong::Message> halved = messages;
    // At 120 quarter notes a minute each lasts half a second, so a message meant for second 3 has
    // to stand at quarter note 6.
    for (HostSong::Message& message : halved)
        message.quarterNote *= 2; // a song without a tempo plays 120
    return HostSong().withMessages(halved);
}

/// As in "0 48: 60 1-2, 62 2-3": channel, instrument, keys, and from when to when they are heard.
std::vector<std::string> describeParts(const HostSong& song) {
    std::vector<std::string> parts;
    for (const SongPart& part : SongPart::findAll(song)) {
        std::string text = std::to_string(part.sound.channel) + " " + std::to_string(part.sound.instrument);
        for (const SongNote& note : part.notes) {
            char notes[64];
            // The first note is told by its address and gets the colon, later ones a comma. %g
            // drops trailing zeros and rounds to six digits, so 2.0 reads "2" and 2.8 stays "2.8";
            // the expected texts depend on it.
            std::snprintf(notes, sizeof notes, "%s %d %g-%g", &note == part.notes.data() ? ":" : ",", note.key,
                          note.start, note.end);
            text += notes;
        }
        parts.push_back(text);
    }
    return parts;
}

TEST(SongPart, HearsNotesAsASynthesizerDoes) {
    // The bytes are those of MIDI: 0x90 strikes a key, 0x80 or a strike with velocity 0 lets it
    // go, 0xC0 chooses an instrument and 0xB0 sets a controller. The low four bits are the
    // channel, where 9 has the drums. Controller 64 is the pedal, which is down from 64 upward, so
    // that 63 releases it.
    const struct {
        const char* what;
        // Drums don't heed the release of their key: 46 is let go at 1.5 but sounds until 42 is
        // struck at 2. Drum 49 rings for six seconds, from 1 to 7, although the last message comes
        // at 4.
        std::vector<HostSong::Message> messages;
        // Parts are expected by channel, then instrument, then start. Notes share a part if the
        // gap between them leaves time to fade: 62 follows 0.5 seconds after the end of 60 and
        // joins it, but 64 comes 0.1 seconds after 62 and needs another part. Drum notes may
        // overlap within one part.
        std::vector<std::string> parts;
    } cases[] = {
        {"Each instrument of a channel has a part.",
         {{0, {0xC0, 5}},
          {1, {0x90, 60, 99}},
          {2, {0xC0, 48}},
          {3, {0x90, 60, 0}},
          {4, {0x90, 62, 9}},
          {5, {0x80, 62}}},
         {"0 5: 60 1-3", "0 48: 62 4-5"}},
        {"A pedal holds notes until it is released.",
         {{1, {0x90, 60, 99}},
          {2, {0xB0, 64, 64}},
          {3, {0x80, 60}},
          {4, {0x90, 64, 99}},
          {5, {0xB0, 64, 63}},
          {6, {0x80, 64}}},
         {"0 0: 60 1-5", "0 0: 64 4-6"}},
        {"A pedal holds notes also when all keys are let go.",
         {{1, {0xB0, 64, 127}}, {1, {0x90, 60, 99}}, {2, {0xB0, 123}}, {3, {0xB0, 64, 0}}, {4, {0xB1, 7, 100}}},
         {"0 0: 60 1-3"}},
        {"A key that is struck again ends its first note.",
         {{1, {0xB0, 64, 127}}, {1, {0x90, 60, 99}}, {2, {0x80, 60}}, {3, {0x90, 60, 99}}, {4, {0xB0, 123}}},
         {"0 0: 60 1-3", "0 0: 60 3-4"}},
        {"A pedal holds the loudest note of a key that is struck again softly.",
         {{1, {0xB0, 64, 127}},
          {1, {0x90, 60, 110}},
          {2, {0x80, 60}},
          {2, {0x90, 60, 70}},
          {3, {0x90, 60, 45}},
          {4, {0x90, 62, 9}},
          {5, {0xB0, 64, 0}},
          {6, {0x80, 60}},
          {6, {0x80, 62}}},
         {"0 0: 60 1-5", "0 0: 60 2-3, 62 4-6", "0 0: 60 3-6"}},
        {"What nobody ends lasts as long as the song.", {{1, {0x90, 60, 99}}, {4, {0xB1, 7, 100}}}, {"0 0: 60 1-4"}},
        {"Notes that fade apart share a part.",
         {{1, {0x90, 60, 99}},
          {2, {0x80, 60}},
          {2.5, {0x90, 62, 99}},
          {3, {0x80, 62}},
          {3.1, {0x90, 64, 99}},
          {4, {0x80, 64}}},
         {"0 0: 60 1-2, 62 2.5-3", "0 0: 64 3.1-4"}},
        {"Drums ring on, but a hi-hat closes.",
         {{1, {0x99, 46, 99}},
          {1, {0x99, 49, 99}},
          {1.5, {0x89, 46}},
          {2, {0x99, 42, 99}},
          {3, {0x99, 42, 99}},
          {4, {0xB9, 123}}},
         {"9 0: 46 1-2, 49 1-7, 42 2-3, 42 3-9"}},
        {"Tracks that double each other strike a key once.",
         {{1, {0x99, 36, 64}}, {1, {0x99, 36, 99}}, {2, {0x90, 60, 99}}, {2, {0x90, 60, 99}}, {3, {0x80, 60}}},
         {"0 0: 60 2-3", "9 0: 36 1-7"}},
        {"A channel may be tuned an octave down, but not its drums.",
         {{0, {0xB0, 101, 0}},
          {0, {0xB0, 100, 2}},
          {0, {0xB0, 6, 52}},
          {0, {0xB9, 101, 0}},
          {0, {0xB9, 100, 2}},
          {0, {0xB9, 6, 52}},
          {1, {0x90, 60, 99}},
          {1, {0x99, 42, 99}},
          {2, {0x80, 60}}},
         {"0 0: 48 1-2", "9 0: 42 1-7"}},
        {"A reset ends all notes, and begins anew with the first instrument.",
         {{0, {0xC0, 5}},
          {0, {0xB0, 64, 127}},
          {1, {0x90, 60, 99}},
          {2, {0x80, 60}},
          {2, {0x99, 49, 99}},
          {3, {HostSong::reset}},
          {4, {0x90, 62, 99}},
          {5, {0x80, 62}}},
         {"0 0: 62 4-5", "0 5: 60 1-2.8", "9 0: 49 2-3"}},
        {"All sound off is for drums, too.", {{1, {0x99, 49, 99}}, {2, {0xB9, 120}}}, {"9 0: 49 1-2"}},
    };
    for (const auto& [what, messages, parts] : cases)
        EXPECT_EQ(describeParts(makeSong(messages)), parts) << what;
}

// As programs write them that put all tracks on the first channel.
TEST(SongPart, HoldsThePhrasesOfAChannelApart) {
    // Gives a track chunk that begins with its name. Only the last byte of the chunk's length is
    // filled in, so the content must stay below 256 bytes, and the name below 128, where its
    // length would need a second byte.
    const auto track = [](const std::string& phrase, const std::string& events) {
        const std::string name = "Phrase: " + phrase;
        // The length is given because the text starts with a zero, at which a plain literal would
        // end.
        const std::string content = std::string("\0\xFF\x03", 3) + static_cast<char>(name.size()) + name + events;
        return std::string("MTrk\0\0\0", 7) + static_cast<char>(content.size()) + content;
    };
    // The key is '<', which is 60, and the velocity 'd', which is 100. With one tick to a quarter
    // note, as the header below says, the key is let go after 4 ticks, at 2 seconds.
    const std::string held("\0\x90<d\x04\x80<\0\0\xFF\x2F\0", 12); // for 4 quarter notes
    // The same key on the same channel, from tick 2 to tick 3, which is from 1 to 1.5 seconds. It
    // falls into the middle of the held note, so if the tracks were mixed, this strike would cut
    // the other note short.
    const std::string later("\x02\x90<d\x01\x80<\0\0\xFF\x2F\0", 12);
    const TestFolder folder;
    const HostSong song = HostSong::read(folder.write("song.mid", std::string("MThd\0\0\0\6\0\1\0\2\0\1", 14) +
                                                                      track("Bass", held) + track("Fl\xF6te", later)));
    const std::vector<SongPart> parts = SongPart::findAll(song);
    // An assertion that ends the test, because the lines below would otherwise reach behind the
    // last part.
    ASSERT_EQ(parts.size(), 2);
    EXPECT_EQ(parts[0].notes[0].end, 2);
    EXPECT_EQ(parts[1].notes[0].end, 1.5);
    EXPECT_EQ(parts[1].sound.phrase, "Flöte") << "in the code page of western systems";
}

TEST(SongPart, FadesAfterEachNote) {
    const HostSong song =
        makeSong({{1, {0x90, 60, 64}}, {2, {0x80, 60}}, {3, {0x90, 62, 127}}, {4, {0x80, 62}}, {4, {0x99, 38, 1}}});
    const std::vector<SongPart> parts = SongPart::findAll(song);
    ASSERT_EQ(parts.size(), 2);
    // The first note ends at 2 and fades within 0.2 seconds: half is left at 2.1 and nothing at
    // 2.21. At 2.9, before the next note starts at 3, the level has to be full again, or its
    // attack would be lost.
    for (const auto& [seconds, level] :
         {std::pair{0.5, 1.0}, {1.5, 1.0}, {2.1, 0.5}, {2.21, 0.0}, {2.9, 1.0}, {3.5, 1.0}})
        EXPECT_NEAR(parts[0].getLevel(seconds), level, 0.001) << seconds;
    std::vector<std::pair<double, int32_t>> messages;
    const HostSong played = parts[0].makeSong(song);
    // Halving quarter notes gives seconds again, rounded to hundredths. Whatever doesn't strike a
    // key on the first channel counts as 0.
    for (const HostSong::Message& message : played.getMessages())
        messages.emplace_back(std::round(message.quarterNote * 50) / 100,
                              message.bytes[0] == 0x90 ? message.bytes[2] : 0);
    // Velocity 64 becomes 127 * (64 / 127)², which is about 32, while 127 stays. The keys are let
    // go only after the fade, at 2.2 instead of 2.
    EXPECT_THAT(messages, ElementsAre(Pair(1, 32), Pair(2.2, 0), Pair(3, 127), Pair(4.2, 0)))
        << "half the velocity is a quarter of the loudness";
    EXPECT_EQ(parts[1].notes[0].velocity, 1);
}

TEST(SongPart, HasNoMoreInstancesThanAMachineBears) {
    std::vector<HostSong::Message> messages;
    // No key is let go, so without a limit all 100 notes would sound together and need 100 parts.
    for (uint8_t key = 0; key < 100; ++key)
        messages.push_back({key / 100.0, {0x90, key, 99}});
    const std::vector<SongPart> parts = SongPart::findAll(makeSong(messages));
    EXPECT_EQ(parts.size(), 40);
    // Notes of one part must not overlap, even where they were cut short to keep within the limit.
    for (const SongPart& part : parts)
        for (size_t index = 1; index < part.notes.size(); ++index)
            EXPECT_LE(part.notes[index - 1].end, part.notes[index].start);

    messages.clear();
    // Twice as many keys as there may be parts, all at once. Those that find a place must sound to
    // the end instead of being cut at their very start by the others.
    for (uint8_t key = 0; key < 80; ++key)
        messages.push_back({0, {0x90, key, 99}});
    messages.push_back({4, {0xB0, 123}});
    for (const SongPart& part : SongPart::findAll(makeSong(messages)))
        EXPECT_EQ(part.notes[0].end, 4) << "one of a chord, which is all that it plays";

    messages = {{0, {0xB0, 64, 127}}};
    // With a new key each half second, 40 parts are taken after 20 seconds. Key 40 then ends key
    // 0, which began at 0, key 41 ends key 1, which began at 0.5, and so on.
    for (uint8_t key = 0; key < 80; ++key)
        messages.push_back({key / 2.0, {0x90, key, 99}});
    messages.push_back({40, {0xB0, 64, 0}});
    for (const SongPart& part : SongPart::findAll(makeSong(messages)))
        EXPECT_EQ(part.notes[0].end, part.notes[0].start + 20) << "the oldest makes room, not the newest";

    messages.clear();
    // With 40 parts for each of the 40 instruments there would be 1600, so a second limit must
    // hold for the whole song.
    for (uint8_t instrument = 0; instrument < 40; ++instrument) {
        messages.push_back({instrument * 1.0, {0xC0, instrument}});
        for (uint8_t key = 0; key < 80; ++key)
            messages.push_back({instrument * 1.0, {0x90, key, 99}});
    }
    EXPECT_EQ(SongPart::findAll(makeSong(messages)).size(), 480) << "of all instruments together";
}

TEST(SongPart, HoldsABassUnderChordsThatFadeAway) {
    std::vector<HostSong::Message> messages;
    for (uint8_t instrument = 1; instrument < 20; ++instrument) { // so that each has few parts
        messages.push_back({0, {0xC1, instrument}});
        messages.push_back({0, {0x91, 60, 50}});
    }
    messages.push_back({1, {0xB0, 64, 127}});
    messages.push_back({1, {0x90, 36, 110}});
    double time = 1;
    // The same four keys are struck again and again under the pedal, each time more softly. The
    // bass is older than all of them, so a rule that looked at age alone would give it up first.
    for (const uint8_t velocity : {110, 88, 70, 56}) {
        for (const uint8_t key : {60, 64, 67, 72})
            messages.push_back({time, {0x90, key, velocity}});
        time += 1;
    }
    messages.push_back({8, {0xB0, 123}});
    messages.push_back({8, {0xB0, 64, 0}});
    // Collected from all parts, so that the test also fails if the bass is missing or divided into
    // several notes.
    std::vector<double> ends;
    for (const SongPart& part : SongPart::findAll(makeSong(messages)))
        for (const SongNote& note : part.notes)
            if (note.key == 36)
                ends.push_back(note.end);
    EXPECT_THAT(ends, ElementsAre(8));
}

TEST(ChannelMix, FollowsTheControllersOfItsChannel) {
    // Pan, expression and pitch bend change one after the other, so that each moment below shows
    // the effect of one step. The volume of the second channel must have no effect.
    const ChannelMix mix(makeSong({{1, {0xB0, 7, 50}},
                                   {1, {0xB1, 7, 0}},
                                   {2, {0xB0, 10, 0}},
                                   {3, {0xB0, 11, 0}},
                                   {4, {0xB0, 121, 0}},
                                   {5, {0xE0, 0, 0x60}},
                                   {6, {0xB0, 101, 0}},
                                   {6, {0xB0, 100, 0}},
                                   {6, {0xB0, 6, 12}},
                                   {7, {0xB0, 99, 0}}, // another parameter, which only its maker knows
                                   {7, {0xB0, 98, 0}},
                                   {7, {0xB0, 6, 64}},
                                   {8, {0xB0, 101, 0}},
                                   {8, {0xB0, 100, 1}}, // fine tuning
                                   {8, {0xB0, 6, 32}},
                                   {8, {0xB0, 38, 64}},
                                   {9, {HostSong::reset}}}),
                         0);
    // Volume 50 gives (50 / 100)², or 0.25, since the initial 100 counts as 1. Controller 121 at 4
    // brings back the expression but leaves volume and pan. The bend 0x60 is half of the way up:
    // one of the initial two semitones, 1 / 12 octave, and half an octave once the range is 12
    // semitones. Fine tuning by 32 and 64 takes away 0.5 - 1 / 128 semitones.
    const struct {
        double seconds, left, right, octaves;
    } cases[] = {{0, 1, 1, 0},        {1.5, 0.25, 0.25, 0}, {2.5, 0.25, 0, 0},
                 {3.5, 0, 0, 0},      {4.5, 0.25, 0, 0},    {5.5, 0.25, 0, 1 / 12.0},
                 {6.5, 0.25, 0, 0.5}, {7.5, 0.25, 0, 0.5},  {8.5, 0.25, 0, 0.5 - (0.5 - 1 / 128.0) / 12},
                 {9.5, 1, 1, 0}};
    for (const auto& [seconds, left, right, octaves] : cases) {
        // Names the moment when one of the checks below fails.
        SCOPED_TRACE(seconds);
        const ChannelMix::Moment& moment = mix.getMoment(seconds);
        EXPECT_NEAR(moment.gains.left, left, 1e-6);
        EXPECT_NEAR(moment.gains.right, right, 1e-6);
        EXPECT_NEAR(moment.octaves, octaves, 1e-6);
    }
}

} // namespace
