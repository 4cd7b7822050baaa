#pragma once

#include "ZKUserInterface/Bindings/ZKDisplayGroupDelegate.h"
#include "ZKUserInterface/Documents/ZKWindowController.h"

/// The window in which a tester describes what he works with.
class ZKBetaChecklistEnvironmentController : public ZKWindowController, public ZKDisplayGroupDelegate {
    ZK_OBJECT(ZKBetaChecklistEnvironmentController, ZKWindowController)
public:
    void openWindow() override;
    /// Keeps what he has entered.
    void windowWillClose() override;

private:
    ZKRef<ZKDisplayGroup> _displayGroup;
};
