/*
 * Builds path handling on the few answers that a subclass gives about single files and folders.
 * The defaults of those basic questions answer null, false or another neutral value, or do not
 * return at all. On top of them, names are cut out of the posix path, while searches, sizes and
 * copies walk down through getDirectoryContent, calling themselves for each folder below. Copying
 * a file reads it whole and writes it through openFileForReplacing, and moving is a copy with the
 * source deleted afterwards. Paths made here from text are ZKWindowsFilePath objects, and an
 * archive stores a path as its posix text.
 */
#include "ZKFoundation/Files/ZKFilePath.h"

#include "Platform/Files.h"
#include "ZKFoundation/Archives/ZKCoder.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/Files/ZKFile.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKLastingFile.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKClassDescription.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/Runtime/ZKLog.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKData.h"
#include "ZKFoundation/Values/ZKDate.h"

#include <algorithm>
#include <vector>

// This class cannot answer for a file itself, so whatever creates a ZKFilePath through this
// description gets a ZKWindowsFilePath. Decoding relies on that: initWithCoder needs an object
// whose initWithFilePathDictionary does more than log.
ZK_DESCRIBE(ZKFilePath)
    .madeBy([]() -> ZKObject* { return new ZKWindowsFilePath; })
    .toOne<&ZKFilePath::_filePathDictionary>("_filePathDictionary", "ZKDictionary")
    .method<&ZKFilePath::getPosixPath>("getPosixPath")
    .unannouncedMethod<&ZKFilePath::getFileExtension>("getFileExtension")
    .unannouncedMethod<&ZKFilePath::getLastPathComponent>("getLastPathComponent")
    .unannouncedMethod<&ZKFilePath::getLastPathComponentWithoutExtension>("getLastPathComponentWithoutExtension")
    .unannouncedMethod<&ZKFilePath::getFileType>("getFileType")
    .unannouncedMethod<&ZKFilePath::getDirectory>("getDirectory")
    .unannouncedMethod<&ZKFilePath::getFilePathDictionary>("getFilePathDictionary")
    .unannouncedMethod<&ZKFilePath::getFileSize>("getFileSize")
    .unannouncedMethod<&ZKFilePath::isFile>("isFile")
    .unannouncedMethod<&ZKFilePath::setFilePathDictionary>("setFilePathDictionary");

namespace {

// Stops a call that only a subclass can answer, with the name of the method in the log. Being
// noreturn, it lets the methods below have a result type and yet no return statement.
[[noreturn]] void raiseForSubclass(const char* message) {
    ZKLog("%s", message);
    ZKNotImplemented();
}

} // namespace

// -- Paths on the disk

ZKFilePath* ZKFilePath::createWithPosixPath(ZKString* posixPath) {
    if (!posixPath)
        return nullptr;
    // The reference owns the new path until autorelease hands it to the caller, who has to hold a
    // reference of his own to keep it.
    ZKRef<ZKWindowsFilePath> path = ZKNew<ZKWindowsFilePath>();
    path->initWithPosixPath(posixPath);
    return path.autorelease();
}

namespace {

// No disk takes longer names than of 255 bytes. This leaves room for a number or another ending, and keeps the
// extension, with the letter before it that tells the sides of a stereo sound apart.
ZKString* shortenFileName(ZKString* name) {
    // Both limits count bytes of UTF-8, not characters, and the longest extension includes its
    // dot. A dot further from the end than 10 bytes is taken as part of the name.
    constexpr size_t longestName = 220;
    constexpr size_t longestExtension = 10;
    const std::string text = name->getUTF8String();
    if (text.size() <= longestName)
        return name;
    const size_t dot = text.rfind('.');
    const bool hasExtension = dot != text.npos && text.size() - dot <= longestExtension;
    const auto isWithinCharacter = [&](size_t place) { return (text[place] & 0xC0) == 0x80; };
    // Everything from here to the end of the text is kept. With an extension that begins two bytes
    // before the dot, so "-L.wav" survives as a whole. The subtraction cannot go below zero,
    // because the text has more than 220 bytes and the dot is among the last 10.
    size_t end = hasExtension ? dot - std::string_view("-L").size() : text.size();
    // A cut may not fall inside a character of several bytes. Moving forward shortens the kept
    // ending, and without an extension the place is the terminating zero, where the loop stops at
    // once.
    while (isWithinCharacter(end))
        ++end;
    // The beginning gets what the ending leaves over. For 300 bytes ending in ".wav" the dot is at
    // 296 and the ending starts at 294, so 220 - 6 = 214 bytes of the beginning are kept, 220 in
    // all.
    size_t length = longestName - (text.size() - end);
    // This cut moves backward instead, so the result can only become shorter than the limit, not
    // longer.
    while (isWithinCharacter(length))
        --length;
    return ZKString::createWithUTF8String(text.substr(0, length) + text.substr(end));
}

} // namespace

// Removes what a disk refuses, turns control characters and line separators into spaces, and
// shortens what is left. "a/b:c" becomes "abc". A text made of refused characters alone gives an
// empty name.
ZKString* ZKFilePath::createFileNameFromString(ZKString* string) {
    // The length is given because the last of the ten characters is a zero, at which the view
    // would otherwise end.
    constexpr std::u16string_view refused(u"/\\:*?\"<>|\0", 10); // by some disk, as those of most memory sticks
    constexpr std::u16string_view lineSeparators = u"\x7f\x85\u2028\u2029";
    std::u16string name(string->getUniCharsView());
    // Removal comes before the replacement below, which would turn the zero character into a
    // space. It also comes before the test for dots, so that "../" is seen as ".." and becomes
    // "__".
    std::erase_if(name, [&](char16_t character) { return refused.find(character) != refused.npos; });
    std::ranges::replace_if(
        name,
        [&](char16_t character) { return character < ' ' || lineSeparators.find(character) != lineSeparators.npos; },
        u' ');
    // These would name the folder itself, or the one above it.
    if (name == u"." || name == u"..")
        std::ranges::fill(name, u'_');
    // A text that needed no change goes on as the same object, and shortenFileName hands it back
    // as it is when it is short enough.
    if (name != string->getUniCharsView())
        string = ZKString::createWithCharacters(name.data(), static_cast<int32_t>(name.size()));
    return shortenFileName(string);
}

bool ZKFilePath::createDirectoryPathForString(ZKString* path) {
    return createWithPosixPath(path)->createDirectoryPath();
}

// Goes through the volumes in the order in which the platform lists them, and 0x40 depends on that
// order. With a mask of 0x44 and the volumes removable, fixed, removable, only the last is listed:
// the first comes too early and the second is of another kind.
ZKList* ZKFilePath::getVolumes(int32_t kindMask) {
    constexpr int32_t fixed = 1;
    constexpr int32_t removable = 4;
    constexpr int32_t leavesOutEarlyRemovables = 0x40;
    // These bits are the values callers pass in the mask, so they must stay as they are whatever
    // the order of the platform's own kinds.
    const auto kindBit = [](platform::VolumeKind kind) {
        switch (kind) {
        case platform::VolumeKind::fixed: return fixed;
        case platform::VolumeKind::optical: return 2;
        case platform::VolumeKind::removable: return removable;
        case platform::VolumeKind::remote: return 8;
        case platform::VolumeKind::memory: return 0x10;
        case platform::VolumeKind::unknown: break;
        }
        return 0x20;
    };

    ZKRef<ZKList> paths = ZKNew<ZKList>();
    const std::vector<platform::Volume> volumes = platform::volumes();
    // Where the platform lists no volumes the root stands for all of them, whatever the mask asks
    // for.
    if (volumes.empty())
        paths->addObject(createWithPosixPath("/"_zk));
    bool hasFixed = false;
    for (const platform::Volume& volume : volumes) {
        const int32_t kind = kindBit(volume.kind);
        // Noted before the mask is applied, so a fixed volume counts as seen even when the caller
        // did not ask for fixed ones.
        hasFixed = hasFixed || kind == fixed;
        if (kind == removable && (kindMask & leavesOutEarlyRemovables) && !hasFixed)
            continue;
        // 0x40 is no kind, so it has to be joined with the bits of the kinds wanted; alone it
        // matches no volume.
        if (kindMask == 0 || (kind & kindMask))
            paths->addObject(createWithPosixPath(ZKString::createWithUTF8String(volume.path)));
    }
    return paths.autorelease();
}

ZKFilePath* ZKFilePath::getWindowsDirectory() { return ZKWindowsFilePath::getWindowsDirectory(); }
ZKFilePath* ZKFilePath::getTemporaryDirectory() { return ZKWindowsFilePath::getTemporaryDirectory(); }
ZKFilePath* ZKFilePath::getHomeDirectory() { return ZKWindowsFilePath::getHomeDirectory(); }

// -- What subclasses answer

ZKFilePath* ZKFilePath::initWithPosixPath(ZKString*) {
    // Unlike the methods that call raiseForSubclass, this one goes on after the message, and the
    // caller gets null.
    ZKLog("ZKFilePath::initWithPosixPath() not implemented");
    return nullptr;
}

void ZKFilePath::decodePathWithCoder(ZKCoder*) {}
void ZKFilePath::encodePathWithCoder(ZKCoder*) {}

ZKFilePath* ZKFilePath::initWithFilePathDictionary(ZKDictionary*) {
    ZKLog("ZKFilePath::initWithFilePathDictionary() should be implemented by all concrete subclasses");
    return nullptr;
}

ZKDictionary* ZKFilePath::getFilePathDictionary() {
    ZKLog("ZKFilePath::getFilePathDictionary() should be implemented by all concrete subclasses");
    return nullptr;
}

ZKString* ZKFilePath::getPosixPath() {
    raiseForSubclass("ZKFilePath::getPosixPath() should be implemented by all concrete subclasses");
}

bool ZKFilePath::isFile() { raiseForSubclass("ZKFilePath::isFile() should be implemented by all concrete subclasses"); }

bool ZKFilePath::isDirectory() {
    raiseForSubclass("ZKFilePath::isDirectory() should be implemented by all concrete subclasses");
}

int64_t ZKFilePath::getFileSize() {
    raiseForSubclass("ZKFilePath::getFileSize() should be implemented by all subclasses");
}

// Null means that no date is known. A subclass without dates can leave these two as they are, and
// nothing is logged.
ZKDate* ZKFilePath::getCreationDate() { return nullptr; }
ZKDate* ZKFilePath::getModificationDate() { return nullptr; }
ZKString* ZKFilePath::getCopiedAttribute() { return ZKString::getEmptyString(); }
void ZKFilePath::setCopiedAttribute(ZKString*) {}

bool ZKFilePath::setCreationDate(ZKDate*) {
    ZKLog("ZKFilePath::setCreationDate() should be implemented by all concrete subclasses");
    return false;
}

bool ZKFilePath::setModificationDate(ZKDate*) {
    ZKLog("ZKFilePath::setModificationDate() should be implemented by all concrete subclasses");
    return false;
}

bool ZKFilePath::isSpecialFile() { return false; }
// Makes sense only for a path whose isSpecialFile answers true, so a subclass that overrides one
// has to override the other.
ZKFilePath* ZKFilePath::getSpecialFilePath() { ZKNotImplemented(); }

ZKList* ZKFilePath::getDirectoryContent() {
    raiseForSubclass("ZKFilePath::getDirectoryContent() should be implemented by all concrete subclasses");
}

ZKFilePath* ZKFilePath::getDirectory() {
    raiseForSubclass("ZKFilePath::getDirectory() should be implemented by all concrete subclasses");
}

ZKFilePath* ZKFilePath::getPathToFileWithNameAndType(ZKString*, ZKString*) {
    raiseForSubclass("ZKFilePath::getPathToFileWithNameAndType() should be implemented by all concrete subclasses");
}

bool ZKFilePath::deleteFile() {
    raiseForSubclass("ZKFilePath::deleteFile() should be implemented by all concrete subclasses");
}

bool ZKFilePath::deleteDirectory() {
    raiseForSubclass("ZKFilePath::deleteDirectory() should be implemented by all concrete subclasses");
}

bool ZKFilePath::createDirectory() {
    raiseForSubclass("ZKFilePath::createDirectory() should be implemented by all concrete subclasses");
}

bool ZKFilePath::moveToRecycler() {
    raiseForSubclass("ZKFilePath::moveToRecycler() should be implemented by all concrete subclasses");
}

ZKFilePath* ZKFilePath::findFileNextTo(ZKFilePath*) {
    ZKLog("ZKFilePath::findFileNextTo() should be implemented by all concrete subclasses");
    return nullptr;
}

ZKFilePath* ZKFilePath::findFileWithNameAndType(ZKString*, ZKString*) {
    raiseForSubclass("ZKFilePath::findFileWithNameAndType() should be implemented by all subclasses");
}

ZKFile* ZKFilePath::openFileForReading() { return ZKLastingFile::createForReading(this); }
ZKFile* ZKFilePath::openFileForWriting() { return ZKFile::createForWriting(this); }
ZKFile* ZKFilePath::openFileForAppending() { return ZKFile::createForAppending(this); }
ZKFile* ZKFilePath::openFileForReplacing() { return ZKFile::createForReplacing(this); }

// This is 1,073,741,824, the largest power of two that a signed 32-bit result can hold.
int32_t ZKFilePath::getSizeLimit() { return 1 << 30; }
ZKDictionary* ZKFilePath::getFileSecurityInfo() { return nullptr; }
bool ZKFilePath::setFileSecurityInfo(ZKDictionary*) { return false; }
// A subclass whose folders may be links has to override this. findFilesWithType, getDirectorySize
// and copyDirectoryToPath ask it before they go down into a folder, and have no other guard
// against walking in a circle.
bool ZKFilePath::leadsBackUp() { return false; }

// -- Names

ZKFileType* ZKFilePath::getFileType() { return ZKFileType::getFileTypeForFilePath(this); }

namespace {

// Lets the methods for names go on without a test for null: a path that has no posix form does not
// get past this call.
ZKString* requirePosixPath(ZKFilePath* path) {
    ZKString* posixPath = path->getPosixPath();
    if (!posixPath)
        ZKNotImplemented();
    return posixPath;
}

} // namespace

ZKString* ZKFilePath::getFileExtension() { return requirePosixPath(this)->getPathExtension(); }
ZKString* ZKFilePath::getLastPathComponent() { return requirePosixPath(this)->getLastPathComponent(); }
ZKString* ZKFilePath::getDisplayName() { return getLastPathComponent(); }

ZKString* ZKFilePath::getLastPathComponentWithoutExtension() {
    return getLastPathComponent()->getStringByDeletingPathExtension();
}

// Asks for the posix path first, because getLastPathComponent does not return without one, and a
// description should be possible for such a path too.
ZKString* ZKFilePath::getObjectDescription() {
    return getPosixPath() ? ZKString::createWithFormat("Path to %s", getLastPathComponent())
                          : Inherited::getObjectDescription();
}

ZKString* ZKFilePath::getNameWithExtension(ZKString* name, ZKString* extension) {
    if (!extension || extension->getLength() == 0)
        return name;
    // Negative when the extension is longer than the name, which then cannot end with it. For
    // "Song.SAR" and "sar" it is 8 - 3 = 5, the rest "SAR" matches without regard to case, and the
    // name stays as it is.
    const int32_t start = name->getLength() - extension->getLength();
    const bool isThere = start >= 0 && name->getSubstringFromIndex(start)->isCaseInsensitiveEqualTo(extension);
    return isThere ? name : name->getStringByAppendingPathExtension(extension);
}

// -- Other paths

ZKFilePath* ZKFilePath::getRootDirectory() {
    // Climbs until getDirectory answers null, so each subclass has to answer null at its top or
    // this does not end. A path that is at the top already answers itself.
    ZKFilePath* root = this;
    while (ZKFilePath* directory = root->getDirectory())
        root = directory;
    return root;
}

ZKFilePath* ZKFilePath::getPathToFileWithName(ZKString* name) {
    // Called for its check alone; the text is not used.
    requirePosixPath(this);
    return getPathToFileWithNameAndType(name, nullptr);
}

ZKFilePath* ZKFilePath::getPathToFileWithNameAndFileType(ZKString* name, ZKFileType* fileType) {
    // A name that carries one of the type's extensions stays as it is, even if that is not the
    // preferred one. With "aif" and then "wav" added to the type, "a.aif" is kept, while "a.txt"
    // becomes "a.txt.wav".
    if (!fileType || !fileType->getExtension() || fileType->getExtensions()->containsObject(name->getPathExtension()))
        return getPathToFileWithName(name);
    return getPathToFileWithName(name->getStringByAppendingPathExtension(fileType->getExtension()));
}

// Works on the text alone and does not look at the disk, so ".." takes away the name before it
// even where that name is a link. From "/a/b" the path "../c/./d" leads to "/a/c/d". A relative
// path that begins with "/" is resolved from the root, without this path.
ZKFilePath* ZKFilePath::getFilePathForRelativePath(ZKString* relativePath) {
    ZKList* given = relativePath->splitByString("/"_zk, true);
    ZKList* components = given;
    if (!relativePath->hasPrefix("/"_zk)) {
        if (!getPosixPath())
            return nullptr;
        components = getPosixPath()->splitByString("/"_zk, true);
        components->addObjectsFromList(given);
    }

    ZKRef<ZKList> resolved = ZKNew<ZKList>();
    for (ZKString* component : ZKEach<ZKString>(components)) {
        if (component->isEqualToCString("."))
            continue;
        if (!component->isEqualToCString("..")) {
            resolved->addObject(component);
            continue;
        }
        // More steps up than there are names: the answer is null, not the root.
        if (resolved->getCount() == 0)
            return nullptr;
        resolved->removeLastObject();
    }
    // The root itself is no answer either, so "/a/.." gives null.
    if (resolved->getCount() == 0)
        return nullptr;
    return createWithPosixPath(
        ZKString::createWithFormat("/%@", ZKString::createByJoiningComponents(resolved, "/"_zk)));
}

// Tries "Song.sar~", then "Song.sar~1" up to "Song.sar~9999", and answers null when all are taken
// or there is no folder above. Without mustNotExist the first path that can be formed is the
// answer. Nothing is created; that is left to the caller.
ZKFilePath* ZKFilePath::getTemporarySiblingPath(int32_t maximumNameLength, bool mustNotExist) {
    ZKString* name = getLastPathComponentWithoutExtension();
    ZKString* extension = getFileExtension();
    ZKFilePath* directory = getDirectory();
    for (int32_t number = 0; directory && number < 10000; ++number) {
        ZKString* candidate = number == 0 ? ZKString::createWithFormat("%@.%@~", name, extension)
                                          : ZKString::createWithFormat("%@.%@~%d", name, extension, number);
        // The limit holds for the whole candidate, with its tilde and number, so it is applied
        // after they are added.
        if (maximumNameLength != 0)
            candidate = candidate->getAbbreviatedFileName(ZKString::AbbreviatesMiddle, maximumNameLength);
        ZKFilePath* path = directory->getPathToFileWithName(candidate);
        if (path && (!mustNotExist || (!path->isFile() && !path->isDirectory())))
            return path;
    }
    return nullptr;
}

ZKList* ZKFilePath::findFilesWithType(ZKFileType* fileType) {
    ZKRef<ZKList> found = ZKNew<ZKList>();
    // A null list is walked like an empty one, so a path that is no folder gives an empty list,
    // not null.
    for (ZKFilePath* entry : ZKEach<ZKFilePath>(isDirectory() ? getDirectoryContent() : nullptr)) {
        // The type is tested before the kind of entry, so a folder whose extension matches is
        // itself a find, and what lies in it is not searched.
        if (entry->getFileType()->isEqual(fileType))
            found->addObject(entry);
        else if (entry->isDirectory() && !entry->leadsBackUp())
            found->addObjectsFromList(entry->findFilesWithType(fileType));
    }
    return found.autorelease();
}

int64_t ZKFilePath::getDirectorySize() {
    int64_t size = 0;
    for (ZKFilePath* entry : ZKEach<ZKFilePath>(getDirectoryContent())) {
        // A folder that leads back up adds 0 and special files are left out, so the sum holds only
        // plain files found on the way down.
        if (entry->isDirectory())
            size += entry->leadsBackUp() ? 0 : entry->getDirectorySize();
        else if (entry->isFile() && !entry->isSpecialFile())
            size += entry->getFileSize();
    }
    return size;
}

// -- Creating and deleting

namespace {

// Used as the test of std::all_of in createDirectoryPath, so the first false ends the work there.
bool createMissingDirectory(ZKFilePath* path) {
    // Somebody else may have made it meanwhile.
    if (path->createDirectory() || path->isDirectory())
        return true;
    ZKLog("ZKFilePath::createDirectoryPath() failed because createDirectory() of path:'%s' failed!",
          path->getPosixPath());
    return false;
}

} // namespace

bool ZKFilePath::createDirectoryPath() {
    if (isDirectory())
        return true;
    if (isFile()) {
        ZKLog("ZKFilePath::createDirectoryPath() failed because path is a file!");
        return false;
    }
    std::vector<ZKFilePath*> missing;
    ZKFilePath* existing = this;
    // Collects from the bottom up. For "/a/b/c" where only "/a" exists, the list is "/a/b/c",
    // "/a/b". When the climb finds no existing folder at all, nothing is created.
    while (existing && !existing->isDirectory()) {
        missing.push_back(existing);
        // `getDirectory` takes for granted that there is one: a new path looks.
        ZKFilePath* directory = existing->getDirectory();
        existing = directory ? createWithPosixPath(directory->getPosixPath()) : nullptr;
    }
    if (!existing)
        return false;
    // Goes through the list backward, because a folder can be made only when the one above it is
    // there. Folders made before a failure stay.
    return std::all_of(missing.rbegin(), missing.rend(), createMissingDirectory);
}

bool ZKFilePath::deleteDirectoryContent() {
    if (!isDirectory())
        return false;
    for (ZKFilePath* entry : ZKEach<ZKFilePath>(getDirectoryContent())) {
        if (entry->isDirectory()) {
            // The folder has to be emptied first, as deleteDirectory is meant for empty ones. The
            // first failure in here ends the whole run, and what was deleted by then is gone.
            if (!entry->deleteDirectoryContent())
                return false;
            entry->deleteDirectory();
        } else if (!entry->deleteFile()) {
            return false;
        }
    }
    return true;
}

// -- Copying and moving. A destination that could not be formed is null, and nothing comes there.

namespace {

// Begins with the folder above the path, so a folder does not lie in itself; copyDirectoryToPath
// tests for that case separately.
bool liesInDirectory(ZKFilePath* path, ZKFilePath* directory) {
    for (ZKFilePath* above = path->getDirectory(); above; above = above->getDirectory())
        if (above->isEqual(directory))
            return true;
    return false;
}

} // namespace

ZKFilePath* ZKFilePath::getTargetInDestination(ZKFilePath* destination) {
    // For "/a/x.wav" and the folder "/b" the target is "/b/x.wav". In other cases the very object
    // passed in comes back, null included, and the copying methods compare pointers to tell the
    // two apart.
    const bool isInside = destination && destination->isDirectory();
    return isInside ? destination->getPathToFileWithName(getLastPathComponent()) : destination;
}

bool ZKFilePath::copyToPath(ZKFilePath* destination) {
    if (isFile())
        return copyFileToPath(destination);
    return isDirectory() && copyDirectoryToPath(destination);
}

bool ZKFilePath::copyFileToPath(ZKFilePath* destination) {
    ZKFile* source = openFileForReading();
    // Holds the whole file in memory and closes the source before the target is opened.
    ZKData* data = source ? source->readDataToEnd() : nullptr;
    if (source)
        source->close();
    ZKFilePath* path = getTargetInDestination(destination);
    // Without data the target is not opened, so a source that cannot be read leaves the
    // destination untouched.
    ZKFile* target = data && path ? path->openFileForReplacing() : nullptr;
    // The new content takes the place of the old one only with close, so its answer decides as
    // much as that of the writing.
    if (!target || !target->writeData(data) || !target->close())
        return false;
    ZKString* attribute = getCopiedAttribute();
    // Different pointers mean that the copy went into a folder under its own name. A copy to a
    // path the caller named does not get the attribute.
    if (attribute && path != destination)
        path->setCopiedAttribute(attribute);
    return true;
}

bool ZKFilePath::copyDirectoryToPath(ZKFilePath* destination) {
    ZKFilePath* target = getTargetInDestination(destination);
    // An equal pointer means that the destination is no existing folder, and a folder is copied
    // only into one. The last test keeps a copy from feeding on itself: "/a" into "/a/b" would
    // create "/a/b/a", which the walk through "/a" would then meet.
    if (!target || target == destination || target->isFile() || target->isEqual(this) || liesInDirectory(target, this))
        return false;
    // A folder of that name that is there already is used, and its other files stay.
    if (!target->isDirectory() && !target->createDirectory())
        return false;
    // The target exists by now, so copyToPath puts each entry into it under the entry's own name.
    // Links that lead back up are left out without making the copy fail.
    for (ZKFilePath* entry : ZKEach<ZKFilePath>(getDirectoryContent()))
        if (!entry->leadsBackUp() && !entry->copyToPath(target))
            return false;
    return true;
}

bool ZKFilePath::moveToPath(ZKFilePath* destination) {
    ZKFilePath* target = getTargetInDestination(destination);
    if (target && target->isEqual(this))
        return true; // it is there already, and would be deleted as the source
    // The source is touched only after the whole copy has succeeded. After a failure it is still
    // complete, though parts of the copy may be left behind.
    if (!copyToPath(destination))
        return false;
    return isFile() ? deleteFile() : deleteDirectory();
}

// -- Archives

void ZKFilePath::setFilePathDictionary(ZKDictionary* dictionary) { initWithFilePathDictionary(dictionary); }

void ZKFilePath::releaseObjects() {
    _filePathDictionary = nullptr;
    Inherited::releaseObjects();
}

ZKClassDescription* ZKFilePath::getClassDescriptionForArchiving() { return classDescription(); }

void ZKFilePath::initWithCoder(ZKCoder* coder) {
    initWithFilePathDictionary(coder->decodeObjectOfKind<ZKDictionary>());
}

void ZKFilePath::encodeWithCoder(ZKCoder* coder) {
    // The version goes before the object it belongs to. initWithCoder reads exactly one
    // dictionary, so the two have to change together.
    coder->setVersionForClassname("ZKFilePath"_zk, 1);
    coder->encodeObject(getFilePathDictionary());
}

// Keyed coders then store the path through the two operations below.
bool ZKFilePath::hasInstanceVariables() { return true; }

void ZKFilePath::decodeAttributesWithCoder(ZKCoder* coder) {
    ZKString* posixPath = coder->decodeObjectOfKindForKey<ZKString>("posixPath"_zk);
    // A path without text would be of no use, so decoding ends with an exception here;
    // encodeAttributesWithCoder refuses to write one in the same way. Both have to use the same
    // key.
    if (!posixPath)
        ZKRaiseExceptionWithName("ZKCodingException");
    initWithPosixPath(posixPath);
}

void ZKFilePath::encodeAttributesWithCoder(ZKCoder* coder) {
    ZKString* posixPath = getPosixPath();
    if (!posixPath)
        ZKRaiseExceptionWithName("ZKCodingException");
    coder->encodeObjectForKey(posixPath, "posixPath"_zk);
}
