/*
 * Declares an appearance that replaces two greys, some control colours and parts of the drawing,
 * and inherits the rest. The gradients are made in initObject and must exist before a button
 * colour is asked for; the pictures below stay empty until something is drawn with them.
 */
#pragma once

#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColorGradient.h"

/// Brushed metal: the simple appearance in greys of its own, with gradients on what can be touched.
class ZKMetalAppearance : public ZKAppearance {
    ZK_OBJECT(ZKMetalAppearance, ZKAppearance)
public:
    void initObject() override;
    ZKString* getTitle() override;
    ZKString* getIdentifier() override;

    ZKColor* getDarkGrayColor() override;
    ZKColor* getLightGrayColor() override;
    ZKColor* getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    ZKColor* getControlWidgetColor(int32_t kind, bool isEnabled, bool isHighlighted) override;

    void drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                     bool isEnabled, int32_t highlighted, bool isFocused) override;
    void drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion, bool isEnabled,
                  int32_t highlighted, bool isFocused) override;
    void drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect updateRect) override;
    bool isStyledAppearance() override { return true; }
    bool drawsWindowBackground() override { return true; }

private:
    void drawBall(ZKGraphicsContext* context, ZKRect rect);
    /// Light behind a button that is on.
    void drawGlow(ZKRect rect);
    ZKImage* getShading();

    ZKRef<ZKColorGradient> _gradient;
    ZKRef<ZKColorGradient> _highlightedGradient;
    // Stays null when there is no such image; the shading is then drawn opaque.
    ZKRef<ZKImage> _texture;
    ZKRef<ZKImage> _shading;
    // Painted once at 41 by 41 and stretched to each button.
    ZKRef<ZKImage> _glow;
    // Tells a texture not yet looked for from one that was not found.
    bool _isTextureSought = false;
};
