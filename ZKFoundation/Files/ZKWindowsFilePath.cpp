/*
 * Holds a path on disk as text with forward slashes, and passes questions and changes on to the
 * platform layer. The text is set directly or read late from a dictionary, which is why methods
 * here ask getPosixPath and not the field. Whether the path names a file or a folder is remembered
 * in two answers, and these are dropped when the object gets another path or when it creates,
 * deletes or moves what is there. Searches and directory listings hand out new path objects with
 * answers of their own.
 */
#include "ZKFoundation/Files/ZKWindowsFilePath.h"

#include "Platform/Errors.h"
#include "Platform/Shell.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFindFile.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Runtime/ZKMemory.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKDate.h"
#include "ZKFoundation/Values/ZKNumber.h"

ZK_DESCRIBE(ZKWindowsFilePath);

// -- Special folders

ZKWindowsFilePath* ZKWindowsFilePath::createWithPlatformPath(const std::string& path) {
    // An empty string from the platform becomes null here, so the methods for special folders can
    // return null.
    if (path.empty())
        return nullptr;
    ZKRef<ZKWindowsFilePath> filePath = ZKNew<ZKWindowsFilePath>();
    return filePath.autorelease()->initWithWindowsPath(ZKString::createWithUTF8String(path));
}

ZKWindowsFilePath* ZKWindowsFilePath::getWindowsDirectory() {
    return createWithPlatformPath(platform::specialFolder(platform::SpecialFolder::system));
}

ZKWindowsFilePath* ZKWindowsFilePath::getTemporaryDirectory() {
    return createWithPlatformPath(platform::specialFolder(platform::SpecialFolder::temporary));
}

ZKWindowsFilePath* ZKWindowsFilePath::getHomeDirectory() {
    return createWithPlatformPath(platform::specialFolder(platform::SpecialFolder::documents));
}

ZKWindowsFilePath* ZKWindowsFilePath::getApplicationDataDirectory() {
    return createWithPlatformPath(platform::specialFolder(platform::SpecialFolder::applicationData));
}

// -- Forms of the path

ZKFilePath* ZKWindowsFilePath::initWithPosixPath(ZKString* posixPath) {
    // A string of its own, so that later changes to the caller's don't reach the path. Both ways
    // of writing end up alike: "C:\docs\a.txt" is kept as "C:/docs/a.txt".
    ZKRef<ZKString> path = ZKNew<ZKString>();
    path->setString(posixPath);
    path->replaceCharacter('\\', '/');
    path->makeImmutable();
    _posixPath = path;
    // It would still describe the former path. getFilePathDictionary makes a new one when asked.
    _filePathDictionary = nullptr;
    forgetAnswers();
    return this;
}

ZKWindowsFilePath* ZKWindowsFilePath::initWithWindowsPath(ZKString* windowsPath) {
    initWithPosixPath(windowsPath);
    return this;
}

// The dictionary may still be empty when it comes from an archive: it is read when the path is needed.
ZKFilePath* ZKWindowsFilePath::initWithFilePathDictionary(ZKDictionary* dictionary) {
    _filePathDictionary = dictionary;
    // Has to be null, because getPosixPath looks into the dictionary only then.
    _posixPath = nullptr;
    forgetAnswers();
    return this;
}

ZKDictionary* ZKWindowsFilePath::getFilePathDictionary() {
    if (!_filePathDictionary)
        _filePathDictionary = ZKDictionary::createWithObjectsAndKeys(getPosixPath(), "posixPath"_zk);
    return _filePathDictionary;
}

ZKString* ZKWindowsFilePath::getPosixPath() {
    // While the dictionary has no entry the text stays null, and the next call looks again. So a
    // dictionary that is filled later still works.
    if (!_posixPath && _filePathDictionary)
        _posixPath = _filePathDictionary->getObjectForKey<ZKString>("posixPath"_zk);
    return _posixPath;
}

ZKString* ZKWindowsFilePath::getWindowsPath() {
    if (!getPosixPath())
        return nullptr;
    ZKRef<ZKString> path = ZKNew<ZKString>();
    path->setString(getPosixPath());
    path->replaceCharacter('/', '\\');
    return path.autorelease();
}

std::string ZKWindowsFilePath::getPlatformPath() {
    return getPosixPath() ? getPosixPath()->getUTF8String() : std::string();
}

bool ZKWindowsFilePath::isEqual(ZKObject* object) {
    if (object == this)
        return true;
    ZKWindowsFilePath* other = ZKCast<ZKWindowsFilePath>(object);
    // An object without a path equals only itself and null. Otherwise the class descriptions have
    // to match as well as the text.
    if (!getPosixPath() || !other || other->getClassDescription() != getClassDescription())
        return !getPosixPath() && !object;
    return getPosixPath()->isEqual(other->getPosixPath());
}

// Built from the text that isEqual compares, so that equal paths have equal hashes.
uint32_t ZKWindowsFilePath::getHash() { return getPosixPath() ? getPosixPath()->getHash() : 0; }

namespace {

constexpr int32_t posixPathKind = 3;

}

void ZKWindowsFilePath::encodePathWithCoder(ZKCoder* coder) {
    coder->encodeInt(posixPathKind);
    // One more than the length, to take the closing NUL along: "a/b" is written as 4 bytes.
    coder->encodeBytes(getPosixPath()->getCString(), getPosixPath()->getLength() + 1);
}

void ZKWindowsFilePath::decodePathWithCoder(ZKCoder* coder) {
    const int32_t kind = coder->decodeInt();
    int32_t length = -1;
    // Read before the kind is looked at, so that the coder stands behind the whole path even when
    // the kind is another one. In that case this object keeps the path it had.
    const ZKOwnedMemory bytes(coder->decodeBytesWithReturnedLength(&length));
    // A string ends at the first NUL.
    if (kind == posixPathKind && bytes && length > 0)
        initWithPosixPath(ZKString::createWithCStringAndLength(static_cast<const char*>(bytes.get()), length));
}

// -- What the path names

void ZKWindowsFilePath::forgetAnswers() {
    _isFile = Answer::Unknown;
    _isDirectory = Answer::Unknown;
}

// A missing file is asked for again the next time.
bool ZKWindowsFilePath::isFile() {
    // An answer once found is not checked again: a file that another program deletes still counts
    // as one until forgetAnswers runs.
    if (_isFile == Answer::Unknown) {
        if (_isDirectory == Answer::Yes)
            return false;
        if (const auto info = platform::fileInfo(getPlatformPath()))
            _isFile = info->isFolder ? Answer::No : Answer::Yes;
    }
    return _isFile == Answer::Yes;
}

bool ZKWindowsFilePath::isDirectory() {
    if (_isDirectory == Answer::Unknown)
        if (const auto info = platform::fileInfo(getPlatformPath()))
            _isDirectory = info->isFolder ? Answer::Yes : Answer::No;
    return _isDirectory == Answer::Yes;
}

// Finds a link that leads to a folder it lies in, where walking down the tree would go round in
// circles. "/a/b/c" is compared with "/a/b", "/a" and at last "/"; the relative "a/b" with "a" and
// then the current folder.
bool ZKWindowsFilePath::leadsBackUp() {
    const std::string path = getPlatformPath();
    const auto info = platform::fileInfo(path);
    if (!info || !info->isLink)
        return false;
    // Stopping at 0 leaves the root to the last line, and keeps end - 1 from wrapping round.
    for (size_t end = path.rfind('/'); end != path.npos && end > 0; end = path.rfind('/', end - 1))
        if (platform::isSameFile(path, path.substr(0, end)))
            return true;
    return platform::isSameFile(path, path.starts_with('/') ? "/" : ".");
}

std::optional<platform::FileInfo> ZKWindowsFilePath::getInfoOfFile() {
    auto info = platform::fileInfo(getPlatformPath());
    if (info && !info->isFolder)
        return info;
    // A folder is refused as well. The platform has answered then, so there is no error of its own
    // to log, and 0 stands for it.
    ZKLog("Cannot open file %s (Lasterror %d)", getWindowsPath(), info ? 0 : platform::lastError());
    return std::nullopt;
}

int64_t ZKWindowsFilePath::getFileSize() {
    const auto info = getInfoOfFile();
    // A missing file and a folder give 0 too, so this can't tell them from an empty file.
    return info ? info->size : 0;
}

ZKDate* ZKWindowsFilePath::getCreationDate() {
    const auto info = getInfoOfFile();
    return info ? ZKDate::createWithTimeIntervalSince1970(static_cast<double>(info->created)) : nullptr;
}

ZKDate* ZKWindowsFilePath::getModificationDate() {
    const auto info = getInfoOfFile();
    return info ? ZKDate::createWithTimeIntervalSince1970(static_cast<double>(info->modified)) : nullptr;
}

namespace {

using SetTime = bool (*)(const std::string& path, int64_t secondsSince1970);

bool setTimeOfFile(const std::string& path, ZKDate* date, SetTime setTime) {
    // Opening for writing creates a file that is missing. The handle stays open until the time has
    // been set by path.
    const platform::File file =
        platform::File::open(path, {.write = true, .creation = platform::Creation::ifMissing, .othersMayWrite = false});
    // Parts of a second are cut off: 12.9 is set as 12.
    return file && setTime(path, static_cast<int64_t>(date->getTimeIntervalSince1970()));
}

} // namespace

bool ZKWindowsFilePath::setCreationDate(ZKDate* date) {
    return setTimeOfFile(getPlatformPath(), date, platform::setCreationTime) || Inherited::setCreationDate(date);
}

bool ZKWindowsFilePath::setModificationDate(ZKDate* date) {
    return setTimeOfFile(getPlatformPath(), date, platform::setModificationTime) ||
           Inherited::setModificationDate(date);
}

ZKString* ZKWindowsFilePath::getDisplayName() {
    ZKString* name = getLastPathComponent();
    // Where the last component is empty the whole path is shown, so that there is something to
    // read.
    return name->getLength() > 0 ? name : getPosixPath();
}

// -- Other paths

ZKList* ZKWindowsFilePath::getDirectoryContent() {
    // Null means that this is no folder. A folder that can't be listed gives an empty list
    // instead.
    if (!isDirectory())
        return nullptr;
    std::string folder = getPlatformPath();
    // Added only where it is missing: "/a" gives "/a/name", while "/" gives "/name" and not
    // "//name".
    if (!folder.ends_with('/'))
        folder += '/';
    ZKRef<ZKList> content = ZKNew<ZKList>();
    if (const auto names = platform::listFolder(folder))
        for (const std::string& name : *names)
            content->addObject(createWithPlatformPath(folder + name));
    return content.autorelease();
}

ZKFilePath* ZKWindowsFilePath::getDirectory() {
    ZKString* posixPath = getPosixPath();
    // "/" is too short and "a.txt" has no slash, so neither has a folder above it here.
    if (!posixPath || posixPath->getLength() < 2 || !posixPath->containsCharacter('/'))
        return nullptr;
    ZKRef<ZKWindowsFilePath> directory = ZKNew<ZKWindowsFilePath>();
    directory->initWithWindowsPath(posixPath->getStringByDeletingLastPathComponent());
    // Taken for granted without asking the disk. isDirectory therefore says yes for this object
    // even when the folder is missing, and whoever needs to know has to look it up from the folder
    // above.
    directory->_isDirectory = Answer::Yes;
    return directory.autorelease();
}

ZKFilePath* ZKWindowsFilePath::getPathToFileWithName(ZKString* name) {
    return getPosixPath() ? createWithPosixPath(getPosixPath()->getStringByAppendingPathComponent(name)) : nullptr;
}

ZKFilePath* ZKWindowsFilePath::getPathToFileWithNameAndType(ZKString* name, ZKString* extension) {
    return getPathToFileWithName(getNameWithExtension(name, extension));
}

ZKFilePath* ZKWindowsFilePath::findFileNextTo(ZKFilePath* other) {
    ZKFilePath* directory = other && other->getPosixPath() ? other->getDirectory() : nullptr;
    if (!getPosixPath() || !directory)
        return nullptr;
    ZKString* name = getLastPathComponent();
    // Tried first because it asks for single names, with accents written either way. Listing the
    // whole folder to ignore case is the slower way and comes last.
    ZKFilePath* path = ZKFindFile(directory->getPathToFileWithName(name));
    return path ? path : findFileIgnoringCase(directory, name);
}

// Documents come from machines where the case of letters does not count.
ZKFilePath* ZKWindowsFilePath::findFileIgnoringCase(ZKFilePath* directory, ZKString* name) {
    // The first match in the order of the listing wins when several names differ only in case.
    for (ZKFilePath* path : ZKEach<ZKFilePath>(directory->getDirectoryContent()))
        if (path->getLastPathComponent()->isCaseInsensitiveEqualTo(name))
            return path;
    return nullptr;
}

// -- Changes

bool ZKWindowsFilePath::deleteFile() {
    const bool isDeleted = platform::removeFile(getPlatformPath());
    if (!isDeleted)
        ZKLog("deleteFile failed for file '%s' error %d", getWindowsPath(), platform::lastError());
    // Dropped after a failure too, so that the next question goes to the disk and not to an answer
    // from before the attempt.
    forgetAnswers();
    return isDeleted;
}

bool ZKWindowsFilePath::deleteDirectory() {
    const bool isDeleted = platform::removeFolder(getPlatformPath());
    if (!isDeleted)
        ZKLog("deleteDirectory failed for directory '%@' error %d", getWindowsPath(), platform::lastError());
    forgetAnswers();
    return isDeleted;
}

bool ZKWindowsFilePath::deleteDirectoryContent() { return isDirectory() && platform::emptyFolder(getPlatformPath()); }

bool ZKWindowsFilePath::createDirectory() {
    const bool isCreated = platform::makeFolder(getPlatformPath());
    forgetAnswers();
    return isCreated;
}

bool ZKWindowsFilePath::moveToRecycler() {
    const bool isMoved = platform::moveToTrash(getPlatformPath());
    // The path itself stays as it was, unlike in moveToPath, and now usually names nothing.
    forgetAnswers();
    return isMoved;
}

bool ZKWindowsFilePath::moveToPath(ZKFilePath* destination) {
    ZKWindowsFilePath* target = ZKCast<ZKWindowsFilePath>(getTargetInDestination(destination));
    if (!target)
        return Inherited::moveToPath(destination);
    // Moving a file to where it already is counts as done, without asking the platform.
    if (!target->isEqual(this) && !platform::moveFile(getPlatformPath(), target->getPlatformPath()))
        return false;
    // From here on this object names the file in its new place. After a failed move it keeps the
    // old path.
    initWithPosixPath(target->getPosixPath());
    return true;
}

bool ZKWindowsFilePath::copyToPath(ZKFilePath* destination) {
    // The target is worked out as in moveToPath, but this object goes on naming the original.
    ZKWindowsFilePath* target = ZKCast<ZKWindowsFilePath>(getTargetInDestination(destination));
    return target ? platform::copyFile(getPlatformPath(), target->getPlatformPath())
                  : Inherited::copyToPath(destination);
}

// -- Rights: one account, "Everyone", with bits for 2 executing, 4 writing and 8 reading

namespace {

constexpr int32_t writingRight = 4;
// 10 is 2 + 8, executing and reading; the 14 below adds the 4 for writing.
constexpr int32_t rightsOfReadOnlyFile = 10;
constexpr int32_t rightsOfWritableFile = 14;

} // namespace

ZKDictionary* ZKWindowsFilePath::getFileSecurityInfo() {
    if (!getPosixPath())
        return nullptr;
    ZKRef<ZKDictionary> result = ZKNew<ZKDictionary>();
    // For a missing file the dictionary stays empty; null is returned only when there is no path.
    if (const auto info = platform::fileInfo(getPlatformPath())) {
        const bool isReadOnly = platform::isReadOnly(getPlatformPath());
        ZKNumber* rights = ZKNumber::createWithInt(isReadOnly ? rightsOfReadOnlyFile : rightsOfWritableFile);
        result->setObjectForKey(ZKNumber::createWithBool(info->isHidden), "ZKWindowsFileHidden"_zk);
        result->setObjectForKey("Everyone"_zk, "ZKWindowsFileOwnerKey"_zk);
        result->setObjectForKey(ZKDictionary::createWithObjectsAndKeys(rights, "Everyone"_zk),
                                "ZKWindowsFileRightsKey"_zk);
    }
    return result.autorelease();
}

bool ZKWindowsFilePath::setFileSecurityInfo(ZKDictionary* info) {
    const std::string path = getPlatformPath();
    const auto present = platform::fileInfo(path);
    if (!present)
        return false;
    // A file is hidden by its name, which stays as it is.
    ZKNumber* isHidden = info->getObjectForKey<ZKNumber>("ZKWindowsFileHidden"_zk);
    // A wish to change this is turned down before the rights are touched, so nothing is half done.
    // Without the entry, or with the present value, the rights are still set.
    if (isHidden && isHidden->getBoolValue() != present->isHidden)
        return false;
    ZKDictionary* rights = info->getObjectForKey<ZKDictionary>("ZKWindowsFileRightsKey"_zk);
    ZKNumber* rightsOfAll = rights ? rights->getObjectForKey<ZKNumber>("Everyone"_zk) : nullptr;
    // Nothing is asked for then, which counts as success. Rights given to other accounts are not
    // looked at.
    if (!rightsOfAll)
        return true;
    // Only the bit for writing matters: 14 & 4 is 4, so the file becomes writable, and 10 & 4 is
    // 0, so it becomes read-only.
    const bool isReadOnly = !(rightsOfAll->getIntValue() & writingRight);
    // Where the file is already as wanted nothing is set, so this succeeds even if the rights
    // could not be changed.
    return isReadOnly == platform::isReadOnly(path) || platform::setReadOnly(path, isReadOnly);
}
