/*
 * Checks reading and writing of values by key: through accessors, through described fields and
 * through methods an object dispatches by hand. One class has fields only, one has accessors whose
 * numbers differ from the field's, and one answers without any table. Values pass through
 * conversion on the way in and come back boxed. The sample song, its tracks and tags serve for key
 * paths and for relationships whose two ends must agree. Several reads are made twice, because the
 * first looks up the way to a value and later ones reuse it.
 */
#include "tests/ZKFoundation/Model/SampleSong.h"
#include "tests/ZKFoundation/Runtime/Raised.h"

#include <gtest/gtest.h>

namespace {

// A field of every type, and no accessors.
class Measurement : public ZKObject {
    ZK_OBJECT(Measurement, ZKObject)
public:
    bool _flag = false;
    int8_t _tiny = 0;
    int16_t _small = 0;
    int32_t _whole = 0;
    int64_t _large = 0;
    float _real = 0;
    double _exact = 0;
    ZKPoint _point;
    ZKSize _size;
    ZKRange _range;
    ZKRect _rect;
    ZKRef<ZKString> _text;
    ZKRef<ZKList> _list;
};

// The names carry an underscore while the tests use keys without it, so "flag" has to find _flag.
ZK_DESCRIBE(Measurement)
    .field<&Measurement::_flag>("_flag")
    .field<&Measurement::_tiny>("_tiny")
    .field<&Measurement::_small>("_small")
    .field<&Measurement::_whole>("_whole")
    .field<&Measurement::_large>("_large")
    .field<&Measurement::_real>("_real")
    .field<&Measurement::_exact>("_exact")
    .field<&Measurement::_point>("_point")
    .field<&Measurement::_size>("_size")
    .field<&Measurement::_range>("_range")
    .field<&Measurement::_rect>("_rect")
    .field<&Measurement::_text>("_text")
    .field<&Measurement::_list>("_list");

// Has accessors, an action, and a setter that refuses some values.
class Fader : public ZKObject {
    ZK_OBJECT(Fader, ZKObject)
public:
    // Ten times the field, so a test can tell whether a value came through the accessor or
    // straight from the field.
    float getLevel() const { return _level * 10; }
    void setLevel(float level) {
        // Raises before anything is stored, so a refused value leaves the field as it was.
        if (level < 0)
            ZKRaiseException("FaderException", "too low");
        _level = level / 10;
    }
    // Read under the key "loud", without the "is".
    bool isLoud() const { return _level > 0.5f; }
    // Returns nothing and counts its calls, which reveals a read that ran it by mistake.
    void reset() { ++_resetCount; }

    float _level = 0;
    int32_t _resetCount = 0;
};

ZK_DESCRIBE(Fader)
    .field<&Fader::_level>("_level")
    .field<&Fader::_resetCount>("_resetCount")
    .method<&Fader::getLevel>("getLevel")
    .method<&Fader::setLevel>("setLevel")
    .method<&Fader::isLoud>("isLoud")
    .method<&Fader::reset>("reset");

// Answers methods that stand in no table.
class Oracle : public ZKObject {
    ZK_OBJECT(Oracle, ZKObject)
public:
    // Handles two names and passes every other on to the base class, so inherited methods stay
    // within reach.
    ZKObject* performSelector(const char* methodName, ZKMethodArguments& arguments) override {
        if (std::strcmp(methodName, "getAnswer") == 0)
            return arguments.setResult(_answer);
        if (std::strcmp(methodName, "setAnswer") != 0)
            return Inherited::performSelector(methodName, arguments);
        // The value to set stands at index 1 here, unlike in getArgumentAtIndex of an invocation,
        // which counts from 0.
        _answer = arguments.get<int32_t>(1);
        return nullptr;
    }
    int32_t _answer = 42;
};

// Empty on purpose of the test: the key "answer" can be found only by asking performSelector.
ZK_DESCRIBE(Oracle);

// Takes null as well, so a missing value can be compared as text.
std::string describe(ZKObject* object) { return object ? object->getObjectDescription()->getCString() : "none"; }

TEST(ZKObjectKeyValueCoding, TurnsNumbersTextsAndGeometryIntoWhatTheFieldHolds) {
    ZKPoolScope pool;
    // Each row gives a key, the value set and the value expected back. Integers are cut to the
    // field's width: 0x1FF keeps its low byte FF, which is -1 in eight bits. Floats lose their
    // fraction, so 7.9 is stored as 7. The text "yes" means true, but "Y" doesn't. 1 << 40 shows
    // that large integers aren't squeezed through 32 bits.
    struct {
        const char* key;
        ZKObject* value;
        ZKObject* stored;
    } cases[] = {
        {"flag", ZKNumber::createWithInt(1), ZKNumber::createWithBool(true)},
        {"flag", "yes"_zk, ZKNumber::createWithBool(true)},
        {"flag", "Y"_zk, ZKNumber::createWithBool(false)},
        {"tiny", ZKNumber::createWithInt(0x1FF), ZKNumber::createWithInt(-1)},
        {"small", "-300"_zk, ZKNumber::createWithInt(-300)},
        {"whole", ZKNumber::createWithFloat(7.9f), ZKNumber::createWithInt(7)},
        {"large", ZKNumber::createWithInt64(1LL << 40), ZKNumber::createWithInt64(1LL << 40)},
        {"real", "2.5"_zk, ZKNumber::createWithFloat(2.5f)},
        {"exact", ZKNumber::createWithDouble(0.1), ZKNumber::createWithDouble(0.1)},
        {"point", "3,4.5"_zk, ZKValue::createWithPoint(3, 4.5f)},
        {"size", ZKValue::createWithSize(5, 6), ZKValue::createWithSize(5, 6)},
        {"range", "7,8"_zk, ZKValue::createWithRange(7, 8)},
        {"rect", ZKValue::createWithRect(1, 2, 3, 4), ZKValue::createWithRect(1, 2, 3, 4)},
        {"text", "word"_zk, "word"_zk},
    };
    for (auto& [key, value, stored] : cases) {
        // A new object for each row, so no value from an earlier row can be mistaken for a stored
        // one.
        ZKRef<Measurement> measurement = ZKNew<Measurement>();
        ZKString* keyString = ZKString::createWithCString(key);
        measurement->setValueForKey(value, keyString);
        // The first answer is found, the second one comes through the binding.
        for (int round = 0; round < 2; ++round) {
            ZKObject* answer = measurement->getValueForKey(keyString);
            ASSERT_TRUE(answer) << key;
            // The class is compared as well as the content, as the answer should be boxed in the
            // same kind of object as the expected one.
            EXPECT_TRUE(answer->isMemberOfClassOfObject(stored)) << key;
            EXPECT_TRUE(answer->isEqual(stored)) << key << ": " << describe(answer);
        }
    }
}

TEST(ZKObjectKeyValueCoding, LeavesTheFieldAloneWhenTheValueDoesNotFit) {
    ZKPoolScope pool;
    ZKRef<Measurement> measurement = ZKNew<Measurement>();
    measurement->_whole = 5;
    measurement->_text = "old"_zk;
    ZKList* list = ZKNew<ZKList>().autorelease();
    // Neither a list nor null can become an integer; both are dropped without an exception, and
    // the 5 stays.
    for (ZKObject* value : {static_cast<ZKObject*>(list), static_cast<ZKObject*>(nullptr)}) {
        measurement->setValueForKey(value, "whole"_zk);
        EXPECT_EQ(measurement->_whole, 5);
    }
    // An object field is checked too: a list doesn't replace a string.
    measurement->setValueForKey(list, "text"_zk);
    EXPECT_EQ(measurement->_text, "old"_zk);
    // The direct way raises where setValueForKey kept silent. The message holds the value's
    // description, or NULL when there is none.
    EXPECT_EQ(raisedBy([&] { measurement->_setValueForKeyDirectly(list, "whole"_zk, true); }),
              "ZKKeyValueCodingException: Cannot set value " + describe(list) + " for key whole directly.");
    EXPECT_EQ(raisedBy([&] { measurement->_setValueForKeyDirectly(nullptr, "nowhere"_zk, true); }),
              "ZKKeyValueCodingException: Cannot set value NULL for key nowhere directly.");
    // This message ends without a full stop, unlike the two for setting.
    EXPECT_EQ(raisedBy([&] { measurement->_getValueForKeyDirectly("nowhere"_zk); }),
              "ZKKeyValueCodingException: Cannot get stored value for key nowhere directly");
}

TEST(ZKObjectKeyValueCoding, PrefersAccessors) {
    ZKPoolScope pool;
    ZKRef<Fader> fader = ZKNew<Fader>();
    // The text becomes 8, and the setter stores a tenth of it. The getter multiplies again and
    // answers 8.
    fader->setValueForKey("8"_zk, "level"_zk);
    EXPECT_EQ(fader->_level, 0.8f);
    EXPECT_EQ(ZKFloatFromObject(fader->getValueForKey("level"_zk)), 8);
    EXPECT_TRUE(ZKBoolFromObject(fader->getValueForKey("loud"_zk)));

    // What the setter refuses goes into the field.
    fader->setValueForKey(ZKNumber::createWithFloat(-3), "level"_zk);
    // The raw -3 and not -0.3 shows that the value went past the setter, and that its exception
    // didn't reach the caller.
    EXPECT_EQ(fader->_level, -3);

    // A second object of the class is read through the same getter.
    ZKRef<Fader> other = ZKNew<Fader>();
    other->_level = 0.25f;
    // 0.25 times ten: the value belongs to the second object, so what was kept from the first read
    // can't be tied to fader.
    EXPECT_EQ(ZKFloatFromObject(other->getValueForKey("level"_zk)), 2.5f);
}

TEST(ZKObjectKeyValueCoding, NeverRunsAnActionToReadAValue) {
    ZKPoolScope pool;
    ZKRef<Fader> fader = ZKNew<Fader>();
    // The key matches a method's name, but one without a result has no value to offer.
    EXPECT_FALSE(fader->getValueForKey("reset"_zk));
    EXPECT_EQ(fader->_resetCount, 0);
}

TEST(ZKObjectKeyValueCoding, AsksObjectsThatDispatchByHand) {
    ZKPoolScope pool;
    ZKRef<Oracle> oracle = ZKNew<Oracle>();
    // Arrives through setAnswer in performSelector, as the class describes no field.
    oracle->setValueForKey(ZKNumber::createWithInt(7), "answer"_zk);
    for (int round = 0; round < 2; ++round)
        EXPECT_EQ(ZKIntFromObject(oracle->getValueForKey(ZKString::createWithCString("answer"))), 7);
    // Oracle leaves this name to its base class, and an unknown key ends in null here rather than
    // in an exception. The same holds for a plain ZKObject below.
    EXPECT_FALSE(oracle->getValueForKey("question"_zk));
    EXPECT_FALSE(ZKNew<ZKObject>()->getValueForKey("answer"_zk));
}

TEST(ZKObjectKeyValueCoding, FollowsPathsThroughObjectsAndLists) {
    ZKPoolScope pool;
    ZKRef<SampleSong> song = ZKNew<SampleSong>();
    // Two tracks share a title, so that the results show how duplicates are treated.
    for (const char* title : {"Bass", "Drums", "Bass"})
        song->addTrack(SampleTrack::newWithTitle(title));
    // Joins a list with "+" and describes anything else, so that both kinds of result compare as
    // text.
    auto read = [&](const char* path) {
        ZKObject* value = song->getValueForKeyPath(ZKString::createWithCString(path));
        auto* list = ZKCast<ZKList>(value);
        return list ? ZKString::createByJoiningComponents(list, "+"_zk)->getCString() : describe(value);
    };
    // Three tracks give two titles: a key applied to a list collects each value once, in order of
    // first appearance.
    EXPECT_EQ(read("tracks.title"), "Bass+Drums");
    // The key count is answered by the list itself and not collected from the tracks.
    EXPECT_EQ(read("tracks.count"), "3");
    // All three tracks lead to the same song, which is collected once, so its titles come out as
    // before.
    EXPECT_EQ(read("tracks.song.tracks.title"), "Bass+Drums");
    // No lead track is set, and the path ends in null at that step.
    EXPECT_EQ(read("leadTrack.title"), "none");

    // Index 1 is "Drums". The song's list holds the same track, so renaming it through the path
    // shows in the titles.
    song->_leadTrack = song->_tracks->getObjectAtIndex<SampleTrack>(1);
    song->setValueForKeyPath("Percussion"_zk, "leadTrack.title"_zk);
    EXPECT_EQ(song->getTrackTitles(), "Bass Percussion Bass");
    song->_leadTrack = nullptr;
    // With nothing at the middle of the path, the write is dropped without an exception.
    song->setValueForKeyPath("nobody"_zk, "leadTrack.title"_zk);
}

TEST(ZKObjectKeyValueCoding, KeepsBothEndsOfARelationshipTogether) {
    ZKPoolScope pool;
    ZKRef<SampleSong> song = ZKNew<SampleSong>();
    ZKRef<SampleSong> otherSong = ZKNew<SampleSong>();
    ZKRef<SampleTrack> track = SampleTrack::newWithTitle("Bass");
    song->addTrack(track);
    EXPECT_EQ(track->_song, song);

    // Setting the track's side alone must take it out of the old song's list and put it into the
    // new one's.
    track->setValueForKey(otherSong, "song"_zk);
    EXPECT_EQ(song->getTrackTitles(), "");
    EXPECT_EQ(otherSong->getTrackTitles(), "Bass");

    // Works from the list's side this time, and has to clear the track's reference to the song.
    otherSong->_removeObjectFromRelationshipWithKeyDirectly(track, "tracks"_zk, true);
    EXPECT_FALSE(track->_song);
    EXPECT_EQ(otherSong->getTrackTitles(), "");

    ZKRef<SampleTag> tag = ZKNew<SampleTag>();
    // Setting the same tags a second time must not enter the track twice at the tag's end, hence a
    // count of 1.
    for (int round = 0; round < 2; ++round)
        track->setValueForKey(ZKList::createWithObjects(tag), "tags"_zk);
    EXPECT_EQ(tag->_tracks->getCount(), 1);
}

TEST(ZKObjectKeyValueCoding, AddsToListsWithoutAnotherEnd) {
    ZKPoolScope pool;
    ZKRef<Measurement> measurement = ZKNew<Measurement>();
    // The field holds no list yet, and adding doesn't create one: the object is dropped.
    measurement->addObjectToRelationshipWithKey("a"_zk, "list"_zk);
    EXPECT_FALSE(measurement->_list);
    measurement->_list = ZKNew<ZKList>();
    measurement->addObjectToRelationshipWithKey("b"_zk, "list"_zk);
    // Index 0 puts "a" before "b", giving a, b.
    measurement->insertObjectIntoRelationshipWithKeyAtIndex("a"_zk, "list"_zk, 0);
    // Built anew rather than taken from the literal, so the entry has to be found by its content
    // and not by its address.
    measurement->removeObjectFromRelationshipWithKey(ZKString::createWithCString("b"), "list"_zk);
    // Not in the list, so nothing happens and "a" alone remains.
    measurement->removeObjectFromRelationshipWithKey("c"_zk, "list"_zk);
    ASSERT_EQ(measurement->_list->getCount(), 1);
    EXPECT_EQ(measurement->_list->getFirstObject(), "a"_zk);
}

TEST(ZKObjectKeyValueCoding, ReadsAndWritesPlainValuesInPlace) {
    ZKPoolScope pool;
    ZKRef<Measurement> measurement = ZKNew<Measurement>();
    float value = 1.5f;
    // The value is passed by address, and "f" tells its type, which has to agree with the field's.
    measurement->setScalarForKey(&value, "f", "real"_zk);
    EXPECT_EQ(measurement->_real, 1.5f);
    // The pointer leads to the field itself and not to a copy.
    EXPECT_EQ(measurement->getScalarPointerForKey("f", "real"_zk), &measurement->_real);
    // Refused are a wrong type, a type with one character too many, an object field and an unknown
    // key. All four raise the same message, even where no field exists.
    for (auto [type, key] : {std::pair("i", "real"), {"fi", "real"}, {"@", "text"}, {"f", "nowhere"}}) {
        ZKString* keyString = ZKString::createWithCString(key);
        EXPECT_EQ(raisedBy([&] { measurement->setScalarForKey(&value, type, keyString); }),
                  std::string("ZKKeyValueCodingException: Cannot set scalar for key ") + key +
                      " directly. Type mismatch.");
    }
}

TEST(ZKKeyValueGetBinding, LeavesTheInvocationWithoutTarget) {
    ZKPoolScope pool;
    ZKRef<Fader> fader = ZKNew<Fader>();
    fader->_level = 0.5f;
    ZKMethodInvocation* invocation = ZKMethodInvocation::createInvocation(fader, "getLevel", "@");
    auto binding = ZKNew<ZKMethodInvocationKeyValueGetBinding>();
    binding->setInvocation(invocation);
    // The binding gets its object with each call; 0.5 times ten gives 5 through the getter.
    EXPECT_EQ(ZKFloatFromObject(binding->getValueForObject(fader)), 5);
    // The target is cleared after the read, so an invocation kept for later doesn't go on pointing
    // at the last object.
    EXPECT_FALSE(invocation->getTarget());
    // The base class itself has no way to read a value and raises.
    EXPECT_THROW(ZKNew<ZKKeyValueGetBinding>()->getValueForObject(fader), ZKException*);
}

} // namespace
