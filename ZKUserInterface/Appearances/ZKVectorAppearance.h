/*
 * Declares an appearance whose looks are plain data: colours, gradients and lengths in members
 * that can be set by key and archived. Most getters just return a member, so a changed value shows
 * at the next drawing. Colours get their defaults in initObject and lengths right here, and
 * loadDescription may then replace both. The window pictures are not members, because all vector
 * appearances share them.
 */
#pragma once

#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Graphics/ZKColorGradient.h"
#include "ZKUserInterface/Graphics/ZKDrawPath.h"

/// An appearance made of rounded shapes, gradients and light from above. Its colours and lengths are values under keys:
/// a folder may bring others, and an editor changes them one by one.
class ZKVectorAppearance : public ZKAppearance, private ZKKeyValueUnarchiverDelegate {
    ZK_OBJECT(ZKVectorAppearance, ZKAppearance)
public:
    // Registers the release of the shared window pictures at exit, once for all objects.
    ZKVectorAppearance();
    void initObject() override;

    /// Takes over the values that the folder's "Info.plist" holds; the others stay.
    void loadDescription(ZKFilePath* path) override;
    /// The folder is made when it is missing; its other files stay. False when it could not be written.
    bool writeToFolder(ZKFilePath* path);
    void runAppearanceEditor() override;
    // Must run when the appearance in use changes, or windows keep the fill painted for the one
    // before.
    void becomeCurrent() override;
    ZKString* getTitle() override { return _title; }
    // The title is the identifier too, so changing the title changes what the appearance is known
    // by, and two with the same title can't be told apart.
    ZKString* getIdentifier() override { return _title; }

    ZKFont* getSystemFont() override;
    ZKFont* getSmallSystemFont() override;
    ZKFont* getUserFont() override;
    ZKFont* getTitleFont() override;

    ZKColor* getBlackColor() override { return _blackColor; }
    ZKColor* getWhiteColor() override { return _whiteColor; }
    ZKColor* getDarkGrayColor() override { return _darkGrayColor; }
    ZKColor* getLightGrayColor() override { return _lightGrayColor; }
    ZKColor* getNamedColor(ZKString* name) { return getWhiteColor(); }
    ZKColor* getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    ZKColor* getControlWidgetColor(int32_t kind, bool isEnabled, bool isHighlighted) override;
    // Kind and flag are ignored: selected text has the same background everywhere, and
    // getSelectedTextColor works alike.
    ZKColor* getSelectedTextBackgroundColor(int32_t, bool) override { return _selectedTextBackgroundColor; }
    ZKColor* getSelectedTextColor(int32_t, bool) override { return _selectedTextColor; }
    ZKColor* getMenuSelectedTextBackgroundColor() override { return _menuSelectedTextBackgroundColor; }
    // There is no single header colour in this look, so callers must be ready for null.
    ZKColor* getHeaderBackgroundColor() override { return nullptr; }

    void drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                     bool isEnabled, int32_t highlighted, bool isFocused) override;
    void drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion, bool isEnabled,
                  int32_t highlighted, bool isFocused) override;
    void drawTitle(ZKGraphicsContext* context, int32_t kind, ZKRect rect, ZKString* title, ZKFont* font,
                   int32_t alignment, bool isEnabled, bool isPressed, int32_t position) override;
    void drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect) override;
    void drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title) override;
    void drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect updateRect) override;
    void drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect) override;
    void addControlOutlineToPath(ZKGraphicsContext* context, int32_t kind, ZKRect rect) override;

    ZKRect getContentRect(int32_t kind, ZKRect rect) override;
    ZKRect getDrawingRect(int32_t kind, ZKRect rect) override;
    ZKRect getTitledBoxFrame(int32_t style, ZKRect rect, ZKString* title) override;
    // Zero, so a title stays in place while its button is pressed.
    ZKSize getPressedTitleOffset() override { return {}; }
    float getScrollerBorderOverlap() override { return 1; }
    // Only the progress bar is reported to cover its rectangle. For other kinds callers have to
    // reckon with the background showing through.
    bool isOpaqueControl(int32_t kind, ZKRect rect) override { return kind == ProgressBar; }
    bool isStyledAppearance() override { return true; }
    bool drawsWindowBackground() override { return true; }

    /// Views hear of any number of changes once, when all is quiet.
    void _setValueForKeyDirectly(ZKObject* value, ZKString* key, bool updateInverse) override;

private:
    // The delegate interface is inherited privately, so only this class can hand itself to an
    // unarchiver, as loadDescription does.
    ZKObject* createObjectForEntry(ZKKeyValueUnarchiver* unarchiver, ZKDictionary* entry) override;
    // Picks between the normal and the disabled member; getWidgetColor does the same for marks.
    ZKColor* getBorderColor(bool isEnabled) const;
    ZKColor* getWidgetColor(bool isEnabled) const;

    void engrave(ZKGraphicsContext* context, ZKDrawPath* path) const;
    void drawInnerShadow(ZKGraphicsContext* context, ZKDrawPath* path, bool comesFromLeft) const;
    void drawScroller(ZKGraphicsContext* context, ZKRect rect, bool isVertical, bool isEnabled, int32_t highlighted);
    void drawScrollerKnob(ZKGraphicsContext* context, ZKRect rect, bool isVertical, float value, float proportion,
                          bool isEnabled);
    void drawCheckBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled, int32_t highlighted,
                      bool isFocused);
    void drawRadioButton(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled);
    void drawBezel(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float radius, int32_t state, bool isEnabled,
                   bool isHighlighted);
    void drawArrows(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled);
    void drawField(ZKGraphicsContext* context, ZKRect rect, bool isEnabled);
    void drawSlider(ZKGraphicsContext* context, ZKRect rect, float value, bool isEnabled);
    void drawBall(ZKGraphicsContext* context, ZKPoint center, float radius, bool isEnabled, ZKColor* color);
    void drawDialValue(ZKGraphicsContext* context, ZKRect rect, float value, float proportion, bool isEnabled);
    // The image belongs to the shared pictures. It may be replaced after a colour change, so ask
    // again for each drawing and don't keep the pointer.
    ZKImage* getWindowFill();

    // Also written to the folder as its identifier.
    ZKRef<ZKString> _title;
    ZKRef<ZKColor> _blackColor;
    // Besides being a colour of its own, it forms the first and last stop of the ball widget
    // gradients at the time initObject builds them.
    ZKRef<ZKColor> _whiteColor;
    ZKRef<ZKColor> _lightGrayColor;
    ZKRef<ZKColor> _darkGrayColor;
    ZKRef<ZKColor> _shadowColor;
    ZKRef<ZKColor> _controlGraveColor; ///< of the light that falls on the lower edge of what is sunk in
    ZKRef<ZKColor> _controlBorderColor;
    ZKRef<ZKColor> _disabledControlBorderColor;
    ZKRef<ZKColor> _controlWidgetColor; ///< of check marks and arrows
    ZKRef<ZKColor> _disabledControlWidgetColor;
    ZKRef<ZKColor> _textFieldBackgroundColor;
    ZKRef<ZKColor> _selectedTextBackgroundColor;
    ZKRef<ZKColor> _selectedTextColor;
    ZKRef<ZKColor> _scrollerBackgroundColor;
    ZKRef<ZKColor> _menuSelectedTextBackgroundColor;
    ZKRef<ZKColor> _separatorBorderFillColor;
    ZKRef<ZKColor> _graveBorderColor;
    ZKRef<ZKColor> _graveTopBorderColor;
    // Colour of the window fill at its left and right edges; _windowFillCenterColor is that of the
    // middle. A fill already painted keeps the old colours until it is marked invalid.
    ZKRef<ZKColor> _windowFillBorderColor;
    ZKRef<ZKColor> _windowFillCenterColor;
    // Used for the moving part of progress bars and volume sliders as well, so changing it alters
    // those too.
    ZKRef<ZKColorGradient> _buttonBackgroundColor;
    ZKRef<ZKColorGradient> _pressedButtonBackgroundColor;
    ZKRef<ZKColorGradient> _selectedButtonBackgroundColor;
    ZKRef<ZKColorGradient> _scrollerKnobBackgroundColor;
    // Also the background of progress bars.
    ZKRef<ZKColorGradient> _menuBackgroundColor;
    ZKRef<ZKColorGradient> _ballFillColor;
    ZKRef<ZKColorGradient> _disabledBallFillColor;
    // Made from the white and widget colours as they are in initObject, and a value of its own
    // from then on.
    ZKRef<ZKColorGradient> _ballWidgetFillColor;
    ZKRef<ZKColorGradient> _disabledBallWidgetFillColor;
    ZKRef<ZKColorGradient> _radioButtonBackgroundColor;
    // This and the lengths below have defaults before initObject runs. Loading a folder limits
    // each to the range from 0 to 256, since they set how much is drawn.
    float _scrollerMargin = 5;
    float _scrollerKnobMargin = 2;
    float _innerShadowDepth = 8;
    float _sliderLineThickness = 1;
    float _separatorBorderRadius = 8;
    float _roundedButtonBorderRadius = 3;
    float _squareButtonBorderRadius = 1;
    float _panelButtonBorderRadius = 20;
    float _textFieldBorderRadius = 2;
};
