#pragma once

#include "ZKFoundation/System/ZKRunLoopObserver.h"
#include "ZKUserInterface/Views/ZKView.h"

class SXMelody;
class SXZoroView;
class ZKScroller;

/// A small picture of a whole melody in the scroller of its note view. The scroller's knob frames what is seen of it,
/// and can be dragged by its ends to see more or less.
///
/// The picture is made anew after changes of the melody, but not while the user drags, and when the note view shows its
/// melody larger or smaller.
class SXScrollerOverview : public ZKView, public ZKRunLoopObserverDelegate {
    ZK_OBJECT(SXScrollerOverview, ZKView)
public:
    void releaseObjects() override;
    void breakResponderChain() override;

    /// Fills the track of the scroller that it was added to, from then on.
    void fitToScroller();

    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;
    ZKCursor* getCursorAtPoint(ZKPoint point) override;
    void runLoopObserverDidFire(ZKRunLoopObserver* observer, int32_t order) override;

protected:
    virtual bool isHorizontal() const { return true; }

    /// All that a picture depends on, but for the melody.
    struct Extent {
        double start = 0; ///< where the melody's axis begins and how long it is, in the unit of the axis
        double length = 0;
        ZKSize size; ///< of the picture
        float firstVisible = 0;
        float lastVisible = 0; ///< what the note view shows on its other axis, in pixels
    };
    /// No length where there is nothing to show.
    virtual Extent getExtent(SXZoroView* view) { return {}; }
    /// Smaller differences of start and length are not seen.
    virtual double getTolerance() const { return 0; }
    virtual void drawMelody(ZKGraphicsContext* context, SXZoroView* view, SXMelody* melody, const Extent& extent) {}

private:
    class MelodyRep;

    ZKScroller* getScroller();
    SXZoroView* getZoroView();
    ZKRect toOwnCoordinates(ZKRect rectInScroller);
    ZKRect getTrackRect();
    ZKRect getKnobRect();

    void followMelody(SXMelody* melody);
    void melodyDidChange();
    void stopWaiting();
    bool isOutdated(const Extent& extent) const;
    void updatePicture();

    // -- The knob's ends, seen along the scroller

    struct Span {
        float start;
        float length;
        float end() const { return start + length; }
    };
    Span getSpan(ZKRect rect) const;
    float getPlace(ZKEvent* event);
    enum KnobEnd { NoEnd, NearEnd, FarEnd };
    KnobEnd getEndAtPoint(ZKPoint point);
    /// How much of the melody is seen while the grabbed end is at some place.
    class EndDrag;
    void dragEnd(KnobEnd end, ZKEvent* event);
    void showPartOfMelody(float part, KnobEnd movedEnd);

    ZKRef<MelodyRep> _melodyRep; ///< null while there is no melody
    ZKRef<ZKRunLoopObserver> _observer;
    ZKRef<ZKImage> _picture; ///< null before it is drawn, and where there is nothing to show
    Extent _extent;          ///< of the picture
};
