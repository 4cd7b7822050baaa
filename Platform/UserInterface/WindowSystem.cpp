#include "Platform/UserInterface/WindowSystem.h"

namespace platform {

namespace {

WindowSystem* installedSystem = nullptr;

} // namespace

WindowSystem* WindowSystem::current() { return installedSystem ? installedSystem : machineWindowSystem(); }

void WindowSystem::install(WindowSystem* system) { installedSystem = system; }

} // namespace platform
