#include "Platform/UserInterface/WindowSystem.h"

namespace platform {

WindowSystem* machineWindowSystem() { return nullptr; }

} // namespace platform
