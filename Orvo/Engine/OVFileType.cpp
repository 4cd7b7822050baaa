/*
 * Makes a file type from three strings; detach() hands its reference to the caller.
 */
#include "Orvo/Engine/OVFileType.h"

#include "ZKFoundation/Files/ZKFileType.h"

ZKFileType* OVNewFileType(ZKString* description, ZKString* identifier, ZKString* extension) {
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->setDescription(description);
    type->setIdentifier(identifier);
    type->addExtension(extension);
    return type.detach();
}
