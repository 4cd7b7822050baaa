/*
 * Builds the depot window and keeps its settings from one run to the next. initObject makes the
 * places and the prototype cell and overview, which do without a window. openWindow then loads the
 * UI document, puts a browser of its own and a table of places into a split view, connects the
 * controls, and only after that applies the preferences, since switching the overviews lays out
 * the browser. Controls reach the controller by action names, with the controller as their
 * responder. writePreferences stores what readPreferences reads, and the root and the selection
 * besides.
 */
#include "Common/Application/Depot/SXFileBrowserController.h"

#include "Common/Application/Depot/SXFileBrowserDataField.h"
#include "Common/Application/Depot/SXFileBrowserOverView.h"
#include "Common/Application/Depot/SXFileBrowserRootTableView.h"
#include "Common/Application/Depot/SXSoundFileBrowser.h"
#include "Common/Model/Arrangements/SXArrangementPlayer.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Text/ZKDecibelFormatter.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKTimer.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Views/ZKSplitView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

// The window: how it is built, and what is kept of it.

ZK_DESCRIBE(SXFileBrowserController)
    .toOne<&SXFileBrowserController::_showPopUp>("_showPopUp", "ZKPopUpButton")
    .toOne<&SXFileBrowserController::_playPopUp>("_playPopUp", "ZKPopUpButton")
    .toOne<&SXFileBrowserController::_actionPullDown>("_actionPullDown", "ZKPullDownButton")
    .toOne<&SXFileBrowserController::_volumeSlider>("_volumeSlider", "ZKSlider")
    .toOne<&SXFileBrowserController::_recentPullDown>("_recentPullDown", "ZKPullDownButton")
    .toOne<&SXFileBrowserController::_pathPullDown>("_pathPullDown", "ZKPullDownButton")
    .toOne<&SXFileBrowserController::_backwardButton>("_backwardButton", "ZKButton")
    .toOne<&SXFileBrowserController::_forewardButton>("_forewardButton", "ZKButton")
    .toOne<&SXFileBrowserController::_browser>("_browser", "SXSoundFileBrowser");

namespace {

SXFileBrowserController* sharedController = nullptr;

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "TuneDepot"); }

ZKRef<ZKImage> drawDirection(bool pointsLeft, bool isEnabled) {
    constexpr float size = 10;
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    const ZKRef<ZKImage> image = ZKImage::createWithSize(size, size);
    image->lockFocus();
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    context->setColor(appearance->getTextColor(ZKAppearance::PushButton, isEnabled, false));
    // The x values 7 and 3 mirror each other about the middle of the image, 5, so the two
    // triangles make a pair.
    appearance->drawDirectionTriangle(context, pointsLeft ? ZKAppearance::Left : ZKAppearance::Right,
                                      pointsLeft ? 7 : 3, size / 2, 4);
    image->unlockFocus();
    return image;
}

} // namespace

// -- Life

SXFileBrowserController* SXFileBrowserController::getSharedController() {
    // Once detached, the object belongs to no reference and lives on behind the plain pointer;
    // later calls return it again.
    if (!sharedController)
        sharedController = ZKNew<SXFileBrowserController>().detach();
    return sharedController;
}

SXFileBrowserController* SXFileBrowserController::getExistingController() { return sharedController; }

void SXFileBrowserController::initObject() {
    Inherited::initObject();
    _places = ZKNew<SXDepotPlaces>();
    _prototypeCell = ZKNew<SXFileBrowserDataField>();
    _prototypeCell->setFrame({0, 0, 100, 20});
    _prototypeOverView = ZKNew<SXFileBrowserOverView>();
    _prototypeOverView->setFrame({0, 0, 100, SXFileBrowserOverView::heightInRow});
    // The overview knows its cell from the start, but the cell gets the overview only from
    // setShowsOverview, in keeping with _showsOverview being false at first.
    _prototypeOverView->setCell(_prototypeCell);
    _prototypeOverView->takeAppearance();

    auto* widths =
        ZKCast<ZKDictionary>(ZKPreferences::getDefaultPreferences()->getObjectForKey("SXFileBrowserColumnWidths"_zk));
    // A dictionary of its own, so that changed widths do not alter the object that the preferences
    // returned.
    _columnWidths = widths ? ZKDictionary::createWithDictionary(widths) : ZKNew<ZKDictionary>().autorelease();
}

void SXFileBrowserController::releaseObjects() {
    // What can call back is ended before the inherited part lets go of its objects; the play
    // timer, for one, holds a plain pointer to the preview inside this object.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    _volumeWatch.stop();
    _preview.stopPlayTimer();
    Inherited::releaseObjects();
}

// -- The window

void SXFileBrowserController::openWindow() {
    openWindowFromUserInterface("SXFileBrowser"_zk);
    ZKAssert(getWindow());
    ZKAssert(_actionPullDown);
    ZKAssert(_browser);
    getWindow()->setTitle(textOf("Tune Depot"));
    getWindow()->setMinContentSize({500, 300});
    // The browser in the UI document only marks the place. Its frame is read and the view taken
    // out before setUpBrowser puts another into the same member, after which the first could no
    // longer be reached from here.
    const ZKRect frame = _browser->getFrame();
    _browser->removeFromSuperview();
    setUpBrowser(frame);
    setUpActionMenu();
    setUpControls();
    startObserving();
    // Needs the browser, which is laid out when the overviews are switched on. The pop-ups are
    // synced at the end because they show what was read here.
    readPreferences();
    chooseInitialRoot();
    syncPopUps();
}

// The arrow keys go on from what was selected last.
void SXFileBrowserController::showWindow() {
    // Asked before the window is shown, as the answer would be yes afterwards. A window that was
    // open already keeps its focus.
    const bool wasVisible = isWindowVisible();
    Inherited::showWindow();
    if (!wasVisible)
        _browser->focusSelectedColumn();
}

// The scroller of the last column stands beside the browser, where it stays when columns are scrolled away.
void SXFileBrowserController::setUpBrowser(ZKRect frame) {
    const float width = ZKScroller::getScrollerWidth();
    _scroller = ZKNew<ZKScroller>();
    // With a frame at x 10, 600 wide, and scrollers of 15, this one stands at 595 and the split
    // view below gets the 585 to its left.
    _scroller->setFrame({frame.x + frame.width - width, frame.y, width, frame.height - width});
    _scroller->setActionName("ZKClipViewScrollerAction"_zk);
    _scroller->setAutoresizingMask(ZKViewMinXMargin | ZKViewHeightSizable);

    _browser = ZKNew<SXSoundFileBrowser>();
    _browser->setController(this);
    // Read before makeRootTable, which gives the table of places the same height so that the rows
    // of both panes match.
    _browserRowHeight = _browser->getRowHeight();
    _browser->setDataSource(this);
    _browser->setBordered(true);
    _browser->setColumnsResizable(false);
    _browser->setDragEnabled(true);
    _browser->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _browser->setActionName("SXFileBrowserDidSelectEntryAction"_zk);
    _browser->setResponder(this);

    _splitView = ZKNew<ZKSplitView>();
    _splitView->setIsVertical(true);
    // Set before makeRootTable, which takes the height of its scroll view from here.
    _splitView->setFrame({frame.x, frame.y, frame.width - width, frame.height});
    _splitView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _splitView->addItem(makeRootTable(), 50, 50, 5000, 5000, true, false, 0);
    _splitView->addItem(_browser, 100, 100, 5000, 5000, false, true, 1);
    _splitView->adjustSubviews();
    // The key comes first, since restoring here and saving in writePreferences both go by it; the
    // panes must be in place by then.
    _splitView->setGeometryPreferencesKey("SXFileBrowserSplitViewRatio"_zk);
    _splitView->restoreGeometryFromPreferences();
    getWindow()->getRootView()->addSubview(_splitView);
    getWindow()->getRootView()->addSubview(_scroller);
    // The browser was given its final width only just now, so its columns are laid out again.
    panesDidResize();
}

// The last column is as wide as there is room.
void SXFileBrowserController::panesDidResize() { _browser->tile(); }

ZKRef<ZKScrollView> SXFileBrowserController::makeRootTable() {
    constexpr float width = 120;
    _rootTableView = ZKNew<SXFileBrowserRootTableView>();
    _rootTableView->setPlaces(_places);
    _rootTableView->addColumnWithTitle("Title"_zk, 100);
    _rootTableView->setFillsScrollView(true);
    _rootTableView->setRowHeight(_browserRowHeight);
    _rootTableView->setDataSource(_places);
    _rootTableView->setDelegate(_places);
    _rootTableView->setDropEnabled(true);
    _rootTableView->setDrawsHorizontalGrid(false);
    _rootTableView->setActionName("SXFileBrowserSelectRootPathAction"_zk);
    _rootTableView->setResponder(this);

    ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({0, 0, width, _splitView->getFrame().height});
    scrollView->setKeepsSpaceForWindowResizeButton(false);
    scrollView->setBorderStyle(ZKAppearance::SunkenBorder);
    scrollView->setHasVerticalScroller(true);
    scrollView->getClipView()->setBackgroundColor(_rootTableView->getBackgroundColor());
    scrollView->setDocumentView(_rootTableView);
    _rootTableView->reloadData();
    return scrollView;
}

void SXFileBrowserController::setUpActionMenu() {
    struct Item {
        const char* title;
        const char* actionName;
    };
    constexpr Item items[] = {
        {"Open in New Arrangement", "SXFileBrowserOpenSelectedFileAction"},
        {"Add to Current Arrangement", "SXFileBrowserAddSelectedFileToArrangementAction"},
        {"Open in SXD Editor", "SXFileBrowserEditSelectedFileDefinitionAction"},
        {"Update SXD File", "SXFileBrowserUpdateSxdAction"},
        {"Batch Detection", "SXFileBrowserBatchDetectAction"},
        {"Rescan Directory", "SXFileBrowserRescanSelectedFolderAction"},
    };
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    for (const Item& item : items)
        menu->addItemWithResponder(textOf(item.title), ZKString::createStaticWithConstCString(item.actionName), nullptr,
                                   this);
    _actionPullDown->setMenu(menu);
}

void SXFileBrowserController::setUpControls() {
    const auto connect = [this](ZKControl* control, ZKString* actionName) {
        control->setActionName(actionName);
        control->setResponder(this);
    };
    if (_playPopUp)
        connect(_playPopUp, "SXFileBrowserChoosePlayModeAction"_zk);
    if (_showPopUp)
        connect(_showPopUp, "SXFileBrowserChooseDisplayModeAction"_zk);
    if (_backwardButton)
        setUpDirectionButton(_backwardButton, "SXFileBrowserGoBackwardAction"_zk);
    if (_forewardButton)
        setUpDirectionButton(_forewardButton, "SXFileBrowserGoForwardAction"_zk);
    drawDirections();
    if (_recentPullDown) {
        const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
        menu->addItemWithTitle("..."_zk, nullptr);
        _recentPullDown->setMenu(menu);
    }
    if (_volumeSlider) {
        connect(_volumeSlider, "SXFileBrowserSetVolumeAction"_zk);
        _volumeSlider->setIsContinuous(true);
        // Fader positions from 0 to 2, with 1 in the middle as the start; getVolume returns the
        // same 1 when there is no slider.
        _volumeSlider->setMinFloatValue(0);
        _volumeSlider->setMaxFloatValue(2);
        _volumeSlider->setFloatValue(1);
        _volumeSlider->setToolTipFormatter(ZKNew<ZKDecibelFormatter>());
        _volumeSlider->setToolTip(textOf("Volume"));
    }
    if (_pathPullDown) {
        connect(_pathPullDown, "SXFileBrowserChooseSuperpathAction"_zk);
        _pathPullDown->setIsEnabled(false);
    }
}

void SXFileBrowserController::setUpDirectionButton(ZKButton* button, ZKString* actionName) {
    button->setActionName(actionName);
    button->setResponder(this);
    button->setIsEnabled(false);
}

void SXFileBrowserController::drawDirections() {
    // The images hold the colours of the appearance in force while they are drawn, so they must be
    // drawn again to follow another one. Either button may be missing.
    for (ZKButton* button : {_backwardButton.get(), _forewardButton.get()}) {
        if (!button)
            continue;
        const bool pointsLeft = button == _backwardButton;
        button->setImage(drawDirection(pointsLeft, true));
        button->setDisabledImage(drawDirection(pointsLeft, false));
    }
}

ZKSize SXFileBrowserController::windowWillResize(ZKSize size) {
    // No column can be seen wider than the window, so its proposed width bounds the images.
    _prototypeOverView->setMaximumImageWidth(size.width);
    return Inherited::windowWillResize(size);
}

void SXFileBrowserController::windowDidClose() {
    // The sequence goes first, so that the player does not take the next sound when it is stopped.
    // The play mode stays as it was and is applied again when a sound is next started.
    if (SXArrangementPlayer* player = _preview.getPreviewPlayer())
        player->setSequence(nullptr);
    _preview.stopPlayer();
    Inherited::windowDidClose();
}

void SXFileBrowserController::handleEvent(ZKEvent* event) {
    // The bitwise and binds more tightly than the logical one, so this reads: a key went down, and
    // it is either of the two.
    const bool deletes =
        event->getType() == ZKEvent::KeyDown && event->getKeyFlags() & (ZKEvent::DeleteKey | ZKEvent::BackspaceKey);
    // Focus is checked because the same key pressed in the browser must not remove a folder from
    // the places. With a volume as root, isUserRoot is false and the event goes on its way.
    if (deletes && _rootTableView && _rootTableView->isFirstResponder() && _places->isUserRoot(_rootPath))
        removeCurrentUserRoot();
    else
        Inherited::handleEvent(event);
}

// -- What is kept from one run to the next

void SXFileBrowserController::readPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // The object is asked for first, so that a missing key leaves the default of 300 in place.
    if (preferences->getObjectForKey("SXFileBrowserLastColumnWidth"_zk))
        _lastColumnWidth = preferences->getFloatForKey("SXFileBrowserLastColumnWidth"_zk);
    setShowsOverview(preferences->getBoolForKey("SXFileBrowserShowsOverview"_zk));
    _prototypeOverView->setDisplayMode(preferences->getIntForKey("SXFileBrowserDisplayMode"_zk));
    _preview.setPlayMode(preferences->getIntForKey("SXFileBrowserPlayMode"_zk));
}

void SXFileBrowserController::writePreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    const auto getPosixPath = [](ZKFilePath* path) {
        // A file inside a library lies in an archive and not in a folder of the disk, so the path
        // of the archive is kept. The next run can find the library by it, but not the file
        // within.
        if (auto* inLibrary = ZKCast<ZKFileArchiveFilePath>(path))
            path = inLibrary->getFileArchive()->getFilePath();
        return path ? path->getPosixPath() : nullptr;
    };
    preferences->setObjectForKey(ZKNumber::createWithInt(_preview.getPlayMode()), "SXFileBrowserPlayMode"_zk);
    preferences->setObjectForKey(ZKNumber::createWithBool(_showsOverview), "SXFileBrowserShowsOverview"_zk);
    preferences->setObjectForKey(ZKNumber::createWithInt(_prototypeOverView->getDisplayMode()),
                                 "SXFileBrowserDisplayMode"_zk);
    preferences->setObjectForKey(ZKNumber::createWithFloat(_lastColumnWidth), "SXFileBrowserLastColumnWidth"_zk);
    if (_splitView)
        _splitView->saveGeometryToPreferences();
    preferences->setObjectForKey(getPosixPath(getSingleSelectedPath()), "SXFileBrowserSelectedPath"_zk);
    preferences->setObjectForKey(getPosixPath(_rootPath), "SXFileBrowserRootPath"_zk);
}

// -- How rows look

void SXFileBrowserController::syncPopUps() {
    // Entry 0 means no overviews, so the display modes are moved up by one: mode 0 is entry 1,
    // mode 2 is entry 3. With overviews off, the mode itself is kept.
    if (_showPopUp)
        _showPopUp->setIntValue(_showsOverview ? _prototypeOverView->getDisplayMode() + 1 : 0);
    if (_playPopUp)
        _playPopUp->setIntValue(_preview.getPlayMode());
}

float SXFileBrowserController::getVolume() const { return _volumeSlider ? _volumeSlider->getFloatValue() : 1; }

// The preview asks this too: where notes show, a sound is played from its first note on.
bool SXFileBrowserController::showsNotes() const {
    return _showsOverview && _prototypeOverView->getDisplayMode() != SXSoundFileOverView::Waveform;
}

void SXFileBrowserController::setShowsOverview(bool showsOverview) {
    // Stores the new value and compares the old one in one step. Setting false at the start thus
    // does nothing, which fits, because the cell has no overview yet.
    if (std::exchange(_showsOverview, showsOverview) == showsOverview)
        return;
    _prototypeCell->setOverView(showsOverview ? _prototypeOverView.get() : nullptr);
    _browser->tile();
}
