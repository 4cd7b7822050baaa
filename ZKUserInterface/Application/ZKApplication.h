#pragma once

#include "ZKFoundation/Values/ZKGeometry.h"
#include "ZKUserInterface/Application/ZKResponder.h"

#include <functional>
#include <memory>
#include <string>
#include <vector>

class ZKProvisionalCopies;
struct ZKFileQuestion;

namespace platform {
struct InputEvent;
}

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
    /// Called once, when the classes, the preferences and the resources are there. Subclasses call the inherited one.
    virtual void launch();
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
    void performAction(ZKAction* action) override;
    /// Modules may add actions of the whole application.
    static ZKActionTable<ZKApplication>& getActions();
    bool validateAction(ZKString* actionName) override;
    void handleNotification(ZKNotification* notification) override;
    /// Whether a key has travelled up to the application, which means that nobody took it.
    bool hasKeyEventArrived() const { return _hasKeyEventArrived; }
    void clearKeyEventArrived() { _hasKeyEventArrived = false; }
    void keyEventDidArrive() { _hasKeyEventArrived = true; }

    /// Called after every event, before the windows are drawn.
    virtual void afterEventProcessing() {}
    /// Draws what has changed in the windows.
    virtual void updateWindows();
    /// Called when the user's action is over: closes it for undo, and shows in menus and titles what it has changed.
    virtual void processPendingUpdates();

    // -- The end

    /// Asks for unsaved documents first, and does not return unless the user changes his mind.
    virtual void terminate();
    /// For when nobody can be asked any more: keeps copies of what is unsaved, and ends the process.
    void terminateWithoutUser();
    /// Tells everybody that the process ends, and keeps the preferences and the places of windows.
    void prepareToTerminate();
    /// The copy is null where it could not be kept.
    using TellOfCopy = std::function<void(ZKString* sentence, ZKFilePath* copy)>;
    /// Of what is unsaved. Answers a text for each, which says where it is. Each is told as soon as its copy lies
    /// there: the next one may take more time than is left.
    ZKList* keepCopies(const TellOfCopy& tell = [](ZKString*, ZKFilePath*) {});
    /// Those that are there for a while only, in case the process is killed.
    ZKProvisionalCopies* getProvisionalCopies() const { return _provisionalCopies.get(); }
    /// For an error after which the process ends, before anybody is asked: he may lose what is unsaved by his answer.
    /// The copies are named below the message.
    ZKString* keepCopiesAndNameThem(ZKString* message);
    /// The fatal error of ZKError.
    virtual void reportFatalError(ZKString* message);
    /// Told of an exception that nobody caught while an event was handled or a window drawn.
    virtual void reportRunLoopError(ZKException* exception);
    /// The reason may be null.
    virtual void reportOutOfMemory(ZKString* reason);

    // -- While the user has to wait; calls nest, and a ZKBusyCursor pairs them

    virtual void beginBusyCursor();
    virtual void endBusyCursor();
    bool isBusy() const { return _busyCursorCount > 0; }

    // -- The main menu. A product that has one answers the items that are kept up to date here.

    ZKMenu* getMainMenu() const;
    virtual ZKMenuItem* getOpenRecentMenuItem() { return nullptr; }
    virtual ZKMenuItem* getUndoMenuItem() { return nullptr; }
    virtual ZKMenuItem* getRedoMenuItem() { return nullptr; }
    virtual ZKMenuItem* getUndoHistoryMenuItem() { return nullptr; }
    /// The separator after which the windows stand.
    virtual ZKMenuItem* getWindowMenuItem() { return nullptr; }
    virtual void updateUndoMenuItems();
    virtual void updateOpenRecentMenu();
    virtual void updateWindowMenu();
    virtual void noteRecentDocument(ZKFilePath* path);
    /// ZKFilePaths, the last one first.
    ZKList* getRecentDocuments();
    virtual void popUpOpenRecentMenu();
    void clearRecentDocuments();

    // -- Scripts

    virtual void addScriptingMenu();
    virtual void removeScriptingMenu();
    /// Shows the menu to those who have switched it on.
    void updateScriptingMenu();
    /// Lets the user choose one.
    virtual void openScript();
    /// See ZKActionQueue. What "Batch.xml" logs is in "Batch.log.txt" beside it.
    virtual void runActionScript(ZKFilePath* filePath);
    /// The same for the user, who is told what is wrong with it. Answers whether it could run.
    bool runScriptFile(ZKFilePath* path);
    /// Raises ScriptingException when it can't now.
    virtual void scriptWillBegin() {}
    /// What it has set for itself holds no longer.
    virtual void scriptDidEnd() {}
    /// Whether the script waits until the user has closed it.
    virtual bool isLeftToUserByScript(const ZKDocument* /*document*/) { return false; }
    /// What an action of a script does with documents.
    virtual ZKUseOfDocuments getUseOfDocuments(ZKAction* action);

    // -- Documents, in the order in which they were opened

    ZKList* getDocuments() const { return _documents; }
    ZKList* getPreviousResponders() override { return _documents; }
    /// That of the main window, or null.
    ZKDocument* getKeyDocument() const;
    /// The product's; null when it has no documents.
    virtual ZKDocument* createNewDocument();
    virtual ZKDocument* createDocumentOfType(ZKFileType* type) { return createNewDocument(); }
    /// Null when it can't be read.
    virtual ZKDocument* createDocumentFromFile(ZKFilePath* path);
    virtual ZKDocument* getDocumentForFilePath(ZKFilePath* path);
    virtual void newDocument();
    virtual bool openDocumentWithFilePath(ZKFilePath* path);
    /// Lets the user choose some.
    virtual void chooseAndOpenDocuments();
    /// Opens the document's windows.
    void addDocument(ZKDocument* document);
    void removeDocument(ZKDocument* document);

    // -- Windows from UI documents that show objects of the model. A subclass may know one where no name is given.

    /// Shows the objects that the qualifier finds, or that of the UI document. There is no document behind it.
    virtual bool openWindowWithQualifier(ZKQualifier* qualifier, ZKString* uiName);
    /// The same in a new document. Without a class description the UI document says which objects it is for.
    virtual bool openDocumentWithQualifier(ZKClassDescription* description, ZKQualifier* qualifier, ZKString* uiName);
    virtual bool openDocument(ZKClassDescription* description, ZKQualifier* qualifier) {
        return openDocumentWithQualifier(description, qualifier, nullptr);
    }
    /// Null when there is none.
    virtual ZKDocument* openDocumentWithRootObjects(ZKList* rootObjects, ZKString* uiName);

    static ZKFileType* getHTMLFileType();
    static ZKFileType* getXMLFileType();
    static ZKFileType* getTextFileType();

    // -- What documents ask the user

    enum SaveAnswer : int32_t { Save = 0, CancelSaving = 1, Discard = 2 };
    virtual int32_t askSaveChanges(ZKDocument* document);
    enum RevertAnswer : int32_t { Revert = 0, CancelReverting = 1, NothingToRevert = 2 };
    virtual int32_t askRevert(ZKDocument* document);
    enum QuitAnswer : int32_t { ShowDocuments = 0, CancelQuitting = 1, QuitAnyway = 2 };
    virtual int32_t askQuit();

    // -- The window about the program

    virtual void showInfoPanel();
    /// What reports say of the application.
    virtual ZKString* getInfoDictionaryDescription();
    virtual ZKString* getPreferencesDescription();
    void hideInfoPanel();

    // -- Whether there is a newer version. A product that has none says no address.

    virtual ZKURL* getVersionInfoAddress() { return nullptr; }
    virtual ZKDictionary* getVersionInfo();
    virtual ZKURL* getVersionInfoURL(ZKString* key);
    virtual void checkForNewerVersion();

    // -- Icons, and the designer

    virtual ZKImage* getIconForClass(ZKClassDescription* description);
    virtual ZKImage* getIconForObject(ZKObject* object);
    /// Whether changes of views are recorded for undo.
    virtual bool isEditingUserInterface() { return false; }
    /// For tests of what happens then: every event raises an exception.
    void raiseTestExceptionInEvents() { _raiseTestExceptionInEvents = true; }
    bool raisesTestExceptionInEvents() const { return _raiseTestExceptionInEvents; }

    // -- Windows

    /// From the front to the back.
    ZKList* getWindows();
    virtual ZKList* getRootViews();
    /// The one with exactly that frame, or null. One may be left out.
    static ZKWindow* findWindowWithFrame(ZKRect frame, const ZKWindow* exception = nullptr);
    /// The key window gets keys and actions first. The main window is the document window that panels work on.
    ZKWindow* getKeyWindow() const { return _keyWindow; }
    ZKWindow* getMainWindow() const { return _mainWindow; }
    /// That of the document which the user has used last: Help, say, may be the main window since. Null without one.
    ZKWindow* findDocumentWindow() const;
    /// A panel that is opened works on the same document as before.
    void setKeyWindow(ZKWindow* window);
    /// Where the keyboard is now. A panel works on a document that is seen with it, if there is any.
    void userDidGoTo(ZKWindow* window);
    /// By a click or a key.
    void userDidUse(ZKWindow* window);
    /// Whether something goes on that would end with another main window. The other one waits until somebody uses it:
    /// it may have got the keyboard from a pointer that passed by, or from going to another workspace.
    virtual bool keepsMainWindow(ZKWindow* /*other*/) { return false; }
    void setMainWindow(ZKWindow* window);
    void windowDidClose(ZKWindow* window);
    /// Whom actions go to: the first responder of the key window, or what comes next to it.
    ZKResponder* getActionTarget();

    // -- Waiting for the user's answer

    /// Returns when somebody has called `stopModal`, with the code that it was given. Until then the other windows do
    /// not hear the pointer.
    int32_t runModalForWindow(ZKWindow* window);
    void stopModal(int32_t code);
    void abortModal() { stopModal(0); }
    static constexpr int32_t noAnswer = -1;
    /// For one that closes: whatever it has asked ends without an answer.
    void endQuestionsOfHostedEditor(const ZKRootView* editor);
    /// The innermost one, or null.
    ZKWindow* getModalWindow() const;

    /// Shows a message until a button is pressed, and answers which: 0, 1 or 2, or `noAnswer` when it can't be shown or
    /// nobody answers any more. Without a title it is the application's; the first button is "OK" unless it has another
    /// title.
    int32_t runAlertPanel(ZKString* title, ZKString* message, ZKString* firstButton = nullptr,
                          ZKString* secondButton = nullptr, ZKString* thirdButton = nullptr);
    /// The same for a message that comes up by itself, such as one about the sound card. Whoever stands at a MIDI desk
    /// may do more there before he answers, which is another step of undo than what he did before.
    int32_t runUnexpectedAlertPanel(ZKString* title, ZKString* message, ZKString* firstButton = nullptr,
                                    ZKString* secondButton = nullptr);
    /// Lets the user choose files, or a folder. The types are ZKFileTypes, or texts that name one; null stands for any.
    /// The answer is empty when he chooses nothing.
    ZKList* runOpenPanel(ZKFilePath* directory, ZKList* fileTypes, bool choosesDirectory, bool allowsMultipleFiles);
    /// Lets him name a file to write. Null when he doesn't.
    ZKFilePath* runSavePanel(ZKFilePath* path, ZKList* fileTypes);

    // Whatever asks the user, or shows him how far its work is, goes on later with what it knows now. Until then no
    // other window may be closed, clicked or given anything, and pending updates wait.

    bool isRunningModally() const { return !_modalActivities.empty(); }
    /// The window is that which the user has to do with, or null.
    void beginModalActivity(ZKWindow* window = nullptr);
    void endModalActivity(ZKWindow* window = nullptr);
    /// That of the innermost activity; null when it has none, or nothing runs.
    ZKWindow* getActivityWindow() const { return isRunningModally() ? _modalActivities.back().get() : nullptr; }
    /// Whether the user may do something to that window now.
    bool hearsUser(ZKWindow* window) const;
    /// True for what the user does to another window meanwhile.
    bool keepsInputFromWindow(ZKWindow* window, const platform::InputEvent& input);
    /// While one is on screen, menus have nobody to send their actions to.
    bool isShowingAlert() const { return _alertDepth > 0; }

    // -- The machine

    /// The key's state at this moment, whatever events are waiting.
    static bool isEscapeKeyDown();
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
    std::vector<std::string> askForFiles(const ZKFileQuestion& question);
    ZKDocument* getDocumentAtIndex(int32_t index) const;
    ZKDocument* createDocumentWithWindow(ZKClassDescription* description, ZKString* uiName);
    void loadRecentDocuments();
    bool reportUnhandledScriptAction(ZKAction* action);
    void showAlertOfNotification(ZKDictionary* userInfo);
    void showLaunchProgress(ZKDictionary* userInfo);
    /// It would cover what a step of the start asks, and comes back with the next step.
    void hideLaunchProgress();
    bool reviewDocuments();
    void saveWindowGeometries();
    ZKWindow* findMainWindowFor(const ZKWindow* panel);

    struct ModalLoop;
    static void endModalLoop(ModalLoop& loop, int32_t result);

    ZKRef<ZKWindow> _keyWindow;
    ZKRef<ZKWindow> _mainWindow;
    std::vector<ModalLoop*> _modalLoops;           ///< the innermost last
    std::vector<ZKRef<ZKWindow>> _modalActivities; ///< the innermost last
    int32_t _alertDepth = 0;
    bool _hasKeyEventArrived = false;
    bool _raiseTestExceptionInEvents = false;
    int32_t _busyCursorCount = 0;
    ZKRef<ZKMenu> _mainMenu;
    ZKRef<ZKMenuItem> _scriptingMenuItem;
    ZKRef<ZKObject> _lastUndoFrame;
    ZKRef<ZKList> _documents;
    std::unique_ptr<ZKProvisionalCopies> _provisionalCopies;
    ZKRef<ZKList> _recentDocuments; ///< null until they are first asked for
    ZKRef<ZKWindow> _infoPanel;
    ZKRef<ZKList> _resourceDirectories;
    ZKRef<ZKList> _resourceFiles; ///< made at the first search
    ZKRef<ZKFilePath> _preferencesFilePath;
};
