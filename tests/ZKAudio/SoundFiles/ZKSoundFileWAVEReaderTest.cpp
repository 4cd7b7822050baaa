/*
 * Compares what the WAVE reader gives with what sox, ffmpeg and libsndfile make of the same sound,
 * and then with texts written by hand. The first tests run those programs, which must be
 * installed, and compare integers exactly. The later ones build files in memory from small chunks,
 * mostly around the shared format and data, so that each case differs in one respect. Samples and
 * dictionaries are turned into text there, which lets a whole result be checked in one comparison.
 */
#include "SamplePrograms.h"
#include "SampleSounds.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKLog.h"

#include <cmath>
#include <gtest/gtest.h>

namespace {

// Puts the paths in place of the first %1 and the first %2. Both marks must be in the command,
// since replace throws when find comes back with npos. The input goes in first, so its path must
// not contain %2 itself.
std::string fill(std::string command, const std::string& input, const std::string& output) {
    command.replace(command.find("%1"), 2, input);
    command.replace(command.find("%2"), 2, output);
    return command;
}

TEST(ZKSoundFileWAVEReader, ReadsWhatOtherProgramsWrite) {
    // With -D sox adds no dither. Dither is noise in the lowest bits, and the samples would no
    // longer match exactly.
    expectToReadFilesOf({{"sox -D in.au -b 8 -t wavpcm out", 8, ZKAudioInt8},
                         {"sox -D in.au -b 16 -t wavpcm out", 16, ZKAudioInt16},
                         {"sox -D in.au -b 24 -t wavpcm out", 24, ZKAudioInt24},
                         {"sox -D in.au -b 32 -t wavpcm out", 32, ZKAudioInt32},
                         {"sndfile-convert -pcmu8 in.au out", 8, ZKAudioInt8},
                         {"sndfile-convert -pcm16 in.au out", 16, ZKAudioInt16},
                         {"sndfile-convert -pcm24 in.au out", 24, ZKAudioInt24},
                         {"sndfile-convert -pcm32 in.au out", 32, ZKAudioInt32},
                         {"sndfile-convert -float32 in.au out", 32, ZKAudioFloat32}},
                        ".wav", 8000);
}

TEST(ZKSoundFileWAVEReader, ReadsRealRecordings) {
    const TestFolder folder;
    for (const std::string name : {"bd_boom", "bass_woodsy_c", "tabla_ke1"}) {
        const std::string recording = "/usr/share/sonic-pi/samples/" + name + ".flac";
        // The title makes ffmpeg write a text chunk as well, so the reader has to get past more
        // than the format and the sound.
        runProgram(
            fill("ffmpeg -v error -y -i %1 -c:a pcm_s16le -metadata title=Odd %2", recording, folder / "file.wav"));
        // The expected samples come from the same recording by another way, through sox and 32-bit
        // integers, and are then taken at 16 bits like those of the WAVE file.
        runProgram(fill("sox -D %1 -b 32 -e signed %2", recording, folder / "expected.au"));
        EXPECT_EQ(readSampleSound(folder / "file.wav"), SampleSound::fromAu(folder.read("expected.au"), 16)) << name;
    }
}

// Both full scales are 1.0.
int32_t toAdpcmInteger(float sample) {
    // Positive and negative samples have different factors, so 1.0 gives 32767 and -1.0 gives
    // -32768. Halves are rounded away from zero: 0.5 gives 16383.5 and so 16384, while -0.5 gives
    // exactly -16384.
    return static_cast<int32_t>(std::lround(sample * (sample > 0 ? 32767 : 32768)));
}

TEST(ZKSoundFileWAVEReader, DecodesAdpcm) {
    const TestFolder folder;
    for (const char* command :
         {"sox -D %1 -e ms-adpcm %2", "sox -D %1 -e ima-adpcm %2", "sndfile-convert -ms-adpcm %1 %2",
          "sndfile-convert -ima-adpcm %1 %2", "ffmpeg -v error -y -i %1 -c:a adpcm_ms %2",
          "ffmpeg -v error -y -i %1 -c:a adpcm_ima_wav %2"}) {
        for (int32_t channelCount : {1, 2}) {
            // Stands inside the loops so that the objects of one round are let go before the next.
            ZKPoolScope pool;
            folder.write("in.au", makeSampleSound(16, channelCount, 22050, 5000).toAu());
            runProgram(fill(command, folder / "in.au", folder / "out.wav"));
            // libsndfile decodes the same file, whichever program wrote it, and the reader has to
            // agree with it to the last bit.
            runProgram(fill("sndfile-convert -pcm32 %1 %2", folder / "out.wav", folder / "decoded.au"));
            const SampleSound expected = SampleSound::fromAu(folder.read("decoded.au"), 16);
            // ADPCM is stored in blocks and an encoder may fill up the last one, so the length is
            // taken from the decoded file and not from the 5000 asked for above.
            const auto frameCount = static_cast<int32_t>(expected.channels.front().size());

            ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "out.wav"));
            ASSERT_TRUE(file) << command;
            EXPECT_EQ(file->getSampleCount(), frameCount);
            for (int32_t channel = 0; channel < channelCount; ++channel) {
                // In pieces that begin and end within blocks.
                constexpr int32_t pieceLength = 777;
                std::vector<int32_t> samples;
                // The last piece is shorter: 5000 frames would be read as six pieces of 777 and
                // one of 338. Each piece has to continue exactly where the one before it ended,
                // although decoding depends on earlier samples of the block.
                for (int32_t start = 0; start < frameCount; start += pieceLength)
                    for (float sample : readFloats(file, channel, start, std::min(pieceLength, frameCount - start)))
                        samples.push_back(toAdpcmInteger(sample));
                EXPECT_EQ(samples, expected.channels[static_cast<size_t>(channel)]) << command;
            }
        }
    }
}

// -- Files written by hand

std::string numbers(std::initializer_list<int32_t> values) {
    // Each value takes four bytes, lowest first, so 3 becomes 03 00 00 00.
    std::string bytes;
    for (int32_t value : values)
        bytes += littleEndian(value);
    return bytes;
}

std::string padded(std::string text, size_t length) {
    // Fills up with zero bytes, and would cut a text that is longer than length.
    text.resize(length);
    return text;
}

// One channel of 16-bit integers at 44100 Hz. The cases below change one argument at a time to see
// what is refused.
const std::string format = formatChunk(1, 1, 44100, 16);
// Two samples, 16384 / 32768 = 0.5 and -0.5. The name and the length take eight bytes, so
// data.substr(8) is the bare sound, ready for a header with another length.
const std::string data = chunkBytes("data", littleEndian(int16_t{16384}) + littleEndian(int16_t{-16384}));

TEST(ZKSoundFileWAVEReader, FindsTheSoundAmongOtherChunks) {
    // Stands for a file that does not open. An empty text is something else: the file opens and
    // has no samples.
    constexpr const char* none = "(none)";
    // A length that is too great is no error for the sound: with 1000 or 0xFFFFFFFF in the header,
    // the four bytes that are there still give two samples. After an odd chunk the next one is
    // found with or without the pad byte. The rate 68 is what remains of 44100, or 0xAC44, when
    // its second byte is zero, and it is refused just as 0 is.
    const struct {
        const char* what;
        std::string bytes;
        std::string samples;
    } cases[] = {
        {"nothing else", waveBytes(format + data), "0.5 -0.5 "},
        {"no sound", waveBytes(format + chunkBytes("data", "")), ""},
        {"the sound comes first", waveBytes(data + format), "0.5 -0.5 "},
        {"an odd chunk with its pad byte", waveBytes(chunkBytes("odd ", "123") + format + data), "0.5 -0.5 "},
        {"an odd chunk without a pad byte", waveBytes("odd " + numbers({3}) + "123" + format + data), "0.5 -0.5 "},
        {"two chunks that nobody knows",
         waveBytes(chunkBytes("odd ", "1") + chunkBytes("more", "1234") + format + data), "0.5 -0.5 "},
        {"an empty chunk", waveBytes(chunkBytes("none", "") + format + data), "0.5 -0.5 "},
        {"sound that was cut off", waveBytes(format + "data" + numbers({1000}) + data.substr(8)), "0.5 -0.5 "},
        {"a length that nobody knew", "RIFF\xFF\xFF\xFF\xFFWAVE" + format + "data\xFF\xFF\xFF\xFF" + data.substr(8),
         "0.5 -0.5 "},
        {"no format", waveBytes(data), none},
        {"no data", waveBytes(format), none},
        {"another coding", waveBytes(formatChunk(0x55, 1, 44100, 16) + data), none},
        {"an extended format", waveBytes(formatChunk(-2, 1, 44100, 16) + data), none},
        {"no channels", waveBytes(formatChunk(1, 0, 44100, 16) + data), none},
        {"more channels than there can be", waveBytes(formatChunk(1, 256, 44100, 16) + data), none},
        {"no sample rate", waveBytes(formatChunk(1, 1, 0, 16) + data), none},
        {"the sample rate 44100 with a zero in place of its second byte", waveBytes(formatChunk(1, 1, 68, 16) + data),
         none},
        {"no bits", waveBytes(formatChunk(1, 1, 44100, 0) + data), none},
        {"integers of 12 bits", waveBytes(formatChunk(1, 1, 44100, 12) + data), none},
        {"floats of 64 bits", waveBytes(formatChunk(3, 1, 44100, 64) + data + data), none},
        {"another kind of file", "RIFF" + numbers({4}) + "AVI " + format + data, none},
    };
    const TestFolder folder;
    for (const auto& [what, bytes, expected] : cases)
        EXPECT_EQ(describeSamples(folder.write("file.wav", bytes)), expected) << what;
}

TEST(ZKSoundFileWAVEReader, ReadsSilenceWhereThereIsNoSample) {
    const float infinity = std::numeric_limits<float>::infinity();
    // Hides the chunk of the same name above. The good samples at both ends show that the bad ones
    // become 0 in their places and are not left out. The finite 1e30 is treated like the
    // infinities.
    std::string data;
    for (const float sample : {0.5f, std::nanf(""), infinity, -infinity, 1e30f, -0.5f})
        data += littleEndian(sample);
    const TestFolder folder;
    EXPECT_EQ(
        describeSamples(folder.write("file.wav", waveBytes(formatChunk(3, 1, 44100, 32) + chunkBytes("data", data)))),
        "0.5 0 0 0 0 -0.5 ");
}

TEST(ZKSoundFileWAVEReader, TellsWhatStandsBesideTheSound) {
    // Sixteen bytes of identifier, then five 64-bit numbers, each given as its low and its high
    // half. The expected text shows the identifier as media+11: five letters and eleven zero
    // bytes.
    const std::string region = padded("media", 16) + numbers({1, 0, 2, 0, 3, 0, 4, 0, 5, 0});
    // The cue point 7, the length 100 and twelve bytes that do not turn up in the result. A chunk
    // that ends here gets no labeledText at all.
    const std::string textHeader = numbers({7, 100}) + std::string(12, 'x');
    // Chunks the reader understands go under chunks, others go under privateChunks as name and
    // bytes in turn, and JUNK and a damaged acid chunk leave no trace. Several adtl lists are
    // joined into one dataList. In regn a name begins with its length: 4 makes Vers out of Verse,
    // and 255 is held to the 31 bytes there are. In bext the halves 5 and 1 make 5 + 4294967296 =
    // 4294967301.
    const struct {
        std::string chunks;
        std::string expected;
    } cases[] = {
        {chunkBytes("cue ", numbers({2, 7, 100, 0, 0, 0, 0, 8, 200, 0, 0, 0, 0})),
         "{chunks: {cuePoints: [{cuePointID: 7, cuePointPosition: 100}, {cuePointID: 8, cuePointPosition: 200}]}}"},
        {chunkBytes("LIST", "adtl" + chunkBytes("labl", numbers({7}) + "one" + '\0') +
                                chunkBytes("note", numbers({7}) + "four" + '\0') +
                                chunkBytes("ltxt", textHeader + "text" + std::string(2, '\0')) +
                                chunkBytes("ltxt", textHeader) + chunkBytes("labl", numbers({8}))) +
             chunkBytes("LIST", "adtl" + chunkBytes("labl", numbers({9}) + "more" + '\0')),
         "{chunks: {dataList: [{cuePointID: 7, label: 'one'}, {cuePointID: 7, note: 'four'}, {cuePointID: 7, "
         "sampleLength: 100, labeledText: 'text'}, {cuePointID: 7, sampleLength: 100}, {cuePointID: 8, label: ''}, "
         "{cuePointID: 9, label: 'more'}]}}"},
        {chunkBytes("smpl", numbers({1, 2, 3, 60, 5, 6, 7, 1, 3, 10, 11, 12, 13, 14, 15}) + "abc"),
         "{chunks: {sample: {manufacturerId: 1, productId: 2, samplePeriod: 3, midiUnityNote: 60, midiPitchFraction: "
         "5, smpteFormat: 6, smpteOffset: 7, loops: [{cuePointID: 10, type: 11, start: 12, end: 13, fraction: 14, "
         "playCount: 15}], samplerData: <abc+0>}}}"},
        {chunkBytes("regn",
                    numbers({2}) + region + "\x04" + padded("Verse", 31) + region + "\xFF" + std::string(31, 'n')),
         "{chunks: {regionList: {regions: [{DigiDesign umid: <media+11>, startFrame: 1, stopFrame: 2, syncFrame: 3, "
         "userTimeStamp: 4, timeStamp: 5, name: 'Vers'}, {DigiDesign umid: <media+11>, startFrame: 1, stopFrame: 2, "
         "syncFrame: 3, userTimeStamp: 4, timeStamp: 5, name: 'nnnnnnnnnnnnnnnnnnnnnnnnnnnnnnn'}]}}}"},
        {chunkBytes("regn", numbers({0})), "{chunks: {regionList: {}}}"},
        {chunkBytes("bext", padded("Rain", 256) + padded("Me", 32) + padded("Ref", 32) + "2006-10-11" + "12:13:14" +
                                numbers({5, 1}) + "\x02" + '\0' + padded("umid", 64) + padded("res", 190) +
                                "A=PCM,,F=44100\r\nlast" + std::string(2, '\0')),
         "{chunks: {Broadcast Audio Extension: {Description: 'Rain', Originator: 'Me', OriginatorRef: 'Ref', Date: "
         "'2006-10-11', Time: '12:13:14', TimeRef: 4294967301, Version: 2, UMID: <umid+60>, Reserved: <res+187>, "
         "CodingHistory: [['A=PCM', 'F=44100'], ['last']]}}}"},
        {chunkBytes("inst", "\x3C\xFF\x03\x04\x05\x06\x07"),
         "{chunks: {ZKSoundFileInstrumentChunk: BN:60 FT:-1 RN:4/5 LV:6 HV:7 G:3}}"},
        {chunkBytes("acid", numbers({2}) + littleEndian(int16_t{57}) + std::string(6, 'x') + numbers({8, 0x30004, 0})),
         "{chunks: {ZKSoundFileTimeAndScaleChunk: Key:9 Gen:3 Sig:3/4 Beats:8 Loop:YES}}"},
        {chunkBytes("acid", "damaged"), "{}"},
        {chunkBytes("LIST", "INFOabc") + chunkBytes("umid", "x") + chunkBytes("JUNK", "x"),
         "{privateChunks: ['LIST', <INFOabc+0>, 'umid', <x+0>]}"},
    };
    const TestFolder folder;
    ZKPoolScope pool;
    for (const auto& [chunks, expected] : cases) {
        // The result must be the same whether the chunks stand before the sound or after it.
        for (const std::string& bytes : {waveBytes(format + chunks + data), waveBytes(format + data + chunks)}) {
            ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder.write("file.wav", bytes)));
            ASSERT_TRUE(file) << expected;
            // This entry comes from the sound and not from the chunks, and would otherwise stand
            // in each expected text.
            file->getInfoDictionary()->removeObjectForKey("Sonoptic1WaveSampleCount"_zk);
            EXPECT_EQ(describe(file->getInfoDictionary()), expected);
        }
    }
}

TEST(ZKSoundFileWAVEReader, RefusesChunksThatDoNotHoldWhatTheySay) {
    // The fixed part of a bext chunk: 256 + 32 + 32 + 10 + 8 + 8 + 2 + 64 + 190 = 602 bytes. The
    // coding history follows, and a carriage return without a line feed is refused there.
    const std::string broadcast = std::string(602, '\0');
    const TestFolder folder;
    ZKPoolScope pool;
    // One such chunk is enough to refuse the file, though its sound is whole. The count 0x0AAAAAAB
    // is chosen for its product: times the 24 bytes of a cue point it is 4294967304, which wraps
    // to 8 in 32 bits and would seem to fit. The others promise a point, a loop, a region or
    // sampler data that is missing, hold an unknown kind of entry in adtl, or have a label too
    // short for its cue point.
    for (const std::string& chunk :
         {chunkBytes("cue ", numbers({2, 7, 100, 0, 0, 0, 0})),
          chunkBytes("cue ", numbers({0x0AAAAAAB, 0, 0, 0, 0, 0, 0})),
          chunkBytes("smpl", numbers({1, 2, 3, 60, 5, 6, 7, 1, 0})), chunkBytes("regn", numbers({1, 0})),
          chunkBytes("smpl", numbers({1, 2, 3, 60, 5, 6, 7, 0, 0x7FFFFFFF})),
          chunkBytes("LIST", "adtl" + chunkBytes("file", "1234")), chunkBytes("LIST", "adtl" + chunkBytes("labl", "1")),
          chunkBytes("bext", broadcast + "line\rline")}) {
        folder.write("file.wav", waveBytes(format + chunk + data));
        EXPECT_FALSE(ZKSoundFile::soundFileWithPath(pathOf(folder / "file.wav"))) << chunk;
    }
}

TEST(ZKSoundFileWAVEReader, RemembersHowTheFirstEditionCounted) {
    const TestFolder folder;
    ZKPoolScope pool;
    folder.write("file.wav", waveBytes(formatChunk(1, 2, 44100, 16) + chunkBytes("data", std::string(4000, 'x'))));
    ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(folder / "file.wav"));
    ASSERT_TRUE(file);
    // Two channels of two bytes make four bytes a frame, so 4000 bytes are 1000 frames.
    EXPECT_EQ(file->getSampleCount(), 1000);
    // The remembered count is 11 frames lower. That is 44 bytes, as long as the header of a plain
    // WAVE file: (4000 - 44) / 4 = 989.
    EXPECT_EQ(describe(file->getInfoDictionary()), "{Sonoptic1WaveSampleCount: 989}");
}

} // namespace
