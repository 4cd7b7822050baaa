#include <ZKFoundation/ZKFoundation.h>

// Succeeds when strings, numbers and lists work together.
int main() {
    ZKPoolScope pool;
    ZKList* words = ZKList::createWithObjects(ZKString::createWithCString("half past"), ZKNumber::createWithInt(7));
    ZKString* greeting = ZKString::createWithFormat("%@ %@", words->getObjectAtIndex(0), words->getObjectAtIndex(1));
    return greeting->getUTF8String() == "half past 7" ? 0 : 1;
}
