#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Application/ZKResponder.h"

#include <vector>

/// A window of the desktop with a root view as its content.
///
/// Its frame is the place and size of the content, on the screen: what the desktop draws around it does not count. The
/// content size is always that of the root view.
class ZKWindow : public ZKResponder {
    ZK_OBJECT(ZKWindow, ZKResponder)
public:
    /// Added up.
    enum Style : int32_t {
        Panel = 1, ///< works on the document window behind it, and never becomes the main window
        Miniaturizable = 2,
        Closable = 4,
        Floating = 8, ///< stays in front of the document windows
        Zoomable = 16,
        DoubleBuffered = 32, ///< as every window is
        PopUp = 128,         ///< has no frame
        Menu = 256,          ///< the same, and never gets the keyboard
        DocumentStyle = DoubleBuffered | Zoomable | Closable | Miniaturizable,
    };

    /// Makes the window, which stays hidden until it is shown.
    void initWithStyleMask(int32_t styleMask);
    int32_t getStyleMask() const { return _styleMask; }
    bool isPanel() const { return _styleMask & Panel; }
    /// Off while a document is loaded whose window only carries views.
    static void setRealizesWindows(bool realizes);
    static bool realizesWindows();

    // -- Content

    ZKRootView* getRootView() const { return _rootView; }
    void addSubview(ZKView* view);
    void removeSubview(ZKView* view);
    virtual ZKView* getViewAtPoint(ZKPoint point);
    ZKResponder* getFirstResponder();
    bool makeFirstResponder(ZKResponder* responder);
    ZKResponder* getDefaultFirstResponder();
    void setDefaultFirstResponder(ZKResponder* responder);
    ZKViewController* getWindowController() const { return _windowController; }
    /// Retained while the window is open.
    void setWindowController(ZKViewController* controller);
    void setClosesWindowControllerWhenPerformingClose(bool closes);

    // -- Place and size

    ZKRect getFrame() const;
    /// Without regard to its being maximised or in full screen.
    ZKRect getUsualFrame() const;
    ZKPoint getFrameOrigin() const;
    void setFrameOrigin(ZKPoint origin);
    void setContentRect(ZKRect rect);
    ZKSize getContentSize() const { return _contentSize; }
    void setContentSize(ZKSize size);
    ZKSize getMinContentSize() const { return _minContentSize; }
    void setMinContentSize(ZKSize size);
    ZKSize getMaxContentSize() const { return _maxContentSize; }
    void setMaxContentSize(ZKSize size);
    void setWidthSizable(bool isSizable);
    void setHeightSizable(bool isSizable);
    bool isWidthSizable() const { return _isWidthSizable; }
    bool isHeightSizable() const { return _isHeightSizable; }
    bool isResizable() const { return _isWidthSizable || _isHeightSizable; }
    void center();
    void fitIntoArea(ZKRect area);
    /// All screens without the desktop's bars, and the one that the window is on.
    ZKRect getScreenArea() const;
    ZKRect getMonitorWorkArea() const;
    ZKPoint convertPointFromScreen(ZKPoint point) const;
    ZKPoint convertPointToScreen(ZKPoint point) const;
    /// New windows stand a little below those that lie in the same place.
    void setCascadeWindows(bool cascades) { _cascadeWindows = cascades; }
    /// The same for one that is open: it gets that frame, or one a little below.
    void cascadeFromFrame(ZKRect frame);
    /// New windows may hide this one, as it closes once they are there.
    bool givesPlace() const { return _givesPlace; }
    void setGivesPlace(bool givesPlace) { _givesPlace = givesPlace; }

    // -- Layouts that are kept in the preferences

    void setGeometryName(ZKString* name);
    ZKString* getGeometryKey();
    void saveGeometry();

    // -- Seen or not

    /// From the front to the back.
    static ZKList* getOpenWindows();
    /// Shows the window where the user left it.
    void show();
    void makeKeyAndOrderFront();
    void orderFront();
    /// The same, while it waits for an answer.
    void callUser();
    void orderBack();
    /// Hides it and tells its controller. Nobody is asked.
    void close();
    /// As if its close button were pressed.
    void performClose();
    /// Whether the user sees it or, once no window is open, has closed it in a row with the last one.
    bool isLeftOpen() const;
    void miniaturize();
    bool isMiniaturized() const;
    bool isVisible() const;
    /// Whether it has the keyboard.
    bool isActive() const;
    /// Whether both are seen at once, where the desktop has several workspaces.
    bool sharesWorkspaceWith(const ZKWindow* other) const;
    /// The same, and it isn't minimised.
    bool isSeenWith(const ZKWindow* other) const;
    bool showsDocument() const;
    /// The window that the user comes back to when this one is closed, or null.
    ZKWindow* findHeir() const;
    bool isKeyWindow();
    bool isMainWindow();
    bool isModalWindow();

    // Said by the application.
    void becomeKeyWindow();
    void resignKeyWindow();
    void becomeMainWindow();
    void resignMainWindow();

    // Said by the desktop, by way of the root view.
    void platformWindowDidResize();
    void keyboardDidChange(bool hasKeyboard);

    // -- Title

    ZKString* getTitle() const { return _title; }
    void setTitle(ZKString* title);
    /// The file's name, or "Untitled".
    void setDefaultTitle(ZKFilePath* path);
    virtual void localizeWithTable(ZKLocale* locale, ZKString* table);

    // -- Drawing

    void display();
    void displayIfNeeded();
    void setNeedsDisplay();
    void setNeedsDisplayInRect(ZKRect rect);
    /// Behind a view, or behind all of them. The rectangle is the view's.
    void drawBackgroundInRect(ZKRect rect, ZKView* view);
    void setBackgroundPattern(ZKImage* pattern);

    // -- The responder chain

    ZKList* getPreviousResponders() override;
    ZKResponder* getNextResponder() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    bool isEditing() override;
    bool canEndEditing() override;

    // -- For the designer

    void _editTitle(ZKString* title);
    void _editStyleMask(int32_t styleMask);
    void _editContentSize(ZKSize size);

    void initObject() override;
    void releaseObjects() override;
    ZKString* getObjectDescription() override;
    void initWithCoder(ZKCoder* coder) override;
    void encodeWithCoder(ZKCoder* coder) override;
    void awakeFromCoder(ZKCoder* coder) override;

private:
    void realize();
    void takeKeyboard();
    static ZKRootView* findOwner();
    void updateSizeLimits();
    void enterOpenWindows();
    void restoreGeometry();
    ZKImage* getBackgroundImage();
    void postNotification(const char* name);

    ZKRef<ZKRootView> _rootView;
    ZKViewController* _windowController = nullptr;
    ZKRef<ZKViewController> _controllerWhileOpen;
    ZKRef<ZKResponder> _initialFirstResponder;
    bool _isWidthSizable = true;
    bool _isHeightSizable = true;
    bool _closesWindowControllerWhenPerformingClose = false;
    int32_t _styleMask = Miniaturizable | Closable | Floating;
    ZKSize _minContentSize{16, 16};
    ZKSize _maxContentSize{20000, 20000};
    ZKRef<ZKString> _title;
    bool _cascadeWindows = false;
    bool _givesPlace = false;
    ZKRef<ZKString> _localizationHint;
    bool _propagatesChangesOnClose = true;
    ZKSize _contentSize{200, 100};
    bool _isClosing = false;
    int32_t _closingRow = 0;         ///< the last one in which the user has closed the window
    ZKRef<ZKImage> _backgroundImage; ///< the pattern all over the content
    ZKRef<ZKImage> _backgroundPattern;
};
