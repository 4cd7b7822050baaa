#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Views/ZKRulerView.h"

class SXArrangement;
class SXZoroView;
class ZKAudioMixer;

/// Measures a note view and scrolls with it: along its own axis, a ruler has the note view's coordinates.
///
/// What lies behind the labels is drawn once, into small images which are then repeated.
class SXZoroRulerView : public ZKRulerView {
    ZK_OBJECT(SXZoroRulerView, ZKRulerView)
public:
    void releaseObjects() override;

    /// The note view that it measures, or null.
    SXZoroView* getZoroView();
    float getRuleThickness() override { return 25; }
    /// Hears of the phrase's mixer from then on, in `handleNotification`. Whoever shows the ruler sets it, and null
    /// before the phrase goes.
    void setArrangement(SXArrangement* arrangement);

    /// Draws it all anew. The note view calls it when its scale, its grid or its tone scale has changed.
    void discardTiles();

    /// Leaves what lies along the ruler's axis.
    virtual ZKPoint convertPointFromClientView(ZKPoint point) { return point; }
    ZKPoint convertPointToClientView(ZKPoint point) { return convertPointFromClientView(point); }

    /// While no button is down.
    virtual void mouseMovedAt(ZKPoint point, int32_t keyFlags) {}

    void handleEvent(ZKEvent* event) override;
    /// The note view's keys work in its rulers, too.
    bool handleKeySequence(ZKString* keySequence, int32_t keyFlags) override;
    bool tracksMouse() override { return true; }
    void drawRect(ZKRect rect) override;

protected:
    /// Fills `_tileImages`, and sets `_tilesValid` once they can be used.
    virtual void createTileImages();
    /// Side by side from the note view's origin on.
    virtual void drawTileImagesInRect(ZKRect rect);

    ZKListOf<ZKImage> _tileImages;
    ZKRect _tileRect; ///< what is repeated of an image
    bool _tilesValid = false;

private:
    ZKRef<ZKAudioMixer> _observedMixer;
};
