/*
 * Tests a plug-in process by calling it as a host would, with a sample product, processor and host
 * around it. The fixture installs the product, opens the group, then creates and initializes a
 * process, and undoes this in reverse order. Messages travel from the host's transport through the
 * process to SampleProcessor, which turns each into a click, so the rendered sound shows what
 * arrived and when. Tests reach that processor by product.last to set its state or see what it was
 * told.
 */
#include "AudioPlugins/AudioPlugins.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstring>
#include <limits>

namespace {

/// Writes down what it is told, and plays a click for each message.
class SampleProcessor : public ZKAudioProcessor {
public:
    // Adds 1 at the message's offset, so several messages on one frame add up and can be counted
    // in the sound. As beats grows by one entry for each call, its size tells into how many
    // buffers a render was cut.
    void process(float**, float** out, int32_t frames) override {
        greatestBuffer = std::max(greatestBuffer, frames);
        beats.push_back(getTimeStamp()->getBeat());
        // 0 stands for a tempo that the process has declared invalid.
        tempo = getTimeEnvironment()->isTempoValid() ? getTimeEnvironment()->getTempo() : 0;
        while (const ZKAudioProcessorEvent* event = getNextEvent())
            if (event->isMidiEvent())
                out[0][event->getSampleOffset()] += 1;
    }
    int32_t getParameterCount() override { return 1; }
    float getParameterMaxValue(int32_t) override { return 4; }
    float getParameterValue(int32_t) override { return value; }
    void setParameterValue(float newValue, int32_t) override { value = newValue; }
    ZKString* getParameterValueText(int32_t, float) override { return "a long text"_zk; }
    // The state is the four bytes of value, followed by the notes. Tests change its length by the
    // notes, and make storing fail by canStore.
    ZKData* getParameterState() override {
        if (!canStore)
            ZKRaiseException("SampleException", "Out of paper.");
        return dataOf(bytesOf(ZKData::createWithBytes(&value, sizeof value)) + notes);
    }
    void setParameterState(ZKData* state) override { std::memcpy(&value, ZKLockedBytes(state).data(), sizeof value); }

    std::vector<double> beats;
    double tempo = 0;
    float value = 1;
    std::string notes;
    bool canStore = true;
    int32_t greatestBuffer = 0;
};

class SampleProduct : public ZKPlugInProduct {
public:
    // Counts up and down, so launches is the number of launches not yet shut down.
    void launch() override { ++launches; }
    void shutDown() override { --launches; }
    ZKRef<ZKAudioProcessor> createProcessor() override {
        const ZKRef<SampleProcessor> processor = ZKNew<SampleProcessor>();
        last = processor;
        return processor;
    }

    // The processor made last, not owned here: it is valid only as long as the process keeps it.
    SampleProcessor* last = nullptr;
    int32_t launches = 0;
};

class SampleHost final : public PlugInHost {
public:
    const PlugInTransport& getTransport() override { return transport; }
    bool isBypassed() override { return false; }
    double getSampleRate() override { return sampleRate; }
    void controlTouched(int32_t) override {}
    void controlChanged(int32_t, double) override {}
    void controlReleased(int32_t) override {}
    void runLoopOnce() override {}

    PlugInTransport transport;
    double sampleRate = 48000;
};

class CTemplateProcessTest : public testing::Test {
protected:
    CTemplateProcessTest() {
        ZKPlugInProduct::install(&product);
        CTemplateGroup::open();
        process = CTemplateGroup::getGroup()->types[0].create(&host);
        EXPECT_EQ(process->initialize(), 0);
    }
    ~CTemplateProcessTest() override {
        process->destroy();
        CTemplateGroup::close();
        ZKPlugInProduct::install(nullptr);
    }

    // The transport only points to the caller's packets, so they need to live just for this call,
    // and each render sets them anew. Input and output both start as silence.
    std::vector<float> render(const std::vector<PlugInMidiPacket>& packets, int32_t frameCount) {
        host.transport.packets = packets.data();
        host.transport.packetCount = static_cast<int32_t>(packets.size());
        std::vector<float> in(static_cast<size_t>(frameCount)), out(in.size());
        const float* const input = in.data();
        float* const output = out.data();
        process->render(&input, &output, frameCount);
        return out;
    }

    // The first member, so it ends after the product and the host.
    ZKPoolScope pool;
    SampleProduct product;
    SampleHost host;
    PlugInProcess* process;
};

// 5000 frames arrive as 2048, 2048 and 904. The message at 2048 opens the second buffer, and the
// one at 99999 is moved to the last frame, 4999. At tempo 60 a beat lasts a second, so the third
// buffer starts at beat 4096 / 48000.
TEST_F(CTemplateProcessTest, CutsLargeBuffersAndMovesTheirMessagesAlong) {
    host.transport.isPlaying = true;
    host.transport.tempo = 60;
    const std::vector<float> sound =
        render({{0, 3, {0x90, 60, 100}}, {2048, 3, {0x80, 60, 0}}, {99999, 2, {0xC0, 5}}}, 5000);
    EXPECT_EQ(sound[0], 1);
    EXPECT_EQ(sound[2048], 1);
    EXPECT_EQ(sound[4999], 1) << "beyond the buffer";
    EXPECT_EQ(product.last->greatestBuffer, 2048);
    ASSERT_EQ(product.last->beats.size(), 3);
    EXPECT_DOUBLE_EQ(product.last->beats[2], 4096.0 / 48000);
}

TEST_F(CTemplateProcessTest, KeepsMessagesThatComeWithoutFrames) {
    render({{0, 3, {0x90, 60, 100}}}, 0);
    render({{5, 3, {0x80, 60, 0}}}, 0);
    // The two kept messages join the new one on frame 0, which makes 3. The silent render after it
    // shows that they are not played again.
    EXPECT_EQ(render({{0, 3, {0x90, 62, 100}}, {1, 3, {0x80, 62, 0}}}, 3), (std::vector<float>{3, 1, 0}));
    EXPECT_EQ(render({}, 3), (std::vector<float>{0, 0, 0}));
}

TEST_F(CTemplateProcessTest, PassesOverWhatIsNoMessage) {
    const std::vector<float> sound =
        render({{0, 6, {0xF0, 1, 0xF7, 0, 0, 0}}, {1, 0, {}}, {2, 3, {60, 60, 60}}, {3, 1, {0xF8}}}, 8);
    EXPECT_EQ(sound, (std::vector<float>{0, 0, 0, 1, 0, 0, 0, 0}));
    for (const double tempo : {0.0, -5.0, std::nan(""), std::numeric_limits<double>::infinity()}) {
        host.transport.tempo = tempo;
        render({}, 8);
        EXPECT_EQ(product.last->tempo, 0) << tempo;
    }
}

TEST_F(CTemplateProcessTest, EndsNotesWhateverFloodComesBefore) {
    std::vector<PlugInMidiPacket> flood(5000, {0, 3, {0x90, 60, 100}});
    // Three ways to end notes: a note-off, a note-on with velocity 0, and controller 123, which is
    // all notes off.
    flood.insert(flood.end(), {{1, 3, {0x80, 60, 0}}, {2, 3, {0x91, 60, 0}}, {3, 3, {0xB0, 123, 0}}});
    flood.insert(flood.end(), {{4, 3, {0x90, 60, 100}}, {5, 3, {0xB0, 7, 0}}});
    // Of the 5000 note-ons 768 get through. What ends notes still arrives after them, while the
    // note-on at 4 and the volume change at 5 are dropped.
    EXPECT_EQ(render(flood, 6), (std::vector<float>{768, 1, 1, 1, 0, 0}));
    flood.assign(5000, {0, 3, {0x80, 60, 0}});
    // Messages that end notes may fill 1024 places, 256 more than the others.
    EXPECT_EQ(render(flood, 1)[0], 1024);
}

TEST_F(CTemplateProcessTest, KeepsItsStateInAChunk) {
    const uint32_t id = CTemplateGroup::productId;
    // Control 1 is the bypass, so 2 is the processor's own parameter. Half of its greatest value 4
    // is 2.
    process->setControlValue(2, 0.5);
    EXPECT_EQ(product.last->value, 2);
    int32_t size = 0;
    ASSERT_EQ(process->getChunkSize(id, &size), 0);
    ASSERT_EQ(size, 60);
    std::vector<unsigned char> chunk(60);
    ASSERT_EQ(process->getChunk(id, chunk.data(), size), 0);
    EXPECT_EQ(chunk[0], 60);
    // The first four bytes of a chunk hold its size, and the last four of these 60 hold the value.
    // Up to 56 there is no room for a value, and the chunk is refused. Sizes above the true one
    // are accepted, as the value is there all the same.
    for (const int32_t damagedSize : {-1, 0, 56, 61, 1000}) {
        // Differs from the stored 2, so a refused chunk can be told from a restored one.
        product.last->value = 3;
        std::vector<unsigned char> damaged = chunk;
        std::memcpy(damaged.data(), &damagedSize, 4);
        process->setChunk(id, damaged.data(), size);
        const bool isRestored = product.last->value == 2;
        EXPECT_EQ(isRestored, damagedSize > 56) << damagedSize << ", where the processor finds out what is missing";
    }
    process->setChunk(id, chunk.data(), size);
    EXPECT_EQ(product.last->value, 2);
    EXPECT_NE(process->getChunkSize(plugInCode("else"), &size), 0);
}

TEST_F(CTemplateProcessTest, GivesAWholeStateAsOftenAsTheHostAsks) {
    // What the host gets in a buffer of that size: the notes of the state, or nothing and an error.
    const auto fetch = [this](int32_t size) -> std::string {
        std::string chunk(static_cast<size_t>(size), '?');
        if (process->getChunk(CTemplateGroup::productId, chunk.data(), size) == 0)
            return chunk.substr(60, static_cast<size_t>(chunk[0]) - 60);
        // A failed call must leave the host's buffer untouched.
        EXPECT_EQ(chunk, std::string(chunk.size(), '?'));
        return "nothing";
    };
    int32_t size = 0;
    product.last->notes = "one";
    EXPECT_EQ(fetch(63), "one") << "without a question for the size";
    EXPECT_EQ(fetch(62), "nothing");
    // Asking for the size also keeps the state of this moment, "one", for a later fetch.
    ASSERT_EQ(process->getChunkSize(CTemplateGroup::productId, &size), 0);
    EXPECT_EQ(size, 63);
    product.last->notes = "two";
    EXPECT_EQ(fetch(63), "two");
    EXPECT_EQ(fetch(63), "two");
    product.last->notes = "three";
    // "three" needs 65 bytes. A buffer of 63 therefore gets the state kept when the size was
    // asked, not the "two" fetched since.
    EXPECT_EQ(fetch(63), "one") << "for which the host has made room";
    EXPECT_EQ(fetch(70), "three");
    EXPECT_EQ(fetch(62), "nothing");
    EXPECT_EQ(fetch(0), "nothing");

    ZKContinueAfterFatalErrors();
    product.last->canStore = false;
    // With storing out of order the kept state steps in. The failed question for the size then
    // discards it, so the next fetch gets nothing.
    EXPECT_EQ(fetch(70), "one");
    EXPECT_NE(process->getChunkSize(CTemplateGroup::productId, &size), 0);
    EXPECT_EQ(fetch(70), "nothing");
}

TEST_F(CTemplateProcessTest, RefusesSampleRatesThatAreNone) {
    // A process that could not be initialized must still answer, idle and be destroyed; only the
    // bypass is left of its controls.
    for (const double sampleRate : {0.0, -44100.0, std::nan(""), std::numeric_limits<double>::infinity()}) {
        host.sampleRate = sampleRate;
        PlugInProcess* other = CTemplateGroup::getGroup()->types[0].create(&host);
        EXPECT_NE(other->initialize(), 0) << sampleRate;
        EXPECT_EQ(other->getControlCount(), 1) << "the host's bypass";
        other->idle();
        other->destroy();
    }
}

TEST_F(CTemplateProcessTest, NamesItsControls) {
    EXPECT_EQ(process->getControlCount(), 2);
    EXPECT_EQ(process->getControlId(1), plugInCode("bypa"));
    EXPECT_EQ(process->getControlId(2), plugInCode("ctaa"));
    EXPECT_EQ(process->getControlId(99), 0);
    char text[7] = "xxxxxx";
    process->getControlText(2, 0, text, 7);
    // Six characters and the closing zero fill the buffer of 7.
    EXPECT_STREQ(text, "a long");
    // Not a number is ignored, so the value stays at its initial 1.
    process->setControlValue(2, std::nan(""));
    EXPECT_EQ(product.last->value, 1);
}

// A second process, of another type, neither launches the product again nor shuts it down when it
// goes, as the first is still there.
TEST_F(CTemplateProcessTest, LaunchesTheProductOnce) {
    PlugInProcess* other = CTemplateGroup::getGroup()->types[1].create(&host);
    EXPECT_EQ(product.launches, 1);
    other->destroy();
    EXPECT_EQ(product.launches, 1);
}

TEST(CTemplateGroup, IsThereBetweenItsFirstOpeningAndItsLastClosing) {
    SampleProduct product;
    ZKPlugInProduct::install(nullptr);
    EXPECT_EQ(CTemplateGroup::open(), CTemplateGroup::outOfMemory);
    EXPECT_EQ(CTemplateGroup::getGroup(), nullptr);
    // Closing after a failed opening must not upset the count of the openings that follow.
    CTemplateGroup::close();
    ZKPlugInProduct::install(&product);
    EXPECT_EQ(CTemplateGroup::open(), 0);
    EXPECT_EQ(CTemplateGroup::open(), 0);
    CTemplateGroup::close();
    // Two openings and one closing leave the group in place.
    EXPECT_EQ(CTemplateGroup::getGroup()->typeCount, 4);
    CTemplateGroup::close();
    EXPECT_EQ(CTemplateGroup::getGroup(), nullptr);
    ZKPlugInProduct::install(nullptr);
}

} // namespace
