/*
 * Reads one value at a time through SXScriptParameters and checks which complaint, if any, a
 * script's writer gets. getFault() stores the value in the user info of a fresh action under
 * "key", hands the parameters to a reader and answers the reason of the exception, so a test
 * compares plain strings. The readers take no state with them, which lets the same set run again
 * with no value at all.
 */
#include "Common/Application/Scripting/SXScriptParameters.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <gtest/gtest.h>

namespace {

/// What the script's writer is told, or "" when there is no fault.
template <class Read>
std::string getFault(ZKObject* value, Read read) {
    const ZKRef<ZKAction> action = ZKNew<ZKAction>();
    // A null value leaves the key unset, which stands for a parameter that the script doesn't
    // give.
    if (value)
        action->getUserInfo()->setObjectForKey(value, "key"_zk);
    try {
        read(SXScriptParameters(action));
        return "";
    } catch (ZKException* exception) {
        EXPECT_TRUE(exception->getName()->isEqualToCString("ScriptingException"));
        return exception->getReason()->getUTF8String();
    }
}

TEST(SXScriptParameters, TellTheWriterWhatIsWrong) {
    ZKPoolScope pool;
    const auto readNumber = [](const SXScriptParameters& script) { script.getNumber("key"); };
    const auto readPositive = [](const SXScriptParameters& script) { script.getPositiveNumber("key"); };
    const auto readString = [](const SXScriptParameters& script) { script.getString("key"); };
    const auto readNote = [](const SXScriptParameters& script) { script.getFrequencyOfNote("key"); };
    const auto readFormat = [](const SXScriptParameters& script) {
        static constexpr SXScriptParameters::Choice formats[] = {{"WAV", 2}, {"AIFF", 3}};
        // A missing key falls back to 3, so this reader also passes the round with null; "AIFF"
        // has to get its 3 from the table.
        EXPECT_EQ(script.getChoice("key", formats).value_or(3), 3);
    };
    ZKNumber* zero = ZKNumber::createWithInt(0);
    EXPECT_EQ(getFault("12"_zk, readNumber), "Parameter 'key' has to be a number!");
    EXPECT_EQ(getFault(zero, readNumber), "");
    EXPECT_EQ(getFault(zero, readPositive), "Parameter 'key' has invalid data!");
    EXPECT_EQ(getFault(zero, readString), "Parameter 'key' has to be a string!");
    EXPECT_EQ(getFault("WAVE"_zk, readFormat), "Parameter 'key' has invalid string!");
    EXPECT_EQ(getFault("AIFF"_zk, readFormat), "");
    EXPECT_EQ(getFault("H 3"_zk, readNote), "Parameter 'key' has invalid data!");
    EXPECT_EQ(getFault("C"_zk, readNote), "Parameter 'key' has invalid data!"); // of which octave?
    // The plus turns each lambda into a plain function pointer; without it the five types differ
    // and the list has no common one.
    for (const auto read : {+readNumber, +readPositive, +readString, +readNote, +readFormat})
        EXPECT_EQ(getFault(nullptr, read), "");
}

TEST(SXScriptParameters, KnowTheNotesOfTheToneScale) {
    ZKPoolScope pool;
    const ZKRef<ZKAction> action = ZKNew<ZKAction>();
    action->getUserInfo()->setObjectForKey("A 3"_zk, "key"_zk);
    // A is 440 Hz in octave 3 here, where scientific pitch notation counts it as A4.
    EXPECT_NEAR(*SXScriptParameters(action).getFrequencyOfNote("key"), 440, 0.01);
}

} // namespace
