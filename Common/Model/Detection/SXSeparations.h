#pragma once

#include "Common/Model/Detection/SXDetectionRegion.h"
#include "Common/Model/Detection/SXOnsets.h"

/// What found a separation; a set of bits.
enum SXSeparationKind : int32_t {
    SXLowBandSeparation = 0x1,
    SXHighBandSeparation = 0x2,
    SXPitchChangeSeparation = 0x8,
    SXTonalRegionSeparation = 0x10, ///< this one and those below: it begins a region
    SXLoudRegionSeparation = 0x20,
    SXNoisyRegionSeparation = 0x40
};

/// Of a list as source waves keep it, and back.
SXSeparations getSeparationsOfList(ZKList* list);
ZKRef<ZKList> makeListOfSeparations(const SXSeparations& separations);

void sortByTime(SXSeparations& separations);
/// Inserts before the first separation that is later, and answers the index.
size_t insertByTime(SXSeparations& separations, SXRawNoteSeparation* separation);

/// A separation for each rise of the two bands. `lowestPitch` is that of the sound, in Hz.
SXSeparations bandSeparations(SXBandOnsets& lowBand, SXBandOnsets& highBand, double lowestPitch, double frameRate);

/// The strength that only one in twenty separations exceeds; 1 without separations.
float getReferenceStrength(const SXSeparations& separations);

/// Measures the levels around each separation.
void separationFeatures(const SXSeparations& separations, std::span<const float> lowLevels,
                        std::span<const float> highLevels, double frameRate);

/// Makes one of two separations that the bands found nearly at the same time.
void mergeBandSeparations(SXSeparations& separations);

struct SXSelectionSettings {
    float minSelect = 0.1f; ///< of a score, in which neighbours closer than 0.7 s count against a separation
    float minStrength = 0;
    float featureThreshold = 0.1f; ///< of the peak level of one band
    double minGap = 0.05;          ///< seconds
    // Changes of pitch have settings of their own.
    double minPitchChangeGap = 0.1;
    bool includesPitchChanges = false;
    float minPitchChangeStrength = 0;
    float pitchChangeFactor = 0;
};

/// Chooses separations where notes begin, the strongest first. Fixed ones are chosen in any case.
SXSeparations selectNoteSeparations(const SXSeparations& candidates, const SXSeparations& fixed,
                                    const SXSelectionSettings& settings, double duration);
/// The separations of an ordinary choice that are stronger than that and lie within [from, to).
SXSeparations selectStrongSeparations(const SXSeparations& separations, float minStrength, double from, double to,
                                      double duration);
