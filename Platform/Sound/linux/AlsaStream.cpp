#include "Platform/Sound/linux/AlsaSoundCard.h"

#include <algorithm>
#include <cerrno>

namespace platform {

namespace {

constexpr int halfCount = 2;

// The caller closes it.
int openWithoutWaiting(snd_pcm_t*& pcm, const std::string& address, snd_pcm_stream_t direction) {
    return snd_pcm_open(&pcm, address.c_str(), direction, SND_PCM_NONBLOCK);
}

unsigned toWholeHertz(double sampleRate) { return static_cast<unsigned>(std::clamp(sampleRate, 0.0, 1e6)); }

} // namespace

AlsaStream::~AlsaStream() {
    if (!_pcm)
        return;
    snd_pcm_drop(_pcm);
    snd_pcm_close(_pcm);
}

int AlsaStream::open(const AlsaDevice& device, snd_pcm_stream_t direction) {
    _isInput = direction == SND_PCM_STREAM_CAPTURE;
    if (const int error = readLimits(device, direction); error < 0)
        return error;
    // The library converts: the desktop's own sound may take interleaved samples only.
    const int error =
        openWithoutWaiting(_pcm, device.isOfDesktop ? "plug:default" : "plug" + device.address, direction);
    if (error >= 0)
        return snd_pcm_nonblock(_pcm, 0);
    _pcm = nullptr;
    _channelCount = 0;
    return error;
}

// The library would offer any number of channels, and mix them.
int AlsaStream::readLimits(const AlsaDevice& device, snd_pcm_stream_t direction) {
    constexpr unsigned desktopChannelCount = 2;
    snd_pcm_t* pcm = nullptr;
    if (const int error = openWithoutWaiting(pcm, device.isOfDesktop ? "default" : device.address, direction);
        error < 0)
        return error;
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    const int error = snd_pcm_hw_params_any(pcm, parameters);
    if (error >= 0) {
        unsigned channelCount = 0;
        snd_pcm_uframes_t smallest = 0;
        snd_pcm_uframes_t greatest = 0;
        int rounding = 0;
        snd_pcm_hw_params_get_channels_max(parameters, &channelCount);
        snd_pcm_hw_params_get_period_size_min(parameters, &smallest, &rounding);
        snd_pcm_hw_params_get_buffer_size_max(parameters, &greatest);
        constexpr snd_pcm_uframes_t mostFrames = 8192;
        _channelCount =
            static_cast<int>(device.isOfDesktop ? std::min(channelCount, desktopChannelCount) : channelCount);
        _smallestBuffer = static_cast<int>(std::min(smallest, mostFrames));
        _greatestBuffer = static_cast<int>(std::min(greatest / halfCount, mostFrames));
    }
    snd_pcm_close(pcm);
    return error;
}

bool AlsaStream::canRunAt(double sampleRate) const {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    return snd_pcm_hw_params_any(_pcm, parameters) >= 0 &&
           snd_pcm_hw_params_set_rate_resample(_pcm, parameters, 0) >= 0 &&
           snd_pcm_hw_params_test_rate(_pcm, parameters, toWholeHertz(sampleRate), 0) == 0;
}

int AlsaStream::prepare(int channelCount, double sampleRate, int frameCount) {
    snd_pcm_hw_params_t* parameters;
    snd_pcm_hw_params_alloca(&parameters);
    _frameCount = static_cast<snd_pcm_uframes_t>(frameCount);
    snd_pcm_uframes_t period = _frameCount;
    // PulseAudio does not say when more has come in than there is room for, and mixes it up.
    constexpr double longestHitch = 2; // seconds
    _capacity = _isInput ? static_cast<snd_pcm_uframes_t>(longestHitch * sampleRate) : halfCount * _frameCount;
    for (const auto& step : std::initializer_list<std::function<int()>>{
             [&] { return snd_pcm_hw_params_any(_pcm, parameters); },
             [&] { return snd_pcm_hw_params_set_rate_resample(_pcm, parameters, 0); },
             [&] { return snd_pcm_hw_params_set_access(_pcm, parameters, SND_PCM_ACCESS_RW_NONINTERLEAVED); },
             [&] { return snd_pcm_hw_params_set_format(_pcm, parameters, SND_PCM_FORMAT_FLOAT_LE); },
             [&] { return snd_pcm_hw_params_set_channels(_pcm, parameters, static_cast<unsigned>(channelCount)); },
             [&] { return snd_pcm_hw_params_set_rate(_pcm, parameters, toWholeHertz(sampleRate), 0); },
             [&] { return snd_pcm_hw_params_set_period_size_near(_pcm, parameters, &period, nullptr); },
             [&] { return snd_pcm_hw_params_set_buffer_size_near(_pcm, parameters, &_capacity); },
             [&] { return snd_pcm_hw_params(_pcm, parameters); }})
        if (const int error = step(); error < 0)
            return error;

    snd_pcm_sw_params_t* behaviour;
    snd_pcm_sw_params_alloca(&behaviour);
    snd_pcm_sw_params_current(_pcm, behaviour);
    snd_pcm_sw_params_set_avail_min(_pcm, behaviour, _frameCount);
    snd_pcm_sw_params_set_start_threshold(_pcm, behaviour, _capacity);

    _places.resize(static_cast<size_t>(channelCount));
    _samples.assign(static_cast<size_t>(channelCount) * halfCount * _frameCount, 0);
    for (size_t half = 0; half < halfCount; ++half) {
        _halves[half].clear();
        for (size_t channel = 0; channel < static_cast<size_t>(channelCount); ++channel)
            _halves[half].push_back(_samples.data() + (channel * halfCount + half) * _frameCount);
    }
    return snd_pcm_sw_params(_pcm, behaviour);
}

SoundCard::Channel AlsaStream::channel(int index) const {
    const auto halfOf = [&](size_t half) { return static_cast<std::byte*>(_halves[half][static_cast<size_t>(index)]); };
    return {cardFloat32LittleEndian, {halfOf(0), halfOf(1)}};
}

int AlsaStream::start() {
    snd_pcm_drop(_pcm);
    if (const int error = snd_pcm_prepare(_pcm); error < 0)
        return error;
    if (_isInput)
        return snd_pcm_start(_pcm);
    std::ranges::fill(_samples, 0.0f);
    for (snd_pcm_uframes_t written = 0; written < _capacity;) {
        const snd_pcm_sframes_t count =
            snd_pcm_writen(_pcm, _halves[0].data(), std::min(_frameCount, _capacity - written));
        if (count < 0)
            return static_cast<int>(count);
        written += static_cast<snd_pcm_uframes_t>(count);
    }
    return 0;
}

int AlsaStream::wait() {
    constexpr int longestTime = 1000; // milliseconds: so long no card is silent
    int result = snd_pcm_wait(_pcm, longestTime);
    if (result == 0) // or it was this program that was held up
        result = snd_pcm_wait(_pcm, longestTime);
    return result == 0 ? -ETIMEDOUT : std::min(result, 0);
}

int AlsaStream::read(int half) {
    const snd_pcm_sframes_t count = snd_pcm_readn(_pcm, _halves[static_cast<size_t>(half)].data(), _frameCount);
    return static_cast<int>(std::min<snd_pcm_sframes_t>(count, 0));
}

int AlsaStream::write(int half, int firstFrame) {
    const auto start = static_cast<snd_pcm_uframes_t>(firstFrame);
    std::ranges::transform(_halves[static_cast<size_t>(half)], _places.begin(),
                           [start](void* samples) { return static_cast<float*>(samples) + start; });
    const snd_pcm_sframes_t count = snd_pcm_writen(_pcm, _places.data(), _frameCount - start);
    return static_cast<int>(std::min<snd_pcm_sframes_t>(count, 0));
}

int AlsaStream::skip(int frameCount) {
    for (auto left = static_cast<snd_pcm_uframes_t>(frameCount); left > 0;) {
        const snd_pcm_sframes_t count = snd_pcm_readn(_pcm, _halves[0].data(), std::min(left, _frameCount));
        if (count < 0)
            return static_cast<int>(count);
        left -= static_cast<snd_pcm_uframes_t>(count);
    }
    return 0;
}

int AlsaStream::available() const { return static_cast<int>(std::max<snd_pcm_sframes_t>(snd_pcm_avail(_pcm), 0)); }

int AlsaStream::delay() const {
    snd_pcm_sframes_t frames = 0;
    return snd_pcm_delay(_pcm, &frames) < 0 ? 0 : static_cast<int>(std::clamp<snd_pcm_sframes_t>(frames, 0, 1 << 20));
}

bool AlsaStream::hasRunDry() const {
    // One of the desktops counts the frame that it is about to play, and another one answers an error.
    const snd_pcm_sframes_t room = snd_pcm_avail(_pcm);
    return room < 0 || room >= static_cast<snd_pcm_sframes_t>(_capacity) - 1;
}

} // namespace platform
