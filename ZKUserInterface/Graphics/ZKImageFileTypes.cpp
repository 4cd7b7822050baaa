/*
 * Describes the image formats as shared file type objects and gathers them in one list. Each
 * function makes its object on the first call and returns the same one from then on; the language
 * makes that first call happen once even with several threads. The localized names are therefore
 * fetched once and kept. A new format needs its own function and a place in ZKImageFileTypes(), or
 * ZKIsImageFilePath() and the search for resources will pass it by.
 */
#include "ZKUserInterface/Graphics/ZKImageFileTypes.h"

#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/ZKFoundation.h"

ZKFileType* ZKTIFFFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("TIFF (Tagged Image File Format)", "Images"), "global.image.tiff"_zk,
                      {"tif"_zk, "tiff"_zk}, {"TIFF"_zk, "tiff"_zk});
    return type;
}

ZKFileType* ZKPNGFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("PNG (Portable Network Graphic)", "Images"), "global.image.png"_zk, {"png"_zk});
    return type;
}

ZKFileType* ZKGIFFileType() {
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("GIF (Graphics Interchange Format)", "Images"),
                                                  "global.image.gif"_zk, {"gif"_zk});
    return type;
}

ZKFileType* ZKICOFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("ICO (Windows Icon)", "Images"), "global.image.ico"_zk, {"ico"_zk});
    return type;
}

ZKFileType* ZKBMPFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("BMP (Windows Bitmap)", "Images"), "global.image.bmp"_zk, {"bmp"_zk});
    return type;
}

ZKFileType* ZKTGAFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("TGA (Targa)", "Images"), "global.image.tga"_zk, {"tga"_zk});
    return type;
}

ZKFileType* ZKJPEGFileType() {
    static ZKFileType* const type = ZKNewFileType(ZKLocalizedString("JPEG", "Images"), "global.image.jpeg"_zk,
                                                  {"jpg"_zk, "jpe"_zk, "jpeg"_zk}, {"JPEG"_zk});
    return type;
}

ZKFileType* ZKTBFFileType() {
    static ZKFileType* const type =
        ZKNewFileType(ZKLocalizedString("TBF (Tarvinox Bitmap Format)", "Images"), "global.image.tbf"_zk, {"tbf"_zk});
    return type;
}

// The first call also makes the types that do not exist yet. Callers share this list, so a change
// to it would reach them all.
ZKList* ZKImageFileTypes() {
    static ZKList* const types =
        ZKList::newWithObjects(ZKTIFFFileType(), ZKPNGFileType(), ZKGIFFileType(), ZKBMPFileType(), ZKJPEGFileType(),
                               ZKTBFFileType(), ZKICOFileType(), ZKTGAFileType());
    return types;
}

// Compares the type only, and the path must not be null. A file that passes can still fail to
// decode when ZKImage loads it.
bool ZKIsImageFilePath(ZKFilePath* path) { return ZKImageFileTypes()->containsObject(path->getFileType()); }
