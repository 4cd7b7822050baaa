/*
 * Keeps what is copied or dragged as transfer data for the desktop, and in two dictionaries by
 * type that stay in the process: one for values, one for object references. A writer calls
 * clearContents first; setters that store something then end in publish. Readers look in the
 * dictionaries, in the data from getSourceData, or in both. Between objects and transfer data
 * stands one coder per type, made at need and shared by all pasteboards.
 */
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKClipboardFormats.h"
#include "ZKUserInterface/Transfer/ZKFilePathPasteboardCoder.h"
#include "ZKUserInterface/Transfer/ZKPasteboardKeyCoder.h"
#include "ZKUserInterface/Transfer/ZKStringPasteboardCoder.h"

ZK_DESCRIBE(ZKPasteboard);

namespace {

/// What the process keeps until it ends.
struct Registry {
    ZKRef<ZKDictionary> pasteboards = ZKNew<ZKDictionary>();
    ZKRef<ZKDictionary> coders = ZKNew<ZKDictionary>();
};

Registry& getRegistry() {
    // Made on first use and never deleted, so its destructor doesn't run at the end of the
    // process, when other statics may already be gone.
    static Registry& registry = [&]() -> Registry& {
        auto* made = new Registry;
        made->coders->setObjectForKey(ZKNew<ZKPasteboardKeyCoder>(), "ZKClassDescriptionPBoardType"_zk);
        return *made;
    }();
    return registry;
}

// Asked only for a type that has no registered coder; unknown types get the plain archive.
ZKRef<ZKPasteboardCoder> makeCoder(ZKString* type) {
    if (type->isEqualToCString("ZKStringPboardType"))
        return ZKNew<ZKStringPasteboardCoder>();
    if (type->isEqualToCString("ZKPosixPathPboardType"))
        return ZKNew<ZKFilePathPasteboardCoder>();
    return ZKNew<ZKPasteboardCoder>();
}

// Others keep their objects as they are when they stay in the process.
bool archivesWithinProcess(ZKPasteboardCoder* coder) { return coder->isMemberOfClassWithName("ZKPasteboardCoder"_zk); }

} // namespace

// -- By name

ZKPasteboard* ZKPasteboard::pasteboardWithName(ZKString* name) {
    if (!name)
        return nullptr;
    // Nothing is taken out of the registry again, so the same name keeps giving the same
    // pasteboard and the pointer stays valid.
    ZKDictionary* pasteboards = getRegistry().pasteboards;
    if (!pasteboards->containsKey(name))
        pasteboards->setObjectForKey(ZKNew<ZKPasteboard>(), name);
    return pasteboards->getObjectForKey<ZKPasteboard>(name);
}

ZKPasteboard* ZKPasteboard::getGeneralPasteboard() { return pasteboardWithName("generalClipboard"_zk); }
ZKPasteboard* ZKPasteboard::getDragPasteboard() { return pasteboardWithName("dragClipboard"_zk); }

void ZKPasteboard::registerCoderForType(ZKPasteboardCoder* coder, ZKString* type) {
    ZKAssert(coder);
    ZKAssert(type);
    // Also takes the place of a coder that getCoderForType has made for the type before.
    getRegistry().coders->setObjectForKey(coder, type);
}

ZKPasteboardCoder* ZKPasteboard::getCoderForType(ZKString* type) {
    ZKAssert(type);
    ZKDictionary* coders = getRegistry().coders;
    if (!coders->containsKey(type))
        coders->setObjectForKey(makeCoder(type), type);
    return coders->getObjectForKey<ZKPasteboardCoder>(type);
}

void ZKPasteboard::initObject() {
    Inherited::initObject();
    // The dictionaries exist from the start, so reading works at once. The written data stays
    // null, which is how the setters notice a missing clearContents.
    _inProcessData = ZKNew<ZKDictionary>();
    _objectReferences = ZKNew<ZKDictionary>();
}

// -- Writing

void ZKPasteboard::clearContents() {
    // A new object, not the old one emptied: publish shares the pointer, and whoever still holds
    // the former data keeps it unchanged. Clearing alone publishes nothing, so the desktop's
    // clipboard stays until the first write.
    _writtenData = std::make_shared<platform::TransferData>();
    _sourceData = nullptr;
    _inProcessData->removeAllObjects();
    _objectReferences->removeAllObjects();
}

// From now on others see all that was written since the last `clearContents`.
void ZKPasteboard::publish() {
    // The drag pasteboard reads its own data back and leaves the clipboard alone.
    if (this == getDragPasteboard())
        _sourceData = _writtenData;
    else if (platform::WindowSystem* desktop = platform::WindowSystem::current())
        desktop->setClipboard(_writtenData);
}

void ZKPasteboard::setDatasForType(ZKList* datas, ZKString* type, bool inProcess) {
    ZKAssert(datas);
    ZKAssert(type);
    // If the first element is no ZKData, nothing is stored or published.
    auto* data = ZKCast<ZKData>(datas->getFirstObject());
    if (!_writtenData || !data)
        return;
    if (inProcess)
        _inProcessData->setObjectForKey(data, type);
    else
        ZKSetClipboardDataForType(*_writtenData, data, type);
    publish();
}

void ZKPasteboard::setDataForType(ZKData* data, ZKString* type, bool inProcess) {
    ZKAssert(data);
    setDatasForType(ZKList::createWithObjects(data), type, inProcess);
}

void ZKPasteboard::setObjectsForType(ZKList* objects, ZKString* type, bool inProcess) {
    if (!_writtenData || !objects || !type)
        return;
    // There are three ways. For others, the coder writes into the transfer data. In the process,
    // the plain coder's objects are archived, so a reader gets a copy. Subclasses of it,
    // ZKPasteboardKeyCoder among them, fail the exact class test, and their list is kept and
    // handed back as it is.
    ZKPasteboardCoder* coder = getCoderForType(type);
    if (!inProcess)
        coder->writeObjectsToPasteboard(objects, this, type);
    else if (archivesWithinProcess(coder))
        _inProcessData->setObjectForKey(coder->dataWithObject(objects), type);
    else
        _inProcessData->setObjectForKey(objects, type);
    publish();
}

void ZKPasteboard::setObjectForType(ZKObject* object, ZKString* type, bool inProcess) {
    if (object)
        setObjectsForType(ZKList::createWithObjects(object), type, inProcess);
}

void ZKPasteboard::setObjectReferenceForType(ZKObject* object, ZKString* type) {
    if (!_writtenData || !object || !type)
        return;
    _objectReferences->setObjectForKey(object, type);
    publish();
}

// -- Reading

std::shared_ptr<const platform::TransferData> ZKPasteboard::getSourceData() const {
    // A source that was set, as for a drag, comes before the clipboard. Without a window system
    // the written data serves, so copying still works within the process. Callers use the result
    // unchecked, which is why the last resort is an empty object and not null.
    if (_sourceData)
        return _sourceData;
    if (platform::WindowSystem* desktop = platform::WindowSystem::current())
        return desktop->clipboard();
    return _writtenData ? _writtenData : std::make_shared<platform::TransferData>();
}

// What stayed in this process belongs to what was written with it, and not to another program's things.
void ZKPasteboard::setSourceData(std::shared_ptr<const platform::TransferData> data) {
    // An own drag brings back the same pointer and keeps the dictionaries. Foreign data clears
    // them, and this must come before the assignment, because clearContents also resets the
    // source.
    if (data != _writtenData)
        clearContents();
    _sourceData = std::move(data);
}

ZKList* ZKPasteboard::getDatasForType(ZKString* type) {
    if (!type)
        return nullptr;
    ZKData* data = ZKGetClipboardDataForType(*getSourceData(), type);
    // Empty data counts as missing. The transfer data comes first here, while getObjectsForType
    // asks the dictionary first.
    if (!data || data->getLength() == 0)
        data = _inProcessData->getObjectForKey<ZKData>(type);
    return data ? ZKList::createWithObjects(data) : nullptr;
}

ZKData* ZKPasteboard::getDataForType(ZKString* type) {
    ZKList* datas = getDatasForType(type);
    return datas ? datas->getLastObject<ZKData>() : nullptr;
}

ZKList* ZKPasteboard::getObjectsForType(ZKString* type) {
    if (!type)
        return nullptr;
    ZKPasteboardCoder* coder = getCoderForType(type);
    // A value kept in the process wins over the transfer data, and may be an archive or the list
    // itself. Whatever does not end up as a list with something in it becomes null.
    ZKObject* value = _inProcessData->getObjectForKey(type);
    if (!value)
        value = coder->readObjectsFromPasteboard(this, type);
    else if (auto* data = ZKCast<ZKData>(value))
        value = coder->objectWithData(data);
    auto* objects = ZKCast<ZKList>(value);
    return objects && objects->getCount() > 0 ? objects : nullptr;
}

ZKObject* ZKPasteboard::getObjectForType(ZKString* type) {
    ZKList* objects = getObjectsForType(type);
    return objects ? objects->getLastObject() : nullptr;
}

ZKList* ZKPasteboard::getFilePaths() {
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (ZKObject* object : ZKEach<ZKObject>(getObjectsForType("ZKPosixPathPboardType"_zk)))
        if (auto* text = ZKCast<ZKString>(object))
            paths->addObject(ZKFilePath::createWithPosixPath(text));
        else if (ZKCast<ZKFilePath>(object))
            paths->addObject(object);
    return paths->getCount() > 0 ? paths.autorelease() : nullptr;
}

ZKObject* ZKPasteboard::getObjectReferenceForType(ZKString* type) {
    return type ? _objectReferences->getObjectForKey(type) : nullptr;
}

ZKList* ZKPasteboard::getTypes() {
    ZKRef<ZKList> types = ZKNew<ZKList>();
    // Formats without a type of ours are left out. A type can be in several places, such as a list
    // of files that was partly kept in the process, and is still listed once.
    for (const std::string& format : getSourceData()->formats())
        if (ZKString* type = ZKTypeForClipboardFormat(format))
            types->addObjectIfAbsent(type);
    types->addObjectsIfAbsentFromList(_inProcessData->getKeys());
    types->addObjectsIfAbsentFromList(_objectReferences->getKeys());
    return types.autorelease();
}

ZKString* ZKPasteboard::getAvailableTypeFromList(ZKList* list) {
    ZKAssertNamed(list, "list != 0");
    ZKList* types = getTypes();
    // The caller's order decides, not that of the pasteboard: asked for A, then B, it answers A
    // when both are there.
    for (ZKString* type : ZKEach<ZKString>(list))
        if (types->containsObject(type))
            return type;
    return nullptr;
}
