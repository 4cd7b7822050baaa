/*
 * Keeps the installed application; installing null brings back the shared default, which answers
 * with null, false or the size it was given.
 */
#include "ZKAudio/PlugIns/ZKAudioVSTHostApplication.h"

namespace {

ZKAudioVSTHostApplication* installedApplication = nullptr;

} // namespace

ZKAudioVSTHostApplication& ZKAudioVSTHostApplication::getCurrentApplication() {
    static ZKAudioVSTHostApplication nobody;
    return installedApplication ? *installedApplication : nobody;
}

void ZKAudioVSTHostApplication::install(ZKAudioVSTHostApplication* application) { installedApplication = application; }
