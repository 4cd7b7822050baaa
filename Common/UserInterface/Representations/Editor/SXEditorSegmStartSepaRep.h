/*
 * Hands the base class a type other than the end's, so the bracket stands at the start,
 * unmirrored.
 */
#pragma once

#include "Common/UserInterface/Representations/Editor/SXEditorSegmentSepaRep.h"

/// The bracket where a segment begins.
class SXEditorSegmStartSepaRep : public SXEditorSegmentSepaRep {
    ZK_OBJECT(SXEditorSegmStartSepaRep, SXEditorSegmentSepaRep)
public:
    SXEditorSegmStartSepaRep() : SXEditorSegmentSepaRep(SXEditorSegmStartSepaRepType) {}
};
