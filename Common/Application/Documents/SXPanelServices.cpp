#include "Common/Application/Documents/SXPanelServices.h"

namespace {

SXPanelServices neutralServices;
SXPanelServices* installedServices = &neutralServices;

} // namespace

SXPanelServices* SXPanelServices::get() { return installedServices; }

void SXPanelServices::install(SXPanelServices* services) { installedServices = services ? services : &neutralServices; }
