/*
 * Passes the progress of plug-in tests on to the shared progress panel, and launch messages on as
 * notifications. A test run calls begin, then sets message and progress while it asks isCancelled,
 * and calls end to close the panel.
 */
#include "ZKAudio/UserInterface/PlugIns/ZKAudioPlugInTestPanel.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Monitors/ZKProgressPanel.h"

namespace {

ZKProgressPanel* getPanel() { return ZKProgressPanel::getSharedProgressPanel(); }

} // namespace

void ZKAudioPlugInTestPanel::tellLaunchProgress(ZKString* message) {
    const ZKRef<ZKDictionary> info = ZKNew<ZKDictionary>();
    // Without a message the notification is still posted, only with an empty dictionary.
    if (message)
        info->setObjectForKey(message, "message"_zk);
    ZKNotificationCenter::getDefaultCenter()->postNotification("ZKApplicationLaunchingNotification"_zk,
                                                               ZKApplication::getApplication(), info, ZKPostNow);
}

void ZKAudioPlugInTestPanel::begin(bool isCancelable) {
    getPanel()->setCancelable(isCancelable);
    getPanel()->setProgress(0);
    getPanel()->setTitle(""_zk);
    getPanel()->begin();
}

void ZKAudioPlugInTestPanel::setMessage(ZKString* message) { getPanel()->setMessage(message); }

void ZKAudioPlugInTestPanel::setProgress(float progress) { getPanel()->setProgress(progress); }

bool ZKAudioPlugInTestPanel::isCancelled() {
    // The panel's own cancel state counts only while it is visible, but Escape counts even without
    // it.
    return (getPanel()->isVisible() && getPanel()->isCancelled()) || ZKApplication::isEscapeKeyDown();
}

void ZKAudioPlugInTestPanel::end() { getPanel()->closeAndDetach(); }
