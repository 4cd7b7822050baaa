#include "ZKAudio/PlugIns/ZKAudioPlugInBinary.h"

#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKAudioPlugInBinary)
    .field<&ZKAudioPlugInBinary::_identifier>("_identifier")
    .field<&ZKAudioPlugInBinary::_version>("_version")
    .field<&ZKAudioPlugInBinary::_title>("_title")
    .field<&ZKAudioPlugInBinary::_kind>("_kind");

ZKAudioPlugInBinary* ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(int32_t kind, ZKString* identifier,
                                                                                  ZKString* title, ZKString* version) {
    ZKRef<ZKAudioPlugInBinary> binary = ZKNew<ZKAudioPlugInBinary>();
    binary->_kind = kind;
    binary->_identifier = identifier;
    binary->_title = title;
    binary->_version = version;
    return binary.autorelease();
}

void ZKAudioPlugInBinary::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZKAudioPlugInBinary"_zk, 1);
    Inherited::encodeWithCoder(coder);
    if (coder->isKeyValueArchiver())
        return;
    coder->encodeObject(_identifier);
    coder->encodeObject(_version);
    coder->encodeObject(_title);
    coder->encodeInt(_kind);
}

void ZKAudioPlugInBinary::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    if (coder->isKeyValueUnarchiver())
        return;
    _identifier = coder->decodeObjectOfKind<ZKString>();
    _version = coder->decodeObjectOfKind<ZKString>();
    _title = coder->decodeObjectOfKind<ZKString>();
    _kind = coder->decodeInt();
}
