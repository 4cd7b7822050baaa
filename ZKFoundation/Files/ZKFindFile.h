#pragma once

class ZKFilePath;
class ZKString;

/// Whether names have the same letters. Some systems write an accent apart from its letter, and the files that come
/// from there are called so.
bool ZKIsSameName(ZKString* name, ZKString* other);

/// The file or folder with that path. Where none is called quite so, one with the same name and in folders with the
/// same names. Null when there is neither.
ZKFilePath* ZKFindFile(ZKFilePath* path);
