#pragma once

#include "Common/UserInterface/Representations/ZTDisplayRep.h"

class SXMelody;

/// The base of all that show a whole melody: what a view holds.
class SXMelodyDisplayRep : public ZTDisplayRep {
    ZK_OBJECT(SXMelodyDisplayRep, ZTDisplayRep)
public:
    explicit SXMelodyDisplayRep(ZTRepresentationType type = SXMelodyRepresentationType) : ZTDisplayRep(type) {}

    /// Null while it shows none.
    SXMelody* getMelody() const;
};
