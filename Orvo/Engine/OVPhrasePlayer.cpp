/*
 * Plays a phrase for voices, with a position and a loop of its own. The editing side creates a
 * player, prepares its processors and lets it follow edits; the audio thread starts it, renders
 * buffer by buffer and stops it. `render` only moves forward: the loop's end is up to
 * `countFramesToEnd` and `goRound`. A player that is let go while it sounds waits in a list until
 * a later `collect` finds it silent.
 */
#include "Orvo/Engine/OVPhrasePlayer.h"

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Playing/SXPlayParameters.h"
#include "Common/Model/Playing/SXSonopticProcessor.h"
#include "Orvo/Engine/OVKeySettings.h"
#include "ZKAudio/Processing/ZKAudioTimeStamp.h"
#include "ZKAudio/Time/ZKAudioTimeManager.h"
#include "ZKFoundation/Collections/ZKList.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

/// In seconds of the phrase, and in frames.
constexpr double shortestCycle = 0.01;
constexpr double shortestCycleFrames = 100;

double getSongTime(const ZKAudioTimeStamp* timeStamp) {
    return timeStamp && timeStamp->isSongTimeValid() ? timeStamp->getSongTime() : 0;
}

/// Nobody can start them any more, but they have not come to their end yet.
std::vector<OVPhrasePlayer*>& getLastNotes() {
    // Allocated and never freed, so that players let go at the end of the process still find the
    // list.
    static auto* const players = new std::vector<OVPhrasePlayer*>;
    return *players;
}

} // namespace

// -- Life

std::shared_ptr<OVPhrasePlayer> OVPhrasePlayer::create(SXArrangement* phrase, std::shared_ptr<OVKeySettings> settings) {
    // With `letGo` as the deleter, the last reference does not delete a player that a voice still
    // uses.
    return {new OVPhrasePlayer(phrase, std::move(settings)), letGo};
}

std::shared_ptr<OVPhrasePlayer> OVPhrasePlayer::createBeside(std::shared_ptr<OVPhrasePlayer> original) {
    return {new OVPhrasePlayer(std::move(original)), letGo};
}

void OVPhrasePlayer::letGo(OVPhrasePlayer* player) {
    getLastNotes().push_back(player);
    collect();
}

void OVPhrasePlayer::collect() {
    std::vector<OVPhrasePlayer*>& players = getLastNotes();
    const auto ended = std::partition(players.begin(), players.end(), [](auto* player) { return player->isPlaying(); });
    // The silent players leave the shared list before any is deleted. Deleting one made by
    // `createBeside` may drop the last reference to its original, which comes back here through
    // `letGo` and changes that list.
    const std::vector<OVPhrasePlayer*> freed(ended, players.end());
    players.erase(ended, players.end());
    for (const OVPhrasePlayer* player : freed) // which may let go of others
        delete player;
}

OVPhrasePlayer::OVPhrasePlayer(SXArrangement* phrase, std::shared_ptr<OVKeySettings> settings)
    : _phrase(phrase), _parameters(phrase->getPlayParameters()), _settings(std::move(settings)),
      _timeManager(ZKNew<ZKAudioTimeManager>()), _timeStamp(ZKAudioTimeStamp::createWithSongTime(0)) {
    // `render` sets this same stamp before each buffer, which tells the processors where they are.
    _timeManager->setCurrentTimeStamp(_timeStamp);
    for (SXTrack* track : ZKEach<SXTrack>(phrase->getTracks())) {
        track->rebuildPlayChain(); // a phrase that was decoded has none
        _processors.emplace_back(track->getProcessor());
        // Takes the place of the default time manager, by which `isPlayed` knows a phrase that has
        // a player.
        _processors.back()->setTimeManagerForSegments(_timeManager);
    }
}

// Shares the phrase, the parameters and the settings, but has its own processors and time manager,
// so that its position is independent. Holding the original keeps the phrase from being released
// too early.
OVPhrasePlayer::OVPhrasePlayer(std::shared_ptr<OVPhrasePlayer> original)
    : _original(std::move(original)), _phrase(_original->_phrase), _parameters(_original->_parameters),
      _settings(_original->_settings), _timeManager(ZKNew<ZKAudioTimeManager>()),
      _timeStamp(ZKAudioTimeStamp::createWithSongTime(0)) {
    _timeManager->setCurrentTimeStamp(_timeStamp);
    followLoop(); // before there are sounds, which are to have it in memory
    for (SXSonopticProcessor* processor : _original->_processors) {
        _processors.emplace_back(ZKNew<SXSonopticProcessor>());
        _processors.back()->setPlayParameters(_parameters);
        _processors.back()->setTimeManagerForSegments(_timeManager);
        processor->setTwin(_processors.back());
    }
}

OVPhrasePlayer::~OVPhrasePlayer() {
    for (SXSonopticProcessor* processor : _processors) {
        processor->stop();
        processor->setTimeManagerForSegments(nullptr);
    }
    // Only the original releases the phrase. One beside it takes its processors away from the
    // original's, which would otherwise still have them as twins.
    if (!_original)
        _phrase->releaseResources();
    else
        for (SXSonopticProcessor* processor : _original->_processors)
            processor->setTwin(nullptr);
}

bool OVPhrasePlayer::isPlayed(SXArrangement* phrase) {
    const SXTrack* track = phrase->getTrackAtIndex(0);
    return track && track->getProcessor()->getTimeManager() != ZKAudioTimeManager::getDefaultTimeManager();
}

// -- Editing side

void OVPhrasePlayer::prepare(double sampleRate, int32_t channelFormat, int32_t bufferSize) {
    // `getStep` divides by the rate, so this comes before any rendering. Processors that already
    // run with the same three values go on undisturbed; others are stopped for the change.
    _sampleRate = sampleRate;
    for (SXSonopticProcessor* processor : _processors) {
        if (processor->isRunning() && processor->getSampleRate() == sampleRate &&
            processor->getOutputChannelFormat() == channelFormat && processor->getBufferSize() == bufferSize)
            continue;
        processor->stop();
        processor->setSampleRate(sampleRate);
        processor->setOutputChannelFormat(channelFormat);
        processor->setBufferSize(bufferSize);
        processor->run();
    }
}

void OVPhrasePlayer::follow(ZKAudioTimeStamp* startTime) {
    _timeManager->locate(startTime, nullptr);
    followLoop();
    _phrase->syncPlaySegments(startTime);
}

void OVPhrasePlayer::followLoop() {
    _timeManager->setCycleRange(ZKAudioTimeStamp::createWithSongTime(_phrase->getArrPlayRangeStartPos()),
                                ZKAudioTimeStamp::createWithSongTime(_phrase->getArrPlayRangeEndPos()));
    _timeManager->setCycleMode(_phrase->getArrLoopMode() ? 1 : 0);
}

std::optional<double> OVPhrasePlayer::getPlayTime() const {
    return isPlaying() ? std::optional<double>(_songTime) : std::nullopt;
}

// -- Audio thread

void OVPhrasePlayer::start(double time, Tracks tracks, const SXPlayParameters* parameters) noexcept {
    // Without `AllTracks` only the first track sounds, and a phrase without tracks has none to
    // play. Parameters and reset still go to all processors.
    _playedTrackCount = tracks == AllTracks ? _processors.size() : std::min<size_t>(_processors.size(), 1);
    for (SXSonopticProcessor* processor : _processors)
        processor->setVoiceParameters(parameters);
    resetProcessors();
    _songTime = _startTime = time;
    _progress = 0;
    ++_voiceCount;
    _timeManager->setIsPlaying(true);
}

void OVPhrasePlayer::stop() noexcept {
    for (SXSonopticProcessor* processor : _processors)
        processor->setVoiceParameters(nullptr);
    _timeManager->setIsPlaying(false);
    // Has to be the last step: when the count is back at 0, `collect` on the editing side may
    // delete the player.
    --_voiceCount; // from now on it may be gone
}

void OVPhrasePlayer::resetProcessors() noexcept {
    for (SXSonopticProcessor* processor : _processors)
        processor->reset();
}

/// The seconds of the phrase in one frame.
double OVPhrasePlayer::getStep() const noexcept { return _playTempo.value_or(_parameters->playTempo) / _sampleRate; }

void OVPhrasePlayer::render(float** out, int32_t frames) noexcept {
    const double songTime = _songTime;
    // At 48000 Hz and a play tempo of 1, 480 frames are 0.01 seconds of the phrase; at 0.5 they
    // are 0.005.
    const double duration = frames * getStep();
    _timeStamp->setSongTime(songTime);
    _timeManager->setReferenceTime(duration);
    for (size_t track = 0; track < _playedTrackCount; ++track)
        _processors[track]->process(out, out, frames);
    _songTime = songTime + duration;
    _progress += duration;
}

// Puts the position back, so that the next `render` begins at the same place. The processors are
// not reset and keep what they have gone through.
void OVPhrasePlayer::renderAhead(float** out, int32_t frames) noexcept {
    const double songTime = _songTime;
    const double progress = _progress;
    render(out, frames);
    _songTime = songTime;
    _progress = progress;
}

// -- The cycle

OVPhrasePlayer::Cycle OVPhrasePlayer::getCycle() const noexcept {
    const auto setup = _timeManager->readSetup();
    return {getSongTime(setup->cycleStart), getSongTime(setup->cycleEnd), setup->cycleMode == 1};
}

// Both limits count: at 48000 Hz and tempo 1, 0.01 seconds are 480 frames and decide; at 8000 Hz
// they are only 80, so the loop has to be longer than 100 frames, or 0.0125 seconds.
bool OVPhrasePlayer::canRepeat(const Cycle& cycle) const noexcept {
    const double step = getStep();
    const double length = cycle.end - cycle.start;
    return step > 0 && length > shortestCycle && length > shortestCycleFrames * step;
}

int32_t OVPhrasePlayer::countFramesToEnd(const Cycle& cycle) const noexcept {
    constexpr int32_t endless = std::numeric_limits<int32_t>::max();
    if (!canRepeat(cycle))
        return endless;
    // Rounded up, so that the position has reached the end after that many frames: 0.5 seconds at
    // 48000 Hz and tempo 1 give 24000. Past the end it is 0. The comparison comes before the cast,
    // which is undefined for a double beyond the range of an int.
    const double count = std::ceil((cycle.end - _songTime) / getStep());
    return count < endless ? static_cast<int32_t>(std::max(count, 0.0)) : endless;
}

void OVPhrasePlayer::goRound() noexcept {
    const Cycle cycle = getCycle();
    const double length = cycle.end - cycle.start;
    // Keeps what went beyond the end: in a loop from 2 to 6, 6.5 becomes 2.5, and 11 becomes 3. A
    // position before the end goes to the loop's start.
    _songTime = cycle.start + std::fmod(std::max(_songTime - cycle.end, 0.0), length);
    resetProcessors();
}

// The progress counts on from the start through all rounds, while the song time is folded into the
// loop: started at 1 with a loop from 2 to 6, a progress of 7 gives 8, which becomes 4. Either way
// the processors are reset, since the position jumps.
void OVPhrasePlayer::setProgress(double progress) noexcept {
    _progress = progress;
    _songTime = _startTime + progress;
    if (_songTime < getCycle().end)
        resetProcessors();
    else
        goRound();
}
