#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string>

// What the readers of both written forms of a property list share.

/// How deep dictionaries and lists may stand in each other. Beyond it a text is an attack, not a document.
constexpr int32_t ZKPropertyListMaximumDepth = 512;

/// The text in well-formed UTF-8. Bytes that are none are taken for code page 1252, in which older files were written.
std::string ZKGetPropertyListText(ZKData* data);

/// The integer at the beginning of the text, or 0; one of 64 bits where it needs them.
ZKRef<ZKNumber> ZKReadPropertyListInteger(const char* text);

/// A string, or the value that it describes, such as "(ZKPoint)1,2".
ZKRef<ZKObject> ZKReadPropertyListString(ZKString* string);

/// Stores an entry. Large dictionaries find their keys by hash from then on.
void ZKAddPropertyListEntry(ZKDictionary* dictionary, ZKObject* object, ZKString* key);
