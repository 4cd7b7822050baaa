#pragma once

#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Application/ZKResponder.h"

#include <vector>

/// How a view changes when its superview does; added up.
enum ZKAutoresizingMask : int32_t {
    ZKViewMinXMargin = 1,     ///< it stays at the right
    ZKViewWidthSizable = 2,   ///< it grows wider
    ZKViewMaxXMargin = 4,     ///< it stays at the left
    ZKViewMinYMargin = 8,     ///< it stays at the bottom
    ZKViewHeightSizable = 16, ///< it grows higher
    ZKViewMaxYMargin = 32,    ///< it stays at the top
};

/// A rectangle in a window, with other views in it: what every control and every editor is made of.
///
/// Coordinates begin at the upper left corner; a unit is a pixel, and y grows downwards. The frame is in the
/// superview's coordinates, the bounds are its own. A view draws in `drawRect` when somebody has said
/// `setNeedsDisplay`.
class ZKView : public ZKResponder {
    ZK_OBJECT(ZKView, ZKResponder)
public:
    void initObject() override;
    void releaseObjects() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;

    // -- Place and size

    virtual void setFrame(ZKRect frame);
    virtual ZKRect getFrame() { return _frame; }
    ZKRect getBounds() const { return {0, 0, _frame.width, _frame.height}; }
    /// The same, and can be undone while the designer resizes views.
    void changeFrame(ZKRect frame);
    virtual void setFrameSize(ZKSize size);
    virtual void moveFrameBy(float dx, float dy);
    virtual void moveOutOfSight();
    /// Called when the frame has changed, here or above.
    virtual void frameDidChange();
    virtual ZKSize getMinimumSize() { return {}; }
    /// The size at which everything in it is seen.
    virtual ZKSize getFittingSize() { return {_frame.width, _frame.height}; }
    virtual ZKSize getContentSize() { return getFittingSize(); }
    virtual void sizeToFit();
    virtual void updateLayout() {}

    virtual void setAutoresizingMask(int32_t mask) { _autoresizingMask = mask; }
    virtual int32_t getAutoresizingMask() { return _autoresizingMask; }
    /// Whether a new size of this view changes its subviews.
    virtual void setAutoresizesSubviews(bool autoresizes) { _autoresizesSubviews = autoresizes; }
    virtual bool getAutoresizesSubviews() { return _autoresizesSubviews; }
    /// Whether the superview first makes room for a new size of this view.
    virtual void setAutoresizesSuperview(bool autoresizes) { _autoresizesSuperview = autoresizes; }
    virtual bool getAutoresizesSuperview() { return _autoresizesSuperview; }
    virtual void resizeWithOldSuperviewSize(ZKSize oldSize, ZKSize newSize);
    virtual void resizeSubviewsWithOldSize(ZKSize oldSize, ZKSize newSize);

    virtual bool canResizeBy(float dw, float dh);
    virtual bool canResizeSubview(ZKView* subview, float dw, float dh, ZKView* originView);
    /// Raises ZKViewGeometryException when other subviews are in the way.
    virtual void resizeToFitSubview(ZKView* subview, float dw, float dh, ZKView* originView);
    void sizeToFitSubviews(float horizontalMargin = 0, float verticalMargin = 0);

    // -- The tree

    ZKView* getSuperview() const { return _superview; }
    virtual void setSuperview(ZKView* view) { _superview = view; }
    /// From the back to the front.
    virtual ZKList* getSubviews() { return _subviews; }
    virtual void setSubviews(ZKList* subviews);
    virtual void addSubview(ZKView* view);
    enum Position : int32_t { Above = 0, Below = 1, OnTop = 2, AtBottom = 3 };
    virtual void insertSubview(ZKView* view, int32_t position, ZKView* relativeView);
    virtual void removeSubview(ZKView* view);
    virtual void removeFromSuperview();
    virtual void detachFromSuperview();
    virtual void moveToSuperview(ZKView* view);
    virtual void removeAllSubviews();
    virtual void moveSubviewsToView(ZKView* view);
    virtual void sendToBack();
    virtual void bringToFront();
    /// A view counts as its own ancestor.
    virtual bool isAncestorOf(ZKView* view);
    ZKView* getSuperviewOfClass(ZKString* classname);
    virtual ZKClipView* getEnclosingClipView();
    virtual ZKScrollView* getEnclosingScrollView();
    virtual bool isRootView() { return false; }
    /// Null for a tree that is not shown.
    ZKRootView* getRootView();
    /// Told to every view of a tree that comes into a window, or is about to leave it.
    virtual void viewDidMoveToRootView();
    virtual void viewWillLeaveRootView();
    virtual void setWindow(ZKWindow* window);
    virtual ZKWindow* getAssignedWindow() { return _window; }
    virtual ZKWindow* getWindow();
    virtual bool isInActiveWindow();
    /// Translates the texts of controls: those of a table, which may be null.
    virtual void applyToSubviews(ZKLocale* locale, ZKString* table);

    // -- Drawing

    virtual void drawRect(ZKRect rect) {}
    /// True when it paints every pixel of its drawing bounds.
    virtual bool isOpaque() { return false; }
    /// What it paints, in the superview's and in its own coordinates. Titles, rings and marks may lie outside the
    /// frame, but no farther away than this: views beyond are not asked.
    static constexpr float farthestFromFrame = 100;
    virtual ZKRect getDrawingFrame() { return _frame; }
    virtual ZKRect getDrawingBounds() { return getBounds(); }
    virtual void setNeedsDisplay();
    virtual void setNeedsDisplayInRect(ZKRect rect);
    virtual bool needsDisplay();
    /// Draws at once.
    virtual void displayRect(ZKRect rect);
    virtual void display();
    virtual void displayIfNeeded();
    virtual void drawSubviewsInRect(ZKRect rect);
    /// Whether subviews outside the rectangle are drawn too.
    virtual bool drawsAllSubviews() { return false; }
    virtual void drawWindowBackground(ZKRect rect);
    virtual ZKRect getOpaqueCoverRect();
    virtual ZKGraphicsContext* getGraphicsContext();
    virtual ZKAppearance* getAppearance();
    virtual bool wantsFocusIndication() { return false; }
    virtual bool showsFocusRing();
    virtual void drawFocusRing(ZKRect rect);

    // How what needs to be drawn climbs to the top of the tree.
    virtual void invalidateRect(ZKRect rect, bool isCoveredByOpaque);
    virtual void passInvalidRectUp(ZKView* child, ZKRect rect, bool isCoveredByOpaque);
    virtual void childNeedsDisplayInRect(ZKView* child, ZKRect rect);

    /// For drawing outside a pass, such as a moving marker. What was drawn is seen after `unlockFocus`.
    void lockFocus();
    void unlockFocus();
    /// One for the whole program: what lies below a marker.
    void saveBackgroundInRect(ZKRect rect);
    void restoreSavedBackground();
    static bool hasSavedBackground();
    virtual void restoreBackgroundInRect(ZKRect rect);
    /// Told to a clip view's document once it has been scrolled, and before the user scrolls it with a scroller.
    virtual void editorHookOne() {}
    virtual void editorHookTwo(ZKScroller* scroller) {}

    // -- Points and what is seen

    /// Null stands for the root view.
    ZKPoint convertPointToView(ZKPoint point, ZKView* view);
    ZKPoint convertPointFromView(ZKPoint point, ZKView* view);
    ZKPoint convertPointToRootView(ZKPoint point) { return convertPointToView(point, nullptr); }
    ZKPoint convertPointFromRootView(ZKPoint point) { return convertPointFromView(point, nullptr); }
    ZKPoint convertPointToWindow(ZKPoint point);
    ZKPoint convertPointFromWindow(ZKPoint point);
    ZKPoint convertPointToScreen(ZKPoint point);
    ZKPoint convertPointFromScreen(ZKPoint point);
    ZKRect getVisibleRect();
    virtual ZKSize getVisibleSize();
    /// In a clip view. Always true.
    bool scrollRectToVisible(ZKRect rect);
    virtual ZKView* hitTest(ZKPoint point);
    virtual ZKView* getSubviewAtPoint(ZKPoint point);

    // -- Pointer and keys

    void handleEvent(ZKEvent* event) override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    /// Whether it follows the pointer from the button's press to its release.
    virtual bool tracksMouse() { return false; }
    virtual void mouseDown(ZKPoint point, int32_t flags, int32_t clickCount) {}
    virtual void mouseDragged(ZKPoint point, ZKPoint previousPoint, int32_t flags) {}
    virtual void mouseUp(ZKPoint point, int32_t flags) {}
    /// A question has come up while it follows the pointer: it hears of no release until that is answered.
    virtual void pointerWasTaken() {}
    /// The next event while the pointer is followed; null ends it.
    virtual ZKEvent* waitForNextEvent();
    virtual bool forwardsClipViewMouseEvents() { return false; }
    void setAcceptsFirstMouse(bool accepts) { _acceptsFirstMouse = accepts; }

    virtual void zoomIn();
    virtual void zoomOut();
    virtual void zoomInVertically();
    virtual void zoomOutVertically();
    virtual void zoomInHorizontally();
    virtual void zoomOutHorizontally();
    /// How far one step of the wheel scrolls it.
    virtual ZKSize getScrollUnit() { return {1, 1}; }

    // -- The responder chain

    ZKList* getPreviousResponders() override;
    ZKResponder* getNextResponder() override;
    virtual void setNextResponder(ZKResponder* responder) { _nextResponder = responder; }
    void breakResponderChain() override;
    void becomeFirstResponder() override;
    bool resignFirstResponder() override;
    bool isFirstResponder();
    bool requestFirstResponder();
    void returnFirstResponderToDefault();
    void addAdditionalPreviousResponder(ZKResponder* responder);
    void removeAdditionalPreviousResponder(ZKResponder* responder);
    virtual bool isTextEditable() { return false; }

    // -- From view to view with the Tab key

    virtual bool isKeyboardNavigable() { return true; }
    virtual bool canBecomeKeyView();
    virtual void makeKeyView();
    virtual void setNextKeyboardNavigationTarget(ZKView* view) { _nextKeyboardNavigationTarget = view; }
    virtual ZKView* getNextKeyboardNavigationTarget() { return _nextKeyboardNavigationTarget; }
    virtual void setPreviousKeyboardNavigationTarget(ZKView* view) { _previousKeyboardNavigationTarget = view; }
    virtual ZKView* getPreviousKeyboardNavigationTarget() { return _previousKeyboardNavigationTarget; }
    virtual ZKView* getNextKeyView();
    virtual ZKView* getPreviousKeyView();
    virtual ZKView* getNextValidKeyView();
    virtual ZKView* getPreviousValidKeyView();
    virtual void selectNextKeyView();
    virtual void selectPreviousKeyView();
    static void chainKeyViews(ZKList* views, bool closesRing);
    virtual void chainSubviewsAsKeyViews();

    // -- Tool tip, pointer and menu

    virtual void setToolTip(ZKString* toolTip);
    virtual ZKString* getToolTip();
    enum ToolTipLocation : int32_t { AtPointer = 0, AtCenter = 1, AtTopLeft = 2, AtBottomRight = 3 };
    virtual void setToolTipLocation(int32_t location) { _toolTipLocation = location; }
    virtual int32_t getToolTipLocation() { return _toolTipLocation; }
    virtual ZKString* getToolTipAtPoint(ZKPoint point) { return getToolTip(); }
    virtual ZKRect getToolTipRectAtPoint(ZKPoint point) { return getBounds(); }
    virtual void showToolTip(ZKString* text, int32_t location, ZKRect rect);
    virtual void hideToolTip();
    /// Seconds; below 0 for the usual ones.
    virtual double getToolTipDelay() { return -1; }
    static void setShowsToolTips(bool shows);
    static bool showsToolTips();

    void setCursor(ZKCursor* cursor);
    virtual ZKCursor* getCursorAtPoint(ZKPoint point);
    virtual void setContextMenu(ZKMenu* menu);
    virtual ZKMenu* getContextMenu();
    virtual ZKMenu* getContextMenuAtPoint(ZKPoint point) { return getContextMenu(); }

    // -- Layouts that are kept in the preferences

    void setGeometryName(ZKString* name);
    /// Null without a name.
    ZKString* getGeometryPreferencesKey();
    virtual ZKObject* getGeometryValue() { return nullptr; }
    virtual void setGeometryValue(ZKObject* value) {}
    virtual void saveGeometry(ZKDictionary* dictionary);
    virtual void restoreGeometry(ZKDictionary* dictionary);

    // -- For the designer: the same as the plain ones, but they can be undone

    void _editSubviewsByAddingView(ZKView* view);
    void _editSubviewsByRemovingView(ZKView* view);
    void _editFrame(ZKRect frame);
    void _editFrameSize(ZKSize size);
    void _editAutoresizesSubviews(bool autoresizes);
    static bool isDesignerResizing();

protected:
    /// Waiting to be drawn; only the view at the top of a tree has some.
    static constexpr size_t mostInvalidRects = 16;
    void addInvalidRect(ZKRect rect);
    /// Moves it without a word to anybody.
    static void placeSubview(ZKView* view, ZKPoint origin);
    /// What becomes of a frame with this view's mask.
    ZKRect getResizedFrame(ZKRect frame, ZKSize oldSuperviewSize, ZKSize newSuperviewSize) const;

    std::vector<ZKRect> _invalidRects;
    ZKWindow* _window = nullptr;
    bool _autoresizesSubviews = false;

private:
    ZKPoint getOriginInRootView();
    bool showContextMenu(ZKEvent* event);
    void trackMouse(ZKEvent* event);
    bool handleTab(ZKEvent* event);
    static const ZKActionTable<ZKView>& getActions();
    void scaleInClipView(double horizontally, double vertically);
    struct Neighbours;
    Neighbours sortNeighbours(ZKView* subview, float delta, bool isVertical);
    void makeRoom(ZKView* subview, float delta, bool isVertical, ZKView* originView);

    ZKView* _superview = nullptr;
    ZKListOf<ZKView> _subviews;
    ZKRef<ZKCursor> _cursor;
    ZKRef<ZKString> _toolTip;
    ZKRef<ZKResponder> _nextResponder;
    ZKRef<ZKView> _previousKeyboardNavigationTarget;
    ZKRef<ZKView> _nextKeyboardNavigationTarget;
    ZKRef<ZKString> _geometryName;
    ZKRef<ZKMenu> _contextMenu;
    ZKListOf<ZKResponder> _additionalPreviousResponders;
    ZKRect _frame;
    int32_t _autoresizingMask = 0;
    int32_t _toolTipLocation = AtPointer;
    bool _acceptsFirstMouse = false;
    bool _autoresizesSuperview = false;

protected:
    // What the designer keeps with a view; nothing else reads it.
    ZKRef<ZKList> _viewLayers;
    bool _definesViewGrid = false;
    bool _viewLayersEnabled = false;
    ZKSize _gridViewSize{6, 6};
    ZKPoint _gridViewOrigin;
};
