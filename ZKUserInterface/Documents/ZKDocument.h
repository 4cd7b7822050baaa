#pragma once

#include "Platform/Clock.h"
#include "Platform/FileVersion.h"
#include "Platform/OwnFiles.h"
#include "ZKFoundation/Collections/ZKListOf.h"
#include "ZKUserInterface/Application/ZKResponder.h"

/// A piece of the user's work that lives in a file. It has windows, an undo history, and knows whether there is
/// something to save.
///
/// A subclass reads and writes the file and makes the windows. The application keeps the documents that are open.
class ZKDocument : public ZKResponder {
    ZK_OBJECT(ZKDocument, ZKResponder)
public:
    // -- What a subclass says

    /// Keeps the path with `setFilePath`, unless what it reads becomes a new document. False when the file is no such
    /// document; this one is then as it was.
    virtual bool readFromFile(ZKFilePath* path);
    /// False when it could not be written as a whole: the old file then still stands (see openFileForReplacing).
    virtual bool writeToFile(ZKFilePath* path);
    virtual void makeWindowControllers();
    virtual ZKFileType* getFileType();
    /// Those that the user can choose from.
    virtual ZKList* getFileTypes();
    virtual bool addsToRecentDocuments() { return true; }

    // -- Said by the application when it opens the document, before there are windows and when they are seen

    virtual void documentWillBeAdded() {}
    virtual void didShowWindows();

    // -- Its file

    ZKFilePath* getFilePath() const { return _filePath; }
    void setFilePath(ZKFilePath* path);
    /// Reads it, and knows from then on when somebody else has saved it.
    bool openFile(ZKFilePath* path);
    /// Where the user is asked to save it first. Null for no place in particular.
    virtual ZKFilePath* getProposedFilePath() { return _filePath; }
    /// Asks where to, when there is no file yet, and whether to go on where somebody else has saved it meanwhile, or
    /// the file is gone. False when the document has not been written; it then still belongs to the file that it had.
    virtual bool save();
    virtual bool saveAs();
    /// For when nobody can be asked: writes what is unsaved to a new file beside its own, or else among the user's
    /// documents or beside a file that it uses. Where these are missing, a copy would be hidden when their disk is
    /// back. Answers which, or null.
    virtual ZKFilePath* keepCopy();
    /// Those beside whose files a copy may hold up for good who writes it.
    static ZKRef<ZKList> findThoseOnLostDisks(ZKList* documents, platform::Milliseconds longestWait);
    /// What the document was called whose copy has that name (without the extension). Any other name is the answer
    /// itself.
    static ZKString* getNameBeforeCopy(ZKString* name);
    /// Tells the user where that is; null is for a copy that could not be kept.
    virtual ZKString* describeCopy(ZKFilePath* copy);
    /// For when no disk of the user's has room: keeps it among the temporary files.
    ZKFilePath* keepTemporaryCopy();
    /// The document itself, as it is, without a question.
    virtual bool writeCopyToFile(ZKFilePath* path) { return writeToFile(path); }
    /// Brings beside a copy that stays what it uses and what ends with the program. That may take longer than there is
    /// time.
    virtual void completeCopy(ZKFilePath*) {}
    /// Whether the file has something else than the document, or somebody has saved it since.
    bool canRevert();
    /// Asks the user, and reads the file again. False when he cancels it, or it fails.
    virtual bool revert();
    virtual void documentWillRevert();
    virtual void documentDidRevert();

    // -- Unsaved changes

    /// Lets everybody record what the user has just done, though it would be known for a change only later. Before he
    /// is asked about his changes, or takes one back.
    void gatherChanges();
    /// Of the notification that does it.
    static ZKString* getGatherChangesName();
    virtual bool isDocumentEdited();
    /// The same as far as it is known without a look at the disk.
    bool isKnownToBeEdited();
    /// Called after every event.
    virtual void updateEditedState();
    virtual void updateWindowsEditedState() {}
    /// Whether its file is another one than was read or written here, or gone.
    bool hasFileChanged() const;
    virtual bool isFileMissing() const;
    /// False when the user wants to keep it open. Null asks for the document as a whole.
    virtual bool shouldCloseDocument(ZKViewController* windowController);

    // -- Undo. The history is that of the editing context.

    virtual ZKUndoManager* getUndoManager() { return _undoManager; }
    virtual void clearUndoHistory();
    virtual void undo();
    /// Whether the user may undo and redo just now.
    virtual bool allowsUndo() { return true; }
    virtual void redo();
    /// Undo and redo work on the document whose window is the main window.
    virtual void windowDidBecomeMain();
    virtual void windowDidResignMain();

    // -- Its objects

    virtual void setDisplayGroup(ZKDisplayGroup* displayGroup);
    virtual ZKDisplayGroup* getDisplayGroup() { return _displayGroup; }
    virtual void setEditingContext(ZKEditingContext* context);
    ZKEditingContext* getEditingContext() override;

    // -- Windows

    ZKList* getWindowControllers() const { return _windowControllers; }
    virtual void addWindowController(ZKViewController* windowController);
    virtual void addWindowControllerAndOpen(ZKViewController* windowController);
    void removeWindowController(ZKViewController* windowController);
    /// With the last one the document itself closes.
    virtual void windowControllerDidClose(ZKViewController* windowController);
    virtual void showWindows();
    /// From a UI document, whose display group gets the objects.
    virtual bool openWindowWithRootObjects(ZKList* rootObjects, ZKString* uiName);
    virtual void closeWindows();
    virtual void closeDocument();

    /// Whether panels and scripts work on it while its window is in front, and not on what lies behind.
    virtual bool isWorkedOn() const { return true; }

    // -- As a responder

    ZKList* getPreviousResponders() override { return _windowControllers; }
    ZKResponder* getNextResponder() override;
    void breakResponderChain() override;
    void performAction(ZKAction* action) override;
    bool validateAction(ZKString* actionName) override;
    /// Whether the user is typing in one of its windows.
    bool isEditing() override;

    void releaseObjects() override;

protected:
    /// Writes what the file refers to, which may ask the user and take a while. The document still belongs to the file
    /// that it had. False when the new one can't be written without it.
    virtual bool writeReferredFiles(ZKFilePath* path) { return true; }
    /// False when the file was written without some of them: then there is still something to save.
    virtual bool areReferredFilesWritten() const { return true; }
    /// What `writeToFile` does after that, without a question.
    virtual bool writeFileItself(ZKFilePath* path) { return writeToFile(path); }
    /// The file whose unsaved changes a copy holds. Null when there is none yet.
    virtual ZKFilePath* getFilePathOfChanges() { return _filePath; }
    /// Keeps in mind who may read that file: a copy may have to be kept while its disk is away.
    void rememberRights();
    /// The paths of other files that it can't do without.
    virtual ZKList* getUsedFilePaths() { return ZKSharedList(); }
    /// For what the undo manager doesn't know. It holds until the document is saved, or read again.
    void setDiffersFromFile(bool differsFromFile) { _differsFromFile = differsFromFile; }
    static const ZKActionTable<ZKDocument>& getActions();

private:
    using FileVersion = std::optional<platform::FileVersion>; ///< nothing for no file

    /// Whether its disk doesn't answer. The user is told where its copy is then.
    bool isKeptFromLostDisk();
    bool saveToChosenFile();
    /// The user has agreed to replace that version.
    bool saveToFile(ZKFilePath* path, FileVersion replaced);
    std::string getFolderOfChanges();
    bool isKeptCopyThere() const;
    ZKFilePath* renewKeptCopy();
    ZKFilePath* keepCopyInFolder(ZKFilePath* folder, ZKFilePath* neighbour);
    ZKFilePath* createFileForCopy(ZKFilePath* folder, ZKFilePath* neighbour);
    static bool mayReplaceFile(ZKFilePath* path, FileVersion& replaced);
    bool isSavingDenied();
    void didSave();
    void reportFailure(const char* title, const char* message);
    void updateWindowTitles();
    void performUndoSteps(int32_t steps);
    bool canUndo();
    bool canRedo();

    ZKListOf<ZKViewController> _windowControllers;
    ZKRef<ZKFilePath> _filePath;
    FileVersion _fileVersion;     ///< as it was read or written
    platform::FileRights _rights; ///< of the file that it changes
    ZKRef<ZKUndoManager> _undoManager;
    ZKRef<ZKDisplayGroup> _displayGroup;
    bool _isEdited = false;
    ZKRef<ZKFilePath> _keptCopy;   ///< of changes that were saved while its disk didn't answer
    FileVersion _keptCopyVersion;  ///< as it was written
    bool _differsFromFile = false; ///< whatever the undo manager knows
};
