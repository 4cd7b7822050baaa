/*
 * Archives a bank as its title and then its mappings; both methods must keep to this order, after
 * what the base class stores.
 */
#include "ZKAudio/UserInterface/Midi/ZKMidiControllerBank.h"

#include "ZKAudio/UserInterface/Midi/ZKMidiControllerMapping.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Text/ZKString.h"

ZK_DESCRIBE(ZKMidiControllerBank)
    .toMany<&ZKMidiControllerBank::_mappings>("_mappings", "ZKMidiControllerMapping")
    .field<&ZKMidiControllerBank::_title>("_title");

void ZKMidiControllerBank::encodeWithCoder(ZKCoder* coder) {
    Inherited::encodeWithCoder(coder);
    coder->encodeObject(_title);
    coder->encodeObject(_mappings);
}

void ZKMidiControllerBank::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    _title = coder->decodeObjectOfKind<ZKString>();
    // The rows come as they were stored. Their number may differ from that of other banks until
    // ZKMidiControllerDevice::completeBanks fills them up.
    _mappings = coder->decodeObjectOfKind<ZKList>();
}
