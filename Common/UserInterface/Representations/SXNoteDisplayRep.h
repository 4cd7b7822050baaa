#pragma once

#include "Common/UserInterface/Representations/ZTDisplayRep.h"

class SXMelodyNote;

/// The base of all that show a note, or something that belongs to one.
class SXNoteDisplayRep : public ZTDisplayRep {
    ZK_OBJECT(SXNoteDisplayRep, ZTDisplayRep)
public:
    explicit SXNoteDisplayRep(ZTRepresentationType type = SXNoteRepresentationType) : ZTDisplayRep(type) {}

    /// Null while it shows none.
    SXMelodyNote* getNote() const;
};
