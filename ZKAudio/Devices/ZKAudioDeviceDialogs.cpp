/*
 * Writes an alert's title and message to the log and returns at once.
 */
#include "ZKAudio/Devices/ZKAudioDeviceDialogs.h"

#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"

void ZKAudioDeviceDialogs::runAlert(ZKString* title, ZKString* message) { ZKLog("%@: %@", title, message); }
