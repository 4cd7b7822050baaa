#include "Common/UserInterface/Views/SXTransportServices.h"

namespace {

SXTransportServices neutralServices;
SXTransportServices* installedServices = nullptr;

} // namespace

SXTransportServices* SXTransportServices::get() { return installedServices ? installedServices : &neutralServices; }

void SXTransportServices::install(SXTransportServices* services) { installedServices = services; }
