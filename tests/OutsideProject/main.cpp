#include <ZKFoundation/ZKFoundation.h>

namespace {

// A class as other projects write them, with more warnings on than we have.
class Greeting : public ZKObject {
    ZK_OBJECT(Greeting, ZKObject)
public:
    void setHour(int32_t hour) {
        ZKAssert(hour >= 0);
        registerUndo<&Greeting::setHour>(_hour);
        _hour = hour;
    }
    ZKString* getText() const { return ZKString::createWithFormat("%@ %i", _words[0], _hour); }

    ZKListOf<ZKString> _words;
    int32_t _hour = 0;
};

ZK_DESCRIBE(Greeting)
    .field<&Greeting::_hour>("_hour")
    .toMany<&Greeting::_words>("_words", "ZKString")
    .method<&Greeting::setHour>("setHour");

} // namespace

// Succeeds when objects, strings and lists work together.
int main() {
    const ZKPoolScope pool;
    const ZKRef<Greeting> greeting = ZKNew<Greeting>();
    greeting->_words.add(ZKString::createWithCString("half past"));
    greeting->setHour(7);
    return greeting->getText()->getUTF8String() == "half past 7" ? 0 : 1;
}
