/*
 * Regions of sound files are sent to a host editor, and the message that arrives is compared with
 * the expected XML. The fixture writes short silent files into a folder of its own, which is also
 * the runtime directory in which the editor of the test is found. A SampleHostEditor has to exist
 * before a region is spotted, and takeMessage then gives what it was sent.
 */
#include "ZKAudio/SoundFiles/ZKSoundFileSpotting.h"

#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKAudio/SoundFiles/SampleHostEditor.h"

#include <gtest/gtest.h>

namespace {

class ZKSoundFileSpottingTest : public testing::Test {
protected:
    // The folder is declared further down but exists before this body runs, as members are built
    // first. The variable has to be set before a test makes its editor or spots a region.
    ZKSoundFileSpottingTest() {
        setenv("XDG_RUNTIME_DIR", folder.path().c_str(), 1); // another test may have an editor, too
    }

    ZKSoundFile* writeFile(const std::string& name, int32_t channelFormat, bool splitStereo = false) {
        ZKSoundFile* file = ZKSoundFile::soundFileForWriting(pathOf(folder / name), ZKSoundFileWAVE, channelFormat,
                                                             44100, ZKAudioInt16, splitStereo);
        const ZKAudioChannels silence = ZKAudioMakeChannels(100, channelFormat);
        file->appendSamples(silence.get(), 100);
        file->close();
        // Opened anew by the path that the file really has, since a split file is stored under two
        // names, which can differ from the one asked for.
        return ZKSoundFile::soundFileWithPath(file->getFilePath());
    }
    std::string getWindowsPath(const std::string& name) const {
        std::string path = folder / name;
        std::ranges::replace(path, '/', '\\');
        return path;
    }

    const TestFolder folder;
    // Declared after the folder and so destroyed before it, while the files of its objects are
    // still there.
    ZKPoolScope pool;
};

TEST_F(ZKSoundFileSpottingTest, SendsTheEditorARegionOfEachFile) {
    const SampleHostEditor editor;
    // The name holds characters that XML has to escape, and it is too long for a region. The path
    // keeps all of it, while the name of the region ends after 30 characters, counted before the
    // escaping.
    const std::string name = "Drums & <Bass>, take twelve of Monday.wav";
    ZKSoundFileSpotRegionInHostEditor(writeFile(name, ZKAudioMono), 0, 3);
    std::string path = getWindowsPath("Drums &amp; &lt;Bass&gt;, take twelve of Monday.wav");
    // The stream is the channel counted from 1, the track offset is the third argument, and the
    // stop is the 100 samples from writeFile. The zero byte at the end belongs to the message and
    // is added as a string of its own, because a literal would end at it.
    EXPECT_EQ(editor.takeMessage(), "RLMX<?xml version=\"1.0\" encoding=\"UTF-8\"?>\r\n"
                                    "<request>\r\n"
                                    "    <action>spotRegion</action>\r\n"
                                    "    <file>" +
                                        path +
                                        "</file>\r\n"
                                        "    <trackNum>-99</trackNum>\r\n"
                                        "    <frameFormat>0</frameFormat>\r\n"
                                        "    <trackOffset>3</trackOffset>\r\n"
                                        "    <sampleLoc>0</sampleLoc>\r\n"
                                        "    <stream>1</stream>\r\n"
                                        "    <region>\r\n"
                                        "        <start>0</start>\r\n"
                                        "        <stop>100</stop>\r\n"
                                        "        <name>Drums &amp; &lt;Bass&gt;, take twelve of</name>\r\n"
                                        "    </region>\r\n"
                                        "</request>" +
                                        std::string(1, '\0'));

    // Channel 1 of a pair has to name the right file, although the left one was asked for, and a
    // negative offset is sent as it is.
    ZKSoundFileSpotRegionInHostEditor(writeFile("Room.L.wav", ZKAudioStereo, true), 1, -1);
    const std::string right = editor.takeMessage();
    EXPECT_NE(right.find("<file>" + getWindowsPath("Room.R.wav") + "</file>"), std::string::npos) << right;
    EXPECT_NE(right.find("<stream>2</stream>"), std::string::npos);
    EXPECT_NE(right.find("<trackOffset>-1</trackOffset>"), std::string::npos);
}

TEST_F(ZKSoundFileSpottingTest, SendsNothingWithoutAnEditor) {
    ZKSoundFileSpotRegionInHostEditor(writeFile("Solo.wav", ZKAudioMono), 0, 0);
    // Made after the call, which therefore had nobody to send to: it has to return without an
    // error, and nothing may turn up later.
    const SampleHostEditor editor;
    EXPECT_EQ(editor.takeMessage(), "");
}

} // namespace
