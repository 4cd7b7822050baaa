#include "ZKFoundation/Archives/ZKPropertyListWriter.h"

#include "ZKFoundation/Archives/ZKPropertyListText.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKDate.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <typeinfo>

namespace {

// The object as a T, but not as a subclass of it: that would come back as something else.
template <class T>
T* castExactly(ZKObject* object) {
    return object && typeid(*object) == typeid(T) ? static_cast<T*>(object) : nullptr;
}

} // namespace

ZKData* ZKPropertyListWriter::createData() const {
    return ZKData::createWithBytes(_text.data(), static_cast<int32_t>(_text.size()));
}

void ZKPropertyListWriter::writeValue(ZKObject* value, int32_t depth) {
    ZKPoolScope pool;
    if (depth >= ZKPropertyListMaximumDepth)
        ZKRaiseException("ZKInternalInconsistencyException", "The property list is nested too deeply.");
    if (auto* string = castExactly<ZKString>(value))
        writeString(string);
    else if (auto* list = castExactly<ZKList>(value))
        writeList(list, depth);
    else if (auto* dictionary = castExactly<ZKDictionary>(value))
        writeDictionary(dictionary, depth);
    else if (auto* data = castExactly<ZKData>(value))
        writeData(data);
    else if (auto* number = castExactly<ZKNumber>(value))
        writeNumber(number, depth);
    else if (auto* boxedValue = castExactly<ZKValue>(value))
        writeString(boxedValue->getTypedStringValue());
    else if (auto* date = castExactly<ZKDate>(value))
        writeDate(date->getStringWithFormat("%d.%m.%Y %H:%M:%S"_zk));
    else
        ZKRaiseException("ZKInternalInconsistencyException", "ZKDictionary::_addObjectToXMLStream failed 2");
}

std::string ZKPropertyListWriter::getText(ZKString* string) {
    std::string text = string->getUTF8String();
    // A NUL would end the text for its readers.
    std::erase(text, '\0');
    return text;
}

ZKString* ZKPropertyListWriter::getKeyText(ZKObject* key) {
    auto* string = ZKCast<ZKString>(key);
    return string ? string : key->getObjectDescription();
}
