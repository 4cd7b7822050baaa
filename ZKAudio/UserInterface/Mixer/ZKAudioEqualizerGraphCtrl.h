#pragma once

#include "ZKUserInterface/Controllers/ZKWindowController.h"

class ZKAudioEqualizerGraphView;

/// The window with the curve of a mixer track's equalizers. It shows those that the user has touched last.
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

private:
    void showEqualizers(ZKDictionary* selection);

    ZKRef<ZKAudioEqualizerGraphView> _graphView;
};
