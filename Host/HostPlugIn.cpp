/*
 * Loads a plug-in's library, opens it and keeps its table of types until destruction. All three
 * procedures are looked up before the first is called, so a library that lacks one is never
 * opened.
 */
#include "Host/HostPlugIn.h"

#include "Host/HostException.h"

namespace {

constexpr int32_t hostSaysOpen = 73;

} // namespace

template <class Procedure>
Procedure HostPlugIn::find(const char* name) const {
    void* const procedure = _library.find(name);
    if (!procedure)
        throw HostException(_path + " is no plug-in: it has no " + name + ".");
    return reinterpret_cast<Procedure>(procedure);
}

HostPlugIn::HostPlugIn(const std::string& path) : _path(path) {
    std::string reason;
    _library = platform::Library::open(path, &reason);
    if (!_library)
        throw HostException("The plug-in cannot be loaded: " + reason);
    const auto open = find<OpenProcedure>("WinPlugInOpen");
    const auto close = find<CloseProcedure>("WinPlugInClose");
    const auto getGroup = find<GroupProcedure>("_PI_GetRoutineDescriptor");
    if (const int32_t error = open(hostSaysOpen); error != 0) {
        // Each failure from here on closes by itself, as the destructor does not run when the
        // constructor throws.
        close();
        throw HostException(path + " does not open: error " + std::to_string(error) + ".");
    }
    _group = getGroup();
    if (!_group || _group->interfaceVersion != plugInInterfaceVersion) {
        close();
        throw HostException(path + " speaks to other hosts than this one.");
    }
    _close = close;
}

// Runs before the members go, so the library is still loaded during the call.
HostPlugIn::~HostPlugIn() { _close(); }

// The first match wins. The result points into the plug-in's own table, so use it only while this
// object lives.
const PlugInType* HostPlugIn::findType(int32_t channelCount) const {
    for (int32_t index = 0; index < _group->typeCount; ++index)
        if (_group->types[index].channelCount == channelCount)
            return &_group->types[index];
    return nullptr;
}
