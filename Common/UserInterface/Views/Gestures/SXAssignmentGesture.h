#pragma once

#include "Common/UserInterface/Views/Gestures/SXNoteGesture.h"

/// Assigns the selected notes to higher and lower notes of the scale. They sound as before.
class SXAssignmentGesture : public SXNoteGesture {
public:
    using SXNoteGesture::SXNoteGesture;

    void drag(const Movement& movement) override;
    void drawImage() override;

private:
    float _cents = 0; ///< upwards, since the last step
    ZKRect _imageRect;
};
