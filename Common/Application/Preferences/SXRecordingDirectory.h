#pragma once

// The folder for what is recorded into phrases that have no file yet: the user's choice, in the preferences.

/// Whether the user has chosen one, and it is there.
bool SXHasRecordingDirectory();
/// Asks for it. False when the user chooses none.
bool SXChooseRecordingDirectory();
