// Grids of musical time, which edits snap to and the background shows.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Time/SXBarTimeDefinition.h"
#include "Common/Model/Time/SXTimeTrack.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "ZKFoundation/ZKFoundation.h"

#include <utility>

namespace {

constexpr int32_t quantaPerQuarterNote = 3072;
constexpr int32_t usualSnapQuanta = 768;
constexpr int32_t largestSnapQuanta = 1 << 28;

/// A part of the grid's notes: where they divide into three, a quarter, else a half.
int32_t getSnapQuantaForGrid(int32_t gridQuanta) {
    if (gridQuanta > 0)
        return gridQuanta % 3 == 0 ? gridQuanta / 4 : gridQuanta / 2;
    return gridQuanta == -1 ? quantaPerQuarterNote : usualSnapQuanta;
}

} // namespace

bool SXZoroView::isMusicalTime() const {
    return _timeDisplayMode == BarsAndBeats || _editsTimeTrack ||
           SXNoteTools::has(_tool, SXNoteTools::NeedsMusicalTime);
}

bool SXZoroView::isClockTimeBackground() const { return !isMusicalTime(); }

void SXZoroView::setTimeDisplayMode(int32_t mode) {
    _timeDisplayMode = mode;
    ZKNotificationCenter::getDefaultCenter()->postNotification("SXTimeDisplayModeChangedNotification"_zk, this);
    updateTimeGridDisplay();
}

// The bars that have a tempo of their own are marked then.
void SXZoroView::setEditsTimeTrack(bool editsTimeTrack) {
    if (std::exchange(_editsTimeTrack, editsTimeTrack) != editsTimeTrack)
        discardDrawing();
}

void SXZoroView::updateTimeGridDisplay() {
    if (isClockTimeBackground() != _timeGridInSeconds) {
        discardDrawing();
        redrawHorizontalRuler();
    }
    selectionDidChange(true);
}

int32_t SXZoroView::getQuantizeQuanta() { return isMusicalTime() ? _quantizeQuanta : 0; }

void SXZoroView::setQuantizeQuanta(int32_t quanta) {
    _quantizeQuanta = quanta;
    redrawAll();
    if (showsBeatSnapInRuler())
        redrawHorizontalRuler();
    selectionDidChange(true);
}

int32_t SXZoroView::getEffectiveQuantizeQuanta() {
    if (!hasTimeGrid())
        return 0;
    const int32_t quanta = SXZoroView::getQuantizeQuanta();
    return quanta < 0 ? quantaPerQuarterNote : quanta;
}

// A step that can be seen: it doubles until it is some pixels wide.
int32_t SXZoroView::getMouseSnapQuanta(int32_t keyFlags) {
    if (hasBeatSnapSwitch() && !isBeatSnapActiveForModifiers(keyFlags))
        return 0;
    int32_t quanta = getSnapQuantaForGrid(_quantizeQuanta);
    SXArrangement* arrangement = getArrangement();
    if (!arrangement || !arrangement->getTimeTrack())
        return quanta;
    constexpr float smallestWidth = 6;
    const SXBarTimeDefinition* barPosition = arrangement->getTimeTrack()->getBarPositionForTime(0);
    float width = _pixelsPerSecond * static_cast<float>(barPosition->getSecondsPerQuarterNote()) *
                  static_cast<float>(quanta) / quantaPerQuarterNote;
    while (width > 0 && width < smallestWidth && quanta < largestSnapQuanta) {
        quanta *= 2;
        width *= 2;
    }
    return quanta;
}
