#pragma once

#include "AudioPlugins/RTAS/PlugInInterface.h"

/// What the library offers to a host: the instrument in mono, stereo, quad and 5.1.
class CTemplateGroup {
public:
    static constexpr uint32_t productId = plugInCode("KVSI");
    static constexpr int32_t outOfMemory = -7003;

    /// What `open` has made; null before and after.
    static const PlugInGroup* getGroup();

    /// Calls nest: the first opening and the last closing do the work. Answers 0, or the error that kept the group from
    /// being made, also to those who ask again.
    static int32_t open();
    static void close();
};
