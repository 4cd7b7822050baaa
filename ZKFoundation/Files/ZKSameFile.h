#pragma once

class ZKFilePath;

/// Whether both lead to the same file or folder, however they are spelled and whatever links they go through.
bool ZKIsSameFile(ZKFilePath* path, ZKFilePath* other);
