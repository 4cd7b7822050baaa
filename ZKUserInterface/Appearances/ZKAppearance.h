#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

/// What the user interface looks like: fonts, colours, the drawing of controls and the places of their parts. Controls
/// ask the current appearance for all of it.
///
/// This class is the simple one, on which the others fall back. Each operation speaks of a kind of control.
class ZKAppearance : public ZKObject {
    ZK_OBJECT(ZKAppearance, ZKObject)
public:
    enum Kind : int32_t {
        Generic,
        PushButton,
        SwitchButton,
        RadioButton,
        PopUpButton,
        PullDownButton,
        ColorWell,
        Label,
        ProgressBar,
        Scroller, ///< lies or stands as its rectangle does
        ScrollerLeftButton,
        ScrollerRightButton,
        ScrollerUpButton,
        ScrollerDownButton,
        Slider,
        CircularSlider,
        VolumeSlider,
        TextField,
        TextFieldArrowUp,
        TextFieldArrowDown,
        Triangle, ///< shows or hides what lies below it
        Separator,
        HeaderField,
        DataField,
        ComboBox,
        ComboBoxButton,
        HorizontalScrollerButton,
        VerticalScrollerButton,
        HorizontalSliderButton,
        VerticalSliderButton,
        HorizontalProgressBar,
        VerticalProgressBar,
        SquareButton,
        HorizontalSlider,
        VerticalSlider,
        HorizontalScroller,
        VerticalScroller,
        HorizontalVolumeSlider,
        VerticalVolumeSlider,
        LevelMeter,
        SplitViewDivider,
        Tab,
        FontWell,
        MenuItem,
        DefaultButton = 45, ///< the push button that Return presses
    };

    /// How a control is drawn: 1 on, 0 off, -1 in between.
    enum State : int32_t { Mixed = -1, Off = 0, On = 1 };
    /// Of a scroller: which of its buttons is pressed.
    enum PressedButton : int32_t { LastButtonPressed = 2, FirstButtonPressed = 3 };
    /// Frames around views. The other numbers draw nothing here.
    enum Border : int32_t {
        NoBorder = 0,
        BlackBorder = 1,
        SunkenBorder = 2,
        GrayBorder = 3,
        RaisedBorder = 4,
        LineAboveBorder = 11, ///< below tabs
    };
    enum Side : int32_t { LeftSide, TopSide, RightSide, BottomSide };
    enum Direction : int32_t { Up, Down, Left, Right };
    /// The alignment that belongs to a kind of control.
    static constexpr int32_t defaultAlignment = 255;

    // -- All appearances, and the current one

    static ZKAppearance* getCurrentAppearance();
    /// Tells everybody with "ZKAppearanceChangedNotification".
    static void setCurrentAppearance(ZKAppearance* appearance);
    static ZKAppearance* getAppearanceWithIdentifier(ZKString* identifier);
    static ZKList* getRegisteredAppearances();
    static void registerAppearance(ZKAppearance* appearance);
    static ZKList* getAppearanceFolders();
    static ZKList* getResourcePaths();
    static ZKFileType* getFileType();
    /// For what is wrong with an appearance. It goes to the log when it can't be shown.
    static void showAlert(ZKString* title, ZKString* message);

    virtual void becomeCurrent() {}
    virtual void resignCurrent() {}
    /// Reads the "Info.plist" of its folder.
    virtual void loadDescription(ZKFilePath* path) {}
    virtual ZKString* getTitle();
    virtual ZKString* getIdentifier();
    virtual void runAppearanceEditor() {}

    // -- Fonts

    virtual ZKFont* getSystemFont();
    virtual ZKFont* getSmallSystemFont();
    virtual ZKFont* getUserFont();
    virtual ZKFont* getFixedWidthFont();
    virtual ZKFont* getTitleFont() { return nullptr; }
    /// The letters of an appearance that has its own everywhere, else null. Without a height they are the usual ones.
    virtual ZKFont* getOwnFontWithHeight(float height) { return nullptr; }

    // -- Colours

    virtual ZKColor* getBlackColor();
    virtual ZKColor* getWhiteColor();
    virtual ZKColor* getDarkGrayColor();
    virtual ZKColor* getLightGrayColor();
    virtual ZKColor* getColorForKey(ZKString* key);
    virtual void setColorForKey(ZKColor* color, ZKString* key);
    virtual ZKColor* getWindowBackgroundColor() { return getLightGrayColor(); }
    virtual ZKColor* getShadowColor() { return getBlackColor(); }
    virtual ZKColor* getControlBackgroundColor(int32_t kind, bool isEnabled, bool isHighlighted);
    /// That of knobs, boxes, dots and triangles.
    virtual ZKColor* getControlWidgetColor(int32_t kind, bool isEnabled, bool isHighlighted);
    virtual ZKColor* getTextColor(int32_t kind, bool isEnabled, bool isHighlighted) { return getBlackColor(); }
    virtual ZKColor* getSelectedTextBackgroundColor(int32_t kind, bool isEnabled);
    virtual ZKColor* getInactiveSelectedTextBackgroundColor(int32_t kind, bool isEnabled);
    virtual ZKColor* getSelectedTextColor(int32_t kind, bool isEnabled) { return getTextColor(kind, isEnabled, false); }
    virtual ZKColor* getAlternateBackgroundColor() { return getLightGrayColor(); }
    virtual ZKColor* getFocusRingColor() { return getDarkGrayColor(); }
    virtual ZKColor* getTextFieldBackgroundColor();
    virtual ZKColor* getMenuTextColor() { return getBlackColor(); }
    virtual ZKColor* getMenuBackgroundColor() { return getWhiteColor(); }
    virtual ZKColor* getMenuSelectedTextBackgroundColor() { return getDarkGrayColor(); }
    virtual ZKColor* getHeaderBackgroundColor() { return getWindowBackgroundColor(); }
    virtual ZKColor* getDraggingDestinationIndicatorColor() { return getFocusRingColor(); }
    virtual ZKColor* getToolTipTextColor() { return getMenuTextColor(); }
    /// Null gives titles back the colours of their controls.
    void setTitleColor(ZKColor* color) { _titleColor = color; }

    // -- Drawing

    virtual ZKImage* imageNamed(ZKString* name) { return nullptr; }
    virtual void drawControl(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t style, int32_t state,
                             bool isEnabled, int32_t highlighted, bool isFocused);
    /// The part that moves: a knob or a bar. The value is its place, the proportion its length.
    virtual void drawPart(ZKGraphicsContext* context, int32_t kind, ZKRect rect, float value, float proportion,
                          bool isEnabled, int32_t highlighted, bool isFocused);
    virtual void drawTitle(ZKGraphicsContext* context, int32_t kind, ZKRect rect, ZKString* title, ZKFont* font,
                           int32_t alignment, bool isEnabled, bool isPressed, int32_t position);
    virtual void drawBorder(ZKGraphicsContext* context, int32_t style, ZKRect rect);
    virtual void drawTitledBox(ZKGraphicsContext* context, int32_t style, ZKRect rect, ZKString* title);
    virtual void drawAlertBadge(ZKGraphicsContext* context, int32_t kind, ZKRect rect);
    virtual void drawDraggingDestinationIndicator(ZKGraphicsContext* context, ZKRect rect);
    virtual void drawWindowBackground(ZKGraphicsContext* context, ZKRect rect, ZKRect updateRect);
    virtual void drawTextFieldBackground(ZKGraphicsContext* context, ZKRect rect);
    virtual void drawToolTipBackground(ZKGraphicsContext* context, ZKRect rect);
    virtual void drawMenuItem(ZKGraphicsContext* context, ZKRect rect, ZKString* title, ZKFont* font, int32_t alignment,
                              bool hasSubmenu, bool isEnabled, bool isHighlighted, bool isChecked,
                              bool hasCheckMarkColumn, int32_t submenuDirection);
    virtual void drawMenuItemVariant(ZKGraphicsContext* context, ZKRect rect, ZKString* title, ZKFont* font,
                                     int32_t alignment, bool hasSubmenu, bool isEnabled, bool isHighlighted,
                                     bool isChecked, bool hasCheckMarkColumn);
    virtual void drawCheckMark(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isOn, bool isHighlighted);
    /// The picture on a tool's button, which may show that it stands for several tools.
    virtual void drawToolImage(ZKGraphicsContext* context, ZKRect button, ZKImage* image, bool isEnabled,
                               bool isSelected, bool hasVariants);
    virtual void drawGradientFrame(ZKGraphicsContext* context, ZKRect rect, ZKColor* color);
    /// The outline of a control, for clips that leave it out.
    virtual void addControlOutlineToPath(ZKGraphicsContext* context, int32_t kind, ZKRect rect);
    void drawDirectionTriangle(ZKGraphicsContext* context, int32_t direction, float x, float y, float size);

    // -- Places

    /// Where a control shows its value or title.
    virtual ZKRect getContentRect(int32_t kind, ZKRect rect);
    virtual ZKRect getKnobRect(int32_t kind, ZKRect rect, float value, float proportion);
    /// What drawing covers, which may be more than the control's frame.
    virtual ZKRect getDrawingRect(int32_t kind, ZKRect rect) { return rect; }
    /// The same with the ring around what has the keyboard.
    virtual ZKRect getRedrawRect(int32_t kind, ZKRect rect);
    virtual ZKRect getContentRectInsideBorder(int32_t style, ZKRect rect);
    virtual float getBorderWidth(int32_t style, int32_t side);
    virtual ZKRect getTitledBoxFrame(int32_t style, ZKRect rect, ZKString* title);
    virtual ZKImage* getAlertBadgeImage();
    virtual ZKRect getAlertBadgeRect(int32_t kind, ZKRect rect);
    virtual ZKSize getMenuItemSize(ZKString* title, ZKFont* font, bool hasCheckMarkColumn);
    virtual int32_t getTitleAlignment(int32_t kind);
    virtual ZKSize getPressedTitleOffset() { return {1, 1}; }
    virtual ZKSize getControlContentInset(int32_t kind) { return {}; }
    virtual ZKSize getControlMinimumSize(int32_t kind) { return {21, 21}; }
    virtual ZKSize getControlMaximumSize(int32_t kind) { return {99999, 99999}; }
    virtual float getBezelInset() { return 2; }
    virtual float getHorizontalScrollerHeight() { return 16; }
    virtual float getVerticalScrollerWidth() { return 16; }
    virtual float getScrollerBorderOverlap() { return 0; }
    virtual float getTableRowHeight() { return 20; }

    virtual bool isOpaqueControl(int32_t kind, ZKRect rect) { return false; }
    virtual bool hasScrollerButtons() { return true; }
    virtual bool hasScrollerButtonsAtBothEnds() { return false; }
    virtual bool hasTableRowHeight() { return false; }
    virtual bool isStyledAppearance() { return false; }
    /// Whether all is drawn in plain colours, and nothing has an edge that catches the light.
    virtual bool isFlat() { return false; }
    /// Whether windows have more than a plain colour behind their views.
    virtual bool drawsWindowBackground() { return false; }

    void initObject() override;
    void handleNotification(ZKNotification* notification) override;

protected:
    /// Angles in radians from the x axis, which points right, towards the y axis, which points down.
    struct DialSector {
        float start;
        float end;
    };
    /// The part of a dial that shows its value: from its first end, or from the top to either side. Never empty.
    static DialSector getDialSector(float value, float proportion);
    ZKColor* getTitleColor() const { return _titleColor; }
    static bool isStanding(ZKRect rect) { return rect.height >= rect.width; }

private:
    void drawBevelledButton(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t state, bool isEnabled,
                            bool isHighlighted);
    void drawButtonArrow(ZKGraphicsContext* context, int32_t kind, ZKRect rect);
    void drawCheckBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled, bool isHighlighted);
    void drawRadioButton(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled, bool isHighlighted);
    void drawTrack(ZKGraphicsContext* context, int32_t kind, ZKRect rect, int32_t state, bool isEnabled,
                   bool isHighlighted);
    void drawScroller(ZKGraphicsContext* context, int32_t kind, ZKRect rect, bool isEnabled, int32_t highlighted);
    void drawDial(ZKGraphicsContext* context, ZKRect rect, bool isEnabled, bool isHighlighted);
    void drawComboBox(ZKGraphicsContext* context, ZKRect rect, int32_t state, bool isEnabled, int32_t highlighted);
    void drawDivider(ZKGraphicsContext* context, ZKRect rect, bool isHighlighted);
    void drawLevel(ZKGraphicsContext* context, ZKRect rect, float value, float peak, bool isEnabled);
    void drawDialMark(ZKGraphicsContext* context, ZKRect rect, float value);

    ZKRef<ZKColor> _titleColor;
    ZKRef<ZKDictionary> _colors;
};
