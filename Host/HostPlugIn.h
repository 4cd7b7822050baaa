#pragma once

#include "AudioPlugins/RTAS/PlugInInterface.h"
#include "Platform/Libraries.h"

#include <string>

/// A plug-in's library in this host. The instances made of it go first.
class HostPlugIn {
public:
    /// Raises HostException, which says why, when the file is no plug-in or does not open.
    explicit HostPlugIn(const std::string& path);
    ~HostPlugIn();
    HostPlugIn(const HostPlugIn&) = delete;
    HostPlugIn& operator=(const HostPlugIn&) = delete;

    const PlugInGroup& getGroup() const { return *_group; }
    /// The type with so many channels, or null.
    const PlugInType* findType(int32_t channelCount) const;

private:
    using OpenProcedure = int32_t (*)(int32_t);
    using CloseProcedure = int32_t (*)();
    using GroupProcedure = const PlugInGroup* (*)();

    template <class Procedure>
    Procedure find(const char* name) const;

    platform::Library _library;
    std::string _path;
    CloseProcedure _close = nullptr;
    const PlugInGroup* _group = nullptr;
};
