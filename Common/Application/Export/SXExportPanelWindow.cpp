/*
 * Builds the contents of the export window from the kind of export and the current settings. A
 * rebuild throws the old layout away and adds rows from top to bottom; the list of tracks
 * determines _trackAreaBottom, from which the rows beneath it and finally the height of the window
 * follow. While they read the settings, the rows for range and channels may also replace a value
 * that cannot be used here, so later rows see the corrected one. The states of the track switches,
 * the timing for MIDI and the scroll position are not in the settings and are carried from the old
 * controls to the new.
 */
#include "Common/Application/Export/SXExportPanel.h"
#include "Common/Model/CommonModel.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

// How the export panel looks. A choice that asks for other controls lets all of them be made anew; only the switches of
// the tracks say more than the settings, and stay.

namespace {

constexpr float windowWidth = 598;
constexpr float labelX = 12;
constexpr float controlX = 88;
constexpr float rowHeight = 26;
constexpr float controlHeight = 18;
constexpr float trackRowHeight = 24;
constexpr float trackY = 93;
// From controlX this reaches 88 + 498 = 586, which leaves 12 at the right of the window, as much
// as labelX leaves at the left.
constexpr float trackWidth = 498;
constexpr int32_t trackColumnCount = 3;

// Rows 0, 1 and 2 start at 12, 38 and 64. A fourth would start at 90, so the tracks at 93 come
// just beneath the third.
constexpr float getRowY(int32_t row) { return 12 + static_cast<float>(row) * rowHeight; }

// Keeps the order of the numbers, so that the index of a title in a pop-up is also the index of
// its number in the list.
template <class Describe>
ZKList* describeEach(ZKList* numbers, Describe&& describe) {
    ZKList* titles = ZKNew<ZKList>().autorelease();
    for (ZKNumber* number : ZKEach<ZKNumber>(numbers))
        titles->addObject(describe(number));
    return titles;
}

// The order of the titles carries meaning: callers pass the kind or the time range itself as the
// index to select.
ZKList* localizeEach(std::initializer_list<const char*> titles) {
    ZKList* localized = ZKNew<ZKList>().autorelease();
    for (const char* title : titles)
        localized->addObject(ZKLocalizedString(title, "Export"));
    return localized;
}

// Gives the index of the first equal number, or -1 if there is none. The comparison is exact; that
// suits sample rates because chooseWithinFormat takes over the value from the list instead of
// keeping a nearly equal one.
int32_t findNumber(ZKList* numbers, double value) {
    int32_t index = 0;
    for (ZKNumber* number : ZKEach<ZKNumber>(numbers)) {
        if (number->getDoubleValue() == value)
            return index;
        ++index;
    }
    return -1;
}

} // namespace

void SXExportPanel::openWindow() {
    openWindowWithStyleMask(ZKWindow::Panel);
    // The user cannot resize the window, since its size follows from the layout and is set at the
    // end of buildBottomRow.
    getWindow()->setWidthSizable(false);
    getWindow()->setHeightSizable(false);
    getWindow()->setClosesWindowControllerWhenPerformingClose(true); // which asks whether an export runs
}

void SXExportPanel::rebuild() {
    // The switches are used again, so they leave their old area before it is dropped and can be
    // put into a new one.
    for (ZKSwitchButton* one : _trackSwitches)
        one->removeFromSuperview();
    getWindow()->getRootView()->removeAllSubviews();
    // Emptied because the builders register their controls anew; otherwise the old ones would stay
    // in it and the track switches would be entered twice.
    _controls->removeAllObjects();
    buildControls();
    getWindow()->display();
}

// Creates a control that sends the named action to this panel, and registers it in _controls. A
// control that should not be treated with the others has to be taken out again, as buildBottomRow
// does with Cancel.
template <class Control>
ZKRef<Control> SXExportPanel::addControl(ZKRect frame, const char* actionName) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    control->setResponder(this);
    control->setActionName(ZKString::createStaticWithConstCString(actionName));
    getWindow()->addSubview(control);
    _controls->addObject(control);
    return control;
}

ZKRef<ZKPopUpButton> SXExportPanel::addPopUp(ZKRect frame, const char* actionName, ZKList* titles,
                                             int32_t selectedIndex) {
    ZKRef<ZKPopUpButton> popUp = addControl<ZKPopUpButton>(frame, actionName);
    // The titles come first, because the selection is an index into them.
    popUp->setItemTitles(titles);
    popUp->selectItemAtIndex(selectedIndex);
    return popUp;
}

void SXExportPanel::addLabel(float y, const char* title) {
    constexpr int32_t alignsRight = 1;
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    // The label is 88 - 12 - 8 = 68 wide, so its right-aligned text ends 8 before the controls.
    label->setFrame({labelX, y, controlX - labelX - 8, controlHeight});
    label->setTextAlignment(alignsRight);
    label->setTitle(ZKLocalizedString(title, "Export"));
    getWindow()->addSubview(label);
}

void SXExportPanel::buildControls() {
    getWindow()->setTitle(_kind == Audio ? ZKLocalizedString("Save Audio", "Export")
                                         : ZKLocalizedString("Save MIDI", "Export"));
    addLabel(getRowY(0), "Format:");
    addLabel(getRowY(1), "Range:");
    addLabel(getRowY(2), "Channels:");
    addLabel(trackY, "Tracks:");
    // The titles stand in the order of the values of _kind, which is the selected index.
    _kindPopUp = _showsKindChooser ? addPopUp({controlX, getRowY(0), 120, controlHeight}, "SXSelectKindAction",
                                              localizeEach({"Audio", "MIDI"}), _kind)
                                   : nullptr;
    // The chooser is 120 wide, and 126 adds a gap of 6. buildAudioControls starts at the same
    // place, as its pop-ups and the one for MIDI take turns there.
    const float formatX = _showsKindChooser ? controlX + 126 : controlX;
    // Read before the field is replaced, as the old pop-up is the place where the timing is kept.
    // Audio clears the field, so after a change to audio and back the timing starts at 0 again.
    const int32_t timing = _midiQuantizePopUp ? _midiQuantizePopUp->getIntValue() : 0;
    _midiQuantizePopUp = _kind == Midi
                             ? addPopUp({formatX, getRowY(0), 246, controlHeight}, "",
                                        localizeEach({"As Specified in Tracks", "Quantized for Notation"}), timing)
                             : nullptr;
    // The order counts from here on. The range may change, and the spot switch depends on it; the
    // channels settle the mixdown, on which the bottom row depends; the track switches set
    // _trackAreaBottom, and the spot switch moves it down before the bottom row is placed.
    buildAudioControls();
    buildRangeControls();
    buildChannelControls();
    buildTrackSwitches();
    buildSpotSwitch();
    buildBottomRow();
}

void SXExportPanel::buildAudioControls() {
    // Cleared even for MIDI, so that the fields do not keep pop-ups of an earlier layout.
    _formatPopUp = _sampleRatePopUp = _sampleFormatPopUp = nullptr;
    if (_kind != Audio)
        return;
    const float x = _showsKindChooser ? controlX + 126 : controlX;
    const float y = getRowY(0);
    ZKList* formats = ZKSoundFile::getFileFormatCodes();
    _formatPopUp = addPopUp(
        {x, y, 120, controlHeight}, "SXSelectSoundFileFormatAction",
        describeEach(formats,
                     [](ZKNumber* format) { return ZKSoundFile::getFileFormatDescription(format->getIntValue()); }),
        findNumber(formats, _settings.getFileFormat()));
    ZKList* rates = _settings.getSampleRates();
    _sampleRatePopUp =
        addPopUp({x + 126, y, 90, controlHeight}, "SXExportPanelSetSampleRate",
                 describeEach(rates,
                              [](ZKNumber* rate) {
                                  // The division is for the title alone: 44100 reads "44.100 kHz",
                                  // while the index still leads to the exact rate in the list.
                                  return ZKString::createWithFormat("%0.3f kHz", rate->getDoubleValue() / 1000);
                              }),
                 findNumber(rates, _settings.getSampleRate()));
    ZKList* sampleFormats = _settings.getSampleFormats();
    _sampleFormatPopUp = addPopUp(
        {x + 222, y, 150, controlHeight}, "SXExportPanelSetSampleFormat",
        describeEach(sampleFormats, [](ZKNumber* format) { return ZKAudioGetSampleFormatName(format->getIntValue()); }),
        findNumber(sampleFormats, _settings.getSampleFormat()));
    // Comes last, as it reaches into the pop-ups for format and rate.
    updateSampleRateItems();
}

// With a limited rate, this leaves enabled the formats that can hold the current rate, and among
// the rates just that one. The loops count through the same lists from which buildAudioControls
// made the titles; in another order the wrong items would be disabled.
void SXExportPanel::updateSampleRateItems() {
    if (!_isSampleRateLimited)
        return;
    ZKNumber* rate = ZKNumber::createWithDouble(_settings.getSampleRate());
    int32_t index = 0;
    for (ZKNumber* format : ZKEach<ZKNumber>(ZKSoundFile::getFileFormatCodes()))
        _formatPopUp->setItemEnabledAtIndex(
            index++, SXExportSettings::getSampleRatesOf(format->getIntValue())->containsObject(rate));
    index = 0;
    for (ZKNumber* other : ZKEach<ZKNumber>(_settings.getSampleRates()))
        _sampleRatePopUp->setItemEnabledAtIndex(index++, other->isEqual(rate));
}

void SXExportPanel::buildRangeControls() {
    // MIDI cannot use the ranges from OwnRangeOfEachTrack on. The replacement is proposed, not
    // set, so the stored choice remains for a later export of sound. It has to happen before the
    // range is read for the pop-up.
    if (_kind == Midi && _settings.getTimeRange() >= OwnRangeOfEachTrack)
        _settings.proposeTimeRange(EntireArrangement);
    const int32_t timeRange = _settings.getTimeRange();
    const float y = getRowY(1);
    _rangePopUp = addPopUp(
        {controlX, y, 246, controlHeight}, "SXSelectTimeRangeAction",
        localizeEach({"Entire Arrangement", "Between Locators", "As Reference Track",
                      "From Start of Reference Track until End of Arrangement", "Individual Range for each Track",
                      "Individual File for each Marker Region", "Individual File for each Note"}),
        timeRange);
    // The values of the time range serve as item indices, so the titles above must keep the order
    // of those values.
    for (int32_t index = OwnRangeOfEachTrack; index <= FileForEachNote; ++index)
        _rangePopUp->setItemEnabledAtIndex(index, _kind == Audio);
    // Asked while the old pop-up is still in its field; the next line gives it up.
    const int32_t referenceIndex = findReferenceIndex();
    _referenceTrackPopUp = nullptr;
    if (timeRange != AsReferenceTrack && timeRange != FromReferenceTrackToEnd)
        return;
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setFrame({controlX + 258, y, 88, controlHeight});
    label->setTitle(ZKLocalizedString("Reference Track:", "Export"));
    getWindow()->addSubview(label);
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    for (const SXTrack* track : ZKEach<SXTrack>(_arrangement->getTracks()))
        titles->addObject(track->getName());
    _referenceTrackPopUp = addPopUp({controlX + 350, y, 148, controlHeight}, "", titles, referenceIndex);
    // Tracks without notes are disabled rather than left out, so an index in the pop-up stays the
    // position of the track in the arrangement.
    int32_t index = 0;
    for (SXTrack* track : ZKEach<SXTrack>(_arrangement->getTracks()))
        _referenceTrackPopUp->setItemEnabledAtIndex(index++, hasNotes(track));
}

void SXExportPanel::buildChannelControls() {
    const float y = getRowY(2);
    // A host plays the tracks one by one.
    const bool canMix = ZKAudioTimeManager::getDefaultTimeManager()->getClientMode() == ZKAudioTimeManager::StandAlone;
    // Proposed, so that the user's own preference for a mix is untouched. It comes first because
    // the radio buttons, the switch for SXDs and later the layout pop-up depend on the answer.
    if (!canMix)
        _settings.proposeMixdown(false);
    const ZKRef<ZKRadioButton> mixdown =
        addControl<ZKRadioButton>({controlX, y, 84, controlHeight}, "SXSelectStereoMixAction");
    mixdown->setTitle(_kind == Audio ? ZKLocalizedString("Stereo Mix", "Export") : ZKLocalizedString("All", "Export"));
    mixdown->setIntValue(_settings.isMixdown());
    mixdown->setIsEnabled(canMix);
    const ZKRef<ZKRadioButton> singleFiles =
        addControl<ZKRadioButton>({controlX + 90, y, 180, controlHeight}, "SXSelectSingleFilesAction");
    singleFiles->setTitle(ZKLocalizedString("Save each track as a single file", "Export"));
    // Both buttons are set from one flag and its opposite, so exactly one of them is on.
    singleFiles->setIntValue(!_settings.isMixdown());
    // Stays null for MIDI and for a mix: an SXExportedAnalysis describes the sound of a single
    // track, which a mixed file does not contain.
    _writeSXDsSwitch = nullptr;
    if (_kind == Audio && !_settings.isMixdown()) {
        _writeSXDsSwitch = addControl<ZKSwitchButton>({controlX + 276, y, 90, controlHeight}, "SXExportSXDsAction");
        _writeSXDsSwitch->setTitle(ZKLocalizedString("Write SXDs", "Export"));
        _writeSXDsSwitch->setIntValue(_settings.writesAnalyses());
    }
}

// Switches that are there already are of the same phrase.
void SXExportPanel::buildTrackSwitches() {
    constexpr int32_t mostRows = 10;
    // Without a mixer the list is empty. Then there are no rows, the loop does not run, and
    // nothing is divided by rowCount.
    ZKList* tracks = getMixer() ? getMixer()->getVisibleTracks() : ZKNew<ZKList>().autorelease();
    // Rounds up: 7 tracks give (7 + 2) / 3 = 3 rows.
    const int32_t rowCount = (tracks->getCount() + trackColumnCount - 1) / trackColumnCount;
    // Old and new tracks are matched by position, and the count alone decides. If it is the same,
    // the switches keep their titles and what the user has switched; otherwise they are made anew
    // with their initial states.
    const bool isNew = _trackSwitches->getCount() != tracks->getCount();
    if (isNew)
        _trackSwitches->removeAllObjects();
    // Up to 30 tracks fit into ten rows of three. With 31 there are (31 + 2) / 3 = 11 rows, and
    // the list scrolls.
    const bool scrolls = rowCount > mostRows;
    const float margin = scrolls ? 6 : 0; // within the border of the list
    // The 16 leave room for the vertical scroller. Columns are 498 / 3 = 166 wide without it, and
    // (482 - 12) / 3, nearly 157, with it.
    const float width = scrolls ? trackWidth - 16 : trackWidth;
    const float columnWidth = (width - 2 * margin) / trackColumnCount;
    const ZKRef<ZKView> area = ZKNew<ZKView>();
    area->setFrame({controlX, trackY, width, static_cast<float>(rowCount) * trackRowHeight + 2 * margin});
    for (int32_t index = 0; index < tracks->getCount(); ++index) {
        ZKAudioMixerTrack* track = tracks->getObjectAtIndex<ZKAudioMixerTrack>(index);
        if (isNew) {
            const ZKRef<ZKSwitchButton> one = ZKNew<ZKSwitchButton>();
            one->setResponder(this);
            one->setActionName("SXChooseExportTrackAction"_zk);
            one->setTitle(track->getTitle());
            one->setIntValue(isInitiallySelected(track));
            _trackSwitches->addObject(one);
        }
        // Fills column after column: with 3 rows, index 4 goes to column 1 and row 1, and index 6
        // to the top of column 2.
        _trackSwitches[index]->setFrame({margin + static_cast<float>(index / rowCount) * columnWidth,
                                         margin + static_cast<float>(index % rowCount) * trackRowHeight,
                                         columnWidth - 8, controlHeight});
        area->addSubview(_trackSwitches[index]);
        _controls->addObject(_trackSwitches[index]);
    }
    // A scrolling list ends at a fixed place and is 345 - 93 - 6 = 246 high. Otherwise the rows
    // decide: 3 of them give 93 + 72 + 6 = 171.
    _trackAreaBottom = scrolls ? 345 : trackY + static_cast<float>(rowCount) * trackRowHeight + 6;
    if (!scrolls)
        return getWindow()->addSubview(area);
    // Taken from the old list before that is replaced. With new switches the old position means
    // nothing, and the list starts at its origin.
    const ZKPoint position = _trackList && !isNew ? _trackList->getClipView()->getScrollPosition() : ZKPoint{};
    _trackList = ZKNew<ZKScrollView>();
    _trackList->setFrame({controlX, trackY, trackWidth, _trackAreaBottom - trackY - 6});
    _trackList->setHasVerticalScroller(true);
    _trackList->setBorderStyle(2);
    // Within the scroll view the area starts at 0, no longer at its place in the window.
    area->setFrame({0, 0, width, area->getFrame().height});
    _trackList->setDocumentView(area);
    getWindow()->addSubview(_trackList);
    _trackList->getClipView()->scrollToPointAndUpdateScrollers(position);
}

// What would be heard now. A group that is chosen alone brings all its tracks, also those that a solo silences.
bool SXExportPanel::isInitiallySelected(ZKAudioMixerTrack* mixerTrack) {
    const ZKRef<ZKList> list = getMixer()->getVisibleTracks();
    const ZKEach<ZKAudioMixerTrack> tracks(list);
    const bool isGroup = mixerTrack->getType() == ZKAudioMixerGroupTrack;
    const bool hasSolo = std::ranges::any_of(tracks, [](ZKAudioMixerTrack* track) { return track->isSolo(); });
    // A mute counts even for a track that is soloed itself; a solo elsewhere silences the tracks
    // that have none.
    const bool isSilent = mixerTrack->isMuted() || (hasSolo && !mixerTrack->isSolo());
    // Audio tracks without notes are off as well. getTrack is asked for audio tracks alone, since
    // the test of the type stands before it.
    if (isSilent || (mixerTrack->getType() == ZKAudioMixerAudioTrack && !hasNotes(getTrack(mixerTrack))))
        return false;
    // A muted group silences the tracks that reach it, unless the group has a solo. It is not
    // counted as a group over itself.
    const auto isSilencedBy = [mixerTrack](ZKAudioMixerTrack* group) {
        return group != mixerTrack && mixerTrack->reaches(group) && group->isMuted() && !group->isSolo();
    };
    // The recursion goes one step deep: it is entered for tracks that are not groups, and for
    // those isGroup ends the condition below before this is called again.
    const auto isHeardMember = [this, mixerTrack](ZKAudioMixerTrack* track) {
        return track->getType() != ZKAudioMixerGroupTrack && track->reaches(mixerTrack) && isInitiallySelected(track);
    };
    // While something is soloed, a group is switched on only if at least one of its tracks would
    // be too. Without a solo, its members are not asked.
    return std::ranges::none_of(tracks, isSilencedBy) &&
           !(isGroup && hasSolo && std::ranges::none_of(tracks, isHeardMember));
}

bool SXExportPanel::hasStereoTrack() {
    // Only the low byte tells the channel format here; higher bits are masked off before the
    // comparison.
    constexpr int32_t formatMask = 0xFF;
    for (ZKAudioMixerTrack* track : ZKEach<ZKAudioMixerTrack>(getSelectedTracks()))
        if ((track->getChannelFormat() & formatMask) == ZKAudioStereo)
            return true;
    return false;
}

// Files of their own ranges have no common place in the editor's tracks.
void SXExportPanel::buildSpotSwitch() {
    _spotSwitch = nullptr;
    if (_kind != Audio || !SXSettings::showsProToolsMenu.get())
        return;
    const bool canSpot = _settings.getTimeRange() < OwnRangeOfEachTrack;
    _spotSwitch = addControl<ZKSwitchButton>({controlX, _trackAreaBottom + 4, 300, controlHeight},
                                             "SXExportPanelToggleSpotToProTools");
    _spotSwitch->setTitle(ZKLocalizedString("Spot To ProTools", "Export"));
    // Shown as off while the range forbids it, but the setting is not changed, so the choice
    // returns with a range that all files share.
    _spotSwitch->setIntValue(canSpot && _settings.spotsFiles());
    _spotSwitch->setIsEnabled(canSpot);
    // Makes room for the switch just when there is one: a bottom of 171 becomes 197, and the rows
    // beneath and the window's height follow.
    _trackAreaBottom += rowHeight;
}

void SXExportPanel::buildBottomRow() {
    _layoutPopUp = nullptr;
    // Splitting needs two channels, so the choice is offered for a mix or if a selected track is
    // stereo. The layout is itself the index: 0 is interleaved, 1 is split.
    if (_kind == Audio && (_settings.isMixdown() || hasStereoTrack()))
        _layoutPopUp = addPopUp({controlX + 378, getRowY(2), 120, controlHeight}, "SXExportPanelSetFileLayout",
                                ZKList::createWithObjects("Interleaved"_zk, "Split Stereo"_zk), _settings.getLayout());
    // Prepared here but not added to the window. Its values run from 0 to 1, and _lastProgress
    // starts over with it.
    _progressBar = ZKNew<ZKProgressBar>();
    _progressBar->setFrame({controlX, _trackAreaBottom + 6, trackWidth, 12});
    _progressBar->setMinValue(0);
    _progressBar->setMaxValue(1);
    _lastProgress = 0;

    const float y = _trackAreaBottom + 30;
    _statusLabel = ZKNew<ZKLabel>();
    _statusLabel->setFrame({controlX, y, 290, 20});
    _statusLabel->setTextAlignment(0);
    // There is room for one message, and realtime goes before the limited rate.
    _statusLabel->setTitle(_isRealtime ? ZKLocalizedString("Export will be performed in realtime.", "Export")
                           : _isSampleRateLimited
                               ? ZKLocalizedString("Sample rate is limited by active plug ins.", "Export")
                               : ""_zk);
    getWindow()->addSubview(_statusLabel);
    _cancelButton = addControl<ZKButton>({controlX + 322, y, 84, 20}, "performCancel");
    _cancelButton->setTitle(ZKLocalizedString("Cancel", "Export"));
    // addControl has just registered it. Whatever is done to the whole of _controls now passes
    // Cancel by.
    _controls->removeObject(_cancelButton);
    const ZKRef<ZKButton> save = addControl<ZKButton>({controlX + 414, y, 84, 20}, "performOK");
    save->setTitle(ZKLocalizedString("Save As ...", "Export"));
    save->setIsEnabled(getSelectedTracks()->getCount() > 0);
    // The buttons are 20 high and leave 12 beneath them. A track area that ends at 171 puts them
    // at 201 and makes the window 233 high.
    getWindow()->setContentSize({windowWidth, y + 32});
}
