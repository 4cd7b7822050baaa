/*
 * Follows an object from its creation to its last release, then looks at what it knows about its
 * class, how it describes and compares itself, and how a class description creates and counts
 * instances. Witness writes its teardown steps into a string, so their order and number can be
 * compared. Messages that are printed rather than raised are caught from standard output.
 */
#include "tests/ZKFoundation/Runtime/Raised.h"
#include "tests/ZKFoundation/Runtime/SampleClasses.h"

#include <gtest/gtest.h>

namespace {

// Says when it is taken apart.
class Witness : public ZKObject {
    ZK_OBJECT(Witness, ZKObject)
public:
    ~Witness() override { *_events += "destructor "; }
    // The extra retain and release bring the count up and down again during teardown. If that
    // started a second teardown, the events would be listed twice.
    void releaseObjects() override {
        *_events += "releaseObjects ";
        // Whoever tidies up may hold on to the object for a moment.
        retain();
        release();
    }

    // The default target lets a Witness write its events even when no test has given it a string.
    inline static std::string nobodyAsks;
    std::string* _events = &nobodyAsks;
};
ZK_DESCRIBE(Witness);

TEST(ZKObject, IsDestroyedOnceByItsLastRelease) {
    std::string events;
    // The count starts at 1, goes to 3 and back to 1, so the release further down is the one that
    // destroys.
    Witness* witness = (new Witness)->init();
    witness->_events = &events;
    EXPECT_EQ(witness->getRetainCount(), 1);
    witness->retain();
    witness->retain();
    witness->release();
    witness->release();
    EXPECT_EQ(events, "");
    // A regular last release must print nothing, in contrast to the plain delete tested below.
    testing::internal::CaptureStdout();
    witness->release();
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "");
    EXPECT_EQ(events, "releaseObjects destructor ");
}

// Each new list holds the one before, so dropping the last sets off a million releases in a row.
// If each ran nested in the one before, the stack could overflow.
TEST(ZKObject, MayBeTheFirstOfAMillionInAChain) {
    ZKRef<ZKList> first;
    for (int i = 0; i < 1000000; ++i) {
        ZKRef<ZKList> list = ZKNew<ZKList>();
        if (first)
            list->addObject(first);
        first = list;
    }
    first = nullptr;
}

TEST(ZKObject, WarnsWhenItIsDeleted) {
    testing::internal::CaptureStdout();
    delete (new ZKObject)->init();
    EXPECT_NE(testing::internal::GetCapturedStdout().find("was not initiated by ZKObject::release()"),
              std::string::npos);
}

TEST(ZKObject, SurvivesAutoreleaseWithoutPool) {
    ZKObject* object = (new ZKObject)->init();
    testing::internal::CaptureStdout();
    object->autorelease();
    EXPECT_NE(testing::internal::GetCapturedStdout().find("No autorelease pool in place. Cannot autorelease"),
              std::string::npos);
    // The failed autorelease has not taken the reference, so the caller still has to release it.
    EXPECT_EQ(object->getRetainCount(), 1);
    object->release();
}

TEST(ZKObject, KnowsItsClassAndTheClassesAbove) {
    ZKPoolScope pool;
    ZKObject* dial = ZKNew<SampleDial>().autorelease();
    ZKObject* knob = ZKNew<SampleKnob>().autorelease();
    EXPECT_TRUE(dial->isKindOfClassWithName("SampleDial"_zk));
    EXPECT_TRUE(dial->isKindOfClassWithName("SampleKnob"_zk));
    EXPECT_TRUE(dial->isKindOfClassWithName("ZKObject"_zk));
    EXPECT_FALSE(knob->isKindOfClassWithName("SampleDial"_zk));
    EXPECT_TRUE(dial->isMemberOfClassWithName("SampleDial"_zk));
    EXPECT_FALSE(dial->isMemberOfClassWithName("SampleKnob"_zk));
    EXPECT_TRUE(dial->isKindOfClassOfObject(knob));
    EXPECT_FALSE(knob->isKindOfClassOfObject(dial));
    EXPECT_FALSE(dial->isMemberOfClassOfObject(knob));
    EXPECT_FALSE(dial->isKindOfClassOfObject(nullptr));
}

TEST(ZKObject, DescribesItselfByClassAndAddress) {
    ZKPoolScope pool;
    ZKObject* knob = ZKNew<SampleKnob>().autorelease();
    char expected[64];
    snprintf(expected, sizeof expected, "SampleKnob (0X%lX)", reinterpret_cast<unsigned long>(knob));
    EXPECT_STREQ(knob->getObjectDescription()->getCString(), expected);
    // The format "%@" inserts the same description that the object gives of itself.
    EXPECT_STREQ(ZKString::createWithFormat("%@", knob)->getCString(), expected);
}

TEST(ZKObject, ComparesOnlyWithItself) {
    ZKPoolScope pool;
    ZKObject* first = ZKNew<ZKObject>().autorelease();
    ZKObject* second = ZKNew<ZKObject>().autorelease();
    EXPECT_EQ(first->compare(first), 0);
    EXPECT_FALSE(first->isEqual(second));
    EXPECT_FALSE(first->isNotEqual(nullptr));
    // Asking for equality with another object simply gives false, but asking for an order raises,
    // since a plain ZKObject has none.
    EXPECT_EQ(nameRaisedBy([&] { first->compare(second); }), "ZKNotImplementedException");
}

TEST(ZKObject, IsMadeFromTheNameOfItsClass) {
    ZKPoolScope pool;
    ZKClassDescription* description = ZKClassDescription::getClassDescriptionForClassname("SampleDial"_zk);
    ASSERT_TRUE(description);
    // The new object arrives with a reference that belongs to the caller. Adopting takes it over,
    // so that the ZKRef gives it back at the end.
    ZKRef<ZKObject> object = ZKRef<ZKObject>::adopt(description->createNewObject());
    EXPECT_TRUE(ZKCast<SampleDial>(object));
    ZKRef<ZKObject> sibling = ZKRef<ZKObject>::adopt(object->createNewInstance());
    EXPECT_TRUE(sibling->isMemberOfClassOfObject(object));
}

TEST(ZKObject, IsCountedWhileTheMonitorIsOn) {
    ZKPoolScope pool;
    ZKClassDescription* description = SampleKnob::classDescription();
    ZKObject::setAllocationMonitorEnabled(true);
    ZKRef<SampleKnob> knob = ZKNew<SampleKnob>();
    // Switching the monitor off does not stop the bookkeeping for a knob already counted: its
    // release still takes the count from 1 to 0.
    ZKObject::setAllocationMonitorEnabled(false);
    EXPECT_EQ(description->getInstanceCount(), 1);
    knob = nullptr;
    EXPECT_EQ(description->getInstanceCount(), 0);
}

} // namespace
