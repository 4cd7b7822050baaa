#pragma once

#include "tests/Common/Model/Melody/SampleMelody.h"

#include <random>

/// Arguments for edits as users and their mice make them up, and now and then quite silly ones.
class SampleChoice {
public:
    explicit SampleChoice(uint32_t seed) : _generator(seed) {}

    /// From 0 up to, but without, the end.
    int32_t pick(int32_t end) { return end > 0 ? static_cast<int32_t>(_generator() % static_cast<uint32_t>(end)) : 0; }
    template <class T>
    T oneOf(std::initializer_list<T> values) {
        return values.begin()[pick(static_cast<int32_t>(values.size()))];
    }
    bool isSilly() { return pick(10) == 0; }
    double between(double low, double high) { return low + (high - low) * (_generator() / 4294967296.0); }

    double seconds() {
        constexpr double infinity = std::numeric_limits<double>::infinity();
        if (isSilly())
            return oneOf({0.0, 1e-9, 1000.0, -1000.0, 1e300, -infinity, infinity, std::nan("")});
        return between(-1, 1) * oneOf({0.01, 0.1, 0.5, 3.0});
    }
    float cents() { return isSilly() ? static_cast<float>(seconds()) : static_cast<float>(between(-700, 700)); }
    float factor() { return isSilly() ? static_cast<float>(seconds()) : static_cast<float>(between(0, 1.5)); }
    int32_t pitchMode() { return pick(SXPitchModeRelativeScale + 1); }
    ZTToneScale* toneScale() {
        return ZTToneScale::createWithNameAndScaleSteps(
            nullptr, oneOf({"101011010101"_zk, "101101011010"_zk, "101010010100"_zk, "000000000000"_zk}));
    }
    int32_t grid() { return oneOf({0, -1, 768, 1024, 1536, 3072, 12288}); }
    int32_t quanta() {
        if (isSilly())
            return oneOf({0, 1, -1, 1 << 30, -(1 << 30), std::numeric_limits<int32_t>::max()});
        return (pick(17) - 8) * oneOf({1, 768, 1536, 3072});
    }
    bool flag() { return pick(2) == 0; }

    SXMelodyNote* note(SXMelody* melody) {
        const int32_t count = melody->getMelodyNotes()->getCount();
        return count == 0 ? nullptr : melody->getMelodyNotes()->getObjectAtIndex<SXMelodyNote>(pick(count));
    }
    /// Some notes in the order of the melody: a run, or here and there; seldom all or none.
    ZKList* notes(SXMelody* melody) {
        ZKRef<ZKList> notes = ZKNew<ZKList>();
        const int32_t count = melody->getMelodyNotes()->getCount();
        const int32_t first = pick(count);
        const int32_t last = isSilly() ? oneOf({first, count}) : first + 1 + pick(6);
        const bool hasGaps = flag();
        for (int32_t index = first; index < std::min(last, count); ++index)
            if (!hasGaps || flag())
                notes->addObject(melody->getMelodyNotes()->getObjectAtIndex(index));
        return notes.autorelease();
    }

private:
    std::mt19937 _generator;
};

/// An undoable edit of a melody or of the time track that it follows. What is selected has been chosen before.
struct SampleEdit {
    const char* name;
    void (*perform)(SXMelody* melody, SampleChoice& choice);
};
