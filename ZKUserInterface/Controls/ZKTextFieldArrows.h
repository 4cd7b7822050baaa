#pragma once

#include "ZKUserInterface/Views/ZKView.h"

/// Two small arrows beside a text field, which lead its value up and down, on and on while one is held.
class ZKTextFieldArrows : public ZKView {
    ZK_OBJECT(ZKTextFieldArrows, ZKView)
public:
    static constexpr float width = 15;

    /// Not retained: the field has the arrows.
    void setTextField(ZKTextField* field) { _textField = field; }

    void handleEvent(ZKEvent* event) override;
    void drawRect(ZKRect rect) override;

private:
    enum Arrow : int32_t { None = 0, Up = 1, Down = -1 };

    ZKRect getArrowRect(Arrow arrow) const;
    void step(Arrow arrow);

    ZKTextField* _textField = nullptr;
    Arrow _pressedArrow = None;
};
