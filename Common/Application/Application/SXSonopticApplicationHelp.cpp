// Help, tutorials, slides and manuals: folders beside the program.

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Help/SXFolderOrder.h"
#include "Common/Application/Help/SXOnlineHelp.h"
#include "Common/Application/Help/SXPictureViewer.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Application/ZKWorkspace.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

namespace {

// Shared by the tour and the tutorial windows; the height comes from _helpWindowHeight.
constexpr float helpWindowWidth = 300;

// A null parent, a missing entry and a plain file all give null, so calls can be nested without
// tests in between.
ZKFilePath* findFolder(ZKFilePath* parent, ZKString* name) {
    ZKFilePath* folder = parent ? parent->getPathToFileWithName(name) : nullptr;
    return folder && folder->isDirectory() ? folder : nullptr;
}

// Pages for a locale named "de" are looked for in "de.lproj". A null locale gives null.
ZKFilePath* findFolderForLocale(ZKFilePath* parent, ZKLocale* locale) {
    return locale ? findFolder(parent, ZKString::createWithFormat("%@.lproj", locale->getName())) : nullptr;
}

// The path must be absolute, because its leading slash separates it from the host name in the URL.
void openFile(ZKString* posixPath) {
    ZKWorkspace::getSharedWorkspace()->openURL(
        ZKURL::createWithString(ZKString::createWithFormat("file://localhost%@", posixPath)));
}

} // namespace

// -- Pages in the user's language

ZKFilePath* SXSonopticApplication::getLocalizedIndexFile(ZKFilePath* folder) {
    // Looks for the folder of the current locale, then for that of the default locale, and last
    // for pages in the folder itself.
    if (!folder || !folder->isDirectory())
        return nullptr;
    ZKFilePath* pages = findFolderForLocale(folder, ZKLocale::getCurrentLocale());
    if (!pages)
        pages = findFolderForLocale(folder, ZKLocale::getDefaultLocale());
    // The choice of folder is final. If a locale's folder exists but holds no index.html, the
    // result is null and no other language is tried.
    ZKFilePath* index = (pages ? pages : folder)->getPathToFileWithName("index.html"_zk);
    return index->isFile() ? index : nullptr;
}

ZKFilePath* SXSonopticApplication::getOnlineHelpIndexFile() {
    return getLocalizedIndexFile(findFolder(getApplicationDirectory(), "Tour"_zk));
}

bool SXSonopticApplication::hasOnlineHelp() { return getOnlineHelpIndexFile(); }

void SXSonopticApplication::showOnlineHelp() { showOnlineHelpInFrame({0, 0, helpWindowWidth, _helpWindowHeight}); }

// The home path is looked up again at each call and set before the window is shown.
void SXSonopticApplication::showOnlineHelpInFrame(ZKRect frame) {
    SXOnlineHelp* help = SXOnlineHelp::getSharedOnlineHelp();
    help->setHomePath(getOnlineHelpIndexFile());
    help->showWindowWithRect(frame);
}

// The pages stand beside the tour, and what else there is beside both.
void SXSonopticApplication::keepHelpReadable(ZKList* formerWindows) {
    // A copy, so the windows added below don't end up in the caller's list.
    const ZKRef<ZKList> placedWindows = ZKList::createWithList(formerWindows);
    // Each help window moves others aside with regard to those already placed and then joins them.
    // The tour comes first, so the first tutorial page has to respect it, the second page both,
    // and so on.
    const auto makeRoomFor = [&placedWindows](SXOnlineHelp* help) {
        help->moveOtherWindowsAside(placedWindows);
        if (ZKWindow* window = help->getWindow())
            placedWindows->addObject(window);
    };
    makeRoomFor(SXOnlineHelp::getSharedOnlineHelp());
    for (SXOnlineHelp* page : ZKEach<SXOnlineHelp>(_tutorialWindows))
        makeRoomFor(page);
}

ZKList* SXSonopticApplication::getOnlineHelpActionNames() {
    static ZKList* const names =
        ZKList::newWithObjects("SXAtelierEditionOnlineHelpActionsSet"_zk, "ZKOpenPreferencesPanel"_zk,
                               "SXShowTransportBarAction"_zk, "SXShowGlobalOffsetsPanelAction"_zk,
                               "SXShowFileBrowserAction"_zk, "SXShowFileBrowserAndSelectTourFolderAction"_zk);
    return names;
}

// -- Tutorials, each in a window of its own

ZKList* SXSonopticApplication::getTutorials() {
    // The folder is read on the first call and the result kept, so a tutorial added to it later
    // isn't seen while _tutorials is set. Folders without an index page are left out, which lets
    // openTutorial find a page for those listed.
    if (!_tutorials) {
        _tutorials = ZKNew<ZKList>();
        for (ZKFilePath* folder :
             ZKEach<ZKFilePath>(SXGetSortedFolderContent(findFolder(getApplicationDirectory(), "Tutorials"_zk))))
            if (getLocalizedIndexFile(folder))
                _tutorials->addObject(folder);
    }
    return _tutorials;
}

// The title is the plain name of the tutorial's folder. The first match in sorted order is
// returned, or null.
ZKFilePath* SXSonopticApplication::getTutorialWithTitle(ZKString* title) {
    for (ZKFilePath* folder : ZKEach<ZKFilePath>(getTutorials()))
        if (folder->getLastPathComponent()->isEqual(title))
            return folder;
    return nullptr;
}

void SXSonopticApplication::openTutorial(ZKFilePath* folder) {
    if (ZKFilePath* index = getLocalizedIndexFile(folder))
        showHelpPage(index);
}

// A page that already has a window gets that one shown again, so there is at most one window for
// each path. Otherwise a new one is made and kept in _tutorialWindows, where keepHelpReadable and
// shutDown find it.
void SXSonopticApplication::showHelpPage(ZKFilePath* path) {
    for (SXOnlineHelp* tutorial : ZKEach<SXOnlineHelp>(_tutorialWindows))
        if (tutorial->getHomePath()->isEqual(path))
            return tutorial->showWindow();
    const ZKRef<SXOnlineHelp> tutorial = ZKNew<SXOnlineHelp>();
    _tutorialWindows->addObject(tutorial);
    tutorial->setHomePath(path);
    tutorial->showWindowWithRect({0, 0, helpWindowWidth, _helpWindowHeight});
}

// -- Slides

ZKFilePath* SXSonopticApplication::getSlidesFolder() { return findFolder(getApplicationDirectory(), "Slides"_zk); }

// The viewer is made and its pictures loaded only once. Callers check getSlidesFolder first, since
// the folder is used here without a test.
void SXSonopticApplication::createSlideShow() {
    if (_slideShow)
        return;
    _slideShow = ZKNew<SXPictureViewer>();
    _slideShow->openWindow();
    _slideShow->loadPicturesFromPath(getSlidesFolder());
}

// The chapters are known only after loading, so the question itself creates the viewer and opens
// its window if there is none yet.
bool SXSonopticApplication::hasSlideShowChapters() {
    if (!getSlidesFolder())
        return false;
    createSlideShow();
    return _slideShow->hasChapters();
}

void SXSonopticApplication::showSlideShow() { showSlideShowAtChapter(-1, false); }

// An index of -1 keeps the viewer where it was. With 2 and true it goes to chapter 2, moves on by
// one picture, shows that picture and runs.
void SXSonopticApplication::showSlideShowAtChapter(int32_t chapterIndex, bool advances) {
    if (!getSlidesFolder())
        return;
    createSlideShow();
    if (chapterIndex != -1)
        _slideShow->showChapter(chapterIndex);
    if (advances)
        _slideShow->showNextPicture();
    _slideShow->showCurrentPicture();
    _slideShow->run();
}

// -- Manuals

void SXSonopticApplication::fillDocumentationMenu(ZKMenu* menu) {
    addDocumentationItems(menu, findFolder(getApplicationDirectory(), "Documentation"_zk));
}

// Each manual once, in the user's language if there is one.
void SXSonopticApplication::addDocumentationItems(ZKMenu* menu, ZKFilePath* folder) {
    ZKString* english = ".English.pdf"_zk;
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    ZKString* local = locale ? ZKString::createWithFormat(".%@.pdf", locale->getName()) : english;
    const ZKRef<ZKDictionary> manuals = ZKNew<ZKDictionary>();
    // English comes first and the local language second, so the local file replaces the English
    // one under the same key. "Guide.English.pdf" and "Guide.de.pdf" both have the key "Guide",
    // and for a locale named "de" the second remains. A manual that exists only in English stays.
    for (ZKString* suffix : {english, local})
        for (ZKFilePath* path : ZKEach<ZKFilePath>(SXGetSortedFolderContent(folder)))
            if (ZKString* name = path->getLastPathComponent(); name->hasSuffix(suffix))
                manuals->setObjectForKey(path, name->getSubstringToIndex(name->getLength() - suffix->getLength()));
    for (ZKString* name : ZKEach<ZKString>(manuals->getKeys()))
        if (ZKString* title = getDocumentationTitle(name)) {
            ZKMenuItem* item = menu->addItemWithTitle(title, "openDocumentation"_zk);
            // The menu item carries its file with it, and openDocumentation reads the path under
            // this same key.
            item->getUserInfo()->setObjectForKey(manuals->getObjectForKey<ZKFilePath>(name)->getPosixPath(),
                                                 "posixPath"_zk);
        }
}

// Numbers keep the points between them, as in "Manual 2.5".
ZKString* SXSonopticApplication::getDocumentationTitle(ZKString* name) {
    if (!name)
        return nullptr;
    const ZKRef<ZKString> title = ZKNew<ZKString>();
    // Remembers whether the part before was a number, as a point is put back only between two
    // numbers. "Manual.2.5" is split into "Manual", "2" and "5": a space goes before the 2, a
    // point before the 5, and the title is "Manual 2.5".
    bool endsWithNumber = false;
    ZKString* words = name->getStringByReplacingOccurrencesOfString("_"_zk, " "_zk);
    for (ZKString* part : ZKEach<ZKString>(words->splitByString("."_zk, true))) {
        const bool isNumber = part->consistsOfCharactersInString("0123456789"_zk);
        if (title->getLength() > 0)
            title->appendCString(isNumber && endsWithNumber ? "." : " ");
        title->appendString(part);
        endsWithNumber = isNumber;
    }
    return ZKRef(title).autorelease();
}

void SXSonopticApplication::openDocumentation(ZKAction* action) {
    ZKMenuItem* item = action->getMenuItem();
    // An action that comes from no menu item, or from one without a path, does nothing.
    if (auto* path = item ? item->getUserInfo()->getObjectForKey<ZKString>("posixPath"_zk) : nullptr)
        openFile(path);
}

// "Manual" may be the file itself or a folder that holds "Manual.pdf". If neither is there,
// nothing is opened.
void SXSonopticApplication::showManual() {
    ZKFilePath* manual = getApplicationDirectory()->getPathToFileWithName("Manual"_zk);
    if (manual->isDirectory())
        manual = manual->getPathToFileWithName("Manual.pdf"_zk);
    if (manual->isFile())
        openFile(manual->getPosixPath());
}
