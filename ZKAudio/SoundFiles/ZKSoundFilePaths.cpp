/*
 * Tells whether a file can be read, finds the other half of a stereo pair that lies in two files,
 * and makes names for new files. Names are split into base, side mark and extension, and put
 * together again with another side or a number. getPartnerFilePath works on the name alone;
 * findPartnerFilePath then looks at the disk, and findSoundFilePath and takeEachSoundOnce build on
 * its answer.
 */
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileFormats.h"
#include "ZKAudio/SoundFiles/Formats/ZKSoundFileReader.h"
#include "ZKAudio/SoundFiles/ZKSoundFile.h"
#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Files/ZKFilePath.h"
#include "ZKFoundation/Files/ZKFileType.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/Runtime/ZKAutoreleasePool.h"
#include "ZKFoundation/Runtime/ZKException.h"
#include "ZKFoundation/System/ZKPreferences.h"
#include "ZKFoundation/Text/ZKString.h"
#include "ZKFoundation/Values/ZKNumber.h"

#include <algorithm>
#include <mutex>

// How ZKSoundFile finds and names its files.

// -- Readable files

namespace {

// Finding a reader is the test, and an exception means no. What the attempt autoreleases goes with
// the pool.
bool canOpen(ZKFilePath* path) {
    ZKPoolScope pool;
    try {
        ZKSoundFileReader::readerForPath(path);
        return true;
    } catch (ZKException*) {
        return false;
    }
}

bool hasReadableType(ZKFilePath* path) {
    ZKFileType* type = path->getFileType();
    return type && std::ranges::any_of(ZKSoundFileGetFormats(), [type](const ZKSoundFileFormatRow& format) {
               return format.isSupported && type->isEqual(ZKSoundFile::getFileTypeForFormat(format.fileFormat));
           });
}

bool readsAllFileTypes() {
    // The preference is read once, so a change has no effect until the next start of the process.
    static const bool readsAll = [] {
        ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
        return preferences && preferences->getBoolForKey("ZKSoundFileReadsAllFileTypes"_zk);
    }();
    return readsAll;
}

} // namespace

bool ZKSoundFile::isReadableFile(ZKFilePath* path) {
    static std::mutex lock;
    static ZKDictionary* const readableFiles = [] { // others may still be copied
        ZKRef<ZKDictionary> dictionary = ZKNew<ZKDictionary>();
        dictionary->setUsesHashIndex(true);
        return dictionary.detach();
    }();

    if (!path)
        return false;
    // A text that is not there is found missing at once, however many there are.
    ZKObject* key = ZKCast<ZKWindowsFilePath>(path) ? static_cast<ZKObject*>(path->getPosixPath()) : path;
    // Held while the file is examined too, so a second caller waits and then finds the answer in
    // the dictionary.
    const std::lock_guard guard(lock);
    if (readableFiles->containsKey(key))
        return true;
    // The cheaper questions come first, as opening the file costs most.
    if (path->isDirectory() || !(readsAllFileTypes() || hasReadableType(path)) || !canOpen(path))
        return false;
    // A yes holds for the rest of the process, even if the file changes later. A no is not stored
    // and is worked out again.
    readableFiles->setObjectForKey(ZKNumber::createWithBool(true), key);
    return true;
}

// -- Stereo pairs

namespace {

constexpr const char* sideMarks[] = {".L", ".R", "-L", "-R"}; // left and right in turn

// The dot and the extension as they stand at the end of the name, if sound files have such an extension, or an empty
// text.
ZKString* findExtension(ZKString* name) {
    for (ZKString* extension :
         ZKEach<ZKString>(ZKFileType::getExtensionsOfFileTypes(ZKSoundFile::getWritableFileTypes()))) {
        // For "Kick.L.wav" and "wav" this is 10 - 3 - 1 = 6, the place of the last dot. It is
        // negative when the name is too short for the extension.
        const int32_t dot = name->getLength() - extension->getLength() - 1;
        if (dot >= 0 && name->getCharacterAtIndex(dot) == '.' &&
            name->getSubstringFromIndex(dot + 1)->isCaseInsensitiveEqualTo(extension))
            return name->getSubstringFromIndex(dot);
    }
    return ZKString::getEmptyString();
}

ZKString* withoutEnd(ZKString* text, ZKString* end) {
    return text->getSubstringToIndex(text->getLength() - end->getLength());
}

// The mark with which the name ends, without its extension, or an empty text.
ZKString* findSideMark(ZKString* name) {
    for (const char* text : sideMarks) {
        ZKString* mark = ZKString::createStaticWithConstCString(text);
        if (name->hasSuffix(mark))
            return mark;
    }
    return ZKString::getEmptyString();
}

ZKFilePath* getSibling(ZKFilePath* path, ZKString* name) {
    ZKFilePath* directory = path->getDirectory();
    return directory ? directory->getPathToFileWithName(name) : nullptr;
}

} // namespace

// Works in two directions. With forChannel the name has no mark yet and gets the one for
// *channelIndex: "Kick.wav" becomes "Kick.L.wav" for Left. Otherwise the name must have a mark,
// "Kick-L.wav" leads to "Kick-R.wav", and channelIndex, which may be null here, receives the side
// of the given path.
ZKFilePath* ZKSoundFile::getPartnerFilePath(ZKFilePath* path, int32_t* channelIndex, bool forChannel) {
    ZKString* name = path->getLastPathComponent();
    ZKString* extension = findExtension(name);
    ZKString* base = withoutEnd(name, extension);
    if (forChannel) {
        ZKAssert(channelIndex);
        return getSibling(
            path, ZKString::createWithFormat("%@%s%@", base, sideMarks[*channelIndex == Left ? 0 : 1], extension));
    }
    ZKString* mark = findSideMark(base);
    // channelIndex stays as it was. findSoundFilePath relies on this, as its side then remains
    // Left and it looks for no partner.
    if (mark->getLength() == 0)
        return nullptr;
    const bool isLeft = mark->hasSuffix("L"_zk);
    if (channelIndex)
        *channelIndex = isLeft ? Left : Right;
    // Cuts the letter but not the dot or hyphen, so the partner has the same separator.
    ZKString* baseWithoutSide = base->getSubstringToIndex(base->getLength() - 1);
    return getSibling(path, ZKString::createWithFormat("%@%s%@", baseWithoutSide, isLeft ? "R" : "L", extension));
}

namespace {

// Closed again at once, as a folder may have hundreds.
bool opensAsPair(ZKFilePath* path) {
    const ZKPoolScope pool;
    const ZKSoundFile* soundFile = ZKSoundFile::soundFileWithPath(path);
    return soundFile && soundFile->isSplitStereo();
}

} // namespace

ZKFilePath* ZKSoundFile::findPartnerFilePath(ZKFilePath* path) {
    ZKFilePath* partner = getPartnerFilePath(path, nullptr, false);
    const bool canLook = partner && ZKCanLookInto(partner->getDirectory());
    // The name alone proves nothing: the partner has to exist, and the file has to open as split
    // stereo.
    return canLook && partner->isFile() && opensAsPair(path) ? partner : nullptr;
}

// Two takes of a guitar may be called left and right, too, and are two sounds.
ZKFilePath* ZKSoundFile::findSoundFilePath(ZKFilePath* path) {
    int32_t side = Left;
    if (path)
        getPartnerFilePath(path, &side, false);
    // The left file stands for the pair, so a partner is looked for just from the right one. A
    // left or unmarked path comes back without a look at the disk.
    ZKFilePath* partner = side == Right ? findPartnerFilePath(path) : nullptr;
    return partner ? partner : path;
}

ZKList* ZKSoundFile::takeEachSoundOnce(ZKList* paths) {
    ZKRef<ZKList> sounds = ZKNew<ZKList>();
    for (ZKFilePath* path : ZKEach<ZKFilePath>(paths)) {
        ZKFilePath* sound = findSoundFilePath(path);
        // A right side is dropped if its left side is in the list as well. Alone it stays, or its
        // sound would be lost.
        if (sound == path || !paths->containsObject(sound))
            sounds->addObject(path);
    }
    return sounds.autorelease();
}

// -- Free names

ZKFilePath* ZKSoundFile::createUniqueFilePath(ZKFilePath* path, ZKString* name, ZKString* suffix, int32_t reserve,
                                              bool unique) {
    constexpr int32_t greatestLength = 31; // what older file systems take
    constexpr int32_t greatestNumber = 9999;

    ZKString* extension = findExtension(path->getLastPathComponent());
    ZKString* base = name ? name : path->getLastPathComponent();
    // Cuts the extension if it is the path's own. For a path ending in ".wav", "Kick.wav" becomes
    // "Kick", but "Kick.aif" stays whole and ends up as "Kick.aif.wav".
    if (findExtension(base)->isCaseInsensitiveEqualTo(extension))
        base = withoutEnd(base, extension);
    // The mark is set aside and put back after the number, so "Kick.L" becomes "Kick.1.L.wav" and
    // still counts as a left side.
    ZKString* sideMark = findSideMark(base);
    // Slashes and backslashes separate folders in paths and must not get into a file name.
    base = withoutEnd(base, sideMark)->getStringByReplacingOccurrencesOfString("/"_zk, "_"_zk);
    base = base->getStringByReplacingOccurrencesOfString("\\"_zk, "_"_zk);

    for (int32_t number = 0; number <= greatestNumber; ++number) {
        ZKString* numberPart = suffix ? suffix : ZKString::getEmptyString();
        if (number > 0)
            numberPart = ZKString::createWithFormat("%@.%i", numberPart, number);
        ZKString* end = ZKString::createWithFormat("%@%@%@", numberPart, sideMark, extension);
        // Shortening takes from the base, never from the end. With a reserve of 0 and the end
        // ".1.L.wav" of 8 characters, 23 remain for the base. One character is kept at least, even
        // if the name then exceeds the limit.
        const int32_t room = std::max(greatestLength - reserve - end->getLength(), 1);
        ZKString* start = base->getSubstringToIndex(std::min(base->getLength(), room));
        ZKFilePath* candidate = getSibling(path, ZKString::createWithFormat("%@%@", start, end));
        // Without unique the first candidate is returned unchecked. A null candidate, from a path
        // without a directory, ends the search too.
        if (!unique || !candidate || (!candidate->isFile() && !candidate->isDirectory()))
            return candidate;
    }
    return nullptr;
}
