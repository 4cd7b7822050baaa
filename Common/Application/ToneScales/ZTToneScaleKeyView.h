#pragma once

#include "ZKUserInterface/Views/ZKView.h"

class ZTToneScale;
class ZTToneScaleController;

/// A column of twelve buttons, the lowest for the first note of the octave, that shows one aspect of the tone scale
/// that its controller edits. A click changes that aspect.
class ZTToneScaleKeyView : public ZKView {
    ZK_OBJECT(ZTToneScaleKeyView, ZKView)
public:
    enum Kind : int32_t { Key, ScaleSteps, TuningRoot, ReferenceNote };

    /// The controller is not retained. Without one the column is empty.
    void setController(ZTToneScaleController* controller, int32_t kind);
    void setEditable(bool isEditable);

    void drawRect(ZKRect rect) override;
    bool tracksMouse() override { return true; }
    void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) override;

private:
    /// Counted from the bottom.
    ZKRect getButtonRect(int32_t row) const;
    int32_t getRowOfIndex(int32_t index) const;
    bool isOn(int32_t index) const;
    ZKString* getLabel(int32_t index) const;
    ZTToneScale* getToneScale() const;

    ZTToneScaleController* _controller = nullptr;
    int32_t _kind = Key;
    bool _isEditable = false;
};
