/*
 * Turns what a MIDI controller sends into actions. Queued events pass the delegate, find a mapping
 * in the current bank and become an action, which is offered to the bank selection, then to the
 * mixer and at last to the application. All banks have the same number of rows, and an index means
 * the same knob or key in each; completeBanks brings this about and the row methods keep it.
 * Pressed keys that hear their release are remembered, so that the release reaches the mapping
 * that was pressed, even if the bank has changed since.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerDevice.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKAudio/Midi/ZKMidiDeviceInput.h"
#include "ZKAudio/Midi/ZKMidiEvent.h"
#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKAudio/Midi/ZKMidiQueue.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiMixerActions.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"

#include <algorithm>

ZK_DESCRIBE(ZKMidiControllerDevice).toMany<&ZKMidiControllerDevice::_banks>("_banks", "ZKMidiControllerBank");

void ZKMidiControllerDevice::initObject() {
    Inherited::initObject();
    // First, as it makes sure that there is a bank to be given a title.
    completeBanks();
    updateBankTitles();
}

// -- As a device

void ZKMidiControllerDevice::start() {
    // A second start opens the ports anew. Held keys stay held, unlike in stop, since the
    // controller may still send their release.
    if (isRunning())
        disconnect();
    openPorts();
    if (_sourceQueue)
        _sourceQueue->setPostsNotification(true);
    // After the ports are opened, because the table names _sourceQueue as the one to listen to.
    getNotifications().observe(this);
    _isRunning = true;
}

void ZKMidiControllerDevice::stop() {
    if (!isRunning())
        return;
    // Their own releases won't be heard any more once the ports are closed.
    releaseHeldKeys();
    disconnect();
}

void ZKMidiControllerDevice::disconnect() {
    _isRunning = false;
    getNotifications().ignore(this);
    closePorts();
}

const ZKNotificationTable<ZKMidiControllerDevice>& ZKMidiControllerDevice::getNotifications() {
    using Self = ZKMidiControllerDevice;
    static const ZKNotificationTable<Self> notifications = {
        {ZKMidiQueue::getDidReceiveEventsNotificationName(), &Self::_sourceQueue, &Self::processQueuedEvents},
        {"ZKMidiPortConfigurationDidChangeNotification"_zk, &Self::reopenPorts},
    };
    return notifications;
}

void ZKMidiControllerDevice::handleNotification(ZKNotification* notification) {
    if (!getNotifications().answer(this, notification))
        Inherited::handleNotification(notification);
}

// Its own port may have come or gone.
void ZKMidiControllerDevice::reopenPorts() {
    processQueuedEvents(); // which would go with the old queue
    // If the port is still there, its keys may really be down, and they stay held while the ports
    // are opened again.
    if (!ZKMidiPort::getInputPortWithName(getMidiSourceIdentifier()))
        releaseHeldKeys();
    if (isRunning())
        start();
}

void ZKMidiControllerDevice::pauseWillEnd() {
    // The queue goes first: a press that still waits in it would otherwise be held after the
    // release of all keys.
    processQueuedEvents();
    releaseHeldKeys();
}

// One that isn't enabled runs only to be set up.
bool ZKMidiControllerDevice::handleMidiEvent(ZKMidiEvent* event) {
    // While the delegate learns, any event is wanted, even one without a mapping. This only
    // answers; the action is made in processEvent.
    return (_delegate && _delegate->midiControllerDeviceIsLearning(this)) ||
           (isDeviceEnabled(this) && findMapping(event));
}

ZKString* ZKMidiControllerDevice::getConfigurationControllerClassName() { return "ZKMidiCtrlDevConfigCtrl"_zk; }

// -- Banks

void ZKMidiControllerDevice::insertBank(ZKMidiControllerBank* bank, int32_t index) { _banks.insert(bank, index); }

void ZKMidiControllerDevice::addBank(ZKMidiControllerBank* bank) { _banks.add(bank); }

void ZKMidiControllerDevice::removeBank(ZKMidiControllerBank* bank) {
    // The last bank stays, since getCurrentBank and addNewBank rely on there being one.
    if (_banks.getCount() > 1)
        _banks.remove(bank);
    // With three banks and the last one current, index 2 becomes 1 when a bank goes.
    _currentBankIndex = std::min(_currentBankIndex, _banks.getCount() - 1);
}

void ZKMidiControllerDevice::addNewBank() {
    const ZKRef<ZKMidiControllerBank> bank = ZKNew<ZKMidiControllerBank>();
    // The new bank gets as many rows as the others, for the same knobs. They are copies, so that
    // each bank can change its own.
    for (const ZKMidiControllerMapping* mapping : _banks.getFirst()->getMappings()) {
        const ZKRef<ZKMidiControllerMapping> copy = ZKNew<ZKMidiControllerMapping>();
        copy->setFromMapping(mapping);
        bank->addMapping(copy);
    }
    addBank(bank);
    updateBankTitles();
}

void ZKMidiControllerDevice::updateBankTitles() {
    int32_t number = 0;
    // Titles go by place, from 1, and replace those set before.
    for (ZKMidiControllerBank* bank : _banks)
        bank->setTitle(ZKString::createWithFormatString(ZKLocalizedString("Bank %i", "MidiDevice"), ++number));
}

ZKMidiControllerBank* ZKMidiControllerDevice::getCurrentBank() const { return _banks[_currentBankIndex]; }

void ZKMidiControllerDevice::selectBank(int32_t index) {
    // The index isn't checked here; callers must pass one that exists. Held keys stay with the
    // mappings they were pressed in.
    _currentBankIndex = index;
    ZKNotificationCenter::getDefaultCenter()->postNotification(
        "ZKMidiControllerDeviceCurrentBankChangedNotification"_zk, this);
}

void ZKMidiControllerDevice::selectNextBank() {
    // Stops at the last bank and doesn't go round to the first.
    if (_currentBankIndex < _banks.getCount() - 1)
        selectBank(_currentBankIndex + 1);
}

void ZKMidiControllerDevice::selectPreviousBank() {
    if (_currentBankIndex > 0)
        selectBank(_currentBankIndex - 1);
}

// -- Rows

void ZKMidiControllerDevice::addMappingRow() {
    for (ZKMidiControllerBank* bank : _banks)
        bank->addMapping(ZKNew<ZKMidiControllerMapping>());
}

void ZKMidiControllerDevice::removeMappingRow(ZKMidiControllerMapping* mapping) {
    for (const ZKMidiControllerBank* bank : _banks) {
        // The mapping may be in any bank. The row is looked up before anything is removed, and
        // then goes from all banks, so that the rows after it still agree.
        const int32_t row = bank->getMappings().indexOf(mapping);
        if (row < 0)
            continue;
        for (ZKMidiControllerBank* each : _banks)
            each->removeMapping(each->getMappings()[row]);
        return;
    }
}

// For what belongs to the knob itself and so is the same in every bank. The row must exist; as all
// banks are equally long, it then exists in each.
template <class Change>
void ZKMidiControllerDevice::changeRow(int32_t row, Change&& change) {
    for (ZKMidiControllerBank* bank : _banks)
        change(bank->getMappings()[row]);
}

void ZKMidiControllerDevice::setTitleForRow(ZKString* title, int32_t row) {
    changeRow(row, [=](ZKMidiControllerMapping* mapping) { mapping->setTitle(title); });
}

void ZKMidiControllerDevice::setMidiEventClassForRow(int32_t eventClass, int32_t row) {
    changeRow(row, [=](ZKMidiControllerMapping* mapping) { mapping->setMidiEventClass(eventClass); });
}

void ZKMidiControllerDevice::setMidiChannelForRow(int32_t channel, int32_t row) {
    changeRow(row, [=](ZKMidiControllerMapping* mapping) { mapping->setMidiChannel(channel); });
}

void ZKMidiControllerDevice::setNoteOrControllerNumberForRow(int32_t number, int32_t row) {
    changeRow(row, [=](ZKMidiControllerMapping* mapping) { mapping->setNoteOrControllerNumber(number); });
}

// -- Events

void ZKMidiControllerDevice::processQueuedEvents() {
    ZKTakeMidiDeviceInput(_sourceQueue, [this](ZKMidiEvent* event, double time) { processEvent(event, time); });
}

void ZKMidiControllerDevice::processEvent(ZKMidiEvent* event, double time) {
    // The delegate may exchange the event or keep it by returning null. The release of a held key
    // passes it by, so that no key stays down when learning begins in between.
    if (_delegate && !findReleasedMapping(event))
        event = _delegate->midiControllerDeviceDidReceiveEvent(this, event);
    ZKAction* action = event ? createActionForEvent(event) : nullptr;
    if (!action)
        return;
    action->getUserInfo()->setObjectForKey(ZKNumber::createWithDouble(time), "ZKAudioSystemTimeKey"_zk);
    // Actions with a value come from knobs, whose turns continue the step of their mapping; a key
    // begins a new one.
    const bool isKnob = action->getUserInfo()->getObjectForKey("value"_zk);
    isKnob ? ZKContinueDeviceStep(findMapping(event)) : ZKBeginDeviceStep();
    // There is an action, so there is a mapping. A release takes it from the held ones here, after
    // which findMapping might find another, so the lookups come first.
    noteHeldKey(findMapping(event), action);
    if (platform::WindowSystem* desktop = platform::WindowSystem::current())
        desktop->userAsksFromDevice(); // windows may open for him
    performAction(action);
}

void ZKMidiControllerDevice::noteHeldKey(ZKMidiControllerMapping* mapping, ZKAction* action) {
    const auto* isPressed = action->getUserInfo()->getObjectForKey<ZKNumber>("keyPressed"_zk);
    if (!isPressed || !mapping->hearsRelease())
        return;
    // Removed in either case, so that a key pressed twice without a release is held only once. The
    // newest is put in front.
    _heldMappings.remove(mapping);
    if (isPressed->getBoolValue())
        _heldMappings.insert(mapping, 0);
}

// As nobody can on a controller that is no longer heard.
void ZKMidiControllerDevice::releaseHeldKeys() {
    // Begins with the key held longest. The reference keeps the mapping alive when the list was
    // the last to hold it, and removing it before its action runs lets the loop end.
    while (const ZKRef<ZKMidiControllerMapping> mapping = _heldMappings.getLast()) {
        _heldMappings.remove(mapping);
        if (ZKAction* action = mapping->createKeyAction(false))
            performAction(action);
    }
}

// Some pads never tell when they are let go: pressed once more, they do what they do in the bank of now.
ZKMidiControllerMapping* ZKMidiControllerDevice::findReleasedMapping(const ZKMidiEvent* event) const {
    // A key pressed in one bank and let go in the next still finds its first mapping here. A new
    // press is no release and is left to the current bank.
    for (ZKMidiControllerMapping* mapping : _heldMappings)
        if (ZKMidiControllerMapping::isRelease(event) && mapping->matchesEvent(event))
            return mapping;
    return nullptr;
}

ZKMidiControllerMapping* ZKMidiControllerDevice::findMapping(const ZKMidiEvent* event) const {
    if (ZKMidiControllerMapping* released = findReleasedMapping(event))
        return released;
    // If several rows match, the first one wins.
    for (ZKMidiControllerMapping* mapping : getCurrentBank()->getMappings())
        if (mapping->matchesEvent(event))
            return mapping;
    return nullptr;
}

ZKAction* ZKMidiControllerDevice::createActionForEvent(ZKMidiEvent* event) {
    ZKMidiControllerMapping* mapping = findMapping(event);
    return mapping ? mapping->createAction(event) : nullptr;
}

bool ZKMidiControllerDevice::hasRowForAction(ZKString* actionName) const {
    // Looks in all banks, not only in the current one.
    return std::ranges::any_of(_banks, [actionName](ZKMidiControllerBank* bank) {
        return std::ranges::any_of(bank->getMappings(), [actionName](ZKMidiControllerMapping* mapping) {
            return ZKObjectsAreEqual(mapping->getActionName(), actionName);
        });
    });
}

void ZKMidiControllerDevice::performAction(ZKAction* action) {
    // The first one that handles the action ends the search.
    if (!performBankAction(action) && !ZKPerformMidiMixerAction(action))
        ZKApplication::getApplication()->sendAction(action);
}

bool ZKMidiControllerDevice::performBankAction(ZKAction* action) {
    const std::string name = action->getName()->getUTF8String();
    const bool isByValue = name == "ZKMidiControllerSelectBankByValueAction";
    if (isByValue || name == "ZKMidiControllerSelectBankByIndexAction") {
        const auto* number = action->getUserInfo()->getObjectForKey<ZKNumber>(isByValue ? "value"_zk : "index"_zk);
        // A missing number becomes -1 and so selects nothing. With four banks, 3.9 selects index
        // 3, and 4.0 is out of range.
        const float bank = number ? number->getFloatValue() : -1;
        const bool isThere = bank >= 0 && bank < static_cast<float>(_banks.getCount());
        if (isThere)
            selectBank(static_cast<int32_t>(bank));
        // An index without a bank counts as not handled, and the action goes on to the mixer and
        // the application. The next and previous actions count as handled even at the ends.
        return isThere;
    }
    if (name == "ZKMidiControllerSelectNextBankAction")
        selectNextBank();
    else if (name == "ZKMidiControllerSelectPreviousBankAction")
        selectPreviousBank();
    else
        return false;
    return true;
}

// -- Archives

void ZKMidiControllerDevice::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZKMidiControllerDevice"_zk, 1);
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_banks);
}

void ZKMidiControllerDevice::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    // Archives of version 0 have one more object before the banks. It must be read, or it would be
    // taken for them.
    if (coder->getVersionForClassname("ZKMidiControllerDevice"_zk) == 0)
        coder->decodeObject(); // unused
    _banks = coder->decodeObjectOfKind<ZKList>();
}

void ZKMidiControllerDevice::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    completeBanks();
}

// Files may lack banks, or some of their rows, and damaged ones have a bank twice.
void ZKMidiControllerDevice::completeBanks() {
    // A bank that is there twice would lose two rows in removeMappingRow, which takes one out for
    // each place in the list.
    const ZKRef<ZKList> banks = ZKNew<ZKList>();
    for (ZKMidiControllerBank* bank : _banks)
        banks->addObjectIfAbsent(bank);
    _banks = banks;
    if (_banks.isEmpty())
        addBank(ZKNew<ZKMidiControllerBank>());
    // Shorter banks are filled up at their end, so that existing rows keep their index: banks of
    // 8, 6 and 0 rows all get 8.
    int32_t rowCount = 0;
    for (const ZKMidiControllerBank* bank : _banks)
        rowCount = std::max(rowCount, bank->getMappings().getCount());
    for (ZKMidiControllerBank* bank : _banks)
        while (bank->getMappings().getCount() < rowCount)
            bank->addMapping(ZKNew<ZKMidiControllerMapping>());
}
