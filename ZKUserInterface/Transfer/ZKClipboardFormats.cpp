/*
 * Translates between pasteboard types and clipboard formats, and moves bytes in and out of a
 * transfer under the translated name. Types in a small table get shared formats, and the others
 * get a prefix that is cut off on the way back. Reading and writing use the same translation, so
 * data is found under the type that stored it.
 */
#include "ZKUserInterface/Transfer/ZKClipboardFormats.h"

#include "ZKFoundation/ZKFoundation.h"

#include <cstring>

namespace {

struct SharedFormat {
    const char* type;
    std::string_view format;
};

constexpr SharedFormat sharedFormats[] = {
    {"ZKStringPboardType", platform::TransferData::textFormat},
    {"ZKPosixPathPboardType", platform::TransferData::filesFormat},
};

constexpr std::string_view ownPrefix = "application/x-";

} // namespace

std::string ZKClipboardFormatForType(ZKString* type) {
    for (const SharedFormat& shared : sharedFormats)
        if (type->isEqualToCString(shared.type))
            return std::string(shared.format);
    // A type "Colour" becomes "application/x-Colour".
    return std::string(ownPrefix) + type->getUTF8String();
}

ZKString* ZKTypeForClipboardFormat(const std::string& format) {
    for (const SharedFormat& shared : sharedFormats)
        if (format == shared.format)
            return ZKString::createStaticWithConstCString(shared.type);
    // Without the prefix a format belongs to some other program.
    return format.starts_with(ownPrefix) ? ZKString::createWithUTF8String(format.substr(ownPrefix.size())) : nullptr;
}

ZKData* ZKGetClipboardDataForType(const platform::TransferData& transfer, ZKString* type) {
    const platform::TransferData::Bytes* bytes = transfer.find(ZKClipboardFormatForType(type));
    return bytes ? ZKData::createWithBytes(bytes->data(), static_cast<int32_t>(bytes->size())) : nullptr;
}

void ZKSetClipboardDataForType(platform::TransferData& transfer, ZKData* data, ZKString* type) {
    ZKAssertNamed(type && data, "type != NULL && data != NULL");
    const ZKLockedBytes content(data);
    platform::TransferData::Bytes bytes(content.size());
    // Empty data may come with a null pointer, which memcpy must not be given.
    if (!bytes.empty())
        std::memcpy(bytes.data(), content.data(), bytes.size());
    transfer.set(ZKClipboardFormatForType(type), std::move(bytes));
}
