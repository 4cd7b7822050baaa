/*
 * Runs the window in which the user sets up a MIDI controller. It is the data source and delegate
 * of a table that shows the mappings of the current bank, one per row, and it finds out which
 * column is meant by its place in _columns. Changes come in by three ways: edited cells through
 * setObjectValue, menus and buttons through performAction, and the controller itself through the
 * delegate methods, while a row is selected and the window is key. They alter the device or its
 * mappings, after which the devices are stored. openWindow must build the table before it fills it
 * and before it starts the device, and windowDidClose undoes these links.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiCtrlDevConfigCtrl.h"

#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKActionRegistration.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKActionTable.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Tables/ZKTableHeaderView.h"
#include "ZKUserInterface/Tables/ZKTablePopUpDataField.h"
#include "ZKUserInterface/Tables/ZKTablePullDownDataField.h"
#include "ZKUserInterface/Tables/ZKTableTextDataField.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(ZKMidiCtrlDevConfigCtrl)
    .toOne<&ZKMidiCtrlDevConfigCtrl::_clipView>("_clipView", "ZKClipView")
    .toOne<&ZKMidiCtrlDevConfigCtrl::_bankPopUp>("_bankPopUp", "ZKPopUpButton")
    .toOne<&ZKMidiCtrlDevConfigCtrl::_titleTextField>("_titleTextField", "ZKTextField")
    .toOne<&ZKMidiCtrlDevConfigCtrl::_midiSourcePopUp>("_midiSourcePopUp", "ZKPopUpButton");

namespace {

constexpr int32_t allNotesOffController = 123;

// Must be spelled as the device posts it. Registration and handler both take the name from here,
// so they cannot drift apart.
ZKString* getCurrentBankChangedName() { return "ZKMidiControllerDeviceCurrentBankChangedNotification"_zk; }
ZKString* getDisabledName() { return "ZKMidiDeviceDisabledNotification"_zk; }

// In the order of the event classes.
ZKList* getEventClassTitles() {
    ZKList* titles = ZKNew<ZKList>().autorelease();
    // The index of a title is its class: "Note" stands at 1, as Note does in the enum.
    // getObjectValue reads the list by class, and setObjectValue turns a chosen title back into a
    // class by its index.
    for (const char* title : {"Controller", "Note", "Program Change", "Pitch Bend"})
        titles->addObject(ZKLocalizedString(title, "MidiDevice"));
    return titles;
}

bool takesParameter(const ZKMidiControllerMapping* mapping, ZKString* key) {
    // Without an action the answer is false, which leaves the cells for its parameters blank and
    // locked.
    return mapping->getActionName() &&
           ZKActionPool::getSharedActionPool()->actionHasInfoForKey(mapping->getActionName(), key);
}

float getParameter(ZKActionRegistration* registration, ZKString* key) {
    // An action without information, or without this key, proposes 0.
    auto* number = registration->getInfo() ? registration->getInfo()->getObjectForKey<ZKNumber>(key) : nullptr;
    return number ? number->getFloatValue() : 0;
}

// Some actions have one of its own for a pitch wheel, which would else rest beside their middle.
float getProposedMaximum(ZKActionRegistration* registration, int32_t eventClass) {
    // For a minimum of 0, a "maxValue" of 1 and a "maxWheelValue" of 2, a wheel at rest gives 0 +
    // 0.5 * 2 = 1. With the plain maximum it would give 0.5.
    const bool isWheel = eventClass == ZKMidiControllerMapping::PitchBend && registration->getInfo() &&
                         registration->getInfo()->containsKey("maxWheelValue"_zk);
    return getParameter(registration, isWheel ? "maxWheelValue"_zk : "maxValue"_zk);
}

/// Before it gets another event. What the user has chosen himself stays.
void adaptMaximum(ZKMidiControllerMapping* mapping, int32_t eventClass) {
    ZKString* actionName = mapping->getActionName();
    ZKActionRegistration* registration =
        actionName ? ZKActionPool::getSharedActionPool()->getRegistrationForAction(actionName) : nullptr;
    // A maximum equal to the proposal for the present class counts as untouched. If an action
    // proposes 1 for knobs and 2 for wheels, a knob's 1 becomes 2 on the change to a pitch bend,
    // while a 0.5 set by hand stays. The comparison needs the old class, so this must run before
    // the class is changed.
    if (registration && mapping->getMaxValue() == getProposedMaximum(registration, mapping->getMidiEventClass()))
        mapping->setMaxValue(getProposedMaximum(registration, eventClass));
}

} // namespace

// -- The window

ZKMidiControllerDevice* ZKMidiCtrlDevConfigCtrl::getControllerDevice() const {
    auto* device = ZKCast<ZKMidiControllerDevice>(getDevice());
    ZKAssert(device);
    return device;
}

ZKMidiControllerBank* ZKMidiCtrlDevConfigCtrl::getCurrentBank() const {
    return getControllerDevice()->getCurrentBank();
}

ZKMidiControllerMapping* ZKMidiCtrlDevConfigCtrl::getSelectedMapping() const {
    const int32_t row = _tableView->getSelectedRow();
    const auto& mappings = getCurrentBank()->getMappings();
    // The selection belongs to the table and is negative without a selected row. It may also point
    // past the end once rows have gone, so it is checked against the bank each time.
    return row >= 0 && row < mappings.getCount() ? mappings[row] : nullptr;
}

void ZKMidiCtrlDevConfigCtrl::openWindow() {
    openWindowFromUserInterface("ZKMidiCtrlDevConfigCtrl"_zk);
    // Needs _clipView, which is there only once the window has been opened, and must come before
    // reloadControls, which uses _tableView.
    createTable();
    reloadControls();
    // Set before the device starts, so that even the first events come here instead of performing
    // actions.
    getControllerDevice()->setDelegate(this);
    // Observed for this device alone, so that other controllers do not redraw the window.
    for (ZKString* name : {getCurrentBankChangedName(), getDisabledName()})
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, name, getDevice());
    startDevice();
}

// It learns before the user has enabled it.
void ZKMidiCtrlDevConfigCtrl::startDevice() {
    // Called on opening, after a change of port and after the device was disabled, so it must do
    // nothing when the device already runs.
    if (!getDevice()->isRunning())
        getDevice()->start();
}

void ZKMidiCtrlDevConfigCtrl::windowDidClose() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    // The device does not retain its delegate and can go on running without this window, so the
    // pointer must be cleared before this object goes away.
    getControllerDevice()->setDelegate(nullptr);
    // The device may run only because startDevice started it for learning. One that the user has
    // enabled goes on playing.
    if (!ZKMidiDevice::isDeviceEnabled(getDevice()))
        getDevice()->stop();
    // The table asks this object for rows and cells, so both links are cut before the inherited
    // closing work.
    _tableView->setDataSource(nullptr);
    _tableView->setDelegate(nullptr);
    Inherited::windowDidClose();
}

// The controller itself may choose another bank.
void ZKMidiCtrlDevConfigCtrl::handleNotification(ZKNotification* notification) {
    // Redraws everything, since another bank means other mappings in the same rows. After the
    // device was disabled it is started again, as learning has to go on while the window is open.
    if (notification->getName()->isEqual(getCurrentBankChangedName()))
        reloadControls();
    else if (notification->getName()->isEqual(getDisabledName()))
        startDevice();
    else
        Inherited::handleNotification(notification);
}

void ZKMidiCtrlDevConfigCtrl::reloadControls() {
    _titleTextField->setObjectValue(getDevice()->getTitle());
    const ZKRef<ZKList> bankTitles = ZKNew<ZKList>();
    // A bank without a title still gets an entry. Leaving it out would shift the later ones, and
    // the index in the pop-up would no longer be that of the bank.
    for (const ZKMidiControllerBank* bank : getControllerDevice()->getBanks())
        bankTitles->addObject(bank->getTitle() ? bank->getTitle() : ""_zk);
    _bankPopUp->setItemTitles(bankTitles);
    _bankPopUp->selectItemAtIndex(getControllerDevice()->getCurrentBankIndex());
    _bankPopUp->setActionName("ZKChooseBankAction"_zk);
    _bankPopUp->setResponder(this);
    showPorts(_midiSourcePopUp, ZKMidiPort::getInputPorts(), getDevice()->getMidiSourceIdentifier());
    _midiSourcePopUp->setActionName("ZKChooseMidiSourcePortAction"_zk);
    _midiSourcePopUp->setResponder(this);
    _tableView->reloadData();
}

// -- Columns

void ZKMidiCtrlDevConfigCtrl::createTable() {
    _tableView = ZKNew<ZKTableView>();
    const ZKRef<ZKTablePopUpDataField> events = ZKNew<ZKTablePopUpDataField>();
    events->setItemTitles(getEventClassTitles());
    const ZKRef<ZKTablePullDownDataField> actions = ZKNew<ZKTablePullDownDataField>();

    addColumn(Title, "Title"_zk, ZKNew<ZKTableTextDataField>(), 100, 50, 150);
    _columns[Title]->setEditable(true);
    // Has to follow addColumn, which fills _columns[Title] and switches the tracking on for all
    // columns.
    _columns[Title]->setDataPrototypeTracksMouseDown(false);
    addColumn(Event, "Event"_zk, events, 100, 100, 100);
    // Channels are shown as 1 to 16 and kept as 0 to 15; CN and INX are shifted by one in the same
    // way. The limits given here must agree with those in setObjectValue, which clamps once more.
    addNumberColumn(Channel, "CH"_zk, 1, 16, 0);
    addNumberColumn(Number, "NUM"_zk, 0, 127, 0);
    addColumn(Action, "Action"_zk, actions, 200, 100, 2000);
    addNumberColumn(ChannelIndex, "CN"_zk, 1, 128, 0);
    addNumberColumn(Index, "INX"_zk, 1, 8, 0);
    addNumberColumn(Minimum, "MIN"_zk, -100, 100, 1);
    addNumberColumn(Maximum, "MAX"_zk, -100, 100, 1);

    // Follows the columns, because the callbacks can tell only those columns apart that stand in
    // _columns.
    _tableView->setDataSource(this);
    _tableView->setDelegate(this);
    _tableView->setDrawsVerticalGrid(true);
    _tableView->setFillsScrollView(true);
    _tableView->setIntercellSpacing(1, 1);
    _clipView->setHorizontalRulerView(ZKNew<ZKTableHeaderView>());
    _clipView->setHasHorizontalScroller(true);
    _clipView->setHasVerticalScroller(true);
    _clipView->setDocumentView(_tableView);
    _clipView->setBackgroundColor(_clipView->getAppearance()->getWhiteColor());
}

void ZKMidiCtrlDevConfigCtrl::addColumn(Column column, ZKString* title, ZKControl* prototype, float width,
                                        float minWidth, float maxWidth) {
    const ZKRef<ZKTableColumn> tableColumn = ZKNew<ZKTableColumn>();
    tableColumn->setTitle(title);
    tableColumn->setDataPrototype(prototype);
    tableColumn->setDataPrototypeTracksMouseDown(true);
    tableColumn->setMinWidth(minWidth);
    tableColumn->setMaxWidth(maxWidth);
    tableColumn->setWidth(width);
    // Noted before the table gets the column, so that getColumn already finds it should the table
    // ask at once.
    _columns[column] = tableColumn;
    _tableView->addColumn(tableColumn);
}

void ZKMidiCtrlDevConfigCtrl::addNumberColumn(Column column, ZKString* title, float minimum, float maximum,
                                              int32_t precision) {
    const ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(precision);
    formatter->setMinValue(minimum);
    formatter->setMaxValue(maximum);
    const ZKRef<ZKTableTextDataField> field = ZKNew<ZKTableTextDataField>();
    field->setFormatter(formatter);
    field->setBordered(false);
    field->setDragAndEditEnabled(true);
    // The one width serves as minimum and maximum too, which fixes the column's size. Numbers with
    // a decimal place get more room.
    const float width = precision == 0 ? 36 : 50;
    addColumn(column, title, field, width, width, width);
    _columns[column]->setEditable(true);
}

ZKMidiCtrlDevConfigCtrl::Column ZKMidiCtrlDevConfigCtrl::getColumn(ZKTableColumn* column) const {
    // Compares raw pointers, and the position found is the enum value. A column that is not in the
    // array gives the position past its last slot.
    return static_cast<Column>(std::ranges::find(_columns, column, &ZKRef<ZKTableColumn>::get) - _columns.begin());
}

// -- Cells

int32_t ZKMidiCtrlDevConfigCtrl::getNumberOfRows(ZKTableView* tableView) {
    return getCurrentBank()->getMappings().getCount();
}

ZKObject* ZKMidiCtrlDevConfigCtrl::getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) {
    const ZKMidiControllerMapping* mapping = getCurrentBank()->getMappings()[row];
    // One rule decides both what is shown and what can be edited. A pitch bend, for instance, has
    // the number 0, but its cell stays blank.
    if (!shouldEditCell(tableView, row, column))
        return ""_zk;
    switch (getColumn(column)) {
    case Title: return mapping->getTitle();
    // Relies on a class within 0 to 3, which awakeFromCoder restores after loading and
    // setObjectValue checks before a change.
    case Event: return getEventClassTitles()->getObjectAtIndex(mapping->getMidiEventClass());
    case Channel: return ZKNumber::createWithInt(mapping->getMidiChannel() + 1);
    case Number: return ZKNumber::createWithInt(mapping->getNoteOrControllerNumber());
    case Action:
        return mapping->getActionName()
                   ? ZKActionPool::getSharedActionPool()->getTitleForAction(mapping->getActionName())
                   : nullptr;
    case ChannelIndex: return ZKNumber::createWithInt(mapping->getChannelIndex() + 1);
    case Index: return ZKNumber::createWithInt(mapping->getIndex() + 1);
    case Minimum: return ZKNumber::createWithFloat(mapping->getMinValue());
    case Maximum: return ZKNumber::createWithFloat(mapping->getMaxValue());
    case ColumnCount: break;
    }
    return nullptr;
}

// What the controller sends is the same in every bank, and what that does is not.
void ZKMidiCtrlDevConfigCtrl::setObjectValue(ZKTableView* tableView, ZKObject* value, int32_t row,
                                             ZKTableColumn* column) {
    ZKMidiControllerDevice* device = getControllerDevice();
    // Belongs to the current bank alone, so what is set on it directly leaves the other banks as
    // they are. Title, event, channel and number go through the device instead, which changes the
    // row in all of them.
    ZKMidiControllerMapping* mapping = getCurrentBank()->getMappings()[row];
    // Turns a number as shown into one as kept. For channels, 17 is clamped to 16 and becomes 15,
    // and 0 is raised to 1 and becomes 0. For NUM the first is 0, so 200 just becomes 127.
    const auto getIndex = [value](int32_t first, int32_t count) {
        return std::clamp(ZKIntFromObject(value), first, first + count - 1) - first;
    };
    switch (getColumn(column)) {
    case Title: device->setTitleForRow(ZKCast<ZKString>(value), row); break;
    case Event: {
        // The pop-up's value is accepted as a title or as an index.
        const int32_t eventClass =
            ZKCast<ZKString>(value) ? getEventClassTitles()->getIndexOfObject(value) : ZKIntFromObject(value);
        // Leaves the switch only, so the table is still reloaded and the cell shows the old event
        // again.
        if (eventClass < 0 || eventClass >= ZKMidiControllerMapping::EventClassCount)
            break;
        // The class changes in every bank, so each bank's maximum is adapted, and this happens
        // first because adaptMaximum looks at the old class.
        for (ZKMidiControllerBank* bank : device->getBanks())
            adaptMaximum(bank->getMappings()[row], eventClass);
        device->setMidiEventClassForRow(eventClass, row);
        break;
    }
    case Channel: device->setMidiChannelForRow(getIndex(1, 16), row); break;
    case Number: device->setNoteOrControllerNumberForRow(getIndex(0, 128), row); break;
    case ChannelIndex: mapping->setChannelIndex(getIndex(1, 128)); break;
    case Index: mapping->setIndex(getIndex(1, 8)); break;
    // The same limits as in the formatter of the column. The two ends are not compared, so a
    // minimum above the maximum is kept and reverses the knob.
    case Minimum: mapping->setMinValue(std::clamp(ZKFloatFromObject(value), -100.0f, 100.0f)); break;
    case Maximum: mapping->setMaxValue(std::clamp(ZKFloatFromObject(value), -100.0f, 100.0f)); break;
    case Action: // its menu sends an action
    case ColumnCount: break;
    }
    ZKMidiDevice::storeDevices();
    _tableView->reloadData();
}

bool ZKMidiCtrlDevConfigCtrl::shouldEditCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) {
    const ZKMidiControllerMapping* mapping = getCurrentBank()->getMappings()[row];
    switch (getColumn(column)) {
    // All pitch bends have the number 0, so there is nothing to choose.
    case Number: return mapping->getMidiEventClass() != ZKMidiControllerMapping::PitchBend;
    // The last four columns depend on the action: one that takes no "value", say, has neither
    // minimum nor maximum. getObjectValue uses these answers as well, so a change here also
    // changes which cells are blank.
    case ChannelIndex: return takesParameter(mapping, "channel"_zk);
    case Index: return takesParameter(mapping, "index"_zk);
    case Minimum:
    case Maximum: return takesParameter(mapping, "value"_zk);
    default: return true;
    }
}

bool ZKMidiCtrlDevConfigCtrl::shouldTrackCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) {
    // Without the same rule for the mouse, a blank number cell could still be dragged to a new
    // value.
    return shouldEditCell(tableView, row, column);
}

void ZKMidiCtrlDevConfigCtrl::willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column,
                                              ZKControl* cell) {
    // Only the action column has a pull-down as its prototype, so the cast picks it out.
    // createTable gives it no menu; what is chosen from this one arrives in performAction as
    // "ZKActionPoolMenuAction".
    if (auto* actions = ZKCast<ZKTablePullDownDataField>(cell))
        actions->setMenu(ZKActionPool::getSharedActionPool()->getActionMenuForGroup(nullptr));
}

// -- Learning

bool ZKMidiCtrlDevConfigCtrl::midiControllerDeviceIsLearning(ZKMidiControllerDevice* device) {
    // There must be a row to write to, and the window must be in front, or playing while working
    // in another window would change the selected row.
    return getSelectedMapping() && getWindow()->isKeyWindow();
}

ZKMidiEvent* ZKMidiCtrlDevConfigCtrl::midiControllerDeviceDidReceiveEvent(ZKMidiControllerDevice* device,
                                                                          ZKMidiEvent* event) {
    // When nothing is learned, an enabled device works as usual. One that runs just for this
    // window has its events swallowed, so that it performs nothing yet.
    if (!midiControllerDeviceIsLearning(device))
        return ZKMidiDevice::isDeviceEnabled(device) ? event : nullptr;
    ZKMidiControllerMapping* mapping = getSelectedMapping();
    const int32_t eventClass = ZKMidiControllerMapping::getEventClassOfEvent(event);
    const bool isReleased = event->getStatus() == ZKMidiEvent::NoteOff;
    // In MIDI, controller 123 means all notes off. Devices may send it without anybody touching a
    // knob, and it would displace what was just learned.
    const bool isCleanUp =
        eventClass == ZKMidiControllerMapping::Controller && event->getControllerNumber() == allNotesOffController;
    if (eventClass < 0 || isReleased || isCleanUp)
        return nullptr;
    // Comes before learnEvent, which overwrites the class that the maximum is compared with. If
    // the class stays the same, so does the maximum.
    adaptMaximum(mapping, eventClass);
    // A turned knob sends a stream of events, of which only the first one differs from the
    // mapping. The devices are thus stored once, not for every step.
    if (mapping->learnEvent(event)) {
        ZKMidiDevice::storeDevices();
        reloadControls();
    }
    // Learned or not, the event ends here, so that trying a knob does not also perform its action.
    return nullptr;
}

// -- Actions

bool ZKMidiCtrlDevConfigCtrl::validateAction(ZKString* actionName) {
    // This action is handled directly in performAction and is missing from the table of
    // getActions, so it has to be allowed by name.
    return actionName->isEqual("ZKActionPoolMenuAction"_zk) || Inherited::validateAction(actionName);
}

const ZKActionTable<ZKMidiCtrlDevConfigCtrl>& ZKMidiCtrlDevConfigCtrl::getActions() {
    using Self = ZKMidiCtrlDevConfigCtrl;
    // Built on the first call and shared by all windows of this kind. The entries therefore take
    // the window as an argument and capture nothing.
    static const ZKActionTable<Self> actions = {
        {"ZKChooseMidiSourcePortAction",
         [](Self& self, ZKAction* action) {
             // The source is set first, so that a device which has to be started here already has
             // the new one.
             self.getDevice()->setMidiSourceIdentifier(getChosenPortName(action, ZKMidiPort::getInputPorts()));
             self.startDevice();
         }},
        {"ZKChooseBankAction",
         [](Self& self, ZKAction* action) { self.getControllerDevice()->selectBank(action->getIntValue()); }},
        {"ZKAddBankAction", &Self::addBank},
        {"ZKRemoveBankAction", &Self::removeBank},
        {"ZKAddMappingAction", [](Self& self) { self.getControllerDevice()->addMappingRow(); }},
        {"ZKRemoveMappingAction", &Self::removeMapping},
    };
    return actions;
}

void ZKMidiCtrlDevConfigCtrl::performAction(ZKAction* action) {
    // An action without a name matches nothing here.
    const auto isNamed = [name = action->getName()](const char* other) {
        return name && name->isEqualToCString(other);
    };
    if (isNamed("ZKSetTitleAction"))
        getDevice()->setTitle(action->getTitle());
    else if (isNamed("ZKActionPoolMenuAction"))
        setAction(ZKCast<ZKString>(action->getMenuItem()->getTagObject()));
    else if (getActions().perform(this, action))
        reloadControls();
    else
        return Inherited::performAction(action);
    // Reached only by actions handled here. Those passed on to the inherited method return before
    // it.
    ZKMidiDevice::storeDevices();
}

void ZKMidiCtrlDevConfigCtrl::setAction(ZKString* actionName) {
    ZKMidiControllerMapping* mapping = getSelectedMapping();
    if (!mapping)
        return;
    mapping->setActionName(actionName);
    ZKActionRegistration* registration =
        actionName ? ZKActionPool::getSharedActionPool()->getRegistrationForAction(actionName) : nullptr;
    // A new action brings its own range and replaces even one set by hand, as the old numbers
    // belonged to another action. This differs from adaptMaximum, where the action stays. With no
    // action, or an unregistered one, the range is left alone.
    if (registration) {
        mapping->setMinValue(getParameter(registration, "minValue"_zk));
        mapping->setMaxValue(getProposedMaximum(registration, mapping->getMidiEventClass()));
    }
    reloadControls();
}

void ZKMidiCtrlDevConfigCtrl::addBank() {
    getControllerDevice()->addNewBank();
    // Counts on the new bank standing last: with three banks now, it selects index 2.
    getControllerDevice()->selectBank(getControllerDevice()->getBanks().getCount() - 1);
}

void ZKMidiCtrlDevConfigCtrl::removeBank() {
    // A device always keeps one bank, since the table and getSelectedMapping read the current one
    // without asking whether it exists.
    if (getControllerDevice()->getBanks().getCount() == 1)
        return;
    getControllerDevice()->removeBank(getCurrentBank());
    // The removed bank was the current one, so another must be chosen, and the first one is sure
    // to exist.
    getControllerDevice()->selectBank(0);
}

void ZKMidiCtrlDevConfigCtrl::removeMapping() {
    // The mapping only tells which row is meant; the device then removes that row from all banks,
    // which keeps them equally long.
    if (ZKMidiControllerMapping* mapping = getSelectedMapping())
        getControllerDevice()->removeMappingRow(mapping);
}
