#pragma once

#include "ZKFoundation/ZKForward.h"

ZKFileType* ZKTIFFFileType();
ZKFileType* ZKPNGFileType();
ZKFileType* ZKGIFFileType();
ZKFileType* ZKICOFileType();
ZKFileType* ZKBMPFileType();
ZKFileType* ZKTGAFileType();
ZKFileType* ZKJPEGFileType();
ZKFileType* ZKTBFFileType();

/// All that ZKImage reads; one list for the whole process.
ZKList* ZKImageFileTypes();
bool ZKIsImageFilePath(ZKFilePath* path);
