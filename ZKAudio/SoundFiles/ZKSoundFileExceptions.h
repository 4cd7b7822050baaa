#pragma once

#include "ZKFoundation/Runtime/ZKException.h"

// What readers, writers and chunks raise. The first one is no failure: it makes way for the next kind of file.

[[noreturn]] inline void ZKSoundFileRaiseFormatNotSupported() {
    ZKRaiseExceptionWithName("ZKSoundFileFormatNotSupportedException");
}
[[noreturn]] inline void ZKSoundFileRaiseCannotOpenFile() {
    ZKRaiseExceptionWithName("ZKSoundFileCannotOpenFileException");
}
/// Also for a file whose content is damaged.
[[noreturn]] inline void ZKSoundFileRaiseCannotReadFile() {
    ZKRaiseExceptionWithName("ZKSoundFileCannotReadFileException");
}
[[noreturn]] inline void ZKSoundFileRaiseCannotWriteFile() {
    ZKRaiseExceptionWithName("ZKSoundFileCannotWriteFileException");
}
