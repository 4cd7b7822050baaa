/*
 * Describes a class that adds no fields or methods to ZKObject.
 */
#include "ZKUserInterface/UIDocuments/ZKUIDCustomObject.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKUIDCustomObject);
