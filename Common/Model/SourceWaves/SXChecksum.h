#pragma once

#include <cstdint>

/// FNV-1a, by whole numbers. Never 0, which stands for none.
class SXChecksum {
public:
    void add(uint32_t value) { _value = (_value ^ value) * 16777619U; }
    uint32_t getValue() const { return _value ? _value : 1; }

private:
    uint32_t _value = 2166136261U;
};
