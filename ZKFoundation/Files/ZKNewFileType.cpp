/*
 * Fills a new file type and hands its reference to the caller without registering it; the
 * extension listed last is the one that getExtension gives.
 */
#include "ZKFoundation/Files/ZKNewFileType.h"

#include "ZKFoundation/Files/ZKFileType.h"

ZKFileType* ZKNewFileType(ZKString* description, ZKString* identifier, std::initializer_list<ZKString*> extensions,
                          std::initializer_list<ZKString*> hfsTypes) {
    ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->setDescription(description);
    type->setIdentifier(identifier);
    for (ZKString* extension : extensions)
        type->addExtension(extension);
    for (ZKString* hfsType : hfsTypes)
        type->addHFSType(hfsType);
    return type.detach();
}
