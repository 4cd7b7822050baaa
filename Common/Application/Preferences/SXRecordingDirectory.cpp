/*
 * Checks for the folder that takes recordings of unsaved arrangements, and asks the user for one.
 * The choice goes into the preferences only after both panels are confirmed and the folder is
 * found to exist.
 */
#include "Common/Application/Preferences/SXRecordingDirectory.h"

#include "Common/Model/Preferences/SXPreferences.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

bool SXHasRecordingDirectory() {
    ZKFilePath* path = SXPreferences::getRecordingDirectory();
    // A path whose folder was deleted or is not mounted counts as none.
    return path && path->isDirectory();
}

bool SXChooseRecordingDirectory() {
    ZKApplication* application = ZKApplication::getApplication();
    const int32_t answer = application->runAlertPanel(
        application->getTitle(),
        ZKLocalizedString("Please choose a folder to record audio files in unsaved arrangements. You can change this "
                          "setting in the recording preferences later.",
                          "Preferences"),
        ZKLocalizedString("Choose Folder", "Preferences"), ZKLocalizedString("Cancel", "Preferences"));
    // 0 stands for the first button, Choose Folder.
    if (answer != 0)
        return false;
    const ZKList* paths = application->runOpenPanel(nullptr, nullptr, true, false);
    // Anything but exactly one selected path counts as no choice, and the preferences stay
    // untouched.
    auto* folder = paths && paths->getCount() == 1 ? paths->getFirstObject<ZKFilePath>() : nullptr;
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!folder || !folder->isDirectory() || !preferences)
        return false;
    preferences->setObjectForKey(folder, "SXDefaultRecordingDirectory"_zk);
    return true;
}
