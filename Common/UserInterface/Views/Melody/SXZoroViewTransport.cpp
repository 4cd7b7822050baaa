// The transport, and the part of the phrase that it plays.

#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "Common/UserInterface/Views/SXTransportServices.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>

namespace {

constexpr double shortestRange = 0.0001;

bool isEmpty(SXTimeRange range) { return range.end < range.start + shortestRange; }

/// Answers whether it was playing.
bool stopIfPlaying() {
    SXTransportServices* transport = SXTransportServices::get();
    if (!transport->isPlaying())
        return false;
    transport->stopPlaying();
    return true;
}

} // namespace

// -- Position

double SXZoroView::getCurrentPosition() {
    if (SXTransportServices::get()->isPlaying())
        return SXTransportServices::get()->getTransportTime();
    SXArrangement* arrangement = getArrangement();
    return arrangement ? arrangement->getArrCurrentPos() : 0;
}

void SXZoroView::setCurrentPosition(double seconds) {
    SXArrangement* arrangement = getArrangement();
    if (!arrangement)
        return;
    arrangement->_setArrCurrentPos(static_cast<float>(seconds));
    refreshPlayPosition();
    selectionDidChange(false);
}

// -- Playing

void SXZoroView::setLocatorsToEncloseSelection(bool snapsToGrid) {
    SXMelody* melody = getCurrentMelody();
    SXArrangement* arrangement = getArrangement();
    if (!melody || !arrangement)
        return;
    SXTimeRange range = melody->getSelectionTimeRange();
    if (isEmpty(range))
        range = {arrangement->getFirstNoteStartTime(), arrangement->getLastNoteEndTime()};
    const int32_t snap = snapsToGrid ? SXZoroView::getQuantizeQuanta() : SXArrangement::SXDoNotSnap;
    arrangement->setPlayRange(snap, range.start, range.end, true);
}

void SXZoroView::playSelection(ZKAction* command) {
    if (stopIfPlaying())
        return;
    SXMelody* melody = getCurrentMelody();
    const SXTimeRange range = melody ? melody->getSelectionTimeRange() : SXTimeRange{};
    if (!isEmpty(range))
        SXTransportServices::get()->setPlayRange(range.start, range.end);
    SXTransportServices::get()->startPlayingFor(command);
}

double SXZoroView::playRange(SXTimeRange range) {
    SXTransportServices* transport = SXTransportServices::get();
    if (transport->isRecordingSound())
        return 0;
    stopIfPlaying();
    transport->closePendingEdits();
    transport->setPlayRange(range.start, range.end);
    transport->startPlaying();
    return range.end - range.start;
}

void SXZoroView::playOriginal(ZKAction* command) {
    if (stopIfPlaying())
        return;
    SXTransportServices::get()->setPlaysOriginal(true);
    playSelection(command);
}

void SXZoroView::playDetectedPitch(ZKAction* command) {
    if (stopIfPlaying())
        return;
    SXTransportServices::get()->setPlaysDetectedPitch(true);
    playSelection(command);
}
