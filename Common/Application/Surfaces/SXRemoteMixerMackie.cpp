/*
 * Translates between MIDI messages and the general surface logic of the base class. Incoming
 * events pass from handleMidiEvent to buttons, controllers, faders or system exclusive handling,
 * which call inherited methods that change the mixer and the transport. In the other direction the
 * inherited updates decide what has changed and call the send methods here, which pack it into
 * messages. The numbers from setDefaults serve both directions, since a button and its light share
 * one number.
 */
#include "Common/Application/Surfaces/SXRemoteMixerMackie.h"

#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Transport/SXSongRecorder.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKShortCutHandler.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <algorithm>

ZK_DESCRIBE(SXRemoteMixerMackie);

namespace {

// Buttons, keys and lights, which share their numbers.
enum Key : int32_t {
    PreviousBank = 46,
    NextBank = 47,
    PreviousChannel = 48,
    NextChannel = 49,
    TimeMode = 53,
    F1 = 54,
    // The four cursor keys follow each other as up, down, left and right; the table in
    // handleCursorButton is indexed in that order.
    CursorUp = 96,
    CursorRight = 99,
    Zoom = 100,
    ClockLight = 113,
    BeatsLight = 114,
    SoloLight = 115,
};

constexpr int32_t encoderControllerBase = 16;
constexpr int32_t jogController = 60;
// Turning an encoder arrives on controllers from 16 up, but its ring of lights is set on those
// from 48 up.
constexpr int32_t ringControllerBase = 48;
constexpr int32_t firstDigitController = 0x49; // the others count down
constexpr uint8_t connectionQuery = 0x01;
constexpr uint8_t writeDisplay = 0x12;

} // namespace

ZKString* SXRemoteMixerMackie::getConfigurationControllerClassName() { return "SXRemoteMixerMackieCtrl"_zk; }

// The button groups lie eight numbers apart and mustn't overlap, because handleButton takes the
// first group that fits. Inherited code reads these values for its ranges and conversions.
void SXRemoteMixerMackie::setDefaults() {
    _highestFaderPosition = 1023;
    _encoderCount = 8;
    _displayColumnCount = 8;
    // Eight cells of seven characters make a row of 56, so row 1 begins at offset 56.
    _displayCellWidth = 7;
    // Has to match the length of both texts built in updateTimeDisplay, which is read digit by
    // digit.
    _timeDigitCount = 10;
    _recordArmButtonBase = 0;
    _soloButtonBase = 8;
    _muteButtonBase = 16;
    _selectButtonBase = 24;
    _encoderPushButtonBase = 32;
    _rewindButton = 91;
    _fastForwardButton = 92;
    _stopButton = 93;
    _playButton = 94;
    _recordButton = 95;
    _scrubButton = 101;
    _buttonPressedValue = 127;
    _ledOnValue = 127;
    _ledOffValue = 0;
    _userActionCount = 8;
    _panStepCount = 24;
    _jogStepCount = 24;
}

// -- The connection

// Who answers wants to know everything.
void SXRemoteMixerMackie::sendConnectionQuery() {
    constexpr uint8_t identityRequest[] = {0xF0, 0x7E, 0x00, 0x06, 0x01, 0xF7};
    sendSystemExclusive(identityRequest);
}

bool SXRemoteMixerMackie::isFromSurface(std::span<const uint8_t> message) const {
    const uint8_t header[] = {0xF0, 0x00, 0x00, 0x66, _deviceId};
    // At least seven bytes: the five of the header, a command and one more. This lets callers read
    // the command without another check.
    return message.size() > std::size(header) + 1 && std::ranges::equal(header, message.first(std::size(header)));
}

// A universal message counts as the answer to the identity request and brings the whole state. The
// minimum of seven bytes also shuts out our own request of six, should it come back. A query from
// the surface itself is answered by asking for its identity, so the state follows only after that.
void SXRemoteMixerMackie::handleSystemExclusive(std::span<const uint8_t> message) {
    constexpr size_t shortestLength = 7;
    constexpr uint8_t universal = 0x7E;
    if (message.size() >= shortestLength && message[1] == universal)
        sendWholeState();
    else if (isFromSurface(message) && getCommand(message) == connectionQuery)
        sendConnectionQuery();
}

// -- What the user does

void SXRemoteMixerMackie::handleMidiEvent(ZKMidiEvent* event, double time) {
    // A released button always arrives as value 0, whether as note off or as note on with velocity
    // 0. For pitch bend the channel is the fader, and 14 bits are cut to 10 by dropping the lowest
    // four: 0x70 and 0x7F give 7 | 1016, so 1023.
    if (event->isSystemExclusive())
        handleSystemExclusive({event->getBytes(), static_cast<size_t>(event->getLength())});
    else if (event->isNoteOn() || event->isNoteOff())
        handleButton(event->getData1(), event->isNoteOn() ? event->getData2() : 0);
    else if (event->getStatus() == ZKMidiEvent::ControlChange)
        handleControlChange(event->getControllerNumber(), event->getControllerValue(), time);
    else if (event->getStatus() == ZKMidiEvent::PitchBend)
        moveFader(event->getChannel(), event->getData1() >> 4 | event->getData2() << 3, time);
}

void SXRemoteMixerMackie::handleControlChange(int32_t controller, int32_t value, double time) {
    constexpr int32_t leftTurn = 0x40;
    // Bit 6 is the direction and the bits below it the number of steps: 0x03 is 3 to the right and
    // 0x41 is 1 to the left.
    const int32_t steps = value & leftTurn ? -(value & ~leftTurn) : value;
    if (isWithin(controller, encoderControllerBase, _encoderCount))
        panTrackByDelta(controller - encoderControllerBase, steps);
    else if (controller == jogController)
        jog(steps, time);
}

// Transport buttons go first, as some of them need the release too. All keys after Zoom act on the
// press alone.
void SXRemoteMixerMackie::handleButton(int32_t button, int32_t value) {
    if (handleTransportButton(button, value))
        return;
    // The light doubles as the memory of whether the key is held, which handleCursorButton reads.
    // So the release has to get through as well.
    if (button == Zoom)
        setLed(Zoom, value);
    else if (value != _buttonPressedValue)
        return;
    else if (isWithin(button, _recordArmButtonBase, _stripCount))
        recordArmButton(button);
    else if (isWithin(button, _soloButtonBase, _stripCount))
        soloButton(button);
    else if (isWithin(button, _muteButtonBase, _stripCount))
        muteButton(button);
    else if (isWithin(button, _selectButtonBase, _stripCount))
        selectButton(button);
    else if (isWithin(button, _encoderPushButtonBase, _encoderCount))
        centerPan(button);
    else
        handleKey(button);
}

void SXRemoteMixerMackie::handleKey(int32_t key) {
    if (isWithin(key, F1, _userActionCount)) {
        performUserAction(key - F1);
    } else if (key >= PreviousBank && key <= NextChannel) {
        changeBank(key);
    } else if (key >= CursorUp && key <= CursorRight) {
        handleCursorButton(key);
    } else if (key == TimeMode) {
        _timeDisplayMode = _timeDisplayMode == SXZoroView::BarsAndBeats ? SXZoroView::SMPTE : SXZoroView::BarsAndBeats;
        updateTimeModeLeds();
        updateTimeDisplay();
    }
}

// From between two banks, it goes to the beginning of one.
void SXRemoteMixerMackie::changeBank(int32_t key) {
    // With 8 strips and an offset of 12, the bank is 1: the previous key goes to 8 and the next
    // one to 16. From 16 the previous key goes to 8. Results below 0 or past the last track are
    // corrected by setBankOffset.
    const int32_t bank = _bankOffset / _stripCount;
    const bool isBetweenBanks = _bankOffset % _stripCount != 0;
    if (key == PreviousBank)
        setBankOffset((isBetweenBanks ? bank : bank - 1) * _stripCount);
    else if (key == NextBank)
        setBankOffset((bank + 1) * _stripCount);
    else
        setBankOffset(key == PreviousChannel ? _bankOffset - 1 : _bankOffset + 1);
}

// They zoom while that key is held, and else do what the arrow keys of the keyboard do.
void SXRemoteMixerMackie::handleCursorButton(int32_t key) {
    static constexpr struct {
        int32_t arrowKey;
        void (ZKView::*zoom)();
    } cursorKeys[] = {{ZKEvent::UpKey, &ZKView::zoomInVertically},
                      {ZKEvent::DownKey, &ZKView::zoomOutVertically},
                      {ZKEvent::LeftKey, &ZKView::zoomOutHorizontally},
                      {ZKEvent::RightKey, &ZKView::zoomInHorizontally}};
    const auto& [arrowKey, zoom] = cursorKeys[key - CursorUp];
    // While Zoom is held the method ends here even without a view, so a cursor key never triggers
    // its arrow key's action by accident.
    if (_ledStates[Zoom] == _ledOnValue) {
        if (SXZoroView* view = SXCurrentWork::get()->getCurrentZoroView())
            (view->*zoom)();
        return;
    }
    // The event only serves to look up the action bound to that arrow key and isn't dispatched
    // itself. Without such a binding nothing happens.
    ZKEvent* event = ZKEvent::createKeyEvent(ZKEvent::KeyDown, nullptr, arrowKey, 0);
    if (ZKString* name = ZKShortCutHandler::getSharedShortCutHandler()->getActionForKey(event))
        sendAction(name);
}

// -- Faders and encoders

// One of eleven lights, counted from 1.
int32_t SXRemoteMixerMackie::ringValueForPan(int32_t pan) {
    // The added 50 rounds to the nearest light: 0 gives 1, 500 gives 6 and 1000 gives 11. Bit 4
    // goes on top, so the middle is sent as 0x16.
    constexpr int32_t singleLight = 0x10;
    return ((std::clamp(pan, 0, 1000) + 50) / 100 + 1) | singleLight;
}

// Undoes the packing that handleMidiEvent reads: the lower three bits go to the top of the first
// data byte and the upper seven fill the second. 1023 becomes 0x70 and 0x7F.
void SXRemoteMixerMackie::sendFaderPosition(int32_t fader, int32_t position) {
    sendMidiMessage(ZKMidiEvent::PitchBend | fader, (position & 7) << 4, position >> 3);
}

void SXRemoteMixerMackie::sendRing(int32_t encoder, int32_t value) {
    sendControlChange(ringControllerBase + encoder, value);
}

// -- Lights

void SXRemoteMixerMackie::sendLed(int32_t led, int32_t value) { sendMidiMessage(ZKMidiEvent::NoteOn, led, value); }

// The mode lights are unknown to the base class, so without this they would stay unsent after a
// reset.
void SXRemoteMixerMackie::refreshSurface() {
    Inherited::refreshSurface();
    updateTimeModeLeds();
}

// The common solo light looks at all visible tracks, so it also tells of a solo outside the
// current bank.
void SXRemoteMixerMackie::updateMuteSoloLeds() {
    Inherited::updateMuteSoloLeds();
    bool isAnySolo = false;
    for (const ZKAudioMixerTrack* track :
         ZKEach<ZKAudioMixerTrack>(getMixer() ? getMixer()->getVisibleTracks() : nullptr))
        isAnySolo = isAnySolo || track->isSolo();
    showLed(SoloLight, isAnySolo);
}

void SXRemoteMixerMackie::updateMuteSoloLed(int32_t strip) {
    const ZKAudioMixerTrack* track = getTrackForStrip(strip);
    showLed(_soloButtonBase + strip, track && track->isSolo());
    showLed(_muteButtonBase + strip, track && track->isMuted());
}

// -- Displays

void SXRemoteMixerMackie::sendDisplayCell(int32_t column, int32_t row, bool isTemporary) {
    const int32_t cell = column + _displayColumnCount * row;
    const SXSurfaceDisplay::Change change = _display.takeChange(cell, isTemporary);
    if (change.characters.empty())
        return;
    const int32_t offset = cell * _displayCellWidth + change.start;
    std::vector<uint8_t> message{0xF0, 0x00, 0x00, 0x66, _deviceId, writeDisplay, static_cast<uint8_t>(offset)};
    message.insert(message.end(), change.characters.begin(), change.characters.end());
    message.push_back(0xF7);
    sendSystemExclusive(message);
}

// Both layouts fill ten places. Bar 12, beat 3, sub-beat 1 and tick 45 give "0120301045". Before
// the first bar the clock's minus sign takes the place of one digit of the hours, so the rest
// doesn't shift.
void SXRemoteMixerMackie::updateTimeDisplay() {
    const auto& [bars, clock, isBeforeFirstBar] = getSongPosition();
    const std::string text =
        _timeDisplayMode == SXZoroView::BarsAndBeats
            ? formatDigits(bars.bar, 3) + formatDigits(bars.beat, 2) + formatDigits(bars.subBeat, 2) +
                  formatDigits(bars.tick, 3)
            : (isBeforeFirstBar ? "-" + formatDigits(clock.hours, 2) : formatDigits(clock.hours, 3)) +
                  formatDigits(clock.minutes, 2) + formatDigits(clock.seconds, 2) + formatDigits(clock.frames, 3);
    // The leftmost digit is on controller 0x49 and the rightmost on 0x40. While playing, usually
    // just the last few change, so comparing each with what was sent saves messages.
    for (int32_t digit = 0; digit < _timeDigitCount; ++digit)
        if (std::exchange(_sentTimeText[digit], text[digit]) != text[digit])
            sendControlChange(firstDigitController - digit, text[digit]);
}

void SXRemoteMixerMackie::updateTimeModeLeds() {
    const bool showsBeats = _timeDisplayMode == SXZoroView::BarsAndBeats;
    showLed(ClockLight, !showsBeats);
    showLed(BeatsLight, showsBeats);
}

// It has a key of its own for the mode.
void SXRemoteMixerMackie::timeDisplayModeChanged() {
    // Only the SMPTE type is taken over; bars or clock remains as chosen on the surface. The
    // refresh shows the time in the new type.
    _smpteType = SXSongRecorder::get()->getSmpteType();
    refreshSurface();
}
