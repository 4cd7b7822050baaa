#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

class SXArrangementDocument;
class SXZoroView;
class SXZoroViewController;

/// The two small buttons in the corners of a note window: one chooses what pitches snap to, the other the grid of time,
/// and shows it.
class SXZoroViewControllerLogic : public ZKObject {
    ZK_OBJECT(SXZoroViewControllerLogic, ZKObject)
public:
    static SXZoroViewControllerLogic* logicForController(SXZoroViewController* controller);
    /// Said by the controller before it goes.
    void forgetController() { _controller = nullptr; }
    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;

    /// Beside the horizontal scroller. Its menu's actions go to the responder.
    void createScaleSnapPullDown(ZKScrollView* scrollView, ZKResponder* responder);
    /// Above the vertical scroller. The menu's items are counted from 1: nine sizes from a bar down, seconds, SMPTE.
    void createQuantizePullDown(ZKScrollView* scrollView, ZKMenu* menu);
    ZKPullDownButton* getScaleSnapPullDownButton() const { return _scaleSnapPullDownButton; }

    /// True when the action was for the buttons.
    bool performAction(ZKAction* action, SXZoroView* view);
    void updateControls(SXZoroView* view, SXArrangementDocument* document);
    /// 0 is none, 1 the notes, 2 the scale.
    void setSnapMode(int32_t tag, SXZoroView* view);

protected:
    /// The grid in quanta, -3 for seconds or -2 for SMPTE.
    virtual ZKImage* getQuantizeImage(int32_t value, bool isSnapActive);

private:
    static constexpr int32_t cornerBorder = 6;
    static constexpr float smallestSide = 10;
    static float getThickness(ZKView* ruler);
    static void setPitchSnapMode(SXZoroView* view, int32_t mode);
    void takeGrid(ZKAction* action, SXZoroView* view);

    ZKRef<ZKPullDownButton> _scaleSnapPullDownButton;
    ZKRef<ZKPullDownButton> _quantizePullDownButton;
    SXZoroViewController* _controller = nullptr;
};
