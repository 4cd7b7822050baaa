#include "Platform/UserInterface/linux/XWindowSystem.h"

namespace platform {

WindowSystem* machineWindowSystem() {
    static const std::unique_ptr<XWindowSystem> system = [] {
        const XConnection connection; // open until there is another: some servers begin anew when nobody is left
        auto desktop = connection.isOpen() ? std::make_unique<XWindowSystem>() : nullptr;
        return desktop && desktop->isOpen() ? std::move(desktop) : nullptr;
    }();
    return system.get();
}

} // namespace platform
