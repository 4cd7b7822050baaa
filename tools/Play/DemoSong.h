#pragma once

#include "tools/Play/WrittenSong.h"

/// The song that shows what the instrument does: phrases on several keys and in chords, and a tempo that changes.
WrittenSong createDemoSong();
