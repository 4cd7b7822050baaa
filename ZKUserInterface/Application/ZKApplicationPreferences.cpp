/*
 * Decides where the preferences file lies and remembers the answer. getPreferencesFilePath() lets
 * findPreferencesFile() search on first use and then returns the stored path, so a later change in
 * the registry goes unnoticed. A directory named in the current user's registry wins. Otherwise
 * the file lies in the application directory, or in the temporary one if the application runs from
 * an optical disc.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

namespace {

ZKString* withSlash(ZKString* folder) {
    return folder->hasSuffix("/"_zk) ? folder : ZKString::createWithFormat("%@/", folder);
}

ZKFilePath* getFileInFolder(ZKString* folder, ZKString* fileName) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithFormat("%@%@", withSlash(folder), fileName));
}

bool hasContent(ZKFilePath* path) { return path && path->getFileSize() > 0; }

bool isOnReadOnlyDisc(ZKString* posixPath) {
    constexpr int32_t opticalDiscs = 2;
    // Both sides end in a slash, so the volume "/Disc" matches "/Disc/App" but not "/Disc2/App".
    for (ZKFilePath* volume : ZKEach<ZKFilePath>(ZKFilePath::getVolumes(opticalDiscs)))
        if (withSlash(posixPath)->hasPrefix(withSlash(volume->getPosixPath())))
            return true;
    return false;
}

} // namespace

ZKString* ZKApplication::getPreferencesRegistryPath() { return getInfoString("ZKPreferencesRegistryPath"_zk); }

ZKString* ZKApplication::getPreferencesDirectory() {
    ZKString* vendor = getInfoString("ZKVendorInfo"_zk);
    if (!vendor)
        return nullptr;
    ZKString* keyPath = ZKString::createWithFormat("SOFTWARE\\%@\\%@", vendor, getTitle());
    ZKString* directory = ZKRegistryGetStringFromCurrentUser(keyPath, "PreferencesDirectory"_zk);
    // An empty registry value counts as no choice.
    return directory && directory->getLength() > 0 ? directory : nullptr;
}

ZKFilePath* ZKApplication::findPreferencesFile() {
    ZKString* fileName = ZKString::createWithFormat("%@.pref", getTitle());
    // A chosen directory is taken as it is, with neither the disc test nor the copying below.
    if (ZKString* chosenDirectory = getPreferencesDirectory())
        return getFileInFolder(chosenDirectory, fileName);

    ZKFilePath* directory = getApplicationDirectory();
    ZKAssertNamed(directory, "directory != 0");
    if (isOnReadOnlyDisc(directory->getPosixPath()))
        directory = ZKFilePath::getTemporaryDirectory();
    ZKFilePath* path = getFileInFolder(directory->getPosixPath(), fileName);
    ZKAssertNamed(path, "path != 0");
    // Once they lay among the user's documents.
    ZKFilePath* formerPath = getFileInFolder(ZKFilePath::getHomeDirectory()->getPosixPath(), fileName);
    // An empty file counts as missing. Copying only then keeps newer preferences from being
    // overwritten by the former ones.
    if (!hasContent(path) && hasContent(formerPath))
        formerPath->copyToPath(path);
    return path;
}

ZKFilePath* ZKApplication::getPreferencesFilePath() {
    if (!_preferencesFilePath)
        _preferencesFilePath = findPreferencesFile();
    return _preferencesFilePath;
}
