#pragma once

class SXSourceWave;

/// Writes the analysis file of the sound, and tells the user when that fails. False, too, for a sound in an archive:
/// its analysis stays as it is.
bool SXSaveMelodyDefinition(SXSourceWave* sourceWave);
