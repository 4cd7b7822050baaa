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
    ~SXLocatorHold() { _arrangement->setPlayRangeIsMusical(_wasMusical); }
    SXLocatorHold(const SXLocatorHold&) = delete;
    SXLocatorHold& operator=(const SXLocatorHold&) = delete;

private:
    const ZKRef<SXArrangement> _arrangement;
    const bool _wasMusical;
};
