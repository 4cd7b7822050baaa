#include "Common/Application/SoundLibrary/SXKestrelhornSoundbank.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXKestrelhornSoundbank);

ZKFileType* SXKestrelhornSoundbank::getSoundbankFileType() {
    static ZKFileType* const type = [] {
        ZKRef<ZKFileType> made = ZKNew<ZKFileType>();
        made->setDescription("Vaspen Soundbank"_zk);
        made->setIdentifier("com.tarvinox.vaspen.soundbank"_zk);
        made->addExtension("vaspen"_zk);
        return made.detach();
    }();
    return type;
}

ZKString* SXKestrelhornSoundbank::getVendorTitle() { return "Kestrelhorn"_zk; }
