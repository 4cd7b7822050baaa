#pragma once

#include "ZKUserInterface/Application/ZKResponder.h"

#include <optional>

/// The one application of the process, at the end of the responder chain. It knows where the resources and the user's
/// preferences are, hands actions and events to the window in front, and shows what an event has changed.
///
/// Each product has a subclass, which says what the product is called and what it registers.
class ZKApplication : public ZKResponder {
    ZK_OBJECT(ZKApplication, ZKResponder)
public:
    /// The first one that was made, null before and after.
    static ZKApplication* getApplication();

    ZKApplication();
    ~ZKApplication() override;
    void initObject() override;
    void releaseObjects() override;

    // -- What the product says of itself

    virtual void registerClasses() {}
    /// Called once, when the classes, the preferences and the resources are there.
    virtual void launch() {}
    virtual ZKString* getCreatorTypeString();
    virtual ZKList* getDocumentFileTypes();
    virtual ZKDictionary* getInfoDictionary();
    ZKString* getTitle();
    ZKString* getVersionString();

    // -- Events and actions

    /// To the window that has the keyboard, or else to the application itself.
    virtual void sendAction(ZKAction* action);
    virtual void sendEvent(ZKEvent* event);
    void handleEvent(ZKEvent* event) override;
    /// Whether a key has travelled up to the application, which means that nobody took it.
    bool hasKeyEventArrived() const { return _hasKeyEventArrived; }
    void clearKeyEventArrived() { _hasKeyEventArrived = false; }

    /// Called after every event, before the windows are drawn.
    virtual void afterEventProcessing() {}
    /// Draws what has changed in the windows.
    virtual void updateWindows() {}
    /// Called when the user's action is over.
    virtual void processPendingUpdates() {}

    /// While an alert, a file panel or something else waits for the user, pending updates wait too.
    bool isRunningModally() const { return _modalDepth > 0; }
    void beginModalActivity() { ++_modalDepth; }
    void endModalActivity() { --_modalDepth; }

    // -- The machine

    /// Told when memory is short.
    virtual void handleLowResources(int32_t kind) {}
    bool isLowOnResources(int32_t kind);
    /// The program, or the library that a host has loaded.
    virtual ZKFilePath* getExecutablePath();
    virtual ZKFilePath* getApplicationDirectory();

    // -- Resources. A folder "Resources" beside the program comes before the packet that the program carries.

    /// The bytes of that packet, for the first look at the resources.
    static void setResourcePacket(ZKData* packet);
    virtual ZKFilePath* getResourceArchive();
    /// Whether or not it exists; null without resources.
    virtual ZKFilePath* getLocalizationDirectory(ZKString* localeName);
    /// Types may be given as names; null stands for any.
    virtual ZKFilePath* findResource(ZKString* name, ZKObject* type);
    virtual ZKFilePath* findResourceOfTypes(ZKString* name, ZKList* types);
    virtual ZKFilePath* findResourceFile(ZKString* name, ZKList* types);
    /// One file a name, that in the user's language if there is one.
    virtual ZKList* getResourcesOfTypes(ZKList* types);
    virtual ZKDictionary* collectResources(ZKList* types, ZKFilePath* folder, ZKList* localeNames);
    /// Further folders, which are searched first.
    void addResourceDirectory(ZKFilePath* folder);
    void removeResourceDirectory(ZKFilePath* folder);
    /// The path itself, or the nearest folder around it, that is called "Resources".
    virtual ZKFilePath* findResourcesFolder(ZKFilePath* path);

    // "Info.plist" may have a variant for this platform beside it, "Info_W32.plist".
    virtual ZKString* getPlatformVariantName(ZKString* name);
    ZKString* getPlatformVariantFileName(ZKString* fileName);
    ZKFilePath* getPlatformVariantPath(ZKFilePath* path);

    virtual ZKDictionary* getDefaultLocaleDictionary();

    // -- Where the preferences are

    virtual ZKString* getPreferencesRegistryPath();
    /// A folder that the user has chosen for them, or null.
    virtual ZKString* getPreferencesDirectory();
    virtual ZKFilePath* getPreferencesFilePath();

private:
    ZKString* getInfoString(ZKString* key);
    ZKFilePath* openResourcePacket();
    ZKList* getResourceFiles();
    ZKFilePath* findPreferencesFile();

    int32_t _modalDepth = 0;
    bool _hasKeyEventArrived = false;
    ZKRef<ZKList> _resourceDirectories;
    ZKRef<ZKList> _resourceFiles; ///< made at the first search
    ZKRef<ZKFilePath> _preferencesFilePath;
};
