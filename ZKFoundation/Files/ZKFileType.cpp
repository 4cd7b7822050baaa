/*
 * Finds the type of a file by its extension or by a four-character HFS code, and decides when two
 * types count as the same. Registered types lie in one registry for the whole process, whose
 * lookup tables are dropped at a change and made again at the next search. Types report their own
 * changes to it, so extensions may be added before or after registering. A path with an extension
 * that nobody registered gets a new type made for it.
 */
#include "ZKFoundation/Files/ZKFileType.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>

ZK_DESCRIBE(ZKFileType);

namespace {

// Every registered type, and where to find it. The tables are made when somebody looks something up.
class Registry {
public:
    static Registry& get() {
        // Made at the first call and not deleted, so types can still be looked up while other
        // static objects are being destroyed.
        static Registry* const registry = new Registry; // for the life of the process
        return *registry;
    }

    void add(ZKFileType* type) {
        // Takes the type out first, so one that is registered again moves to the end. makeTables
        // goes through the list in order, and for an extension that two types share the later one
        // wins.
        _types->removeObjectIfPresent(type);
        _types->addObject(type);
        clearTables();
    }

    void typeHasChanged(ZKFileType* type) {
        // Asks for the very object, since isEqual may hold for two different types. Types that are
        // not registered, such as those of createUnknownType, can thus get extensions without
        // costing the tables.
        if (_types->containsObjectIdenticalTo(type))
            clearTables();
    }

    // Tries the exact spelling first, then compares all keys without regard to case. If "wav" is
    // registered, the first search for "WAV" takes the long way and later ones do not. Extensions
    // not found are not remembered.
    ZKFileType* findByExtension(ZKString* extension) {
        makeTables();
        if (ZKFileType* type = _typesByExtension->getObjectForKey<ZKFileType>(extension))
            return type;
        for (ZKString* key : ZKEach<ZKString>(_typesByExtension->getKeys())) {
            if (!key->isCaseInsensitiveEqualTo(extension))
                continue;
            ZKFileType* type = _typesByExtension->getObjectForKey<ZKFileType>(key);
            // Adding a key during the walk over the keys is possible only because the method
            // returns right after it.
            _typesByExtension->setObjectForKey(type, extension); // found at once the next time
            return type;
        }
        return nullptr;
    }

    // Codes have to match exactly; there is no second try without regard to case as for
    // extensions.
    ZKFileType* findByHFSType(ZKString* hfsType) {
        makeTables();
        return _typesByHFSType->getObjectForKey<ZKFileType>(hfsType);
    }

private:
    void clearTables() {
        _typesByExtension = nullptr;
        _typesByHFSType = nullptr;
    }

    void makeTables() {
        // Both tables are made and dropped together, so looking at one is enough.
        if (_typesByExtension)
            return;
        _typesByExtension = ZKNew<ZKDictionary>();
        _typesByHFSType = ZKNew<ZKDictionary>();
        for (ZKFileType* type : ZKEach<ZKFileType>(_types)) {
            for (ZKString* extension : ZKEach<ZKString>(type->getExtensions()))
                _typesByExtension->setObjectForKey(type, extension);
            for (ZKString* hfsType : ZKEach<ZKString>(type->getHFSTypes()))
                _typesByHFSType->setObjectForKey(type, hfsType);
        }
        _typesByExtension->setUsesHashIndex(true);
        _typesByHFSType->setUsesHashIndex(true);
    }

    ZKRef<ZKList> _types = ZKNew<ZKList>();
    ZKRef<ZKDictionary> _typesByExtension;
    ZKRef<ZKDictionary> _typesByHFSType;
};

ZKFileType* createUnknownType(ZKString* extension) {
    // Looked up once and kept for the life of the process, so the text stays in the language of
    // the first call.
    static ZKString* const description = ZKRef<ZKString>(ZKLocalizedString("Unknown", "FileType")).detach();
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->setDescription(description);
    // A file without an extension gets a type with an empty list, because addExtension does not
    // accept an empty text.
    if (extension->getLength() > 0)
        type->addExtension(extension);
    return type.autorelease();
}

} // namespace

// -- Registered types

void ZKFileType::registerFileType(ZKFileType* type) {
    ZKAssert(type);
    Registry::get().add(type);
}

void ZKFileType::registerFileTypes(ZKList* types) {
    for (ZKFileType* type : ZKEach<ZKFileType>(types))
        registerFileType(type);
}

ZKFileType* ZKFileType::getFileTypeForExtension(ZKString* extension) {
    return Registry::get().findByExtension(extension);
}

ZKFileType* ZKFileType::getRegisteredFileTypeForFilePath(ZKFilePath* filePath) {
    ZKAssert(filePath);
    ZKString* posixPath = filePath->getPosixPath();
    // A path without a posix form has no registered type. getFileTypeForFilePath is stricter and
    // asserts that there is one.
    return posixPath ? getFileTypeForExtension(posixPath->getPathExtension()) : nullptr;
}

ZKFileType* ZKFileType::getFileTypeForFilePath(ZKFilePath* filePath) {
    if (ZKFileType* type = getRegisteredFileTypeForFilePath(filePath))
        return type;
    ZKString* posixPath = filePath->getPosixPath();
    ZKAssert(posixPath);
    return createUnknownType(posixPath->getPathExtension());
}

// -- Lists of types, extensions and codes

namespace {

ZKFileType* findTypeForText(ZKString* text) {
    // An extension goes before a code when the text could be either. An unknown text counts as an
    // extension, and an empty one gives null, which getFileTypesForList leaves out.
    if (ZKFileType* type = Registry::get().findByExtension(text))
        return type;
    if (ZKFileType* type = Registry::get().findByHFSType(text))
        return type;
    return text->getLength() > 0 ? createUnknownType(text) : nullptr;
}

} // namespace

// Turns a mixed list of types and texts into one of types. A list that holds only types, or
// nothing, comes back as the same object; elements that are neither type nor text are dropped.
ZKList* ZKFileType::getFileTypesForList(ZKList* list) {
    if (!list)
        return nullptr;
    ZKRef<ZKList> types = ZKNew<ZKList>();
    bool hasOnlyTypes = true;
    for (ZKObject* element : *list) {
        ZKFileType* type = ZKCast<ZKFileType>(element);
        // Has to come before the text is turned into a type below, or a list with texts would pass
        // for one of types only.
        hasOnlyTypes = hasOnlyTypes && type;
        if (ZKString* text = ZKCast<ZKString>(element))
            type = findTypeForText(text);
        if (type)
            types->addObject(type);
    }
    return hasOnlyTypes ? list : types.autorelease();
}

ZKList* ZKFileType::getExtensionsOfFileTypes(ZKList* types) {
    ZKRef<ZKList> extensions = ZKNew<ZKList>();
    for (ZKFileType* type : ZKEach<ZKFileType>(types))
        extensions->addObjectsIfAbsentFromList(type->getExtensions());
    return extensions.autorelease();
}

ZKString* ZKFileType::getStringByDeletingTypeExtension(ZKString* name, ZKList* list) {
    if (!list)
        return name;
    for (ZKObject* element : *list) {
        ZKFileType* type = ZKCast<ZKFileType>(element);
        // The list may mix types and plain extensions; a plain one is wrapped so that the same
        // loop serves both. Only one extension is taken off: with "zip" listed, "a.wav.zip"
        // becomes "a.wav".
        ZKList* extensions = type ? type->getExtensions() : ZKList::createWithObjects(element);
        for (ZKString* extension : ZKEach<ZKString>(extensions))
            if (name->hasPathExtension(extension))
                return name->getStringByDeletingPathExtension();
    }
    return name;
}

// -- One type

void ZKFileType::initObject() {
    Inherited::initObject();
    _extensions = ZKNew<ZKList>();
    _hfsTypes = ZKNew<ZKList>();
}

void ZKFileType::setDescription(ZKString* description) { _description = description; }

void ZKFileType::setIdentifier(ZKString* identifier) {
    _identifier = identifier;
    Registry::get().typeHasChanged(this);
}

void ZKFileType::addExtension(ZKString* extension) {
    ZKAssert(extension);
    ZKAssert(extension->getLength());
    ZKAssert(_extensions);
    _extensions->addObject(extension);
    Registry::get().typeHasChanged(this);
}

// The extension added last is the preferred one, which getPathToFileWithNameAndFileType appends to
// names. Without extensions it is null.
ZKString* ZKFileType::getExtension() { return _extensions->getLastObject<ZKString>(); }

void ZKFileType::addHFSType(ZKString* hfsType) {
    ZKAssert(hfsType);
    ZKAssert(hfsType->getLength() == 4);
    ZKAssert(_hfsTypes);
    _hfsTypes->addObject(hfsType);
    Registry::get().typeHasChanged(this);
}

// Types without an identifier are known by their extensions alone.
bool ZKFileType::isEqual(ZKObject* object) {
    ZKFileType* other = ZKCast<ZKFileType>(object);
    if (!other)
        return false;
    // Two identifiers decide alone, whatever the extensions are.
    if (_identifier && other->_identifier)
        return _identifier->isEqual(other->_identifier);
    // The side without an identifier must have exactly one extension, and the other must know it.
    // A type with only "wav" equals an identified one with "wav" and "wave"; with both extensions
    // but no identifier it would not.
    if (_identifier)
        return other->hasSingleExtensionIn(this);
    if (other->_identifier)
        return hasSingleExtensionIn(other);
    // A type with "wav" alone equals one with "wav" and "wave" and also one with "wav" and "aif",
    // though those two differ from each other.
    return _extensions->isEqual(other->_extensions) || hasSingleExtensionIn(other) || other->hasSingleExtensionIn(this);
}

bool ZKFileType::hasSingleExtensionIn(ZKFileType* other) {
    if (_extensions->getCount() != 1)
        return false;
    return std::ranges::any_of(ZKEach<ZKString>(other->_extensions), [this](ZKString* extension) {
        return extension->isCaseInsensitiveEqualTo(_extensions->getFirstObject<ZKString>());
    });
}
