// How actions with a value find what they do, and the grid that the user chooses.

#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "ZKFoundation/ZKFoundation.h"

const SXZoroView::ValueActions& SXZoroView::getCommands() {
    static const ValueActions commands = {&getNoteCommands(), &getSeparationCommands(), &getTempoCommands()};
    return commands;
}

const SXZoroView::ValueActions& SXZoroView::getValueActions() {
    static const ValueActions grid = {{"SXTakeQuantizeSizeAction", &SXZoroView::takeQuantizeSize}};
    static const ValueActions actions = {&getCommands(), &getPlaySettings(), &getMidiSettings(), &grid};
    return actions;
}

void SXZoroView::performActionWithValue(ZKAction* action, float value, ZKObject* object) {
    const ZKRef<SXZoroView> self = this; // an alert may close its window
    getValueActions().perform(this, action->getName(), {value, ZKTruncate(value), object});
}

void SXZoroView::takeQuantizeSize(const SentValue& sent) {
    constexpr int32_t quarterNote = SXQuantaPerQuarterNote;
    constexpr int32_t triplet = quarterNote * 2 / 3;
    // None and a bar; then quarter notes and ever shorter ones, each with its triplets.
    constexpr int32_t sizes[] = {0,
                                 -1,
                                 quarterNote,
                                 triplet,
                                 quarterNote / 2,
                                 triplet / 2,
                                 quarterNote / 4,
                                 triplet / 4,
                                 quarterNote / 8,
                                 triplet / 8};
    if (sent.integer >= 0 && sent.integer < std::ssize(sizes))
        _quantizeQuanta = sizes[sent.integer];
    redrawAll();
    if (hasTimeGrid())
        redrawHorizontalRuler();
    selectionDidChange(false);
}
