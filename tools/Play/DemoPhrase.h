#pragma once

#include "tools/Play/StereoSound.h"

#include <functional>
#include <string>
#include <vector>

class MelodySynthesizer;

/// A sound of the demo soundbank: a loop or a voice that somebody recorded, a melody of our own, or a single note for
/// songs that were written for General MIDI.
///
/// Such notes lie in the folder "Instruments". The name of a folder in it begins with the number of the first
/// instrument that it stands for, and the name of a note is its key.
struct DemoPhrase {
    std::string place; ///< in the soundbank, as "Basses/Rolling Bass"
    int32_t key;       ///< that plays it as it is; 0 for a sound without a pitch
    int32_t beats;     ///< 0 for a sound that is played once
    std::function<StereoSound(MelodySynthesizer&)> record;

    static std::vector<DemoPhrase> createAll();
};
