/*
 * What reaches a sound file is compared here with what one or more threads have queued for it, and
 * also what a full queue, a full disk or a crash costs. The fixture installs a manual timer
 * service, so timed writes happen when a test advances the time. The usual order is to create a
 * file, open its write buffers, queue or record, advance the timers, close, and read the file
 * back. Samples are counted numbers, so a lost, doubled or shifted one shows in the comparison.
 * Two tests work in a child process, because they kill it or limit the size of its files.
 */
#include "Platform/Files.h"
#include "SampleSounds.h"
#include "ZKAudio/SoundFiles/ZKRecordingProblem.h"
#include "ZKAudio/SoundFiles/ZKSoundFileRecorder.h"
#include "ZKAudio/SoundFiles/ZKSoundFileWriteQueue.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKNotification.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKTimerService.h"
#include "tests/Platform/Child.h"
#include "tests/ZKAudio/SampleAllocations.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

namespace {

class ZKSoundFileQueue : public testing::Test {
protected:
    // The members exist before this body runs and until the destructor's body is done, so the
    // service outlives the time for which it is installed.
    ZKSoundFileQueue() { ZKTimerService::installService(&_timers); }
    ~ZKSoundFileQueue() override { ZKTimerService::installService(nullptr); }

    ZKSoundFile* createFile(int32_t channelFormat = ZKAudioMono) {
        // At 2000 Hz, write buffers of 0.5 seconds stand for 1000 samples and those of 0.002
        // seconds for 4, small enough to fill by hand.
        ZKSoundFile* file =
            ZKSoundFile::soundFileForWriting(pathOf(path), ZKSoundFileWAVE, channelFormat, 2000, ZKAudioInt16);
        EXPECT_TRUE(file);
        return file;
    }
    std::vector<int32_t> readFile() const { return readSampleSound(path).channels.front(); }

    // Stands before path, whose initializer needs it: members are built in the order of their
    // declaration.
    const TestFolder _folder;
    const std::string path = _folder / "file.wav";
    ZKManualTimerService _timers;
};

// One unit of a 16 bit sample: a float of n * step is read back from the file as the integer n.
constexpr float step = 1.0f / 32768;

std::vector<int32_t> countTo(int32_t end) {
    std::vector<int32_t> numbers;
    for (int32_t i = 0; i < end; ++i)
        numbers.push_back(i);
    return numbers;
}

TEST_F(ZKSoundFileQueue, LosesNothingBetweenTwoThreads) {
    // Below 32768, so that each number is still a 16 bit value of its own.
    constexpr int32_t total = 30000;
    ZKPoolScope pool;
    ZKSoundFile* file = createFile();
    file->openWriteBuffers(64, 0.5);
    std::atomic<bool> isDone{false};
    std::thread audioThread([&] {
        float samples[100];
        // The length runs from 1 to 99 and starts over (99 % 99 + 1 is 1), so the pieces do not
        // line up with the buffers of 64 and still fit the array. When a piece is refused, done
        // stays and the length moves on: the next try begins at the same number with another
        // length.
        for (int32_t done = 0, length = 1; done < total; length = length % 99 + 1) {
            length = std::min(length, total - done);
            for (int32_t i = 0; i < length; ++i)
                samples[i] = static_cast<float>(done + i) * step;
            const float* buffers[] = {samples};
            if (file->queueSamples(buffers, length))
                done += length;
            else
                std::this_thread::yield();
        }
        // Set after the last piece is queued. What the timers have not written by then is left to
        // close.
        isDone = true;
    });
    while (!isDone)
        _timers.advance(0.4);
    audioThread.join();
    file->close();
    EXPECT_EQ(readFile(), countTo(total));
}

TEST_F(ZKSoundFileQueue, RefusesWhatItHasNoRoomFor) {
    ZKPoolScope pool;
    ZKSoundFile* file = createFile();
    float samples[] = {0 * step, 1 * step, 2 * step, 3 * step, 4 * step, 5 * step, 6 * step, 7 * step};
    const float* buffers[] = {samples};
    EXPECT_FALSE(file->queueSamples(buffers, 1)) << "no buffers yet";
    file->openWriteBuffers(2, 0.002); // three buffers
    const SampleAllocations allocations;
    // Three samples take two buffers of two, and the half empty one is not filled up, so three
    // more find a single buffer and are refused as a whole. Both answers are checked later, so
    // that no assertion stands between the start of the allocation counter and its reading.
    const bool isQueued = file->queueSamples(buffers, 3);
    const bool isQueuedAgain = file->queueSamples(buffers, 3);
    EXPECT_EQ(allocations.getCount(), 0);
    EXPECT_TRUE(isQueued);
    EXPECT_FALSE(isQueuedAgain);
    // The refusal before the buffers were opened is not counted.
    EXPECT_EQ(file->getDropoutCount(), 1);
    const float* rest[] = {samples + 3};
    // Without a count, one whole buffer is queued: samples 3 and 4, which fit the last free one.
    // The three from 5 on need two buffers and have to wait until the timers have written.
    EXPECT_TRUE(file->queueSamples(rest));
    _timers.advance(1);
    const float* last[] = {samples + 5};
    EXPECT_TRUE(file->queueSamples(last, 3));
    // Samples 5 to 7 were queued after the last advance and must still reach the file, although
    // the timer goes away with the buffers.
    file->closeWriteBuffers();
    EXPECT_EQ(_timers.getTimerCount(), 0);
    file->close();
    EXPECT_EQ(readFile(), countTo(8));
}

// An effect has opened a dialog of its own, say.
TEST_F(ZKSoundFileQueue, MakesRoomWhileNobodyWrites) {
    ZKPoolScope pool;
    ZKSoundFile* file = createFile();
    file->openWriteBuffers(100, 1);
    std::vector<float> samples;
    for (const int32_t number : countTo(1800))
        samples.push_back(static_cast<float>(number) * step);
    const float* const first[] = {samples.data()};
    const float* const rest[] = {samples.data() + 900};
    EXPECT_TRUE(file->queueSamples(first, 900));
    // The manual timers stand still here, so the second half has to get its room without them. The
    // loop waits in real time, 1000 tries of 10 milliseconds or about ten seconds, before the test
    // fails.
    for (int32_t attempt = 0; !file->queueSamples(rest, 900); ++attempt) {
        ASSERT_LT(attempt, 1000);
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    file->close();
    EXPECT_EQ(readFile(), countTo(1800));
}

TEST_F(ZKSoundFileQueue, IsWrittenInACrashUnlessAnotherThreadIsWriting) {
    ZKPoolScope pool;
    ZKSoundFile* file = createFile();
    file->openWriteBuffers(2, 1);
    const auto record = [file](int32_t number) {
        const float samples[] = {static_cast<float>(number) * step, static_cast<float>(number + 1) * step};
        const float* const buffers[] = {samples};
        file->recordSamples(buffers, 2);
    };
    const auto saveInCrash = [file] {
        // A thread of its own plays the crash, and join waits for it. Inside duringWriting it is
        // the writing thread that waits, so syncWriteBuffersInCrash must return without waiting
        // for that thread, or both would hang.
        std::thread([file] { ZKEnter([file] { file->syncWriteBuffersInCrash(); }); }).join();
        return file->getSampleCount();
    };
    struct Writer : ZKObject {
        void handleNotification(ZKNotification*) override { duringWriting(); }
        std::function<void()> duringWriting;
    };
    record(0);
    EXPECT_EQ(saveInCrash(), 2);
    const ZKRef<Writer> writer = ZKNew<Writer>();
    // Set before the observer is added, as calling an empty std::function throws. The notification
    // comes before samples 2 and 3 are in the file, so the count is still 2 when the crash is
    // played.
    writer->duringWriting = [&] {
        record(4);
        EXPECT_EQ(saveInCrash(), 2);
    };
    ZKNotificationCenter::getDefaultCenter()->addObserver(writer, "ZKSoundFileWillAppendSamplesNotification"_zk, file);
    record(2);
    _timers.advance(0.4);
    // Closing may append once more, and must not record 4 and 5 a second time.
    writer->duringWriting = [] {};
    file->close();
    EXPECT_EQ(saveInCrash(), 6) << "nothing waits any more";
    EXPECT_EQ(readFile(), countTo(6));
}

// Keeps what musicians are told.
class ProblemListener : public ZKObject {
public:
    ProblemListener() {
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, ZKRecordingProblem::getNotificationName());
    }
    void handleNotification(ZKNotification* notification) override {
        // Messages are joined without a separator, so a second one would show when the whole text
        // is compared.
        messages += textOf(ZKCast<ZKDictionary>(notification->getUserInfo())->getObjectForKey<ZKString>("message"_zk));
    }

    std::string messages;
};

TEST_F(ZKSoundFileQueue, KeepsTheTimeOfWhatASlowDiskHasCost) {
    ZKPoolScope pool;
    const ZKRef<ProblemListener> listener = ZKNew<ProblemListener>();
    ZKSoundFile* file = createFile();
    file->openWriteBuffers(2, 0.002); // three buffers
    const auto record = [&](int32_t first, int32_t count) {
        float samples[10];
        for (int32_t i = 0; i < count; ++i)
            samples[i] = static_cast<float>(first + i) * step;
        const float* buffers[] = {samples};
        file->recordSamples(buffers, count);
    };
    // Six samples fill the three buffers, so the next two calls lose 2 and 3 samples. These five
    // become zeros before 12, which keeps 12 to 14 at their time; the numbers start at 1 so that a
    // zero means silence. At 2000 Hz five samples last 0.0025 seconds, which the message gives as
    // 0.01.
    record(1, 6);
    record(7, 2);
    record(9, 3);
    _timers.advance(1);
    record(12, 2);
    record(14, 1);
    file->close();
    // The message waits in a queue and reaches the listener here.
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    EXPECT_EQ(readFile(), (std::vector<int32_t>{1, 2, 3, 4, 5, 6, 0, 0, 0, 0, 0, 12, 13, 14}));
    EXPECT_EQ(listener->messages,
              "The disk was too slow for the recording \"file.wav\": 0.01 seconds of it are silent. "
              "All else has kept its time.");
}

// As when the program crashes, or the power fails.
TEST_F(ZKSoundFileQueue, ARecordingIsASoundFileFromItsBeginning) {
    constexpr std::pair<int32_t, int32_t> formats[] = {{ZKSoundFileWAVE, ZKAudioInt16},
                                                       {ZKSoundFileWAVE, ZKAudioFloat32},
                                                       {ZKSoundFileAIFF, ZKAudioInt24},
                                                       {ZKSoundFileAIFF, ZKAudioFloat32},
                                                       {ZKSoundFileSND, ZKAudioInt16}};
    for (const auto& [fileFormat, sampleFormat] : formats)
        for (const int32_t writtenPieces : {1, 3}) {
            // Where the name is taken, a new file replaces the former one when it is closed, so
            // after the kill the file of the round before would be read.
            platform::removeFile(path); // recordings have names of their own
            // SIGKILL leaves neither close nor a destructor a chance to finish the file, and kill
            // returns here only if it fails.
            Child child([&, kind = fileFormat, format = sampleFormat] {
                ZKPoolScope pool;
                ZKSoundFile* file = ZKSoundFile::soundFileForWriting(pathOf(path), kind, ZKAudioMono, 11025, format);
                float samples[] = {1 * step, 2 * step, 3 * step, 4 * step};
                float* buffers[] = {samples};
                file->appendSamples(buffers, 4);
                file->openWriteBuffers(4, 1);
                // The first piece was appended directly, and each further one is queued and then
                // written by advance. That makes 4 or 12 samples, and the last two are 3 and 4 in
                // either case.
                for (int32_t piece = 1; piece < writtenPieces; ++piece) {
                    file->queueSamples(buffers, 4);
                    _timers.advance(0.4);
                }
                return kill(getpid(), SIGKILL) != 0;
            });
            EXPECT_EQ(child.wait(), -SIGKILL);
            ZKPoolScope pool;
            ZKSoundFile* file = ZKSoundFile::soundFileWithPath(pathOf(path));
            ASSERT_TRUE(file) << fileFormat << ", " << sampleFormat;
            EXPECT_EQ(file->getSampleCount(), 4 * writtenPieces) << fileFormat << ", " << sampleFormat;
            EXPECT_EQ(readFloats(file, 0, 4 * writtenPieces - 2, 2), (std::vector<float>{3 * step, 4 * step}));
        }
}

TEST_F(ZKSoundFileQueue, GivesUpWhenTheDiskIsFull) {
    // The limit is set in a child process so that it does not reach the other tests. What the
    // child sees is folded into the one bool that it returns.
    Child child([&] {
        ZKPoolScope pool;
        ZKSoundFile* file = createFile();
        float samples[100] = {};
        const float* buffers[] = {samples};
        const ZKRef<ProblemListener> listener = ZKNew<ProblemListener>();
        file->openWriteBuffers(100, 1);
        // Set once the file exists, so that it can be created. The 100 samples of two bytes need
        // more than the 100 bytes allowed, which shows when the timers write them and not when
        // they are queued.
        limitFileSize(100);
        const bool isQueued = file->queueSamples(buffers);
        _timers.advance(1);
        const bool hasGivenUp = _timers.getTimerCount() == 0 && !file->queueSamples(buffers);
        file->closeWriteBuffers(); // as whoever records does in the end
        ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
        return isQueued && hasGivenUp && listener->messages.ends_with(path + ": File too large");
    });
    EXPECT_TRUE(child.succeeds());
}

TEST_F(ZKSoundFileQueue, ARecorderLetsTheSoundThrough) {
    ZKPoolScope pool;
    const ZKRef<ZKSoundFileRecorder> recorder = ZKNew<ZKSoundFileRecorder>();
    recorder->setInputChannelFormat(ZKAudioStereo);
    recorder->setOutputChannelFormat(ZKAudioStereo);
    recorder->setBufferSize(4);
    float left[] = {0, 1 * step, 2 * step, 3 * step};
    float right[] = {0.5f, 0.5f, 0.5f, 0.5f};
    float out[2][4] = {};
    float* in[] = {left, right};
    float* outBuffers[] = {out[0], out[1]};
    // Three rounds, before, during and after the recording: the four samples read back are those
    // of the middle one.
    recorder->process(in, outBuffers, 4);
    recorder->startRecording(createFile(ZKAudioStereo));
    recorder->process(in, outBuffers, 4);
    recorder->stopRecording();
    recorder->process(in, outBuffers, 4);
    EXPECT_EQ(out[0][3], left[3]);
    EXPECT_EQ(out[1][3], right[3]);
    EXPECT_EQ(readFile(), countTo(4));
}

TEST(ZKSoundFileWriteQueue, WritesWhatHasGatheredAtOnce) {
    ZKSoundFileWriteQueue queue(ZKAudioMono, 4, 100);
    // Three samples go into each buffer of four, which leaves a gap at its end. writeAll has to
    // hand over all nine in one call and without the gaps; a fourth 1 would mean that a buffer was
    // taken whole.
    for (const float value : {1.0F, 2.0F, 3.0F}) {
        const std::array samples = {value, value, value, value};
        const float* const channels[] = {samples.data()};
        EXPECT_TRUE(queue.queue(channels, 3));
    }
    std::vector<std::vector<float>> writes;
    queue.writeAll(
        [&](float* const* channels, int32_t count) { writes.emplace_back(channels[0], channels[0] + count); });
    ASSERT_EQ(writes.size(), 1U);
    EXPECT_EQ(writes[0], (std::vector<float>{1, 1, 1, 2, 2, 2, 3, 3, 3}));
}

} // namespace
