/*
 * Describes the end bracket's class; placing and drawing are inherited.
 */
#include "Common/UserInterface/Representations/Editor/SXEditorSegmEndSepaRep.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXEditorSegmEndSepaRep);
