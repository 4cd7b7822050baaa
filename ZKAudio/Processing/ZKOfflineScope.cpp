/*
 * Marks a thread as offline in a flag of its own. Nested scopes can switch it on but not off, and
 * each restores what it found.
 */
#include "ZKAudio/Processing/ZKOfflineScope.h"

namespace {

constinit thread_local bool isOfflineThread = false;

} // namespace

ZKOfflineScope::ZKOfflineScope(bool isOffline) noexcept : _wasOffline(isOfflineThread) { isOfflineThread |= isOffline; }

ZKOfflineScope::~ZKOfflineScope() { isOfflineThread = _wasOffline; }

bool ZKOfflineScope::isThreadOffline() noexcept { return isOfflineThread; }
