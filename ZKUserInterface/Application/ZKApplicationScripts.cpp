// Scripts, which perform actions as if the user had chosen them.

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Documents/ZKActionQueue.h"

void ZKApplication::runActionScript(ZKFilePath* filePath) {
    ZKAssert(filePath);
    // Spans reading, running and the error handling below. Declared before the queue, it ends
    // after the queue's reference is released.
    const ZKActionQueue::Batch batch;
    const ZKRef<ZKActionQueue> queue = ZKActionQueue::createForScript(filePath);
    try {
        queue->readScript(filePath);
        queue->run();
    } catch (ZKException* exception) {
        // The queue learns the reason first, then the script's end is announced with the file's
        // name. The exception goes on to the caller, which has to handle it; runScriptFile() turns
        // it into an alert.
        queue->fail(exception->getReason());
        ZKActionQueue::endScriptOfAction(ZKString::createWithFormatString(
            ZKLocalizedString("%@ could not run.", "Application"), filePath->getLastPathComponent()));
        throw;
    }
}

bool ZKApplication::runScriptFile(ZKFilePath* path) {
    // Failure in reading and in running look alike to the caller: an alert with the reason, then
    // false.
    try {
        runActionScript(path);
        return true;
    } catch (ZKException* exception) {
        runAlertPanel(ZKLocalizedString("Open Script", "Application"),
                      ZKString::createWithFormatString(ZKLocalizedString("Cannot open script: %@", "Application"),
                                                       exception->getReason()));
        return false;
    }
}

void ZKApplication::openScript() {
    // The reference keeps the path alive after the list from runOpenPanel() is gone. Cancelling
    // gives an empty list and so a null path.
    const ZKRef<ZKFilePath> path =
        runOpenPanel(nullptr, ZKList::createWithObjects(getXMLFileType()), false, false)->getFirstObject<ZKFilePath>();
    // A cancelled choice is announced through the same call as a script that failed.
    if (!path)
        return ZKActionQueue::endScriptOfAction(ZKLocalizedString("No script has been chosen.", "Application"));
    runScriptFile(path);
}

ZKUseOfDocuments ZKApplication::getUseOfDocuments(ZKAction* /*action*/) { return ZKUseOfDocuments::None; }

// False when no script runs.
bool ZKApplication::reportUnhandledScriptAction(ZKAction* action) {
    // Held across the alert, during which the script may end and the queue be let go elsewhere.
    const ZKRef<ZKActionQueue> queue = ZKActionQueue::getRunningQueue();
    if (!queue || !queue->isRunning())
        return false;
    // The values must follow the order of the buttons passed below, 0 for the first and 1 for the
    // second.
    enum { Continue, Stop };
    ZKString* message =
        ZKString::createWithFormatString(ZKLocalizedString("Action '%@' was not handled.", "Application"),
                                         action->getName() ? action->getName() : ""_zk);
    if (runAlertPanel(ZKLocalizedString("Scripting", "Application"), message,
                      ZKLocalizedString("Continue", "Application"), ZKLocalizedString("Stop", "Application")) == Stop)
        queue->fail(message);
    // True means that the user was told, whichever button was pressed. Continue leaves the queue
    // as it is, Stop makes it fail with the message.
    return true;
}
