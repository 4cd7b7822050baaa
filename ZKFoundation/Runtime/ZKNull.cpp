/*
 * Makes the one shared null on first use; creating one through its class answers that same object,
 * retained.
 */
#include "ZKFoundation/Runtime/ZKNull.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKNull).madeBy([] { return ZKNull::getNull()->retain(); });

ZKNull* ZKNull::getNull() {
    static ZKNull* const null = (new ZKNull)->init();
    return null;
}

ZKString* ZKNull::getObjectDescription() { return "null"_zk; }
