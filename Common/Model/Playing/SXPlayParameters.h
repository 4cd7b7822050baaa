#pragma once

#include <atomic>

/// A number that the editing side, a host's automation and the audio thread read and write without waiting for each
/// other. Copies take its present value.
template <class T>
class SXMovingValue {
public:
    constexpr SXMovingValue(T value) noexcept : _value(value) {}
    SXMovingValue(const SXMovingValue& other) noexcept : _value(static_cast<T>(other)) {}
    SXMovingValue& operator=(const SXMovingValue& other) noexcept { return *this = static_cast<T>(other); }
    SXMovingValue& operator=(T value) noexcept {
        _value.store(value, std::memory_order_relaxed);
        return *this;
    }
    operator T() const noexcept { return _value.load(std::memory_order_relaxed); }

private:
    static_assert(std::atomic<T>::is_always_lock_free);
    std::atomic<T> _value;
};

/// What moves while a phrase sounds, for all of its tracks. Who plays the phrase shares the block, and so it outlives
/// the phrase; a voice copies it and moves its copy.
struct SXPlayParameters {
    SXMovingValue<float> portamentoTime = 0.03f; ///< seconds that a change of pitch or formant takes
    SXMovingValue<float> pitch = 1;              ///< a factor, as the formant
    SXMovingValue<float> formant = 1;
    SXMovingValue<double> playTempo = 1;   ///< seconds of the phrase in one second
    SXMovingValue<double> baseTempo = 120; ///< of the phrase's first bar, in quarter notes a minute
};

/// The same for one melody.
struct SXMelodyPlayValues {
    SXMovingValue<float> melodyPitchRatio = 1;
    SXMovingValue<float> melodyFormantRatio = 1;
    SXMovingValue<float> melodyTargetPitch = -1;         ///< in hertz: all notes sound there; above 0 only
    SXMovingValue<bool> melodyTakesGlobalOffsets = true; ///< whether the phrase's pitch and formant count for it
};
