#include "AudioPlugins/RTAS/CTemplateGroup.h"
#include "Orvo/PlugIn/OVPlugInProduct.h"
#include "Platform/Libraries.h"

// What a host finds in the library: see "AudioPlugins/RTAS/PlugInInterface.h".

#define HOST_PROCEDURE extern "C" __attribute__((visibility("default")))

namespace {

constexpr int32_t hostSaysOpen = 73;
constexpr int32_t notForThisHost = -1;

int32_t close() {
    CTemplateGroup::close();
    return 0;
}

/// When the library is loaded. What this makes is there until the process ends, as the library is.
__attribute__((constructor)) void enterHost() {
    ZKPlugInProduct::install(new OVPlugInProduct);
    using Registration = void (*)(int32_t(*open)(), int32_t(*close)());
    if (void* const registration = platform::findInProgram("SetPlugInOpenAndCloseProcs"))
        reinterpret_cast<Registration>(registration)(CTemplateGroup::open, close);
    else
        CTemplateGroup::open();
}

} // namespace

HOST_PROCEDURE int32_t WinPlugInOpen(int32_t reason) {
    return reason == hostSaysOpen ? CTemplateGroup::open() : notForThisHost;
}

HOST_PROCEDURE int32_t WinPlugInClose() { return close(); }

HOST_PROCEDURE int32_t NewPlugIn(int32_t) { return CTemplateGroup::getGroup() ? 0 : CTemplateGroup::outOfMemory; }

HOST_PROCEDURE const PlugInGroup* _PI_GetRoutineDescriptor() { return CTemplateGroup::getGroup(); }
