/*
 * Starts and ends the whole program within a test, on a desktop in memory and with silent sound
 * output. The constructor replaces the process-wide services, launch() creates the program on top
 * of them, and the destructor takes everything down in the opposite direction. Settings can be
 * made between construction and launch.
 */
#include "tests/Common/Application/Application/SampleProgram.h"

#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "tests/BuiltFiles.h"

#include <cstdlib>

namespace {

/// Takes as long as real loudspeakers.
class SilentLoudspeakers : public platform::SoundOutput {
public:
    // 441 frames at 44,100 a second last 10 ms; the 64-bit factor keeps the product from
    // overflowing.
    explicit SilentLoudspeakers(const Format& format) : _duration(1000LL * format.frameCount / format.sampleRate) {}
    bool play(std::span<const float>) override {
        platform::sleepFor(_duration);
        return true;
    }

private:
    const platform::Milliseconds _duration;
};

} // namespace

SampleProgram::SampleProgram(const std::string& settingsFolder) {
    setenv("ORVO_SETTINGS_FOLDER", (settingsFolder.empty() ? folder / "settings" : settingsFolder).c_str(), 1);
    platform::WindowSystem::install(&desktop);
    platform::SoundOutput::replaceWith(
        [](const platform::SoundOutput::Format& format) { return std::make_unique<SilentLoudspeakers>(format); });
    ZKApplication::setResourcePacket(ZKData::createWithContentsOfFile(
        ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket))));
    ZKPreferences::setRegistryPath("HKEY_CURRENT_USER\\SOFTWARE\\Tarvinox\\Sonoptic\\prefs"_zk);
    set("SXSetupAssistantShouldBeSkipped", ZKNumber::createWithBool(true));
}

SampleProgram::~SampleProgram() {
    // The program goes first, while desktop, sound output and preferences are still in place for
    // it. The desktop is a member and must be uninstalled before it is destroyed.
    program = nullptr;
    ZKNotificationCenter::getDefaultCenter()->fireQueuedNotifications();
    pool->drain();
    ZKPreferences::setRegistryPath(nullptr);
    ZKApplication::setResourcePacket(nullptr);
    platform::SoundOutput::replaceWith(nullptr);
    platform::WindowSystem::install(nullptr);
    unsetenv("ORVO_SETTINGS_FOLDER");
}

SXSonopticApplication* SampleProgram::launch() {
    program = std::make_unique<SXProgram>();
    return program->getApplication();
}

// Needs launch() before, as the program itself runs one round after the desktop's time has moved.
void SampleProgram::passTime(double seconds) {
    desktop.passTime(seconds);
    program->runOnce(0);
}

void SampleProgram::set(const char* key, ZKObject* value) {
    ZKPreferences::getDefaultPreferences()->setObjectForKey(value, ZKString::createWithCString(key));
}

std::string SampleProgram::getSetting(const char* key) {
    ZKObject* value = ZKPreferences::getDefaultPreferences()->getObjectForKey(ZKString::createWithCString(key));
    auto* text = ZKCast<ZKString>(value);
    // An empty text is thus told apart from a missing value.
    return text ? text->getUTF8String() : value ? value->getObjectDescription()->getUTF8String() : "(none)";
}

ZKMenuItem* SampleProgram::findMenuItem(std::string_view path) {
    ZKMenu* menu = ZKApplication::getApplication()->getMainMenu();
    while (menu) {
        // "File/Open Recent" is cut at 4: "File" is looked up, five characters are dropped, and
        // "Open Recent", without a slash, is the result. An unknown title gives null, as does an
        // item without a submenu when more of the path follows.
        const size_t end = path.find('/');
        ZKMenuItem* item = menu->getItemWithTitle(ZKString::createWithUTF8String(path.substr(0, end)));
        if (!item || end == std::string_view::npos)
            return item;
        menu = item->getSubmenu();
        path.remove_prefix(end + 1);
    }
    return nullptr;
}
