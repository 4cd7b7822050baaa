/*
 * Simulates sound cards in memory. A device holds the settings and counters that outlast each
 * opening, and points to its card object while one is open. The card reads the settings anew at
 * each call, so a change shows at once, but the size of its buffers stays as createBuffers() made
 * it. Sound moves only inside run(), which needs createBuffers() and then start() to have been
 * called: the inputs are filled, the client processes one half, the outputs are heard, and the
 * halves change places.
 */
#include "Platform/Sound/memory/MemorySoundCards.h"

#include <algorithm>

namespace platform {

namespace {

// Bytes in one sample. Types whose numbers differ by a multiple of 16 share a size, and whatever
// is not listed takes 4 bytes.
size_t sizeOf(int32_t sampleType) {
    switch (sampleType % 16) {
    case cardInt16BigEndian: return 2;
    case cardInt24BigEndian: return 3;
    case cardFloat64BigEndian: return 8;
    default: return 4;
    }
}

} // namespace

// Shared by the list of devices and an open card, so that the card can still reach its settings
// after it was unplugged.
struct MemorySoundCards::Device {
    std::string name;
    Setup setup;
    int openingCount = 0;
    int panelCount = 0;
    // Not owned: the card enters itself here when it is made, and clears this when it is
    // destroyed.
    Card* card = nullptr; ///< while it is open
};

class MemorySoundCards::Card final : public SoundCard {
public:
    explicit Card(std::shared_ptr<Device> device) : _device(std::move(device)) { _device->card = this; }
    ~Card() override { _device->card = nullptr; }

    int inputCount() const override { return setup().inputCount; }
    int outputCount() const override { return setup().outputCount; }
    std::optional<BufferSizes> bufferSizes() const override { return setup().bufferSizes; }
    bool canRunAt(double sampleRate) const override {
        return std::ranges::find(setup().sampleRates, sampleRate) != setup().sampleRates.end();
    }
    double sampleRate() const override { return setup().sampleRate; }
    // A rate that is not in the list changes nothing and answers false.
    bool setSampleRate(double sampleRate) override {
        if (canRunAt(sampleRate))
            setup().sampleRate = sampleRate;
        return canRunAt(sampleRate);
    }

    bool createBuffers(int inputCount, int outputCount, int frameCount, SoundCardClient& client) override {
        _client = &client;
        // Each channel gets both halves in one block: 64 frames of 4 bytes make halves of 256
        // bytes in a buffer of 512.
        _halfSize = static_cast<size_t>(frameCount) * sizeOf(setup().sampleType);
        _frameCount = frameCount;
        _inputs.assign(static_cast<size_t>(inputCount), std::vector<std::byte>(2 * _halfSize));
        _outputs.assign(static_cast<size_t>(outputCount), std::vector<std::byte>(2 * _halfSize));
        return setup().givesBuffers;
    }
    Channel input(int index) const override { return channelOf(_inputs, index); }
    Channel output(int index) const override { return channelOf(_outputs, index); }
    std::optional<SoundCardLatencies> latencies() const override { return setup().latencies; }
    void measureLatencies() override {
        if (setup().latencies)
            _client->latenciesDidChange(*setup().latencies);
    }
    bool start() override { return _isRunning = setup().starts; }
    int showControlPanel() override {
        ++_device->panelCount;
        return setup().panelError;
    }

    SoundCardClient* client() const { return _client; }
    void stop() { _isRunning = false; }

    // The position given to the client is that of the buffer's first frame, so it moves on only
    // afterwards. With 64 frames from position 0, three calls pass half 0 at 0, half 1 at 64 and
    // half 0 at 128.
    void processBuffer() {
        if (!_isRunning)
            return;
        const size_t offset = static_cast<size_t>(_half) * _halfSize;
        for (size_t index = 0; setup().play && index < _inputs.size(); ++index)
            setup().play(static_cast<int>(index), std::span(_inputs[index]).subspan(offset, _halfSize));
        _client->processHalf(_half, setup().position);
        for (size_t index = 0; setup().hear && index < _outputs.size(); ++index)
            setup().hear(static_cast<int>(index), std::span(_outputs[index]).subspan(offset, _halfSize));
        if (setup().position)
            *setup().position += _frameCount;
        _half = 1 - _half;
    }

private:
    using Buffers = std::vector<std::vector<std::byte>>;

    Setup& setup() const { return _device->setup; }
    Channel channelOf(const Buffers& buffers, int index) const {
        auto* bytes = const_cast<std::byte*>(buffers[static_cast<size_t>(index)].data());
        return {setup().sampleType, {bytes, bytes + _halfSize}};
    }

    const std::shared_ptr<Device> _device;
    SoundCardClient* _client = nullptr;
    size_t _halfSize = 0; ///< in bytes
    int _frameCount = 0;
    Buffers _inputs;
    Buffers _outputs;
    int _half = 0;
    bool _isRunning = false;
};

MemorySoundCards::MemorySoundCards() = default;

MemorySoundCards::~MemorySoundCards() = default;

MemorySoundCards::Device* MemorySoundCards::find(const std::string& name) const {
    const auto found = std::ranges::find(_devices, name, &Device::name);
    return found == _devices.end() ? nullptr : found->get();
}

MemorySoundCards::Setup& MemorySoundCards::plugIn(const std::string& name) {
    // Each device has its own place on the heap, so the returned settings stay where they are when
    // further devices are plugged in.
    _devices.push_back(std::make_shared<Device>(Device{.name = name}));
    return _devices.back()->setup;
}

void MemorySoundCards::unplug(const std::string& name) {
    const auto found = std::ranges::find(_devices, name, &Device::name);
    if (found == _devices.end())
        return;
    // Keeps the device alive after it has left the list, also if the client closes the card during
    // the reset. The card is stopped first, so no buffer is processed any more.
    const std::shared_ptr<Device> device = *found;
    _devices.erase(found);
    if (!device->card)
        return;
    device->card->stop();
    device->card->client()->requestReset();
}

bool MemorySoundCards::isOpen(const std::string& name) const { return find(name) && find(name)->card; }

int MemorySoundCards::openingCount(const std::string& name) const { return find(name)->openingCount; }

int MemorySoundCards::panelCount(const std::string& name) const { return find(name)->panelCount; }

void MemorySoundCards::run(const std::string& name, int bufferCount) {
    // Asks before each buffer, so the run ends early once the card is closed or unplugged.
    for (; bufferCount > 0 && isOpen(name); --bufferCount)
        find(name)->card->processBuffer();
}

// The card must be open and have its client from createBuffers().
void MemorySoundCards::requestReset(const std::string& name) { find(name)->card->client()->requestReset(); }

void MemorySoundCards::changeLatencies(const std::string& name, SoundCardLatencies latencies) {
    find(name)->setup.latencies = latencies;
    find(name)->card->client()->latenciesDidChange(latencies);
}

std::vector<std::string> MemorySoundCards::names() {
    std::vector<std::string> names;
    for (const std::shared_ptr<Device>& device : _devices)
        names.push_back(device->name);
    return names;
}

std::unique_ptr<SoundCard> MemorySoundCards::open(const std::string& name, SoundCard::Error& error) {
    const auto found = std::ranges::find(_devices, name, &Device::name);
    if (found == _devices.end())
        return nullptr;
    // Failed attempts count too, but not those for an unknown name, which also leave the error
    // untouched.
    ++(*found)->openingCount;
    error = (*found)->setup.error;
    return error.number == 0 ? std::make_unique<Card>(*found) : nullptr;
}

} // namespace platform
