/*
 * Holds the AIFF reader to what it makes of files from other programs and of files built here byte
 * by byte. The built ones are strings of chunks, written to a test folder and opened again. What
 * the reader finds is mostly compared as text, samples through describeSamples and the info
 * dictionary through describe, so a change to either form changes the expectations here. A format
 * and a sound of two frames are shared by tests that vary something else. Two of the tests run
 * sox, ffmpeg and the sndfile tools, which must be installed.
 */
#include "SampleAIFF.h"
#include "SamplePrograms.h"
#include "ZKFoundation/Collections/ZKDictionary.h"

#include <gtest/gtest.h>

namespace {

// The ending follows each command, so "out" becomes "out.aiff"; `-t aifc` overrules the kind that
// sox would choose from it. `-D` keeps sox from adding dither, which would change the last bits
// and spoil an exact comparison. The rows cover both byte orders, and integers as well as floats.
TEST(ZKSoundFileAIFFReader, ReadsWhatOtherProgramsWrite) {
    expectToReadFilesOf({{"sox -D in.au -b 8 out", 8, ZKAudioInt8},
                         {"sox -D in.au -b 16 out", 16, ZKAudioInt16},
                         {"sox -D in.au -b 24 -t aifc out", 24, ZKAudioInt24},
                         {"sox -D in.au -b 32 out", 32, ZKAudioInt32},
                         {"sox -D in.au -b 32 -e float -t aifc out", 32, ZKAudioFloat32},
                         {"sndfile-convert -pcm16 in.au out", 16, ZKAudioInt16},
                         {"sndfile-convert -pcm24 in.au out", 24, ZKAudioInt24},
                         {"sndfile-convert -pcm32 in.au out", 32, ZKAudioInt32},
                         {"sndfile-convert -float32 in.au out", 32, ZKAudioFloat32},
                         {"sndfile-convert -endian=little -pcm16 in.au out", 16, ZKAudioInt16},
                         {"sndfile-convert -endian=little -pcm32 in.au out", 32, ZKAudioInt32},
                         {"ffmpeg -v error -y -i in.au -c:a pcm_s8 out", 8, ZKAudioInt8},
                         {"ffmpeg -v error -y -i in.au -c:a pcm_s16le out", 16, ZKAudioInt16},
                         {"ffmpeg -v error -y -i in.au -c:a pcm_s24be -metadata title=Odd out", 24, ZKAudioInt24},
                         {"ffmpeg -v error -y -i in.au -c:a pcm_f32be out", 32, ZKAudioFloat32}},
                        ".aiff", 11025);
}

// One channel, two frames, 16 bits. The words below are 0x4000 and 0xC000, thus 16384 / 32768 =
// 0.5 and -16384 / 32768 = -0.5.
const std::string aiffFormat = commonChunk(1, 2, 16);
const std::string aiffData = soundChunk(fromHex("40 00 C0 00"));

// An empty text means a file that opens without samples, "(none)" one that is refused. The smaller
// of the declared and the present frame count holds: 1 gives "0.5 ", while 1000 gives the two that
// are there, and the ANNO chunk behind them is not taken for sound. After an odd chunk the next
// one must be found with a pad byte and without it. Format and sound may come in either order, but
// neither may be absent.
TEST(ZKSoundFileAIFFReader, FindsTheSoundAmongOtherChunks) {
    constexpr const char* none = "(none)";
    // As a length or a frame count, the reader must go by the bytes that are there instead. As the
    // offset of the sound, it points beyond the end and leaves no samples.
    const std::string unknownLength = "\xFF\xFF\xFF\xFF";
    // The first field is an offset of 2, counted from behind the eight bytes of fields, so AA AA
    // is skipped and the sound begins at 40 00.
    const std::string shiftedData = aiffChunk("SSND", fromHex("00 00 00 02 00 00 00 00 AA AA 40 00 C0 00"));
    // The sound that was cut off declares 2008 bytes, 8 of fields and 2 for each of 1000 frames.
    // `substr(8)` takes the id and the length off the shared chunk, so that another length can
    // stand in front.
    const struct {
        const char* what;
        std::string bytes;
        std::string samples;
    } cases[] = {
        {"nothing else", aiffBytes(aiffFormat + aiffData), "0.5 -0.5 "},
        {"no sound", aiffBytes(commonChunk(1, 0, 16) + soundChunk("")), ""},
        {"the sound comes first", aiffBytes(aiffData + aiffFormat), "0.5 -0.5 "},
        {"an odd chunk with its pad byte", aiffBytes(aiffChunk("NAME", "odd") + aiffFormat + aiffData), "0.5 -0.5 "},
        {"an odd chunk without a pad byte", aiffBytes("NAME" + bigEndian(3) + "odd" + aiffFormat + aiffData),
         "0.5 -0.5 "},
        {"an empty chunk", aiffBytes(aiffChunk("NAME", "") + aiffFormat + aiffData), "0.5 -0.5 "},
        {"the sound begins later", aiffBytes(aiffFormat + shiftedData), "0.5 -0.5 "},
        {"the sound begins nowhere", aiffBytes(aiffFormat + aiffChunk("SSND", unknownLength + "1234abcd")), ""},
        {"fewer frames than there are", aiffBytes(commonChunk(1, 1, 16) + aiffData), "0.5 "},
        {"more frames than there are", aiffBytes(commonChunk(1, 1000, 16) + aiffData + aiffChunk("ANNO", "text")),
         "0.5 -0.5 "},
        {"sound that was cut off", aiffBytes(commonChunk(1, 1000, 16) + "SSND" + bigEndian(2008) + aiffData.substr(8)),
         "0.5 -0.5 "},
        {"lengths that nobody knew",
         "FORM" + unknownLength + "AIFF" + commonChunk(1, 0xFFFFFFFF, 16) + "SSND" + unknownLength + aiffData.substr(8),
         "0.5 -0.5 "},
        {"no format", aiffBytes(aiffData), none},
        {"no data", aiffBytes(aiffFormat), none},
        {"no channels", aiffBytes(commonChunk(0, 2, 16) + aiffData), none},
        {"more channels than there can be", aiffBytes(commonChunk(256, 2, 16) + aiffData), none},
        {"another width", aiffBytes(commonChunk(1, 2, 12) + aiffData), none},
        {"another kind of file", aiffBytes(aiffFormat + aiffData, "8SVX"), none},
    };
    const TestFolder folder;
    for (const auto& [what, bytes, expected] : cases)
        EXPECT_EQ(describeSamples(folder.write("file.aiff", bytes)), expected) << what;
}

// The accepted rows hold the same two values, so only the storage differs: 40 00 in "twos" and 00
// 40 in "sowt" are both 0x4000, and 3F 00 00 00 is 0.5 as a float. The coding alone does not
// settle the width, as "sowt" comes with 8, 16 and 24 bits. Coding and width must also agree:
// "fl32" with 16 bits is refused.
TEST(ZKSoundFileAIFFReader, KnowsHowSamplesAreStored) {
    const struct {
        const char* coding;
        int16_t bits;
        const char* samples;
        const char* expected;
    } cases[] = {
        {"NONE", 8, "40 C0", "0.5 -0.5 "},
        {"twos", 16, "40 00 C0 00", "0.5 -0.5 "},
        {"in24", 24, "40 00 00 C0 00 00", "0.5 -0.5 "},
        {"in32", 32, "40 00 00 00 C0 00 00 00", "0.5 -0.5 "},
        {"fl32", 32, "3F 00 00 00 BF 00 00 00", "0.5 -0.5 "},
        {"FL32", 32, "3F 00 00 00 BF 00 00 00", "0.5 -0.5 "},
        {"sowt", 8, "40 C0", "0.5 -0.5 "},
        {"sowt", 16, "00 40 00 C0", "0.5 -0.5 "},
        {"sowt", 24, "00 00 40 00 00 C0", "0.5 -0.5 "},
        {"23ni", 32, "00 00 00 40 00 00 00 C0", "0.5 -0.5 "},
        {"fl32", 16, "3F 00 00 00 BF 00 00 00", "(none)"},
        {"ulaw", 16, "40 C0", "(none)"},
    };
    const TestFolder folder;
    for (const auto& [coding, bits, samples, expected] : cases)
        EXPECT_EQ(describeSamples(folder.write(
                      "file.aifc", aiffBytes(commonChunk(1, 2, bits, coding) + soundChunk(fromHex(samples)), "AIFC"))),
                  expected)
            << coding << bits;
}

// The rates are 80-bit floats: a sign and an exponent in two bytes, then the mantissa. For 40 0E
// the exponent is 0x400E - 0x3FFF = 15, which makes AC 44 just 44100. With 40 0D it is half of
// 0xAC45, 22050.5, of which 22050 is kept. Accepted rates go from 11000 to 192000: a value just
// below 11000 is refused and not rounded up, and so is 192001. The other refused rows are 8000, a
// negative rate, about 1.3, more than a billion, and no number at all.
TEST(ZKSoundFileAIFFReader, TakesTheWholePartOfASampleRate) {
    constexpr struct {
        const char* extended;
        double sampleRate; // 0 for one that we refuse
    } cases[] = {
        {"40 0E AC 44 00 00 00 00 00 00", 44100}, {"40 10 BB 80 00 00 00 00 00 00", 192000},
        {"40 0C AB E0 00 00 00 00 00 00", 11000}, {"40 0D AC 45 00 00 00 00 00 00", 22050},
        {"40 0C AB DF FF FF FF FF FF FF", 0},     {"40 10 BB 80 40 00 00 00 00 00", 0},
        {"40 0B FA 00 00 00 00 00 00 00", 0},     {"C0 0E AC 44 00 00 00 00 00 00", 0},
        {"3F FF AC 44 00 00 00 00 00 00", 0},     {"40 1D AC 44 00 00 00 00 00 00", 0},
        {"7F FF FF FF FF FF FF FF FF FF", 0},
    };
    const TestFolder folder;
    ZKPoolScope pool;
    for (const auto& [extended, sampleRate] : cases) {
        // The empty coding is only passed to reach the argument behind it, the ten bytes of the
        // rate.
        const std::string bytes = aiffBytes(commonChunk(1, 2, 16, "", fromHex(extended)) + aiffData);
        ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder.write("file.aiff", bytes)));
        EXPECT_EQ(file ? file->getSampleRate() : 0, sampleRate) << extended;
    }
}

// When a chunk comes twice the last one counts: "two" remains of the annotations and 2 of the FVER
// chunks. An empty NAME leaves no entry. INST and basc chunks that are too short are left out, yet
// the file still opens. Ids without a meaning to the reader end up as data under privateChunks.
TEST(ZKSoundFileAIFFReader, TellsWhatStandsBesideTheSound) {
    // 88 bytes: an id of 16, five numbers of 8, and a name field of 32 that begins with its
    // length. The numbers 1 to 5 differ, so that swapped fields show. The int64_t matters, because
    // the type sets the width of what is written.
    const std::string region = "media" + std::string(11, '\0') + bigEndian(int64_t{1}) + bigEndian(int64_t{2}) +
                               bigEndian(int64_t{3}) + bigEndian(int64_t{4}) + bigEndian(int64_t{5}) + '\5' + "Verse" +
                               std::string(26, '\0');
    // The length is passed separately from the text, so that they can disagree. "odd " has length
    // 3 and a fourth byte to make it even. With length 0 the text may begin with its own length
    // byte, as in "\5count"; if no letters follow that byte, only the marker is told.
    const auto comment = [](int16_t markerID, int16_t length, const std::string& text) {
        return "time" + bigEndian(markerID) + bigEndian(length) + text;
    };
    const auto comments = [](int16_t count, const std::string& content) {
        return aiffChunk("COMT", bigEndian(count) + content);
    };
    // In the MARK chunk a name is a length byte and its letters, filled up to an even number of
    // bytes: 04 and "name" need a zero behind them, 01 and "a" do not. Marker ids are signed, so
    // FF FF is -1.
    const struct {
        std::string chunks;
        std::string expected;
    } cases[] = {
        {aiffChunk("NAME", "Rain") + aiffChunk("AUTH", "Me") + aiffChunk("(c) ", "2006") + aiffChunk("ANNO", "one") +
             aiffChunk("ANNO", "two"),
         "{chunks: {name: 'Rain', author: 'Me', copyright: '2006', annotation: 'two'}}"},
        {aiffChunk("NAME", ""), "{}"},
        {aiffChunk("MIDI", "abc"), "{chunks: {midi: <abc+0>}}"},
        {aiffChunk(".mid", "abc"), "{chunks: {midi: <abc+0>}}"},
        {aiffChunk("APPL", "Orvodata"), "{chunks: {APPL: {creator: 'Orvo', data: <data+0>}}}"},
        {aiffChunk("APPL", "Orvo"), "{chunks: {APPL: {creator: 'Orvo'}}}"},
        {aiffChunk("MARK", fromHex("00 03 00 01 00 00 00 64 04 6E 61 6D 65 00 FF FF 00 00 00 C8 01 61 "
                                   "00 03 00 00 01 2C 00 00")),
         "{chunks: {markers: [{markerID: 1, markerPosition: 100, markerName: 'name'}, {markerID: -1, markerPosition: "
         "200, markerName: 'a'}, {markerID: 3, markerPosition: 300}]}}"},
        {comments(2, comment(7, 3, "odd ") + comment(0, 4, "even")),
         "{chunks: {comments: [{markerID: 7, text: 'odd'}, {text: 'even'}]}}"},
        {comments(1, comment(0, 0, "\5count")), "{chunks: {comments: [{text: 'count'}]}}"},
        {comments(1, comment(7, 0, "\5")), "{chunks: {comments: [{markerID: 7}]}}"},
        {comments(1, comment(7, 0, "")), "{chunks: {comments: [{markerID: 7}]}}"},
        {comments(2, comment(7, 4, "text") + comment(8, 0, "")), "{}"},
        {aiffChunk("regn", bigEndian(1) + region),
         "{chunks: {regionList: {regions: [{DigiDesign umid: <media+11>, startFrame: 1, stopFrame: 2, syncFrame: 3, "
         "userTimeStamp: 4, timeStamp: 5, name: 'Verse'}]}}}"},
        {aiffChunk("INST", fromHex("3C FF 04 05 06 07 FF FE ") + std::string(12, '\0')),
         "{chunks: {ZKSoundFileInstrumentChunk: BN:60 FT:-1 RN:4/5 LV:6 HV:7 G:-2}}"},
        {aiffChunk("basc", fromHex("00 00 00 01 00 00 00 10 00 32 00 01 00 04 00 04 00 01 ") + std::string(66, '\0')),
         "{chunks: {ZKSoundFileTimeAndScaleChunk: Key:2 Gen:1 Sig:4/4 Beats:16 Loop:YES}}"},
        {aiffChunk("INST", "short") + aiffChunk("basc", "damaged") + aiffChunk("INST", ""), "{}"},
        {aiffChunk("FVER", "1") + aiffChunk("FVER", "2") + aiffChunk("more", "3"),
         "{privateChunks: {FVER: <2+0>, more: <3+0>}}"},
    };
    const TestFolder folder;
    ZKPoolScope pool;
    for (const auto& [chunks, expected] : cases) {
        // The chunks stand once before the sound and once behind it, and both must give the same
        // dictionary; the reader cannot stop at the sound.
        for (const std::string& bytes :
             {aiffBytes(aiffFormat + chunks + aiffData), aiffBytes(aiffFormat + aiffData + chunks)}) {
            ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder.write("file.aiff", bytes)));
            ASSERT_TRUE(file) << expected;
            EXPECT_EQ(describe(file->getInfoDictionary()), expected);
        }
    }
}

// The expected texts also depend on what each program passes on. From the same input, sox keeps
// one marker and the instrument, ffmpeg keeps neither, and sndfile-metadata-set, which changes a
// copy, keeps everything. A failure here can therefore come from a program that behaves
// differently, not just from the reader.
TEST(ZKSoundFileAIFFReader, ReadsWhatOtherProgramsSayBesideTheSound) {
    constexpr struct {
        const char* command;
        const char* expected;
    } cases[] = {
        {"sox -V1 in.aiff --comment Rain out.aiff",
         "{chunks: {comments: [{text: 'Rain'}], markers: [{markerID: 1, markerPosition: 100}], "
         "ZKSoundFileInstrumentChunk: BN:62 FT:0 RN:10/100 LV:1 HV:127 G:0}}"},
        {"cp in.aiff out.aiff && sndfile-metadata-set --str-title Rain --str-artist Me --str-comment odd out.aiff",
         "{chunks: {markers: [{markerID: 1, markerPosition: 100}, {markerID: 2, markerPosition: 900}], "
         "ZKSoundFileInstrumentChunk: BN:62 FT:0 RN:10/100 LV:1 HV:127 G:0, name: 'Rain', author: 'Me', annotation: "
         "'odd'}}"},
        {"ffmpeg -v error -i in.aiff -metadata title=Odd -metadata comment=even out.aiff",
         "{chunks: {name: 'Odd', annotation: 'even'}}"},
    };
    // Markers 1 and 2 at the frames 0x64 = 100 and 0x384 = 900, inside the 1000 frames that the
    // 2000 bytes of sound make.
    const std::string markers = fromHex("00 02 00 01 00 00 00 64 00 00 00 02 00 00 03 84 00 00");
    // After the notes, velocities and gain comes a loop from marker 1 to marker 2, so these ids
    // must match the ones above.
    const std::string instrument = fromHex("3E 00 0A 64 01 7F 00 00 00 01 00 01 00 02 00 00 00 00 00 00");
    for (const auto& [command, expected] : cases) {
        // A new folder for each command, so that no out.aiff is there yet; ffmpeg runs without
        // `-y` here and would not simply overwrite it.
        const TestFolder folder;
        ZKPoolScope pool;
        folder.write("in.aiff", aiffBytes(commonChunk(1, 1000, 16) + aiffChunk("MARK", markers) +
                                          aiffChunk("INST", instrument) + soundChunk(std::string(2000, '\1'))));
        runProgram("cd " + folder.path() + " && " + command);
        ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "out.aiff"));
        ASSERT_TRUE(file) << command;
        EXPECT_EQ(describe(file->getInfoDictionary()), expected);
    }
}

// Here a damaged chunk makes the reader refuse the whole file, although format and sound are
// intact. The chunks promise more than they hold: a creator of two letters instead of four, two
// markers where one follows, a name of 9 letters with 3 present, a comment text or a comment count
// of FF FF, and one region with no bytes.
TEST(ZKSoundFileAIFFReader, RefusesChunksThatDoNotHoldWhatTheySay) {
    const TestFolder folder;
    for (const std::string& chunk :
         {aiffChunk("APPL", "Or"), aiffChunk("MARK", fromHex("00 02 00 01 00 00 00 64 00 00")),
          aiffChunk("MARK", fromHex("00 01 00 01 00 00 00 64 09 61 62 63")),
          aiffChunk("COMT", fromHex("00 01 00 00 00 00 00 00 FF FF 61 62")),
          aiffChunk("COMT", fromHex("FF FF 00 00 00 00 00 00 00 02 61 62")), aiffChunk("regn", bigEndian(1))})
        EXPECT_EQ(describeSamples(folder.write("file.aiff", aiffBytes(aiffFormat + chunk + aiffData))), "(none)")
            << chunk;
}

} // namespace
