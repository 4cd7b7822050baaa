/*
 * Supplies the file type and the vendor title for one kind of soundbank; the type is made on the
 * first call and then kept.
 */
#include "Common/Application/SoundLibrary/SXKestrelhornSoundbank.h"

#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(SXKestrelhornSoundbank);

ZKFileType* SXKestrelhornSoundbank::getSoundbankFileType() {
    static ZKFileType* const type =
        ZKNewFileType("Vaspen Soundbank"_zk, "com.tarvinox.vaspen.soundbank"_zk, {"vaspen"_zk});
    return type;
}

ZKString* SXKestrelhornSoundbank::getVendorTitle() { return "Kestrelhorn"_zk; }
