#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

#include <array>

/// The curve by which one note's value passes into the next one's. In a transition of n steps, step k takes entry
/// k * 1024 / n as the weight of the new value.
class SXSupportingTables : public ZKObject {
    ZK_OBJECT(SXSupportingTables, ZKObject)
public:
    static constexpr int32_t fadeTableLength = 1024;

    SXSupportingTables();

    static SXSupportingTables* getSharedSupportingTables();

    /// Rises from 0 towards 1, which it does not reach.
    std::array<float, fadeTableLength> fadeTable;
};
