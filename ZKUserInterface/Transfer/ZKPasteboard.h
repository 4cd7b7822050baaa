#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

#include <memory>

namespace platform {
class TransferData;
}

/// What is copied, or dragged: the same thing under one or more types, for us and for other programs.
///
/// The type "ZKStringPboardType" is text and "ZKPosixPathPboardType" a list of files, to every program of the desktop.
/// Objects of all other types travel as archives, which only programs of this system read. What is written "in process"
/// is never offered to others.
///
/// Whoever writes calls `clearContents` first; without it nothing is written.
class ZKPasteboard : public ZKObject {
    ZK_OBJECT(ZKPasteboard, ZKObject)
public:
    /// Made when it is first asked for. All but the drag pasteboard write to the desktop's clipboard.
    static ZKPasteboard* pasteboardWithName(ZKString* name);
    static ZKPasteboard* getGeneralPasteboard();
    static ZKPasteboard* getDragPasteboard();

    // -- Writing

    void clearContents();
    /// Only the first one is kept.
    void setDatasForType(ZKList* datas, ZKString* type, bool inProcess = false);
    void setDataForType(ZKData* data, ZKString* type, bool inProcess = false);
    void setObjectsForType(ZKList* objects, ZKString* type, bool inProcess = false);
    void setObjectForType(ZKObject* object, ZKString* type, bool inProcess = false);
    /// The very object, for readers in this process. It is kept until the next `clearContents`.
    void setObjectReferenceForType(ZKObject* object, ZKString* type);

    // -- Reading. Lists are null, never empty.

    ZKList* getDatasForType(ZKString* type);
    ZKData* getDataForType(ZKString* type);
    ZKList* getObjectsForType(ZKString* type);
    ZKObject* getObjectForType(ZKString* type);
    /// ZKFilePaths of the type "ZKPosixPathPboardType", also where somebody has written them as texts.
    ZKList* getFilePaths();
    ZKObject* getObjectReferenceForType(ZKString* type);
    ZKList* getTypes();
    /// The first of the list that is there, or null.
    ZKString* getAvailableTypeFromList(ZKList* list);

    // -- Objects of a model: within an editing context the very objects, beyond it their global ids

    void setModelObjects(ZKList* objects, ZKEditingContext* context);
    /// The class may be null.
    bool canReadModelObjects(ZKEditingContext* context, ZKClassDescription* description);
    /// All of them, or null.
    ZKList* getModelObjects(ZKEditingContext* context, ZKClassDescription* description);
    void writeGlobalIDsFile(ZKList* objects);

    // -- How objects of a type become bytes

    static void registerCoderForType(ZKPasteboardCoder* coder, ZKString* type);
    static ZKPasteboardCoder* getCoderForType(ZKString* type);

    // -- What goes to the desktop and comes from there

    /// Null until the first `clearContents`.
    platform::TransferData* getWrittenData() const { return _writtenData.get(); }
    std::shared_ptr<const platform::TransferData> getSourceData() const;
    /// What the user drags, in place of the clipboard.
    void setSourceData(std::shared_ptr<const platform::TransferData> data);

    void initObject() override;

private:
    void publish();

    std::shared_ptr<const platform::TransferData> _sourceData;
    std::shared_ptr<platform::TransferData> _writtenData;
    ZKRef<ZKDictionary> _inProcessData;
    ZKRef<ZKDictionary> _objectReferences;
};
