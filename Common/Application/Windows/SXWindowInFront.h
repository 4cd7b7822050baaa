#pragma once

class ZKWindow;

/// The document window that the desktop has in front. It need not be the current one while a song plays. Null while a
/// panel or another program is in front.
ZKWindow* SXFindWindowInFront();
