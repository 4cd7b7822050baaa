#pragma once

#include "ZKUserInterface/Application/ZKApplication.h"

/// While it lives, the user sees that he has to wait.
class ZKBusyCursor {
public:
    ZKBusyCursor() { _application->beginBusyCursor(); }
    ~ZKBusyCursor() { _application->endBusyCursor(); }
    ZKBusyCursor(const ZKBusyCursor&) = delete;
    ZKBusyCursor& operator=(const ZKBusyCursor&) = delete;

private:
    const ZKRef<ZKApplication> _application = ZKApplication::getApplication();
};
