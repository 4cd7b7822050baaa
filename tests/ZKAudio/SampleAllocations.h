#pragma once

#include <cstdint>

/// Counts how often the calling thread asks for memory, or gives some back, from here on.
class SampleAllocations {
public:
    SampleAllocations();
    int64_t getCount() const;

private:
    int64_t _countAtStart;
};
