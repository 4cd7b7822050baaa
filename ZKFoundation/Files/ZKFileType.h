#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

/// A kind of file: what people call it, its identifier, its extensions and its four-character codes. Types are
/// registered by those who own the format, and looked up by extension or code, on the main thread.
class ZKFileType : public ZKObject {
    ZK_OBJECT(ZKFileType, ZKObject)
public:
    /// Replaces a registered type that is equal.
    static void registerFileType(ZKFileType* type);
    static void registerFileTypes(ZKList* types);
    /// The case of letters counts only when two types differ in it.
    static ZKFileType* getFileTypeForExtension(ZKString* extension);
    static ZKFileType* getRegisteredFileTypeForFilePath(ZKFilePath* filePath);
    /// Never null: a file of no registered type gets a type of its own, called "Unknown".
    static ZKFileType* getFileTypeForFilePath(ZKFilePath* filePath);

    // -- Lists that hold types, or extensions and codes as text

    static ZKList* getFileTypesForList(ZKList* list);
    static ZKList* getExtensionsOfFileTypes(ZKList* types);
    static ZKString* getStringByDeletingTypeExtension(ZKString* name, ZKList* list);

    void setDescription(ZKString* description);
    ZKString* getDescription() const { return _description; }
    void setIdentifier(ZKString* identifier);
    ZKString* getIdentifier() const { return _identifier; }
    void addExtension(ZKString* extension);
    ZKList* getExtensions() const { return _extensions; }
    /// The last one that was added.
    ZKString* getExtension();
    void addHFSType(ZKString* hfsType);
    ZKList* getHFSTypes() const { return _hfsTypes; }

    void initObject() override;
    bool isEqual(ZKObject* object) override;

private:
    bool hasSingleExtensionIn(ZKFileType* other);

    ZKRef<ZKString> _description;
    ZKRef<ZKString> _identifier;
    ZKRef<ZKList> _extensions;
    ZKRef<ZKList> _hfsTypes;
};
