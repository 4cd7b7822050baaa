/*
 * Declares the window controller that edits one MIDI controller device through a table. It serves
 * the table as data source and delegate and the device as its delegate, so edits come in by row
 * and column while events of the hardware come in through the two device callbacks. The device
 * itself is kept by the base class, whose getDevice raises unless setDevice was called first.
 */
#pragma once

#include "ZKAudio/UserInterface/Midi/ZKMidiControllerDevice.h"
#include "ZKAudio/UserInterface/Midi/ZKMidiDeviceConfigCtrl.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"
#include "ZKUserInterface/Tables/ZKTableViewDelegate.h"

#include <array>

class ZKMidiControllerBank;
class ZKMidiControllerMapping;

/// Sets up a MIDI controller: its port, its banks, and what each knob and key does.
///
/// While the window has the keyboard and a row is selected, whatever is used on the controller is learned by that row.
class ZKMidiCtrlDevConfigCtrl : public ZKMidiDeviceConfigCtrl,
                                public ZKTableViewDataSource,
                                public ZKTableViewDelegate,
                                public ZKMidiControllerDeviceDelegate {
    ZK_OBJECT(ZKMidiCtrlDevConfigCtrl, ZKMidiDeviceConfigCtrl)
public:
    void openWindow() override;
    // The inherited version stores the devices, so the override has to call it for them to be
    // stored when this window closes.
    void windowDidClose() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    void handleNotification(ZKNotification* notification) override;

    // -- The table

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void setObjectValue(ZKTableView* tableView, ZKObject* value, int32_t row, ZKTableColumn* column) override;
    bool shouldEditCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    bool shouldTrackCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;
    void willDisplayCell(ZKTableView* tableView, int32_t row, ZKTableColumn* column, ZKControl* cell) override;

    bool midiControllerDeviceIsLearning(ZKMidiControllerDevice* device) override;
    /// Learns the event, which then performs nothing.
    ZKMidiEvent* midiControllerDeviceDidReceiveEvent(ZKMidiControllerDevice* device, ZKMidiEvent* event) override;

private:
    static const ZKActionTable<ZKMidiCtrlDevConfigCtrl>& getActions();
    // The values count up from 0, so ColumnCount is 9, the number of real columns. It has to stay
    // last, because it gives _columns its size.
    enum Column : int32_t { Title, Event, Channel, Number, Action, ChannelIndex, Index, Minimum, Maximum, ColumnCount };

    ZKMidiControllerDevice* getControllerDevice() const;
    ZKMidiControllerBank* getCurrentBank() const;
    /// Null when no row is selected.
    ZKMidiControllerMapping* getSelectedMapping() const;

    void createTable();
    void addColumn(Column column, ZKString* title, ZKControl* prototype, float width, float minWidth, float maxWidth);
    void addNumberColumn(Column column, ZKString* title, float minimum, float maximum, int32_t precision);
    // The table's callbacks name a column by its object, while the enumeration tells what the
    // column is for; this leads from the one to the other.
    Column getColumn(ZKTableColumn* column) const;
    void reloadControls();
    void startDevice();

    void setAction(ZKString* actionName);
    void addBank();
    void removeBank();
    void removeMapping();

    ZKRef<ZKClipView> _clipView;
    ZKRef<ZKPopUpButton> _bankPopUp;
    ZKRef<ZKPopUpButton> _midiSourcePopUp;
    ZKRef<ZKTextField> _titleTextField;
    ZKRef<ZKTableView> _tableView;
    // Has one place for each value of Column before ColumnCount, so a Column can serve as the
    // index.
    std::array<ZKRef<ZKTableColumn>, ColumnCount> _columns;
};
