#pragma once

#include "Common/Model/Arrangements/SXArrangement.h"
#include "ZKFoundation/Model/ZKWorkWithoutUndo.h"

/// For what the instrument asks of the phrase: an undo in the editor does not take that back.
template <class Change>
void OVChangeWithoutUndo(SXArrangement* phrase, Change&& change) {
    ZKWorkWithoutUndo(phrase->getUndoManager(), change);
}
