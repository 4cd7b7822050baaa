#pragma once

#include "ZKFoundation/ZKForward.h"

class SXMelody;

/// What was changed alike on all notes of a sound, as when a song is transposed. Single notes may have been changed
/// otherwise; that is left out.
class SXSharedNoteEdits {
public:
    SXSharedNoteEdits() = default;
    /// Where the notes of a phrase are too few to tell, those of the sound's other phrases do.
    SXSharedNoteEdits(ZKList* notes, ZKList* notesOfSound);

    /// For notes of the melody that nobody has changed yet.
    void applyTo(ZKList* notes, SXMelody* melody) const;

private:
    float _pitch = 0; ///< cents
    float _formant = 1;
    float _amplitude = 1;
    bool _isMuted = false;
};
