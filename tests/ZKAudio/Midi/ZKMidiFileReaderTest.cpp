/*
 * Reads MIDI files, most of them written out here in hexadecimal, and compares what the reader
 * tells its delegate. Listener turns each call into a line of text, with the track and the time in
 * ticks before the event. read() connects the two and adds "damaged" when the reader throws, so a
 * test sees both what was told and that the reading stopped there. One test compares the text with
 * that of the program midicsv for real files.
 */
#include "ZKAudio/Midi/ZKMidiFileReader.h"

#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SoundFiles/SampleSounds.h"

#include <bit>
#include <cstring>
#include <filesystem>
#include <gtest/gtest.h>
#include <sstream>

namespace {

// Writes down what a file holds, a line an event, in the form of the program "midicsv".
class Listener : public ZKMidiFileReaderDelegate {
public:
    std::string getText() const { return _text.str(); }

    void header(ZKMidiFileReader* reader, uint16_t format, uint16_t trackCount, uint16_t division) override {
        // The reader has to know the division before it tells of the header.
        EXPECT_EQ(reader->getDivision(), division);
        _text << "0, 0";
        add("Header", format, trackCount, division);
    }
    void midiMessage(ZKMidiFileReader* reader, uint8_t status, uint8_t data1, uint8_t data2) override {
        static const char* const names[] = {"Note_off_c", "Note_on_c", "Poly_aftertouch_c",
                                            "Control_c",  "Program_c", "Channel_aftertouch_c"};
        addPlace(reader);
        const int channel = status & 0x0F;
        switch (status & 0xF0) {
        case 0xC0:
        // These two kinds have one data byte, so the second is not written. The names start with
        // status 0x8, hence the - 8: 0xC5 gives index 4, "Program_c".
        case 0xD0: return add(names[(status >> 4) - 8], channel, data1);
        case 0xE0: return add("Pitch_bend_c", channel, data2 << 7 | data1);
        // System messages have no channel; the whole status is written, 242 for F2.
        case 0xF0: return add("System", status, data1, data2);
        default: return add(names[(status >> 4) - 8], channel, data1, data2);
        }
    }
    void sequenceNumber(ZKMidiFileReader* reader, uint16_t number) override {
        addPlace(reader);
        add("Sequence_number", number);
    }
    void timeSignature(ZKMidiFileReader* reader, uint8_t numerator, uint8_t denominator, uint8_t clocksPerClick,
                       uint8_t thirtySecondsPerQuarter) override {
        addPlace(reader);
        // The reader hands over the denominator itself, the text wants its power of two: 8 becomes
        // 3. A power of 9 does not fit the byte and arrives as 0, for which countr_zero() gives 8.
        add("Time_signature", numerator, std::countr_zero(denominator), clocksPerClick, thirtySecondsPerQuarter);
    }
    void keySignature(ZKMidiFileReader* reader, uint8_t sharpsOrFlats, uint8_t minor) override {
        addPlace(reader);
        // The byte is signed: FF is -1, one flat.
        add("Key_signature", static_cast<int8_t>(sharpsOrFlats), minor ? "\"minor\"" : "\"major\"");
    }
    void smpteOffset(ZKMidiFileReader* reader, uint8_t hours, uint8_t minutes, uint8_t seconds, uint8_t frames,
                     uint8_t subframes) override {
        addPlace(reader);
        add("SMPTE_offset", hours, minutes, seconds, frames, subframes);
    }
    void endOfTrack(ZKMidiFileReader* reader) override {
        addPlace(reader);
        add("End_track");
    }
    void tempo(ZKMidiFileReader* reader, uint32_t microsecondsPerQuarter) override {
        addPlace(reader);
        add("Tempo", microsecondsPerQuarter);
    }
    void text(ZKMidiFileReader* reader, uint8_t type, int32_t length, const char* text) override {
        static const char* const names[] = {"Text_t",  "Copyright_t", "Title_t",    "Instrument_name_t",
                                            "Lyric_t", "Marker_t",    "Cue_point_t"};
        // The text is followed by a zero that its length does not count.
        EXPECT_EQ(text[length], 0);
        addPlace(reader);
        add(type <= std::size(names) ? names[type - 1] : "Unknown_text", quote({text, static_cast<size_t>(length)}));
    }
    void metaEvent(ZKMidiFileReader* reader, uint8_t type, int32_t length, const uint8_t* bytes) override {
        addPlace(reader);
        switch (type) {
        case 0x21: return add("MIDI_port", bytes[0]);
        case 0x7F: _text << ", Sequencer_specific"; break;
        default: _text << ", Unknown_meta_event, " << int{type};
        }
        addBytes(length, bytes);
    }
    void systemExclusive(ZKMidiFileReader* reader, int32_t length, const uint8_t* bytes) override {
        addPlace(reader);
        _text << ", System_exclusive";
        addBytes(length, bytes);
    }

private:
    // The reader counts tracks from 0, the text from 1.
    void addPlace(ZKMidiFileReader* reader) { _text << reader->getCurrentTrack() + 1 << ", " << reader->getTicks(); }
    template <class... Values>
    void add(const char* name, const Values&... values) {
        // The plus turns a uint8_t into an int, which is written as a number and not as a
        // character.
        _text << ", " << name;
        ((_text << ", " << +values), ...);
        _text << '\n';
    }
    // Taken before the template for a std::string, which has no unary plus.
    void add(const char* name, const std::string& quotedText) { _text << ", " << name << ", " << quotedText << '\n'; }
    void addBytes(int32_t length, const uint8_t* bytes) {
        _text << ", " << length;
        for (int32_t i = 0; i < length; ++i)
            _text << ", " << int{bytes[i]};
        _text << '\n';
    }
    static std::string quote(const std::string& text) {
        std::ostringstream quoted;
        quoted << std::oct << '"';
        for (char character : text) {
            // Control characters become a backslash and three octal digits: a line feed, 10, is
            // written as \012. Where char is signed, bytes from 0x80 on are negative and pass
            // through as they are.
            if (character >= 0 && character < ' ')
                quoted << '\\' << (character < 8 ? "00" : "0") << int{character};
            else
                quoted << (character == '"' ? "\"\"" : std::string(1, character));
        }
        quoted << '"';
        return quoted.str();
    }

    std::ostringstream _text;
};

// What the file holds; then "damaged" where it cannot be read on.
std::string read(ZKData* data) {
    Listener listener;
    const ZKRef<ZKMidiFileReader> reader = ZKNew<ZKMidiFileReader>();
    reader->setData(data, &listener);
    try {
        reader->read();
        return listener.getText();
    } catch (ZKException* exception) {
        EXPECT_TRUE(exception->hasName("ZKMidiFileReaderException"));
        // The listener lives outside the try block, so the lines written before the exception are
        // kept.
        return listener.getText() + "damaged";
    }
}

// One track of format 0 with 96 ticks to a quarter. The track gives its length as 0 although
// events follow, so the tests that use it also show that the reader goes on to the end-of-track
// event.
const std::string oneTrack = "4D 54 68 64 00 00 00 06 00 00 00 01 00 60 4D 54 72 6B 00 00 00 00 ";
const std::string oneTrackHeader = "0, 0, Header, 0, 1, 96\n";
const std::string endOfTrack = " 00 FF 2F 00";

TEST(ZKMidiFileReader, TellsOfEveryEvent) {
    struct Case {
        std::string bytes, text;
    };
    // Times are steps from the event before, 7 bits a byte: 81 00 is 128, and 83 FF 7F is 65535,
    // which leads to 65663. An event without a status takes the last one, also after a time of
    // several bytes.
    for (const Case& each : std::vector<Case>{
             {"00 90 3C 64 60 3C 00", "1, 0, Note_on_c, 0, 60, 100\n1, 96, Note_on_c, 0, 60, 0\n1, 96, End_track\n"},
             {"81 00 C5 07 83 FF 7F 08", "1, 128, Program_c, 5, 7\n1, 65663, Program_c, 5, 8\n1, 65663, End_track\n"},
             {"00 F2 01 02 00 F3 05 00 F8",
              "1, 0, System, 242, 1, 2\n1, 0, System, 243, 5, 0\n1, 0, System, 248, 0, 0\n1, 0, End_track\n"},
             {"00 FF 51 03 07 A1 20", "1, 0, Tempo, 500000\n1, 0, End_track\n"},
             {"00 FF 58 04 06 03 18 08", "1, 0, Time_signature, 6, 3, 24, 8\n1, 0, End_track\n"},
             {"00 FF 58 04 06 09 18 08", "1, 0, Time_signature, 6, 8, 24, 8\n1, 0, End_track\n"}, // no denominator
             {"00 FF 59 02 FF 01", "1, 0, Key_signature, -1, \"minor\"\n1, 0, End_track\n"},
             {"00 FF 54 05 01 02 03 04 05", "1, 0, SMPTE_offset, 1, 2, 3, 4, 5\n1, 0, End_track\n"},
             {"00 FF 00 02 01 02 00 FF 00 00",
              "1, 0, Sequence_number, 258\n1, 0, Sequence_number, 0\n1, 0, End_track\n"},
             {"00 FF 01 02 41 42 00 FF 09 00", "1, 0, Text_t, \"AB\"\n1, 0, Unknown_text, \"\"\n1, 0, End_track\n"},
             {"00 FF 0A 02 41 42", "1, 0, Unknown_meta_event, 10, 2, 65, 66\n1, 0, End_track\n"},
             // The second message has no status of its own.
             {"00 F0 02 01 F7 00 02 01 F7",
              "1, 0, System_exclusive, 2, 1, 247\n1, 0, System_exclusive, 3, 240, 1, 247\n1, 0, End_track\n"},
         }) {
        ZKPoolScope pool;
        EXPECT_EQ(read(dataOf(fromHex(oneTrack + each.bytes + endOfTrack))), oneTrackHeader + each.text);
    }
}

TEST(ZKMidiFileReader, FollowsTheTracks) {
    const std::string track = "4D 54 72 6B 00 00 00 07 05 90 3C 64 00 FF 2F 00 ";
    ZKPoolScope pool;
    // A longer header than we know.
    EXPECT_EQ(read(dataOf(fromHex("4D 54 68 64 00 00 00 08 00 01 00 02 E7 28 01 02 " + track + track))),
              "0, 0, Header, 1, 2, 59176\n1, 5, Note_on_c, 0, 60, 100\n1, 5, End_track\n"
              "2, 5, Note_on_c, 0, 60, 100\n2, 5, End_track\n");
    EXPECT_EQ(read(dataOf(fromHex("4D 54 68 64 00 00 00 06 00 00 00 00 00 60"))), "0, 0, Header, 0, 0, 96\n");
    // Something else after a track.
    EXPECT_EQ(read(dataOf(fromHex("4D 54 68 64 00 00 00 06 00 01 00 02 00 60 " + track + "00 " + track))),
              "0, 0, Header, 1, 2, 96\n1, 5, Note_on_c, 0, 60, 100\n1, 5, End_track\ndamaged");
}

TEST(ZKMidiFileReader, RefusesWhatIsNoEvent) {
    // Each case ends the reading before anything but the header has been told. The last two
    // numbers are refused for their five bytes, however small their value.
    for (const char* bytes : {
             "00 3C 64",                // no status
             "00 F4", "00 F7 01 00",    // a status without a meaning
             "00 FF 51 02 07 A1",       // a wrong length
             "00 FF 00 01 07",          //
             "00 FF 01 7F 41",          // a length beyond the end of the file
             "00 F0 8F FF FF 7F",       //
             "00 FF 2F 05",             //
             "00 FF 7F 80 80 80 80 00", // a number of more than four bytes
             "81 80 80 80 00 90 3C 64", //
         }) {
        ZKPoolScope pool;
        EXPECT_EQ(read(dataOf(fromHex(oneTrack + bytes + endOfTrack))), oneTrackHeader + "damaged") << bytes;
    }
}

TEST(ZKMidiFileReader, RefusesOtherFiles) {
    // Nothing at all, half a mark, another mark, a header too short for its three numbers, and two
    // headers longer than the file.
    for (const char* bytes :
         {"", "4D 54", "52 49 46 46", "4D 54 68 64 00 00 00 05 00 00 00 00 00",
          "4D 54 68 64 00 00 00 07 00 00 00 00 00 60", "4D 54 68 64 FF FF FF FF 00 00 00 00 00 60"}) {
        ZKPoolScope pool;
        EXPECT_TRUE(read(dataOf(fromHex(bytes))).ends_with("damaged")) << bytes;
    }
    ZKPoolScope pool;
    EXPECT_EQ(read(nullptr), "damaged");
}

TEST(ZKMidiFileReader, TellsWhatStandsBeforeACut) {
    const std::string whole = fromHex(oneTrack + "00 90 3C 64 00 F0 03 01 02 F7 00 FF 01 02 41 42" + endOfTrack);
    ZKPoolScope pool;
    const std::string text = read(dataOf(whole));
    // Cuts the file at every place, inside the header, a time, a message or a text. The full
    // length is left out, since the whole file is not damaged.
    for (size_t length = 0; length < whole.size(); ++length) {
        const std::string start = read(dataOf(whole.substr(0, length)));
        ASSERT_TRUE(start.ends_with("damaged"));
        // Without the closing word, what was told has to be the beginning of the whole text, so no
        // event is told by half.
        EXPECT_TRUE(text.starts_with(start.substr(0, start.size() - strlen("damaged"))));
    }
}

TEST(ZKMidiFileReader, ReadsTheMusicOfOthersAsOthersDo) {
    const TestFolder folder;
    int32_t fileCount = 0;
    for (const auto& entry : std::filesystem::directory_iterator("/usr/share/games/openttd/baseset/openmsx")) {
        if (entry.path().extension() != ".mid")
            continue;
        ZKPoolScope pool;
        // The lines for the start of a track and the end of the file are taken out, since Listener
        // writes none for them. The option -a keeps grep from treating texts with unusual bytes as
        // binary.
        runProgram("midicsv " + entry.path().string() + " | grep -av 'Start_track\\|End_of_file' > " +
                   folder / "text.csv");
        EXPECT_EQ(read(ZKData::createWithContentsOfFile(pathOf(entry.path()))), folder.read("text.csv"));
        ++fileCount;
    }
    // Keeps the test from passing when the folder holds few files or none.
    EXPECT_GT(fileCount, 20);
}

TEST(ZKMidiFileReader, OwnsTheTypeOfMidiFiles) {
    ZKPoolScope pool;
    ZKMidiFileReader::registerFileType();
    // The extension has to lead to the very object that getFileType() returns, not to an equal
    // one.
    EXPECT_EQ(ZKFileType::getFileTypeForExtension("mid"_zk), ZKMidiFileReader::getFileType());
    EXPECT_EQ(textOf(ZKMidiFileReader::getFileType()->getDescription()), "MIDI File Format");
}

} // namespace
