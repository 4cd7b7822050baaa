/*
 * Gives the controls of the transport bar their actions, formatters, images and tool tips once the
 * view is loaded. loadView() leads through the groups in turn, then links the fields for the
 * keyboard, fits the lettering and applies the time display. Except for the position field,
 * controls may be missing from a layout, so the helpers pass over null. An action either has this
 * bar as its responder, and then runs through its performAction(), or keeps the responder it had.
 */
#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Transport/SXSongRecorder.h"
#include "Common/Application/Transport/SXTransportBarViewController.h"
#include "Common/Application/Windows/SXLetterFitting.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Formatters/SXBeatPosFormatter.h"
#include "Common/UserInterface/Formatters/SXSecondsFormatter.h"
#include "Common/UserInterface/Formatters/SXSignatureDenomFormatter.h"
#include "Common/UserInterface/Formatters/SXSignatureNumFormatter.h"
#include "Common/UserInterface/Formatters/SXSmpteFormatter.h"
#include "ZKAudio/Mixer/ZKAudioMixer.h"
#include "ZKAudio/Mixer/ZKAudioMixerTrack.h"
#include "ZKAudio/UserInterface/Mixer/Strips/ZKAudioFaderFormatter.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioMeterView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKFont.h"
#include "ZKUserInterface/Graphics/ZKImage.h"

#include <algorithm>
#include <initializer_list>

// How the transport bar's controls begin: what a UI document doesn't say of them.

namespace {

constexpr int32_t isCentred = 2;

ZKRef<ZKNumberFormatter> newTempoFormatter() {
    ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    // The precision is read when the formatter is made; this formatter doesn't follow a later
    // change of the setting by itself.
    formatter->setPrecision(SXSettings::tempoPrecision.get());
    formatter->setMinValue(15);
    formatter->setMaxValue(960);
    return formatter;
}

/// Its digits have one width, so that the clock stands still while it runs.
ZKFont* newClockFont(ZKFont* font, float height) {
    // This relies on a sister font whose name ends in Tabular: for a font named Plain it asks for
    // "Plain Tabular", in bold.
    return ZKFont::fontWithNameStyleHeight(ZKString::createWithFormat("%@ Tabular", font->getName()), ZKFont::Bold,
                                           height);
}

/// While the button can't be pressed its sign is pale, as its title would be.
void setImage(ZKButton* button, ZKImage* image) {
    if (!button || !image)
        return;
    const ZKRef<ZKImage> paleImage = ZKImage::createWithSize(image->getSize().width, image->getSize().height);
    // Between these two calls drawing goes into the pale image instead of the screen, so they must
    // stay a pair. The original image is only read and serves the enabled button as it is.
    paleImage->lockFocus();
    image->compositeToPoint({}, ZKImage::HalfTransparent);
    paleImage->unlockFocus();
    button->setImage(image);
    button->setDisabledImage(paleImage);
}

void setLevelToolTip(ZKControl* slider, ZKString* toolTip, ZKString* prefix) {
    slider->setToolTip(toolTip);
    // The slider sends its action during the drag, so the level is heard at once, and the
    // formatter puts the prefix before the value shown.
    slider->setIsContinuous(true);
    const ZKRef<ZKAudioFaderFormatter> formatter = ZKNew<ZKAudioFaderFormatter>();
    formatter->setPrefix(prefix);
    slider->setToolTipFormatter(formatter);
}

/// Start and end stand one below the other, with the tempo beside them.
void chainFields(std::initializer_list<ZKTextField*> fields) {
    const ZKRef<ZKList> present = ZKNew<ZKList>();
    // Fields that the layout lacks are left out of the list, so the key chain closes over the gap:
    // without a tempo field, the end is followed by the numerator.
    for (ZKTextField* field : fields)
        if (field)
            present->addObject(field);
    ZKView::chainKeyViews(present, false);
}

} // namespace

void SXTransportBarViewController::loadView() {
    // This comes first, because everything below works on the loaded view and the controls found
    // in it.
    loadViewFromUserInterface("TransportBar"_zk);
    constexpr int32_t growsWithItsWidth = 2;
    getView()->setAutoresizingMask(growsWithItsWidth);
    getView()->setAutoresizesSubviews(true);
    setUpTimeFields();
    setUpTransportButtons();
    setUpSynchronisation();
    setUpTempo();
    setUpLevels();
    chainFields({_playStartField, _playEndField, _tempoField, _numeratorField, _denominatorField});
    // Each control is fitted to its own title, after the set-up above has emptied the titles of
    // the transport buttons.
    for (ZKControl* control : ZKEach<ZKControl>(getView()->getSubviews()))
        if (control->getTitle())
            SXFitLetters(control, control->getTitle());
    // The first button is fitted once more with the title of the second, so that the longer word
    // counts for it too.
    if (_punchInButton && _punchOutButton) // they stand together
        SXFitLetters(_punchInButton, _punchOutButton->getTitle());
    // This comes last, when the formatters, the display mode and the fields are all in place.
    applyTimeDisplayMode();
}

// A null control is passed over, so callers needn't ask whether the layout has it. With isTarget
// false the responder is left as it was, and the action doesn't come to this bar through it.
void SXTransportBarViewController::setUp(ZKControl* control, const char* actionName, bool isTarget) {
    if (!control)
        return;
    control->setActionName(ZKString::createStaticWithConstCString(actionName));
    if (isTarget)
        control->setResponder(this);
}

void SXTransportBarViewController::setUpTimeFields() {
    constexpr float greatestPlainHeight = 21;
    constexpr float largeTextHeight = 20;
    // The position field is the one control that every layout must have.
    ZKAssert(_playPositionField);
    // Only a tall field gets the large clock font: a height of 22 does, while one of 21 keeps the
    // font of the layout.
    if (_playPositionField->getFrame().height > greatestPlainHeight)
        _playPositionField->setFont(newClockFont(_playPositionField->getDrawingFont(), largeTextHeight));
    // Range and position have a beat formatter each, so that one can be changed without the other.
    _rangeFormatter = ZKNew<SXBeatPosFormatter>();
    _positionFormatter = ZKNew<SXBeatPosFormatter>();
    _smpteFormatter = ZKNew<SXSmpteFormatter>();
    _secondsFormatter = ZKNew<SXSecondsFormatter>();
    // The mode and the SMPTE type are taken over as they are now;
    // SXTransportBarController::updateTimeDisplay() passes on later changes.
    _displayMode = SXCurrentWork::get()->getTimeDisplayMode();
    _smpteType = SXSongRecorder::get()->getSmpteType();
    setUp(_playStartField, "SXTakeSetPlayRangeStartAction", true);
    setUp(_playEndField, "SXTakeSetPlayRangeEndAction", true);
    setUp(_playPositionField, "SXTakeSetPlayStartPosAction", true);
    for (ZKTextField* field : {_playStartField.get(), _playEndField.get(), _playPositionField.get()})
        if (field) {
            field->setTextAlignment(isCentred);
            // The letters are fitted to a long sample and not to the present text, so their size
            // doesn't change as the song runs on.
            SXFitLetters(field, "0000.00.00.000"_zk);
        }
}

void SXTransportBarViewController::setUpTransportButton(ZKButton* button, int32_t imageNumber, int32_t type,
                                                        const char* actionName, bool isTarget) {
    if (!button)
        return;
    setImage(button, ZKImage::imageWithLegacyResourceId(imageNumber));
    button->setButtonType(type);
    // The image takes the place of the title, and the button begins as switched off.
    button->setTitle(""_zk);
    button->setIntValue(0);
    // The bar floats beside the documents, so a click must press the button at once, even if it is
    // also the one that activates the window.
    button->setAcceptsFirstMouse(true);
    setUp(button, actionName, isTarget);
}

void SXTransportBarViewController::setUpTransportButtons() {
    constexpr int32_t play = 150, stop = 151, record = 152, forward = 153, rewind = 154, isRecording = 160;
    // The two winding buttons don't have this bar as their responder, unlike the three that
    // follow.
    setUpTransportButton(_rewindButton, rewind, ZKButton::PressAndRelease, "SXPerformFastRewindAction", false);
    setUpTransportButton(_forewindButton, forward, ZKButton::PressAndRelease, "SXPerformFastForewindAction", false);
    setUpTransportButton(_stopButton, stop, ZKButton::Momentary, "SXStopPlayingAction", true);
    setUpTransportButton(_playButton, play, ZKButton::Toggle, "SXStartPlayingAction", true);
    // Recording comes to this bar although getActions() has no entry for it: performAction() hands
    // it on and then sets the button to the real state.
    setUpTransportButton(_recordButton, record, ZKButton::Toggle, "SXToggleRecordingAction", true);
    // The alternate images are those of the switched-on state, so they are given only to the two
    // toggling buttons.
    if (_playButton)
        _playButton->setAlternateImage(ZKImage::imageNamed("PlayOn"_zk));
    if (_recordButton)
        _recordButton->setAlternateImage(ZKImage::imageWithLegacyResourceId(isRecording));
    // From here on plain setUp() is used, so these buttons keep the type and title of the layout;
    // the locators get an image besides.
    setUp(_cycleButton, "SXTakeLoopModeAction", true);
    setUp(_goToLeftLocatorButton, "SXGoToLeftLocatorAction", true);
    setImage(_goToLeftLocatorButton, ZKImage::imageNamed("LeftLocator"_zk));
    setUp(_goToRightLocatorButton, "SXGoToRightLocatorAction", true);
    setImage(_goToRightLocatorButton, ZKImage::imageNamed("RightLocator"_zk));
    setUp(_punchInButton, "SXTogglePunchInAction", false);
    setUp(_punchOutButton, "SXTogglePunchOutAction", false);
}

void SXTransportBarViewController::setUpSynchronisation() {
    setUp(_syncMasterButton, "SXToggleSyncMasterAction", false);
    setUp(_syncSlaveButton, "SXToggleSyncSlaveAction", false);
    ZKMenu* menu = _syncPullDown ? _syncPullDown->getMenu() : nullptr;
    if (!menu)
        return;
    // Otherwise the menu would decide for itself which items are enabled, and undo the
    // setEnabled(false) below.
    menu->setAutoenablesItems(false);
    constexpr const char* actionNames[] = {"SXToggleSyncMasterAction", "SXToggleSyncSlaveAction",
                                           "SXShowMidiPortsPreferencesAction", "SXToggleSyncHostTransportAction"};
    // The names belong to the items by position, so their order must be that of the menu in the
    // layout. The shorter of the two ends the loop: a menu of three items gets the first three
    // names.
    for (int32_t index = 0; index < std::min<int32_t>(menu->getNumberOfItems(), std::ssize(actionNames)); ++index)
        menu->getItemAtIndex(index)->setActionName(ZKString::createStaticWithConstCString(actionNames[index]));
    // The host's item begins disabled, and a shorter menu simply goes without it.
    if (menu->getNumberOfItems() > hostTransportItem)
        menu->getItemAtIndex(hostTransportItem)->setEnabled(false);
    // Master and slave are kept only as a pair; with a single item both members stay as they were.
    if (menu->getNumberOfItems() > 1) {
        _syncMasterItem = menu->getItemAtIndex(0);
        _syncSlaveItem = menu->getItemAtIndex(1);
    }
}

void SXTransportBarViewController::setUpTempo() {
    _tempoFormatter = newTempoFormatter();
    if (_tempoField) {
        _tempoField->setFormatter(_tempoFormatter);
        // The tempo changes while the user drags, and not only when he lets go.
        _tempoField->setIsContinuous(true);
        _tempoField->setRelativeEditingEnabled(true);
    }
    if (_numeratorField)
        _numeratorField->setFormatter(ZKNew<SXSignatureNumFormatter>());
    if (_denominatorField)
        _denominatorField->setFormatter(ZKNew<SXSignatureDenomFormatter>());
    for (ZKTextField* field : {_tempoField.get(), _numeratorField.get(), _denominatorField.get()})
        if (field)
            field->setDragAndEditEnabled(true);
    // These four are the actions that isForSong() names. They come to this bar first, so that the
    // musical bar on show is attached to them before the song's controller gets them.
    setUp(_tempoField, "SXTransportBarSetTempoAction", true);
    setUp(_numeratorField, "SXTransportBarSetNumeratorAction", true);
    setUp(_denominatorField, "SXTransportBarSetDenominatorAction", true);
    setUp(_stretchButton, "SXToggleIsNoteAdaptionToTempoActiveAction", true);
    if (_stretchButton)
        _stretchButton->setToolTip(
            ZKLocalizedString("While this is on, the notes follow when the tempo changes", "TransportBar"));
}

/// It is that of the first track, as the user learns where there are several.
void SXTransportBarViewController::nameVolume() {
    if (!_volumeSlider)
        return;
    // With no mixer or a single visible track the plain word is enough. With two or more, a first
    // track called Piano gives "Volume of Piano" as the tip and "Piano: " before the value.
    if (!getMixer() || getMixer()->getNumberOfVisibleTracks() < 2)
        return setLevelToolTip(_volumeSlider, ZKLocalizedString("Volume", "TransportBar"),
                               ZKLocalizedString("Volume: ", "TransportBar"));
    // Where the mixer has at least two visible tracks there must be a first one, so it isn't
    // checked for null.
    ZKString* name = getFirstTrack()->getTitle();
    setLevelToolTip(_volumeSlider,
                    ZKString::createWithFormatString(ZKLocalizedString("Volume of %@", "TransportBar"), name),
                    ZKString::createWithFormat("%@: ", name));
}

void SXTransportBarViewController::setUpLevels() {
    // The click button's action isn't directed to this bar; that of its slider is, and ends in
    // changeClickGain().
    setUp(_clickButton, "SXActivateClickAction", false);
    setUp(_volumeSlider, "SXTransportBarVolumeAction", true);
    setUp(_clickSlider, "SXClickGainAction", true);
    nameVolume();
    if (_clickSlider)
        setLevelToolTip(_clickSlider, ZKLocalizedString("Click", "TransportBar"),
                        ZKLocalizedString("Click: ", "TransportBar"));
    // The click control need not be a slider, and then no range is set. The range from 0 to 1 is
    // that of the fader positions that changeClickGain() converts, with 0 as the place where the
    // click may be switched off.
    if (ZKSlider* slider = ZKCast<ZKSlider>(_clickSlider.get())) {
        slider->setMinFloatValue(0);
        slider->setMaxFloatValue(1);
    }
    if (_meterView)
        _meterView->setNumberOfChannels(2);
}
