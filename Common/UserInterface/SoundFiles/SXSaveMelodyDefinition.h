#pragma once

class SXMelody;
class SXSourceWave;
class ZKString;

/// Writes the analysis file of the sound, and tells the user when that fails. False, too, for a sound in an archive:
/// its analysis stays as it is.
bool SXSaveMelodyDefinition(SXSourceWave* sourceWave);
/// The same, but the user is told of every failure. The table is that of the texts. Where somebody else has saved the
/// file meanwhile he is asked before.
bool SXSaveMelodyDefinitionOrTell(SXSourceWave* sourceWave, const char* localizationTable);
/// What the user is told then.
ZKString* SXExplainUnsavedMelodyDefinition(SXSourceWave* sourceWave, const char* localizationTable);

/// True when the analysis is being corrected in a window of its own, which doesn't show that melody: another detection
/// would be lost there, or take the user's corrections away.
bool SXTellIfDefinitionIsOpenElsewhere(SXSourceWave* sourceWave, SXMelody* melody);

/// True when another program has written the sound anew while its analysis is being corrected. Nobody can be asked
/// which notes it is to have until that window is closed.
bool SXTellIfChangedSoundIsCorrected(SXSourceWave* sourceWave);
