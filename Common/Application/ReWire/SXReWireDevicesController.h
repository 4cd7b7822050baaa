#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"
#include "ZKUserInterface/Tables/ZKTableViewDataSource.h"

class SXArrangement;
class ZKReWireAudioProcessor;

/// The window in which the user starts devices of other applications and lets their channels sound: each channel, or
/// pair of them, that is switched on gets a track in the mixer of the current phrase.
class SXReWireDevicesController : public ZKWindowController, public ZKTableViewDataSource {
    ZK_OBJECT(SXReWireDevicesController, ZKWindowController)
public:
    static SXReWireDevicesController* getSharedController();

    void initObject() override;
    void releaseObjects() override;
    void openWindow() override;
    void performAction(ZKAction* action) override;
    void handleNotification(ZKNotification* notification) override;

    int32_t getNumberOfRows(ZKTableView* tableView) override;
    ZKObject* getObjectValue(ZKTableView* tableView, int32_t row, ZKTableColumn* column) override;

private:
    void createTable();
    void takeSelectedDevice();
    void takeCurrentArrangement();
    void toggleChannel(int32_t channel);
    void addTrack(int32_t channel);
    void removeTrack(int32_t channel);
    void reloadChannels();

    ZKRef<ZKReWireAudioProcessor> _device;
    ZKRef<SXArrangement> _arrangement; ///< whose mixer the switches show
    ZKRef<ZKPopUpButton> _devicePopUp;
    ZKRef<ZKTableView> _tableView;
    ZKRef<ZKTableColumn> _activeColumn;
    ZKRef<ZKTableColumn> _titleColumn;
};
