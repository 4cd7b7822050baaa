/*
 * Invalidates the representations of a note's time handles or of its score, and holds the copy for
 * kinds of notes that bring none of their own.
 */
#include "Common/Model/Melody/Notes/SXNote.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKLog.h"

ZK_DESCRIBE(SXNote);

// Reports the name of the class and returns null, which callers must expect.
SXNote* SXNote::copy() {
    ZKError("%s copy not implemented!", getClassTable().getName());
    return nullptr;
}

// The numbers are those of the kinds of representations, which the views register.

void SXNote::invalidateTimeHandleRepresentations() {
    constexpr int32_t timeHandle = 19;
    constexpr int32_t backHandle = 20;
    invalidateRepresentationsOfTypes(timeHandle, backHandle);
}

void SXNote::invalidateScoreRepresentations() {
    constexpr int32_t arrangementScoreNote = 24;
    constexpr int32_t scoreNote = 25;
    invalidateRepresentationsOfTypes(arrangementScoreNote, scoreNote);
}
