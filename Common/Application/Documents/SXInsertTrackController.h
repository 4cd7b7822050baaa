#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

class SXArrangement;
class SXTrack;
class ZKControlMatrix;

/// Asks how many new tracks a phrase shall get, and where.
class SXInsertTrackController : public ZKWindowController {
    ZK_OBJECT(SXInsertTrackController, ZKWindowController)
public:
    static SXInsertTrackController* getSharedController();

    /// The track may be null: new ones can go beside it.
    void runInsertTracks(SXArrangement* arrangement, SXTrack* referenceTrack);

    void openWindow() override;
    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;

private:
    ZKRef<ZKTextField> _numberField;
    ZKRef<ZKControlMatrix> _positionMatrix; ///< an SXTrackPosition
};
