/*
 * Builds a sound's key from its posix path, preceded for one in an archive by the archive's own
 * path and table version.
 */
#include "Common/Model/SourceWaves/SXSoundKey.h"

#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Text/ZKString.h"

namespace {

std::string getText(ZKFilePath* path) {
    const ZKString* posixPath = path ? path->getPosixPath() : nullptr;
    // A null path gives an empty text.
    return posixPath ? posixPath->getUTF8String() : "";
}

} // namespace

std::string SXGetSoundKey(ZKFilePath* soundFilePath) {
    auto* pathInArchive = ZKCast<ZKFileArchiveFilePath>(soundFilePath);
    if (!pathInArchive)
        return getText(soundFilePath);
    ZKFileArchive* archive = pathInArchive->getFileArchive();
    // A new table version changes the keys of all sounds in that archive.
    return getText(archive->getFilePath()) + ":" + std::to_string(archive->getTableVersion()) + getText(soundFilePath);
}
