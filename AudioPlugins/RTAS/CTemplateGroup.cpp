/*
 * Describes the library to a host in constant tables and counts how often it has been opened. The
 * group points to four types, and each type carries a creation function for its own channel count.
 * `getGroup` hands the group out between an opening that worked and the closing that balances it.
 * The count and the stored error are plain globals with no lock of their own.
 */
#include "AudioPlugins/RTAS/CTemplateGroup.h"

#include "AudioPlugins/RTAS/CTemplateProcessRTAS.h"
#include "AudioPlugins/RTAS/ZKPlugInProduct.h"
#include "ZKFoundation/Runtime/ZKEntry.h"

#include <array>

namespace {

template <int32_t channelCount>
PlugInProcess* createProcess(PlugInHost* host) {
    return ZKEnter([=]() -> PlugInProcess* { return new CTemplateProcessRTAS(host, channelCount); });
}

// The selectors mean something to hosts alone.
constexpr std::array groupCapabilities = {25, 14};
constexpr std::array typeCapabilities = {7, 8, 15, 38, 29, 29};

template <int32_t channelCount>
constexpr PlugInType makeType(uint32_t id, int32_t stemFormat) {
    // As a number the bool is 1 for mono, so mono gets 6 - 1 = 5 entries of the shared array and
    // the other types get 6.
    const bool isMono = channelCount == 1; // which has the last selector only once
    return {.id = id,
            .productId = CTemplateGroup::productId,
            .names = "VaspenInstrument\nVspInst",
            .stemFormat = stemFormat,
            .channelCount = channelCount,
            .capabilities = typeCapabilities.data(),
            .capabilityCount = static_cast<int32_t>(typeCapabilities.size()) - isMono,
            .create = createProcess<channelCount>};
}

constexpr std::array types = {
    makeType<1>(plugInCode("MoRT"), 0),
    makeType<2>(plugInCode("StRT"), 1),
    makeType<4>(plugInCode("QeRT"), 3),
    makeType<6>(plugInCode("FoRT"), 6),
};

constexpr PlugInGroup theGroup = {
    .interfaceVersion = plugInInterfaceVersion,
    .names = "Vaspen Instrument RTAS-PlugIn\nVaspenInstrument\nVspInst",
    .version = 1,
    .makerNames = "Kestrelhorn\nKestrelhorn\n",
    .makerId = plugInCode("KRHN"),
    .capabilities = groupCapabilities.data(),
    .capabilityCount = static_cast<int32_t>(groupCapabilities.size()),
    .types = types.data(),
    .typeCount = static_cast<int32_t>(types.size()),
};

int32_t openCount = 0;
int32_t openingError = 0;

} // namespace

int32_t CTemplateGroup::open() {
    // A failed opening counts too: it needs its `close` before another `open` can look for a
    // product again.
    if (++openCount == 1)
        openingError = ZKPlugInProduct::getProduct() ? 0 : outOfMemory;
    return openingError;
}

void CTemplateGroup::close() {
    // A surplus closing is ignored, since a negative count would keep the next opening from being
    // the first.
    if (openCount > 0)
        --openCount;
}

const PlugInGroup* CTemplateGroup::getGroup() { return openCount > 0 && openingError == 0 ? &theGroup : nullptr; }
