/*
 * Keeps the list of appearances and the current one, and switches between them. The list is filled
 * on demand by buildRegistry: first the built-in classes, then the folders found in the
 * application's resources. The current appearance is picked by the title in the preferences, with
 * a fixed identifier to fall back on, and a change of that setting leads through
 * handleNotification to setCurrentAppearance. Lookups take the first match, so the order of
 * registration counts.
 */
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/System/ZKSetting.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Appearances/ZKMetalAppearance.h"
#include "ZKUserInterface/Appearances/ZKWindowsAppearance.h"
#include "ZKUserInterface/Application/ZKApplication.h"

namespace {

// The setting holds an appearance's title, not its identifier, so renaming an appearance loses the
// user's choice.
constexpr const char* titlePreference = "ZKAppearanceTitle";

struct Registry {
    ZKRef<ZKList> appearances = ZKNew<ZKList>();
    // A plain pointer that keeps nothing alive; the appearance has to be held elsewhere, as by the
    // list above.
    ZKAppearance* current = nullptr;
    bool hasClasses = false;
    bool hasFolders = false;
};

// Allocated and never deleted, so no destructor runs for it while the process ends.
// releaseRegistry empties it instead.
Registry& getRegistry() {
    static Registry& registry = *new Registry;
    return registry;
}

void releaseRegistry(void*) {
    // The current appearance resigns while the list still holds it. The assignment after that also
    // clears both flags, so a later lookup would build the registry anew.
    if (getRegistry().current)
        getRegistry().current->resignCurrent();
    getRegistry() = {};
}

ZKAppearance* makeAppearance(std::string_view classname) {
    const ZKClassTable* table = ZKClassTable::find(classname);
    // The subclass test is what makes the static_cast below valid, since the class name comes from
    // a file. An unknown class or one without a factory gives null too.
    if (!table || !table->isSubclassOf(*ZKTableOfClass<ZKAppearance>) || !table->getFactory())
        return nullptr;
    ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(table->getFactory()());
    object->init();
    // The result is autoreleased, so the caller must register it to keep it.
    return static_cast<ZKAppearance*>(object.autorelease());
}

// One that cannot be read does not keep the others away.
void loadFolder(ZKFilePath* folder) {
    ZKFilePath* path = folder->getPathToFileWithNameAndType("Info"_zk, "plist"_zk);
    ZKDictionary* info = path && path->isFile() ? ZKDictionary::createWithContentsOfFile(path) : nullptr;
    ZKString* classname = info ? info->getObjectForKey<ZKString>("classname"_zk) : nullptr;
    ZKAppearance* appearance = classname ? makeAppearance(classname->getUTF8String()) : nullptr;
    if (!appearance)
        return;
    try {
        // Loads before registering, so an appearance whose description throws never enters the
        // list. A folder without a usable class name was passed over above without an alert.
        appearance->loadDescription(path);
        ZKAppearance::registerAppearance(appearance);
    } catch (ZKException* exception) {
        ZKAppearance::showAlert(
            "Appearance"_zk,
            ZKString::createWithFormatString(ZKLocalizedString("Cannot load %s: %s (%s)", "Application"),
                                             folder->getPosixPath(), exception->getReason(), exception->getName()));
    }
}

// The folders come with the application, which may be made after the first control.
void buildRegistry() {
    // The flag is set before the work starts, so a call that comes back here during registration
    // does not register the classes twice.
    if (!std::exchange(getRegistry().hasClasses, true)) {
        ZKAppearance::registerAppearance(ZKNew<ZKAppearance>());
        ZKAppearance::registerAppearance(ZKNew<ZKMetalAppearance>());
        ZKAppearance::registerAppearance(ZKNew<ZKWindowsAppearance>());
    }
    // The application is tested first: without one the flag stays false, and a later call tries
    // the folders again.
    if (ZKApplication::getApplication() && !std::exchange(getRegistry().hasFolders, true))
        for (ZKFilePath* folder : ZKEach<ZKFilePath>(ZKAppearance::getAppearanceFolders()))
            loadFolder(folder);
}

// Gives null if there are no preferences, no title is stored or no registered appearance bears it;
// the callers then fall back or leave things as they are.
ZKAppearance* findPreferredAppearance() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* title =
        preferences
            ? ZKCast<ZKString>(preferences->getObjectForKey(ZKString::createStaticWithConstCString(titlePreference)))
            : nullptr;
    for (ZKAppearance* appearance : ZKEach<ZKAppearance>(getRegistry().appearances))
        if (title && appearance->getTitle()->isEqual(title))
            return appearance;
    return nullptr;
}

} // namespace

// Chooses on first use and keeps the choice until setCurrentAppearance replaces it or the registry
// is released.
ZKAppearance* ZKAppearance::getCurrentAppearance() {
    Registry& registry = getRegistry();
    if (!registry.current) {
        buildRegistry();
        registry.current = findPreferredAppearance();
        if (!registry.current)
            registry.current = getAppearanceWithIdentifier("WindowsAppearance"_zk);
    }
    return registry.current;
}

// The old appearance resigns before the new one takes over, and current is set before the
// notification, so observers who ask for it get the new one. Null clears the choice without a
// notification, and the next getCurrentAppearance chooses again.
void ZKAppearance::setCurrentAppearance(ZKAppearance* appearance) {
    Registry& registry = getRegistry();
    if (registry.current && registry.current != appearance)
        registry.current->resignCurrent();
    if (appearance)
        appearance->becomeCurrent();
    registry.current = appearance;
    if (appearance)
        ZKNotificationCenter::getDefaultCenter()->postNotification("ZKAppearanceChangedNotification"_zk, appearance);
}

// A miss logs the identifiers on hand and returns null.
ZKAppearance* ZKAppearance::getAppearanceWithIdentifier(ZKString* identifier) {
    buildRegistry();
    for (ZKAppearance* appearance : ZKEach<ZKAppearance>(getRegistry().appearances))
        if (appearance->getIdentifier()->isEqual(identifier))
            return appearance;
    ZKLog("Appearance with identifer %s not found. Available idnetifiers are:", identifier);
    for (ZKAppearance* appearance : ZKEach<ZKAppearance>(getRegistry().appearances))
        ZKLog("%s", appearance->getIdentifier());
    return nullptr;
}

void ZKAppearance::showAlert(ZKString* title, ZKString* message) {
    ZKApplication* application = ZKApplication::getApplication();
    // The message goes to the log if there is no application or the panel returns a negative
    // result.
    if (!application || application->runAlertPanel(title, message) < 0)
        ZKLog("%s", message);
}

ZKList* ZKAppearance::getRegisteredAppearances() {
    buildRegistry();
    // This is the registry's own list, not a copy, so a change to it changes what lookups find.
    return getRegistry().appearances;
}

void ZKAppearance::registerAppearance(ZKAppearance* appearance) {
    ZKList* appearances = getRegistry().appearances;
    // Has to be tested before the object is added, so that the exit handler and the observer are
    // set up with the first appearance alone. Duplicates are not checked for.
    if (appearances->getCount() == 0) {
        ZKTask::getCurrentTask()->addExitHandler(releaseRegistry, nullptr);
        ZKNotificationCenter::getDefaultCenter()->addObserver(appearance, ZKGetSettingDidChangeName());
    }
    appearances->addObject(appearance);
}

// Only the first registered appearance hears of the preferences, for all of them.
void ZKAppearance::handleNotification(ZKNotification* notification) {
    if (!notification->getName()->isEqual(ZKGetSettingDidChangeName()) ||
        !ZKIsChangeOfSetting(notification, titlePreference))
        return;
    // A title that matches nothing leaves the current appearance in place.
    if (ZKAppearance* appearance = findPreferredAppearance())
        setCurrentAppearance(appearance);
}

// -- Folders

ZKList* ZKAppearance::getResourcePaths() {
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    ZKApplication* application = ZKApplication::getApplication();
    if (ZKFilePath* resources = application ? application->getResourceArchive() : nullptr)
        paths->addObject(resources);
    return paths.autorelease();
}

// Looks one level deep in each resource path and takes the directories whose extension is that of
// getFileType.
ZKList* ZKAppearance::getAppearanceFolders() {
    ZKRef<ZKList> folders = ZKNew<ZKList>();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(getResourcePaths()))
        for (ZKFilePath* folder : ZKEach<ZKFilePath>(path->isDirectory() ? path->getDirectoryContent() : nullptr))
            if (folder->isDirectory() && folder->getPosixPath() &&
                folder->getPosixPath()->hasPathExtension(getFileType()->getExtension()))
                folders->addObject(folder);
    return folders.autorelease();
}

ZKFileType* ZKAppearance::getFileType() {
    // Built and registered with the first call; later calls return the same object.
    static ZKFileType* const type = [] {
        ZKFileType* appearances = ZKNewFileType("ZK Appearance"_zk, "com.corvane.appearance"_zk, {"appearance"_zk});
        ZKFileType::registerFileType(appearances);
        return appearances;
    }();
    return type;
}
