#pragma once

#include "ZKUserInterface/Controls/ZKControl.h"

/// A knob on a track. The value runs from a minimum at one end to a maximum at the other.
class ZKSlider : public ZKControl {
    ZK_OBJECT(ZKSlider, ZKControl)
public:
    /// Direction 0 turns what the program sets into what is stored, which runs evenly along the track; 1 turns it back.
    using ScalingFunction = float (*)(float value, int32_t direction);

    ZKSlider();

    virtual void setMinFloatValue(float value);
    virtual float getMinFloatValue() { return _minFloatValue; }
    virtual void setMaxFloatValue(float value);
    virtual float getMaxFloatValue() { return _maxFloatValue; }
    virtual void setScalingFunction(ScalingFunction function) { _scalingFunction = function; }
    virtual ScalingFunction getScalingFunction() { return _scalingFunction; }
    /// From 0 to 1 along the track.
    virtual void setNormalizedValue(float value);
    virtual float getNormalizedValue();
    /// How far a click beside the knob moves it, as a part of the track.
    virtual float getPageStep() { return 0.05f; }

    virtual bool isHorizontal() { return getBounds().width > getBounds().height; }
    virtual bool isVertical() { return !isHorizontal(); }
    /// Whether the minimum is at the bottom.
    virtual bool isReversed() { return isVertical(); }
    virtual ZKRect getKnobRect();
    virtual ZKRect getTrackRect();

    /// With these keys held a drag moves slowly, and a click brings the default value back.
    static void setFineDragModifierMask(int32_t flags);
    static int32_t getFineDragModifierMask();
    static void setResetModifierMask(int32_t flags);
    static int32_t getResetModifierMask();

    void setMinValue(int32_t value) override;
    void setMaxValue(int32_t value) override;
    void setFloatValue(float value) override;
    float getFloatValue() override;
    void setObjectValue(ZKObject* object) override;
    ZKObject* getObjectValue() override;
    void drawRect(ZKRect rect) override;
    void handleEvent(ZKEvent* event) override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

protected:
    void trackKnob(ZKEvent* event);
    float getStoredValue() { return ZKControl::getFloatValue(); }

private:
    void turnWheel(ZKEvent* event);
    void continueTurn();
    void stepTowards(ZKPoint point);
    void centerKnobAt(ZKPoint point);
    struct Grip;
    void moveKnob(Grip& grip, ZKPoint point, bool isFineNow);
    /// That at which the knob begins there.
    float getValueAtPosition(float position);
    float getRoom();
    float getAlong(ZKPoint point) { return isHorizontal() ? point.x : point.y; }

    float _minFloatValue = 0;
    float _maxFloatValue = 1;
    ScalingFunction _scalingFunction = nullptr;
    int32_t _archivedScalingFunction = 0; ///< documents have a number there, which means nothing
    double _lastTurnTime = 0;             ///< of the wheel
    uint64_t _stateAfterTurn = 0;         ///< of the document
};
