#include "Platform/UserInterface/linux/XWindowSystem.h"

namespace platform {

WindowSystem* machineWindowSystem() {
    static const std::unique_ptr<XWindowSystem> system = [] {
        const bool hasDesktop = XConnection().isOpen();
        return hasDesktop ? std::make_unique<XWindowSystem>() : nullptr;
    }();
    return system.get();
}

} // namespace platform
