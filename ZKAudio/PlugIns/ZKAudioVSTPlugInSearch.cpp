// Where libraries with effects lie, and what they hold.

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioVSTInterface.h"
#include "ZKAudio/PlugIns/ZKAudioVSTPlugIn.h"
#include "ZKFoundation/Files/ZKWindowsFilePath.h"
#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <array>
#include <vector>

namespace {

constexpr const char* libraryExtension = "so";

// The string lives on the heap and is never deleted, so no destructor takes it away while the
// program ends.
ZKRef<ZKString>& chosenFolder() {
    static ZKRef<ZKString>* const folder = new ZKRef<ZKString>;
    return *folder;
}

ZKString* getFolderOfPreferences() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    return preferences ? ZKCast<ZKString>(preferences->getObjectForKey("ZKAudioVSTPlugInFolderName"_zk)) : nullptr;
}

// Where the programs of this machine have agreed to look.
ZKString* getFolderOfMachine() {
    ZKString* path = ZKRegistryGetStringFromLocalMachine("SOFTWARE\\VST"_zk, "VSTPluginsPath"_zk);
    // An empty value counts as none, so that it can't keep the usual folders from being tried.
    if (!path || path->getLength() == 0)
        return nullptr;
    const ZKRef<ZKWindowsFilePath> folder = ZKNew<ZKWindowsFilePath>();
    return ZKString::createWithString(folder->initWithWindowsPath(path)->getPosixPath());
}

// Beside the program, or where Linux machines keep them for all programs.
std::vector<std::string> getUsualFolders() {
    const std::string program = platform::modulePath();
    const std::vector<std::string> shared = platform::sharedEffectsFolders();
    if (program.empty())
        return shared;
    // A program at /opt/player/bin/player has its own folder at /opt/player/bin/Vstplugins.
    const std::string own = program.substr(0, program.rfind('/')) + "/Vstplugins";
    const bool isOwnThere = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(own))->isDirectory();
    // The two are not mixed: an own folder that exists hides the shared ones. Without shared
    // folders the own one is named even if it isn't there.
    return isOwnThere || shared.empty() ? std::vector{own} : shared;
}

bool isEffectLibrary(ZKFilePath* file) {
    ZKString* extension = file->getFileExtension();
    // The tests of the name come first, so that hasVSTEntryPoint looks only into files that pass
    // them.
    return extension && extension->isEqualToCString(libraryExtension) &&
           !file->getLastPathComponent()->hasPrefix("Sonoptic"_zk) && ZKAudioVSTPlugIn::hasVSTEntryPoint(file);
}

ZKAudioPlugInBinary* createBinary(ZKFilePath* file) {
    // The modification time serves as the version, so a library that was replaced later differs
    // from the old one under the same path. Without a date the version is null.
    ZKDate* date = file->getModificationDate();
    return ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(
        ZKAudioPlugInBinary::VST, file->getPosixPath(), file->getLastPathComponentWithoutExtension(),
        date ? date->getStringWithFormat("%d.%m.%Y %H:%M:%S"_zk) : nullptr);
}

/// Goes through folders, and through each once: a link may lead back to one that it lies in.
class LibrarySearch {
public:
    ZKRef<ZKList> binaries = ZKNew<ZKList>();

    void visit(ZKFilePath* path) {
        if (!path->isDirectory()) {
            if (path->isFile() && isEffectLibrary(path))
                binaries->addObject(createBinary(path));
            return;
        }
        const std::string folder = path->getPosixPath()->getUTF8String();
        // Folders are compared as files, not as text, since a link has a path of its own. If
        // /a/b/link leads to /a, it is the same as the first open folder, and the descent ends
        // there.
        if (std::ranges::any_of(_openFolders,
                                [&](const std::string& other) { return platform::isSameFile(folder, other); }))
            return;
        _openFolders.push_back(folder);
        for (ZKFilePath* entry : ZKEach<ZKFilePath>(path->getDirectoryContent()))
            visit(entry);
        // Only the folders above the current one stay in the list, so each leaves it once its
        // entries are done.
        _openFolders.pop_back();
    }

private:
    std::vector<std::string> _openFolders;
};

} // namespace

// -- Folders

ZKString* ZKAudioVSTPlugIn::getVSTPlugInFolder() {
    auto* folder = getVSTPlugInFolders()->getFirstObject<ZKFilePath>();
    return folder ? folder->getPosixPath() : nullptr;
}

// A path set here goes before preferences and registry, which are asked only while none is chosen.
// Null lets the next search ask them again.
void ZKAudioVSTPlugIn::setVSTPlugInFolder(ZKString* path) { chosenFolder() = path; }

// The usual ones may come and go while the program runs.
ZKList* ZKAudioVSTPlugIn::getVSTPlugInFolders() {
    // Through this reference a folder that is found is kept, and later calls don't ask again
    // unless setVSTPlugInFolder clears it.
    ZKRef<ZKString>& chosen = chosenFolder();
    for (ZKString* (*find)() : {getFolderOfPreferences, getFolderOfMachine})
        if (!chosen)
            chosen = find();
    if (chosen)
        return ZKList::createWithObjects(ZKFilePath::createWithPosixPath(chosen));
    const ZKRef<ZKList> folders = ZKNew<ZKList>();
    for (const std::string& folder : getUsualFolders())
        folders->addObject(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(folder)));
    return ZKList::createWithList(folders);
}

// -- Libraries

ZKList* ZKAudioVSTPlugIn::findPlugInBinaries(ZKFilePath* folder) {
    LibrarySearch search;
    search.visit(folder);
    return search.binaries.autorelease();
}

bool ZKAudioVSTPlugIn::hasVSTEntryPoint(ZKFilePath* file) {
    return platform::offersAnyOf(file->getPosixPath()->getUTF8String(), vstEntryPointNames);
}

// -- What a library holds

namespace {

struct EffectName {
    uint32_t number = 0;
    ZKString* title = nullptr;
    ZKString* titleInIdentifier = nullptr; ///< songs know it as code page 1252, whatever it is
    bool sharesLibrary = false;
};

/// Archives know the plug-in by it. Only the number of one that shares its library stands behind a "-".
ZKString* createIdentifier(const EffectName& name) {
    // "Lo-Fi" with the number 0x1234 becomes "Lo Fi 00001234", or "Lo Fi-00001234" if it shares
    // its library. As hyphens in the title turn into spaces, a "-" can only be the separator.
    return ZKString::createWithFormat("%@%s%08x",
                                      name.titleInIdentifier->getStringByReplacingOccurrencesOfString("-"_zk, " "_zk),
                                      name.sharesLibrary ? "-" : " ", name.number);
}

ZKRef<ZKAudioPlugInDescription> newDescription(ZKAudioPlugInBinary* binary, const EffectName& name) {
    ZKRef<ZKAudioPlugInDescription> description = ZKNew<ZKAudioPlugInDescription>();
    description->setBinary(binary);
    description->setKind(ZKAudioPlugInBinary::VST);
    description->setTitle(name.title);
    description->setIdentifier(createIdentifier(name));
    description->setValidationState(ZKAudioPlugInDescription::Valid);
    return description;
}

} // namespace

ZKList* ZKAudioVSTPlugIn::describePlugIns() {
    ZKAssert(_effect);
    ZKAudioPlugInBinary* binary = getPlugInDescription()->getBinary();
    if (send(effGetPlugCategory) == kPlugCategShell)
        return describePlugInsOfShell();
    std::array<char, 256> bytes{};
    send(effGetEffectName, 0, 0, bytes.data());
    // An effect may fill all 256 bytes, and then this ends the text. One that writes nothing
    // leaves zeros, and the binary's title is taken instead.
    bytes.back() = 0;
    const bool isNamed = bytes.front() != 0;
    // The same bytes are read in two ways, for the title and for the identifier, so a change to
    // createText leaves identifiers as they are.
    const ZKRef<ZKAudioPlugInDescription> description = newDescription(
        binary, {.number = static_cast<uint32_t>(_effect->uniqueID),
                 .title = isNamed ? createText(bytes.data()) : binary->getTitle(),
                 .titleInIdentifier = isNamed ? ZKString::createWithCString(bytes.data()) : binary->getTitle()});
    describe(description);
    return ZKList::createWithObjects(description);
}

// Each is made once, to see what it is. Those that can't be made are left out.
ZKList* ZKAudioVSTPlugIn::describePlugInsOfShell() {
    std::vector<EffectName> names;
    for (;;) {
        std::array<char, 256> title{};
        const auto number = static_cast<uint32_t>(send(effShellGetNextPlugin, 0, 0, title.data()));
        title.back() = 0;
        // Zero ends the list. So does a number seen before, as a shell that starts over would keep
        // the loop going: 5, 9, 5 gives two names.
        if (number == 0 || std::ranges::find(names, number, &EffectName::number) != names.end())
            break;
        names.push_back({number, createText(title.data()), ZKString::createWithCString(title.data()), true});
    }
    const ZKRef<ZKList> descriptions = ZKNew<ZKList>();
    for (const EffectName& name : names) {
        // The pool ends with each round, so that temporary objects don't pile up over a large
        // shell. The titles in names were made before it and outlast it.
        const ZKPoolScope pool;
        const ZKRef<ZKAudioPlugInDescription> description = newDescription(getPlugInDescription()->getBinary(), name);
        if (ZKAudioVSTPlugIn* plugIn = createWithPlugInDescription(description)) {
            // The new plug-in fills in the rest, because vendor, type and formats are its own and
            // not the shell's.
            plugIn->describe(description);
            descriptions->addObject(description);
        }
    }
    return ZKList::createWithList(descriptions);
}

void ZKAudioVSTPlugIn::describe(ZKAudioPlugInDescription* description) {
    description->setManufacturer(getVendorString());
    description->setType(hasFlag(effFlagsIsSynth) ? ZKAudioPlugInDescription::Instrument
                                                  : ZKAudioPlugInDescription::Effect);
    // Six pairs are tried. The input may be missing, as with an effect that makes its sound from
    // notes alone, but each pair has an output.
    for (const int32_t input : {ZKAudioNoChannels, ZKAudioMono, ZKAudioStereo})
        for (const int32_t output : {ZKAudioMono, ZKAudioStereo})
            if (supportsChannelFormats(input, output))
                description->addSupportedChannelFormat(input, output);
}
