#pragma once

class ZKString;

/// The name without the full stops at its beginning, which would hide the file. Empty when nothing else is left.
ZKString* ZKGetVisibleFileName(ZKString* name);
