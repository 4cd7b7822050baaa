#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"

/// While it lives, the locators keep their times when the tempo map changes, and not their bars.
class SXLocatorHold {
public:
    explicit SXLocatorHold(SXArrangement* arrangement, bool isNeeded = true)
        : _arrangement(arrangement), _wasMusical(arrangement->playRangeIsMusical()) {
        if (isNeeded)
            arrangement->setPlayRangeIsMusical(false);
    }
    /// Where bars move and notes don't, locators stay that nobody has set since they were put around the sound, and
    /// those that were set by a clock without bars.
    SXLocatorHold(SXArrangement* arrangement, bool notesStay, bool showsBars)
        : SXLocatorHold(arrangement, notesStay && (!showsBars || arrangement->playRangeIsAroundSound())) {}
    ~SXLocatorHold() { _arrangement->setPlayRangeIsMusical(_wasMusical); }
    SXLocatorHold(const SXLocatorHold&) = delete;
    SXLocatorHold& operator=(const SXLocatorHold&) = delete;

private:
    const ZKRef<SXArrangement> _arrangement;
    const bool _wasMusical;
};
