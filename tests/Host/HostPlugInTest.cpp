/*
 * Loads the built plug-in as a host does and checks that its sound and state do not depend on
 * where or when it runs. The fixture builds an instrument from written recordings and keeps it
 * only as the bytes of a session state, which tests give to fresh instances. Sounds and states are
 * compared exactly, and damaged or foreign states are tried along with good ones.
 */
#include "SampleSession.h"

#include "Host/HostException.h"
#include "Host/HostPlayer.h"
#include "Platform/Clock.h"
#include "Platform/Sound/SoundOutput.h"
#include "SampleNotes.h"
#include "tests/BuiltFiles.h"
#include "tests/Platform/TestFolder.h"

#include <gmock/gmock.h>

#include <cstring>

using namespace testing;

namespace {

class HostPlugInTest : public Test {
protected:
    HostPlugInTest() {
        SampleInstrument instrument;
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.writeBeats("beats.wav", 100)), 60);
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(recordings.write("bass.wav", {45, 48, 50, 45})),
                                                 62);
        instrument.getKeyMapping(62)->setPitchOffset(0.25f);
        // Aims the last mapping at the pan, so that a control can later move something that is
        // heard.
        instrument.getProgram()->getParameterMappings()->getLastObject<OVParameterMapping>()->setTarget(
            OVParameterMapping::Pan);
        state = makeSessionState(instrument);
    }

    // Declared first, so the pool is open before the recordings are made and closes after they are
    // gone.
    ZKPoolScope pool;
    SampleBeats recordings;
    std::vector<std::byte> state;
};

TEST_F(HostPlugInTest, SoundsTheSameWhenItWasUnloaded) {
    std::vector<float> sound;
    for (int32_t round = 0; round < 3; ++round) {
        // Declared before the instances, so in each round it goes after them, and the next round
        // loads it afresh.
        const SamplePlugIn plugIn;
        HostInstance first(*plugIn.findType(2), 44100);
        HostInstance second(*plugIn.findType(2), 44100);
        first.setState(state);
        second.setState(state);
        // The second instance plays first, so equal sounds also show that neither instance depends
        // on the other's having played.
        const std::vector<float> played = playNotes(second);
        EXPECT_GT(std::ranges::max(played), 0.1f);
        EXPECT_TRUE(playNotes(first) == played);
        EXPECT_TRUE(round == 0 || played == sound);
        sound = played;
    }
}

TEST_F(HostPlugInTest, HasSoundReadyForTheLoudspeakersHoweverSmallItsBuffersAre) {
    struct Loudspeakers : platform::SoundOutput {
        bool play(std::span<const float>) override {
            // Takes a little time for each block, as a device would, so the player does not spin.
            platform::sleepFor(platform::Milliseconds(1));
            return true;
        }
    };
    platform::SoundOutput::Format format;
    platform::SoundOutput::replaceWith([&](const auto& asked) {
        format = asked;
        return std::make_unique<Loudspeakers>();
    });
    // The replacement refers to the local format, so it has to be taken away before that goes out
    // of scope.
    const ZKScopeExit end([] { platform::SoundOutput::replaceWith(nullptr); });
    const SamplePlugIn plugIn;
    HostInstance instance(*plugIn.findType(2), 44100);
    for (const auto& [sampleRate, bufferSize] : {std::pair(44100, 16), {192000, 64}, {44100, 512}}) {
        const HostPlayer player(instance, sampleRate, bufferSize, "");
        EXPECT_EQ(format.frameCount, bufferSize);
        // A fiftieth of a second has to be ready. At 44,100 that is 882 frames, so buffers of 16
        // need at least 56 blocks; at 192,000 it is 3,840, or 60 blocks of 64.
        EXPECT_GE(format.frameCount * format.blockCount, sampleRate / 50) << bufferSize;
    }
    // This is the format of the last round. Two blocks of 512 would already cover 882 frames, but
    // three are asked for.
    EXPECT_EQ(format.blockCount, 3);
}

TEST_F(HostPlugInTest, SoundsTheSameInAnotherProcess) {
    const SamplePlugIn plugIn;
    HostInstance instance(*plugIn.findType(2), 44100);
    instance.setState(state);
    instance.getProcess().setControlValue(9, 0.3); // pans
    // Taken after the control has moved and before anything plays, so the other process starts
    // from the same point as this one.
    const std::vector<std::byte> changedState = instance.getState();
    std::vector<float> sound = playNotes(instance);

    const TestFolder folder;
    folder.write("state", {reinterpret_cast<const char*>(changedState.data()), changedState.size()});
    const std::string command = std::string(testsFolder) + "/Host/helpers/PlaySession " + PLUG_IN + " " +
                                folder / "state" + " " + folder / "sound";
    ASSERT_EQ(std::system(command.c_str()), 0);
    const std::string soundThere = folder.read("sound");
    // The sizes must agree first, since the comparison below reads as many bytes from both.
    ASSERT_EQ(soundThere.size(), sound.size() * sizeof(float));
    EXPECT_EQ(std::memcmp(soundThere.data(), sound.data(), soundThere.size()), 0);
}

TEST_F(HostPlugInTest, StaysAsItIsWhenAStateIsNone) {
    const SamplePlugIn plugIn;
    HostInstance instance(*plugIn.findType(2), 44100);
    instance.setState(state);
    instance.getProcess().setControlValue(5, 0.7);
    const std::vector<std::byte> before = instance.getState();

    std::vector<std::byte> garbage(state.size(), std::byte{0x69});
    std::copy_n(state.begin(), 4, garbage.begin()); // its size
    // Loses its end but gets a size that agrees with what is left, so the size alone cannot give
    // it away. The bytes go lowest first: a length of 70,000, or 0x11170, is written as 0x70,
    // 0x11, 0x01.
    std::vector<std::byte> cut(state.begin(), state.end() - 100);
    cut[0] = static_cast<std::byte>(cut.size());
    cut[1] = static_cast<std::byte>(cut.size() >> 8);
    cut[2] = static_cast<std::byte>(cut.size() >> 16);
    for (const std::vector<std::byte>& other : {std::vector<std::byte>(), garbage, cut}) {
        instance.setState(other);
        EXPECT_TRUE(instance.getState() == before) << other.size();
    }
    const uint32_t foreignId = plugInCode("else");
    // The bytes are a good state; only the id is another's, and that has to be enough to refuse
    // them.
    EXPECT_NE(instance.getProcess().setChunk(foreignId, state.data(), static_cast<int32_t>(state.size())), 0);
    EXPECT_TRUE(instance.getState() == before);
}

TEST_F(HostPlugInTest, KeepsWhatAFullDiskHasLeftOfItsState) {
    constexpr size_t headerSize = PlugInProcess::chunkHeaderSize;
    const SamplePlugIn plugIn;
    // Unlike the cut state in the test before, this one keeps its old size in the header, which
    // now promises 100 bytes more than there are.
    const std::vector<std::byte> cut(state.begin(), state.end() - 100);
    std::vector<std::byte> zeroed = state;
    std::fill_n(zeroed.begin(), headerSize + 100, std::byte{0});
    for (const std::vector<std::byte>& damaged : {cut, zeroed}) {
        HostInstance instance(*plugIn.findType(2), 44100);
        instance.setState(damaged);
        const std::vector<std::byte> kept = instance.getState();
        // Whatever followed the header must be found somewhere in the saved state, so nothing more
        // is lost when the session is saved again.
        EXPECT_FALSE(std::ranges::search(kept, std::span(damaged).subspan(headerSize)).empty()) << damaged.size();
        HostInstance next(*plugIn.findType(2), 44100);
        next.setState(kept);
        EXPECT_TRUE(next.getState() == kept) << damaged.size();
    }
}

TEST_F(HostPlugInTest, ShowsItsEntryProceduresAlone) {
    const TestFolder folder;
    ASSERT_EQ(std::system(("nm -D --defined-only --format=just-symbols " PLUG_IN " > " + folder / "names").c_str()), 0);
    // The list has to match in full, so one more exported symbol of the plug-in fails the test.
    EXPECT_EQ(folder.read("names"), "NewPlugIn\nWinPlugInClose\nWinPlugInOpen\n_PI_GetRoutineDescriptor\n");
}

TEST(HostPlugIn, SaysWhyAFileIsNoPlugIn) {
    EXPECT_THROW(HostPlugIn("/nowhere.so"), HostException);
    // A library that can be loaded but has none of the plug-in's entry procedures, while the path
    // above leads to no file.
    EXPECT_THROW(HostPlugIn("libm.so.6"), HostException);
}

} // namespace
