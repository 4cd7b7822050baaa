#pragma once

#include "ZKFoundation/Runtime/ZKObject.h"

class ZKList;
class ZKString;

/// What a musician must know of a recording, since he can't play it again. Where many tracks are recorded, all may have
/// the same problem: he is told once.
struct ZKRecordingProblem {
    ZKString* message = nullptr;
    /// For several of the same kind, with a place for their names. Null for what happens only once.
    ZKString* sharedMessage = nullptr;
    ZKString* name = nullptr;
    ZKString* detail = nullptr; ///< comes below the shared message, that of the first one

    static ZKString* getNotificationName();
    /// Tells the application when the thread is idle. The notification's user info has what is said here.
    void post(ZKObject* sender) const;
    /// One text for such user infos.
    static ZKString* describe(ZKList* problems);
};
