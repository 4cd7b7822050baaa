#pragma once

#include "ZKFoundation/ZKForward.h"

// What the files of reports and checklists have in common.

/// The root object of an archive that a file or the preferences have kept, compressed or not. Null when it can't be
/// read, or holds objects of other classes than these.
ZKObject* ZKReadReportArchive(ZKData* archive, ZKList* classnames);
