/*
 * Describes the start bracket's class; placing and drawing are inherited.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorSegmStartSepaRep.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorSegmStartSepaRep);
