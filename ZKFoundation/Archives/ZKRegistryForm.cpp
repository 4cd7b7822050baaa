// A dictionary as a tree of keys: each object is a key whose own value names its kind. What a list or dictionary holds
// are the keys below it.

#include "Platform/Errors.h"
#include "ZKFoundation/Archives/ZKArchiver.h"
#include "ZKFoundation/Archives/ZKUnarchiver.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/System/ZKRegistry.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <cerrno>

namespace {

using platform::SettingsKey;
using platform::SettingsValue;

SettingsValue makeText(std::string text) { return {SettingsValue::Type::text, std::move(text)}; }

SettingsValue makeBytes(ZKData* data) {
    const ZKLockedBytes bytes(data);
    return {SettingsValue::Type::binary, {bytes.begin(), bytes.end()}};
}

// -- Writing

class Writer {
public:
    // Answers false for a list or dictionary that cannot be written, because it holds itself or lies too deep.
    bool write(ZKObject* object, SettingsKey& node) {
        if (!object)
            return true;
        const std::string_view classname = object->getClassTable().getName();
        if (classname == "ZKDictionary" && hasOnlyNames(static_cast<ZKDictionary*>(object)->getKeys()))
            return writeContainer(static_cast<ZKDictionary*>(object), node);
        if (classname == "ZKList")
            return writeContainer(static_cast<ZKList*>(object), node);
        if (classname == "ZKString")
            writeString(static_cast<ZKString*>(object), node);
        else if (classname == "ZKNumber")
            writeNumber(static_cast<ZKNumber*>(object), node);
        else if (classname == "ZKData")
            writeData("Data", static_cast<ZKData*>(object), node);
        else
            writeData("Object", ZKNew<ZKArchiver>()->getDataForRootObject(object), node);
        return true;
    }

private:
    static constexpr size_t deepestNesting = 500;

    // Subkeys are called by names; a dictionary with other keys is kept as a whole.
    static bool hasOnlyNames(ZKList* keys) {
        return std::ranges::all_of(*keys, [](ZKObject* key) { return ZKCast<ZKString>(key) != nullptr; });
    }

    template <class Container>
    bool writeContainer(Container* container, SettingsKey& node) {
        const bool holdsItself = std::ranges::find(_openContainers, container) != _openContainers.end();
        if (holdsItself || _openContainers.size() == deepestNesting)
            return false;
        _openContainers.push_back(container);
        const bool isWritten = writeObjects(container, node);
        _openContainers.pop_back();
        return isWritten;
    }

    bool writeObjects(ZKDictionary* dictionary, SettingsKey& node) {
        node.values[""] = makeText("Dict");
        for (int32_t index = 0; index < dictionary->getCount(); ++index) {
            auto* key = dictionary->getKeys()->getObjectAtIndex<ZKString>(index);
            ZKObject* object = dictionary->getObjects()->getObjectAtIndex(index);
            if (!write(object, node.keys[key ? key->getUTF8String() : ""]))
                return false;
        }
        return true;
    }

    bool writeObjects(ZKList* list, SettingsKey& node) {
        node.values[""] = makeText("List");
        for (int32_t index = 0; index < list->getCount(); ++index)
            if (!write(list->getObjectAtIndex(index), node.keys[std::to_string(index + 1)]))
                return false;
        return true;
    }

    static void writeString(ZKString* string, SettingsKey& node) {
        node.values[""] = makeText("String");
        if (string->getLength() > 0)
            node.values["Value"] = makeText(string->getUTF8String());
    }

    static void writeNumber(ZKNumber* number, SettingsKey& node) {
        const char type = number->getType();
        node.values[""] = makeText("Number");
        node.values["Type"] = {SettingsValue::Type::binary, std::string(1, type)};
        if (type == 'i')
            node.values["Value"] = makeText(std::to_string(number->getIntValue()));
        else if (type == 'b')
            node.values["Value"] = makeText(number->getBoolValue() ? "YES" : "NO");
        else if (type == 'f' || type == 'd')
            node.values["Value"] = makeText(ZKString::createWithFormat("%f", number->getDoubleValue())->getCString());
    }

    static void writeData(const char* kind, ZKData* data, SettingsKey& node) {
        node.values[""] = makeText(kind);
        if (data && data->getLength() > 0)
            node.values["Value"] = makeBytes(data);
    }

    std::vector<ZKObject*> _openContainers;
};

// -- Reading

// The value when it is of that type and not empty.
const std::string* findBytes(const SettingsKey& node, const char* name, SettingsValue::Type type) {
    const auto found = node.values.find(name);
    const bool isThere = found != node.values.end() && found->second.type == type && !found->second.bytes.empty();
    return isThere ? &found->second.bytes : nullptr;
}

ZKData* readData(const SettingsKey& node) {
    const std::string* bytes = findBytes(node, "Value", SettingsValue::Type::binary);
    return bytes ? ZKData::createWithBytes(bytes->data(), static_cast<int32_t>(bytes->size())) : nullptr;
}

ZKString* readString(const SettingsKey& node) {
    const std::string* text = findBytes(node, "Value", SettingsValue::Type::text);
    return text ? ZKString::createWithUTF8String(*text) : nullptr;
}

ZKNumber* readNumber(const SettingsKey& node) {
    const std::string* type = findBytes(node, "Type", SettingsValue::Type::binary);
    ZKString* text = readString(node);
    if (!type || !text)
        return nullptr;
    switch (type->front()) {
    case 'i': return ZKNumber::createWithInt(text->getIntValue());
    case 'f': return ZKNumber::createWithFloat(text->getFloatValue());
    case 'd': return ZKNumber::createWithDouble(text->getFloatValue());
    case 'b': return ZKNumber::createWithBool(text->isCaseInsensitiveEqualTo("YES"_zk));
    default: return nullptr;
    }
}

ZKObject* readObject(const SettingsKey& node);

ZKDictionary* readDictionary(const SettingsKey& node) {
    ZKRef<ZKDictionary> dictionary = ZKNew<ZKDictionary>();
    for (const auto& [name, subkey] : node.keys)
        if (ZKObject* object = readObject(subkey))
            dictionary->setObjectForKey(object, ZKString::createWithUTF8String(name));
    return dictionary.autorelease();
}

ZKList* readList(const SettingsKey& node) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    for (int32_t number = 1;; ++number) {
        const auto found = node.keys.find(std::to_string(number));
        if (found == node.keys.end())
            return list.autorelease();
        if (ZKObject* object = readObject(found->second))
            list->addObject(object);
    }
}

// Null for a key that holds no object.
ZKObject* readObject(const SettingsKey& node) {
    constexpr size_t longestKind = 11;
    const std::string* kind = findBytes(node, "", SettingsValue::Type::text);
    if (!kind || kind->size() > longestKind)
        return nullptr;
    if (*kind == "Dict")
        return readDictionary(node);
    if (*kind == "List")
        return readList(node);
    if (*kind == "String")
        return readString(node);
    if (*kind == "Number")
        return readNumber(node);
    ZKData* data = readData(node);
    if (*kind == "Data" || !data)
        return data;
    return ZKNew<ZKUnarchiver>()->getRootObjectForData(data);
}

} // namespace

bool ZKDictionary::writeToRegistryPath(ZKString* registryPath) {
    const auto path = ZKRegistryParsePath(registryPath);
    SettingsKey written;
    if (!path || !Writer().write(this, written))
        return false;
    return platform::changeSettings(path->root, path->names, [&](SettingsKey& key) {
        // Other values of this key belong to others.
        key.values[""] = written.values[""];
        key.keys = std::move(written.keys);
        return true;
    });
}

bool ZKDictionary::writeKeysToRegistryPath(ZKList* keys, ZKString* registryPath) {
    const auto path = ZKRegistryParsePath(registryPath);
    const ZKRef<ZKDictionary> entries = ZKNew<ZKDictionary>();
    for (auto* name : ZKEach<ZKString>(keys))
        if (ZKObject* object = getObjectForKey(name))
            entries->setObjectForKey(object, name);
    SettingsKey written;
    if (!path || !Writer().write(entries, written))
        return false;
    return platform::changeSettings(path->root, path->names, [&](SettingsKey& key) {
        const bool isLost = key.keys.empty();
        if (isLost && !Writer().write(this, written = SettingsKey()))
            return false;
        key.values[""] = written.values[""];
        for (auto* name : ZKEach<ZKString>(keys))
            key.keys.erase(name->getUTF8String());
        key.keys.merge(written.keys);
        return true;
    });
}

ZKDictionary* ZKDictionary::createWithRegistryPath(ZKString* registryPath) {
    const auto path = ZKRegistryParsePath(registryPath);
    const auto key = path ? platform::readSettings(path->root, path->names) : std::nullopt;
    if (!path || (!key && platform::lastError() != ENOENT))
        return nullptr;
    return readDictionary(key.value_or(SettingsKey()));
}
