/*
 * Checks a list that accepts objects of one class and its subclasses, even when it is changed
 * through the plain ZKList interface or filled from an archive. Branch owns such a list of Leaf
 * objects. DamagedBranch holds an unrestricted list but is read back as a Branch, which brings
 * nulls and foreign objects to the typed list. The tests compare the content through sizesOf.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

class Leaf;

// A branch knows its leaves before their class is complete.
class Branch : public ZKObject {
    ZK_OBJECT(Branch, ZKObject)
public:
    ZKListOf<Leaf> _leaves;

    // Reads in the order in which encodeWithCoder writes: first what belongs to the base class,
    // then the list. The decoded list may hold foreign objects and nulls, but only leaves may be
    // left in _leaves afterwards.
    void initWithCoder(ZKCoder* coder) override {
        Inherited::initWithCoder(coder);
        _leaves = coder->decodeObjectOfKind<ZKList>();
    }
    void encodeWithCoder(ZKCoder* coder) override {
        Inherited::encodeWithCoder(coder);
        coder->encodeObject(_leaves);
    }
};

class Leaf : public ZKObject {
    ZK_OBJECT(Leaf, ZKObject)
public:
    int32_t _size = 0;
};

// Archived as a branch, with whatever its list holds.
class DamagedBranch : public ZKObject {
    ZK_OBJECT(DamagedBranch, ZKObject)
public:
    ZKRef<ZKList> _leaves;

    // Puts Branch in place of this class in the archive, so the unarchiver creates a Branch. This
    // works only while encodeWithCoder below writes the same sequence as Branch does.
    ZKClassDescription* getClassDescriptionForArchiving() override { return Branch::classDescription(); }
    void encodeWithCoder(ZKCoder* coder) override {
        Inherited::encodeWithCoder(coder);
        coder->encodeObject(_leaves);
    }
};

class OakLeaf : public Leaf {
    ZK_OBJECT(OakLeaf, Leaf)
};

ZK_DESCRIBE(Branch).toMany<&Branch::_leaves>("_leaves", "Leaf");
ZK_DESCRIBE(DamagedBranch).toMany<&DamagedBranch::_leaves>("_leaves", "ZKObject");
ZK_DESCRIBE(Leaf).field<&Leaf::_size>("_size");
ZK_DESCRIBE(OakLeaf);

ZKRef<Leaf> makeLeaf(int32_t size) {
    ZKRef<Leaf> leaf = ZKNew<Leaf>();
    leaf->_size = size;
    return leaf;
}

std::vector<int32_t> sizesOf(const Branch* branch) {
    std::vector<int32_t> sizes;
    for (Leaf* leaf : branch->_leaves)
        sizes.push_back(leaf->_size);
    return sizes;
}

// A list as it can stand in a damaged archive: with nulls and objects of other classes.
ZKList* makeMixedList() {
    ZKList* list = ZKNew<ZKList>().autorelease();
    // Must come before the null is added, since a list refuses nil unless told otherwise.
    list->setAllowsNil(true);
    // Holds the leaves until the list has its own references to them.
    const ZKRef<Leaf> leaves[] = {makeLeaf(1), makeLeaf(2)};
    for (ZKObject* object : std::initializer_list<ZKObject*>{leaves[0], "stranger"_zk, nullptr, leaves[1]})
        list->addObject(object);
    return list;
}

// Keyed archives name the class that was written.
class BranchMaker : public ZKKeyValueUnarchiverDelegate {
    // Returning null for the other entries leaves their creation to the unarchiver, so the leaves
    // are made as usual.
    ZKObject* createObjectForEntry(ZKKeyValueUnarchiver*, ZKDictionary* entry) override {
        const bool isBranch = entry->getObjectForKey<ZKString>("@isa"_zk)->isEqualToCString("DamagedBranch");
        return isBranch ? ZKNew<Branch>().autorelease() : nullptr;
    }
};

using Sizes = std::vector<int32_t>;

class ZKListOfTest : public testing::Test {
protected:
    // Declared before the branch and therefore destroyed after it, so a pool is still open when
    // the branch goes.
    ZKPoolScope pool;
    ZKRef<Branch> branch = ZKNew<Branch>();
};

TEST_F(ZKListOfTest, HoldsObjectsOfItsClassInOrder) {
    const ZKRef<Leaf> first = makeLeaf(1);
    branch->_leaves.add(makeLeaf(3));
    branch->_leaves.insert(first, 0);
    // A subclass of Leaf is accepted. Its size was not set, which gives the 0 at the end.
    branch->_leaves.add(ZKNew<OakLeaf>());
    EXPECT_EQ(sizesOf(branch), Sizes({1, 3, 0}));
    EXPECT_EQ(branch->_leaves[1]->_size, 3);
    EXPECT_EQ(branch->_leaves.indexOf(first), 0);
    EXPECT_TRUE(branch->_leaves.remove(first));
    EXPECT_FALSE(branch->_leaves.contains(first));
    // The second removal finds nothing and says so with false instead of an error.
    EXPECT_FALSE(branch->_leaves.remove(first));
    EXPECT_EQ(branch->_leaves.getCount(), 2);
}

TEST_F(ZKListOfTest, RefusesOthersWhoeverAddsThem) {
    // The same list seen as a plain ZKList. The compiler no longer checks the class here, so the
    // list itself has to do it at run time.
    ZKList* leaves = branch->_leaves;
    leaves->addObject(makeLeaf(1));
    const std::function<void()> attempts[] = {
        [&] { leaves->addObject("stranger"_zk); },
        [&] { leaves->insertObjectAtIndex("stranger"_zk, 0); },
        [&] { leaves->setObjectAtIndex("stranger"_zk, 0); },
        [&] { leaves->setObjectAtIndex(nullptr, 0); },
        [&] { leaves->setList(makeMixedList()); },
        [&] { leaves->addObjectsFromList(ZKList::createWithObjects("stranger"_zk)); },
        [&] { ZKList::createWithObjects("stranger"_zk)->moveAllObjectsToFrontOfList(leaves); },
    };
    for (const auto& attempt : attempts) {
        EXPECT_THROW(attempt(), ZKException*);
        EXPECT_EQ(sizesOf(branch), Sizes({1}));
    }
}

TEST_F(ZKListOfTest, TakesOnlyItsClassOutOfArchives) {
    const ZKRef<DamagedBranch> damaged = ZKNew<DamagedBranch>();
    damaged->_leaves = makeMixedList();
    // Of the four places in the mixed list the two leaves remain. The second check shows that the
    // decoded list still knows its class. ASSERT_TRUE returns from the lambda alone, so the test
    // goes on with the next format.
    const auto check = [](ZKObject* decoded) {
        auto* decodedBranch = ZKCast<Branch>(decoded);
        ASSERT_TRUE(decodedBranch);
        EXPECT_EQ(decodedBranch->_leaves.getCount(), 2);
        EXPECT_THROW(decodedBranch->_leaves->addObject("stranger"_zk), ZKException*);
    };
    check(ZKNew<ZKUnarchiver>()->getRootObjectForData(ZKNew<ZKArchiver>()->getDataForRootObject(damaged)));
    damaged->_leaves->removeObjectAtIndex(2); // keyed archives hold no null
    // Lives outside the loop because each unarchiver gets its address and calls it while decoding.
    BranchMaker maker;
    for (int32_t format :
         {ZKKeyValueArchiver::XMLPropertyList, ZKKeyValueArchiver::TextPropertyList, ZKKeyValueArchiver::BinaryGraph}) {
        ZKRef<ZKKeyValueArchiver> archiver = ZKNew<ZKKeyValueArchiver>();
        archiver->setOutputFormat(format);
        ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
        unarchiver->setDelegate(&maker);
        check(unarchiver->getRootObjectForData(archiver->getDataForRootObject(damaged)));
    }
}

TEST_F(ZKListOfTest, KeepsTheListOfAnotherClassApart) {
    ZKListOf<OakLeaf> oakLeaves;
    oakLeaves.add(ZKNew<OakLeaf>());
    branch->_leaves = oakLeaves;
    // A plain leaf is valid for the branch but not for a list of oak leaves. If the assignment
    // shared one list, this leaf would end up in both.
    branch->_leaves.add(makeLeaf(1));
    EXPECT_EQ(oakLeaves.getCount(), 1);
}

} // namespace
