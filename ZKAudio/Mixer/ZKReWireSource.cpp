/*
 * Finds a source by name through a function set from outside; without that function or a name the
 * answer is null.
 */
#include "ZKAudio/Mixer/ZKReWireSource.h"

namespace {

ZKReWireSource::Finder currentFinder = nullptr;

} // namespace

void ZKReWireSource::setFinder(Finder finder) { currentFinder = finder; }

ZKReWireSource* ZKReWireSource::getSourceWithName(ZKString* name) {
    return currentFinder && name ? currentFinder(name) : nullptr;
}
