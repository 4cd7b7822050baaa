#include "Orvo/Engine/OVVoice.h"

#include "Orvo/Engine/OVInstrument.h"
#include "Orvo/Engine/OVKeySettings.h"
#include "Orvo/Engine/OVPhrasePlayer.h"
#include "Orvo/Engine/OVProgram.h"
#include "ZKAudio/Effects/ZKSimpleLimiter.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"

#include <algorithm>
#include <span>
#include <utility>

ZK_DESCRIBE(OVVoice);

namespace {

/// In frames: what is rendered in one go, and how long a released key takes to fall silent.
constexpr int32_t sliceLength = 2048;
constexpr int32_t releaseLength = 64;

/// A file that the key is recorded into gets as many frames as are left to record. What the instrument's limiter would
/// bend when it is heard must not be clipped there.
void record(OVKeySettings& settings, float** buffers, int32_t frames) noexcept {
    int32_t left = settings.samplesToRecord;
    const int32_t count = std::min(left, frames);
    const auto soundFile = settings.recordingFile.read();
    if (count <= 0 || !*soundFile)
        return;
    for (float* samples : {buffers[0], buffers[1]})
        for (float& sample : std::span(samples, static_cast<size_t>(count)))
            sample = ZKAudioSoftLimit(sample, OVInstrument::kneeLevel);
    (*soundFile)->queueSamples(buffers, count);
    settings.samplesToRecord.compare_exchange_strong(left, left - count); // it may have been ended meanwhile
}

/// The outputs of the key: the first two, when it asks for such as are not there.
struct OutputPair {
    OutputPair(int32_t first, float** out, int32_t count) noexcept {
        if (first < 0 || first >= count - 1)
            first = 0;
        left = out[first];
        right = count > 1 ? out[first + 1] : nullptr;
    }
    float* left;
    float* right; ///< null for one output
};

void addSamples(const float* samples, float* out, int32_t count) noexcept {
    for (int32_t i = 0; i < count; ++i)
        out[i] += samples[i];
}

} // namespace

OVInstrument* OVVoice::getOwner() const { return static_cast<OVInstrument*>(getInstrument()); }

void OVVoice::unprepare() {
    kill();
    Inherited::unprepare();
}

// -- Notes

void OVVoice::startNote(int32_t key, int32_t velocity, int32_t offset) {
    const auto program = getOwner()->readProgram();
    const auto players = (*program)->readPlayers();
    _isOfEditor = getOwner()->isLastNoteOfEditor();
    _player = (*players)[static_cast<size_t>(key)].get(_isOfEditor);
    if (!_player)
        return;
    _velocityFactor = static_cast<float>(velocity) / 127;
    resetGains();
    _rest.next = Rest::length;
    _lastSamples = {};
    _fadeFramesLeft = releaseLength;
    _releaseLimiter.start(getOwner()->getSampleRate());
    _tempoFactor = _player->getSettings().tempoFactor;
    _beatFollower = {};
    _isRecorded = _isOfEditor && _player->getSettings().samplesToRecord > 0;
    _recordedTempo = _player->getParameters().playTempo;
    updateParameters();
    _player->start(_player->getSettings().startTime, OVPhrasePlayer::FirstTrack, &_parameters);
    Inherited::startNote(key, velocity, offset);
}

void OVVoice::kill() {
    if (isBeingRecorded())
        _player->getSettings().samplesToRecord = 0; // no other note goes on with it
    if (_player)
        _player->stop();
    _player = nullptr;
    _isRecorded = false;
    Inherited::kill();
}

bool OVVoice::isBeingRecorded() const noexcept {
    return _player && _isRecorded && _player->getSettings().samplesToRecord > 0;
}

void OVVoice::changePlayer(OVPhrasePlayer* player) noexcept {
    if (_player) {
        _rest.take(*_player);
        _player->stop();
    }
    _player = player;
}

// -- What moves

OVGainRamp::Gains OVVoice::findGains() const noexcept {
    const OVKeySettings& settings = _player->getSettings();
    const float keyGain = _velocityFactor * settings.gain * _movement.gainFactor;
    const float gain = std::clamp(keyGain, 0.0f, 2.0f) * getListeningGain();
    if (getOutputChannelCount() == 1)
        return {gain, gain};
    return OVGainRamp::Gains::create(gain, std::clamp(_movement.panOffset + settings.pan, -1.0f, 1.0f));
}

OVVoice::Movement OVVoice::findMovement() const noexcept {
    const OVInstrument& instrument = *getOwner();
    const int32_t key = _player->getSettings().key;
    return {.hostTempo = instrument.getHostTempo(),
            .isTempoChosen = instrument.isTempoChosen(),
            .gainFactor = instrument.computeGainFactor(key),
            .panOffset = instrument.computePanOffset(key),
            .pitchFactor = instrument.computePitchFactor(key),
            .formantFactor = instrument.computeFormantFactor(key)};
}

void OVVoice::followProgram() noexcept {
    _program = *getOwner()->readProgram();
    _movement = findMovement();
}

// In another program the parameters have other values and move other things: a note that is held stays as it is.
void OVVoice::updateMovement() noexcept {
    const Movement movement = findMovement();
    if (*getOwner()->readProgram() == _program) // it may have changed while they were found
        _movement = movement;
    else
        _program = nullptr;
}

void OVVoice::resetGains() noexcept {
    followProgram();
    _gains.set(findGains());
}

void OVVoice::followHostTempo(double tempo) noexcept {
    if (!_movement.isTempoChosen)
        _movement.hostTempo = tempo;
}

/// The phrase plays from the first frame up to the end.
void OVVoice::followBeat(int32_t first, int32_t end) noexcept {
    const auto countBeats = [minute = 60 * getOwner()->getSampleRate()](int32_t frames, double tempo) {
        return frames / minute * tempo;
    };
    std::optional<double> hostBeat = _hostTime.beat;
    if (hostBeat)
        *hostBeat += countBeats(first, _hostTime.tempo);
    if (!hostBeat && !_player->getCycle().loops) {
        _beatFollower = {}; // only loops come back to the beat: others go on from where the host starts
        return;
    }
    const double beatCount = countBeats(end - first, _movement.hostTempo);
    if (_hostTime.isFollowed && !_movement.isTempoChosen)
        _beatFollower.follow(hostBeat, beatCount);
    else
        _beatFollower.stray(hostBeat, beatCount, countBeats(end - first, _hostTime.tempo));
    const double jump = _beatFollower.getJump();
    if (jump == 0 || isBeingRecorded())
        return;
    const double beatLength = 60 / _player->getParameters().baseTempo * _tempoFactor;
    const double progress = _player->getProgress() + jump * beatLength;
    moveLoop(progress < 0 ? progress + beatLength : progress); // it has only just begun
}

/// A loop that went on from where it is would be beside the beat until its key is pressed again.
void OVVoice::followTempoFactor() noexcept {
    const double factor = _player->getSettings().tempoFactor;
    if (factor == _tempoFactor || isBeingRecorded())
        return;
    const double change = factor / std::exchange(_tempoFactor, factor);
    moveLoop(_player->getProgress() * change);
}

void OVVoice::moveLoop(double progress) noexcept {
    const OVPhrasePlayer::Cycle cycle = _player->getCycle();
    if (!cycle.loops || !_player->canRepeat(cycle) || !(progress >= 0))
        return;
    _rest.take(*_player);
    _player->setProgress(progress);
}

void OVVoice::updateParameters() noexcept {
    const SXPlayParameters& phrase = _player->getParameters();
    _parameters = phrase;
    _parameters.pitch = std::clamp(_movement.pitchFactor, 0.0f, 2.0f) * phrase.pitch;
    _parameters.formant = std::clamp(_movement.formantFactor, 0.0f, 4.0f) * phrase.formant;
    _player->setPlayTempo(findPlayTempo());
}

// The phrase's own play tempo is the editing side's, which may still be timing notes to a tempo that the host has left.
double OVVoice::findPlayTempo() const noexcept {
    if (isBeingRecorded()) // its length was counted at that tempo
        return _recordedTempo;
    return _movement.hostTempo / _player->getParameters().baseTempo * _tempoFactor * _beatFollower.getFactor();
}

// -- Sound

void OVVoice::process(float** in, float** out, int32_t frames) {
    if (!_player || frames <= 0)
        return;
    const int32_t first = std::clamp(takeStartOffset(), 0, frames - 1);
    updateMovement();
    followBeat(first, frames);
    followTempoFactor();
    updateParameters();
    if (!isReleased())
        return render(out, first, frames, frames);
    // Hosts cut buffers short where their loops end: what is left of the fade sounds in the next ones.
    const int32_t fadeStart = std::clamp(takeNoteOffOffset(), first, frames);
    render(out, first, std::min(fadeStart + _fadeFramesLeft, frames), fadeStart);
    if (_fadeFramesLeft == 0)
        kill();
}

void OVVoice::render(float** out, int32_t first, int32_t end, int32_t fadeStart) noexcept {
    alignas(32) float left[sliceLength];
    alignas(32) float right[sliceLength];
    float* buffers[] = {left, right};
    if (_player) {
        _outputChannel = _player->getSettings().outputChannel;
        _gains.approach(findGains());
    }
    const OutputPair outputs(_outputChannel, out, getOutputChannelCount());
    // What is let go on a beat does not begin there, neither a loop nor a sound, though host and phrase may count a
    // little apart.
    const int32_t lastStart = isReleased() ? fadeStart - releaseLength : end;
    for (int32_t frame = first; frame < end; frame += sliceLength) {
        const int32_t count = std::min(end - frame, sliceLength);
        std::fill_n(left, count, 0.0f);
        std::fill_n(right, count, 0.0f);
        renderPhrase(buffers, count, lastStart - frame);
        const int32_t heldCount = std::clamp(lastStart - frame, 0, count);
        _releaseLimiter.listen(left, right, heldCount);
        _releaseLimiter.limit(left + heldCount, right + heldCount, count - heldCount);
        _gains.apply(left, right, count);
        for (int32_t i = std::max(fadeStart - frame, 0); i < count; ++i) {
            const float gain = static_cast<float>(_fadeFramesLeft--) / releaseLength;
            left[i] *= gain;
            right[i] *= gain;
        }
        addSamples(left, outputs.left + frame, count);
        if (outputs.right)
            addSamples(right, outputs.right + frame, count);
        if (_isRecorded)
            record(_player->getSettings(), buffers, count);
    }
}

// Cycle by cycle. From the last start on no round begins.
void OVVoice::renderPhrase(float** out, int32_t frames, int32_t lastStart) noexcept {
    for (int32_t frame = 0; frame < frames;) {
        float* buffers[] = {out[0] + frame, out[1] + frame};
        int32_t count = frames - frame;
        if (_player) {
            const OVPhrasePlayer::Cycle cycle = _player->getCycle();
            if (cycle.loops || endsWithCycle())
                count = std::min(count, _player->countFramesToEnd(cycle));
            if (count == 0 && frame >= lastStart)
                return fadeLastSamples(out, frame, frames);
            if (count == 0) {
                phraseDidWrap();
                continue;
            }
            _player->render(buffers, count);
        }
        _rest.add(buffers, count);
        frame += count;
        _lastSamples = {out[0][frame - 1], out[1][frame - 1]};
    }
}

// Silence would be a step.
void OVVoice::fadeLastSamples(float** out, int32_t first, int32_t end) noexcept {
    constexpr float decay = 0.95f;
    for (size_t channel = 0; channel < _lastSamples.size(); ++channel)
        for (int32_t frame = first; frame < end; ++frame)
            out[channel][frame] = _lastSamples[channel] *= decay;
}

void OVVoice::phraseDidWrap() noexcept {
    _rest.take(*_player);
    _player->goRound();
}

void OVVoice::Rest::take(OVPhrasePlayer& player) noexcept {
    std::fill_n(left, length, 0.0f);
    std::fill_n(right, length, 0.0f);
    float* buffers[] = {left, right};
    player.renderAhead(buffers, length);
    for (int32_t i = 0; i < length; ++i) {
        const float gain = 1 - static_cast<float>(i) / length; // what follows begins at 0
        left[i] *= gain;
        right[i] *= gain;
    }
    next = 0;
}

void OVVoice::Rest::add(float** out, int32_t frames) noexcept {
    const int32_t count = std::min(length - next, frames);
    addSamples(left + next, out[0], count);
    addSamples(right + next, out[1], count);
    next += count;
}
