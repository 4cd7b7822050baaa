/*
 * Without a transport of its own, each list is new, empty and autoreleased, never null.
 */
#include "Common/UserInterface/Views/SXTransportServices.h"

#include "ZKFoundation/Collections/ZKList.h"

ZKList* SXTransportServices::getMidiOutputNames() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXTransportServices::getMidiReWireDeviceNames() { return ZKNew<ZKList>().autorelease(); }
