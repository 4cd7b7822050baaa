/*
 * Puts the first string of a list into the transfer data as UTF-8 text, and makes a list of one
 * string from text found there.
 */
#include "ZKUserInterface/Transfer/ZKStringPasteboardCoder.h"

#include "Platform/UserInterface/Transfer.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Transfer/ZKPasteboard.h"

ZK_DESCRIBE(ZKStringPasteboardCoder);

void ZKStringPasteboardCoder::writeObjectsToPasteboard(ZKList* objects, ZKPasteboard* pasteboard, ZKString*) {
    auto* text = objects ? ZKCast<ZKString>(objects->getFirstObject()) : nullptr;
    if (platform::TransferData* transfer = pasteboard->getWrittenData(); transfer && text)
        transfer->setText(text->getUTF8String());
}

ZKList* ZKStringPasteboardCoder::readObjectsFromPasteboard(ZKPasteboard* pasteboard, ZKString*) {
    const std::shared_ptr<const platform::TransferData> transfer = pasteboard->getSourceData();
    // Missing text gives null, but text that is there and empty gives a list with an empty string.
    if (!transfer->find(platform::TransferData::textFormat))
        return nullptr;
    std::string text = transfer->text();
    // Without a null character find gives npos, the largest size, and the minimum keeps the whole
    // text. With "ab", a null and "cd" it gives 2, and "ab" remains.
    text.resize(std::min(text.find('\0'), text.size())); // some programs send the end of their text along
    return ZKList::createWithObjects(ZKString::createWithUTF8String(text));
}
