// How the panel is put together, once its UI document is there. The document may lack any of its parts.

#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/UserInterface/Browser/OVBrowser.h"
#include "Orvo/UserInterface/Formatters/OVCentFormatter.h"
#include "Orvo/UserInterface/Formatters/OVDecibelFormatter.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorHorizRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorVertiRulerView.h"
#include "Orvo/UserInterface/NoteEditor/OVEditorView.h"
#include "Orvo/UserInterface/OVSettings.h"
#include "Orvo/UserInterface/Panel/OVKeyboardTableView.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKAudio/Processing/ZKAudioLevels.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

namespace {

// Builds the panel from its UI document and connects it with the rest of the program. loadView
// first loads the document, which the set-up steps depend on, as each of them looks for its own
// part and returns early if that is missing. Only then does the controller observe notifications,
// look for soundbanks and fill the controls for the first time. Later notifications come in
// through handleNotification, which looks them up in one shared table and leaves those it doesn't
// answer to the inherited class.
ZKObject* getPreference(ZKString* key) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    return preferences ? preferences->getObjectForKey(key) : nullptr;
}

} // namespace

void OVProcessorController::loadView() {
    // The colour is chosen before the views are loaded, so that they find the right appearance
    // from the start. Without a stored name the current appearance stays.
    if (auto* color = ZKCast<ZKString>(getPreference("OVDefaultColorName"_zk)))
        setColor(color);
    loadViewFromUserInterface("SonvoUIDraft"_zk);
    setUpKeyTable();
    setUpBrowser();
    setUpEditor();
    setUpSliders();
    setUpAutoselect();
    // Observing begins after the parts are set up, because the handlers work on them, and before
    // the search for soundbanks, so that a change it announces reaches this panel as well.
    getNotifications().observe(this);
    if (_tabView)
        _tabView->setDelegate(this);
    OVSoundbankRegistry::getSharedRegistry()->lookForSoundbanks(); // other panels show them, too
    // Called directly, too, so that the list is filled even if the search announces no change.
    reloadSoundbanks();
    // These two also deal with an empty panel: without a program or a selected key they disable
    // their controls.
    updateProgramControls();
    updateKeyMappingControls();
}

void OVProcessorController::showEditor() {
    if (_tabView)
        _tabView->selectItemAtIndex(EditorTab);
}

const ZKNotificationTable<OVProcessorController>& OVProcessorController::getNotifications() {
    using Self = OVProcessorController;
    // Built on the first call and then shared by all controllers, which is possible because it
    // holds pointers to members instead of objects. The last entry also names the key table, as
    // each panel has one of its own.
    static const ZKNotificationTable<Self> notifications = {
        {"ZKSplitViewDidResizeNotification"_zk, &Self::layoutBrowserScroller},
        {"OVSoundbankConfigurationChangedNotification"_zk, &Self::reloadSoundbanks},
        {"ZKUndoManagerDidPerformNotification"_zk, &Self::updateKeyMappingControls},
        {"OVKeyboardTableViewInitsEdit"_zk, &Self::_keyTableView, &Self::showEditor},
    };
    return notifications;
}

void OVProcessorController::handleNotification(ZKNotification* notification) {
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

// -- Keys. The lowest ones are seen first.

void OVProcessorController::setUpKeyTable() {
    if (!_keyTableView)
        return;
    _keyTableView->setDataSource(this);
    _keyTableView->setDelegate(this);
    // Table actions arrive at this controller under this name, and the browser below is wired the
    // same way with another.
    _keyTableView->setActionName("OVSelectKeyAction"_zk);
    _keyTableView->setResponder(this);
    _keyTableView->setDropEnabled(true);
    _keyTableView->setDragEnabled(true);
    // loadKey and writeRowsToPasteboard ask for the one selected row, so there must not be
    // several.
    _keyTableView->setMultipleSelectionAllowed(false);
    if (ZKClipView* clipView = _keyTableView->getEnclosingClipView())
        clipView->setDrawsBackground(false);
    if (ZKScrollView* scrollView = _keyTableView->getEnclosingScrollView())
        scrollView->setHasBorder(false);
    _keyTableView->setRowHeight(15);
    _keyTableView->reloadData();
    // The lowest keys stand at the bottom, so a spot of one by one at the lower edge is scrolled
    // into view; in a table 600 high it lies at 599. The rows must be loaded first, since the
    // height depends on them.
    _keyTableView->scrollRectToVisible({0, _keyTableView->getFrame().height - 1, 1, 1});
}

// -- Phrases. The scroller stands below the columns, and is as wide as what is seen of them.

void OVProcessorController::setUpBrowser() {
    if (!_browser)
        return;
    _browser->setProcessorController(this);
    _browser->setDataSource(this);
    _browser->setAutoresizesSubviews(true);
    _browser->setDragEnabled(true);
    _browser->setBordered(false);
    _browser->setActionName("OVBrowserSelectAction"_zk);
    _browser->setResponder(this);
    _browser->setRowHeight(14);
    // Without a stored choice the browser keeps its own display mode.
    if (OVSettings::browserDisplayMode.isSet())
        _browser->setDisplayMode(OVSettings::browserDisplayMode.get());

    // The scroller can't go into the browser's own pane, so it is added to the view around it.
    // With a pane at y 20 and 300 high it starts at 327.
    constexpr float distance = 7;
    ZKView* pane = _browser->getSuperview();
    ZKView* box = pane ? pane->getSuperview() : nullptr;
    auto* scrollView = _browser->getSubviews()->getFirstObject<ZKScrollView>();
    // In this case the scroll view keeps the scroller it has. _browserScroller stays null, and
    // layoutBrowserScroller does nothing.
    if (!box || !scrollView)
        return;
    const ZKRect frame = pane->getFrame();
    _browserScroller = ZKNew<ZKScroller>();
    _browserScroller->setFrame({frame.x, frame.y + frame.height + distance, frame.width,
                                ZKAppearance::getCurrentAppearance()->getHorizontalScrollerHeight()});
    box->addSubview(_browserScroller);
    // The built-in scroller is switched off before the outer one takes over its work.
    scrollView->setHasHorizontalScroller(false);
    scrollView->setHorizontalScroller(_browserScroller);
    layoutBrowserScroller();
}

// Also called whenever a split view was resized. Only the width changes; the place below the pane
// stays as setUpBrowser chose it.
void OVProcessorController::layoutBrowserScroller() {
    if (!_browserScroller)
        return;
    ZKRect frame = _browserScroller->getFrame();
    frame.width = _browser->getVisibleRect().width;
    _browserScroller->setFrame(frame);
}

// -- Notes

void OVProcessorController::setUpEditor() {
    if (!_zoroView)
        return;
    _zoroView->setController(this);
    ZKScrollView* scrollView = _zoroView->getEnclosingScrollView();
    // Without a scroll view there is nothing to hold zoom buttons or rulers, but the editor
    // already has its controller.
    if (!scrollView)
        return;
    scrollView->addZoomButtons();
    scrollView->setHorizontalRulerView(ZKNew<OVEditorHorizRulerView>());
    scrollView->setVerticalRulerView(ZKNew<OVEditorVertiRulerView>());
    // The rulers must have been set by now, as they are fetched from the scroll view again. The
    // editor and both rulers may each sit in a clip view, and all of them are to let the
    // background through.
    for (ZKView* view :
         {static_cast<ZKView*>(_zoroView), scrollView->getHorizontalRulerView(), scrollView->getVerticalRulerView()})
        if (ZKClipView* clipView = view->getEnclosingClipView())
            clipView->setDrawsBackground(false);
}

// -- Controls of the selected key

namespace {

// Takes a null slider, so that setUpSliders can list all of them without testing each.
void setUpSlider(ZKSlider* slider, ZKFormatter* formatter, float defaultValue) {
    if (!slider)
        return;
    slider->setToolTipFormatter(formatter);
    slider->setDefaultObjectValue(ZKNumber::createWithFloat(defaultValue));
}

// The upper end is fixed at 1. The lower one is -1 for the panorama, which goes both ways, and 0
// for quantizing.
ZKRef<ZKPerCentFormatter> newPerCentFormatter(float lowest) {
    ZKRef<ZKPerCentFormatter> formatter = ZKNew<ZKPerCentFormatter>();
    formatter->setMinValue(lowest);
    formatter->setMaxValue(1);
    return formatter;
}

} // namespace

void OVProcessorController::setUpSliders() {
    // 20 times the decimal logarithm of 1.995 is just under 6.
    constexpr float highestGain = 1.995f; // 6 dB
    const ZKRef<OVDecibelFormatter> decibels = ZKNew<OVDecibelFormatter>();
    decibels->setPositivePrefix("+"_zk);
    const ZKRef<OVCentFormatter> cents = ZKNew<OVCentFormatter>();
    setUpSlider(_volumeSlider, decibels, 1);
    setUpSlider(_panoramaSlider, newPerCentFormatter(-1), 0);
    setUpSlider(_pitchSlider, cents, 0);
    setUpSlider(_formantSlider, cents, 0);
    setUpSlider(_quantizeSlider, newPerCentFormatter(0), 0);
    // The slider holds fader positions, not gains, so its limit needs the same conversion that
    // updateKeyMappingControls applies to the values.
    if (_volumeSlider)
        _volumeSlider->setMaxFloatValue(ZKAudioGainToFaderPosition(highestGain));
    if (_quantizeSlider) {
        _quantizeSlider->setMinFloatValue(0);
        _quantizeSlider->setMaxFloatValue(1);
    }
}

void OVProcessorController::setUpAutoselect() {
    if (!_autoselectSwitch)
        return;
    // From here on followLastNote reads the switch and not the setting, so it has to start with
    // the stored value.
    _autoselectSwitch->setIntValue(OVSettings::selectsPlayedPhrase.get());
    _autoselectSwitch->setActionName("takeAutoselect"_zk);
}
