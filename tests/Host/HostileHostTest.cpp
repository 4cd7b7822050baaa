/*
 * Two hosts take turns making random calls into a plug-in, with numbers, packets and states that
 * may be far out of range. Each host owns one process and answers its questions, and draws
 * everything from one seeded generator, so that a seed stands for a whole sequence of calls.
 * States saved from a small instrument go in whole, damaged or cut short, and what a process
 * stores may be handed back to it. Samples and control values must stay within -1 to 1 and texts
 * must be ended; beyond that it is enough to survive.
 */
#include "SampleSession.h"

#include <gtest/gtest.h>

#include <limits>
#include <random>

namespace {

/// Calls a plug-in in any order with anything at all. Each seed is another host.
class HostileHost final : public PlugInHost {
public:
    // These initializers draw from _random, which is declared first and so is seeded by then. The
    // process comes last, because create is given this host, whose sample rate and transport have
    // to exist before anyone can ask for them.
    HostileHost(const HostPlugIn& plugIn, std::span<const std::vector<std::byte>> states, uint32_t seed)
        : _random(seed), _states(states), _type(plugIn.getGroup().types[pick(plugIn.getGroup().typeCount)]),
          _sampleRate(pickOf({0.0, -1.0, std::nan(""), 8000.0, 11025.0, 44100.0, 48000.0, 96000.0, 192000.0})),
          _process(_type.create(this)) {
        // One host in ten never initializes its process and still makes all the other calls.
        if (pick(10) > 0)
            _process->initialize();
        setState(_states.front());
    }
    ~HostileHost() { _process->destroy(); }

    void callSomething() {
        // Numbers 0 to 6 have a case and 7 to 11 render, so about 5 calls in 12 ask for sound.
        switch (pick(12)) {
        default: return render();
        case 0: return _process->idle();
        case 1: return changeControl();
        case 2: return askForControl();
        case 3: return storeState();
        case 4: return setState(_states[static_cast<size_t>(pick(static_cast<int32_t>(_states.size())))]);
        case 5: return setDamagedState();
        case 6: return useEditor();
        }
    }

    const PlugInTransport& getTransport() override { return _transport; }
    bool isBypassed() override { return pick(20) == 0; }
    double getSampleRate() override { return _sampleRate; }
    void controlTouched(int32_t) override {}
    void controlChanged(int32_t, double) override {}
    void controlReleased(int32_t) override {}
    void runLoopOnce() override {}

private:
    // Gives 0 to count - 1. The count is a divisor and must be at least 1, so nobody may pass the
    // size of something empty.
    int32_t pick(int32_t count) { return static_cast<int32_t>(_random() % static_cast<uint32_t>(count)); }
    template <class Value>
    Value pickOf(std::initializer_list<Value> values) {
        return values.begin()[pick(static_cast<int32_t>(values.size()))];
    }
    double pickNumber() {
        constexpr double greatest = std::numeric_limits<double>::max();
        return pickOf({0.0, -1.0, 0.5, 1.0, 1e-300, greatest, -greatest, std::nan(""), HUGE_VAL, -HUGE_VAL});
    }

    // -- Playing

    PlugInMidiPacket makePacket(int32_t frameCount) {
        // The offset may equal frameCount, which is one past the last frame: 0 to 64 for 64
        // frames.
        PlugInMidiPacket packet{pick(frameCount + 1), 3, {}};
        if (pick(10) == 0)
            packet.frameOffset = static_cast<int32_t>(_random());
        // Only the length changes here, not the bytes, so it can be negative or promise far more
        // than the packet holds.
        if (pick(10) == 0)
            packet.length = pickOf({-1, 0, 1, 2, 6, 7, 1 << 30});
        // The mask 0x7F keeps the top bit clear, as in MIDI data bytes; one byte in 20 may have it
        // set.
        for (uint8_t& byte : packet.bytes)
            byte = static_cast<uint8_t>(_random() & (pick(20) == 0 ? 0xFF : 0x7F));
        // Note-off, note-on or control change on the first channel. Note-on is listed twice, so it
        // makes up half of these.
        packet.bytes[0] = pick(20) == 0 ? static_cast<uint8_t>(_random()) : pickOf<uint8_t>({0x80, 0x90, 0x90, 0xB0});
        if (pick(4) > 0)
            packet.bytes[1] = pickOf<uint8_t>({60, 61, 62, 64}); // that have phrases
        return packet;
    }

    void prepareTransport(int32_t frameCount) {
        _packets.clear();
        for (int32_t count = pick(50) == 0 ? 10000 : pick(4); count > 0; --count)
            _packets.push_back(makePacket(frameCount));
        // Two blocks in three have a believable tempo, meter and resolution. Playing, cycling and
        // the cycle's ends are random either way, so a cycle may end before it starts.
        const bool isSane = pick(3) > 0;
        _transport.tempo = isSane ? 20 + pick(300) : pickNumber();
        _transport.meterNumerator = isSane ? 4 : static_cast<int32_t>(_random());
        _transport.meterDenominator = isSane ? 4 : static_cast<int32_t>(_random());
        _transport.isPlaying = pick(10) > 0;
        _transport.isOffline = pick(100) == 0;
        _transport.ticksPerQuarterNote = isSane ? 960000 : pickOf<uint32_t>({0, 1, 0xFFFFFFFF});
        // A sane position moves on by up to 19999 ticks from the last one, even if that was a wild
        // one. A wild one has the random number in its upper half, so its top bit makes the
        // position negative.
        _transport.tickPosition =
            isSane ? _transport.tickPosition + pick(20000) : static_cast<int64_t>(_random()) << 32;
        _transport.isCycling = pick(2) == 0;
        _transport.cycleStartTick = static_cast<int32_t>(_random());
        _transport.cycleEndTick = static_cast<int32_t>(_random());
        // Taken only when all packets are in, since push_back may move them. The pointer holds
        // until the next block clears the list.
        _transport.packets = _packets.data();
        _transport.packetCount = static_cast<int32_t>(_packets.size());
    }

    void render() {
        const int32_t frameCount = pick(200) == 0 ? 100000 : pickOf({0, 1, 1, 7, 64, 512, 2048, 2049});
        // An empty block still gets packets made as for one frame, so they may lie at offset 0 or
        // 1 where there are no frames at all.
        prepareTransport(std::max(frameCount, 1));
        const auto channelCount = static_cast<size_t>(_type.channelCount);
        const std::vector<float> silence(static_cast<size_t>(frameCount));
        SampleSound sound(channelCount, silence);
        // All inputs share one silent buffer, while each output has its own.
        const std::vector<const float*> inputs(channelCount, silence.data());
        std::vector<float*> outputs;
        for (std::vector<float>& channel : sound)
            outputs.push_back(channel.data());
        _process->render(inputs.data(), outputs.data(), frameCount);
        // A failed ASSERT only leaves this method; the loop in the test looks for fatal failures
        // and makes no more calls.
        for (const std::vector<float>& channel : sound)
            for (const float sample : channel)
                ASSERT_LE(std::abs(sample), 1.0f); // which no NaN is
    }

    // -- Controls

    void changeControl() { _process->setControlValue(pick(14) - 2, pick(2) ? pick(100) / 100.0 : pickNumber()); }

    void askForControl() {
        // Gives -2 to 11, so that numbers below zero are asked for too.
        const int32_t control = pick(14) - 2;
        _process->getControlId(control);
        _process->getControlNames(control);
        _process->isControlAutomatable(control);
        EXPECT_LE(std::abs(_process->getControlValue(control)), 1);
        // Filled with x, so that a zero found later must have been written by the plug-in. With
        // size 0 there is no room even for that.
        std::vector<char> text(static_cast<size_t>(pick(10)), 'x');
        _process->getControlText(control, pickNumber(), text.data(), static_cast<int32_t>(text.size()));
        EXPECT_TRUE(text.empty() || std::ranges::count(text, 0) > 0);
    }

    // -- States

    void storeState() {
        // In one case of four the size is not asked for, and the buffer is measured by the header
        // alone.
        int32_t size = PlugInProcess::chunkHeaderSize;
        if (pick(4) > 0)
            _process->getChunkSize(_type.productId, &size);
        std::vector<std::byte> state(static_cast<size_t>(pickOf({0, 1, size / 2, size, size, size, size + 100})));
        _process->getChunk(pick(10) == 0 ? static_cast<uint32_t>(_random()) : _type.productId, state.data(),
                           static_cast<int32_t>(state.size()));
        // What was stored may go straight back in, also when the buffer was too small for it or
        // the product was a wrong one.
        if (pick(2) == 0)
            setState(state);
    }

    void setState(const std::vector<std::byte>& state) {
        _process->setChunk(_type.productId, state.data(), static_cast<int32_t>(state.size()));
    }

    void setDamagedState() {
        std::vector<std::byte> state = _states[static_cast<size_t>(pick(static_cast<int32_t>(_states.size())))];
        // One to four bytes of the copy are overwritten first, while it surely has some; then it
        // may lose its end, down to nothing.
        for (int32_t count = 1 + pick(4); count > 0; --count)
            state[static_cast<size_t>(pick(static_cast<int32_t>(state.size())))] = static_cast<std::byte>(_random());
        if (pick(2) == 0)
            state.resize(static_cast<size_t>(pick(static_cast<int32_t>(state.size()))));
        setState(state);
    }

    // Opening and closing are drawn separately, so an editor may be opened twice or closed without
    // having been open.
    void useEditor() {
        int32_t width = 0, height = 0;
        _process->getEditorSize(&width, &height);
        if (pick(2) == 0)
            _process->openEditor(0);
        if (pick(2) == 0)
            _process->closeEditor();
    }

    std::mt19937 _random;
    std::span<const std::vector<std::byte>> _states;
    const PlugInType& _type;
    const double _sampleRate;
    PlugInTransport _transport;
    std::vector<PlugInMidiPacket> _packets;
    PlugInProcess* const _process;
};

// With --gtest_shuffle and --gtest_repeat each round brings other hosts.
TEST(HostileHost, GetsNothingButSound) {
    const ZKPoolScope pool;
    const SampleBeats recordings;
    SampleInstrument instrument;
    std::vector<std::vector<std::byte>> states;
    ZKFilePath* beats = recordings.writeBeats("beats.wav", 100);
    // The same instrument is saved after each key, so the states grow: 60, then 60 and 62, then
    // all three. A fourth one adds solo mode.
    for (const int32_t key : {60, 62, 64}) {
        instrument.getProgram()->setPhraseForKey(SampleBeats::newPhrase(beats), key);
        states.push_back(makeSessionState(instrument));
    }
    instrument.getProgram()->setVoiceMode(OVProgram::Solo);
    states.push_back(makeSessionState(instrument));

    const SamplePlugIn plugIn;
    // The factor keeps rounds apart: random seed 7 gives 7000 and 7001, random seed 8 gives 8000
    // and 8001. Each also makes a second host from its complement.
    const auto firstSeed = static_cast<uint32_t>(testing::UnitTest::GetInstance()->random_seed()) * 1000;
    for (uint32_t seed = firstSeed; seed < firstSeed + 2; ++seed) {
        // Names the seed in a failure, with which the same calls can be made again.
        SCOPED_TRACE(seed);
        HostileHost first(plugIn, states, seed);
        HostileHost second(plugIn, states, ~seed);
        for (int32_t call = 0; call < 150 && !testing::Test::HasFatalFailure(); ++call) {
            first.callSomething();
            second.callSomething();
        }
    }
}

} // namespace
