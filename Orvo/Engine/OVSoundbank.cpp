/*
 * Opens a soundbank file on demand and takes its identifier, title and colour from the property
 * list inside. Setting a path only drops the archive; the next openFileArchive opens the file that
 * is there. The file version noted at that time lets followFile see later changes. It then either
 * brings the open archive up to date or, when another soundbank has taken the path, exchanges the
 * archive together with its identity.
 */
#include "Orvo/Engine/OVSoundbank.h"

#include "Common/Model/SXModelServices.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFileArchive.h"
#include "ZKFoundation/Files/ZKFileArchiveFilePath.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKNewFileType.h"
#include "ZKFoundation/Runtime/ZKClassTable.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLock.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKLocale.h"
#include "ZKFoundation/Text/ZKString.h"

#include <mutex>

ZK_DESCRIBE(OVSoundbank)
    .field<&OVSoundbank::_identifier>("_identifier")
    .field<&OVSoundbank::_sourceFilePosixPath>("_sourceFilePosixPath")
    .toOne<&OVSoundbank::_rootFilePath>("_rootFilePath", "ZKFilePath")
    .method<&OVSoundbank::setIdentifier>("setIdentifier")
    .method<&OVSoundbank::setSourceFilePosixPath>("setSourceFilePosixPath");

namespace {

// A mutable string could be changed by its owner afterwards, and the identifier with it. Null
// passes through.
ZKRef<ZKString> getImmutable(ZKString* string) {
    return string && string->isMutable() ? string->getImmutableString() : string;
}

/// Null for a file that holds none.
ZKDictionary* readPropertyList(ZKFilePath* path) {
    try {
        return ZKDictionary::createWithContentsOfFile(path);
    } catch (ZKException*) {
        return nullptr;
    }
}

} // namespace

ZKFileType* OVSoundbank::getSoundbankFileType() {
    static ZKFileType* const type = ZKNewFileType("Vaspen Soundbank"_zk, "org.orvo.soundbank"_zk, {"vaspen"_zk});
    return type;
}

OVSoundbank* OVSoundbank::createSoundbankWithPath(ZKFilePath* filePath) {
    // A file of another kind is turned away silently; only one with the right extension that fails
    // to open leads to a message.
    if (!filePath || !getSoundbankFileType()->getExtension()->isEqual(filePath->getFileExtension()))
        return nullptr;
    ZKRef<OVSoundbank> soundbank = ZKNew<OVSoundbank>();
    soundbank->setSourceFilePosixPath(filePath->getPosixPath());
    soundbank->openFileArchive();
    // The identifier is the sign of success: whenever the archive opens, it gets one, if only the
    // path.
    if (soundbank->_identifier)
        return soundbank.autorelease();
    ZKString* format = ZKLocalizedString("The soundbank '%@' is not loadable !", "Preferences");
    SXModelServices::get()->ask(nullptr, ZKString::createWithFormatString(format, filePath->getPosixPath()),
                                ZKList::createWithObjects(ZKLocalizedString("OK", "Preferences")));
    return nullptr;
}

void OVSoundbank::setIdentifier(ZKString* identifier) { _identifier = getImmutable(identifier); }

void OVSoundbank::setTitle(ZKString* title) { _title = title; }

void OVSoundbank::setSourceFilePosixPath(ZKString* path) {
    // Happens even when the path is the same as before, so setting it again forces the file to be
    // opened anew.
    _fileArchive = nullptr;
    _sourceFilePosixPath = path;
}

// -- The archive

ZKFileArchive* OVSoundbank::openFileArchive() {
    // An archive that is open is returned without a look at the disk.
    if (_fileArchive || !_sourceFilePosixPath || _sourceFilePosixPath->getLength() == 0)
        return _fileArchive;
    ZKFilePath* filePath = ZKFilePath::createWithPosixPath(_sourceFilePosixPath);
    if (!filePath->isFile())
        return nullptr;
    // Cleared only once a file is found. A soundbank whose file is away keeps the identifier it
    // had, while one that cannot be opened is left with none.
    _identifier = nullptr;
    _fileVersion = findFileVersion(); // before: somebody may be writing it
    _fileArchive = ZKFileArchive::createWithFilePath(filePath);
    if (!_fileArchive)
        return nullptr;
    readInfo(filePath);
    // followFile compares with this fallback to recognise a file that does not name itself yet.
    if (!_identifier)
        setIdentifier(filePath->getPosixPath());
    if (!_title)
        setTitle(filePath->getLastPathComponentWithoutExtension());
    return _fileArchive;
}

std::optional<platform::FileVersion> OVSoundbank::findFileVersion() const {
    return platform::fileVersion(_sourceFilePosixPath->getUTF8String());
}

void OVSoundbank::followFile() {
    const auto version = _fileArchive ? findFileVersion() : std::nullopt;
    if (!version || version == _fileVersion)
        return;
    // Noted before the file is read, so a file that turns out to be unreadable is not tried again
    // until it changes once more.
    _fileVersion = version;
    // A second object reads the path afresh, and this one stays as it is until the outcome is
    // known.
    const ZKRef<OVSoundbank> present = ZKNew<OVSoundbank>();
    present->setSourceFilePosixPath(_sourceFilePosixPath);
    if (!present->openFileArchive())
        return;
    // The same library keeps its archive object, so those who hold it see the new contents and the
    // registry does not count it as newly mounted.
    if (present->_identifier->isEqual(_identifier)) {
        const std::lock_guard guard(*_fileArchive->getLock());
        _fileArchive->followChanges();
    } else if (!present->_identifier->isEqual(_sourceFilePosixPath)) { // otherwise somebody may still be writing it
        _fileArchive = present->_fileArchive;
        _identifier = present->_identifier;
        _title = present->_title;
        _color = present->_color;
    }
}

void OVSoundbank::readInfo(ZKFilePath* filePath) {
    ZKFilePath* infoPath = _fileArchive->getFilePathForPosixPath("/Info.plist"_zk);
    // Without a property list the soundbank still opens; openFileArchive then falls back on the
    // path and the file name.
    if (!infoPath || !infoPath->isFile()) {
        ZKLog("Info.plist not found in %s", filePath->getLastPathComponent());
        return;
    }
    ZKDictionary* info = readPropertyList(infoPath);
    if (!info) {
        ZKLog("Info.plist cannot be parsed from %s", filePath->getLastPathComponent());
        return;
    }
    // An entry that the list lacks leaves null here, which openFileArchive replaces for identifier
    // and title. The colour has no such substitute.
    setIdentifier(info->getObjectForKey<ZKString>("identifier"_zk));
    setTitle(info->getObjectForKey<ZKString>("title"_zk));
    _color = info->getObjectForKey<ZKString>("color"_zk);
}

ZKString* OVSoundbank::getAgreementText() {
    ZKFileArchive* archive = openFileArchive();
    ZKFilePath* path = archive ? archive->getRootFilePath()->getPathToFileWithName("agreement.txt"_zk) : nullptr;
    return path && path->isFile() ? ZKString::createWithContentsOfPath(path) : nullptr;
}

ZKObject* OVSoundbank::getDisplayColorForKey(ZKString* key, bool isBackgroundColor) {
    const bool isPath = "sourceFilePosixPath"_zk->isEqual(key);
    // The file is tried last, so only the text colour of the path column can cause it to be
    // opened.
    return isPath && !isBackgroundColor && !openFileArchive() ? "invalidTextColor"_zk : nullptr;
}
