/*
 * Holds what is known of a tester's computer and turns it into text for reports. The shared
 * environment is read from the preferences at the first request, or made new and stored if there
 * is none to be read. After that all callers work on the same object, and changes to it last
 * beyond this run only if storeEnvironment() is called. fillInMachine() adds what the system can
 * tell, and getEnvironmentDescription() lists the entries that are there.
 */
#include "Common/Application/Reports/ZKBetaChecklistEnvironment.h"

#include "Common/Application/Reports/ZKReportArchive.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"

ZK_DESCRIBE(ZKBetaChecklistEnvironment)
    .field<&ZKBetaChecklistEnvironment::_tester>("_tester")
    .field<&ZKBetaChecklistEnvironment::_product>("_product")
    .field<&ZKBetaChecklistEnvironment::_host>("_host")
    .field<&ZKBetaChecklistEnvironment::_computer>("_computer")
    .field<&ZKBetaChecklistEnvironment::_operatingSystem>("_operatingSystem")
    .field<&ZKBetaChecklistEnvironment::_cpu>("_cpu")
    .field<&ZKBetaChecklistEnvironment::_ram>("_ram")
    .field<&ZKBetaChecklistEnvironment::_audioHardware>("_audioHardware")
    .field<&ZKBetaChecklistEnvironment::_audioHardwareDriver>("_audioHardwareDriver")
    .field<&ZKBetaChecklistEnvironment::_videoCard>("_videoCard")
    .field<&ZKBetaChecklistEnvironment::_hardDiskInterface>("_hardDiskInterface");

namespace {

ZKString* getPreferenceKey() { return "environment"_zk; }

ZKRef<ZKBetaChecklistEnvironment> readEnvironment() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // A value of another kind than data counts as no archive.
    auto* archive = ZKCast<ZKData>(preferences ? preferences->getObjectForKey(getPreferenceKey()) : nullptr);
    ZKRef<ZKBetaChecklistEnvironment> environment = ZKCast<ZKBetaChecklistEnvironment>(
        ZKReadReportArchive(archive, ZKList::createWithObjects("ZKBetaChecklistEnvironment"_zk)));
    if (!environment) {
        environment = ZKNew<ZKBetaChecklistEnvironment>();
        // Stored at once, so that the preferences hold an environment even if nobody fills it in.
        ZKBetaChecklistEnvironment::storeEnvironment(environment);
    }
    return environment;
}

} // namespace

ZKBetaChecklistEnvironment* ZKBetaChecklistEnvironment::getSharedEnvironment() {
    // Read only once; detaching keeps the object for as long as the program runs.
    static ZKBetaChecklistEnvironment* const environment = readEnvironment().detach();
    return environment;
}

void ZKBetaChecklistEnvironment::storeEnvironment(ZKObject* environment) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    // Without preferences nothing is stored, and the caller isn't told.
    if (!preferences)
        return;
    preferences->setObjectForKey(ZKNew<ZKKeyValueArchiver>()->getDataForRootObject(environment), getPreferenceKey());
    preferences->save();
}

ZKString* ZKBetaChecklistEnvironment::getEnvironmentDescription() {
    // Sets the order of the lines. Each format takes exactly one string. Tester and product aren't
    // part of this text.
    const struct {
        const char* format;
        ZKString* value;
    } entries[] = {
        {"Audio Host Application:%@", _host},
        {"Computer:%@", _computer},
        {"Operating-System:%@", _operatingSystem},
        {"CPU:%@", _cpu},
        {"RAM:%@", _ram},
        {"AudioHardware:%@", _audioHardware},
        {"Audio Driver Version:%@", _audioHardwareDriver},
        {"VideoCard:%@", _videoCard},
        {"HardDiskInterface:%@", _hardDiskInterface},
    };
    const ZKRef<ZKList> lines = ZKNew<ZKList>();
    for (const auto& [format, value] : entries)
        if (value)
            lines->addObject(ZKString::createWithFormat(format, value));
    return ZKString::createByJoiningComponents(lines, "\n"_zk);
}

void ZKBetaChecklistEnvironment::fillInMachine() {
    const auto fillIn = [](ZKRef<ZKString>& entry, ZKString* (*ask)()) {
        // Text that is there already stays, so this can be called repeatedly without undoing what
        // was entered by hand. The system is asked only for entries that are null or empty.
        if (!entry || entry->getLength() == 0)
            entry = ask();
    };
    // The entries for audio, video card and hard disk aren't asked for here and stay as they are.
    fillIn(_operatingSystem, ZKGetOperatingSystemDescription);
    fillIn(_computer, ZKGetComputerName);
    fillIn(_cpu, ZKGetProcessorDescription);
    fillIn(_ram, ZKGetPhysicalMemoryDescription);
}
