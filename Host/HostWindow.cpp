#include "Host/HostWindow.h"

#include "Host/HostException.h"
#include "Host/HostInstance.h"

HostWindow::HostWindow(HostInstance& instance, const std::string& title) : _instance(instance) {
    platform::WindowSystem* desktop = platform::WindowSystem::current();
    if (!desktop)
        throw HostException("There is no desktop to open an editor on.");
    int32_t width = 0, height = 0;
    instance.getProcess().getEditorSize(&width, &height);
    if (width <= 0 || height <= 0)
        throw HostException("The plug-in has no editor.");
    const platform::PixelRect size = desktop->scale().toPixels(platform::PixelRect{0, 0, width, height});
    _window = desktop->createWindow(
        {.frame = {100, 100, size.width, size.height}, .title = title, .isResizable = false}, *this);
    windowDidResize();
    _window->show();
    // The plug-in asks the desktop by a way of its own, and must find the window there: an answer says that it is.
    desktop->sizeOfWindow(_window->handle());
    if (!instance.getProcess().openEditor(_window->handle()))
        throw HostException("The plug-in does not open its editor.");
    instance.setLoop([this] { runOnce(platform::Milliseconds(0)); });
}

HostWindow::~HostWindow() {
    _instance.getProcess().closeEditor();
    _instance.setLoop({});
}

// What happens meanwhile may do away with the window, and the plug-in with it.
bool HostWindow::runOnce(platform::Milliseconds longestWait) {
    const std::weak_ptr<void> life = _life;
    platform::WindowSystem* desktop = platform::WindowSystem::current();
    desktop->processInput(longestWait);
    if (!life.expired() && !_isClosed && !desktop->isOpen())
        close();
    if (!life.expired())
        _instance.getProcess().idle();
    return !life.expired() && !_isClosed;
}

// Some desktops make the window larger than the editor is.
void HostWindow::windowDidResize() {
    constexpr platform::Color groundColor = 0xFF1C2220;
    _window->picture().clear(groundColor);
    const platform::PixelRect all = _window->picture().bounds();
    _window->present({&all, 1});
}

bool HostWindow::handleInput(const platform::InputEvent& event) {
    if (event.kind == platform::InputEvent::Kind::KeyDown)
        _keys.push_back(event.key);
    return true;
}

// At once: whoever waits for the user's answer in the editor runs this very loop meanwhile.
void HostWindow::close() {
    _isClosed = true;
    _instance.getProcess().closeEditor();
}
