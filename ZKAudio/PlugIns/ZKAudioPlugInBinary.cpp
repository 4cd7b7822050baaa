/*
 * Describes a library or class that holds plug-ins, stores that description, and tests libraries
 * in a process of their own. The test polls until the process ends, time runs out or the user
 * cancels. Unless cancelled, it then splits the output at a marker: text before it goes to the
 * log, and the rest is decoded into plug-in descriptions.
 */
#include "ZKAudio/PlugIns/ZKAudioPlugInBinary.h"

#include "ZKAudio/PlugIns/ZKAudioPlugInDescription.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInTestProcess.h"
#include "ZKAudio/PlugIns/ZKAudioPlugInTestProgress.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKAudioPlugInBinary)
    .field<&ZKAudioPlugInBinary::_identifier>("_identifier")
    .field<&ZKAudioPlugInBinary::_version>("_version")
    .field<&ZKAudioPlugInBinary::_title>("_title")
    .field<&ZKAudioPlugInBinary::_kind>("_kind");

ZKAudioPlugInBinary* ZKAudioPlugInBinary::createWithKindIdentifierTitleAndVersion(int32_t kind, ZKString* identifier,
                                                                                  ZKString* title, ZKString* version) {
    ZKRef<ZKAudioPlugInBinary> binary = ZKNew<ZKAudioPlugInBinary>();
    binary->_kind = kind;
    binary->_identifier = identifier;
    binary->_title = title;
    binary->_version = version;
    return binary.autorelease();
}

void ZKAudioPlugInBinary::encodeWithCoder(ZKCoder* coder) {
    coder->setVersionForClassname("ZKAudioPlugInBinary"_zk, 1);
    Inherited::encodeWithCoder(coder);
    if (coder->isKeyValueArchiver())
        return;
    // These values have no names, only their order: initWithCoder must read them in the same one,
    // the kind last.
    coder->encodeObject(_identifier);
    coder->encodeObject(_version);
    coder->encodeObject(_title);
    coder->encodeInt(_kind);
}

void ZKAudioPlugInBinary::initWithCoder(ZKCoder* coder) {
    Inherited::initWithCoder(coder);
    if (coder->isKeyValueUnarchiver())
        return;
    _identifier = coder->decodeObjectOfKind<ZKString>();
    _version = coder->decodeObjectOfKind<ZKString>();
    _title = coder->decodeObjectOfKind<ZKString>();
    _kind = coder->decodeInt();
}

// -- The test

namespace {

constexpr double pollsPerSecond = 10;

// What stands before the marker is the library's own; without one nobody has printed but the test.
std::string_view cutOffPrintedText(std::string_view& output) {
    constexpr std::string_view marker = ZKAudioPlugInTestProcess::VstPlugInTestMarker;
    const size_t position = output.find(marker);
    if (position == std::string_view::npos)
        return {};
    // From "abc", the marker and "xyz" this answers "abc" and leaves "xyz" in output. Without a
    // marker output stays whole and is all taken for the archive.
    const std::string_view printed = output.substr(0, position);
    output.remove_prefix(position + marker.size());
    return printed;
}

void appendText(ZKString* log, std::string_view text) {
    // One byte is read as one character, so the printed text need not be valid UTF-8.
    log->appendBytesInEncoding(text.data(), static_cast<int32_t>(text.size()), ZKStringEncodingWindowsLatin1);
}

// They come from a process in which foreign code has run.
ZKRef<ZKList> decodeDescriptions(std::string_view archive) {
    if (archive.empty())
        return nullptr;
    const ZKRef<ZKKeyValueUnarchiver> unarchiver = ZKNew<ZKKeyValueUnarchiver>();
    // A further class that is stored within a description needs its name here, too.
    unarchiver->setAllowedClassnames(ZKList::createWithObjects("ZKAudioPlugInDescription"_zk, "ZKAudioPlugInBinary"_zk,
                                                               "ZKAudioPlugInChannelFormat"_zk));
    try {
        auto* objects = ZKCast<ZKList>(unarchiver->getRootObjectForData(
            ZKData::createWithBytes(archive.data(), static_cast<int32_t>(archive.size()))));
        if (!objects)
            return nullptr;
        ZKRef<ZKList> descriptions = ZKNew<ZKList>();
        for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(objects))
            descriptions->addObject(description);
        return descriptions;
    } catch (ZKException*) {
        // An archive that can't be read counts like an empty one: there are no descriptions, but
        // the test goes on to its result.
        return nullptr;
    }
}

} // namespace

// It holds many plug-ins, each of which is tried out.
bool ZKAudioPlugInBinary::isShellLibrary() const {
    // Only the file's name counts, not its folders: "MyShell.dll" is a shell library,
    // "Shell/Echo.dll" is not. "SHELL.dll" is not one either, as only two spellings are tried.
    ZKString* name = _identifier->getLastPathComponent();
    return name->containsString("Shell"_zk) || name->containsString("shell"_zk);
}

bool ZKAudioPlugInBinary::testPlugIn(ZKRef<ZKList>& descriptions, bool showsProgress, bool& isCancelled) {
    isCancelled = false;
    // Other kinds pass at once, and descriptions is left as it was.
    if (_kind != VST && _kind != AudioUnit)
        return true;
    ZKAssert(_identifier);
    ZKAudioPlugInTestProgress& progress = *ZKAudioPlugInTestProgress::get();
    // A shell library gets 10 * 1200 = 12000 polls, at least 20 minutes of sleep; others get 300
    // polls, or 30 seconds.
    const int32_t pollCount = static_cast<int32_t>(pollsPerSecond * (isShellLibrary() ? 1200 : 30));
    const auto show = [&](int32_t poll) {
        if (showsProgress)
            progress.setProgress(static_cast<float>(poll) / static_cast<float>(pollCount));
    };

    ZKAudioPlugInTestProcess process({_kind == VST ? "-testVst" : "-testAU", _identifier->getUTF8String()});
    int32_t poll = 0;
    for (; poll < pollCount && process.isRunning(); ++poll) {
        show(poll);
        if (progress.isCancelled()) {
            isCancelled = true;
            // Leaves before the output is read, so the descriptions and the last test log stay as
            // they were.
            return false;
        }
        ZKThread::sleepForSeconds(1 / pollsPerSecond);
    }
    // Ends a process that has used up its time. Its result and output are asked for only after
    // this.
    process.terminate();
    // The bar runs on without waiting: after 120 of 300 polls it shows 120, 170, 220 and 270, that
    // is 0.4 up to 0.9.
    for (; poll < pollCount; poll += 50)
        show(poll);
    const bool hasSucceeded = process.hasSucceeded();
    descriptions = readDescriptions(process.takeOutput(), process.takeErrors());
    // The process alone decides on success; descriptions may be null even then.
    return hasSucceeded;
}

ZKRef<ZKList> ZKAudioPlugInBinary::readDescriptions(const std::string& output, const std::string& errors) {
    const ZKRef<ZKString> log = ZKNew<ZKString>();
    // This is only a view into output, which must live until the archive is decoded. The next step
    // moves its start past the marker.
    std::string_view archive = output;
    appendText(log, cutOffPrintedText(archive));
    appendText(log, errors);
    // Set before decoding, so that a library without readable descriptions has its log as well.
    _testLog = log;
    ZKRef<ZKList> descriptions = decodeDescriptions(archive);
    // All descriptions from one test share the same log object.
    for (ZKAudioPlugInDescription* description : ZKEach<ZKAudioPlugInDescription>(descriptions))
        description->setTestLog(log);
    return descriptions;
}
