#pragma once

#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <cstdint>

/// What an action asks of the control, the menu item or the matrix that sent it.
class ZKActionSender {
public:
    virtual ZKString* getActionName() = 0;
    virtual int32_t getTag() { return 0; }
    virtual int32_t getIntValue() { return 0; }
    virtual float getFloatValue() { return 0; }
    virtual ZKString* getTitle() { return nullptr; }

protected:
    ~ZKActionSender() = default;
};
