/*
 * Checks that class models survive being written and read, keep their state when a file is
 * unusable, and stay consistent when classes are renamed, merged or released. The fixture gives
 * each test a temporary folder and helpers that build models from bare class names and join name
 * lists into one string to compare. Models own descriptions and submodels, while the pointers back
 * up the tree must be cleared when an owner goes. The last tests look at attribute types, which
 * are shared objects, and at an attribute that passes through a binary archive.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

// A folder that goes with the test.
class ZKClassModelTest : public testing::Test {
protected:
    ZKClassModelTest() {
        // mkdtemp overwrites the six X characters in place, so the name has to be a writable array
        // and not a pointer to a literal.
        char name[] = "/tmp/ZKClassModelTest-XXXXXX";
        folder = mkdtemp(name);
    }
    ~ZKClassModelTest() override {
        // Removes the folder with whatever the test wrote there. A nonzero status from rm counts
        // as a failure of the test.
        std::string command = "rm -r " + folder;
        EXPECT_EQ(std::system(command.c_str()), 0);
    }
    ZKFilePath* getPath(const std::string& name) {
        return ZKFilePath::createWithPosixPath(ZKString::createWithCString((folder + "/" + name).c_str()));
    }

    static ZKRef<ZKClassDescription> newDescription(ZKString* name, ZKString* superclassName = nullptr) {
        ZKRef<ZKClassDescription> description = ZKNew<ZKClassDescription>();
        description->setClassname(name);
        description->setSuperClassname(superclassName);
        return description;
    }
    static ZKRef<ZKClassModel> newModel(const std::vector<const char*>& classnames) {
        ZKRef<ZKClassModel> model = ZKNew<ZKClassModel>();
        for (const char* name : classnames)
            model->addClassDescription(newDescription(ZKString::createWithCString(name)));
        return model;
    }
    static std::string join(ZKList* names) { return ZKString::createByJoiningComponents(names, " "_zk)->getCString(); }

    std::string folder;
    // Opened before the test body runs and closed after it, so objects that a test holds by plain
    // pointer stay valid throughout.
    ZKPoolScope pool;
};

TEST_F(ZKClassModelTest, ComesBackFromItsFile) {
    ZKRef<ZKClassModel> model = newModel({"PlanetModelTest"});
    ZKClassDescription* planet = model->getClassDescriptionForClassname("PlanetModelTest"_zk);
    planet->addAttribute(ZKAttribute::createWithKeyAndType("mass"_zk, ZKAttributeType::getAttributeTypeForCType('f')));
    planet->addRelationship(ZKRelationship::createToManyRelationship("moons"_zk, "MoonModelTest"_zk));
    planet->setSuperClassname("ZKObject"_zk);
    // This description is empty on purpose: ZKAttribute is a registered class, and reading must
    // not replace its real description with this one.
    model->addClassDescription(newDescription("ZKAttribute"_zk));
    model->addSubmodel(newModel({}));
    model->getSubmodels()->getObjectAtIndex<ZKClassModel>(0)->setName("Moons"_zk);
    // The submodel was added before it had a name, so the list of submodel names has to be brought
    // up to date before the model is written.
    model->updateSubmodelNames();
    model->getUserInfo()->setObjectForKey("me"_zk, "author"_zk);
    ASSERT_TRUE(model->writeToFile(getPath("Space.model")));

    ZKRef<ZKClassModel> copy = ZKNew<ZKClassModel>();
    copy->readFromFile(getPath("Space.model"));
    // Nobody named the model. The name comes from the file, without folder and extension:
    // "Space.model" gives "Space".
    EXPECT_STREQ(copy->getName()->getCString(), "Space");
    EXPECT_EQ(join(copy->getClassDescriptionNames()), "PlanetModelTest ZKAttribute");
    EXPECT_EQ(join(copy->getSubmodelNames()), "Moons");
    EXPECT_TRUE("me"_zk->isEqual(copy->getUserInfo()->getObjectForKey("author"_zk)));
    ZKClassDescription* planetCopy = copy->getClassDescriptionForClassname("PlanetModelTest"_zk);
    ASSERT_TRUE(planetCopy);
    // The way back from a description to its model must lead to the copy, not to the model that
    // was written.
    EXPECT_EQ(planetCopy->getClassModel(), copy);
    EXPECT_STREQ(planetCopy->getSuperClassname()->getCString(), "ZKObject");
    ZKAttribute* mass = planetCopy->getAttributeForKey("mass"_zk);
    // Stops the test here if the type is lost, since the next lines dereference it.
    ASSERT_TRUE(mass && mass->getType());
    EXPECT_STREQ(mass->getType()->getCType()->getCString(), "f");
    EXPECT_EQ(mass->getOwnerClassDescription(), planetCopy);
    ZKRelationship* moons = planetCopy->getRelationshipForKey("moons"_zk);
    ASSERT_TRUE(moons);
    // Neither the range nor the ownership was set above: a to-many relationship starts with 0 to
    // many and owns its destination.
    EXPECT_EQ(moons->getDestinationCardinality(), (ZKCardinality{0, ZKCardinality::many}));
    EXPECT_TRUE(moons->sourceOwnsDestination());

    // A class that is registered keeps the description it has.
    EXPECT_EQ(copy->getClassDescriptions()->getObjectAtIndex(1), ZKAttribute::classDescription());
    // The description written to the file had no attributes or relationships, so a sum above 0
    // shows that the registered one was left as it was.
    EXPECT_GT(ZKAttribute::classDescription()->getAttributes()->getCount() +
                  ZKAttribute::classDescription()->getRelationships()->getCount(),
              0);
}

TEST_F(ZKClassModelTest, ReadsAFileThatHoldsOnlyTheDescriptions) {
    ZKRef<ZKClassModel> model = newModel({"LonelyModelTest"});
    // The root of this archive is the bare list of descriptions, without names of submodels or
    // user info around it. Reading has to accept it and come up with an empty list of submodel
    // names.
    ASSERT_TRUE(
        ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(model->getClassDescriptions(), getPath("Old.model")));
    ZKRef<ZKClassModel> copy = ZKNew<ZKClassModel>();
    copy->readFromFile(getPath("Old.model"));
    EXPECT_EQ(join(copy->getClassDescriptionNames()), "LonelyModelTest");
    EXPECT_EQ(copy->getSubmodelNames()->getCount(), 0);
}

TEST_F(ZKClassModelTest, StaysAsItIsWhenAFileFails) {
    ZKRef<ZKClassModel> model = newModel({"SteadyModelTest"});
    // The folder "nowhere" does not exist, so writing fails and says so by its result. Reading a
    // missing file reports nothing, and the model just stays as it is.
    EXPECT_FALSE(model->writeToFile(getPath("nowhere/Space.model")));
    model->readFromFile(getPath("missing.model"));
    // Three roots that can be unarchived but hold no model: a string, a dictionary whose
    // "classdescriptions" is a string, and a list that holds a string where a description belongs.
    ZKObject* wrongRoots[] = {
        "text"_zk,
        ZKDictionary::createWithObjectsAndKeys("text"_zk, "classdescriptions"_zk),
        ZKList::createWithObjects("text"_zk),
    };
    for (ZKObject* root : wrongRoots) {
        ASSERT_TRUE(ZKNew<ZKKeyValueArchiver>()->writeRootObjectToFile(root, getPath("wrong.model")));
        model->readFromFile(getPath("wrong.model"));
    }
    EXPECT_EQ(join(model->getClassDescriptionNames()), "SteadyModelTest");
    // The name is taken from a file only when the file could be used, so neither "missing" nor
    // "wrong" may turn up here.
    EXPECT_FALSE(model->getName());
}

TEST_F(ZKClassModelTest, NamesAndFindsClassesInItsTree) {
    ZKRef<ZKClassModel> root = newModel({"ZKView", "ZKViewController", ""});
    ZKRef<ZKClassModel> submodel = newModel({"SXTrack"});
    ZKRef<ZKClassModel> leaf = newModel({"SXNote"});
    root->addSubmodel(submodel);
    submodel->addSubmodel(leaf);
    // The empty class name is passed over; if it counted, nothing would be common to the three. A
    // model without classes has no prefix at all, which is null and not an empty string.
    EXPECT_STREQ(root->getClassnamePrefix()->getCString(), "ZKView");
    EXPECT_FALSE(ZKNew<ZKClassModel>()->getClassnamePrefix());
    // The names reach one level down and leave out SXNote, while the descriptions cover the whole
    // tree: 3 + 1 + 1 = 5. The two spaces in a row surround the empty name.
    EXPECT_EQ(join(root->getAllClassDescriptionNames()), "ZKView ZKViewController  SXTrack");
    EXPECT_EQ(root->getAllClassDescriptions()->getCount(), 5);
    // The search goes up as well: the leaf has no ZKView of its own and finds the one in the root.
    // A null name raises an exception.
    EXPECT_EQ(leaf->getClassDescriptionForClassname("ZKView"_zk), root->getClassDescriptions()->getFirstObject());
    EXPECT_THROW(leaf->getClassDescriptionForClassname(nullptr), ZKException*);

    root->sortClassDescriptions();
    // The empty name sorts first, hence the space at the start.
    EXPECT_EQ(join(root->getClassDescriptionNames()), " ZKView ZKViewController");
    root->mergeClassModel(newModel({"ZKView", "ZKWindow"}));
    // ZKView is in both models but appears once afterwards, behind ZKViewController, because
    // merged classes go to the end.
    EXPECT_EQ(join(root->getClassDescriptionNames()), " ZKViewController ZKView ZKWindow");

    // Nobody points at a model that has gone.
    ZKRef<ZKClassDescription> description = root->getClassDescriptions()->getFirstObject<ZKClassDescription>();
    // This lets go of the root while the description and the submodels are still held. Their
    // pointers to it must become null, which makes the submodel the root of what remains.
    root = nullptr;
    EXPECT_FALSE(description->getClassModel());
    EXPECT_EQ(leaf->getRootModel(), submodel);
}

TEST_F(ZKClassModelTest, FollowsWhenAClassOrARelationshipGetsANewName) {
    ZKRef<ZKClassModel> model = newModel({"Planet"});
    ZKClassDescription* planet = model->getClassDescriptions()->getFirstObject<ZKClassDescription>();
    ZKRef<ZKClassDescription> moon = newDescription("Moon"_zk, "Planet"_zk);
    model->addClassDescription(moon);
    ZKRelationship* moons = ZKRelationship::createToManyRelationship("moons"_zk, "Moon"_zk);
    planet->addRelationship(moons);
    ZKRelationship* center = ZKRelationship::createToOneRelationship("center"_zk, "Planet"_zk);
    // Names the key on Planet that center answers to, which pairs it with moons. The pairing is by
    // name, so a rename on one side has to reach the other.
    center->setNameToSource("moons"_zk);
    moon->addRelationship(center);
    EXPECT_EQ(moons->getPossibleInverseRelationshipKeys()->getCount(), 1);

    // One rename has to arrive in two places: the superclass of Moon, and the destination of the
    // relationship that points back.
    planet->_editClassname("World"_zk);
    EXPECT_STREQ(moon->getSuperClassname()->getCString(), "World");
    EXPECT_STREQ(center->getDestinationClassname()->getCString(), "World");
    moons->_editNameToDestination("satellites"_zk);
    EXPECT_STREQ(center->getNameToSource()->getCString(), "satellites");
    EXPECT_EQ(planet->getRelationshipForKey("satellites"_zk), moons);
    // The planet finds its relationship under the new key only; the old one must not linger.
    EXPECT_FALSE(planet->getRelationshipForKey("moons"_zk));
}

TEST(ZKAttributeType, IsShared) {
    ZKPoolScope pool;
    EXPECT_EQ(ZKAttributeType::getAttributeTypeForCType('i'), ZKAttributeType::getAttributeTypeForCTypeString("i"_zk));
    ZKAttributeType* type = ZKAttributeType::getAttributeTypeForClassname("ZKString"_zk);
    // The second string is a new object with the same characters, so types are looked up by
    // content and not by the identity of the name.
    EXPECT_EQ(type, ZKAttributeType::getAttributeTypeForClassname(ZKString::createWithCString("ZKString")));
    EXPECT_STREQ(type->getCType()->getCString(), "@");
    EXPECT_STREQ(type->getName()->getCString(), "ZKString");
    EXPECT_STREQ(type->getClassname()->getCString(), "ZKString");
}

TEST(ZKAttribute, ComesBackFromABinaryArchive) {
    ZKPoolScope pool;
    ZKRef<ZKAttribute> attribute =
        ZKAttribute::createWithKeyAndType("mass"_zk, ZKAttributeType::getAttributeTypeForClassname("ZKNumber"_zk));
    attribute->setIsTransient(true);
    ZKData* data = ZKNew<ZKArchiver>()->getDataForRootObject(attribute);
    auto* copy = ZKCast<ZKAttribute>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
    ASSERT_TRUE(copy && copy->getType());
    EXPECT_STREQ(copy->getName()->getCString(), "mass");
    EXPECT_TRUE(copy->isTransient());
    EXPECT_STREQ(copy->getType()->getClassname()->getCString(), "ZKNumber");
    // No maximum length was set, and the type reports that as -1 after the round trip too.
    EXPECT_EQ(copy->getType()->getMaxLength(), -1);
}

} // namespace
