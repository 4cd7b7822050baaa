#pragma once

#include "ZKUserInterface/Documents/ZKWindowController.h"

class ZKAudioEqualizerGraphView;

/// The window with the curve of a mixer track's equalizers. It shows those that the user has touched last, as long as
/// they are there.
class ZKAudioEqualizerGraphCtrl : public ZKWindowController {
    ZK_OBJECT(ZKAudioEqualizerGraphCtrl, ZKWindowController)
public:
    static ZKAudioEqualizerGraphCtrl* getSharedController();
    /// Null until the window is opened.
    ZKAudioEqualizerGraphView* getGraphView() const { return _graphView; }

    void initObject() override;
    void releaseObjects() override;
    void handleNotification(ZKNotification* notification) override;
    void openWindow() override;
    void windowDidClose() override;

private:
    static void checkEqualizers(void* controller);
    void showEqualizers();

    ZKRef<ZKDictionary> _selection; ///< what was announced last; null for none
    ZKRef<ZKTimer> _checkTimer;     ///< while the window is open
    ZKRef<ZKAudioEqualizerGraphView> _graphView;
};
