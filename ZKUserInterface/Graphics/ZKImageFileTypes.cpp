#include "ZKUserInterface/Graphics/ZKImageFileTypes.h"

#include "ZKFoundation/ZKFoundation.h"

namespace {

ZKFileType* makeType(const char* description, const char* identifier, std::initializer_list<const char*> extensions,
                     std::initializer_list<const char*> hfsTypes = {}) {
    const ZKRef<ZKFileType> type = ZKNew<ZKFileType>();
    type->setDescription(ZKLocalizedString(description, "Images"));
    type->setIdentifier(ZKString::createWithCString(identifier));
    for (const char* extension : extensions)
        type->addExtension(ZKString::createWithCString(extension));
    for (const char* hfsType : hfsTypes)
        type->addHFSType(ZKString::createWithCString(hfsType));
    return ZKRef<ZKFileType>(type).detach();
}

} // namespace

ZKFileType* ZKTIFFFileType() {
    static ZKFileType* const type =
        makeType("TIFF (Tagged Image File Format)", "global.image.tiff", {"tif", "tiff"}, {"TIFF", "tiff"});
    return type;
}

ZKFileType* ZKPNGFileType() {
    static ZKFileType* const type = makeType("PNG (Portable Network Graphic)", "global.image.png", {"png"});
    return type;
}

ZKFileType* ZKGIFFileType() {
    static ZKFileType* const type = makeType("GIF (Graphics Interchange Format)", "global.image.gif", {"gif"});
    return type;
}

ZKFileType* ZKICOFileType() {
    static ZKFileType* const type = makeType("ICO (Windows Icon)", "global.image.ico", {"ico"});
    return type;
}

ZKFileType* ZKBMPFileType() {
    static ZKFileType* const type = makeType("BMP (Windows Bitmap)", "global.image.bmp", {"bmp"});
    return type;
}

ZKFileType* ZKTGAFileType() {
    static ZKFileType* const type = makeType("TGA (Targa)", "global.image.tga", {"tga"});
    return type;
}

ZKFileType* ZKJPEGFileType() {
    static ZKFileType* const type = makeType("JPEG", "global.image.jpeg", {"jpg", "jpe", "jpeg"}, {"JPEG"});
    return type;
}

ZKFileType* ZKTBFFileType() {
    static ZKFileType* const type = makeType("TBF (Tarvinox Bitmap Format)", "global.image.tbf", {"tbf"});
    return type;
}

ZKList* ZKImageFileTypes() {
    static ZKList* const types =
        ZKList::newWithObjects(ZKTIFFFileType(), ZKPNGFileType(), ZKGIFFileType(), ZKBMPFileType(), ZKJPEGFileType(),
                               ZKTBFFileType(), ZKICOFileType(), ZKTGAFileType());
    return types;
}

bool ZKIsImageFilePath(ZKFilePath* path) { return ZKImageFileTypes()->containsObject(path->getFileType()); }
