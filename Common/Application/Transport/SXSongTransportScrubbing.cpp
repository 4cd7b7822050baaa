// The user moves the song by hand: with the pointer, or with the wheel of a control surface.

#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Playing/SXPlaySettings.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace {

ZKAudioTimeManager* getTimeManager() { return ZKAudioTimeManager::getDefaultTimeManager(); }

} // namespace

// The start place is not given here: audioTimeManagerWillStartPlaying() takes it from the scrub
// target, so the target has to be set before this call.
void SXSongTransport::startScrubbing() { startPlayingWithMode(ZKAudioTimeManager::Scrubbing); }

// Ordinary playback goes on untouched, also while the wheel has taken hold of it through
// setScrubbing().
void SXSongTransport::stopScrubbing() {
    if (getTimeManager()->isScrubbing())
        stopPlaying();
}

// This asks for the flag that setScrubbing() sets during ordinary playback. It is not the same
// question as the time manager's own isScrubbing(), which tells of the mode that startScrubbing()
// asks for.
bool SXSongTransport::isScrubbing() const { return SXPlaySettings::get().drivesPosition; }

void SXSongTransport::setScrubbing(bool scrubs) {
    if (!getTimeManager()->isPlaying())
        return;
    // The target is put where the song is now before the flag lets it drive the position; in the
    // other order the song could jump to an old target.
    if (scrubs)
        setScrubTarget(getPlayingSongTime());
    SXPlaySettings::get().drivesPosition = scrubs;
}

void SXSongTransport::setScrubTarget(double time) { _songClock.setScrubTarget(time); }

void SXSongTransport::moveScrubTarget(double difference) { setScrubTarget(_songClock.getScrubTarget() + difference); }

void SXSongTransport::toggleScrubPlayback() {
    if (isRecordingSound())
        return;
    // This is read before stopPlaying(), since stopping makes the transport forget its play modes.
    // A scrub playback is thereby only ended, while ordinary playback is stopped and replaced by
    // scrubbing at the current position.
    const bool scrubs = getTimeManager()->isScrubbing();
    if (getTimeManager()->isPlaying())
        stopPlaying();
    const SXArrangement* arrangement = getArrangement();
    if (scrubs || !arrangement)
        return;
    setScrubTarget(arrangement->getArrCurrentPos());
    startScrubbing();
}

// -- The wheel

namespace {

// The middle one of three without sorting: for 1, 9 and 4 the inner terms are 1 and min(9, 4) = 4,
// and the greater of them is 4.
float getMedian(const std::array<float, 3>& values) {
    return std::max(std::min(values[0], values[1]), std::min(std::max(values[0], values[1]), values[2]));
}

} // namespace

/// Seconds of the song; nothing for a step that comes too soon after the last one. Fast steps count for more.
std::optional<double> SXScrubbing::takeWheelSteps(int32_t steps, double systemTime, double scale) {
    constexpr double shortestInterval = 0.01;
    constexpr double longestInterval = 0.3; // then a new movement begins
    constexpr double mostSteps = 20;
    constexpr double slowestSpeed = 0.2;
    const double interval = systemTime - jogTime;
    // A refused step leaves jogTime alone, so the interval grows until a later step is accepted;
    // the refused steps themselves are not added up. The check also keeps zero and negative
    // intervals out of the division below.
    if (interval < shortestInterval)
        return std::nullopt;
    if (interval > longestInterval)
        jogSmoothing = 1;
    // The root flattens big steps, and a fifth of it is mixed into the old value: 4 steps after a
    // rest give 0.2 * 2 + 0.8 * 1 = 1.2. More than 20 steps count as 20.
    jogSmoothing = 0.2 * std::sqrt(std::min(std::abs(static_cast<double>(steps)), mostSteps)) + 0.8 * jogSmoothing;
    jogTime = systemTime;

    double speed = jogSmoothing / interval / scale;
    // The root stays that of this step, even when the median replaces speed below. The scale must
    // be above zero, or there is no real root.
    const double root = std::sqrt(speed);
    // Slow steps start the count again, so each of them acts with its own speed and direction
    // instead of the median.
    if (speed < slowestSpeed)
        jogCount = 0;
    double sign = steps > 0 ? 1 : -1;
    const auto place = static_cast<size_t>(jogCount % 3);
    jogSpeeds[place] = static_cast<float>(speed);
    jogSigns[place] = static_cast<float>(sign);
    // A single odd step is not heard.
    if (++jogCount > 2) {
        // From the third quick step on the median rules: signs of 1, 1 and -1 still give 1, so one
        // reversed step moves the song on in the old direction.
        speed = getMedian(jogSpeeds);
        sign = getMedian(jogSigns);
    }
    // Two laws are blended. At a root of 1 the share is 0 and the song moves by the interval
    // itself, as in normal playing. From a root of 2 upwards, or 0.5 downwards, only the squared
    // speed counts: smoothing 1.5, interval 0.025 and scale 15 give speed 4, and so 16 * 1.5 / 15
    // = 1.6 seconds.
    const double distance = (root >= 1 ? root : 1 / root) - 1;
    const double share = root < 1 ? std::min(distance, 1.0) : distance;
    return sign * (std::max(0.0, 1 - share) * interval * root + share * speed * speed * jogSmoothing / scale);
}

void SXSongTransport::jogScrub(int32_t steps, double systemTime, double scale) {
    // The wheel's state is brought up to date before the checks, so it keeps up also while
    // recording or exporting forbids any movement.
    const std::optional<double> difference = _scrubbing.takeWheelSteps(steps, systemTime, scale);
    if (!difference || isRecordingSound() || isExporting())
        return;
    ZKAudioTimeManager* timeManager = getTimeManager();
    if (!timeManager->isPlaying())
        return moveCurrentPosition(*difference);
    if (timeManager->getSyncMode() == ZKAudioTimeManager::Scrubbing || isScrubbing())
        return moveScrubTarget(*difference);
    // The step that takes hold of a playing song moves nothing yet; the next ones arrive at
    // moveScrubTarget() above. One repeating timer then watches for the wheel to rest.
    setScrubbing(true);
    if (!_scrubbing.jogTimer)
        _scrubbing.jogTimer = ZKTimer::scheduledTimerWithFunction(
            [](void* transport) { static_cast<SXSongTransport*>(transport)->jogScrubTimeout(); }, this, 0.05, true);
}

// A control that stands at its end still says to which side.
void SXSongTransport::scrubWithControlValue(int32_t value) {
    constexpr int32_t middle = 64;
    constexpr double scale = 15;
    // The new value is stored while the old one is taken out: 60 followed by 64 gives 4 steps.
    const int32_t steps = value - std::exchange(_scrubbing.lastControlValue, value);
    // An unchanged value becomes one step: 127 sent again gives 1, and 0 sent again gives -1.
    jogScrub(steps != 0 ? steps : value >= middle ? 1 : -1, ZKAudioTimeManager::getCurrentSystemTime(), scale);
}

// When the wheel rests, the song goes on by itself.
void SXSongTransport::jogScrubTimeout() {
    constexpr double longestPause = 0.2;
    if (!_scrubbing.jogTimer)
        return;
    if (getTimeManager()->isPlaying()) {
        // The timer looks every 0.05 seconds, so the song is let go a little after 0.2 seconds
        // without an accepted step. If it has stopped in the meantime, only the timer is taken
        // away.
        if (ZKAudioTimeManager::getCurrentSystemTime() - _scrubbing.jogTime <= longestPause)
            return;
        setScrubbing(false);
    }
    // The member is emptied first, so that the next turn of the wheel can schedule a new timer.
    std::exchange(_scrubbing.jogTimer, nullptr)->invalidate();
}
