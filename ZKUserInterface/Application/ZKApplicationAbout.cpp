// What the application tells the user of itself.

#include "Platform/Shell.h"
#include "Platform/UserInterface/WindowSystem.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKInfoView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

// Relies on showInfoPanel() adding the info view as the first subview. A null panel is allowed, so
// callers may ask before the panel has been made.
ZKInfoView* getInfoView(ZKWindow* panel) {
    return panel ? ZKCast<ZKInfoView>(panel->getRootView()->getSubviews()->getFirstObject()) : nullptr;
}

} // namespace

// -- The window about the program

void ZKApplication::showInfoPanel() {
    // Built at the first call and kept: hideInfoPanel() only closes it, and a later call shows the
    // same window and view again.
    if (!_infoPanel) {
        const ZKRef<ZKInfoView> view = ZKNew<ZKInfoView>();
        const ZKSize size = view->getPreferredContentSize();
        view->setFrame({0, 0, size.width, size.height});
        view->setInfoTitle(getInfoString("ZKInfoPanelInfo"_zk));
        _infoPanel = ZKNew<ZKWindow>();
        _infoPanel->setWidthSizable(false);
        _infoPanel->setHeightSizable(false);
        _infoPanel->initWithStyleMask(ZKWindow::Panel | ZKWindow::Closable | ZKWindow::DoubleBuffered);
        _infoPanel->setContentSize(size);
        _infoPanel->addSubview(view);
        // Centred after the content has its size, since a later change of size would move the
        // middle.
        _infoPanel->center();
        ZKString* version = getInfoString("ZKVersionInfo"_zk);
        // Asks for the entry itself, because getVersionString() would put its fallback "1" into
        // the title. With version "2.0" the title ends in "2.0"; without one it is the
        // application's title alone.
        _infoPanel->setTitle(version ? ZKString::createWithFormat("%@ %@", getTitle(), version) : getTitle());
    }
    _infoPanel->makeKeyAndOrderFront();
    if (platform::Window* window = _infoPanel->getRootView()->getPlatformWindow())
        window->showAtOnce(); // the application may be busy with its start
    _infoPanel->display();
}

void ZKApplication::hideInfoPanel() {
    if (!_infoPanel)
        return;
    _infoPanel->close();
    // The view outlives the closing, so its progress is switched off here; showLaunchProgress()
    // and hideLaunchProgress() both go by that state.
    if (ZKInfoView* view = getInfoView(_infoPanel))
        view->setShowsProgress(false);
}

void ZKApplication::showLaunchProgress(ZKDictionary* userInfo) {
    ZKInfoView* view = getInfoView(_infoPanel);
    // Progress never creates the panel: steps reported before showInfoPanel() are ignored.
    if (!view || !userInfo)
        return;
    platform::Window* window = _infoPanel->getRootView()->getPlatformWindow();
    // Brings back a window that hideLaunchProgress() has hidden.
    if (window && view->isShowingProgress())
        window->showAtOnce();
    auto* message = userInfo->getObjectForKey<ZKString>("message"_zk);
    // A step without a message clears the previous text, while one without a progress value leaves
    // the bar where it was.
    view->setInfoMessage(message ? message : ""_zk);
    if (ZKObject* progress = userInfo->getObjectForKey("progress"_zk))
        view->setInfoProgress(ZKFloatFromObject(progress));
}

void ZKApplication::hideLaunchProgress() {
    const ZKInfoView* view = getInfoView(_infoPanel);
    // Hides the platform window only. The panel is not closed and its view still shows progress,
    // which is what lets the next step bring it back.
    if (view && view->isShowingProgress() && _infoPanel->isVisible())
        _infoPanel->getRootView()->getPlatformWindow()->hide();
}

// -- For reports

ZKString* ZKApplication::getInfoDictionaryDescription() {
    ZKDictionary* info = getInfoDictionary();
    return info ? info->getObjectDescription() : ""_zk;
}

ZKString* ZKApplication::getPreferencesDescription() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKDictionary* settings = preferences ? preferences->getSettings() : nullptr;
    return settings ? settings->getObjectDescription() : ""_zk;
}

// -- Icons

ZKImage* ZKApplication::getIconForClass(ZKClassDescription*) { return ZKImage::imageNamed("ZKObjectDefaultIcon"_zk); }
// Goes through getIconForClass(), so a subclass that overrides only that one changes the icons of
// objects, too. The object must not be null.
ZKImage* ZKApplication::getIconForObject(ZKObject* object) { return getIconForClass(object->getClassDescription()); }

// -- Whether there is a newer version

namespace {

// Each of these must occur somewhere in the answer, in whatever order. A server may well send a
// page of its own instead of the property list, and that is turned away before it is parsed.
constexpr std::string_view marksOfVersionInfo[] = {
    R"(<?xml version="1.0" encoding="UTF-8"?>)",
    R"(-//Apple Computer//DTD PLIST 1.0//EN)",
    R"(<plist version="1.0">)",
};

// "1.5.1.2" is 1512: only versions with as many parts can be compared.
int32_t getVersionNumber(ZKString* version) {
    return version->getStringByReplacingOccurrencesOfString("."_zk, ""_zk)->getIntValue();
}

} // namespace

ZKDictionary* ZKApplication::getVersionInfo() {
    ZKURL* address = getVersionInfoAddress();
    ZKData* data = address ? ZKData::createWithContentsOfURL(address, getTitle()) : nullptr;
    if (!data)
        return nullptr;
    {
        // The text points into these bytes without copying them, so it must not be used beyond
        // this block.
        const ZKLockedBytes bytes(data);
        const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
        for (const std::string_view mark : marksOfVersionInfo)
            if (text.find(mark) == std::string_view::npos)
                return nullptr;
    }
    try {
        return ZKDictionary::createWithPropertyListData(data);
    } catch (ZKException*) {
        // Data that can't be parsed ends like an address that can't be reached: callers have only
        // null to check.
        return nullptr;
    }
}

ZKURL* ZKApplication::getVersionInfoURL(ZKString* key) {
    // Loads the version information anew at each call, so checkForNewerVersion() asks for it a
    // second time once the user has chosen.
    ZKDictionary* info = getVersionInfo();
    auto* value = info ? info->getObjectForKey<ZKString>(key) : nullptr;
    if (!value)
        return nullptr;
    if (ZKURL* url = ZKURL::createWithString(value))
        return url;
    ZKURL* address = getVersionInfoAddress();
    if (!address)
        return nullptr;
    // A value that is no URL by itself is taken as a name beside the version information:
    // "notes.html" with an address ending in "updates/info.plist" gives one ending in
    // "updates/notes.html".
    ZKString* folder = address->getString()->getStringByDeletingLastPathComponent();
    return ZKURL::createWithString(folder->getStringByAppendingPathComponent(value));
}

void ZKApplication::checkForNewerVersion() {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    ZKObject* isEnabled = preferences ? preferences->getObjectForKey("ZKVersionUpdateCheckEnabled"_zk) : nullptr;
    // A missing setting counts as switched on; only one that is there and false stops the check.
    if (isEnabled && !ZKBoolFromObject(isEnabled))
        return;
    ZKDictionary* info = getVersionInfo();
    auto* newestVersion = info ? info->getObjectForKey<ZKString>("versionInfo"_zk) : nullptr;
    // Without an answer from the net, or with the same or an older version, the user hears
    // nothing. "1.5.2" against "1.5.1" is 152 against 151 and goes on to the question.
    if (!newestVersion || getVersionNumber(newestVersion) <= getVersionNumber(getVersionString()))
        return;
    auto* message = info->getObjectForKey<ZKString>("message"_zk);
    // Only the presence of the key counts here; its value is read after the answer. Null, the
    // default of runAlertPanel(), stands for no third button.
    ZKString* notes =
        info->containsKey("releaseNoteURL"_zk) ? ZKLocalizedString("Show Releasenotes", "Application") : nullptr;
    // In the order of the buttons below, because the panel answers with the index of the one
    // pressed.
    enum { Download, Skip, ShowReleaseNotes };
    const int32_t answer =
        runAlertPanel(ZKLocalizedString("Attention", "Application"),
                      message ? message : ZKLocalizedString("There is a newer version! Download?", "Application"),
                      ZKLocalizedString("Download", "Application"), ZKLocalizedString("Skip", "Application"), notes);
    // Skip and `noAnswer` (-1) both end up with null, so nothing is opened.
    ZKURL* url = answer == Download           ? getVersionInfoURL("downloadURLWindows"_zk)
                 : answer == ShowReleaseNotes ? getVersionInfoURL("releaseNoteURL"_zk)
                                              : nullptr;
    if (url && platform::isPage(url->getString()->getUTF8String())) // it comes from the net
        ZKWorkspace::getSharedWorkspace()->openURL(url);
}
