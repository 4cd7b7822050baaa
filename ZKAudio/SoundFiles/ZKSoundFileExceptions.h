#pragma once

#include "ZKFoundation/ZKForward.h"

// What readers, writers and chunks raise. The reason names the file and tells people what is wrong with it: the given
// problem or, without one, what the system has refused last. The path is null for content that lies in no file.

/// The file is of another kind than the reader's. This is no failure: it makes way for the next kind, and has no
/// reason.
[[noreturn]] void ZKSoundFileRaiseOtherKind();
[[noreturn]] void ZKSoundFileRaiseFormatNotSupported(ZKFilePath* path, ZKString* problem);
[[noreturn]] void ZKSoundFileRaiseCannotOpenFile(ZKFilePath* path);
/// Also for a file whose content is damaged.
[[noreturn]] void ZKSoundFileRaiseCannotReadFile(ZKFilePath* path, ZKString* problem = nullptr);
[[noreturn]] void ZKSoundFileRaiseCannotWriteFile(ZKFilePath* path, ZKString* problem = nullptr);
