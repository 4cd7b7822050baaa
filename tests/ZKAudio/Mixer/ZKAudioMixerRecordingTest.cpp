/*
 * Drives a ZKAudioMixer through whole recordings without audio hardware and checks the files that
 * are left. The fixture joins the default transport, a test folder, a Delegate and the mixer;
 * runDevice() puts a null device under the mixer, and render() pushes its buffers through by hand,
 * so that the length of a take follows from the number of buffers. A test sets up tracks, chooses
 * the recording mode, plays, renders and stops. The stop ends the recording and calls the
 * delegate, and after it names, lengths and samples are compared.
 */
#include "SampleMixer.h"
#include "ZKAudio/SoundFiles/ZKTakeInfo.h"
#include "tests/Platform/Child.h"
#include "tests/Platform/TestFolder.h"
#include "tests/ZKAudio/SoundFiles/SampleSounds.h"
#include "tests/ZKAudio/Time/SampleTransport.h"

#include <gmock/gmock.h>

#include <functional>

using namespace testing;

namespace {

// A device whose first input holds the number of each frame since it was made, and whose second one the negative.
class InputDevice : public ZKAudioNullDevice {
    ZK_OBJECT(InputDevice, ZKAudioNullDevice)
public:
    int32_t getMaximumInputChannelCount() override { return 2; }
    bool isOffline() override { return false; }
    void processDeviceBuffer() override {
        for (int32_t i = 0; i < getBufferSize(); ++i) {
            // The count is raised first, so the first frame holds 1 / 65536. Division by a power
            // of two is exact in a float, and whole numbers are exact up to 16777216, so a
            // recorded sample tells precisely which frame it was.
            _deviceInputBuffers[0][i] = static_cast<float>(++_frame) / 65536;
            _deviceInputBuffers[1][i] = -_deviceInputBuffers[0][i];
        }
        // The inputs are filled before the base class processes the buffer; the other way round a
        // take would hold the numbers of the buffer before.
        ZKAudioNullDevice::processDeviceBuffer();
    }

    int32_t _frame = 0;
};
ZK_DESCRIBE(InputDevice);

class Delegate : public ZKObject, public ZKAudioMixerDelegate {
    ZK_OBJECT(Delegate, ZKObject)
public:
    void mixerTrackDidFinishRecording(ZKAudioMixer*, ZKAudioMixerTrack* track, ZKSoundFile* soundFile) override {
        // Adds to what earlier calls left, so the string shows the order in which tracks finished
        // as well as their lengths.
        _heard +=
            std::string(track->getTitle()->getCString()) + " " + std::to_string(soundFile->getSampleCount()) + " ";
        // Runs inside the mixer's call, so a test can touch the file after the take has ended but
        // before transport->stop() returns.
        if (_whenFinished)
            _whenFinished();
    }

    std::string _heard;
    std::function<void()> _whenFinished;
};
ZK_DESCRIBE(Delegate);

class ZKAudioMixerRecordingTest : public Test {
protected:
    ZKAudioMixerRecordingTest() {
        // The default transport is shared by all tests of the process, so delegate and play range
        // are set anew for each: from 0 and without an end.
        transport->setDelegate(&application);
        transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(0), nullptr);
        mixer->setRecordingDirectory(pathOf(""));
        // Float samples reach the file without rounding to integers, which lets the tests compare
        // them exactly.
        mixer->setRecordingSampleFormat(ZKAudioFloat32);
        mixer->setDelegate(delegate);
    }
    ~ZKAudioMixerRecordingTest() override {
        // The transport outlives the fixture. It is stopped while mixer and device are still
        // joined, in case a failed assertion left it playing, and it loses its delegate before the
        // application is destroyed.
        transport->stop();
        if (mixer->getDevice())
            mixer->getDevice()->stop();
        mixer->setDevice(nullptr);
        transport->setDelegate(nullptr);
    }

    void runDevice(ZKAudioNullDevice* device) {
        // The expected lengths rest on these 64 frames: two buffers make 128. The mixer joins
        // after the channels are set and before the device runs, so it takes part from the first
        // buffer.
        device->setBufferSize(64);
        device->open();
        device->setDeviceInputChannelCount(2);
        mixer->setDevice(device);
        device->run();
    }
    // Renders so many buffers.
    void render(int32_t count) {
        // Takes the device from the mixer, so runDevice() has to come first.
        while (count-- > 0)
            ZKCast<ZKAudioNullDevice>(mixer->getDevice())->renderNextBuffer();
    }
    ZKFilePath* pathOf(const std::string& name) const {
        return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder / name));
    }
    ZKAudioMixerTrack* addTrack(const char* title, ZKAudioProcessor* source) {
        // The local reference ends with this method. The mixer holds the track from _addTrack()
        // on, which keeps the returned pointer valid until the track is removed. A null source
        // makes a track without sound of its own.
        const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
        track->setChannelFormat(ZKAudioStereo);
        track->setTitle(ZKString::createWithCString(title));
        track->setOutProcessor(source);
        mixer->_addTrack(track);
        return track;
    }
    std::vector<float> read(const std::string& name, int32_t channel) const {
        // A file that cannot be opened gives an empty vector. Each() accepts that, so a test needs
        // a size check as well to notice a file that is not there.
        ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(pathOf(name));
        return soundFile ? readFloats(soundFile, channel, 0, soundFile->getSampleCount()) : std::vector<float>();
    }

    // Members are destroyed from the last to the first: the mixer goes before its delegate, the
    // application and the folder that it records to, and the pool outlasts them all.
    ZKPoolScope pool;
    TestFolder folder;
    SampleApplication application;
    ZKAudioTimeManager* const transport = ZKAudioTimeManager::getDefaultTimeManager();
    ZKRef<Delegate> delegate = ZKNew<Delegate>();
    ZKRef<ZKAudioMixer> mixer = ZKNew<ZKAudioMixer>();
};

TEST_F(ZKAudioMixerRecordingTest, WritesTheMixdownWhileTheTransportPlays) {
    for (const bool isOffline : {true, false}) {
        // Both kinds of device must give the same file: this one says that it is not offline, and
        // the plain null device takes its place in the first pass.
        ZKRef<ZKAudioNullDevice> device = ZKNew<InputDevice>();
        if (isOffline)
            device = ZKNew<ZKAudioNullDevice>();
        runDevice(device);
        ZKAudioMixerTrack* track = addTrack("A", newSource(0.5f));
        track->setIsSelectedForExport(true);
        mixer->setMasterGainFloatValue(0.5f);
        mixer->setRecordingMode(ZKAudioMixer::MixdownRecording);
        mixer->setRecordingFilePath(pathOf("Mix.wav"));
        // The four buffers played below have 256 frames, so the limit falls inside the third one:
        // 128 + 22 = 150.
        mixer->setRecordingFrameLimit(150);
        mixer->startRecording();
        ASSERT_TRUE(mixer->getRecordingSoundFile());
        // Recording has started, but the transport still stands during this buffer.
        render(1);
        transport->play(ZKAudioTimeManager::Asynchronous);
        render(4);
        transport->stop();
        // Stopping the transport closes the file and resets the mode, which is why each pass sets
        // the mode again. The stopRecording() that follows finds nothing to end and must leave the
        // file as it is.
        EXPECT_FALSE(mixer->getRecordingSoundFile());
        EXPECT_EQ(mixer->getRecordingMode(), ZKAudioMixer::NoRecording);
        mixer->stopRecording();
        // The source's 0.5 times the master gain of 0.5.
        EXPECT_THAT(read("Mix.wav", 1), AllOf(SizeIs(150), Each(0.25f)));
        // With the track still there, the next pass would mix two sources and get (0.5 + 0.5) *
        // 0.5 = 0.5.
        mixer->_removeTrack(track);
        device->stop();
    }
}

TEST_F(ZKAudioMixerRecordingTest, WritesTheTracksOfAnExport) {
    runDevice(ZKNew<ZKAudioNullDevice>());
    // The title is no usable file name as it stands: the dot in front and the slash are dropped,
    // which gives "Vox1" and a number. The percent sign of the next title has to survive.
    ZKAudioMixerTrack* first = addTrack(".Vox/1", newSource(0.5f));
    ZKAudioMixerTrack* empty = addTrack("100% dry", nullptr);
    ZKAudioMixerTrack* unselected = addTrack("Other", newSource(1));
    first->setIsSelectedForExport(true);
    first->setGainFloatValue(0.5f);
    first->setPanFloatValue(1);
    empty->setIsSelectedForExport(true);
    // Takes the first name that the export would choose, so the track must go on to number 2
    // instead of writing over it.
    folder.write("Vox1_1.wav", "somebody else's");
    mixer->setRecordingMode(ZKAudioMixer::TrackRecording);
    mixer->startRecording();
    transport->play(ZKAudioTimeManager::Asynchronous);
    EXPECT_TRUE(first->isCapturing() && empty->isCapturing());
    EXPECT_FALSE(unselected->isCapturing());
    render(2);
    transport->stop();
    // Two buffers of 64 frames for each selected track, in the order of the tracks. The one
    // without a source counts too and gets a file of silence, as long as the others.
    EXPECT_EQ(delegate->_heard, ".Vox/1 128 100% dry 128 ");
    // Gain 0.5 makes 0.25 of the source, and panning fully to the right leaves nothing on the
    // left. The size is checked here, since Each() in the next line would also accept an empty
    // vector.
    EXPECT_THAT(read("Vox1_2.wav", 0), AllOf(SizeIs(128), Each(0)));
    EXPECT_THAT(read("Vox1_2.wav", 1), Each(0.25f));
    EXPECT_THAT(read("100% dry_1.wav", 0), AllOf(SizeIs(128), Each(0)));
    // Taking a file hands it over once: afterwards the track has none left and returns null.
    EXPECT_TRUE(first->takeRecordedSoundFile());
    EXPECT_FALSE(first->hasRecordedSoundFiles());
    EXPECT_FALSE(first->takeRecordedSoundFile());
}

TEST_F(ZKAudioMixerRecordingTest, LeavesNoEmptyFileThatTheUserHasNamed) {
    runDevice(ZKNew<ZKAudioNullDevice>());
    ZKAudioMixerTrack* track = addTrack("A", newSource(1));
    track->setIsSelectedForExport(true);
    // A path set on the track itself is used as it is, without a number.
    track->setRecordingFilePath(pathOf("Take.wav"));
    mixer->setRecordingMode(ZKAudioMixer::TrackRecording);
    transport->play(ZKAudioTimeManager::Asynchronous);
    // The take has its sound file object from the start of playing, yet nothing may be in the
    // folder while no buffer has been rendered.
    EXPECT_TRUE(track->getRecordingSoundFile());
    EXPECT_EQ(folder.count(), 0) << "which a crash would leave";
    transport->stop();
    EXPECT_FALSE(pathOf("Take.wav")->isFile());
    EXPECT_FALSE(track->hasRecordedSoundFiles());
}

TEST_F(ZKAudioMixerRecordingTest, RecordsInputAroundThePunchRange) {
    runDevice(ZKNew<InputDevice>());
    ZKAudioMixerTrack* track = addTrack("Guitar", nullptr);
    // The first channel, counted from 0, and the number of channels: both inputs of the device.
    track->setInChannels(0, 2);
    track->setIsRecording(true);
    mixer->setPunchInTimeStamp(ZKAudioTimeStamp::createWithSongTime(1));
    mixer->setPunchOutTimeStamp(ZKAudioTimeStamp::createWithSongTime(1.25));
    mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
    // Moves the device's frame numbers 640 ahead of the transport, so the test would notice
    // samples taken from the wrong time.
    render(10);
    transport->play(ZKAudioTimeManager::Asynchronous);
    render(2000); // 2.9 seconds
    transport->stop();
    ZKSoundFile* soundFile = track->takeRecordedSoundFile();
    ASSERT_TRUE(soundFile);
    // Half a second before and after belongs to it.
    const int32_t firstBuffer = static_cast<int32_t>(std::ceil(0.5 * 44100 / 64));
    // Only whole buffers are recorded. 0.5 s is frame 22050, and the first buffer to begin behind
    // it is number 345, at 22080; 1.75 s is frame 77175, inside buffer 1205, which is kept whole.
    // That makes 861 buffers or 55104 frames.
    const int32_t lastBuffer = static_cast<int32_t>(1.75 * 44100 / 64);
    const std::vector<float> right = read("Guitar_1.wav", 1);
    ASSERT_EQ(right.size(), 64u * (lastBuffer - firstBuffer + 1));
    // Ten buffers went by before playing and 345 before the take, so it begins with frame 355 * 64
    // + 1 = 22721, negative on the second input.
    EXPECT_EQ(right[0], -static_cast<float>((10 + firstBuffer) * 64 + 1) / 65536);
    const ZKRef<ZKAudioTimeStamp> start = ZKTakeInfo::of(soundFile).start;
    ASSERT_TRUE(start);
    // The take must say where it really begins, at 22080 / 44100 = 0.5007 s, and not the 0.5 s
    // that was aimed at.
    EXPECT_NEAR(start->getSongTime(), firstBuffer * 64 / 44100.0, 1e-9);
}

TEST_F(ZKAudioMixerRecordingTest, RecordsNothingForGroupsAndInstruments) {
    runDevice(ZKNew<InputDevice>());
    const auto add = [this](int32_t type, ZKString* title) {
        const ZKRef<ZKAudioMixerTrack> track = ZKNew<ZKAudioMixerTrack>();
        track->setType(type);
        track->setTitle(title);
        mixer->_addTrack(track);
        return track;
    };
    const ZKRef<ZKAudioMixerTrack> group = add(ZKAudioMixerGroupTrack, "Band"_zk);
    // Gives the group something to sound, so that its lack of a file does not come from silence.
    addTrack("Drums", newSource(0.5f))->setOutGroupTrack(group);
    // The references that add() returns are gone after this list is built; the tracks live on
    // because the mixer holds them.
    for (ZKAudioMixerTrack* track :
         {group.get(), add(ZKAudioMixerInstrumentTrack, "Piano"_zk).get(), addTrack("Guitar", nullptr)}) {
        track->setInChannels(0, 1);
        track->setIsRecording(true);
    }
    // No punch times are set, so the guitar's take begins as soon as the transport plays.
    mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
    transport->play(ZKAudioTimeManager::Asynchronous);
    render(10);
    EXPECT_EQ(group->takePeakLevel(), 0.5f) << "of its members";
    transport->stop();
    EXPECT_EQ(folder.count(), 1) << "the guitar";
    EXPECT_FALSE(group->hasRecordedSoundFiles());
}

TEST_F(ZKAudioMixerRecordingTest, LeavesNoFileOfATakeThatBeganBehindThePunchRange) {
    runDevice(ZKNew<InputDevice>());
    ZKAudioMixerTrack* track = addTrack("Guitar", nullptr);
    track->setInChannels(0, 2);
    track->setIsRecording(true);
    // Playing begins at 4 s, while even with the half second added the range ends at 2.5 s, so no
    // buffer ever belongs to the take.
    transport->setPlayRange(ZKAudioTimeStamp::createWithSongTime(4), nullptr);
    mixer->setPunchInTimeStamp(ZKAudioTimeStamp::createWithSongTime(1));
    mixer->setPunchOutTimeStamp(ZKAudioTimeStamp::createWithSongTime(2));
    for (const bool isSplit : {false, true}) {
        // True gives each channel a file of its own, and then both of them have to vanish.
        mixer->setRecordingFileMode(isSplit);
        mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
        transport->play(ZKAudioTimeManager::Asynchronous);
        EXPECT_TRUE(track->getRecordingSoundFile());
        render(10);
        transport->stop();
        EXPECT_EQ(folder.count(), 0) << (isSplit ? "two files" : "one file");
    }
}

// Programs that keep folders alike rename the one that is there when another one with its name arrives.
TEST_F(ZKAudioMixerRecordingTest, LeavesSomebodyElsesFileThatGotTheNameOfATakeWithoutSound) {
    runDevice(ZKNew<InputDevice>());
    ZKAudioMixerTrack* track = addTrack("Guitar", nullptr);
    track->setInChannels(0, 2);
    track->setIsRecording(true);
    for (const bool isSplit : {false, true}) {
        SCOPED_TRACE(isSplit);
        mixer->setRecordingFileMode(isSplit);
        mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
        transport->play(ZKAudioTimeManager::Asynchronous);
        ZKSoundFile* take = track->getRecordingSoundFile();
        ASSERT_TRUE(take);
        const std::string name = take->getFilePathOfChannel(0)->getLastPathComponent()->getUTF8String();
        // The file is already on the disk although nothing was rendered; otherwise rename() would
        // throw. From here on the take's file has another name, and a stranger has the old one.
        std::filesystem::rename(folder / name, folder / "Conflict.wav");
        folder.write(name, "somebody else's");
        transport->stop();
        EXPECT_EQ(folder.read(name), "somebody else's");
        // One file left means that the take's own file was found and deleted under its new name,
        // together with that of the second channel in the split case.
        EXPECT_EQ(folder.count(), 1);
        // The next pass expects to find only its own files.
        std::filesystem::remove(folder / name);
    }
}

// As some network disks do, also while it is open.
TEST_F(ZKAudioMixerRecordingTest, KnowsItsFileWhereTheDiskGivesItAnotherNumber) {
    runDevice(ZKNew<InputDevice>());
    ZKAudioMixerTrack* track = addTrack("Guitar", nullptr);
    track->setIsRecording(true);
    for (const bool isSame : {true, false}) {
        SCOPED_TRACE(isSame);
        mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
        transport->play(ZKAudioTimeManager::Asynchronous);
        render(50);
        const std::filesystem::path path =
            track->getRecordingSoundFile()->getFilePath()->getPosixPath()->getUTF8String();
        const TestFolder elsewhere;
        // Refers to variables of this pass, which is fine because stop() calls it before they end,
        // and the next pass sets another one before its own stop.
        delegate->_whenFinished = [&] {
            const std::filesystem::path former = elsewhere / "Former.wav";
            const auto time = std::filesystem::last_write_time(path);
            // The former file is kept rather than deleted: as long as it exists, its number is
            // taken and the copy must get a different one.
            std::filesystem::rename(path, former);
            std::filesystem::copy_file(former, path);
            // A copy has a new time of its own. With the former time put back it must pass for the
            // same file, while one second of difference must mark it as replaced.
            std::filesystem::last_write_time(path, isSame ? time : time - std::chrono::seconds(1));
        };
        transport->stop();
        ZKSoundFile* take = track->takeRecordedSoundFile();
        ASSERT_TRUE(take);
        EXPECT_EQ(ZKTakeInfo::of(take).isReplaced, !isSame);
    }
}

TEST_F(ZKAudioMixerRecordingTest, KeepsWhatWasPlayedBeforeTheDiskWasFull) {
    constexpr size_t headerLength = 44;
    constexpr size_t freeLength = 10000;
    for (const bool isToldWhilePlaying : {true, false}) {
        // Everything that records runs in the child, under the limited file size; the test itself
        // only reads what the child has left in the folder.
        Child child([&] {
            ZKManualTimerService timers;
            // Installed before the device runs, so that timers move only when the test advances
            // them. It is a local object and has to be uninstalled before the function returns.
            ZKTimerService::installService(&timers);
            runDevice(ZKNew<InputDevice>());
            ZKAudioMixerTrack* track = addTrack("Guitar", nullptr);
            track->setIsRecording(true);
            mixer->setRecordingMode(ZKAudioMixer::PunchRecording);
            limitFileSize(freeLength);
            transport->play(ZKAudioTimeManager::Asynchronous);
            // 50 buffers of 256 bytes are 12800, more than the limit lets through.
            render(50);
            // Either a timer finds the failure during playing, or it only comes out when the
            // transport stops. The take must be the same.
            if (isToldWhilePlaying)
                timers.advance(1);
            transport->stop();
            const bool isTaken = track->takeRecordedSoundFile();
            ZKTimerService::installService(nullptr);
            return isTaken;
        });
        EXPECT_TRUE(child.succeeds());
        const ZKPoolScope poolOfTake; // the next one gets its name
        const std::vector<float> take = read("Guitar_1.wav", 0);
        // (10000 - 44) / 4 = 2489 samples would fit, but only whole buffers count: 38 * 64 = 2432.
        ASSERT_EQ(take.size(), (freeLength - headerLength) / sizeof(float) / 64 * 64);
        // The last sample carries the number of its frame, so it equals the length only if the
        // take began with frame 1 and nothing is missing.
        EXPECT_EQ(take.back(), static_cast<float>(take.size()) / 65536);
        pathOf("Guitar_1.wav")->deleteFile();
    }
}

TEST_F(ZKAudioMixerRecordingTest, SaysWhyItCannotRecord) {
    ZKAudioMixerTrack* track = addTrack("A", newSource(1));
    track->setIsSelectedForExport(true);
    // Tries a track and then a mixdown, so each call can add one message of either kind to the
    // log.
    const auto tryToRecord = [&] {
        mixer->setRecordingMode(ZKAudioMixer::TrackRecording);
        transport->play(ZKAudioTimeManager::Asynchronous);
        EXPECT_FALSE(track->isCapturing());
        transport->stop();
        mixer->setRecordingMode(ZKAudioMixer::MixdownRecording);
        mixer->startRecording();
        EXPECT_FALSE(mixer->getRecordingSoundFile());
        mixer->stopRecording();
    };
    internal::CaptureStdout();
    // Neither path nor device: the track misses the device, the mixer names the path, which it
    // asks for first.
    tryToRecord();
    mixer->setRecordingFilePath(pathOf("No/Folder.wav"));
    // Now the mixer has a path and gets as far as the missing device.
    tryToRecord();
    runDevice(ZKNew<ZKAudioNullDevice>());
    mixer->setRecordingDirectory(nullptr);
    // With a device, the track fails for want of a directory, and the mixer because the folder in
    // its path does not exist.
    tryToRecord();
    track->setRecordingFilePath(pathOf("No/Folder.wav"));
    // The track now has a path of its own, but into the same missing folder.
    tryToRecord();
    const std::string log = internal::GetCapturedStdout();
    for (const char* line :
         {"Track: Cannot record, no device or mixer set.", "Mixer: Cannot record, no path set.",
          "Mixer: Cannot record, no device set.", "Track: Cannot record, no path set.",
          "Mixer: Cannot record, can't open soundfile for writing. ", "Canot open soundfile for recording ("})
        EXPECT_THAT(log, HasSubstr(line));
}

} // namespace
