/*
 * Accepts a folder that exists, refuses where a file has its name, and otherwise tries once to
 * create it.
 */
#include "Common/Application/Documents/SXMakeAudioFolder.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

bool SXMakeAudioFolder(ZKFilePath* folder, ZKString* title, const char* table) {
    // Answers false in every case, so a refusal can be returned directly, or stand after || where
    // it runs only if creation failed.
    const auto refuse = [=](const char* format, const auto&... names) {
        ZKApplication::getApplication()->runAlertPanel(
            title, ZKString::createWithFormatString(ZKLocalizedString(format, table), names...));
        return false;
    };
    if (folder->isDirectory())
        return true;
    if (folder->isFile())
        return refuse(
            "The directory %@ does already contain a file called '%@'. Please remove that file and try again.",
            folder->getDirectory()->getPosixPath(), folder->getLastPathComponent());
    return folder->createDirectory() ||
           refuse("The directory '%@' could not be created.", folder->getLastPathComponent());
}
