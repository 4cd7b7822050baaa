#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"

/// While it lives, the locators keep their times when the tempo map changes, and not their bars.
class SXLocatorHold {
public:
    explicit SXLocatorHold(SXArrangement* arrangement, bool isNeeded = true);
    /// Where bars move and notes don't, locators stay that go around the song, and those that were set by a clock
    /// without bars.
    SXLocatorHold(SXArrangement* arrangement, bool notesStay, bool showsBars);
    ~SXLocatorHold();
    SXLocatorHold(const SXLocatorHold&) = delete;
    SXLocatorHold& operator=(const SXLocatorHold&) = delete;

private:
    const ZKRef<SXArrangement> _arrangement;
    const bool _wasMusical;
};
