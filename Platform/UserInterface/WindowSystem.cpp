/*
 * Chooses the desktop that the program works with: an installed one goes first, and the machine's
 * is asked for only when there is none.
 */
#include "Platform/UserInterface/WindowSystem.h"

namespace platform {

namespace {

WindowSystem* installedSystem = nullptr;

} // namespace

WindowSystem* WindowSystem::current() { return installedSystem ? installedSystem : machineWindowSystem(); }

void WindowSystem::install(WindowSystem* system) { installedSystem = system; }

ScreenScale WindowSystem::currentScale() {
    const WindowSystem* system = current();
    return system ? system->scale() : ScreenScale();
}

} // namespace platform
