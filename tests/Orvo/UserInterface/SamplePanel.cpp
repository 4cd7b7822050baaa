/*
 * Writes two soundbanks of generated recordings once for the process, and opens the instrument's
 * panel in a host window on a desktop in memory. The constructor installs the window system, the
 * preferences file and the resources first, since open() builds on them; the destructor closes the
 * panel before it takes them away. Input goes through the desktop as from a real pointer, and
 * idle() then lets instrument, controller and editor catch up with each other. After close() the
 * instrument lives on, so that open() can show it again.
 */
#include "SamplePanel.h"

#include "Orvo/Engine/OVSoundbankWriter.h"
#include "tests/BuiltFiles.h"

#include <cstdio>

// -- Soundbanks

const SampleSoundbanks& SampleSoundbanks::get() {
    static const SampleSoundbanks soundbanks;
    return soundbanks;
}

SampleSoundbanks::SampleSoundbanks() {
    const ZKPoolScope pool;
    // For "Beats" this gives the identifier "org.orvo.Beats", the title "Beats" and the file
    // Beats.vaspen in _folder; the null says that there is no agreement.
    const auto pack = [this](const SampleRecordings& recordings, const char* name) {
        ZKString* title = ZKString::createWithUTF8String(name);
        OVSoundbankWriter(ZKString::createWithFormat("org.orvo.%@", title), title, nullptr)
            .write(recordings.pathOf(), pathOf(name));
    };
    const SampleBeats beats;
    for (const char* folder : {"Riffs", "Shakers/Soft"})
        std::filesystem::create_directories(beats.pathOf(folder)->getPosixPath()->getUTF8String());
    beats.writeBeats("Riffs/Deep.wav", 120, 150);
    beats.writeBeats("Riffs/High.wav", 120, 600);
    beats.writeBeats("Riffs/Middle.wav", 120, 300);
    beats.writeBeats("Shakers/Soft/One.wav", 120, 400);
    beats.writeBeats("Shakers/Soft/Two.wav", 120, 500);
    pack(beats, "Beats");
    const SampleRecordings melodies;
    melodies.write("Rise.wav", {57, 60, 62, 64});
    melodies.write("Fall.wav", {64, 62, 60, 57});
    pack(melodies, "Melodies");
}

ZKFilePath* SampleSoundbanks::pathOf(const std::string& name) const {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(_folder / (name + ".vaspen")));
}

void SampleSoundbanks::registerAll() const {
    ZKList* soundbanks = OVSoundbankRegistry::getSharedRegistry()->getSoundbanks();
    // The registry is shared by the whole process. Without this, a second panel would add the same
    // two soundbanks again.
    soundbanks->removeAllObjects();
    for (const char* name : {"Beats", "Melodies"})
        soundbanks->addObject(OVSoundbank::createSoundbankWithPath(pathOf(name)));
    OVSoundbankRegistry::getSharedRegistry()->mountSoundbanks();
}

// -- The panel

SamplePanel::SamplePanel() {
    platform::WindowSystem::install(&desktop);
    ZKInstallRunLoopObservers();
    ZKPreferences::setPreferencesFilePath(product.pathOf("Preferences.plist"));
    ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    look = std::make_unique<ProductLook>();
    SampleSoundbanks::get().registerAll();
    open();
}

// The panel closes while everything that it uses is still installed. Queued notifications go out
// before the pool is drained, and both happen before the look and the resources vanish.
SamplePanel::~SamplePanel() {
    close();
    OVSoundbankRegistry::getSharedRegistry()->getSoundbanks()->removeAllObjects();
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    pool->drain();
    look = nullptr;
    ZKApplication::setResourcePacket(nullptr);
    platform::WindowSystem::install(nullptr);
}

void SamplePanel::open() {
    _window = desktop.createWindow({.frame = {200, 100, 800, 600}, .title = "Host"}, *this);
    _window->show();
    controller = ZKNew<OVProcessorController>();
    controller->setProcessor(instrument.get());
    controller->setDelegate(this);
    editor.open(controller, _window->handle(), [this] { desktop.processInput(platform::Milliseconds(0)); });
    controller->updateAllControls();
    idle();
}

void SamplePanel::close() {
    editor.close();
    // A test may have closed the panel before the destructor does, and then there is no
    // controller. The delegate is cleared because others may still hold the controller, which must
    // not call a panel that is gone.
    if (controller)
        controller->setDelegate(nullptr);
    controller = nullptr;
    _window = nullptr;
}

void SamplePanel::idle() {
    instrument->updateWhileIdle();
    // After close() there is no controller, but play() and idle() can still be called.
    if (controller)
        controller->idle();
    editor.idle();
}

std::vector<float> SamplePanel::play(int32_t frames) {
    std::vector<float> sound = instrument.playLeft(frames);
    idle();
    return sound;
}

platform::PixelPoint SamplePanel::placeOf(ZKView* view, float x, float y) {
    const ZKPoint point = view->convertPointToScreen({x, y});
    return {ZKTruncate(point.x), ZKTruncate(point.y)};
}

platform::PixelPoint SamplePanel::middleOf(ZKView* view) {
    const ZKRect bounds = view->getBounds();
    return placeOf(view, bounds.width / 2, bounds.height / 2);
}

void SamplePanel::click(ZKView* view, int clickCount) {
    desktop.click(middleOf(view), platform::PointerButton::Left, clickCount);
}

void SamplePanel::selectTab(int32_t index) {
    auto* tabs = find<ZKTabView>();
    const ZKRect tab = tabs->getTabRect(index);
    desktop.click(placeOf(tabs, tab.x + tab.width / 2, tab.y + tab.height / 2));
    idle();
}

void SamplePanel::sendCommand(const char* name) {
    editor.getRootView()->sendActionToFirstResponder(ZKAction::actionWithName(ZKString::createWithCString(name)));
    // No event of the desktop is involved here, so what follows an event is run by hand.
    ZKRunPostEventProcessing(nullptr);
    idle();
}

void SamplePanel::keep(const std::string& name) const {
    // Changes that are not drawn yet would be missing from the picture.
    editor.getRootView()->displayIfNeeded();
    keepPicture(editor.getRootView()->getPlatformWindow()->picture(), name);
}

void SamplePanel::processorControllerSetParameterValue(ZKAudioProcessorController* panel, float value, int32_t index,
                                                       ZKActionPhase phase) {
    // The phase is the index into this table, so its order must be that of ZKActionPhase.
    // Parameter 2 at 0.5 in phase 1 gives "2 0.50 began". The inherited method then handles the
    // change as usual.
    constexpr const char* phases[] = {"none", "began", "continues", "ended"};
    char text[64];
    std::snprintf(text, sizeof text, "%d %.2f %s", index, value, phases[static_cast<int>(phase)]);
    gestures.emplace_back(text);
    ZKAudioProcessorControllerDelegate::processorControllerSetParameterValue(panel, value, index, phase);
}
