#pragma once

/// Called when ZKMalloc or ZKRealloc finds no memory, on the thread that asks for it and in the midst of its work: the
/// hook only notes that something should be given back. It is not called at interrupt level, nor within itself.
void ZKSetMemoryWarningHook(void (*hook)());

class ZKString;

/// A lack of memory, which as an exception is called ZKOutOfMemoryException, ends only what was begun. The hook tells
/// the user; false when it can't, and then it is as fatal as any other that nobody caught.
void ZKSetOutOfMemoryHook(bool (*hook)(ZKString* reason));
