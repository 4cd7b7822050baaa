/*
 * Checks how ZKFileType finds a type by extension or code, compares types, makes one up for an
 * unknown file and cuts extensions off names. Types are built by makeType and handed to a registry
 * behind static functions. Nothing here takes them out again, so what one test registers can be
 * found by those after it in the same process.
 */
#include "ZKFoundation/Files/ZKFileType.h"

#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <gtest/gtest.h>

namespace {

// The result is autoreleased, so the caller needs a pool that outlasts its use. A null identifier
// makes a type that is known by its extensions alone.
ZKFileType* makeType(ZKString* identifier, std::initializer_list<ZKString*> extensions) {
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->setIdentifier(identifier);
    for (ZKString* extension : extensions)
        type->addExtension(extension);
    return type.autorelease();
}

TEST(ZKFileType, IsFoundByExtensionAndCode) {
    ZKPoolScope pool;
    ZKFileType* first = makeType("test.one"_zk, {"one"_zk, "shared"_zk});
    ZKFileType* second = makeType("test.two"_zk, {"shared"_zk});
    ZKFileType::registerFileTypes(ZKList::createWithObjects(first, second));
    EXPECT_EQ(ZKFileType::getFileTypeForExtension("one"_zk), first);
    EXPECT_EQ(ZKFileType::getFileTypeForExtension("ONE"_zk), first);
    // Both types claim this extension, and the one registered last gets it.
    EXPECT_EQ(ZKFileType::getFileTypeForExtension("shared"_zk), second);
    EXPECT_EQ(pathOf("/a/Song.One")->getFileType(), first);
    EXPECT_EQ(ZKFileType::getFileTypeForExtension("late"_zk), nullptr);
    // The type is registered already, and an extension or code added now must be found without
    // registering it again.
    second->addExtension("late"_zk);
    second->addHFSType("Two "_zk);
    EXPECT_EQ(ZKFileType::getFileTypeForExtension("late"_zk), second);
    // A code needs its four characters, so "Two " with the space passes and "Two" throws.
    EXPECT_THROW(second->addHFSType("Two"_zk), ZKException*);
    EXPECT_THROW(second->addExtension(""_zk), ZKException*);

    // Has the identifier of the first type and therefore takes its place, and "one" leads nowhere
    // afterwards.
    ZKFileType* newer = makeType("test.one"_zk, {"uno"_zk});
    ZKFileType::registerFileType(newer);
    EXPECT_EQ(ZKFileType::getFileTypeForExtension("one"_zk), nullptr);

    // An entry may be an extension or a four-character code. The unknown "xyz" gets a type made
    // for it and the empty string is dropped, so four entries give three types.
    ZKList* types = ZKFileType::getFileTypesForList(ZKList::createWithObjects("uno"_zk, "Two "_zk, "xyz"_zk, ""_zk));
    ASSERT_EQ(types->getCount(), 3);
    EXPECT_EQ(types->getObjectAtIndex(0), newer);
    EXPECT_EQ(types->getObjectAtIndex(1), second);
    EXPECT_EQ(textOf(types->getObjectAtIndex<ZKFileType>(2)->getExtension()), "xyz");
    // A list that holds types already comes back as the same object.
    EXPECT_EQ(ZKFileType::getFileTypesForList(types), types);
}

TEST(ZKFileType, IsKnownByItsIdentifierOrElseByItsExtensions) {
    ZKPoolScope pool;
    // Two identifiers decide alone, whatever the extensions. If one is missing, a type with a
    // single extension equals a type that has it among others: {y} matches {x, y}. With several
    // extensions, both must lack an identifier and have the same extensions in the same order.
    const struct {
        ZKFileType* first;
        ZKFileType* second;
        bool areEqual;
    } cases[] = {
        {makeType("a"_zk, {"x"_zk}), makeType("a"_zk, {"y"_zk}), true},
        {makeType("a"_zk, {"x"_zk}), makeType("b"_zk, {"x"_zk}), false},
        {makeType(nullptr, {"x"_zk, "y"_zk}), makeType(nullptr, {"x"_zk, "y"_zk}), true},
        {makeType(nullptr, {"x"_zk, "y"_zk}), makeType(nullptr, {"y"_zk, "x"_zk}), false},
        {makeType(nullptr, {"y"_zk}), makeType(nullptr, {"x"_zk, "y"_zk}), true},
        {makeType(nullptr, {"y"_zk}), makeType("a"_zk, {"x"_zk, "y"_zk}), true},
        {makeType(nullptr, {"x"_zk, "y"_zk}), makeType("a"_zk, {"x"_zk, "y"_zk}), false},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(each.first->isEqual(each.second), each.areEqual) << &each - cases;
        // Equality must not depend on which of the two is asked.
        EXPECT_EQ(each.second->isEqual(each.first), each.areEqual) << &each - cases;
    }
}

TEST(ZKFileType, IsMadeForAnUnknownFile) {
    ZKPoolScope pool;
    ZKFileType* type = pathOf("/a/Song.unheard-of")->getFileType();
    EXPECT_EQ(textOf(type->getExtension()), "unheard-of");
    EXPECT_EQ(type->getIdentifier(), nullptr);
    EXPECT_EQ(textOf(type->getDescription()), "Unknown");
    // The type made up above was not registered by asking for it.
    EXPECT_EQ(ZKFileType::getRegisteredFileTypeForFilePath(pathOf("/a/Song.unheard-of")), nullptr);
    // A name without an extension still gets a type, but one whose extension is null.
    EXPECT_EQ(pathOf("/a/Song")->getFileType()->getExtension(), nullptr);
}

TEST(ZKFileType, ListsAndCutsExtensions) {
    ZKPoolScope pool;
    ZKList* types = ZKList::createWithObjects(makeType("a"_zk, {"aif"_zk, "aiff"_zk}), makeType("b"_zk, {"aif"_zk}));
    // "aif" belongs to both types and counts once, which leaves "aif" and "aiff".
    EXPECT_EQ(ZKFileType::getExtensionsOfFileTypes(types)->getCount(), 2);
    const struct {
        ZKString* name;
        const char* result;
    } cases[] = {{"Take.aiff"_zk, "Take"}, {"Take.AIF"_zk, "Take.AIF"}, {"Take.mid"_zk, "Take"}, {"aif"_zk, "aif"}};
    // The list may mix types with plain extensions, so "Take.mid" is cut too. Case matters here,
    // unlike in the lookup, and "aif" without a dot is a name and stays whole.
    types->addObject("mid"_zk);
    for (const auto& each : cases)
        EXPECT_EQ(textOf(ZKFileType::getStringByDeletingTypeExtension(each.name, types)), each.result);
    EXPECT_EQ(textOf(ZKFileType::getStringByDeletingTypeExtension("a.b"_zk, nullptr)), "a.b");
}

} // namespace
