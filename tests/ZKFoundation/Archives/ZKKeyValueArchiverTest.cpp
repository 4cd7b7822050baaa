/*
 * Checks the keyed archive form, in which a graph becomes a property list with one entry per
 * written object. Objects write their values under keys through ZKKeyValueArchiver, entriesOf
 * shows the entries as text, and ZKKeyValueUnarchiver builds the graph again. Expectations on the
 * reading side sit in the static hooks of SampleRecord, so they run in the middle of
 * getRootObjectForData. Later tests feed hand-written documents to the unarchiver to pin its
 * lookup rules, its error reasons, the part a delegate plays and the caching of parsed files.
 */
#include "tests/ZKFoundation/Archives/SampleRecord.h"
#include "tests/ZKFoundation/Runtime/SampleClasses.h"

#include <gmock/gmock.h>

using namespace testing;

namespace {

// The entries of an archive, each as "key=value" words.
std::vector<std::string> entriesOf(ZKObject* rootObject) {
    ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    // In this format the property list is itself stored as a ZKArchiver archive, so the plain
    // ZKUnarchiver below gives back the dictionary.
    archiver->setOutputFormat(ZKKeyValueArchiver::BinaryGraph);
    ZKData* data = archiver->getDataForRootObject(rootObject);
    auto* document = ZKCast<ZKDictionary>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
    std::vector<std::string> entries;
    for (ZKDictionary* entry : ZKEach<ZKDictionary>(document->getObjectForKey<ZKList>("objects"_zk))) {
        std::string text;
        for (ZKObject* key : *entry->getKeys())
            text += textOf(ZKString::createWithFormat("%@=%@ ", key, entry->getObjectForKey(key)));
        entries.push_back(text);
    }
    return entries;
}

class ZKKeyValueArchiverTest : public Test {
protected:
    ZKPoolScope pool;
    SampleRecordScope scope;
    ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
    ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
};

TEST_F(ZKKeyValueArchiverTest, GivesEachObjectAnEntry) {
    SampleRecord* child = SampleRecord::create([](auto*, ZKCoder* coder) { coder->encodeIntForKey(5, "size"_zk); });
    // The string stays in the entry under its plain key, while the records get an id and are
    // stored as @key=id. child is encoded twice but keeps id 1 and a single entry, record points
    // back to itself as 0, and null leaves no trace.
    SampleRecord* root = SampleRecord::create([&](SampleRecord* record, ZKCoder* coder) {
        coder->encodeObjectForKey("text"_zk, "name"_zk);
        coder->encodeObjectForKey(child, "child"_zk);
        coder->encodeObjectForKey(child, "again"_zk);
        coder->encodeObjectForKey(record, "self"_zk);
        coder->encodeObjectForKey(nullptr, "nothing"_zk);
    });
    EXPECT_THAT(entriesOf(SampleRecord::create()), ElementsAre("@id=0 @isa=SampleRecord "));
    EXPECT_THAT(entriesOf(root), ElementsAre("@id=0 @isa=SampleRecord name=text @child=1 @again=1 @self=0 ",
                                             "@id=1 @isa=SampleRecord size=5 "));
}

TEST_F(ZKKeyValueArchiverTest, WritesAnObjectOnlyWhenSomebodyOwnsIt) {
    SampleRecord* owned = SampleRecord::create();
    SampleRecord* last =
        SampleRecord::create([&](auto*, ZKCoder* coder) { coder->encodeObjectForKey(owned, "owned"_zk); });
    // Ids are given at first mention, here owned 1, lost 2 and last 3, but entries follow the
    // order of encodeObjectForKey: last, then owned once last encodes it. The lost object is
    // merely referred to, so its id leads to no entry.
    SampleRecord* root = SampleRecord::create([&](auto*, ZKCoder* coder) {
        coder->encodeObjectReferenceForKey(owned, "first"_zk);
        coder->encodeObjectReferenceForKey(SampleRecord::create(), "lost"_zk);
        coder->encodeObjectForKey(last, "last"_zk);
    });
    EXPECT_THAT(entriesOf(root), ElementsAre("@id=0 @isa=SampleRecord @first=1 @lost=2 @last=3 ",
                                             "@id=3 @isa=SampleRecord @owned=1 ", "@id=1 @isa=SampleRecord "));
}

TEST_F(ZKKeyValueArchiverTest, BringsEveryValueBackInEveryForm) {
    ZKRef<ZKNumber> number = ZKNumber::createWithDouble(0.25);
    SampleRecord* root = SampleRecord::create([&](SampleRecord*, ZKCoder* coder) {
        coder->encodeBoolForKey(true, "yes"_zk);
        coder->encodeBoolForKey(false, "no"_zk);
        coder->encodeCharForKey('x', "char"_zk);
        coder->encodeIntForKey(-7, "int"_zk);
        coder->encodeFloatForKey(0.5f, "float"_zk);
        coder->encodeDoubleForKey(0.25, "double"_zk);
        coder->encodeRectForKey({1, 2, 3, 4}, "rect"_zk);
        coder->encodeSizeForKey({5, 6}, "size"_zk);
        coder->encodePointForKey({7, 8}, "point"_zk);
        coder->encodeBytesForKey("\0\1\2", 3, "bytes"_zk);
        coder->encodeObjectForKey(number, "number"_zk);
        coder->encodeObjectForKey(ZKList::createWithObjects("a"_zk, "b"_zk), "list"_zk);
    });
    SampleRecord::read = [&](SampleRecord* record, ZKCoder* coder) {
        // Checked on the copy below. If this hook were never called, the expectations in it would
        // not run and nothing else would tell.
        record->number = 1;
        EXPECT_TRUE(coder->decodeBoolForKey("yes"_zk));
        EXPECT_FALSE(coder->decodeBoolForKey("no"_zk));
        EXPECT_EQ(coder->decodeCharForKey("char"_zk), 'x');
        EXPECT_EQ(coder->decodeIntForKey("int"_zk), -7);
        EXPECT_EQ(coder->decodeFloatForKey("float"_zk), 0.5f);
        EXPECT_EQ(coder->decodeDoubleForKey("double"_zk), 0.25);
        EXPECT_EQ(coder->decodeRectForKey("rect"_zk), ZKRect(1, 2, 3, 4));
        EXPECT_EQ(coder->decodeSizeForKey("size"_zk), ZKSize(5, 6));
        EXPECT_EQ(coder->decodePointForKey("point"_zk), ZKPoint(7, 8));
        // There is room for four bytes but three are stored, so the fourth x must turn into 0. The
        // fifth byte is the literal's own terminator, beyond the length handed over.
        char bytes[5] = "xxxx";
        coder->decodeBytesForKey(bytes, 4, "bytes"_zk);
        EXPECT_EQ(std::string(bytes, 5), std::string("\0\1\2\0\0", 5));
        EXPECT_TRUE(coder->hasObjectForKey("list"_zk));
        record->next = coder->decodeObjectOfKindForKey<ZKList>("list"_zk);
    };
    for (int32_t format :
         {ZKKeyValueArchiver::XMLPropertyList, ZKKeyValueArchiver::TextPropertyList, ZKKeyValueArchiver::BinaryGraph}) {
        archiver->setOutputFormat(format);
        ZKData* data = archiver->getDataForRootObject(root);
        // The XML and text forms are refused by the sequential unarchiver, so canDecodeData can
        // tell the two families of archive apart.
        EXPECT_EQ(ZKNew<ZKUnarchiver>()->canDecodeData(data), format == ZKKeyValueArchiver::BinaryGraph);
        auto* copy = ZKCast<SampleRecord>(archiver->getRootObjectForData(data));
        ASSERT_TRUE(copy) << format;
        EXPECT_EQ(copy->number, 1);
        EXPECT_TRUE(copy->next->isEqual(ZKList::createWithObjects("a"_zk, "b"_zk)));
    }
    // A format number besides the three above gives null instead of raising.
    archiver->setOutputFormat(3);
    EXPECT_EQ(archiver->getDataForRootObject(root), nullptr);
}

TEST_F(ZKKeyValueArchiverTest, TakesStoredFieldsWithoutAskingTheObject) {
    ZKRef<SampleKnob> knob = ZKNew<SampleKnob>();
    ZKRef<SampleKnob> stranger = ZKNew<SampleKnob>();
    knob->place({1, 2, 3, 4}, 5, true);
    knob->setLevel(0.5f);
    knob->setTitle("Level"_zk);
    // stranger is not archived by anyone as an owned object, so it has no entry and the copy's
    // neighbour comes back as null.
    knob->setNeighbour(stranger);
    auto* copy = ZKCast<SampleKnob>(unarchiver->getRootObjectForData(archiver->getDataForRootObject(knob)));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->getFrame(), ZKRect(1, 2, 3, 4));
    EXPECT_EQ(copy->_order, 5);
    EXPECT_TRUE(copy->isVisible());
    EXPECT_EQ(copy->getLevel(), 0.5f);
    EXPECT_EQ(textOf(copy->getTitle()), "Level");
    EXPECT_EQ(copy->getNeighbour(), nullptr);
}

// Writes in sequence behind the inherited call, which ends here when a keyed coder has taken the fields.
class FieldsFirst : public SampleKnob {
    ZK_OBJECT(FieldsFirst, SampleKnob)
public:
    // False until coding has begun, so the coder first calls encodeWithCoder or initWithCoder. The
    // inherited call then finds it true and can hand the fields to a keyed coder.
    bool hasInstanceVariables() override { return _isAsked; }
    void encodeWithCoder(ZKCoder* coder) override {
        _isAsked = true;
        Inherited::encodeWithCoder(coder);
        // Reached with a sequential coder, where the inherited call writes nothing and the order
        // follows as i3. A keyed coder ends the method before this line.
        coder->encodeInt(_order);
    }
    void initWithCoder(ZKCoder* coder) override {
        _isAsked = true;
        Inherited::initWithCoder(coder);
        // Skipped in the same way by a keyed coder, so _order keeps the value taken from the
        // fields.
        _order = coder->decodeInt();
    }

private:
    bool _isAsked = false;
};
ZK_DESCRIBE(FieldsFirst);

TEST_F(ZKKeyValueArchiverTest, TakesTheEndSignalForSuccess) {
    ZKRef<FieldsFirst> object = ZKNew<FieldsFirst>();
    object->_order = 3;
    EXPECT_EQ(archiveOf(object), items("i1 i1 i1 i0 *FieldsFirst i1 i1 i3"));
    auto* copy = ZKCast<FieldsFirst>(unarchiver->getRootObjectForData(archiver->getDataForRootObject(object)));
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->_order, 3);

    SampleRecord* broken = SampleRecord::create([](auto*, ZKCoder*) { ZKRaiseExceptionWithName("Other"); });
    // An exception with another name is no end signal and passes through to the caller.
    EXPECT_THROW(archiver->getDataForRootObject(broken), ZKException*);
    // With no coding under way, a keyed value raises too.
    EXPECT_THROW(archiver->encodeIntForKey(1, "key"_zk), ZKException*);
}

TEST_F(ZKKeyValueArchiverTest, KeepsItsPaceInLongLists) {
    ZKRef<ZKList> list = ZKNew<ZKList>();
    // No time is measured here. Work that grows with the square of the length would show as a test
    // that hardly ends.
    for (int32_t number = 0; number < 100'000; ++number)
        list->addObject(ZKNumber::createWithInt(number));
    archiver->setOutputFormat(ZKKeyValueArchiver::BinaryGraph);
    auto* copy = ZKCast<ZKList>(unarchiver->getRootObjectForData(archiver->getDataForRootObject(list)));
    ASSERT_TRUE(copy);
    EXPECT_TRUE(copy->isEqual(list));
}

// -- Reading documents

// A document as a text property list.
ZKData* documentOf(const std::string& objects) { return dataOf("{objects = (" + objects + ");}"); }

TEST_F(ZKKeyValueArchiverTest, FindsValuesAsTheyAreWritten) {
    SampleRecord::read = [](SampleRecord* record, ZKCoder* coder) {
        if (!coder->hasObjectForKey("text"_zk))
            return;
        // One string serves several types: 2.5 is read as a float and, cut off, as the integer 2.
        // YES and NO count as truth values.
        EXPECT_EQ(coder->decodeFloatForKey("text"_zk), 2.5f);
        EXPECT_EQ(coder->decodeIntForKey("text"_zk), 2);
        EXPECT_TRUE(coder->decodeBoolForKey("flag"_zk));
        EXPECT_FALSE(coder->decodeBoolForKey("text2"_zk));
        // A missing key or a value of the wrong shape gives zero, an empty rect or null, and
        // raises nothing.
        EXPECT_EQ(coder->decodeIntForKey("missing"_zk), 0);
        EXPECT_EQ(coder->decodeIntForKey("list"_zk), 0);
        EXPECT_EQ(coder->decodeRectForKey("text"_zk), ZKRect());
        EXPECT_EQ(coder->decodeObjectForKey("missing"_zk), nullptr);
        EXPECT_FALSE(coder->hasObjectForKey("missing"_zk));
        // A reference to an object without an entry is there all the same.
        EXPECT_TRUE(coder->hasObjectForKey("lost"_zk));
        EXPECT_EQ(coder->decodeObjectForKey("lost"_zk), nullptr);
        // Of a value and an object under one key the first counts.
        EXPECT_TRUE(coder->decodeObjectForKey("value"_zk)->isEqual("plain"_zk));
        EXPECT_EQ(coder->decodeObjectForKey("object"_zk), record);
        static_cast<ZKKeyValueUnarchiver*>(coder)->copyValueForKeyToKey("value"_zk, "newName"_zk);
        EXPECT_TRUE(coder->decodeObjectForKey("newName"_zk)->isEqual("plain"_zk));
    };
    // value stands before @value, and @object before object, so both orders are covered: the
    // string wins in the first pair, the record with id 0 in the second.
    const std::string entry = "{\"@id\" = 0; \"@isa\" = SampleRecord; text = \"2.5\"; flag = \"YES\"; text2 = \"NO\"; "
                              "\"@lost\" = 9; value = plain; \"@value\" = 0; \"@object\" = 0; object = plain; "
                              "list = (a, b);";
    // Thirty more keys must not change an answer, so lookup has to behave alike in small and large
    // entries.
    std::string manyKeys;
    for (int number = 0; number < 30; ++number)
        manyKeys += " key" + std::to_string(number) + " = x;";
    EXPECT_TRUE(unarchiver->getRootObjectForData(documentOf(entry + "}")));
    EXPECT_TRUE(unarchiver->getRootObjectForData(documentOf(entry + manyKeys + "}")));
}

TEST_F(ZKKeyValueArchiverTest, RefusesWhatIsNoArchive) {
    const struct {
        const char* document;
        const char* reason;
    } cases[] = {
        {"{objects = ({\"@id\" = 0; \"@isa\" = Nobody;});}", "Class Nobody not registered."},
        {"{objects = ({\"@id\" = 0; \"@isa\" = SampleAbstractRecord;});}",
         "Damaged data: unexpected class SampleAbstractRecord."},
        {"{objects = text;}", "Damaged data: the archive has no list of objects."},
        {"{objects = (text);}", "Damaged data: an object has no entry."},
        {"{objects = ({\"@id\" = (a); \"@isa\" = SampleRecord;});}", "Damaged data: an object's id is no number."},
        {"{objects = ({\"@isa\" = SampleRecord;});}", "Damaged data: an object has no id."},
        {"{objects = ({\"@id\" = 0;});}", "Damaged data: an object has no class."},
        {"<plist><dict><key/></dict></plist>", "Damaged data: the document is no property list."},
    };
    // The reason must arrive twice, in the raised exception and in the unarchiver, which keeps it
    // for callers that ask later.
    for (const auto& [document, reason] : cases) {
        try {
            unarchiver->getRootObjectForData(dataOf(document));
            ADD_FAILURE() << document;
        } catch (ZKException* exception) {
            EXPECT_EQ(textOf(exception->getName()), "ZKCodingException") << document;
            EXPECT_EQ(textOf(exception->getReason()), reason);
            EXPECT_EQ(textOf(unarchiver->getFailureReason()), reason);
        }
    }
    // These give null without raising, unlike the damaged documents above.
    for (const char* document : {"{objects = ();}", "{}", "", "<nonsense"})
        EXPECT_EQ(unarchiver->getRootObjectForData(dataOf(document)), nullptr) << document;
    EXPECT_EQ(unarchiver->getRootObjectForData(nullptr), nullptr);

    // An object that cannot use what it finds makes the whole fail.
    EXPECT_EQ(unarchiver->getRootObjectForData(documentOf("{\"@id\" = 0; \"@isa\" = ZKList; count = 3; 0 = a;}")),
              nullptr);
    EXPECT_EQ(textOf(unarchiver->getFailureReason()), "Damaged data: a list is shorter than it says.");
}

// Stands between the entries of a document and the objects made from them: it can supply the
// object, change the entry before decoding and note the object afterwards.
class Owner : public ZKKeyValueUnarchiverDelegate {
public:
    ZKObject* createObjectForEntry(ZKKeyValueUnarchiver*, ZKDictionary* entry) override {
        // Null leaves the making of the object to the unarchiver, which then goes by @isa. Where
        // an object is supplied, the entry may name a class such as Placeholder, and owner is used
        // in its place.
        return entry->getObjectForKey("isOwner"_zk) ? owner : nullptr;
    }
    void willDecodeObject(ZKKeyValueUnarchiver* coder, ZKObject*, ZKDictionary* entry) override {
        // It may see what the object will see, and change it.
        EXPECT_TRUE(coder->hasObjectForKey("name"_zk));
        entry->setObjectForKey("changed"_zk, "name"_zk);
    }
    void didDecodeObject(ZKKeyValueUnarchiver*, ZKObject* object, ZKDictionary*) override { decoded.push_back(object); }

    SampleRecord* owner = SampleRecord::create();
    std::vector<ZKObject*> decoded;
};

TEST_F(ZKKeyValueArchiverTest, LetsADelegateTakePart) {
    Owner delegate;
    std::string awakened;
    SampleRecord::read = [](SampleRecord*, ZKCoder* coder) {
        EXPECT_TRUE(coder->decodeObjectForKey("name"_zk)->isEqual("changed"_zk));
    };
    SampleRecord::awake = [&](SampleRecord* record, ZKCoder*) { awakened += record == delegate.owner ? "owner" : "?"; };
    unarchiver->setDelegate(&delegate);
    // The ids are 4 and 5, so the root is the first entry and not the one with id 0. The second
    // entry is decoded and awakened as well, although nothing refers to it.
    ZKData* document = documentOf("{\"@id\" = 4; \"@isa\" = Placeholder; isOwner = 1; name = a;}, "
                                  "{\"@id\" = 5; \"@isa\" = SampleRecord; name = b;}");
    EXPECT_EQ(unarchiver->getRootObjectForData(document), delegate.owner);
    EXPECT_EQ(awakened, "owner?");
    EXPECT_THAT(delegate.decoded, ElementsAre(delegate.owner, unarchiver->getDecodedObjects()->getObjectAtIndex(1)));

    // The objects are still made, but the text stays as it was because awake is not called again.
    unarchiver->setAwakesObjects(false);
    EXPECT_TRUE(unarchiver->getRootObjectForData(document));
    EXPECT_EQ(awakened, "owner?");
}

TEST_F(ZKKeyValueArchiverTest, ParsesACachedFileOnce) {
    const TestFolder folder;
    const auto write = [&](const char* text) {
        // ASSERT_TRUE leaves just this lambda, so after a failed write the test goes on with the
        // checks below.
        ASSERT_TRUE(archiver->writeRootObjectToFile(ZKList::createWithObjects(ZKString::createWithCString(text)),
                                                    pathOf(folder / "file.xml")));
    };
    const auto read = [&] {
        auto* list = ZKCast<ZKList>(unarchiver->decodeRootObjectFromFile(pathOf(folder / "file.xml")));
        return textOf(list->getFirstObject<ZKString>());
    };
    write("old");
    ZKKeyValueUnarchiver::setCachesParsedDocuments(true);
    EXPECT_EQ(read(), "old");
    write("new");
    // Switching on what is already on keeps the parsed document, so the next read still gives the
    // old text.
    ZKKeyValueUnarchiver::setCachesParsedDocuments(true);
    EXPECT_EQ(read(), "old");
    // The setting belongs to the class and not to one unarchiver, so it has to be off again before
    // other tests run. From here on the file is parsed anew.
    ZKKeyValueUnarchiver::setCachesParsedDocuments(false);
    EXPECT_FALSE(ZKKeyValueUnarchiver::cachesParsedDocuments());
    EXPECT_EQ(read(), "new");
    EXPECT_EQ(unarchiver->decodeRootObjectFromFile(pathOf(folder / "missing")), nullptr);
}

} // namespace
