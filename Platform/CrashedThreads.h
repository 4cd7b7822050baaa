#pragma once

#include "Platform/Clock.h"

// The main thread may still save the user's work after another thread has crashed, and another one after it has.
namespace platform {

/// From now on a thread that crashes wakes the main thread (see setMainThreadWaker) and waits until it has saved, but
/// for no longer than that. A main thread that has not begun after half of the time hangs, and is made to crash as
/// well. Crashes are handled as installCrashHandler says.
void holdCrashedThreads(Milliseconds longestTime) noexcept;
/// Whether a thread has crashed, and is or was held.
bool hasThreadCrashed() noexcept;
/// Whether the main thread, which asks, is to save now since another one has crashed. True once.
bool beginToSaveAfterCrash() noexcept;
/// Returns on a thread of its own when that one is to save: the main thread has crashed, and is held in the same way.
/// False when threads are held no longer.
bool waitForCrashOfMainThread() noexcept;
/// The main thread hangs: it is made to crash, and another one saves. Also where it can't crash yet, since it sleeps in
/// the system until a disk answers.
void stopHangingMainThread() noexcept;
/// All is saved: the process ends as it would have ended at once.
void letCrashGoOn() noexcept;

} // namespace platform
