/*
 * Checks calls made by method name, with a signature that gives one character for the result and
 * one for each argument. An invocation is created with target, name and values, and mistakes in
 * these show only when it is invoked. Values are converted between plain and boxed form where the
 * method needs it. Further tests cover which names an object admits to, how a call is described
 * and how it survives archiving.
 */
#include "tests/ZKFoundation/Runtime/Raised.h"
#include "tests/ZKFoundation/Runtime/SampleClasses.h"

#include <gtest/gtest.h>

namespace {

TEST(ZKMethodInvocation, CallsAMethodByItsName) {
    ZKPoolScope pool;
    SampleKnob* knob = ZKNew<SampleKnob>().autorelease();
    // In "v@", v means no result and @ an object argument.
    ZKMethodInvocation::createInvocation(knob, "setTitle", "v@", "Cutoff"_zk)->invoke();
    ZKMethodInvocation* getTitle = ZKMethodInvocation::createInvocation(knob, "getTitle", "@");
    // Compares pointers, so it relies on equal _zk literals being the same object.
    EXPECT_EQ(getTitle->invoke(), "Cutoff"_zk);
    EXPECT_EQ(getTitle->getResult<ZKString*>(), "Cutoff"_zk);

    // R, i and b stand for the rectangle, the integer and the bool, in the order of the
    // parameters.
    ZKMethodInvocation::createInvocation(knob, "place", "vRib", ZKRect{1, 2, 30, 40}, 7, true)->invoke();
    EXPECT_EQ(knob->getFrame(), (ZKRect{1, 2, 30, 40}));
    EXPECT_EQ(knob->_order, 7);
    EXPECT_TRUE(knob->isVisible());
}

TEST(ZKMethodInvocation, ReachesInheritedMethods) {
    ZKPoolScope pool;
    SampleDial* dial = ZKNew<SampleDial>().autorelease();
    // SampleDial doesn't describe setLevel, so the search has to go on in SampleKnob. The double
    // 0.5 arrives as a float.
    ZKMethodInvocation::createInvocation(dial, "setLevel", "vf", 0.5)->invoke();
    EXPECT_EQ(dial->getLevel(), 0.5f);
}

TEST(ZKMethodInvocation, TakesValuesOutOfTheirBoxesAndPutsThemIn) {
    ZKPoolScope pool;
    SampleKnob* knob = ZKNew<SampleKnob>().autorelease();
    for (ZKObject* boxed : {static_cast<ZKObject*>(ZKNumber::createWithFloat(0.25f)),
                            static_cast<ZKObject*>(ZKString::createWithCString("0.25"))}) {
        // Clears the level, so the second round can't pass on what the first one stored.
        knob->setLevel(0);
        ZKMethodInvocation::createInvocation(knob, "setLevel", "v@", boxed)->invoke();
        EXPECT_EQ(knob->getLevel(), 0.25f);
    }
    // The signature asks for an object though getLevel returns a float, so the result comes boxed
    // in a ZKNumber of type f.
    auto* level = ZKCast<ZKNumber>(ZKMethodInvocation::createInvocation(knob, "getLevel", "@")->invoke());
    ASSERT_TRUE(level);
    EXPECT_EQ(level->getType(), 'f');
    EXPECT_EQ(level->getFloatValue(), 0.25f);
    // A char survives being boxed and taken out again; the next line takes one out of an integer
    // number.
    EXPECT_EQ(ZKArgument(ZKArgument('q').toObject()).as<char>(), 'q');
    EXPECT_EQ(ZKArgument(ZKNumber::createWithInt('q')).as<char>(), 'q');
}

TEST(ZKMethodInvocation, RefusesWhatTheMethodCannotTake) {
    ZKPoolScope pool;
    SampleKnob* knob = ZKNew<SampleKnob>().autorelease();
    ZKObject* list = ZKNew<ZKList>().autorelease();
    // Creates and invokes in one go and answers the exception's name alone, whatever its reason
    // says.
    auto call = [&](const char* name, const char* signature, auto... values) {
        return nameRaisedBy([&] { ZKMethodInvocation::createInvocation(knob, name, signature, values...)->invoke(); });
    };
    // A list can become neither a string nor a float, which is an invalid type. An argument absent
    // from the signature, or announced there without a value, is an invalid argument. An unknown
    // name is a key value coding error.
    EXPECT_EQ(call("setTitle", "v@", list), "ZKInvalidTypeException");
    EXPECT_EQ(call("setLevel", "v@", list), "ZKInvalidTypeException");
    EXPECT_EQ(call("setLevel", "v"), "ZKInvalidArgumentException");
    EXPECT_EQ(call("setLevel", "vf"), "ZKInvalidArgumentException");
    EXPECT_EQ(call("explode", "v"), "ZKKeyValueCodingException");
    // The refused list must not have reached the setter.
    EXPECT_EQ(knob->getTitle(), nullptr);
}

TEST(ZKMethodInvocation, RespondsToAnnouncedNamesOnly) {
    ZKPoolScope pool;
    SampleDial* dial = ZKNew<SampleDial>().autorelease();
    EXPECT_TRUE(dial->respondsToSelector("getAngle"));
    EXPECT_TRUE(dial->respondsToSelector("setLevel"));
    // Known from the base class, without an entry in either sample table.
    EXPECT_TRUE(dial->respondsToSelector("getObjectDescription"));
    EXPECT_FALSE(dial->respondsToSelector("isVisible"));
    EXPECT_FALSE(dial->respondsToSelector("getValueForKey"));
    // The "@" asks for the result as an object, which ZKBoolFromObject then unpacks.
    ZKMethodArguments arguments("@");
    // isVisible is denied above but still runs when called by name.
    EXPECT_TRUE(ZKBoolFromObject(dial->performSelector("isVisible", arguments)) == false);
}

TEST(ZKMethodInvocation, DescribesTheCall) {
    ZKPoolScope pool;
    SampleKnob* knob = ZKNew<SampleKnob>().autorelease();
    ZKMethodInvocation* invocation = ZKMethodInvocation::createInvocation(knob, "place", "vRib", ZKRect(), 12, true);
    std::string expected = knob->getShortDescription()->getCString();
    // Values appear in the order of the arguments: the rectangle only as its type, the bool as
    // 001.
    expected += "->place(ZKRect, 12, 001);";
    EXPECT_STREQ(invocation->getObjectDescription()->getCString(), expected.c_str());
}

TEST(ZKMethodInvocation, WorksAgainWhenItComesFromAnArchive) {
    ZKPoolScope pool;
    ZKList* target = ZKNew<ZKList>().autorelease();
    // The invocation is never invoked, so the name needs no method behind it. The arguments mix
    // objects, an integer and a float to cover both kinds of storage.
    ZKMethodInvocation* invocation = ZKMethodInvocation::createInvocation(
        target, "insertObjectIntoNowhere", "v@if@", "first"_zk, 3, 1.5f, ZKNumber::createWithInt(9));
    ZKData* data = ZKNew<ZKArchiver>()->getDataForRootObject(invocation);
    ASSERT_TRUE(data);
    auto* decoded = ZKCast<ZKMethodInvocation>(ZKNew<ZKUnarchiver>()->getRootObjectForData(data));
    ASSERT_TRUE(decoded);
    EXPECT_STREQ(decoded->getMethodName(), "insertObjectIntoNowhere");
    EXPECT_STREQ(decoded->getMethodSignature(), "v@if@");
    // The decoded target is a new list, so its class is checked and not its address.
    EXPECT_TRUE(ZKCast<ZKList>(decoded->getTarget()));
    EXPECT_STREQ(decoded->getArgumentAtIndex(0).as<ZKString*>()->getCString(), "first");
    EXPECT_EQ(decoded->getArgumentAtIndex(1).as<int32_t>(), 3);
    EXPECT_EQ(decoded->getArgumentAtIndex(2).as<float>(), 1.5f);
    EXPECT_EQ(decoded->getArgumentAtIndex(3).as<ZKNumber*>()->getIntValue(), 9);
}

} // namespace
