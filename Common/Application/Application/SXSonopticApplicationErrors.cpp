// What goes wrong, what reports say of it, and what is put off until an event has been handled.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKAudio/ZKAudio.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

ZKString* textOf(const char* text) { return ZKLocalizedString(text, "Application"); }

// storeErrorDescription writes under this key and getInfoDictionaryDescription reads it, possibly
// in a later run. Both must go through here to find the same entry.
ZKString* getAssertionKey() { return "ZKAssertionDescription"_zk; }

void stopTransport() {
    ZKAudioTimeManager* timeManager = ZKAudioTimeManager::getDefaultTimeManager();
    if (timeManager->isPlaying())
        timeManager->stop();
}

} // namespace

// -- Errors. What the user has done may still be saved.

void SXSonopticApplication::handleRunLoopException(ZKException* exception) {
    // These values follow the order of the buttons given to runAlertPanel: 0 is Ignore, 1 is Save
    // & Quit, 2 is Quit. Change the two together.
    enum { Ignore, SaveAndQuit, Quit };
    stopTransport();
    // An exception may come without a name or a reason; an empty text then takes its place in the
    // message.
    const auto getText = [](ZKString* text) { return text ? text : ZKString::getEmptyString(); };
    const ZKRef<ZKString> message = ZKString::createWithFormatString(
        textOf("Runloop exception %s, reason: %s"), getText(exception->getName()), getText(exception->getReason()));
    const int32_t answer =
        runAlertPanel(textOf("Internal Error"), message, textOf("Ignore"), textOf("Save & Quit"), textOf("Quit"));
    // Ignore leaves before any copies are kept and before ZKHandleFatalError, so the transport
    // having stopped is all that has changed.
    if (answer == Ignore)
        return;
    // Without a current document there is nothing to name in a save dialog, and the code goes on
    // as for Quit.
    if (answer == SaveAndQuit && getCurrentDocument())
        getCurrentDocument()->saveAs();
    ZKLog("%@", keepCopiesAndNameThem(message)); // there may be more songs than that one
    ZKHandleFatalError();
}

// Stops the transport and keeps copies before it asks anything, so the copies don't depend on the
// user's answer or on a save that works. Then it offers to save the current document, stores a
// description for the next report and ends in ZKHandleFatalError.
void SXSonopticApplication::handleFatalErrorMessage(ZKString* message) {
    static bool isSaving = false; // and has failed once more
    stopTransport();
    ZKString* warning = keepCopiesAndNameThem(ZKString::createWithFormatString(
        textOf("%@ detected in internal inconsistency and should be restarted to avoid data loss."), getTitle()));
    const ZKRef<SXArrangementDocument> document = getCurrentDocument();
    // If saving itself leads back here, the flag is still set, so the second alert has no save
    // button and the two can't call each other without end.
    const bool canSave = document && !isSaving;
    const int32_t answer =
        runAlertPanel(textOf("Fatal Error"), warning, textOf("Quit"), canSave ? textOf("Try to Save") : nullptr);
    if (canSave && answer == 1) {
        isSaving = true;
        // Clears the flag also when saveAs leaves by an exception.
        const ZKScopeExit end([] { isSaving = false; });
        document->saveAs();
    }
    // Must come before ZKHandleFatalError, or the next report would have nothing to tell of this
    // error.
    storeErrorDescription(warning);
    ZKHandleFatalError();
}

// For the next report of an error.
void SXSonopticApplication::storeErrorDescription(ZKString* message) {
    const ZKRef<ZKString> description = ZKNew<ZKString>();
    description->appendFormat("Error: %@\n", message);
    SXArrangementDocument* document = getCurrentDocument();
    // The list of last actions is added only if there is a current document with an undo manager;
    // the error line is written in any case.
    if (ZKUndoManager* undoManager = document ? document->getUndoManager() : nullptr)
        description->appendFormat("\nLast actions:\n%@", undoManager->getDebugDescription());
    storePreference(getAssertionKey(), description);
    // Saved at once, because handleFatalErrorMessage goes on to end the program and can't count on
    // a later save.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->save();
}

void SXSonopticApplication::handleLowResources(int32_t level) {
    Inherited::handleLowResources(level);
    // Only level 1 drops the drawing, and only that of the current view. The inherited method has
    // had its turn first, and isLowOnResources is asked afterwards whether the shortage still
    // holds.
    if (level == 1 && isLowOnResources(level) && getCurrentZoroView())
        getCurrentZoroView()->discardDrawing();
}

// -- After each event

void SXSonopticApplication::flushDeferredModelUpdates() { SXMelody::flushPendingUpdates(); }

// While notes are dragged in silence, what is out of sight waits until the button is released.
void SXSonopticApplication::afterEventProcessing() {
    SXZoroView* view = getCurrentZoroView();
    // Updates wait only if a drag is going on and nothing plays. During playback they are flushed
    // even in a drag, since then the notes are heard as they change.
    if (!view || !view->isDragging() || isPlaying())
        flushDeferredModelUpdates();
    updateSongClock();
    updateStandingTempo();
    // Comes after the flush, so changes the flush has just made are among those redrawn.
    if (view)
        view->invalidateChangedRepresentations();
    Inherited::afterEventProcessing();
}

// -- Reports

namespace {

void describeDevice(ZKAudioDevice* device, ZKString* report) {
    report->appendCString("Audio:\n\n");
    report->appendFormat("       %@\n", device->getDeviceName());
    report->appendFormat("       %f Hz\n", device->getSampleRate());
    report->appendFormat("       %i Samples\n", device->getBufferSize());
    report->appendFormat("       %i ins %i outs\n\n", device->getDeviceInputChannelCount(),
                         device->getDeviceOutputChannelCount());
}

// Splits the stored text at its line ends and indents each line by four spaces, to set it off from
// the rest of the report.
void describeLastError(ZKString* error, ZKString* report) {
    report->appendCString("Assertion:\n");
    for (ZKObject* line : *error->getComponentsSeparatedByString("\n"_zk))
        report->appendFormat("    %@\n", line);
}

void describeFiles(ZKList* paths, ZKString* report) {
    report->appendCString("\nRecenty opened files:\n");
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths)) {
        report->appendFormat("\n    %@:\n", path->getPosixPath());
        // The directory is tested first, since asking for a file on a disk that doesn't answer
        // could hold up the report. Such a file is still listed, without its size. Sizes are cut
        // to what %i can print: 3,000,000,000 bytes appear as 2147483647.
        if (ZKCanLookInto(path->getDirectory(), platform::shortWait) && path->isFile())
            report->appendFormat("    Size: %i bytes\n", ZKSaturate<int32_t>(path->getFileSize()));
    }
}

} // namespace

// Puts the report together from version, preference paths, audio device, last stored error and
// recent files. Parts that don't exist are left out. An exception ends the collecting, but what
// was written until then is returned with a note after it.
ZKString* SXSonopticApplication::getInfoDictionaryDescription() {
    const ZKRef<ZKString> report = ZKNew<ZKString>();
    try {
        if (ZKObject* version = getInfoDictionary()->getObjectForKey("ZKVersionInfo"_zk))
            report->appendFormat("Application:\n\n    %@\n\n", version);
        if (ZKFilePath* path = getPreferencesFilePath())
            report->appendFormat("Preferences File:\n\n    %@\n\n", path->getPosixPath());
        if (ZKString* path = getPreferencesRegistryPath())
            report->appendFormat("Preferences Registry Entry: %@\n", path);
        report->appendCString("\n");
        if (ZKAudioDevice* device = ZKAudioDevice::getCurrentDefaultDevice())
            describeDevice(device, report);
        ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
        if (auto* error = ZKCast<ZKString>(preferences ? preferences->getObjectForKey(getAssertionKey()) : nullptr))
            describeLastError(error, report);
        describeFiles(getRecentDocuments(), report);
    } catch (ZKException* exception) {
        report->appendCString("Error: Creating application bug report failed\n");
        if (exception->getReason())
            report->appendString(exception->getReason());
    }
    report->makeImmutable();
    // report is const and can't give up its own reference, so a second one is made and
    // autoreleased for the caller.
    return ZKRef(report).autorelease();
}

ZKString* SXSonopticApplication::getPreferencesDescription() { return Inherited::getPreferencesDescription(); }

// -- What the product is like

void SXSonopticApplication::storePreference(ZKString* key, ZKObject* value) {
    // Without default preferences the value is dropped and the caller isn't told.
    if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
        preferences->setObjectForKey(value, key);
}

int32_t SXSonopticApplication::getDefaultTrackCount() const { return 8; }

int32_t SXSonopticApplication::getMaximumTrackCount() const { return 999999; }

double SXSonopticApplication::getMaximumSampleRate() const { return 192000; }

int32_t SXSonopticApplication::getMaximumBitsPerSample() const { return 32; }
