#pragma once

#include "ZKAudio/Midi/ZKMidiDevice.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class ZKMidiControllerBank;
class ZKMidiControllerDevice;
class ZKMidiControllerMapping;
template <class Object>
class ZKNotificationTable;

/// Sees the events of a controller before they perform anything.
class ZKMidiControllerDeviceDelegate {
public:
    virtual ~ZKMidiControllerDeviceDelegate() = default;
    /// Whether whatever is used on the controller is to be learned, so that nobody else gets it.
    virtual bool midiControllerDeviceIsLearning(ZKMidiControllerDevice* device) = 0;
    /// Answers the event to go on with, or null.
    virtual ZKMidiEvent* midiControllerDeviceDidReceiveEvent(ZKMidiControllerDevice* device, ZKMidiEvent* event) = 0;
};

/// Any MIDI controller with knobs, faders, keys or pads, which perform actions: on the mixer, or whatever the user can
/// do in the application.
///
/// One bank is in force at a time. All have the same rows, and a row stands for the same knob in each.
class ZKMidiControllerDevice : public ZKMidiDevice {
    ZK_OBJECT(ZKMidiControllerDevice, ZKMidiDevice)
public:
    void initObject() override;
    void awakeFromCoder(ZKCoder* coder) override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    // -- As a device

    void start() override;
    void stop() override;
    bool handleMidiEvent(ZKMidiEvent* event) override;
    void pauseWillEnd() override;
    ZKString* getConfigurationControllerClassName() override;
    void handleNotification(ZKNotification* notification) override;
    /// Not retained.
    void setDelegate(ZKMidiControllerDeviceDelegate* delegate) { _delegate = delegate; }

    // -- Banks. There is always one.

    const ZKListOf<ZKMidiControllerBank>& getBanks() const { return _banks; }
    void insertBank(ZKMidiControllerBank* bank, int32_t index);
    void addBank(ZKMidiControllerBank* bank);
    void removeBank(ZKMidiControllerBank* bank);
    /// With copies of the first bank's rows.
    void addNewBank();

    ZKMidiControllerBank* getCurrentBank() const;
    int32_t getCurrentBankIndex() const { return _currentBankIndex; }
    /// Posts "ZKMidiControllerDeviceCurrentBankChangedNotification".
    void selectBank(int32_t index);
    void selectNextBank();
    void selectPreviousBank();

    // -- Rows, in every bank at once

    void addMappingRow();
    /// The row in which the mapping stands.
    void removeMappingRow(ZKMidiControllerMapping* mapping);
    void setTitleForRow(ZKString* title, int32_t row);
    void setMidiEventClassForRow(int32_t eventClass, int32_t row);
    void setMidiChannelForRow(int32_t channel, int32_t row);
    void setNoteOrControllerNumberForRow(int32_t number, int32_t row);

    // -- Events. Of two rows with the same message the first one counts.

    /// Null when the event performs nothing.
    ZKAction* createActionForEvent(ZKMidiEvent* event);
    void performAction(ZKAction* action);
    /// Whether a row does so, in any bank.
    bool hasRowForAction(ZKString* actionName) const;

private:
    static const ZKNotificationTable<ZKMidiControllerDevice>& getNotifications();
    void updateBankTitles();
    void completeBanks();
    template <class Change>
    void changeRow(int32_t row, Change&& change);
    /// Null where the event lets no held key go.
    ZKMidiControllerMapping* findReleasedMapping(const ZKMidiEvent* event) const;
    ZKMidiControllerMapping* findMapping(const ZKMidiEvent* event) const;
    void disconnect();
    void reopenPorts();
    void processQueuedEvents();
    void processEvent(ZKMidiEvent* event, double time);
    void noteHeldKey(ZKMidiControllerMapping* mapping, ZKAction* action);
    void releaseHeldKeys();
    bool performBankAction(ZKAction* action);

    ZKListOf<ZKMidiControllerBank> _banks;
    int32_t _currentBankIndex = 0;
    /// Whose actions go on until their keys are let go, also in another bank. The last one that was pressed first.
    ZKListOf<ZKMidiControllerMapping> _heldMappings;
    ZKMidiControllerDeviceDelegate* _delegate = nullptr;
};
