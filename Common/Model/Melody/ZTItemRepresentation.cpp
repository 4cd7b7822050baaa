/*
 * Holds only the class description; subclasses supply the drawing and updating.
 */
#include "Common/Model/Melody/ZTItemRepresentation.h"

#include "ZKFoundation/Runtime/ZKClassTable.h"

ZK_DESCRIBE(ZTItemRepresentation);
