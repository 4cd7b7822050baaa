/*
 * Puts the engine's questions to the user through the application's panels, and falls back on the
 * inherited services when no panel could answer.
 */
#include "Orvo/UserInterface/Application/OVWindowServices.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

int32_t OVWindowServices::ask(ZKString* title, ZKString* message, ZKList* buttonTitles) {
    // The alert takes three titles. With a list of two, the third is null.
    const auto getTitle = [&](int32_t index) {
        return index < buttonTitles->getCount() ? buttonTitles->getObjectAtIndex<ZKString>(index) : nullptr;
    };
    ZKApplication* application = ZKApplication::getApplication();
    const int32_t answer =
        application ? application->runAlertPanel(title, message, getTitle(0), getTitle(1), getTitle(2)) : -1;
    // A negative answer means that there was no application or no button chosen, so the inherited
    // way decides.
    return answer >= 0 ? answer : OVServices::ask(title, message, buttonTitles);
}

ZKList* OVWindowServices::chooseFiles(ZKList* fileTypes) {
    ZKApplication* application = ZKApplication::getApplication();
    ZKList* files = application ? application->runOpenPanel(nullptr, fileTypes, false, true) : nullptr;
    // An empty choice counts as none: callers get null or at least one file.
    return files && files->getCount() > 0 ? files : nullptr;
}
