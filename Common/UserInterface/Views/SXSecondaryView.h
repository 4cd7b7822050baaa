#pragma once

#include "Common/UserInterface/Views/ZTRepresentationView.h"

class SXMelody;

/// Stands beside a note view and shows its current melody in another way, as the score does.
class SXSecondaryView : public ZTRepresentationView {
public:
    /// Null shows none. The melody is shown anew when it is the same.
    virtual void showMelody(SXMelody* melody) = 0;
};
