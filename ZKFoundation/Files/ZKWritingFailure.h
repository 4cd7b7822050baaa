#pragma once

class ZKFilePath;
class ZKString;

/// For the user, right after a file could not be written: the message and, where the system knows it, the reason.
ZKString* ZKExplainWritingFailure(ZKString* message, ZKFilePath* path);
