/*
 * Asks for files in a modal window. run builds the controls, shows the first folder and stays in
 * the modal loop until finish stores an answer and stops it. Buttons, keys and double clicks all
 * lead to performOK or performCancel, which do something only while _isAsking is set. The rows of
 * the table are indexes into _files, so both are renewed together by updateList. The folder being
 * shown is also the one remembered for the next panel: showFolder writes it, and the list and the
 * menu of parents follow from it.
 */
#include "ZKUserInterface/Panels/ZKFilePanel.h"

#include "ZKFoundation/Files/ZKLostDisk.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKApplication.h"
#include "ZKUserInterface/Application/ZKEvent.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableCellDrawing.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <optional>

// These strings have to match the action names that makeControls and makeFilters give to the
// controls.
ZK_DESCRIBE(ZKFilePanel)
    .method<&ZKFilePanel::performOK>("performOK")
    .method<&ZKFilePanel::performCancel>("performCancel")
    .method<&ZKFilePanel::openRow>("openRow")
    .method<&ZKFilePanel::chooseFolder>("chooseFolder")
    .method<&ZKFilePanel::chooseFilter>("chooseFilter");

namespace {

constexpr float width = 520;
constexpr float height = 380;
constexpr float margin = 12;
constexpr float rowHeight = 20;
constexpr float buttonWidth = 80;

/// Return presses the default button and Escape the other, wherever the keyboard is. Backspace leaves the folder.
class FilePanelView : public ZKView {
    ZK_OBJECT(FilePanelView, ZKView)
public:
    bool handleKeySequence(ZKString* keys, int32_t flags) override {
        // Backspace is tested before the check for repeats, so holding it down climbs from folder
        // to folder, while a held Return or Escape is left alone.
        if (flags == ZKEvent::BackspaceKey)
            panel->leaveFolder();
        else if (ZKEvent::getCurrentEventType() == ZKEvent::KeyRepeat)
            return false; // it may have opened the panel
        else if (keys && keys->isEqual("\r"_zk))
            panel->performOK(nullptr);
        else if (keys && keys->isEqual("\x1b"_zk))
            panel->performCancel(nullptr);
        else
            return false;
        return true;
    }

    ZKFilePanel* panel = nullptr;
};

ZK_DESCRIBE(FilePanelView);

/// Return in the name saves at once, and Escape cancels. What has opened the panel, or answered its question, is still
/// the present event until the user does something else.
class FileNameField : public ZKTextField {
    ZK_OBJECT(FileNameField, ZKTextField)
public:
    void beginEditingWithEvent(ZKEvent* event) override {
        // Held by a reference, so that no later event can turn up at the same address and be
        // mistaken for this one in endEditing.
        _formerEvent = ZKEvent::getCurrentEvent();
        Inherited::beginEditingWithEvent(event);
    }
    void endEditing(bool sendsAction) override {
        if (!isEditing())
            return;
        // The answer below may close the window, and the field has to outlast this method.
        const ZKRef<FileNameField> self = this;
        Inherited::endEditing(sendsAction);
        const ZKEvent* event = ZKEvent::getCurrentEvent();
        // Only a key pressed since editing began counts as an answer. When editing ends through a
        // click elsewhere, the event is no KeyDown and the panel stays open.
        const bool isTyped = event && event != _formerEvent && event->getType() == ZKEvent::KeyDown;
        ZKString* keys = isTyped ? event->getKeySequence() : nullptr;
        if (keys && keys->isEqual("\r"_zk))
            panel->performOK(nullptr);
        else if (keys && keys->isEqual("\x1b"_zk))
            panel->performCancel(nullptr);
    }

    bool textShouldEndEditing(ZKTextView* editor, ZKDictionary** errorInfo) override {
        // The selection is noted only when editing ends because the window is no longer active;
        // resumeEditing puts it back.
        if (!getRootView()->getWindow()->isActive())
            _interruptedRange = editor->getSelectedRange();
        return Inherited::textShouldEndEditing(editor, errorInfo);
    }
    /// Where he was when another window took the keyboard.
    void resumeEditing() {
        // The range is taken out even if the field is being edited already, so that an old one is
        // not applied at some later time.
        const std::optional<ZKRange> range = std::exchange(_interruptedRange, std::nullopt);
        if (isEditing())
            return;
        beginEditing();
        if (range && getFieldEditor())
            getFieldEditor()->setSelectedRange(range->location, range->length);
    }

    ZKFilePanel* panel = nullptr;

private:
    ZKRef<ZKEvent> _formerEvent;
    std::optional<ZKRange> _interruptedRange;
};

ZK_DESCRIBE(FileNameField);

/// Shift takes all files up to the clicked one, and the command key adds or drops it, as in the panels of any desktop.
class FileTable : public ZKTableView {
    ZK_OBJECT(FileTable, ZKTableView)
public:
    void handleEvent(ZKEvent* event) override {
        const ZKRef<FileTable> self = this; // a double click closes the panel
        constexpr int32_t modifiers = ZKEvent::ShiftKey | ZKEvent::CommandKey;
        const bool isClick = event->getType() == ZKEvent::MouseDown && event->getMouseButton() == ZKEvent::LeftButton;
        const int32_t row = getRowAtY(convertPointFromScreen(event->getMouseLocation()).y);
        // Everything but a left click on a row with Shift or the command key takes the usual way,
        // and so does every click where only one file may be chosen.
        if (!isClick || row == -1 || !choosesSeveral || !(event->getKeyFlags() & modifiers)) {
            const int32_t formerRow = getSelectedRow();
            if (isClick && isRowSelected(row))
                selectRow(row); // alone: no files are dragged from here
            Inherited::handleEvent(event);
            // A selection moved by the keyboard also sets a new start for the next range.
            if (isClick || getSelectedRow() != formerRow)
                _firstRow = getSelectedRow();
        } else if (event->getKeyFlags() & ZKEvent::ShiftKey) {
            tellSelectionOnce([&] {
                // This is read before deselectAll, after which no row would count as selected. The
                // start itself stays: with 3 as the first row, Shift on 7 selects from 3 to 7, and
                // Shift on 1 then from 3 to 1. If the first row is no longer selected, as in a new
                // folder, the range is the clicked row alone.
                const int32_t first = isRowSelected(_firstRow) ? _firstRow : row;
                deselectAll();
                selectRows(first, row);
            });
        } else {
            isRowSelected(row) ? deselectRow(row) : selectRow(row, true);
            _firstRow = row;
        }
    }

    bool choosesSeveral = false;

private:
    int32_t _firstRow = -1; ///< where a range begins
};

ZK_DESCRIBE(FileTable);

ZKString* localized(const char* text) { return ZKLocalizedString(text, "Application"); }

// Where he was the last time.
ZKRef<ZKFilePath>& getLastFolder() {
    // Allocated once and not freed, so that no path is released while the process exits.
    static auto& folder = *new ZKRef<ZKFilePath>;
    return folder;
}

// In a new session he goes on beside his last document. A path takes a folder for granted that it has once found.
ZKFilePath* findFirstFolder(const std::string& wanted) {
    ZKFilePath* folder =
        wanted.empty() ? nullptr : ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(wanted));
    auto* document = ZKApplication::getApplication()->getRecentDocuments()->getFirstObject<ZKFilePath>();
    // The wanted folder comes first, then the last one shown, then that of the latest document,
    // and home if none of them will do. Each path is made anew from its text, so that a folder
    // deleted in the meantime is noticed. A wanted path that names a file is passed over as well.
    for (ZKFilePath* candidate : {folder, getLastFolder().get(), document ? document->getDirectory() : nullptr})
        if (ZKFilePath* present = candidate ? ZKFilePath::createWithPosixPath(candidate->getPosixPath()) : nullptr;
            present && ZKCanLookInto(present) && present->isDirectory())
            return present;
    return ZKFilePath::getHomeDirectory();
}

std::string getText(ZKFilePath* path) { return path->getPosixPath()->getUTF8String(); }

template <class Control>
ZKRef<Control> addControl(ZKView* view, ZKRect frame, int32_t autoresizingMask, ZKResponder* responder,
                          ZKString* actionName) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    control->setAutoresizingMask(autoresizingMask);
    control->setResponder(responder);
    control->setActionName(actionName);
    view->addSubview(control);
    return control;
}

} // namespace

// -- The window

void ZKFilePanel::makeControls() {
    const bool isSaving = _question.kind == ZKFileQuestion::SaveFile;
    const ZKRef<FilePanelView> view = ZKNew<FilePanelView>();
    view->panel = this;
    view->setFrame({0, 0, width, height});
    view->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    view->setAutoresizesSubviews(true);
    _view = view;
    // Positions are reckoned from the bottom up: the buttons lie at y 348, the name at 316 and the
    // list begins at 36. The list is therefore 268 high when saving and 300 otherwise, when it
    // takes the place of the name too.
    const float buttonY = height - margin - rowHeight;
    const float nameY = buttonY - margin - rowHeight;
    const float listY = margin + rowHeight + 4;
    const float innerWidth = width - 2 * margin;
    _folderButton = addControl<ZKPopUpButton>(view, {margin, margin, innerWidth, rowHeight}, ZKViewWidthSizable, this,
                                              "chooseFolder"_zk);

    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({margin, listY, innerWidth, (isSaving ? nameY : buttonY) - margin - listY});
    scrollView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    view->addSubview(scrollView);
    scrollView->setHasVerticalScroller(true);
    scrollView->getClipView()->setDrawsBackground(false);
    const ZKRef<FileTable> table = ZKNew<FileTable>();
    // The table needs this for its own handling of clicks, besides the multiple selection that is
    // allowed further down.
    table->choosesSeveral = _question.kind == ZKFileQuestion::OpenFiles;
    _table = table;
    scrollView->setDocumentView(_table);
    _table->setShowsHeaderView(true);
    _table->addColumnWithTitle(localized("Name"), 340);
    _table->addColumnWithTitle(localized("Changed"), 130);
    _table->setFillsScrollView(true);
    _table->getColumnAtIndex(0)->getDataPrototype()->setTextCropping(ZKControl::CropsMiddle);
    _table->setMultipleSelectionAllowed(table->choosesSeveral);
    ZKFitRowsToText(_table);
    // The table asks this panel for its rows and tells it of selections. run takes both links away
    // again before it returns.
    _table->setDataSource(this);
    _table->setDelegate(this);
    _table->setDoubleClickActionName("openRow"_zk);
    _table->setDoubleClickResponder(this);

    if (isSaving) {
        addControl<ZKLabel>(view, {margin, nameY, 60, rowHeight}, ZKViewMinYMargin, nullptr, nullptr)
            ->setTitle(localized("Name:"));
        // The field has no responder or action, since it calls performOK and performCancel of the
        // panel itself.
        const ZKRef<FileNameField> field =
            addControl<FileNameField>(view, {margin + 64, nameY, innerWidth - 64, rowHeight},
                                      ZKViewWidthSizable | ZKViewMinYMargin, nullptr, nullptr);
        field->panel = this;
        _nameField = field;
        _nameField->setTitle(ZKString::createWithUTF8String(_question.fileName));
    }
    const int32_t corner = ZKViewMinXMargin | ZKViewMinYMargin;
    // The default button lies at x 428 and Cancel at 344. Their left and upper margins give way,
    // so they stay in the lower right corner when the window grows.
    const float right = width - margin - buttonWidth;
    addControl<ZKButton>(view, {right - 4 - buttonWidth, buttonY, buttonWidth, rowHeight}, corner, this,
                         "performCancel"_zk)
        ->setTitle(localized("Cancel"));
    addControl<ZKButton>(view, {right, buttonY, buttonWidth, rowHeight}, corner, this, "performOK"_zk)
        ->setTitle(localized(isSaving                                         ? "Save"
                             : _question.kind == ZKFileQuestion::ChooseFolder ? "Choose"
                                                                              : "Open"));
    makeFilters();
}

// All extensions together, and each by itself. Who saves has to choose one.
void ZKFilePanel::makeFilters() {
    const std::vector<std::string>& extensions = _question.extensions;
    // Without a menu _filters stays empty, and getChosenExtensions falls back on all extensions of
    // the question.
    if (extensions.size() < 2 || _question.kind == ZKFileQuestion::ChooseFolder)
        return;
    _filterButton = addControl<ZKPopUpButton>(_view, {margin, height - margin - rowHeight, 180, rowHeight},
                                              ZKViewMinYMargin, this, "chooseFilter"_zk);
    // Items of the menu and entries of _filters have the same order, as the chosen item is used as
    // an index. For "wav" and "aif" an open panel offers "*.wav, *.aif", "*.wav" and "*.aif", and
    // a save panel only the last two.
    if (_question.kind != ZKFileQuestion::SaveFile)
        _filters.push_back(extensions);
    for (const std::string& extension : extensions)
        _filters.push_back({extension});
    for (const std::vector<std::string>& filter : _filters) {
        std::string title;
        for (const std::string& extension : filter)
            title += (title.empty() ? "*." : ", *.") + extension;
        _filterButton->addItemWithTitle(ZKString::createWithUTF8String(title));
    }
    _filterButton->setIntValue(0);
}

std::vector<std::string> ZKFilePanel::run(const ZKFileQuestion& question) {
    _question = question;
    makeControls();
    const ZKRef<ZKWindow> window = ZKNew<ZKWindow>();
    // Indexed by the kind of question, so the order has to be that of ZKFileQuestion::Kind.
    const char* const titles[] = {"Open", "Open", "Please select a folder ...", "Save"};
    window->setTitle(localized(titles[question.kind]));
    window->initWithStyleMask(ZKWindow::Panel | ZKWindow::Floating | ZKWindow::Closable);
    // Without a window of the platform nobody can be asked, which counts as choosing nothing.
    // Nothing has been registered yet that would need to be undone.
    if (!window->getRootView()->getPlatformWindow())
        return {};
    window->setContentSize({width, height});
    window->setMinContentSize({360, 240});
    window->addSubview(_view);
    window->setDefaultFirstResponder(_table); // also after another window had the keyboard
    window->center();
    // The list and the menu of parents are filled before the window appears.
    showFolder(findFirstFolder(question.folder));
    window->makeKeyAndOrderFront();
    ZKNotificationCenter* center = ZKNotificationCenter::getDefaultCenter();
    center->addObserver(this, "ZKWindowDidGetKeyboardNotification"_zk, window);
    // This runs after the answer has been taken, on every way out from here. The table must not
    // call a panel that is gone, and closing the window may end the editing of the name, which
    // _isAsking then keeps from answering.
    const ZKScopeExit end([&] {
        center->removeObserver(this);
        _table->setDataSource(nullptr);
        _table->setDelegate(nullptr);
        if (window->isVisible())
            window->close();
    });
    if (_nameField)
        _nameField->beginEditing();
    else
        window->makeFirstResponder(_table);
    // Set only around the modal loop, so that nothing which happens while the window is being set
    // up or closed can answer the question.
    _isAsking = true;
    ZKApplication::getApplication()->runModalForWindow(window);
    _isAsking = false; // the name that is still being edited is no answer
    return std::exchange(_answer, {});
}

void ZKFilePanel::handleNotification(ZKNotification*) {
    // The cast holds because makeControls puts nothing but a FileNameField into _nameField.
    if (_isAsking && _nameField)
        static_cast<FileNameField*>(_nameField.get())->resumeEditing();
}

// -- The list

void ZKFilePanel::showFolder(ZKFilePath* folder) {
    // The order matters: updateList reads the remembered folder, and showParents starts from the
    // folder that the list has read.
    getLastFolder() = folder;
    updateList();
    showParents();
}

const std::vector<std::string>& ZKFilePanel::getChosenExtensions() const {
    // An index outside the filters, even a negative one, which becomes huge as a size_t, gives all
    // extensions of the question.
    const auto filter = static_cast<size_t>(_filterButton ? _filterButton->getIntValue() : 0);
    return filter < _filters.size() ? _filters[filter] : _question.extensions;
}

void ZKFilePanel::updateList() {
    _files.read(getLastFolder(), getChosenExtensions(), _question.kind != ZKFileQuestion::ChooseFolder);
    // The former row numbers mean nothing in the new list, so the selection goes before the table
    // asks for rows again.
    _table->deselectAll();
    _table->reloadData();
    _table->scrollRowToVisible(0);
}

void ZKFilePanel::showParents() {
    _parents = ZKNew<ZKList>();
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    // The menu begins with the present folder and climbs: /a/b gives "b", "a" and "/". Index 1 is
    // therefore the parent, on which leaveFolder relies.
    for (ZKFilePath* folder = _files.getFolder(); folder; folder = folder->getDirectory()) {
        if (_parents->getCount() > 0 && folder->isEqual(_parents->getLastObject()))
            break; // the root lies in itself
        ZKString* name = folder->getLastPathComponent();
        _parents->addObject(folder);
        titles->addObject(name && name->getLength() > 0 ? name : "/"_zk);
    }
    _folderButton->setItemTitles(titles);
    _folderButton->setIntValue(0);
}

ZKObject* ZKFilePanel::getObjectValue(ZKTableView* table, int32_t row, ZKTableColumn* column) {
    const ZKFileList::Entry& file = _files[row];
    // The first column holds the name, with a slash after folders, and the other the date, which
    // stays empty for folders and where there is none.
    if (table->getIndexOfColumn(column) == 0)
        return file.isFolder ? ZKString::createWithFormat("%@/", file.name) : file.name.get();
    ZKDate* date = file.isFolder ? nullptr : file.path->getModificationDate();
    return date ? date->getStringWithFormat("%Y-%m-%d %H:%M"_zk) : nullptr;
}

void ZKFilePanel::selectionDidChange(ZKTableView*) {
    const std::vector<int32_t> rows = getSelectedRows();
    // A single selected file lends its name to the field, to be saved over or altered. Folders and
    // an empty selection leave what was typed.
    if (_nameField && rows.size() == 1 && !_files[rows[0]].isFolder)
        _nameField->setTitle(_files[rows[0]].name);
}

std::vector<int32_t> ZKFilePanel::getSelectedRows() const {
    std::vector<int32_t> rows;
    const ZKRef<ZKStorage> numbers = _table->getSelectedRowNumbers();
    for (int32_t index = 0; index < numbers->getCount(); ++index)
        rows.push_back(*numbers->getElementAtIndex<int32_t>(index));
    return rows;
}

// -- What the user does

void ZKFilePanel::chooseFolder(ZKAction*) { showParent(_folderButton->getIntValue()); }
void ZKFilePanel::leaveFolder() { showParent(1); }

void ZKFilePanel::showParent(int32_t index) {
    // Index 0 is the folder already shown, and at the root there is no index 1, so neither does
    // anything. The path is held by a reference, as showFolder replaces the list it comes from.
    if (index > 0 && index < _parents->getCount())
        showFolder(ZKRef<ZKFilePath>(_parents->getObjectAtIndex<ZKFilePath>(index)));
}

void ZKFilePanel::chooseFilter(ZKAction*) { updateList(); }

bool ZKFilePanel::openSelectedFolder() {
    const std::vector<int32_t> rows = getSelectedRows();
    // True means that the request was used up by going into the folder, and the caller must not
    // answer with it. Several selected rows never open one.
    if (rows.size() != 1 || !_files[rows[0]].isFolder)
        return false;
    // Held by a reference, since reading the new folder clears the entry that the path comes from.
    showFolder(ZKRef<ZKFilePath>(_files[rows[0]].path));
    return true;
}

void ZKFilePanel::openRow(ZKAction*) {
    // When a folder is wanted, a double click goes into it, while the button chooses it.
    if (!openSelectedFolder())
        performOK(nullptr);
}

void ZKFilePanel::performOK(ZKAction*) {
    if (!_isAsking)
        return;
    const std::vector<int32_t> rows = getSelectedRows();
    if (_question.kind == ZKFileQuestion::ChooseFolder)
        return finish({getText(rows.empty() ? _files.getFolder() : _files[rows[0]].path.get())});
    // This comes before saving, so with a folder selected, Return or the button goes into it and
    // the typed name waits.
    if (openSelectedFolder())
        return;
    if (_question.kind == ZKFileQuestion::SaveFile)
        return finishSaving();
    std::vector<std::string> answer;
    // Folders among several selected rows are skipped. If no file is left, the panel stays open.
    for (const int32_t row : rows)
        if (!_files[row].isFolder)
            answer.push_back(getText(_files[row].path));
    if (!answer.empty())
        finish(std::move(answer));
}

void ZKFilePanel::performCancel(ZKAction*) {
    if (_isAsking)
        finish({});
}

namespace {

/// "Loops/", ".." and the like: no file can be called so.
bool isNameOfFolder(const std::string& name) {
    // Without a slash rfind gives npos, and adding 1 wraps to 0, so the whole name is looked at.
    // "Loops/" leaves nothing after the slash, and "a/.." leaves "..".
    const std::string last = name.substr(name.rfind('/') + 1);
    return last.empty() || last == "." || last == "..";
}

} // namespace

// Turns the typed name into a path, then goes into it if it is a folder, or answers with it if it
// may be written. In every other case the panel stays open and the name is edited again.
void ZKFilePanel::finishSaving() {
    // Editing is finished before the title is read, so that it holds what was typed last.
    _nameField->finishEditing();
    ZKString* name = _nameField->getTitle();
    if (!name || name->getLength() == 0)
        return _nameField->beginEditing();
    const bool mustBeFolder = isNameOfFolder(name->getUTF8String());
    ZKRef<ZKFilePath> path = _files.getFolder()->getFilePathForRelativePath(name);
    if (!path && !mustBeFolder) // it leads further up than there are folders
        return _nameField->beginEditing();
    // Only a name such as "../../.." gets here without a path. It climbs past the top and is taken
    // for the root.
    if (!path)
        path = ZKFilePath::createWithPosixPath("/"_zk);
    // A save filter holds one extension, so the first is the chosen one; a question without
    // extensions gives an empty string.
    const std::string extension = getChosenExtensions().empty() ? "" : getChosenExtensions().front();
    // Names of folders are not completed, as an extension would turn them into something else.
    if (_question.completePath && !mustBeFolder)
        path = ZKFilePath::createWithPosixPath(
            ZKString::createWithUTF8String(_question.completePath(getText(path), extension)));
    // The completed path is tested, so a folder that bears the full name is entered and not
    // offered for replacement.
    if (path->isDirectory()) {
        showFolder(path);
        _nameField->setTitle(nullptr); // or another Return would take it for a name in there
    } else if (!mustBeFolder && mayReplace(path)) {
        return finish({getText(path)});
    }
    // Reached after going into a folder, when the folder named does not exist, and when the user
    // would not replace the file.
    _nameField->beginEditing();
}

bool ZKFilePanel::mayReplace(ZKFilePath* path) {
    if (!path->isFile())
        return true;
    ZKString* message = ZKString::createWithFormatString(localized("%@ exists already. Do you want to replace it?"),
                                                         path->getLastPathComponent());
    // The values follow the order in which the buttons are passed below, so only the second one
    // permits replacing.
    enum { Cancel, Replace }; // what Return answers loses nothing
    return ZKApplication::getApplication()->runAlertPanel(localized("Save"), message, localized("Cancel"),
                                                          localized("Replace")) == Replace;
}

void ZKFilePanel::finish(std::vector<std::string> answer) {
    // The answer is stored before the loop is stopped, since run takes it as soon as the loop
    // returns. An empty one means that nothing was chosen.
    _answer = std::move(answer);
    ZKApplication::getApplication()->stopModal(0);
}
