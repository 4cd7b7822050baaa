// How the application asks the user.

#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKDeviceSteps.h"
#include "ZKUserInterface/Panels/ZKAlertPanel.h"
#include "ZKUserInterface/Panels/ZKFileChooser.h"

// Shows an alert and returns what the panel's run() gives: the index of the pressed button counted
// from zero, as reportUnhandledScriptAction() relies on when it compares the result with its
// second button's value 1. The text is required. A null title is replaced by the application's
// own.
int32_t ZKApplication::runAlertPanel(ZKString* title, ZKString* text, ZKString* firstButton, ZKString* secondButton,
                                     ZKString* thirdButton) {
    ZKAssertNamed(text, "text != 0");
    // The panel runs while other code may let go of the application, and the scope exit below
    // still needs it. Being declared first, this reference is released last.
    const ZKRef<ZKApplication> self = this;
    const ZKRef<ZKAlertPanel> panel = ZKNew<ZKAlertPanel>();
    panel->setInterruptsStep(ZKIsStepOpen());
    beginModalActivity();
    ++_alertDepth;
    // Runs also when the panel throws, so that the depth and the modal activity stay balanced. A
    // return added below needs no cleanup of its own.
    const ZKScopeExit end([this] {
        --_alertDepth;
        endModalActivity();
    });
    // A null and an empty title both become "OK", so the first button has a label in either case.
    // The other two titles are handed on as they are, null included.
    const bool hasFirstTitle = firstButton && firstButton->getLength() > 0;
    return panel->run(title ? title : getTitle(), text,
                      {hasFirstTitle ? firstButton : "OK"_zk, secondButton, thirdButton});
}

int32_t ZKApplication::runUnexpectedAlertPanel(ZKString* title, ZKString* text, ZKString* firstButton,
                                               ZKString* secondButton) {
    // Must come before runAlertPanel(), which asks ZKIsStepOpen() while it sets up the panel.
    ZKEndDeviceStep();
    return runAlertPanel(title, text, firstButton, secondButton);
}

// -- Files

namespace {

std::vector<std::string> getTexts(ZKList* strings) {
    std::vector<std::string> texts;
    for (ZKString* string : ZKEach<ZKString>(strings))
        texts.push_back(string->getUTF8String());
    return texts;
}

std::string getText(ZKFilePath* path) { return path ? path->getPosixPath()->getUTF8String() : std::string(); }

ZKFilePath* makePath(const std::string& text) {
    return ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(text));
}

// The extension of each type that is written.
ZKList* getWrittenExtensions(ZKList* fileTypes) {
    // Types without an extension are skipped and a repeated extension is kept once. The first
    // entry matters: runSavePanel() adds it to a name that lacks an extension.
    ZKRef<ZKList> extensions = ZKNew<ZKList>();
    for (ZKFileType* type : ZKEach<ZKFileType>(fileTypes))
        if (type->getExtension())
            extensions->addObjectIfAbsent(type->getExtension());
    return extensions.autorelease();
}

bool hasExtensionOf(ZKFilePath* path, ZKList* fileTypes, ZKList* extensions) {
    // The registered type is asked first, so a file can pass by its type even if its extension
    // isn't in the list. Otherwise the extension decides regardless of case: "a.XML" passes for
    // "xml". A path without an extension fails here.
    ZKFileType* type = ZKFileType::getRegisteredFileTypeForFilePath(path);
    if (type && fileTypes->containsObject(type))
        return true;
    ZKString* own = path->getFileExtension();
    for (ZKString* extension : ZKEach<ZKString>(extensions))
        if (own && own->isCaseInsensitiveEqualTo(extension))
            return true;
    return false;
}

} // namespace

ZKList* ZKApplication::runOpenPanel(ZKFilePath* directory, ZKList* fileTypes, bool choosesDirectory,
                                    bool allowsMultipleFiles) {
    ZKFileQuestion question;
    // Choosing a folder wins over allowing several files when both flags are set.
    question.kind = choosesDirectory      ? ZKFileQuestion::ChooseFolder
                    : allowsMultipleFiles ? ZKFileQuestion::OpenFiles
                                          : ZKFileQuestion::OpenFile;
    question.folder = getText(directory);
    question.extensions = getTexts(ZKFileType::getExtensionsOfFileTypes(ZKFileType::getFileTypesForList(fileTypes)));
    // The list is made before the question is asked, so a cancelled panel gives an empty list and
    // not null. Callers can take the first object without a check of the list.
    const ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (const std::string& path : askForFiles(question))
        paths->addObject(makePath(path));
    return ZKRef(paths).autorelease();
}

ZKFilePath* ZKApplication::runSavePanel(ZKFilePath* path, ZKList* fileTypes) {
    // Without types the list is empty, no extension is offered and any name counts as complete.
    fileTypes = fileTypes ? ZKFileType::getFileTypesForList(fileTypes) : ZKSharedList();
    ZKList* extensions = getWrittenExtensions(fileTypes);
    ZKFileQuestion question{.kind = ZKFileQuestion::SaveFile, .extensions = getTexts(extensions)};
    // For an existing folder "/a/b" the panel opens in it with no name proposed. For "/a/b.xml" it
    // opens in "/a" and proposes "b.xml". The parent is tested before the path itself is looked
    // at.
    if (path && ZKCanLookInto(path->getDirectory()) && path->isDirectory()) {
        question.folder = getText(path);
    } else if (path) {
        question.folder = getText(path->getDirectory());
        question.fileName = path->getLastPathComponent()->getUTF8String();
    }
    // Captures this method's locals by reference, so it must not be kept beyond the call. With the
    // extension "xml", "/a/b" becomes "/a/b.xml" and "/a/b.xml" stays. The extension is added to
    // the whole name and replaces nothing.
    question.completePath = [&](const std::string& chosenPath, const std::string& extension) {
        const bool isComplete =
            extensions->getCount() == 0 || hasExtensionOf(makePath(chosenPath), fileTypes, extensions);
        return isComplete ? chosenPath : chosenPath + "." + extension;
    };
    const std::vector<std::string> answer = askForFiles(question);
    if (answer.empty())
        return nullptr;
    const std::string extension = question.extensions.empty() ? "" : question.extensions.front();
    // Completes the answer once more with the first extension, in case the chooser returned a bare
    // name. A complete path passes unchanged, so doing it twice adds nothing. With no extensions
    // the empty string is never appended.
    return makePath(question.completePath(answer.front(), extension));
}

std::vector<std::string> ZKApplication::askForFiles(const ZKFileQuestion& question) {
    const ZKRef<ZKApplication> self = this;
    std::vector<std::string> files;
    ZKAskBeforeStep([&] {
        beginModalActivity();
        // Runs also when the chooser throws. The activity ends before the windows are redrawn.
        const ZKScopeExit end([this] {
            endModalActivity();
            updateWindows(); // what the panel has hidden
        });
        files = ZKFileChooser::getCurrent().chooseFiles(question);
    });
    return files;
}
