#pragma once

#include "Platform/UserInterface/Transfer.h"
#include "ZKUserInterface/ZKUserInterfaceForward.h"

// A pasteboard type and the format under which the desktop knows it. Text and files have formats that all programs use.

std::string ZKClipboardFormatForType(ZKString* type);
/// Null for a format that is none of ours.
ZKString* ZKTypeForClipboardFormat(const std::string& format);

/// Null when there is none.
ZKData* ZKGetClipboardDataForType(const platform::TransferData& transfer, ZKString* type);
void ZKSetClipboardDataForType(platform::TransferData& transfer, ZKData* data, ZKString* type);
