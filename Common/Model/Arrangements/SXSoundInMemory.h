#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <vector>

class SXArrangement;
class SXPlaySegStruct;

/// Keeps what an arrangement plays around a moment in memory for as long as it lives. Whoever stops the arrangement and
/// lets it go on at once needs not read it again, which would be heard.
class SXSoundInMemory {
public:
    SXSoundInMemory(SXArrangement* arrangement, double songTime);
    ~SXSoundInMemory();

private:
    std::vector<ZKRef<SXPlaySegStruct>> _segments;
};
