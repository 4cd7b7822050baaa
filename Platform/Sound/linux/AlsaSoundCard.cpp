#include "Platform/Sound/linux/AlsaSoundCard.h"

#include "Platform/Clock.h"
#include "Platform/Processes.h"

#include <algorithm>
#include <cerrno>
#include <utility>

namespace platform {

std::unique_ptr<AlsaSoundCard> AlsaSoundCard::open(const AlsaDevice& device, Error& error) {
    auto card = std::make_unique<AlsaSoundCard>();
    const int inputError = device.hasInput ? card->_input.open(device, SND_PCM_STREAM_CAPTURE) : 0;
    const int outputError = device.hasOutput ? card->_output.open(device, SND_PCM_STREAM_PLAYBACK) : 0;
    // Not every desktop has a microphone.
    const bool isUsable =
        device.isOfDesktop ? inputError >= 0 || outputError >= 0 : inputError >= 0 && outputError >= 0;
    if (isUsable)
        return card;
    const int number = inputError < 0 ? inputError : outputError;
    error = {number, snd_strerror(number)};
    return nullptr;
}

AlsaSoundCard::~AlsaSoundCard() {
    _isEnding = true;
    if (_thread)
        _thread.join();
}

// -- Setting up

std::optional<SoundCard::BufferSizes> AlsaSoundCard::bufferSizes() const {
    constexpr int usualSize = 512;
    int minimum = 1;
    int maximum = 8192;
    for (const AlsaStream* stream : {&_input, &_output})
        if (stream->isOpen()) {
            minimum = std::max(minimum, stream->smallestBuffer());
            maximum = std::min(maximum, stream->greatestBuffer());
        }
    if (minimum > maximum)
        return std::nullopt;
    return BufferSizes{minimum, maximum, std::clamp(usualSize, minimum, maximum), 1};
}

bool AlsaSoundCard::canRunAt(double sampleRate) const {
    return (!_input.isOpen() || _input.canRunAt(sampleRate)) && (!_output.isOpen() || _output.canRunAt(sampleRate));
}

// A card has no rate of its own before it is set up: one that refuses gets a usual one.
bool AlsaSoundCard::setSampleRate(double sampleRate) {
    const auto canRun = [this](double rate) { return canRunAt(rate); };
    constexpr std::array usualRates = {48000.0, 44100.0, 96000.0, 88200.0, 192000.0, 32000.0, 22050.0, 16000.0, 8000.0};
    if (canRunAt(sampleRate)) {
        _sampleRate = sampleRate;
        return true;
    }
    const auto usual = std::ranges::find_if(usualRates, canRun);
    _sampleRate = usual == usualRates.end() ? 0 : *usual;
    return false;
}

bool AlsaSoundCard::createBuffers(int inputCount, int outputCount, int frameCount, SoundCardClient& client) {
    _client = &client;
    _frameCount = frameCount;
    if (_input.isOpen() && _input.prepare(inputCount, _sampleRate, frameCount) < 0)
        return false;
    return !_output.isOpen() || _output.prepare(outputCount, _sampleRate, frameCount) >= 0;
}

SoundCard::Channel AlsaSoundCard::input(int index) const { return _input.channel(index); }

SoundCard::Channel AlsaSoundCard::output(int index) const { return _output.channel(index); }

// Cards have no windows of their own here: whatever mixer the user has installed shows them.
int AlsaSoundCard::showControlPanel() {
    for (const char* program : {"pavucontrol", "pavucontrol-qt", "qasmixer", "gnome-alsamixer", "alsamixergui"})
        if (Process::start({.program = program}))
            return 0;
    return ENOENT;
}

// -- Running

bool AlsaSoundCard::start() {
    if (startStreams() < 0)
        return false;
    _thread = Thread::start([this] {
        setCurrentThreadPriority(ThreadPriority::timeCritical);
        processUntilEnd();
    });
    return static_cast<bool>(_thread);
}

int AlsaSoundCard::startStreams() {
    if (const int error = _input.isOpen() ? _input.start() : 0; error < 0)
        return error;
    if (const int error = _output.isOpen() ? startOutput() : 0; error < 0)
        return error;
    const int frameCount = std::exchange(_lateFrames, 0); // that have come in while the output started
    _position += frameCount;
    return frameCount > 0 ? _input.skip(frameCount) : 0;
}

// The way through both streams is as long after each start.
int AlsaSoundCard::startOutput() {
    _isOutputLate = false;
    if (const int error = _sparedFrames > 0 ? _input.wait() : 0)
        return error;
    _bufferCount = 0;
    _lastSupplied = monotonicSeconds();
    if (const int error = _output.start(); error < 0)
        return error;
    _lateFrames = _input.isOpen() ? std::max(_input.available() - _sparedFrames, 0) : 0;
    return 0;
}

void AlsaSoundCard::processUntilEnd() {
    for (int half = 0; !_isEnding; half = 1 - half) {
        const int error = processBuffer(half);
        if (error == 0)
            continue;
        // Who came too late has lost some frames, and goes on. Everything else is the end of the card.
        _position += _frameCount;
        const bool wasLate = error == -EPIPE || error == -ESTRPIPE;
        if (!wasLate || startStreams() < 0)
            return _client->requestReset();
    }
}

int AlsaSoundCard::processBuffer(int half) {
    constexpr int settledBufferCount = 8;
    AlsaStream& leader = _input.isOpen() ? _input : _output;
    _waitsForInput = _input.isOpen() && _input.available() < _frameCount;
    if (_isOutputLate && (_waitsForInput || !_input.isOpen()))
        if (const int error = startOutput())
            return error;
    if (const int error = leader.wait())
        return error;
    if (const int error = _input.isOpen() ? _input.read(half) : 0)
        return error;
    _delays.add(_input.isOpen() ? _input.delay() : 0, _output.isOpen() ? _output.delay() : 0,
                _frameCount / _sampleRate);
    if (++_bufferCount == settledBufferCount || _measuresLatencies.exchange(false))
        _client->latenciesDidChange({_frameCount + _delays.input(), _delays.output()});
    _client->processHalf(half, _position);
    _position += _frameCount;
    return _output.isOpen() ? play(half) : 0;
}

// The input goes on while an output that was late starts anew: PulseAudio would take its time to give another one. All
// that has come in meanwhile is recorded, and what belongs to it is not heard: a song goes on in time, and so does who
// sings to it.
int AlsaSoundCard::play(int half) {
    const bool isStuck = isOutputStuck();
    if (isStuck && _isOutputLate) // a machine that is too slow to catch up goes on with what comes in now
        return -EPIPE;
    const int lateCount = std::min(_lateFrames, _frameCount);
    _lateFrames -= lateCount;
    if (_isOutputLate || lateCount == _frameCount)
        return 0;
    const int error = isStuck ? -EPIPE : _output.write(half, lateCount);
    if (error == -EPIPE) {
        _position += _frameCount;
        spareInput();
        _isOutputLate = true;
        _lastSupplied = monotonicSeconds();
        return 0;
    }
    if (error == 0 && _input.isOpen())
        noticeLateInput();
    return error;
}

// An input that comes in long blocks lets the output run dry between them, soon after each start, unless some of it is
// kept for that time. Hitches need no such delay, even if a busy machine has some of them in turn.
void AlsaSoundCard::spareInput() {
    constexpr int chanceCount = 3;
    const double soon = std::max(0.25 * _sampleRate, 12.0 * _frameCount);
    const double longestSpared = std::max(0.1 * _sampleRate, 2.0 * _frameCount);
    const bool wasSoon = _bufferCount * _frameCount < soon;
    _shortRunCount = wasSoon && _waitsForInput ? _shortRunCount + 1 : 0;
    if (_shortRunCount > chanceCount && _sparedFrames < longestSpared)
        _sparedFrames += _frameCount;
}

// The output may have been silent for a while without saying so. What came in meanwhile would delay all that follows.
void AlsaSoundCard::noticeLateInput() {
    constexpr int unevenBufferCount = 2; // for so long both may disagree at any time
    const int surplus = _input.available() - _output.available() - _sparedFrames;
    if (surplus <= unevenBufferCount * _frameCount)
        return;
    _lateFrames = surplus;
    _position += surplus;
}

// PulseAudio may come too late without saying so. From then on it plays nothing that it gets, until it starts anew.
bool AlsaSoundCard::isOutputStuck() {
    constexpr double longestSilence = 0.5; // seconds
    const double now = monotonicSeconds();
    if (!_output.hasRunDry())
        _lastSupplied = now;
    return now - _lastSupplied > longestSilence;
}

} // namespace platform
