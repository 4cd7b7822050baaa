/*
 * Fills a pop-up menu with "None", "All" and the names of the MIDI ports, and fills it anew when
 * the port configuration changes. The two flags remember which kind of ports was asked for, so
 * that the notification can fetch the same kind again.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiPortPrefCtrl.h"

#include "ZKAudio/Midi/ZKMidiPort.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKMidiPortPrefCtrl);

namespace {

ZKString* configurationDidChange() { return "ZKMidiPortConfigurationDidChangeNotification"_zk; }

} // namespace

void ZKMidiPortPrefCtrl::showPorts(ZKList* ports) {
    // Both flags are still false on the first call only, so the observer is added once. The
    // callers therefore set their flag after this call, not before.
    if (!_showsInputPorts && !_showsOutputPorts)
        ZKNotificationCenter::getDefaultCenter()->addObserver(this, configurationDidChange());
    _ports = ports;
    updateControls();
}

void ZKMidiPortPrefCtrl::showInputPorts() {
    showPorts(ZKMidiPort::getInputPorts());
    _showsInputPorts = true;
}

void ZKMidiPortPrefCtrl::showOutputPorts() {
    showPorts(ZKMidiPort::getOutputPorts());
    _showsOutputPorts = true;
}

void ZKMidiPortPrefCtrl::updateControls() {
    const ZKRef<ZKList> names = ZKNew<ZKList>();
    names->addObject(ZKLocalizedString("None", "MidiPreferences"));
    names->addObject(ZKLocalizedString("All", "MidiPreferences"));
    // A port without a name still gets an entry, so that the titles stay in step with the ports:
    // port 0 is item 2.
    for (ZKMidiPort* port : ZKEach<ZKMidiPort>(_ports))
        names->addObject(port->getName() ? port->getName() : "Midi Port"_zk);
    setValues(names);
}

void ZKMidiPortPrefCtrl::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual(configurationDidChange()))
        return Inherited::handleNotification(notification);
    // Fetches a new list of ports, since _ports still holds the one from before the change.
    if (_showsInputPorts)
        showInputPorts();
    if (_showsOutputPorts)
        showOutputPorts();
}

void ZKMidiPortPrefCtrl::releaseObjects() {
    // Ends the observation that showPorts began, so that no notification reaches a released
    // object.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}
