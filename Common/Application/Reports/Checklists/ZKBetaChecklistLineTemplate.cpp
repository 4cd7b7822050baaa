/*
 * Describes the title of a line template to the runtime.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistLineTemplate.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKBetaChecklistLineTemplate).field<&ZKBetaChecklistLineTemplate::_title>("_title");
