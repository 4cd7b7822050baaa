#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <array>

/// A place in a sound where one note may end and the next one begin, as the detection found it.
class SXRawNoteSeparation : public ZKObject {
    ZK_OBJECT(SXRawNoteSeparation, ZKObject)
public:
    /// What the detection measured around the separation: the strength of an event before it that belongs to it, such
    /// as the consonant of a vowel, the level at the separation, how much that and the high band rise, and their peaks.
    enum Measure : int32_t { SecondStrength, SecondLevel, LevelRise, HighBandRise, PeakLevel, PeakHighBand };
    using Measures = std::array<float, 6>;

    static SXRawNoteSeparation* create(double time, float strength, int32_t kindFlags);
    SXRawNoteSeparation* copy();
    /// For sorting: the weakest, or the earliest, comes first.
    static int32_t compareStrength(ZKObject* a, ZKObject* b, void* context = nullptr);
    static int32_t compareTime(ZKObject* a, ZKObject* b, void* context = nullptr);

    /// Seconds.
    double getTime() const { return _time; }
    void setTime(double time) { _time = time; }
    /// Where a note boundary belongs; at first the time itself.
    double getBoundaryTime() const { return _boundaryTime; }
    void setBoundaryTime(double time) { _boundaryTime = time; }
    float getStrength() const { return _strength; }
    void setStrength(float strength) { _strength = strength; }
    const Measures& getMeasures() const { return _measures; }
    Measures& getMeasures() { return _measures; }
    /// A set of SXSeparationKind.
    int32_t getKindFlags() const { return _kindFlags; }
    void setKindFlags(int32_t kindFlags) { _kindFlags = kindFlags; }
    /// On which side its region lies: -1, 0 or 1.
    int32_t getSide() const { return _side; }
    void setSide(int32_t side) { _side = side; }

    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

private:
    double _time = 0;
    double _boundaryTime = 0;
    float _strength = 0;
    Measures _measures{};
    int32_t _kindFlags = 0;
    int32_t _side = 0;
};
