#pragma once

#include "Common/UserInterface/Rulers/SXEditorHorizRulerView.h"

class OVKeyMapping;

/// The time ruler of the instrument's note editor. Below the bars lie the range that the key repeats, and the position
/// from which it plays; both are dragged, and snap to the editor's grid.
class OVEditorHorizRulerView : public SXEditorHorizRulerView {
    ZK_OBJECT(OVEditorHorizRulerView, SXEditorHorizRulerView)
public:
    void initObject() override;
    void handleNotification(ZKNotification* notification) override;

    float getRuleThickness() override { return 24; }
    /// These two are empty without a key mapping.
    virtual ZKRect getPlayPositionMarkerRect();
    virtual ZKRect getCycleRangeRect();

    /// One end never passes the other.
    void setPlayRangeStart(double seconds) override;
    void setPlayRangeEnd(double seconds) override;
    void setPlayRange(double start, double end) override;
    bool snapsPlayRangeAtRelease() override { return false; }
    virtual void setPlayPosition(double seconds);

    /// Beside the bar's number: below it lies the cycle.
    ZKPoint getMarkerTitleOrigin(SXTimeMarker* marker) override;

    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;
    void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) override;
    void mouseUp(ZKPoint point, int32_t flags) override;
    void mouseMovedAt(ZKPoint point, int32_t keyFlags) override {}
    void drawRect(ZKRect rect) override;

protected:
    void drawRulerBorderInRect(ZKRect rect) override;
    void drawPlayRangeInRect(ZKRect rect) override;
    void drawLocatorsAt(float startX, float endX, ZKRect rect) override;
    bool hasRoomForBarNumberAt(float x) override;
    ZKFont* getMarkerFont() override;
    ZKFont* getBarNumberFont() override;
    ZKColor* getTextColor() override;
    ZKColor* getBarNumberColor() override;
    ZKColor* getSecondsColor() override;
    ZKColor* getDefinitionColor() override;

private:
    enum class Grabbed { Nothing, PlayPosition, Cycle };

    /// Null without one, and without its phrase.
    OVKeyMapping* getKeyMapping();
    double snapToGrid(double quarterNotes);
    void setCycle(double startQuarterNotes, double endQuarterNotes);
    void moveCycleTo(double seconds);
    void drawArrow(ZKString* imageName, float x, bool isLeftOfPoint, ZKRect rect);

    Grabbed _grabbed = Grabbed::Nothing;
    double _grabOffset = 0; ///< from the pointer to what it has grabbed, in seconds
};
