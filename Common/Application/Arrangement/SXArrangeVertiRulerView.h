#pragma once

#include "Common/Application/Arrangement/SXTrackHeader.h"
#include "Common/UserInterface/Rulers/SXZoroVertiRulerView.h"

class SXArrangementView;
class SXMelody;

/// The headers of the tracks, to the left of them: their names, and the buttons for solo, mute and recording.
///
/// Headers are dragged to give the tracks another order, by their lower border to change a track's height, and by the
/// right edge to make all of them wider. Two clicks on a name let the user type another one. Below the buttons, a click
/// selects all notes of the current track, and two clicks open it in an editor.
class SXArrangeVertiRulerView : public SXZoroVertiRulerView {
    ZK_OBJECT(SXArrangeVertiRulerView, SXZoroVertiRulerView)
public:
    void handleNotification(ZKNotification* notification) override;
    void viewWillLeaveRootView() override;

    /// The user's choice.
    float getRuleThickness() override;
    bool isOpaque() override { return true; }

    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;
    void mouseMovedAt(ZKPoint point, int32_t keyFlags) override;
    void performAction(ZKAction* action) override;
    void drawRect(ZKRect rect) override;

private:
    SXArrangementView* getArrangementView();
    /// A dragged one is where the pointer has it.
    SXTrackHeader getHeader(const SXArrangementMelodyRep* lane);

    bool isOnRightEdge(float x);
    void setHeaderWidth(float width);
    void layoutHeaders();
    void pressHeader(SXArrangementMelodyRep* lane, ZKPoint point, int32_t flags, int32_t clickCount, bool wasCurrent);
    void pressButton(SXTrackHeader::Button button, SXTrack* track, bool keepsOtherSolos);
    void dragHeader(float y);

    void beginTypingName(SXArrangementMelodyRep* lane);
    void removeNameField();
    void takeName();

    enum class Drag {
        None,
        Width,  ///< of all headers
        Height, ///< of a track
        Header, ///< to another place, once the pointer has moved far enough
    };
    Drag _drag = Drag::None;
    float _dragStart = 0; ///< where the pointer would be if the header was in its place
    ZKRef<SXArrangementMelodyRep> _draggedLane;
    float _headerWidth = 0; ///< 0 before somebody asks

    ZKRef<ZKTextField> _nameField; ///< while the user types, and what it is about
    ZKRef<SXMelody> _renamedMelody;
};
