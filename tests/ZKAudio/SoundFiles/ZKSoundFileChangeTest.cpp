/*
 * Rewrites or replaces a sound file on disk while a ZKSoundFile opened earlier is still in use,
 * and checks what that object then reads. The helpers build complete files and libraries as
 * strings, so that a test can put all or part of one in place at a chosen moment. Each test first
 * reads the former samples as a reference, then changes the file and reads again through the same
 * object. Sounds within an archive go through the same steps as plain files.
 */
#include "SampleSounds.h"
#include "tests/ZKFoundation/Files/ArchiveBytes.h"

#include <filesystem>
#include <gtest/gtest.h>

// Files that another program writes anew, in place, while we play them.

namespace {

// Long enough that half of it, 2500 frames, still makes a file of its own.
constexpr int32_t frameCount = 5000;

class ZKSoundFileChange : public testing::Test {
protected:
    /// A sound file of that kind.
    std::string makeFile(const SampleSound& sound, int32_t fileFormat, int32_t sampleFormat) {
        writeSampleSound(sound, _folder / "made", fileFormat, sampleFormat);
        return _folder.read("made");
    }

    /// A sound library with that file, and another one before it.
    std::string makeLibrary(const std::string& soundFile, const std::string& other) {
        // Starts from an empty archive, so that nothing of an earlier call gets into the copy.
        std::filesystem::remove(_folder / "bank");
        ZKFileArchive* archive = openArchiveForWriting(_folder / "bank");
        // The length of this text decides where the sound begins in the library.
        EXPECT_TRUE(store(pathIn(archive, "/a.txt"), other));
        EXPECT_TRUE(store(pathIn(archive, "/sound"), soundFile));
        // The compact copy goes to the same path that makeFile uses. Both helpers return the bytes
        // as a string, so a later call cannot change an earlier result.
        EXPECT_TRUE(archive->writeCompactCopyToFilePath(pathOf(_folder / "made")));
        return _folder.read("made");
    }

    // Declared before the folder and thus destroyed after it.
    const ZKPoolScope _pool;
    const TestFolder _folder;
};

TEST_F(ZKSoundFileChange, IsFollowedWhereTheSoundHasItsChannelsAndRate) {
    const SampleSound sound = makeSampleSound(16, 1, 44100, frameCount);
    const struct {
        const char* name;
        std::string file;
        // True where the open sound must give the samples of the new file. Sample format and file
        // format may differ, but 5000 frames must be there: 10000 will do, 2500 give nothing at
        // all, not even the first half.
        bool isRead;
    } cases[] = {
        {"24 bits", makeFile(makeSampleSound(24, 1, 44100, frameCount), ZKSoundFileWAVE, ZKAudioInt24), true},
        {"AIFF", makeFile(sound, ZKSoundFileAIFF, ZKAudioInt16), true},
        {"longer", makeFile(makeSampleSound(16, 1, 44100, 2 * frameCount), ZKSoundFileWAVE, ZKAudioInt16), true},
        {"shorter", makeFile(makeSampleSound(16, 1, 44100, frameCount / 2), ZKSoundFileWAVE, ZKAudioInt16), false},
        {"48 kHz", makeFile(makeSampleSound(16, 1, 48000, frameCount), ZKSoundFileWAVE, ZKAudioInt16), false},
        {"stereo", makeFile(makeSampleSound(16, 2, 44100, frameCount), ZKSoundFileWAVE, ZKAudioInt16), false},
        {"half written", makeFile(sound, ZKSoundFileWAVE, ZKAudioInt16).substr(0, 30), false},
    };
    const std::string former = makeFile(sound, ZKSoundFileWAVE, ZKAudioInt16);
    for (const auto& [name, file, isRead] : cases) {
        // Each case opens the file afresh, so no case depends on how the one before it ended.
        ZKSoundFile* played = ZKSoundFile::soundFileWithPath(pathOf(_folder.write("sound", former)));
        const std::vector<float> formerSamples = readFloats(played, 0, 0, frameCount);
        ASSERT_EQ(formerSamples.size(), size_t{frameCount});
        _folder.write("sound", file);
        // A second object opens the new file independently and supplies the expected samples. It
        // is read only where isRead holds.
        ZKSoundFile* present = ZKSoundFile::soundFileWithPath(pathOf(_folder / "sound"));
        EXPECT_EQ(readFloats(played, 0, 0, frameCount),
                  isRead ? readFloats(present, 0, 0, frameCount) : std::vector<float>())
            << name;
        // A file that did not fit must not spoil the open sound for good: with the former bytes
        // back, it reads as before.
        _folder.write("sound", former);
        EXPECT_EQ(readFloats(played, 0, 0, frameCount), formerSamples) << name;
    }
}

TEST_F(ZKSoundFileChange, IsFollowedInALibrary) {
    const std::string soundFile = makeFile(makeSampleSound(16, 1, 44100, frameCount), ZKSoundFileWAVE, ZKAudioInt16);
    const std::string library = makeLibrary(soundFile, "text");
    ZKFileArchive* archive = ZKFileArchive::createWithFilePath(pathOf(_folder.write("library", library)));
    ZKSoundFile* played = ZKSoundFile::soundFileWithPath(pathIn(archive, "/sound"));
    const std::vector<float> samples = readFloats(played, 0, 0, frameCount);
    ASSERT_EQ(samples.size(), size_t{frameCount});

    // The text grows from 4 to 1001 characters, which moves the unchanged sound to another place
    // in the library.
    const std::string longerLibrary = makeLibrary(soundFile, std::string(1001, 'x'));
    // Half a library gives no samples, rather than bytes from the place where the sound used to
    // be.
    _folder.write("library", longerLibrary.substr(0, longerLibrary.size() / 2));
    EXPECT_TRUE(readFloats(played, 0, 0, frameCount).empty());
    _folder.write("library", longerLibrary);
    EXPECT_EQ(readFloats(played, 0, 0, frameCount), samples);
    // The archive object opened at the start must see the new text too, not just the sound.
    EXPECT_EQ(treeOf(archive)["/a.txt"], std::string(1001, 'x'));
}

// As file managers and downloads do it: the former file can still be read.
TEST_F(ZKSoundFileChange, LeavesWhatIsPlayedOfALibraryThatAnotherOneReplaces) {
    // The rate also serves as the length of the text, so the two libraries differ both in their
    // sound and in the place where it lies.
    const auto makeLibraryOfSound = [&](int32_t rate) {
        const SampleSound sound = makeSampleSound(16, 1, rate, frameCount);
        return makeLibrary(makeFile(sound, ZKSoundFileWAVE, ZKAudioInt16), std::string(static_cast<size_t>(rate), 'x'));
    };
    ZKFileArchive* archive =
        ZKFileArchive::createWithFilePath(pathOf(_folder.write("library", makeLibraryOfSound(44100))));
    ZKSoundFile* played = ZKSoundFile::soundFileWithPath(pathIn(archive, "/sound"));
    const std::vector<float> samples = readFloats(played, 0, 0, frameCount);
    ASSERT_EQ(samples.size(), size_t{frameCount});

    _folder.write("next", makeLibraryOfSound(48000));
    // Renaming puts another file under the name and leaves the former one unwritten, unlike the
    // tests above, which write into the same file.
    std::filesystem::rename(_folder / "next", _folder / "library");
    EXPECT_EQ(readFloats(played, 0, 0, frameCount), samples);
    // Opening through the same archive finds the new library, while the sound opened before stays
    // with the old one, also after this.
    EXPECT_EQ(ZKSoundFile::soundFileWithPath(pathIn(archive, "/sound"))->getSampleRate(), 48000);
    EXPECT_EQ(readFloats(played, 0, 0, frameCount), samples);
}

} // namespace
