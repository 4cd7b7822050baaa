/*
 * Has the crashed plug-ins switched off first and then shows one alert for each title that comes
 * back, so an empty list shows nothing.
 */
#include "ZKAudio/UserInterface/Mixer/ZKCrashedPlugInAlert.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInActivation.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

void ZKDisableCrashedPlugIns() {
    const ZKRef<ZKList> titles = ZKAudioPlugInActivation::disableCrashedPlugIns();
    ZKString* format = ZKLocalizedString("PlugIn %@ was disabled due to crashing on last lauch.", "AudioMixer");
    for (ZKString* title : ZKEach<ZKString>(titles))
        if (ZKApplication* application = ZKApplication::getApplication())
            application->runAlertPanel(nullptr, ZKString::createWithFormatString(format, title));
}
