#include "Common/UserInterface/Views/Gestures/SXDraggedPitches.h"

#include "Common/Model/Melody/Notes/SXMelodyNote.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"

#include <algorithm>
#include <cmath>

SXDraggedPitches::SXDraggedPitches(ZKList* notes, ZKUndoManager* undoManager)
    : _notes(ZKList::createWithList(notes)), _formerPitches(getPitches()), _undoManager(undoManager),
      _formerStep(getLastStep()) {}

std::vector<float> SXDraggedPitches::getPitches() const {
    std::vector<float> pitches;
    for (SXMelodyNote* note : ZKEach<SXMelodyNote>(_notes))
        pitches.push_back(note->getPitch());
    return pitches;
}

// A take that has ended meanwhile has cut the drag in two steps, and only both of them would change nothing.
void SXDraggedPitches::finish() const {
    constexpr float roundingError = 0.01F;
    const auto isSame = [](float pitch, float former) { return std::abs(pitch - former) <= roundingError; };
    if (getLastStep() == _formerStep && std::ranges::equal(getPitches(), _formerPitches, isSame))
        ZKTakeOpenStepBack(_undoManager);
}
