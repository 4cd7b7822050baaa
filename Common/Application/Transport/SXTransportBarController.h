#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

class SXTransportBarViewController;
template <class Object>
class ZKNotificationTable;

/// The floating window from which the user drives the transport. There is one, also while it is hidden.
class SXTransportBarController : public ZKWindowController {
    ZK_OBJECT(SXTransportBarController, ZKWindowController)
public:
    /// Made at the first call, with its window. Only in an application that has a transport bar.
    static SXTransportBarController* getSharedController();

    SXTransportBarViewController* getViewController() const { return _viewController; }

    void openWindow() override;
    void handleNotification(ZKNotification* notification) override;
    void releaseObjects() override;

private:
    static const ZKNotificationTable<SXTransportBarController>& getNotifications();
    void updateTimeDisplay();
    void updateMenuBar();

    ZKRef<SXTransportBarViewController> _viewController;
};
