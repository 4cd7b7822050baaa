#include "Common/UserInterface/Views/SXTransportServices.h"

#include "ZKFoundation/Collections/ZKList.h"

namespace {

SXTransportServices neutralServices;
SXTransportServices* installedServices = nullptr;

} // namespace

SXTransportServices* SXTransportServices::get() { return installedServices ? installedServices : &neutralServices; }

void SXTransportServices::install(SXTransportServices* services) { installedServices = services; }

ZKList* SXTransportServices::getMidiOutputNames() { return ZKNew<ZKList>().autorelease(); }
ZKList* SXTransportServices::getMidiReWireDeviceNames() { return ZKNew<ZKList>().autorelease(); }
