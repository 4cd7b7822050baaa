#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

class SXMelodyNote;
class SXNoteNameFormatter;
class ZKFormatter;
class ZKTextField;
class ZTToneScale;

/// Two fields that tell the pitch of the selected note: its name, and its frequency.
class SXNotePitchFields {
public:
    /// Takes the fields over. The frequency may be null.
    void setFields(ZKTextField* noteField, ZKTextField* frequencyField, int32_t dragDivisor = 3);
    void removeFrequencyField();
    ZKTextField* getNoteField() const { return _noteField; }
    ZKTextField* getFrequencyField() const { return _frequencyField; }

    /// Null when there are none, or several. The pitch is in cents.
    void showNote(SXMelodyNote* note, float pitch);
    /// The one that was found in the sound.
    void showDetectedPitch(SXMelodyNote* note);
    void setEnabled(bool isEnabled);
    /// For tools that change no pitch: the name looks like a text, as the frequency always does.
    void setReadOnly();

    /// That of the note's phrase, or the usual one.
    static ZTToneScale* getToneScaleOfNote(SXMelodyNote* note);

private:
    void colorTexts(bool hasNote);

    ZKRef<ZKTextField> _noteField;
    ZKRef<ZKTextField> _frequencyField;
    ZKRef<SXNoteNameFormatter> _noteFormatter;
    ZKRef<ZKFormatter> _frequencyFormatter;
};
