#pragma once

#include "ZKUserInterface/Controls/ZKSlider.h"

/// Shows which part of a document a clip view shows, and moves it.
class ZKScroller : public ZKSlider {
    ZK_OBJECT(ZKScroller, ZKSlider)
public:
    ZKScroller();

    /// How thick scrollers are, and how long their buttons.
    static float getScrollerWidth() { return 16; }

    /// The visible part of the document; 1 when there is nothing to scroll.
    void setKnobProportion(float proportion);
    float getKnobProportion() const { return _knobProportion; }
    /// Not retained. It gets the action, unless somebody else was set.
    void setClipView(ZKClipView* clipView) { _clipView = clipView; }
    bool isScrollable();
    /// Where the track and the buttons are; the rest belongs to a subclass.
    virtual ZKRect getScrollingBounds() { return getBounds(); }
    ZKRect getIncrementButtonRect();
    ZKRect getDecrementButtonRect();

    ZKResponder* getResponder() override;
    bool isReversed() override { return false; }
    ZKRect getKnobRect() override;
    ZKRect getTrackRect() override;
    float getPageStep() override { return _knobProportion / (1 - _knobProportion); }
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;

private:
    ZKRect getButtonRect(int32_t placeFromEnd);
    void stepWhileButtonPressed();

    ZKClipView* _clipView = nullptr;
    float _knobProportion = 1.0f / 3;
    int32_t _pressedButton = 0; ///< as appearances number them
};
