#pragma once

#include "ZKFoundation/Archives/ZKKeyValueUnarchiver.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <unordered_set>

class ZKUIDesignerDoc;

/// Loads windows, views, controls and what binds them together from a UI document: a keyed archive, "Mixer.zkui".
///
/// Names in the document stand for objects: the name table says which of them are there already, above all the
/// document's owner under "Files Owner". After the load it holds every object that has a name. A loader serves one
/// load.
class ZKUIDLoader : public ZKObject, public ZKKeyValueUnarchiverDelegate {
    ZK_OBJECT(ZKUIDLoader, ZKObject)
public:
    // -- Documents by name

    /// A folder, or the root of a packed one. The last one is searched first, the application's resources last.
    static void addResourceSearchPath(ZKFilePath* path);
    /// Null, with a line in the log, when there is none.
    static ZKFilePath* findUserInterfacePath(ZKString* name);
    /// False when there is no such document, or it can't be loaded.
    static bool loadUserInterface(ZKString* name, ZKDictionary* nameTable);
    static bool loadUserInterfaceWithOwner(ZKString* name, ZKObject* owner);
    /// The document as plain values, without making its objects.
    static ZKDictionary* getUserInterfaceDictionary(ZKString* name);
    static ZKObject* getUserInterfaceValueForKey(ZKString* name, ZKString* key);

    // -- What a load has brought. The owner may be null: it is asked first.

    static ZKList* getLoadedObjectsOfClass(ZKDictionary* nameTable, ZKString* classname);
    static ZKDisplayGroup* findDisplayGroup(ZKObject* owner, ZKDictionary* nameTable);
    static ZKWindow* findWindow(ZKObject* owner, ZKDictionary* nameTable);
    /// Display groups that have one already keep it.
    static void setEditingContextOfDisplayGroups(ZKEditingContext* context, ZKDictionary* nameTable);

    // -- One load

    bool loadUserInterfaceFromPath(ZKFilePath* path, ZKDictionary* nameTable);
    /// Tells the owner that it has a window of its own.
    void setControlsWindow(bool controlsWindow) { _controlsWindow = controlsWindow; }
    ZKUIDesignerDoc* getDocument() const { return _document; }
    /// "Mixer" for "Mixer.zkui".
    ZKString* getDocumentName() const { return _documentName; }

    ZKObject* createObjectForEntry(ZKKeyValueUnarchiver* unarchiver, ZKDictionary* entry) override;
    bool shouldDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object) override;
    void didDecodeObject(ZKKeyValueUnarchiver* unarchiver, ZKObject* object, ZKDictionary* entry) override;

private:
    ZKUIDesignerDoc* decodeDocument(ZKKeyValueUnarchiver* unarchiver, ZKFilePath* path);
    void enterNamedObjects();
    void connectObjects();
    void discardObjects(ZKList* objects);

    ZKRef<ZKUIDesignerDoc> _document;
    ZKRef<ZKString> _documentName;
    ZKRef<ZKDictionary> _nameTable;
    ZKRef<ZKDictionary> _namedObjects;              ///< what the document has named so far
    std::unordered_set<ZKObject*> _callersObjects;  ///< filled from the document, but not made for it
    std::unordered_set<ZKObject*> _finishedObjects; ///< shared ones, which stay as they are
    bool _controlsWindow = false;
};
