#pragma once

#include "ZKFoundation/Runtime/ZKRef.h"

#include <string>

/// Walks a property list for its written forms, which say how each kind of object looks.
class ZKPropertyListWriter {
public:
    virtual ~ZKPropertyListWriter() = default;

    /// The text, in UTF-8.
    ZKData* createData() const;

protected:
    /// Raises ZKInternalInconsistencyException for objects that no property list holds, and for lists and dictionaries
    /// that stand too deep in each other to be read again.
    void writeValue(ZKObject* value, int32_t depth);

    virtual void writeString(ZKString* string) = 0;
    virtual void writeList(ZKList* list, int32_t depth) = 0;
    virtual void writeDictionary(ZKDictionary* dictionary, int32_t depth) = 0;
    virtual void writeData(ZKData* data) = 0;
    virtual void writeNumber(ZKNumber* number, int32_t depth) = 0;
    virtual void writeDate(ZKString* date) = 0;

    void write(std::string_view text) { _text += text; }
    void write(ZKString* string) { write(getText(string)); }
    static std::string getText(ZKString* string);
    void writeTabs(int32_t count) { _text.append(static_cast<size_t>(count), '\t'); }
    /// Keys that are no strings are written as their description.
    static ZKString* getKeyText(ZKObject* key);

private:
    std::string _text;
};
