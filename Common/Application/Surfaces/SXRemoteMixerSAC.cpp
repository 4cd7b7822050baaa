/*
 * Turns the surface's control changes into mixer actions, and the state of the mixer into messages
 * for lights, faders, rings and displays. Buttons pass from handleControlChange to handleButton
 * and, when nothing there claims them, to handleKey. The modes set there help decide what the
 * shared button rows do and which lights are on, so a change of mode refreshes the strips. Ring
 * modes, display cells and time digits are compared with what was sent last. A surface that
 * answers the identity request is moved to the chosen channel before it gets the whole state.
 */
#include "Common/Application/Surfaces/SXRemoteMixerSAC.h"

#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

ZK_DESCRIBE(SXRemoteMixerSAC);

namespace {

// Buttons, keys and lights, which share their numbers.
enum Key : int32_t {
    SoloMode = 0,
    PanMode = 19,
    LastEncoderMode = 27,
    MuteMode = 28,
    LastMuteMode = 33,
    FirstBank = 34,
    LastBank = 37,
    FirstSecondMode = 39,
    LastUsedSecondMode = 40,
    LastSecondMode = 43,
    FirstUserKey = 57,
};

constexpr int32_t lastButtonController = 2;
constexpr int32_t faderControllerBase = 23;
constexpr int32_t encoderControllerBase = 83;
constexpr int32_t jogController = 95;
// Rings are set by key pressure: their modes on keys 67 to 78, their positions on 83 to 94. With
// twelve encoders the two ranges stay apart.
constexpr int32_t ringModeBase = 67;
constexpr int32_t displayController = 0x70;
constexpr int32_t digitPositionController = 0x67;
constexpr int32_t digitController = 0x68;

} // namespace

ZKString* SXRemoteMixerSAC::getConfigurationControllerClassName() { return "SXRemoteMixerSACCtrl"_zk; }

void SXRemoteMixerSAC::setDefaults() {
    _midiChannel = 15;
    _highestFaderPosition = 127;
    _encoderCount = 12;
    _displayColumnCount = 12;
    _displayCellWidth = 10;
    _timeDigitCount = 8;
    // Mute and solo share one row of buttons, and so do select and record arm. handleButton picks
    // the meaning from _soloMode and from whether the mixer records.
    _muteButtonBase = 1;
    _soloButtonBase = 1;
    _selectButtonBase = 9;
    _recordArmButtonBase = 9;
    _encoderPushButtonBase = 67;
    _scrubButton = 48;
    _rewindButton = 49;
    _fastForwardButton = 50;
    _stopButton = 51;
    _playButton = 52;
    _recordButton = 53;
    _buttonPressedValue = 1;
    _ledOnValue = 1;
    _ledOffValue = 0;
    _userActionCount = 10;
    _panStepCount = 16;
    _jogStepCount = 48;
}

void SXRemoteMixerSAC::resetSurfaceState() {
    Inherited::resetSurfaceState();
    // No mode matches -1, so sendRing sends the mode of every ring again. The size follows
    // _encoderCount, which setDefaults must have set before.
    _ringModes.assign(_encoderCount, -1);
    _encoderModeButton = PanMode;
    _secondModeButton = 0;
    _soloMode = false;
}

// -- The connection

// It may talk on any channel.
void SXRemoteMixerSAC::sendConnectionQuery() {
    constexpr uint8_t identityRequest[] = {0xF0, 0x7E, 0x7F, 0x06, 0x01, 0xF7};
    sendSystemExclusive(identityRequest);
}

// The length is tested first because the other tests read into the message, which needs at least
// nine bytes. Byte 2 of the answer is the channel the surface uses now, so the change to
// _midiChannel is addressed to it.
void SXRemoteMixerSAC::handleSystemExclusive(std::span<const uint8_t> message) {
    constexpr uint8_t identity[] = {0x06, 0x02, 0x00, 0x01, 0x36, 0x2A};
    constexpr size_t identityIndex = 3;
    if (message.size() < identityIndex + std::size(identity) || message[1] != 0x7E ||
        !std::ranges::equal(message.subspan(identityIndex, std::size(identity)), identity))
        return;
    sendChannelChange(message[2]);
    sendWholeState();
}

void SXRemoteMixerSAC::sendChannelChange(int32_t oldChannel) {
    const uint8_t message[] = {0xF0, 0x00, 0x01, 0x36, 0x2A, static_cast<uint8_t>(oldChannel),
                               0x44, 0x00, 0x00, 0x00, 0x42, static_cast<uint8_t>(_midiChannel),
                               0xF7};
    sendSystemExclusive(message);
}

void SXRemoteMixerSAC::setMidiChannel(int32_t channel) {
    // The change has to be addressed to the channel the surface still uses, so that is read before
    // the inherited method replaces it.
    const int32_t oldChannel = _midiChannel;
    Inherited::setMidiChannel(channel);
    sendChannelChange(oldChannel);
    sendWholeState();
}

// -- What the user does

bool SXRemoteMixerSAC::handleMidiEvent(ZKMidiEvent* event) {
    return !event->isSystemMessage() && event->getChannel() == _midiChannel;
}

void SXRemoteMixerSAC::handleMidiEvent(ZKMidiEvent* event, double time) {
    if (event->isSystemExclusive())
        handleSystemExclusive({event->getBytes(), static_cast<size_t>(event->getLength())});
    else if (event->getStatus() == ZKMidiEvent::ControlChange && event->getChannel() == _midiChannel)
        handleControlChange(event->getControllerNumber(), event->getControllerValue(), time);
}

void SXRemoteMixerSAC::handleControlChange(int32_t controller, int32_t value, double time) {
    // Encoders and the jog wheel send signed steps in seven bits: 1 is one step up, 127 is 127 -
    // 128 = -1.
    const int32_t steps = value < 64 ? value : value - 128;
    if (controller <= lastButtonController)
        handleButton(value, controller);
    else if (isWithin(controller, faderControllerBase, _faderCount))
        setGainFromFader(controller - faderControllerBase, value);
    else if (isWithin(controller, encoderControllerBase, _encoderCount))
        panTrackByDelta(controller - encoderControllerBase, steps);
    else if (controller == jogController)
        jog(steps, time);
}

void SXRemoteMixerSAC::handleButton(int32_t button, int32_t value) {
    // Transport buttons are offered every state, also the release; everything below acts on the
    // press alone.
    if (handleTransportButton(button, value) || value != _buttonPressedValue)
        return;
    if (isWithin(button, _muteButtonBase, _stripCount))
        _soloMode ? soloButton(button) : muteButton(button);
    else if (isWithin(button, _selectButtonBase, _stripCount))
        isMixerRecording() ? recordArmButton(button) : selectButton(button);
    else if (isWithin(button, _encoderPushButtonBase, _encoderCount))
        centerPan(button);
    else
        handleKey(button);
}

void SXRemoteMixerSAC::handleKey(int32_t key) {
    if (key == SoloMode) {
        _soloMode = !_soloMode;
        updateMuteSoloLeds();
    } else if (key >= PanMode && key <= LastEncoderMode) {
        setMode(key, 0);
    } else if (key >= FirstSecondMode && key <= LastUsedSecondMode) {
        setMode(0, key);
    } else if (key >= FirstBank && key <= LastBank) {
        setBankOffset((key - FirstBank) * _stripCount);
    } else if (isWithin(key, FirstUserKey, _userActionCount)) {
        performUserAction(key - FirstUserKey);
    }
}

// One argument is 0, which is no button of either group, so all lights of the group left behind go
// out in updateModeLeds, by way of refreshStrips.
void SXRemoteMixerSAC::setMode(int32_t encoderModeButton, int32_t secondModeButton) {
    _encoderModeButton = encoderModeButton;
    _secondModeButton = secondModeButton;
    refreshStrips();
}

bool SXRemoteMixerSAC::areEncodersForPan() const { return _encoderModeButton == PanMode; }

// -- Faders and encoders

// The mode stands above the lowest seven bits.
int32_t SXRemoteMixerSAC::ringValueForPan(int32_t pan) {
    constexpr int32_t panMode = 12;
    constexpr float step = 1000.0F / 128;
    const int32_t position = 1 + ZKTruncate((static_cast<float>(std::clamp(pan, 0, 1000)) + step / 2) / step);
    // Pan 0 gives position 1. Pan 1000 gives 1 + 128 = 129, which has to be cut to 127: its bit 7
    // would otherwise spill into the mode and make it 13.
    return panMode << 7 | std::min(position, 127);
}

void SXRemoteMixerSAC::sendFaderPosition(int32_t fader, int32_t position) {
    sendControlChange(faderControllerBase + fader, position);
}

void SXRemoteMixerSAC::sendRing(int32_t encoder, int32_t value) {
    const int32_t status = ZKMidiEvent::KeyPressure | _midiChannel;
    const int32_t mode = value >> 7;
    if (std::exchange(_ringModes[encoder], mode) != mode)
        sendMidiMessage(status, ringModeBase + encoder, mode);
    sendMidiMessage(status, encoderControllerBase + encoder, value & 0x7F);
}

// -- Lights

void SXRemoteMixerSAC::sendLed(int32_t led, int32_t value) { sendControlChange(value, led); }

void SXRemoteMixerSAC::refreshStrips() {
    updateModeLeds();
    Inherited::refreshStrips();
}

// One light in each group tells how the surface is set.
void SXRemoteMixerSAC::updateModeLeds() {
    // The bank is rounded up: with eight strips, offset 3 gives 34 + 10 / 8 = 35. Offsets beyond
    // the last bank keep light 37 on.
    const int32_t bankButton = std::min<int32_t>(FirstBank + (_bankOffset + _stripCount - 1) / _stripCount, LastBank);
    for (int32_t led = MuteMode; led <= LastMuteMode; ++led)
        showLed(led, led == MuteMode);
    for (int32_t led = FirstBank; led <= LastBank; ++led)
        showLed(led, led == bankButton);
    for (const int32_t led : {19, 20, 22, 24, 26, 21, 23, 25, 27})
        showLed(led, led == _encoderModeButton);
    for (int32_t led = FirstSecondMode; led <= LastSecondMode; ++led)
        showLed(led, led == _secondModeButton);
}

void SXRemoteMixerSAC::updateMuteSoloLeds() {
    showLed(SoloMode, getMixer() && _soloMode);
    Inherited::updateMuteSoloLeds();
}

// That of a strip without a track stays as it is, if that is known.
void SXRemoteMixerSAC::updateMuteSoloLed(int32_t strip) {
    const ZKAudioMixerTrack* track = getTrackForStrip(strip);
    const int32_t led = _muteButtonBase + strip;
    if (track)
        showLed(led, _soloMode ? track->isSolo() : track->isMuted());
    else if (!getMixer() || _ledStates[led] < 0)
        showLed(led, false);
}

// While the mixer records, the select buttons arm tracks.
void SXRemoteMixerSAC::updateSelectLed(int32_t strip) {
    // The base class is named because updateRecordArmLed leads back here; a plain call to it would
    // never end.
    isMixerRecording() ? Inherited::updateRecordArmLed(strip) : Inherited::updateSelectLed(strip);
}

// -- Displays

// Three displays stand side by side, with two controllers each. Their lines are 64 addresses apart.
void SXRemoteMixerSAC::sendDisplayCell(int32_t column, int32_t row, bool isTemporary) {
    constexpr int32_t columnsInDisplay = 4;
    const SXSurfaceDisplay::Change change = _display.takeChange(column + _displayColumnCount * row, isTemporary);
    if (change.characters.empty())
        return;
    const int32_t controller = displayController + 3 * (column / columnsInDisplay);
    // Column 5 in row 1 is the second cell of the second display: controller 0x73, address 10 * 1
    // + 64 * 1 = 74, plus the offset of the first changed character. The characters follow on
    // controller 0x74.
    sendControlChange(controller, _displayCellWidth * (column % columnsInDisplay) + 64 * row + change.start);
    for (const char character : change.characters)
        sendControlChange(controller + 1, character);
}

// Values of digits, 16 more where a point follows.
std::string SXRemoteMixerSAC::getTimeText() const {
    constexpr char point = 0x10;
    const auto& [bars, clock, isBeforeFirstBar] = getSongPosition();
    const bool showsBars = _timeDisplayMode == SXZoroView::BarsAndBeats;
    const int32_t firstWidth = showsBars && bars.bar >= 100 ? 3 : 2;
    std::string text = showsBars ? formatDigits(std::abs(bars.bar), firstWidth) + formatDigits(bars.beat, 2) +
                                       formatDigits(bars.subBeat, 2) + formatDigits(bars.tick, 2)
                                 : formatDigits(clock.hours, 2) + formatDigits(clock.minutes, 2) +
                                       formatDigits(clock.seconds, 2) + formatDigits(clock.frames, 2);
    text.resize(_timeDigitCount); // of the last number there may be room for one digit
    // Keeps the low four bits of each character: '7' is 0x37 and becomes 7, or 0x17 with a point.
    for (char& digit : text)
        digit &= 0x0F;
    for (const int32_t index : {firstWidth - 1, firstWidth + 1, firstWidth + 3})
        text[index] |= point;
    return text;
}

// From the right to the left, as far as there are changes.
void SXRemoteMixerSAC::updateTimeDisplay() {
    const std::string text = getTimeText();
    const auto first = std::ranges::mismatch(text, _sentTimeText).in1 - text.begin();
    if (first == _timeDigitCount)
        return;
    // Index of the last changed digit; the return above makes sure that there is one.
    // _sentTimeText has to be as long as text, since the comparison from the right checks only for
    // the end of text.
    const auto last = text.rend() - std::mismatch(text.rbegin(), text.rend(), _sentTimeText.rbegin()).first - 1;
    _sentTimeText = text;
    // Positions count from the right: with eight digits, a last change at index 6 gives 8 - 6 - 1
    // = 1. Digits between the first and the last change are sent even if they are the same.
    sendControlChange(digitPositionController, _timeDigitCount - static_cast<int32_t>(last) - 1);
    for (auto digit = last; digit >= first; --digit)
        sendControlChange(digitController, text[digit]);
}
