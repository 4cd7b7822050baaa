#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <atomic>

class OVProgram;

/// What one of the instrument's parameters moves, and for which keys. It may change while they sound.
class OVParameterMapping : public ZKObject {
    ZK_OBJECT(OVParameterMapping, ZKObject)
public:
    enum Target : int32_t { NoTarget, Gain, Pan, Pitch, Formant };

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    // Any thread.

    /// Moves nothing, as a new one.
    void reset();
    void setTarget(int32_t target) { store(_target, target); }
    int32_t getTarget() const { return load(_target); }
    /// The lowest and the highest key.
    void setMinKey(int32_t key) { store(_minKey, key); }
    int32_t getMinKey() const { return load(_minKey); }
    void setMaxKey(int32_t key) { store(_maxKey, key); }
    int32_t getMaxKey() const { return load(_maxKey); }
    bool moves(Target target, int32_t key) const {
        return getTarget() == target && getMinKey() <= key && key <= getMaxKey();
    }

private:
    static void store(int32_t& field, int32_t value) { std::atomic_ref(field).store(value, std::memory_order_relaxed); }
    static int32_t load(int32_t& field) { return std::atomic_ref(field).load(std::memory_order_relaxed); }

    static constexpr int32_t firstMinKey = 36;
    static constexpr int32_t firstMaxKey = 72;

    mutable int32_t _target = NoTarget;
    mutable int32_t _minKey = firstMinKey;
    mutable int32_t _maxKey = firstMaxKey;
    OVProgram* _program = nullptr; ///< not retained
};
