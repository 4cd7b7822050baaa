/*
 * Lists the known audio plug-ins in a table, where the user can switch them on and off, test them
 * again and read the log of a test, and sets the folder in which VST plug-ins are looked for. The
 * table asks this object for its cells, which come from a sorted copy of the known plug-ins; a row
 * number is an index into that copy. After a test or a search, reloadPlugIns must fetch and sort
 * the copy again before the table is drawn from it. Actions are looked up by name in a table of
 * handlers.
 */
#include "ZKAudio/UserInterface/ZKAudioPlugInPrefCtrl.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKAudio/UserInterface/PlugIns/ZKAudioPlugInTestPanel.h"
#include "ZKFoundation/Collections/ZKSortOrdering.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"
#include "ZKUserInterface/Tables/ZKTableColumn.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <cmath>

// Names no methods, because performAction finds the handlers through getActions.
ZK_DESCRIBE(ZKAudioPlugInPrefCtrl);

namespace {

constexpr float rowHeight = 20;

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "AudioPreferences"); }

/// One that isn't there can't be switched on.
bool isThere(ZKAudioPlugInDescription* plugIn) {
    // An untested plug-in counts as being there: it can be switched on, though only after the
    // warning in setPlugInEnabled.
    const int32_t state = plugIn->getValidationState();
    return state != ZKAudioPlugInDescription::Missing && state != ZKAudioPlugInDescription::Failed;
}

ZKString* describeValidity(ZKAudioPlugInDescription* plugIn) {
    switch (plugIn->getValidationState()) {
    // Shown as invalid because setPlugInEnabled treats this state as that of a plug-in that has
    // crashed before.
    case ZKAudioPlugInDescription::Untested: return textOf("Invalid");
    case ZKAudioPlugInDescription::Missing: return textOf("Not installed");
    case ZKAudioPlugInDescription::Failed: return textOf("Not available");
    default: return textOf("OK");
    }
}

} // namespace

// -- The controls

void ZKAudioPlugInPrefCtrl::createControls(ZKPreferencesPanel* panel, float x, float y, float width, float height) {
    constexpr float buttonWidth = 150;
    const float bottom = y + height - rowHeight;
    Inherited::createControls(panel, x, y, width, height);
    createFolderRow(x, y, width);
    // Leaves 25 above for the folder row and 26 below for the buttons. With a height of 300 the
    // table reaches from 25 to 274 and the buttons from 280 to 300, counted from y.
    createTable({x, y + 25, width, height - 51});
    const ZKRef<ZKButton> testButton = ZKNew<ZKButton>();
    testButton->setTitle(textOf("Rescan selected PlugIns"));
    addControl(testButton, {x, bottom, buttonWidth, rowHeight}, ZKViewMinYMargin, "ZKRescanAudioPlugInAction"_zk);
    _showLogButton = ZKNew<ZKButton>();
    _showLogButton->setTitle(textOf("Show Log"));
    addControl(_showLogButton, {x + buttonWidth + 6, bottom, buttonWidth, rowHeight}, ZKViewMinYMargin,
               "ZKShowAudioPlugInLogAction"_zk);
    // Has to come last, as it uses the table, its columns and the log button.
    reloadPlugIns();
}

void ZKAudioPlugInPrefCtrl::createFolderRow(float x, float y, float width) {
    constexpr float buttonWidth = 50;
    const float labelWidth = getPreferencesPanel()->getLabelWidth();
    _vstSwitch = ZKNew<ZKSwitchButton>();
    _vstSwitch->setTitle(""_zk);
    _vstSwitch->setIntValue(ZKAudioPlugInDescription::isKindEnabled(ZKAudioPlugInBinary::VST));
    addControl(_vstSwitch, {x, y, rowHeight, rowHeight}, 0, "ZKToggleVSTPlugInAction"_zk);
    const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
    label->setTitle(textOf("VST PlugIn folder:"));
    label->setTextAlignment(ZKGraphicsContext::AlignRight);
    // The switch takes the first 20 of the label column and the label gets the rest, so the field
    // lines up with the panel's other rows.
    addControl(label, {x + rowHeight, y, labelWidth - rowHeight, rowHeight}, ZKViewMaxXMargin);
    _folderField = ZKNew<ZKTextField>();
    // The folder changes only through the button beside it, which also starts a new search.
    _folderField->setEditable(false);
    // The 12 are two gaps of 6, one on each side of the field.
    addControl(_folderField, {x + labelWidth + 6, y, width - labelWidth - buttonWidth - 12, rowHeight},
               ZKViewWidthSizable);
    const ZKRef<ZKButton> setButton = ZKNew<ZKButton>();
    setButton->setTitle(textOf("Set"));
    addControl(setButton, {x + width - buttonWidth, y, buttonWidth, rowHeight}, ZKViewMinXMargin,
               "ZKSetFolderPrefCtrlAction"_zk);
    showFolder();
}

// There may be several folders: the field joins them on one line, and the tool tip gives each a
// line of its own, for when the field is too narrow.
void ZKAudioPlugInPrefCtrl::showFolder() {
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (ZKFilePath* folder : ZKEach<ZKFilePath>(ZKAudioVSTPlugIn::getVSTPlugInFolders()))
        paths->addObject(folder->getPosixPath());
    _folderField->setStringValue(ZKString::createByJoiningComponents(paths, ", "_zk));
    _folderField->setToolTip(ZKString::createByJoiningComponents(paths, "\n"_zk));
}

void ZKAudioPlugInPrefCtrl::createTable(ZKRect frame) {
    _tableView = ZKNew<ZKTableView>();
    _tableView->setFrame({0, 0, frame.width, frame.height});
    // Has to precede getRowHeight below, since the height of a row also serves as the width of the
    // switch column.
    ZKFitRowsToText(_tableView);
    _tableView->setMultipleSelectionAllowed(true);
    _tableView->setFillsScrollView(true);
    const float switchWidth = _tableView->getRowHeight();
    // With a frame 600 wide and rows 20 high, the wide columns get 200 - 20 = 180 and the narrow
    // ones 120 - 20 = 100. Together with the switches that makes 580.
    const float wide = std::floor(frame.width / 3) - switchWidth;
    const float narrow = std::floor(frame.width / 5) - switchWidth;
    addColumn(Active, ""_zk, switchWidth, false);
    addColumn(Title, textOf("Title"), wide, true);
    addColumn(Manufacturer, textOf("Manufacturer"), wide, true);
    addColumn(Validity, textOf("Valid"), narrow, true);
    addColumn(Version, textOf("Version"), narrow, false);
    // Gives the first reloadPlugIns a column to sort by.
    _columns[Title]->setIsSorting(true);

    // One switch serves as the pattern for the whole column. Its action carries no row, so the
    // handler goes by the selected row.
    const ZKRef<ZKSwitchButton> box = ZKNew<ZKSwitchButton>();
    box->setTitle(""_zk);
    box->setActionName("ZKTogglePlugInActiveAction"_zk);
    box->setResponder(this);
    _columns[Active]->setMaxWidth(switchWidth);
    _columns[Active]->setDataPrototype(box);
    _columns[Active]->setDataPrototypeTracksMouseDown(true);

    _tableView->setActionName("ZKSelectAudioPlugInAction"_zk);
    _tableView->setResponder(this);
    _tableView->setDataSource(this);
    _tableView->setDelegate(this);

    _scrollView = ZKNew<ZKScrollView>();
    _scrollView->setFrame(frame);
    _scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    _scrollView->setHasHorizontalScroller(false);
    _scrollView->setHasVerticalScroller(true);
    _scrollView->setHasBorder(true);
    _scrollView->setBorderStyle(2);
    _scrollView->setDocumentView(_tableView);
    _scrollView->setHorizontalRulerView(ZKNew<ZKTableHeaderView>());
    // Goes straight into the window and not through addControl, so removeControls has to take it
    // out itself.
    getPreferencesPanel()->getWindow()->addSubview(_scrollView);
}

// The table view must exist already; createTable makes it first.
void ZKAudioPlugInPrefCtrl::addColumn(Column column, ZKString* title, float width, bool isSortingAllowed) {
    _columns[column] = ZKNew<ZKTableColumn>();
    _columns[column]->setTitle(title);
    _columns[column]->setWidth(width);
    _columns[column]->setSortingAllowed(isSortingAllowed);
    _tableView->addColumn(_columns[column]);
}

void ZKAudioPlugInPrefCtrl::removeControls() {
    // The local reference keeps the scroll view alive until it has left its superview. The table
    // is cut off from this object first, so it can't ask for rows any more, even if something else
    // still holds it.
    if (const ZKRef<ZKScrollView> scrollView = std::exchange(_scrollView, nullptr)) {
        _tableView->setDataSource(nullptr);
        _tableView->setDelegate(nullptr);
        scrollView->removeFromSuperview();
    }
    _tableView = nullptr;
    _columns = {};
    _vstSwitch = nullptr;
    _folderField = nullptr;
    _showLogButton = nullptr;
    Inherited::removeControls();
}

// -- The plug-ins

void ZKAudioPlugInPrefCtrl::reloadPlugIns() {
    ZKString* const validityKey = "validationState"_zk;
    // A copy, so that sorting it leaves the order of the known plug-ins alone.
    _plugIns = ZKList::createWithList(ZKAudioPlugInDescription::getKnownPlugIns());
    if (!_tableView)
        return;
    // Maps each sortable column to the property it sorts by. The switch and version columns are
    // missing, as they don't allow sorting.
    const ZKRef<ZKList> orderings = _tableView->getSortOrderings(ZKDictionary::createWithObjectsAndKeys(
        "title"_zk, _columns[Title], "manufacturer"_zk, _columns[Manufacturer], validityKey, _columns[Validity]));
    // Titles and manufacturers are sorted without regard to case, so "alpha" comes before "Beta",
    // which a plain comparison would put first. The validation state is a number and keeps its
    // ordering.
    for (ZKSortOrdering* ordering : ZKEach<ZKSortOrdering>(orderings))
        if (!ordering->getKey()->isEqual(validityKey))
            ordering->setDirection(ordering->getDirection() == ZKSortAscending ? ZKSortCaseInsensitiveAscending
                                                                               : ZKSortCaseInsensitiveDescending);
    ZKSortUsingOrderings(_plugIns, orderings);
    _tableView->reloadData();
    // After sorting, the selected row may hold another plug-in, with or without a log.
    updateButtons();
}

// Gives null for -1, the row used when there is no table, and for rows past the end.
ZKAudioPlugInDescription* ZKAudioPlugInPrefCtrl::getPlugIn(int32_t row) const {
    return _plugIns && row >= 0 && row < _plugIns->getCount()
               ? _plugIns->getObjectAtIndex<ZKAudioPlugInDescription>(row)
               : nullptr;
}

ZKAudioPlugInDescription* ZKAudioPlugInPrefCtrl::getSelectedPlugIn() const {
    return getPlugIn(_tableView ? _tableView->getSelectedRow() : -1);
}

void ZKAudioPlugInPrefCtrl::updateButtons() {
    ZKAudioPlugInDescription* plugIn = getSelectedPlugIn();
    // An empty log counts as none, so the button never opens an empty window.
    _showLogButton->setIsEnabled(plugIn && plugIn->getTestLog() && plugIn->getTestLog()->getLength() > 0);
}

void ZKAudioPlugInPrefCtrl::setPlugInEnabled(ZKAudioPlugInDescription* plugIn, bool isEnabled) {
    constexpr int32_t activateAnyway = 1;
    if (!isThere(plugIn))
        return;
    // The alert comes up only for an untested plug-in. Any answer but the second button leaves the
    // plug-in as it was.
    if (plugIn->getValidationState() == ZKAudioPlugInDescription::Untested &&
        ZKApplication::getApplication()->runAlertPanel(
            nullptr, textOf("Don't activate this plugin. It caused crashes in the past."), textOf("OK"),
            textOf("Activate Anyway")) != activateAnyway)
        return;
    plugIn->setIsEnabled(isEnabled);
    // Stored at once, so the choice doesn't depend on a later save.
    ZKAudioPlugInDescription::storeKnownPlugIns();
}

void ZKAudioPlugInPrefCtrl::testSelectedPlugIns() {
    const ZKRef<ZKList> binaries = ZKNew<ZKList>();
    // Table rows and _plugIns share one order, so the row number finds the plug-in. Without a
    // table nothing is collected.
    for (int32_t row = 0; _tableView && row < _plugIns->getCount(); ++row)
        if (_tableView->isRowSelected(row))
            binaries->addObject(getPlugIn(row)->getBinary());
    if (binaries->getCount() == 0)
        return;
    // Lives until the end of the method, and so spans the tests, the storing and the reload. It is
    // made only once there is something to test.
    const ZKAudioPlugInTestPanel progress;
    ZKAudioPlugInDescription::retestPlugInBinaries(binaries);
    ZKAudioPlugInDescription::storeKnownPlugIns();
    reloadPlugIns();
}

void ZKAudioPlugInPrefCtrl::searchPlugIns() {
    const ZKAudioPlugInTestPanel progress;
    ZKAudioPlugInDescription::rescanPlugIns();
    reloadPlugIns();
}

void ZKAudioPlugInPrefCtrl::chooseFolder() {
    ZKString* present = ZKAudioVSTPlugIn::getVSTPlugInFolder();
    const ZKRef<ZKList> folders = ZKApplication::getApplication()->runOpenPanel(
        present ? ZKFilePath::createWithPosixPath(present) : nullptr, nullptr, true, false);
    // An empty list means that no folder was chosen; everything stays as it was.
    if (folders->getCount() == 0)
        return;
    ZKString* folder = folders->getFirstObject<ZKFilePath>()->getPosixPath();
    // The folder is set before the search below, which is to look there. The preference keeps it
    // for later.
    ZKAudioVSTPlugIn::setVSTPlugInFolder(folder);
    ZKPreferences::getDefaultPreferences()->setObjectForKey(folder, "ZKAudioVSTPlugInFolderName"_zk);
    // The field is null when the controls have been removed.
    if (_folderField)
        showFolder();
    searchPlugIns();
}

void ZKAudioPlugInPrefCtrl::showLog(ZKAudioPlugInDescription* plugIn) {
    const ZKRef<ZKDictionary> names = ZKNew<ZKDictionary>();
    // Window and text view come from a user interface document and are found by name. If the
    // document or either of them is missing, no log is shown.
    if (!ZKUIDLoader::loadUserInterface("PlugInLog"_zk, names))
        return;
    auto* text = names->getObjectForKey<ZKTextView>("TextView"_zk);
    auto* window = names->getObjectForKey<ZKWindow>("Window"_zk);
    if (!text || !window)
        return;
    text->setForegroundColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
    text->setString(plugIn->getTestLog());
    window->setTitle(ZKString::createWithFormatString(textOf("Log for %@"), plugIn->getBinary()->getTitle()));
    window->makeKeyAndOrderFront();
}

const ZKActionTable<ZKAudioPlugInPrefCtrl>& ZKAudioPlugInPrefCtrl::getActions() {
    using Self = ZKAudioPlugInPrefCtrl;
    // Built once, on the first call. The names must match those given to the controls. The lambdas
    // may use private members because they stand inside a method of the class.
    static const ZKActionTable<Self> actions = {
        {"ZKTogglePlugInActiveAction",
         [](Self& self) {
             // The reference holds the plug-in while the alert in setPlugInEnabled waits, even if
             // the list is replaced meanwhile.
             if (const ZKRef<ZKAudioPlugInDescription> plugIn = self.getSelectedPlugIn())
                 self.setPlugInEnabled(plugIn, !plugIn->isEnabled());
             // Draws the switch from the plug-in again, so it jumps back if the change was
             // refused. The table is checked only now, after the alert.
             if (self._tableView)
                 self._tableView->reloadData();
         }},
        {"ZKSelectAudioPlugInAction", &Self::updateButtons},
        {"ZKShowAudioPlugInLogAction",
         [](Self& self) {
             if (const ZKRef<ZKAudioPlugInDescription> plugIn = self.getSelectedPlugIn())
                 self.showLog(plugIn);
         }},
        {"ZKRescanAudioPlugInAction", &Self::testSelectedPlugIns},
        {"ZKToggleVSTPlugInAction",
         [](Self& self) {
             ZKAudioPlugInDescription::setKindEnabled(ZKAudioPlugInBinary::VST,
                                                      self._vstSwitch && self._vstSwitch->getIntValue());
             // Searches at once, so the list reflects the kind that was just switched on or off.
             self.searchPlugIns();
         }},
        {"ZKSetFolderPrefCtrlAction", &Self::chooseFolder},
    };
    return actions;
}

void ZKAudioPlugInPrefCtrl::performAction(ZKAction* action) {
    // Names that the table of handlers doesn't know go on to the base class.
    if (!getActions().perform(this, action))
        Inherited::performAction(action);
}

// -- The table

int32_t ZKAudioPlugInPrefCtrl::getNumberOfRows(ZKTableView*) { return _plugIns ? _plugIns->getCount() : 0; }

ZKObject* ZKAudioPlugInPrefCtrl::getObjectValue(ZKTableView*, int32_t row, ZKTableColumn* column) {
    ZKAudioPlugInDescription* plugIn = getPlugIn(row);
    // The switch column gets a truth value, the others text.
    if (column == _columns[Active])
        return ZKNumber::createWithBool(plugIn->isEnabled());
    // What is left at the end is the version column. A plug-in without a binary has no version and
    // shows an empty cell.
    ZKString* text = column == _columns[Title]          ? plugIn->getTitle()
                     : column == _columns[Manufacturer] ? plugIn->getManufacturer()
                     : column == _columns[Validity]     ? describeValidity(plugIn)
                     : plugIn->getBinary()              ? plugIn->getBinary()->getVersion()
                                                        : nullptr;
    return text ? text : ""_zk;
}

void ZKAudioPlugInPrefCtrl::willDisplayCell(ZKTableView*, int32_t row, ZKTableColumn*, ZKControl* cell) {
    // Applies to each cell of the row, the switch included. setPlugInEnabled checks the same
    // condition again.
    cell->setIsEnabled(isThere(getPlugIn(row)));
}

ZKColor* ZKAudioPlugInPrefCtrl::getTextColor(ZKTableView* tableView, int32_t row, ZKTableColumn*) {
    // Only plug-ins that aren't there get a colour from here, which greys their rows.
    return isThere(getPlugIn(row)) ? nullptr : tableView->getAppearance()->getDarkGrayColor();
}
