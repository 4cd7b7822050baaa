#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphCtrl.h"

#include "ZKAudio/Effects/ZKParametricEqualizer.h"
#include "ZKAudio/UserInterface/Mixer/ZKAudioEqualizerGraphView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(ZKAudioEqualizerGraphCtrl);

ZKAudioEqualizerGraphCtrl* ZKAudioEqualizerGraphCtrl::getSharedController() {
    static ZKAudioEqualizerGraphCtrl* const controller = ZKNew<ZKAudioEqualizerGraphCtrl>().detach();
    return controller;
}

void ZKAudioEqualizerGraphCtrl::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAudioMixerSelectedEqualizerNotification"_zk);
}

void ZKAudioEqualizerGraphCtrl::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

void ZKAudioEqualizerGraphCtrl::openWindow() {
    constexpr ZKSize size{300, 200};
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable);
    getWindow()->setContentSize(size);
    getWindow()->setWidthSizable(true);
    getWindow()->setHeightSizable(true);
    _graphView = ZKNew<ZKAudioEqualizerGraphView>();
    _graphView->setFrame({0, 0, size.width, size.height});
    _graphView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    getWindow()->addSubview(_graphView);
}

void ZKAudioEqualizerGraphCtrl::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual("ZKAudioMixerSelectedEqualizerNotification"_zk))
        return Inherited::handleNotification(notification);
    if (_graphView)
        showEqualizers(ZKCast<ZKDictionary>(notification->getUserInfo()));
}

// Null for none.
void ZKAudioEqualizerGraphCtrl::showEqualizers(ZKDictionary* selection) {
    auto* processors = selection ? selection->getObjectForKey<ZKList>("processors"_zk) : nullptr;
    if (!processors || !processors->isEqual(_graphView->getProcessors())) {
        _graphView->removeAllProcessors();
        for (ZKParametricEqualizer* processor : ZKEach<ZKParametricEqualizer>(processors))
            _graphView->addProcessor(processor);
    }
    if (!selection)
        return;
    if (auto* title = selection->getObjectForKey<ZKString>("title"_zk))
        getWindow()->setTitle(ZKString::createWithFormatString(ZKLocalizedString("EQ: %@", "AudioMixer"), title));
    if (auto* current = selection->getObjectForKey<ZKParametricEqualizer>("currentProcessor"_zk))
        _graphView->setCurrentProcessor(current);
}
