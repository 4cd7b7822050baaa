// How the system comes to know the plug-ins of this machine.

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInTestProgress.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <set>

namespace {

using Description = ZKAudioPlugInDescription;
using Binary = ZKAudioPlugInBinary;

// Null until setAdditionalPlugInBinaries is called, which testBinaries has to allow for.
ZKRef<ZKList>& additionalBinaries() {
    static ZKRef<ZKList>* const binaries = new ZKRef<ZKList>;
    return *binaries;
}

bool isForeign(const Description* plugIn) {
    return plugIn->getKind() == Binary::VST || plugIn->getKind() == Binary::AudioUnit;
}

// Two nulls are equal, so a library without a version counts as unchanged as long as it has none.
bool areEqual(ZKString* first, ZKString* second) { return first == second || (first && first->isEqual(second)); }

// Leaves the version out on purpose: a new version has to be found as the same library before
// compareKnownPlugIn can see that it differs.
bool isSameBinary(const Binary* first, const Binary* second) {
    return first->getKind() == second->getKind() && areEqual(first->getIdentifier(), second->getIdentifier());
}

Binary* findBinary(ZKList* binaries, const Binary* same) {
    for (Binary* binary : ZKEach<Binary>(binaries))
        if (isSameBinary(binary, same))
            return binary;
    return nullptr;
}

// Gives a separate list, so that retestPlugInBinaries can go through it while it removes the same
// descriptions from the known ones.
ZKRef<ZKList> getKnownDescriptionsForBinary(const Binary* binary) {
    ZKRef<ZKList> descriptions = ZKNew<ZKList>();
    for (Description* description : ZKEach<Description>(Description::getKnownPlugIns()))
        if (isSameBinary(description->getBinary(), binary))
            descriptions->addObject(description);
    return descriptions;
}

// -- The test

/// What the user sees of the tests, from the first one that he is to see.
class ShownProgress {
public:
    // A copy would end the same display a second time, hence the deleted copy constructor. The
    // destructor ends what is still shown, also when a caller returns early.
    ShownProgress() = default;
    ~ShownProgress() { end(); }
    ShownProgress(const ShownProgress&) = delete;

    void show(ZKString* message, bool isCancelable) {
        // Only the call that opens the display passes isCancelable on; later ones change just the
        // message. After end(), the next call opens it again.
        if (!std::exchange(_isShown, true))
            get().begin(isCancelable);
        get().setMessage(message);
    }
    void end() {
        if (std::exchange(_isShown, false))
            get().end();
    }

private:
    static ZKAudioPlugInTestProgress& get() { return *ZKAudioPlugInTestProgress::get(); }

    bool _isShown = false;
};

ZKString* createMessage(const Binary* binary, int32_t index, int32_t count) {
    // The index counts from 0 and the user from 1: index 0 of 5 is shown as "1 of 5".
    return ZKString::createWithFormatString(ZKLocalizedString("Analysing: %@ (%d of %d)", "AudioPlugInHosting"),
                                            binary->getTitle(), index + 1, count);
}

// Remembers a library that gave nothing. As its binary and version are kept, the next search finds
// it unchanged and does not test it again.
ZKRef<Description> createFailedDescriptionForBinary(Binary* binary) {
    ZKRef<Description> description = ZKNew<Description>();
    description->setBinary(binary);
    description->setManufacturer("Unkown"_zk);
    description->setTitle(binary->getTitle());
    description->setKind(binary->getKind());
    description->setValidationState(Description::Failed);
    return description;
}

// A library may tell what it holds and crash later on: the user decides whether he wants it.
ZKRef<ZKList> createDescriptionsForBinary(Binary* binary, bool showsProgress, bool& isStopped) {
    ZKRef<ZKList> descriptions;
    // There are three outcomes. No descriptions give a single failed one, with the log of the
    // test. Descriptions from a test that failed are kept, but switched off and Untested. After a
    // success they are switched on and keep the state they came with.
    const bool hasSucceeded = binary->testPlugIn(descriptions, showsProgress, isStopped);
    if (!descriptions || descriptions->getCount() == 0) {
        const ZKRef<Description> failed = createFailedDescriptionForBinary(binary);
        failed->setTestLog(binary->getTestLog());
        return ZKList::createWithObjects(failed);
    }
    for (Description* description : ZKEach<Description>(descriptions)) {
        // Ties the description to the object that was tested, whose identifier and version later
        // searches compare.
        description->setBinary(binary);
        description->setKind(binary->getKind());
        description->setIsEnabled(hasSucceeded);
        // Untested still counts as working, so that the user can switch it on; Failed would keep
        // createProcessor from making anything.
        if (!hasSucceeded)
            description->setValidationState(Description::Untested);
    }
    return descriptions;
}

// -- The search

/// Compares what is known with what the folders hold now.
class Search {
public:
    // Holds the known list itself, not a copy, so what the search changes is known at once.
    explicit Search(ZKList* known) : _known(known) {}

    void run() {
        if (Description::isKindEnabled(Binary::VST))
            for (ZKFilePath* folder : ZKEach<ZKFilePath>(ZKAudioVSTPlugIn::getVSTPlugInFolders()))
                findBinaries(folder);
        chooseBinaries();
        for (Binary* binary : ZKEach<Binary>(additionalBinaries())) {
            // The application's own object takes the place of an equal one from the folders,
            // because testBinaries recognises these libraries by identity.
            if (Binary* found = findBinary(_binaries, binary))
                _binaries->removeObjectIdenticalTo(found);
            _binaries->addObject(binary);
        }
        // Backwards, as compareKnownPlugIn may remove the entry at its index.
        for (int32_t index = _known->getCount(); index-- > 0;)
            compareKnownPlugIn(index);
        // Waits until all known plug-ins have been compared. A library may hold several, and if it
        // left the list after the first one, the second would not find it and be marked as
        // missing.
        for (const ZKRef<Binary>& binary : _unchangedBinaries)
            _binaries->removeObjectIdenticalTo(binary);
        Description::storeKnownPlugIns(); // a crash from here on leaves what is known by then
        testBinaries();
    }

private:
    // A folder that can't be read has none.
    void findBinaries(ZKFilePath* folder) {
        // Caught for each folder, so that one that fails does not end the whole search.
        try {
            _foundBinaries->addObjectsFromList(ZKAudioVSTPlugIn::findPlugInBinaries(folder));
        } catch (ZKException* exception) {
            ZKLog("%@: %@", folder->getPosixPath(), exception->getReason());
        }
    }

    // Two libraries with one title are the same one, installed twice. Songs keep the one that they have.
    void chooseBinaries() {
        std::set<std::string> titles;
        // Libraries with a plug-in that is known and works choose first. If "Echo" lies in two
        // folders and only the second is known, the second is taken in the first round, and the
        // other is refused in the next because its title is in the set.
        for (const bool isInUse : {true, false})
            for (Binary* binary : ZKEach<Binary>(_foundBinaries))
                if (works(binary) == isInUse && titles.insert(binary->getTitle()->getUTF8String()).second)
                    _binaries->addObject(binary);
    }

    static bool works(const Binary* binary) {
        return std::ranges::any_of(ZKEach<Description>(getKnownDescriptionsForBinary(binary)), &Description::works);
    }

    // What has changed goes, to be tested again. So does what was missing and is back.
    void compareKnownPlugIn(int32_t index) {
        auto* plugIn = _known->getObjectAtIndex<Description>(index);
        if (!isForeign(plugIn))
            return;
        Binary* binary = findBinary(_binaries, plugIn->getBinary());
        if (!binary) {
            // The description stays in the list, so that a song's plug-in can still be named. Its
            // binary is not there to be tested.
            plugIn->setValidationState(Description::Missing);
            plugIn->setIsEnabled(false);
        } else if (plugIn->getValidationState() != Description::Missing &&
                   areEqual(binary->getVersion(), plugIn->getBinary()->getVersion())) {
            // Holds for failed ones as well: with the same version they are not tried again.
            _unchangedBinaries.insert(binary);
        } else {
            // The binary stays in _binaries and is tested, which brings new descriptions. This is
            // the way from version 1.0 to 1.1.
            _known->removeObjectAtIndex(index);
        }
    }

    // Once the user has had enough, the others count as failed; he can have them tested when he likes.
    void testBinaries() {
        ShownProgress progress;
        bool isStopped = false;
        const int32_t count = _binaries->getCount();
        for (int32_t index = 0; index < count; ++index) {
            auto* binary = _binaries->getObjectAtIndex<Binary>(index);
            ZKString* message = createMessage(binary, index, count);
            ZKAudioPlugInTestProgress::get()->tellLaunchProgress(message);
            if (isStopped) {
                _known->addObject(createFailedDescriptionForBinary(binary));
                continue;
            }
            // Saves the preferences before the next library is tried, with the list that run has
            // stored.
            if (ZKPreferences* preferences = ZKPreferences::getDefaultPreferences())
                preferences->save();
            // Libraries that the application brings along are tested without a display, so one
            // that is still open for an earlier library is closed first.
            const bool isOwn = additionalBinaries() && additionalBinaries()->containsObjectIdenticalTo(binary);
            if (isOwn)
                progress.end();
            else
                progress.show(message, true);
            // The test may set isStopped; the remaining libraries then go the short way above.
            _known->addObjectsFromList(createDescriptionsForBinary(binary, !isOwn, isStopped));
        }
    }

    ZKRef<ZKList> _known;
    ZKRef<ZKList> _foundBinaries = ZKNew<ZKList>();
    ZKRef<ZKList> _binaries = ZKNew<ZKList>(); ///< in the end those that are to be tested
    // A set, since several descriptions may lead to the same binary.
    std::set<ZKRef<Binary>> _unchangedBinaries;
};

} // namespace

void ZKAudioPlugInDescription::rescanPlugIns() {
    // Drops the list in memory, so that the search starts from what the preferences hold. Changes
    // that were not stored are lost here.
    setKnownPlugIns(nullptr);
    Search(getKnownPlugIns()).run();
    // The tests have added their plug-ins at the end, and the list stored within run did not have
    // them yet.
    sortKnownPlugIns();
    storeKnownPlugIns();
    ZKAudioPlugInTestProgress::get()->tellLaunchProgress(nullptr);
}

// Starts no search; the libraries count from the next rescanPlugIns on.
void ZKAudioPlugInDescription::setAdditionalPlugInBinaries(ZKList* binaries) { additionalBinaries() = binaries; }

void ZKAudioPlugInDescription::retestPlugInBinaries(ZKList* binaries) {
    const ZKRef<ZKList> distinct = ZKNew<ZKList>();
    // Internal plug-ins have no library to test, and one that is named twice is tested once.
    for (Binary* binary : ZKEach<Binary>(binaries))
        if (binary->getKind() != Binary::Internal && !findBinary(distinct, binary))
            distinct->addObject(binary);
    ShownProgress progress;
    for (int32_t index = 0; index < distinct->getCount(); ++index) {
        auto* binary = distinct->getObjectAtIndex<Binary>(index);
        progress.show(createMessage(binary, index, distinct->getCount()), false);
        bool isStopped = false;
        const ZKRef<ZKList> descriptions = createDescriptionsForBinary(binary, true, isStopped);
        // The former descriptions of this library and of those after it stay as they were; results
        // that have already been taken over remain.
        if (isStopped)
            return;
        // Removed only now that the new ones are there, so that the library does not vanish from
        // the list during its test.
        const ZKRef<ZKList> former = getKnownDescriptionsForBinary(binary);
        for (ZKObject* description : *former)
            getKnownPlugIns()->removeObjectIdenticalTo(description);
        getKnownPlugIns()->addObjectsFromList(descriptions);
        // Sorted after each library, so the order is right even if the next test is stopped.
        sortKnownPlugIns();
    }
}
