/*
 * Gives the definition editor two scopes that change an arrangement for as long as they live and
 * put it back when they end. One pauses undo, the other sets play tempo and pitch to 1 and later
 * restores the values it found.
 */
#pragma once

#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"

/// While one lives, nothing is recorded for undo.
class SXDefEditorView::WithoutUndo : ZKUndoPause {
public:
    // Without an arrangement the pause gets a null undo manager.
    explicit WithoutUndo(SXArrangement* arrangement)
        : ZKUndoPause(arrangement ? arrangement->getUndoManager() : nullptr) {}
};

/// While one lives, the phrase plays at the recording's own tempo and pitch.
class SXDefEditorView::PlainPlayback {
public:
    // The arrangement must not be null. Tempo and pitch are stored before begin() overwrites them,
    // as the destructor needs the old values.
    explicit PlainPlayback(SXArrangement* arrangement)
        : _arrangement(arrangement), _tempo(arrangement->getArrPlayTempo()), _pitch(arrangement->getArrPitch()) {
        begin(arrangement);
    }
    ~PlainPlayback() {
        setTempo(_arrangement, _tempo);
        setPitch(_arrangement, _pitch);
    }
    // A copy would restore the values a second time, perhaps over newer ones.
    PlainPlayback(const PlainPlayback&) = delete;
    PlainPlayback& operator=(const PlainPlayback&) = delete;

    // Called on its own, this restores nothing later.
    static void begin(SXArrangement* arrangement) {
        setTempo(arrangement, 1);
        setPitch(arrangement, 1);
    }

private:
    // Differences up to 0.0001 count as none, so a tempo of 1.00005 is left alone and the melodies
    // are not updated for it.
    static bool differ(double a, double b) { return std::abs(a - b) > 0.0001; }
    static void setTempo(SXArrangement* arrangement, double tempo) {
        if (!differ(arrangement->getArrPlayTempo(), tempo))
            return;
        arrangement->setPlayTempo(tempo);
        arrangement->updateTempoAdaptedMelodies();
    }
    static void setPitch(SXArrangement* arrangement, float pitch) {
        if (!differ(arrangement->getArrPitch(), pitch))
            return;
        arrangement->_setArrPitch(pitch);
        arrangement->applyGlobalOffsetsToMelodies();
    }

    const ZKRef<SXArrangement> _arrangement;
    const double _tempo;
    const float _pitch;
};
