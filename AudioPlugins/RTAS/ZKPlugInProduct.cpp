/*
 * Keeps the library's product in one global pointer, null until `install` sets it.
 */
#include "AudioPlugins/RTAS/ZKPlugInProduct.h"

namespace {

ZKPlugInProduct* installedProduct = nullptr;

} // namespace

ZKPlugInProduct* ZKPlugInProduct::getProduct() { return installedProduct; }
void ZKPlugInProduct::install(ZKPlugInProduct* product) { installedProduct = product; }
