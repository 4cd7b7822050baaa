/*
 * Looks up the functions of the installed library by name and offers them as one table of
 * pointers. The search happens once, at the first call that finds no replacement, and its outcome
 * is kept, even when it failed.
 */
#include "ZKAudio/ReWire/ZKReWireLibrary.h"

#include <optional>

namespace {

const ZKReWireLibrary* replacement = nullptr;

template <class Function>
bool find(const platform::Library& library, const char* name, Function*& function) {
    // The cast takes its type from the table's field, so that field must match the real signature;
    // nothing checks it.
    function = reinterpret_cast<Function*>(library.find(name));
    return function;
}

std::optional<ZKReWireLibrary> findFunctions(const platform::Library& library) {
    ZKReWireLibrary functions{};
    // A library that did not load, or lacks one function, gives no table, so callers need not test
    // single pointers.
    const bool isComplete =
        library && find(library, "RWM2OpenImp", functions.open) &&
        find(library, "RWM2IsCloseOKImp", functions.isCloseOK) && find(library, "RWM2CloseImp", functions.close) &&
        find(library, "RWM2GetDeviceCountImp", functions.getDeviceCount) &&
        find(library, "RWM2GetDeviceInfoImp", functions.getDeviceInfo) &&
        find(library, "RWM2OpenDeviceImp", functions.openDevice) &&
        find(library, "RWM2IsCloseDeviceOKImp", functions.isCloseDeviceOK) &&
        find(library, "RWM2CloseDeviceImp", functions.closeDevice) &&
        find(library, "RWM2DriveAudioImp", functions.driveAudio) && find(library, "RWM2IdleImp", functions.idle) &&
        find(library, "RWM2LaunchPanelAppImp", functions.launchPanelApp) &&
        find(library, "RWM2IsPanelAppLaunchedImp", functions.isPanelAppLaunched) &&
        find(library, "RWM2QuitPanelAppImp", functions.quitPanelApp) &&
        find(library, "RWM2GetEventInfoImp", functions.getEventInfo) &&
        find(library, "RWM2GetEventBusInfoImp", functions.getEventBusInfo) &&
        find(library, "RWM2GetEventChannelInfoImp", functions.getEventChannelInfo) &&
        find(library, "RWM2SetAudioInfoImp", functions.setAudioInfo);
    return isComplete ? std::optional(functions) : std::nullopt;
}

} // namespace

const ZKReWireLibrary* ZKReWireLibrary::getInstalledLibrary() {
    if (replacement)
        return replacement;
    // Static, so the library stays loaded while its functions are in use.
    static const platform::Library library = platform::Library::open("libReWire.so");
    static const std::optional<ZKReWireLibrary> functions = findFunctions(library);
    return functions ? &*functions : nullptr;
}

// Null brings back the installed library. The table is not copied and must outlive its use;
// devices already open keep the one they were opened with.
void ZKReWireLibrary::install(const ZKReWireLibrary* library) { replacement = library; }
