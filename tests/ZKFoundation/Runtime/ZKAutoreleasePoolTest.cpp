/*
 * Checks when autorelease pools let go of their objects, by counting the living instances of a few
 * small classes. Constructors and destructors move one shared counter, which each test must leave
 * at zero for the next. Two subclasses do something awkward while they are released: one
 * autoreleases a successor, the other raises.
 */
#include "ZKFoundation/ZKFoundation.h"

#include <gtest/gtest.h>

namespace {

// Shared by the tests that count, so an object leaked in one of them would also fail later ones.
int alive = 0;

class Counted : public ZKObject {
    ZK_OBJECT(Counted, ZKObject)
public:
    Counted() { ++alive; }
    ~Counted() override { --alive; }
};
ZK_DESCRIBE(Counted);

// Autoreleases another object when it goes.
class Chained : public Counted {
    ZK_OBJECT(Chained, Counted)
public:
    void releaseObjects() override {
        if (_length > 0) {
            // The successor lands in the pool that is being drained at that moment.
            ZKRef<Chained> next = ZKNew<Chained>();
            next->_length = _length - 1;
            next.autorelease();
        }
    }

    int _length = 0;
};
ZK_DESCRIBE(Chained);

class Raising : public Counted {
    ZK_OBJECT(Raising, Counted)
public:
    void releaseObjects() override {
        if (_raises)
            ZKRaiseExceptionWithName("ZKKeyValueCodingException");
    }

    bool _raises = false;
};
ZK_DESCRIBE(Raising);

void autoreleaseObjects(int count) {
    for (int i = 0; i < count; ++i)
        ZKNew<Counted>().autorelease();
}

TEST(ZKAutoreleasePool, WaitsForItsThreshold) {
    {
        ZKPoolScope pool;
        pool->setDrainThreshold(10);
        autoreleaseObjects(9);
        // Nine objects stay below the threshold of ten, so nothing is released yet.
        pool->drain();
        EXPECT_EQ(alive, 9);
        autoreleaseObjects(1);
        pool->drain();
        EXPECT_EQ(alive, 0);
        // Three are below the threshold too, but the end of the scope releases them regardless.
        autoreleaseObjects(3);
    }
    EXPECT_EQ(alive, 0);
}

TEST(ZKAutoreleasePool, ReleasesWhatArrivesWhileItDrains) {
    ZKPoolScope pool;
    ZKRef<Chained> first = ZKNew<Chained>();
    // Length 5 makes six objects in a row, with lengths 5 down to 0, and one drain must release
    // them all.
    first->_length = 5;
    first.autorelease();
    pool->drain();
    EXPECT_EQ(alive, 0);
}

TEST(ZKAutoreleasePool, LeavesObjectsToTheInnermostPool) {
    ZKPoolScope outer;
    {
        ZKPoolScope inner;
        autoreleaseObjects(1);
        outer->drain();
        EXPECT_EQ(alive, 1);
    }
    EXPECT_EQ(alive, 0);
    EXPECT_EQ(ZKAutoreleasePool::getCurrentPool(), outer.operator->());
}

TEST(ZKAutoreleasePool, ReleasesAnObjectAsOftenAsItWasGiven) {
    ZKRef<Counted> object = ZKNew<Counted>();
    {
        ZKPoolScope pool;
        // Each retain is matched by one entry in the pool: 1 + 2 = 3 now, and 1 after the pool has
        // gone.
        object->retain()->autorelease();
        object->retain()->autorelease();
        EXPECT_EQ(object->getRetainCount(), 3);
    }
    EXPECT_EQ(object->getRetainCount(), 1);
}

TEST(ZKAutoreleasePool, ReportsWhatAReleaseRaisesAndGoesOn) {
    // Static, so that the handler can reach it without a capture.
    static int32_t reportCount;
    reportCount = 0;
    ZKSetUncaughtExceptionHandler([](ZKException*) { ++reportCount; });
    ZKPoolScope pool;
    autoreleaseObjects(1);
    // The pool still holds the object, so the returned pointer may be used to arm it. It sits
    // between other objects to show that those after it are released as well.
    ZKNew<Raising>().autorelease()->_raises = true;
    autoreleaseObjects(2);
    pool->drain();
    ZKSetUncaughtExceptionHandler(nullptr);
    EXPECT_EQ(alive, 0);
    EXPECT_EQ(reportCount, 1);
}

TEST(ZKAutoreleasePool, RefusesToBeAutoreleased) {
    ZKPoolScope pool;
    testing::internal::CaptureStdout();
    EXPECT_EQ(pool->autorelease(), pool.operator->());
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Cannot autorelease an ZKAutoreleasePool\n");
}

} // namespace
