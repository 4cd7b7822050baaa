#pragma once

/// Called when ZKMalloc or ZKRealloc finds no memory, on the thread that asks for it and in the midst of its work: the
/// hook only notes that something should be given back. It is not called at interrupt level, nor within itself.
void ZKSetMemoryWarningHook(void (*hook)());
