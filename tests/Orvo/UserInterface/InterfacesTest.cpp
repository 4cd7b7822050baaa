// The UI documents that come with the instrument name classes, fields and setters. What the program doesn't know would
// be passed over without a word.

#include "Orvo/UserInterface/OrvoUserInterface.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "tests/BuiltFiles.h"
#include "tests/ZKUserInterface/ProductLook.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

bool hasField(const ZKClassTable& table, ZKString* key) {
    return table.getDescription()->getPersistentKeys()->containsObject(key);
}

// Builds the setter's name by raising the first letter, so "title" is looked up as "setTitle". The
// key must not be empty.
bool hasSetter(const ZKClassTable& table, ZKString* key) {
    const std::string name = key->getUTF8String();
    return table.findMethod(
        ("set" + std::string(1, static_cast<char>(std::toupper(name[0]))) + name.substr(1)).c_str());
}

/// What is wrong with one of the document's objects.
class DocumentCheck {
public:
    // All entries are collected before the first is checked, because a connection names its object
    // by the position in this list, and that object may come later.
    explicit DocumentCheck(ZKDictionary* document) {
        for (ZKDictionary* entry : ZKEach<ZKDictionary>(document->getObjectForKey<ZKList>("objects"_zk)))
            _entries.push_back(entry);
        for (ZKDictionary* entry : _entries)
            checkEntry(entry);
    }

    // Complete sentences, gathered instead of stopping at the first, so that one run shows
    // everything that is wrong with a document.
    std::vector<std::string> mistakes;

private:
    static ZKString* getText(ZKDictionary* entry, ZKString* key) { return entry->getObjectForKey<ZKString>(key); }
    const ZKClassTable* findClass(ZKDictionary* entry) {
        return ZKClassTable::find(getText(entry, "@isa"_zk)->getUTF8String());
    }

    void checkEntry(ZKDictionary* entry) {
        const std::string classname = getText(entry, "@isa"_zk)->getUTF8String();
        const ZKClassTable* table = findClass(entry);
        if (!table)
            return mistakes.push_back("no class " + classname);
        // The keys of a list aren't compared with the fields of its class.
        if (classname == "ZKList")
            return;
        for (ZKString* key : ZKEach<ZKString>(entry->getKeys())) {
            // A leading @ marks a key in the document but isn't part of the field's name:
            // "@target" is looked up as "target". The three names below are meant for the loader
            // and need no field.
            ZKString* name = key->hasPrefix("@"_zk) ? key->getSubstringFromIndex(1) : key;
            const bool isOfLoader =
                name->isEqual("id"_zk) || name->isEqual("isa"_zk) || name->isEqual("UIDObjectName"_zk);
            if (!isOfLoader && !hasField(*table, name))
                mistakes.push_back(classname + " has no " + name->getUTF8String());
        }
        if (classname == "ZKUIDObjectConnection")
            checkConnection(entry);
    }

    void checkConnection(ZKDictionary* entry) {
        // "@object" holds a position in the list of objects, written as text.
        ZKDictionary* object = _entries[static_cast<size_t>(getText(entry, "@object"_zk)->getIntValue())];
        const ZKClassTable* table = findClass(object);
        ZKString* name = getText(entry, "propertyName"_zk);
        // Either a setter or a field will do. An object of an unknown class is skipped, since its
        // own entry has already been reported.
        if (table && !hasSetter(*table, name) && !hasField(*table, name))
            mistakes.push_back(std::string(table->getName()) + " can't be told " + name->getUTF8String());
    }

    // Pointers into the document, which has to live as long as they are used.
    std::vector<ZKDictionary*> _entries;
};

TEST(InterfacesTest, NameOnlyWhatThereIs) {
    const ZKPoolScope pool;
    const ZKRef<ZKFileArchive> packet = ZKFileArchive::createWithFilePath(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket)));
    int count = 0;
    for (ZKFilePath* path : ZKEach<ZKFilePath>(packet->getRootFilePath()->getDirectoryContent())) {
        if (!path->getLastPathComponent()->hasSuffix(".zkui"_zk))
            continue;
        ++count;
        EXPECT_THAT(DocumentCheck(ZKDictionary::createWithContentsOfFile(path)).mistakes, IsEmpty())
            << path->getLastPathComponent()->getUTF8String();
    }
    // Without a lower limit the test would also pass if the packet held no documents at all.
    EXPECT_GE(count, 2);
}

} // namespace
