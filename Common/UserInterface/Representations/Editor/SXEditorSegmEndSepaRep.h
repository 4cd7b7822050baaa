/*
 * Hands the base class the type that makes it place the bracket at the end and mirror it.
 */
#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorSegmentSepaRep.h"

/// The bracket where a segment ends.
class SXEditorSegmEndSepaRep : public SXEditorSegmentSepaRep {
    ZK_OBJECT(SXEditorSegmEndSepaRep, SXEditorSegmentSepaRep)
public:
    SXEditorSegmEndSepaRep() : SXEditorSegmentSepaRep(SXEditorSegmEndSepaRepType) {}
};
