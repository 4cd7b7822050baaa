// What a control surface shows of the mixer and the transport.

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Surfaces/SXRemoteMixerCtrl.h"
#include "Common/Application/Transport/SXSongTransport.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKEventLoop.h"
#include "ZKUserInterface/Application/ZKTimer.h"

#include <algorithm>
#include <cmath>

namespace {

double getNow() { return ZKEventLoop::getMainLoop().getTime(); }

ZKString* getGainText(float gain) {
    constexpr float silence = -100;
    constexpr float rounding = 0.001F;
    const float decibels = ZKAudioGainToDecibels(gain);
    if (decibels < silence)
        return "Off"_zk;
    if (decibels >= 0 && decibels < rounding)
        return "0.0 db"_zk;
    return ZKString::createWithFormat(decibels < 0 ? "%.1f db" : "+%.1f db", decibels);
}

// The arrow points to the side and the number is a percentage cut off, not rounded: -0.5 gives
// "<50" and 0.256 gives "25>". Pans within 0.0001 of the middle count as centred.
ZKString* getPanText(float pan) {
    constexpr float middle = 0.0001F;
    constexpr float percent = 100;
    if (std::abs(pan) < middle)
        return "<0>"_zk;
    return ZKString::createWithFormat(pan < 0 ? "<%i" : "%i>", ZKTruncate(std::abs(pan) * percent));
}

} // namespace

// -- All of it

void SXRemoteMixerCtrl::resetSurfaceState() {
    // The update methods send only what differs from these remembered values. No light is ever set
    // to -1, so each light is sent again at the next update.
    std::ranges::fill(_ledStates, -1);
    for (Fader& fader : _faders) { // a position that waits is still applied
        // faderPositionForGain never goes below 0, so -1 makes the next update move the fader.
        fader.sentPosition = -1;
        // applyFaderValuesDueBy still reads this position while a due time is set; clearing it
        // would pull the track's level down to the bottom.
        fader.receivedPosition = fader.dueTime ? fader.receivedPosition : 0;
        fader.appliedTime = 0;
    }
    std::ranges::fill(_encoders, Encoder());
    _display.reset();
    // formatDigits yields only digits and a minus sign, so this character differs from each of
    // them and the whole time is sent again. It also gives the text the length that the display
    // code indexes.
    _sentTimeText.assign(_timeDigitCount, '\xFF');
    _bankOffset = 0;
}

// The reset has to come first: a refresh alone would compare with what was sent before and leave a
// surface that has just been connected mostly blank.
void SXRemoteMixerCtrl::sendWholeState() {
    resetSurfaceState();
    refreshSurface();
}

void SXRemoteMixerCtrl::refreshSurface() {
    refreshStrips();
    updateTransportLeds();
    updateTimeDisplay();
}

// Needed whenever strips may stand for other tracks, as after a change of bank, because each part
// looks its track up anew through getTrackForStrip.
void SXRemoteMixerCtrl::refreshStrips() {
    updateFaders();
    updatePans();
    updateMuteSoloLeds();
    updateSelectLeds();
    updateRecordArmLeds();
    updateNames();
}

// -- Faders and encoders

void SXRemoteMixerCtrl::updateFaders() {
    for (int32_t fader = 0; fader < _faderCount; ++fader)
        updateFader(fader);
}

// The master fader shows the loudest output channel, so 0.5 and 0.8 put it at 0.8. Without a
// mixer, faders go to a gain of 1. A strip without a track sends nothing, and its fader stays
// where it is.
void SXRemoteMixerCtrl::updateFader(int32_t fader) {
    const ZKAudioMixer* mixer = getMixer();
    if (fader == _masterFaderIndex) {
        float gain = mixer ? 0 : 1;
        for (int32_t channel = 0; mixer && channel < mixer->getNumberOfOutputChannels(); ++channel)
            gain = std::max(gain, mixer->getGainForOutputChannelAtIndex(channel));
        // The master's level gets no text, as showTemporaryText would squeeze it into the cell of
        // the last strip.
        setFaderPosition(fader, gain, false);
    } else if (!mixer) {
        setFaderPosition(fader, 1, true);
    } else if (const ZKAudioMixerTrack* track = getTrackForStrip(fader)) {
        setFaderPosition(fader, track->getGainFloatValue(), true);
    }
}

void SXRemoteMixerCtrl::setFaderPosition(int32_t fader, float gain, bool showsText) {
    const int32_t position = faderPositionForGain(gain);
    // Stores the new position and compares the old one in one go. A change of gain too small to
    // reach another fader step neither moves the fader nor shows a text.
    if (std::exchange(_faders[fader].sentPosition, position) == position)
        return;
    sendFaderPosition(fader, position);
    if (showsText)
        showTemporaryText(fader, getGainText(gain));
}

void SXRemoteMixerCtrl::updatePans() {
    for (int32_t encoder = 0; encoder < _encoderCount; ++encoder) {
        const ZKAudioMixerTrack* track = getTrackForStrip(encoder);
        updatePan(encoder, track ? track->getPanFloatValue() : 0);
    }
}

void SXRemoteMixerCtrl::updatePan(int32_t encoder, float pan) {
    // Maps -1 to 1 onto 0 to 1000, with 0.5 added so that truncating rounds: 0 gives 500 and 0.5
    // gives 750. Comparing whole numbers keeps tiny differences in the float from causing
    // messages.
    const int32_t position = ZKTruncate((pan + 1) * 0.5F * 1000 + 0.5F);
    const int32_t ring = ringValueForPan(position);
    // Ring and text are remembered apart, because a small turn can change the number while the
    // ring keeps the same value.
    if (std::exchange(_encoders[encoder].sentRing, ring) != ring)
        sendRing(encoder, ring);
    if (std::exchange(_encoders[encoder].shownPan, position) != position)
        showTemporaryText(encoder, getPanText(pan));
}

// -- Lights

void SXRemoteMixerCtrl::setLed(int32_t led, int32_t value) {
    // The range is tested before the exchange, so a number outside the surface's lights never
    // reaches _ledStates.
    if (led >= 0 && led < _ledCount && std::exchange(_ledStates[led], value) != value)
        sendLed(led, value);
}

void SXRemoteMixerCtrl::updateMuteSoloLeds() {
    for (int32_t strip = 0; strip < _stripCount; ++strip)
        updateMuteSoloLed(strip);
}

void SXRemoteMixerCtrl::updateSelectLeds() {
    for (int32_t strip = 0; strip < _stripCount; ++strip)
        updateSelectLed(strip);
}

void SXRemoteMixerCtrl::updateSelectLed(int32_t strip) {
    const ZKAudioMixerTrack* track = getTrackForStrip(strip);
    // The test for a track comes first, since an empty strip would otherwise light up when nothing
    // is selected: both pointers would be null.
    showLed(_selectButtonBase + strip, track && track == getSelectedTrack());
}

void SXRemoteMixerCtrl::updateRecordArmLeds() {
    for (int32_t strip = 0; strip < _stripCount; ++strip)
        updateRecordArmLed(strip);
}

void SXRemoteMixerCtrl::updateRecordArmLed(int32_t strip) {
    const ZKAudioMixerTrack* track = getTrackForStrip(strip);
    showLed(_recordArmButtonBase + strip, track && track->isRecording());
}

void SXRemoteMixerCtrl::recordingModeChanged() {
    updateTransportLeds();
    updateRecordArmLeds();
}

void SXRemoteMixerCtrl::updateTransportLeds() {
    const ZKAudioTimeManager* transport = ZKAudioTimeManager::getDefaultTimeManager();
    const bool isPlaying = transport->isPlaying();
    showLed(_playButton, isPlaying);
    showLed(_scrubButton, isPlaying && transport->getSyncMode() == ZKAudioTimeManager::Scrubbing);
    showLed(_recordButton, isMixerRecording());
    // These three get their first "off" here after a reset, when their state is -1. Later on
    // handleTransportButton owns them; switching them off at each change of the transport would
    // darken a button still held down, and releaseTransportButtons would then miss it.
    for (const int32_t button : {_rewindButton, _fastForwardButton, _stopButton}) // lit while they are held
        if (_ledStates[button] < 0)
            showLed(button, false);
}

// -- Names and values

void SXRemoteMixerCtrl::updateNames() {
    for (int32_t column = 0; column < _displayColumnCount; ++column)
        updateName(column);
}

void SXRemoteMixerCtrl::updateName(int32_t column) {
    if (const ZKAudioMixerTrack* track = getTrackForStrip(column)) {
        writeCellText(track->getTitle(), column, NameRow);
        if (areEncodersForPan())
            writeCellText("Pan"_zk, column, ValueRow);
    } else {
        writeCellText(""_zk, column, NameRow);
        if (_display.hasText(getCell(column, ValueRow)))
            writeCellText(""_zk, column, ValueRow);
    }
}

void SXRemoteMixerCtrl::writeCellText(ZKString* text, int32_t column, int32_t row) {
    _display.setText(text, getCell(column, row));
    sendDisplayCell(column, row, false);
}

// The text stays for a second and goes at the next tick of the timer, so up to about a tenth
// later. Showing another text in the same cell sets a new end. One timer serves all cells.
void SXRemoteMixerCtrl::showTemporaryText(int32_t column, ZKString* text) {
    constexpr double duration = 1;
    constexpr double interval = 0.1;
    // Faders past the last column share the last cell.
    column = std::min(column, _displayColumnCount - 1);
    _display.setTemporaryText(text, getCell(column, ValueRow), getNow() + duration);
    sendDisplayCell(column, ValueRow, true);
    startTimer(_temporaryTextTimer, call<&SXRemoteMixerCtrl::expireTemporaryTexts>, interval);
}

void SXRemoteMixerCtrl::expireTemporaryTexts() {
    // Cells are counted row by row: with eight columns, cell 11 is column 3 of row 1. Sending with
    // false brings back the lasting text.
    for (const int32_t cell : _display.takeExpiredCells(getNow()))
        sendDisplayCell(cell % _displayColumnCount, cell / _displayColumnCount, false);
    if (!_display.hasTemporaryTexts())
        stopTimer(_temporaryTextTimer);
}

// -- The transport and its time

void SXRemoteMixerCtrl::playingStarted() {
    constexpr double shortestInterval = 0.05;
    constexpr double updatesInBeat = 4;
    updateTransportLeds();
    const SXArrangement* arrangement = SXCurrentWork::get()->getCurrentArrangement();
    // Four updates in a beat, but none closer than 0.05 seconds: half a second per beat gives
    // 0.125, while 0.16 would give 0.04 and is raised to 0.05. Without an arrangement the beat is
    // 0 and the shortest interval applies. A tempo change during playback doesn't alter a timer
    // that already runs.
    const double beat = arrangement ? arrangement->getTimeTrack()->getAverageSecondsPerBeat() : 0;
    startTimer(_timeDisplayTimer, call<&SXRemoteMixerCtrl::updateTimeDisplay>,
               std::max(beat / updatesInBeat, shortestInterval));
}

void SXRemoteMixerCtrl::playingStopped() {
    stopTimer(_timeDisplayTimer);
    updateTransportLeds();
    // The last tick may lie a good part of a beat back, so the display is brought to the final
    // position once more.
    updateTimeDisplay();
}

SXRemoteMixerCtrl::SongPosition SXRemoteMixerCtrl::getSongPosition() const {
    SongPosition position;
    if (!_arrangement)
        return position;
    const double time = SXSongTransport::get()->getCurrentPosition();
    const SXTimeTrack* timeTrack = _arrangement->getTimeTrack();
    // The clock counts from the first bar, so times in a lead-in are negative. The conversion gets
    // the absolute value and the sign travels separately in isBeforeFirstBar.
    const double sinceFirstBar = time - timeTrack->getFirstBarPosition()->getExternalTime();
    position.bars = timeTrack->getBarBeatSubBeatTickForTime(time);
    ZKAudioSecondsToSmpte(&position.clock, std::abs(sinceFirstBar), _smpteType);
    // Just before the first bar the clock can still come out as zero; the comparison keeps a minus
    // sign away from it.
    position.isBeforeFirstBar = sinceFirstBar < 0 && position.clock != ZKSmpteTime{.rateCode = _smpteType};
    return position;
}

// Returns exactly count characters, which the fixed places of the time display depend on. Short
// numbers get zeros in front, long ones lose their leading digits, and a minus sign takes one
// place: 7 in three places gives "007", -5 gives "-05" and 1234 gives "234".
std::string SXRemoteMixerCtrl::formatDigits(int32_t number, int32_t count) {
    std::string digits = std::to_string(std::abs(number));
    const size_t width = number < 0 ? count - 1 : count;
    digits = std::string(width - std::min(width, digits.size()), '0') + digits;
    return (number < 0 ? "-" : "") + digits.substr(digits.size() - width);
}

// -- Timers

void SXRemoteMixerCtrl::startTimer(ZKRef<ZKTimer>& timer, void (*function)(void* surface), double interval) {
    // A running timer is left alone, with its old interval, so callers may start it as often as
    // they like. It gets this as a bare pointer and therefore has to be stopped before the surface
    // goes away.
    if (!timer)
        timer = ZKTimer::scheduledTimerWithFunction(function, this, interval, true);
}

void SXRemoteMixerCtrl::stopTimer(ZKRef<ZKTimer>& timer) {
    // The member is emptied before the timer is invalidated, while the local reference keeps the
    // timer alive for the call. Stopping twice does no harm.
    if (const ZKRef<ZKTimer> running = std::exchange(timer, nullptr))
        running->invalidate();
}
