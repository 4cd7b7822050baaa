#pragma once

#include "ZKAudio/UserInterface/PlugIns/ZKVstPlugInChanges.h"
#include "ZKUserInterface/Views/ZKView.h"

#include <memory>

class ZKAudioVSTPlugIn;

/// The place for an effect's own editor. While it is shown there is a window within ours, in which the effect has one
/// of its own, and draws and gets the pointer by itself. Keys come through this view.
class ZKVstPlugInView : public ZKView {
    ZK_OBJECT(ZKVstPlugInView, ZKView)
public:
    ZKVstPlugInView();
    ~ZKVstPlugInView() override;

    /// From now on the log tells of an effect's mistake towards the desktop, which would end the program else.
    static void forgiveMistakes();

    void setPlugIn(ZKAudioVSTPlugIn* plugIn);
    /// Lets the effect close its editor, also when it is still in a window.
    void closeEditor();
    /// Where the user's hand is. To be asked again and again.
    ZKVstPlugInChanges::Hand watchHand();
    /// The effect says that the user has let go: nothing comes later.
    void endWork() { _endOfWork = 0; }

    void setFrame(ZKRect frame) override;
    void viewDidMoveToRootView() override;
    void viewWillLeaveRootView() override;
    void handleEvent(ZKEvent* event) override;
    void releaseObjects() override;

private:
    class InnerWindow;

    bool sendKey(ZKEvent* event);
    void prolongWork();

    ZKRef<ZKAudioVSTPlugIn> _vstPlugIn;
    std::unique_ptr<InnerWindow> _innerWindow;
    bool _isPressing = false;
    double _endOfWork = 0; ///< of the user's hand: what it has done may show a little later
};
