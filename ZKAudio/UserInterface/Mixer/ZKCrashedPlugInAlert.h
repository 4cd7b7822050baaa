#pragma once

/// Takes plug-ins out of work that the last run of the program has not survived, and tells the user which. Called
/// before a song is opened.
void ZKDisableCrashedPlugIns();
