#include "ZKUserInterface/Application/ZKKeptCopies.h"

#include "Platform/Files.h"
#include "Platform/SharedObjects.h"
#include "Platform/Shell.h"
#include "ZKFoundation/Collections/ZKEquality.h"
#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

namespace {

constexpr int32_t placeCount = 16;

ZKString* getKey(int32_t place) { return ZKString::createWithFormat("ZKKeptCopies %i", place); }

/// Whoever may be killed holds a shared object of that name meanwhile.
ZKString* getKeyIfKilled(int32_t place) { return ZKString::createWithFormat("ZKKeptIfKilled %i", place); }

ZKString* getReason() { return ZKLocalizedString("The program has ended before everything was saved.", "Application"); }

// -- A sentence about a copy, as it is stored, has the copy's path in a second line

ZKString* startOfPath() { return "\n/"_zk; }

/// Null where the user has taken the copy back by now. Its whole folder may be on a disk that isn't there.
ZKString* findSentence(ZKString* stored) {
    ZKList* lines = stored->getComponentsSeparatedByString(startOfPath());
    if (lines->getCount() < 2)
        return stored;
    const ZKRef<ZKFilePath> copy =
        ZKFilePath::createWithPosixPath(ZKString::createWithFormat("/%@", lines->getObjectAtIndex<ZKString>(1)));
    const bool isTakenBack =
        ZKCanLookInto(copy->getDirectory(), platform::shortWait) && !copy->isFile() && ZKIsFolderOfCopyThere(copy);
    return isTakenBack ? nullptr : lines->getObjectAtIndex<ZKString>(0);
}

void addMissing(ZKList* sentences, ZKList* list) {
    for (ZKString* sentence : ZKEach<ZKString>(sentences))
        if (!list->containsObject(sentence)) // each program gives the same reason
            list->addObject(sentence);
}

// -- For when the disk with the settings is full

std::string getTemporaryPath(int32_t place) {
    return platform::pathOfTemporaryFile("copies-" + std::to_string(place) + ".txt");
}

ZKString* separator() { return "\n\n"_zk; }

ZKList* readTemporary(int32_t place) {
    constexpr int64_t largestSize = 1 << 20;
    platform::File file = platform::File::open(getTemporaryPath(place), {.write = true, .isPrivate = true});
    const int64_t size = file ? file.size().value_or(0) : 0;
    std::string text(static_cast<size_t>(std::min(size, largestSize)), '\0');
    if (text.empty() || file.readAt(0, text.data(), text.size()) != text.size())
        return ZKSharedList();
    return ZKString::createWithUTF8String(text)->getComponentsSeparatedByString(separator());
}

void storeTemporarily(ZKList* sentences, int32_t place) {
    const ZKRef<ZKList> all = ZKList::createWithList(readTemporary(place));
    addMissing(sentences, all);
    const std::string text = ZKString::createByJoiningComponents(all, separator())->getUTF8String();
    platform::File file = platform::File::open(
        getTemporaryPath(place), {.write = true, .creation = platform::Creation::always, .isPrivate = true});
    if (!file || !file.writeAt(0, text.data(), text.size()))
        ZKLog("Nor can the next start be told of kept copies.");
}

// -- What was told

ZKList* readSettings(ZKString* key) {
    return ZKCast<ZKList>(ZKPreferences::getDefaultPreferences()->getStoredObjectForKey(key));
}

ZKList* readSettingsOfKilled(int32_t place) {
    ZKString* key = getKeyIfKilled(place);
    return platform::sharedNameExists(key->getUTF8String()) ? nullptr : readSettings(key);
}

// -- Where this program tells something. When the desktop goes, all write at once, and of two that have one place one
// would lose what the other says.

struct OwnPlace {
    int32_t number = 0;
    platform::SharedBlock claim; ///< while it lives, nobody else writes there, and this program was not killed
};

OwnPlace& getOwnPlace() {
    static auto& place = *new OwnPlace;
    return place;
}

/// The first one that is free. Too many programs share the last one.
OwnPlace& claimPlace() {
    OwnPlace& place = getOwnPlace();
    for (int32_t number = 0; number < placeCount && !place.claim; ++number) {
        ZKString* key = getKeyIfKilled(number);
        const bool isLast = number == placeCount - 1;
        if (readSettings(key) && !isLast)
            continue; // of one that was killed
        platform::SharedBlock claim = platform::SharedBlock::open(key->getUTF8String(), 1);
        if (claim.isNew() || isLast)
            place = {number, std::move(claim)};
    }
    return place;
}

bool hasOthers(ZKList* stored, ZKList* sentences) {
    for (ZKString* sentence : ZKEach<ZKString>(stored))
        if (!sentences->containsObject(sentence))
            return true;
    return false;
}

void forget(ZKList* sentences, int32_t place) {
    const auto forgetSettings = [sentences](ZKList* stored, ZKString* key) {
        if (stored && !hasOthers(stored, sentences))
            ZKPreferences::getDefaultPreferences()->setObjectForKey(nullptr, key);
    };
    forgetSettings(readSettings(getKey(place)), getKey(place));
    forgetSettings(readSettingsOfKilled(place), getKeyIfKilled(place));
    if (!hasOthers(readTemporary(place), sentences))
        platform::removeFile(getTemporaryPath(place));
}

} // namespace

ZKString* ZKTieToCopy(ZKString* sentence, ZKFilePath* copy) {
    return copy ? ZKString::createWithFormat("%@\n%@", sentence, copy->getPosixPath()) : sentence;
}

bool ZKIsFolderOfCopyThere(ZKFilePath* copy) {
    ZKString* place = copy->getDirectory()->getPosixPath(); // which itself takes for granted that it is a folder
    ZKFilePath* folder = ZKFilePath::createWithPosixPath(place);
    return folder->isDirectory() && folder->getDirectoryContent()->getCount() > 0;
}

void ZKTellNextStart(ZKString* sentence, ZKFilePath* copy) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    if (!preferences)
        return;
    const ZKRef<ZKList> all = ZKNew<ZKList>();
    const int32_t place = claimPlace().number;
    if (ZKList* former = readSettings(getKey(place)))
        all->addObjectsFromList(former); // nobody has been there to read of them
    all->addObject(ZKTieToCopy(sentence, copy));
    preferences->setObjectForKey(all, getKey(place));
    if (!preferences->save())
        storeTemporarily(all, place);
}

void ZKTellNextStartIfKilled(ZKList* sentences) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKList* wanted = sentences->getCount() > 0 ? sentences : nullptr;
    if (!preferences || (!wanted && !getOwnPlace().claim))
        return;
    OwnPlace& place = claimPlace();
    ZKString* key = getKeyIfKilled(place.number);
    if (!place.claim)
        return; // another program would take this one for killed
    if (!ZKObjectsAreEqual(wanted, preferences->getObjectForKey(key))) {
        preferences->setObjectForKey(wanted, key);
        preferences->save();
    }
    if (!wanted)
        place = OwnPlace();
}

void ZKKeepCopiesForNextStart(ZKApplication* application, ZKList* otherSentences) {
    bool hasReason = false;
    const auto store = [&](ZKString* sentence, ZKFilePath* copy) {
        if (!std::exchange(hasReason, true))
            ZKTellNextStart(getReason());
        ZKTellNextStart(sentence, copy);
        ZKLog("%@", sentence);
    };
    for (ZKString* sentence : ZKEach<ZKString>(otherSentences))
        store(sentence, nullptr);
    application->keepCopies(store);
}

// They are kept until they were read: the desktop may go meanwhile, and another program may add some.
void ZKTellOfKeptCopies(ZKApplication* application) {
    if (!ZKPreferences::getDefaultPreferences())
        return;
    const ZKRef<ZKList> sentences = ZKNew<ZKList>();
    for (int32_t place = 0; place < placeCount; ++place) {
        addMissing(readSettings(getKey(place)), sentences);
        if (ZKList* ofKilled = readSettingsOfKilled(place)) {
            addMissing(ZKList::createWithObjects(getReason()), sentences);
            addMissing(ofKilled, sentences);
        }
        addMissing(readTemporary(place), sentences);
    }
    if (sentences->getCount() == 0)
        return;
    const ZKRef<ZKList> told = ZKNew<ZKList>();
    for (ZKString* stored : ZKEach<ZKString>(sentences))
        if (ZKString* sentence = findSentence(stored))
            told->addObject(sentence);
    if (hasOthers(told, ZKList::createWithObjects(getReason()))) {
        const ZKRef<ZKString> message = ZKString::createByJoiningComponents(told, separator());
        ZKLog("%@", message.get()); // for who has closed it too soon
        application->runAlertPanel(nullptr, message);
    }
    for (int32_t place = 0; place < placeCount; ++place)
        forget(sentences, place);
}
