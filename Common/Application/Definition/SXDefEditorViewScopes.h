#pragma once

#include "Common/Application/Definition/SXDefEditorView.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKFoundation/Model/ZKUndoManager.h"

/// While one lives, nothing is recorded for undo, not even what usually always is.
class SXDefEditorView::WithoutUndo {
public:
    explicit WithoutUndo(SXArrangement* arrangement)
        : _undoManager(arrangement ? arrangement->getUndoManager() : nullptr),
          _wasDisabled(_undoManager && _undoManager->isUndoRegistrationDisabled()),
          _recordedCount(_undoManager ? _undoManager->getCurrentFrameInvocationCount() : 0) {
        if (_undoManager)
            _undoManager->disableUndoRegistration();
    }
    ~WithoutUndo() {
        if (!_undoManager)
            return;
        _undoManager->truncateCurrentFrame(_recordedCount);
        if (!_wasDisabled)
            _undoManager->enableUndoRegistration();
    }
    WithoutUndo(const WithoutUndo&) = delete;
    WithoutUndo& operator=(const WithoutUndo&) = delete;

private:
    const ZKRef<ZKUndoManager> _undoManager;
    const bool _wasDisabled;
    const int32_t _recordedCount;
};

/// While one lives, the phrase plays at the recording's own tempo and pitch.
class SXDefEditorView::PlainPlayback {
public:
    explicit PlainPlayback(SXArrangement* arrangement)
        : _arrangement(arrangement), _tempo(arrangement->getArrPlayTempo()), _pitch(arrangement->getArrPitch()) {
        begin(arrangement);
    }
    ~PlainPlayback() {
        setTempo(_arrangement, _tempo);
        setPitch(_arrangement, _pitch);
    }
    PlainPlayback(const PlainPlayback&) = delete;
    PlainPlayback& operator=(const PlainPlayback&) = delete;

    static void begin(SXArrangement* arrangement) {
        setTempo(arrangement, 1);
        setPitch(arrangement, 1);
    }

private:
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
