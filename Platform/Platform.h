#pragma once

// All that the system asks of a machine.
#include "Platform/AtomicFile.h"
#include "Platform/Clock.h"
#include "Platform/CrashReports.h"
#include "Platform/Digest.h"
#include "Platform/Errors.h"
#include "Platform/Files.h"
#include "Platform/FlushToZero.h"
#include "Platform/Libraries.h"
#include "Platform/Machine.h"
#include "Platform/Memory.h"
#include "Platform/Network.h"
#include "Platform/Processes.h"
#include "Platform/Settings.h"
#include "Platform/SharedObjects.h"
#include "Platform/Shell.h"
#include "Platform/Threads.h"
