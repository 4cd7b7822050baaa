// How actions with a value find what they do, and the grid that the user chooses.

#include "Common/Model/Time/SXMusicalTime.h"
#include "Common/UserInterface/Views/Melody/SXZoroViewSentValue.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

void SXZoroView::performActionWithValue(ZKAction* action, float value, ZKObject* object) {
    const ZKRef<SXZoroView> self = this; // an alert may close its window
    const ZKString* name = action->getName();
    const SentValue sent{name ? name->getUTF8String() : std::string(), value, ZKTruncate(value), object};
    if (sent.name == "SXTakeQuantizeSizeAction")
        return takeQuantizeSize(sent.integer);
    for (const auto perform :
         {&SXZoroView::changePlaySetting, &SXZoroView::changeMidiSetting, &SXZoroView::separateNotes,
          &SXZoroView::changeMelodyDefinition, &SXZoroView::changeTimeTrack, &SXZoroView::fitTimeTrackToMelody,
          &SXZoroView::takeDetectedTimeTrack, &SXZoroView::changeNotesTime, &SXZoroView::resetNotes,
          &SXZoroView::resetNotesTime, &SXZoroView::randomizeNotes})
        if ((this->*perform)(sent))
            return;
}

void SXZoroView::takeQuantizeSize(int32_t choice) {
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
    if (choice >= 0 && choice < std::ssize(sizes))
        _quantizeQuanta = sizes[choice];
    redrawAll();
    if (hasTimeGrid())
        redrawHorizontalRuler();
    selectionDidChange(false);
}
