/*
 * Shows groups of preference controllers in one window, one group at a time. The position of a
 * group in _groups is also its position in the pop-up button and the value of _currentGroup, and
 * the methods rely on these agreeing. Choosing a group removes the controls of the former one, has
 * the new controllers make theirs from top to bottom, and fits the window to the height they took.
 * Groups and the choice outlast the window, so openWindow can build everything anew after
 * breakResponderChain.
 */
#include "ZKUserInterface/Preferences/ZKPreferencesPanel.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Preferences/ZKPreferenceController.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <algorithm>

ZK_DESCRIBE(ZKPreferencesPanel);

namespace {

constexpr float margin = 24;
constexpr float boxMargin = 12;
constexpr float firstRow = 38;
constexpr float rowGap = 6;
constexpr ZKSize smallestSize{450, 150};
constexpr std::string_view expertWord = "bramil";

ZKString* actionName() { return "ZKChoosePreferenceGroupAction"_zk; }
ZKString* getExpertTitle() { return ZKLocalizedString("Expert", "Preferences"); }

} // namespace

ZKPreferencesPanel* ZKPreferencesPanel::getSharedPreferencesPanel() {
    static ZKPreferencesPanel* const panel = ZKNew<ZKPreferencesPanel>().detach();
    return panel;
}

// -- Groups

int32_t ZKPreferencesPanel::getIndexOfGroup(ZKString* title) const {
    const auto place = std::ranges::find_if(_groups, [&](const Group& group) { return group.title->isEqual(title); });
    return place == _groups.end() ? -1 : static_cast<int32_t>(place - _groups.begin());
}

void ZKPreferencesPanel::addControllerToGroup(ZKString* groupTitle, ZKPreferenceController* controller) {
    ZKAssert(groupTitle);
    ZKAssert(controller);
    int32_t index = getIndexOfGroup(groupTitle);
    if (index == -1) {
        index = static_cast<int32_t>(_groups.size());
        _groups.push_back({groupTitle, {}});
    }
    _groups[index].controllers.emplace_back(controller);
}

void ZKPreferencesPanel::setGroupResizable(ZKString* groupTitle, bool isResizable) {
    if (!isResizable)
        _resizableGroups->removeObjectIfPresent(groupTitle);
    else if (!_resizableGroups->containsObject(groupTitle))
        _resizableGroups->addObject(groupTitle);
}

void ZKPreferencesPanel::selectGroupWithTitle(ZKString* title) {
    const int32_t index = getIndexOfGroup(title);
    if (index == -1)
        ZKLog("Preferences Group %s not found.", title);
    else
        selectGroupAtIndex(index);
}

void ZKPreferencesPanel::selectGroupAtIndex(int32_t index) {
    if (index == _currentGroup || index < 0 || index >= static_cast<int32_t>(_groups.size()))
        return;
    // The choice is recorded even without a window, and openWindow then shows that group.
    const int32_t formerGroup = std::exchange(_currentGroup, index);
    if (!getWindow())
        return;
    removeGroupControls(formerGroup);
    showGroupAtIndex(index);
    _popUpButton->selectItemAtIndex(index);
    getWindow()->display();
}

void ZKPreferencesPanel::removeGroupControls(int32_t index) {
    for (ZKPreferenceController* controller : _groups[index].controllers)
        controller->removeControls();
}

// -- The window

void ZKPreferencesPanel::openWindow() {
    // windowWillResize writes _panelWidth too, so the wanted width is read before the window
    // opens. With 300 wanted and a window that comes up 520 wide, 520 is used.
    const float smallestWidth = _panelWidth;
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable | ZKWindow::DoubleBuffered);
    ZKWindow* window = getWindow();
    ZKAssertNamed(window, "_window");
    _panelWidth = std::max(smallestWidth, window->getContentSize().width); // the user may have made it wider
    window->setTitle(ZKLocalizedString("Preferences", "Preferences"));
    window->setContentSize({_panelWidth, 100});
    window->setMinContentSize(smallestSize);

    _boxView = ZKNew<ZKBoxView>();
    _boxView->setBorderStyle(3);
    _boxView->setAutoresizingMask(ZKViewWidthSizable | ZKViewHeightSizable);
    window->addSubview(_boxView);
    _popUpButton = ZKNew<ZKPopUpButton>();
    _popUpButton->setFrame({margin, 12, 150, 20});
    _popUpButton->setActionName(actionName());
    _popUpButton->setResponder(this);
    window->addSubview(_popUpButton);
    updateGroupTitles();
    // With no groups _currentGroup is still 0, which would index an empty vector.
    if (!_groups.empty())
        showGroupAtIndex(_currentGroup);
}

void ZKPreferencesPanel::breakResponderChain() {
    // A set button means that the window was built. The rows are removed while it is still there,
    // before the inherited method runs.
    if (_popUpButton && !_groups.empty())
        removeGroupControls(_currentGroup);
    if (_popUpButton)
        _popUpButton->setResponder(nullptr);
    _popUpButton = nullptr;
    Inherited::breakResponderChain();
}

void ZKPreferencesPanel::updateGroupTitles() {
    const ZKRef<ZKList> titles = ZKNew<ZKList>();
    for (const Group& group : _groups)
        titles->addObject(group.title);
    // Only a last group is hidden, so the other indexes stay valid: with Sound, Video and Expert
    // the button offers 0 and 1, the same places as in _groups.
    if (!_isExpert && !_groups.empty() && _groups.back().title->isEqual(getExpertTitle()))
        titles->removeObjectIfPresent(_groups.back().title);
    _popUpButton->setItemTitles(titles);
    _popUpButton->selectItemAtIndex(_currentGroup);
}

// The rows stand below one another in the box, and the window is as high as they need.
void ZKPreferencesPanel::showGroupAtIndex(int32_t index) {
    const float width = _panelWidth - 2 * margin;
    float bottom = firstRow;
    for (ZKPreferenceController* controller : _groups[index].controllers) {
        // No gap stands above the first row. Rows 20 and 30 high lie at 38 to 58 and 64 to 94;
        // with the margin that makes 118, so the smallest height of 150 applies, and the box runs
        // from 22 to 138.
        const float top = bottom == firstRow ? firstRow : bottom + rowGap;
        const ZKSize size = controller->getSizeForWidth(width, 300);
        controller->createControls(this, margin, top, size.width, size.height);
        bottom = top + size.height;
    }
    const float height = std::max(bottom + margin, smallestSize.height);
    _boxView->setFrame({boxMargin, 22, _panelWidth - 2 * boxMargin, height - margin - 10});
    resizeWindow(height, _resizableGroups->containsObject(_groups[index].title));
}

// The views have their places already.
void ZKPreferencesPanel::resizeWindow(float height, bool isResizable) {
    ZKRootView* rootView = getWindow()->getRootView();
    const bool autoresizes = rootView->getAutoresizesSubviews();
    const ZKScopeExit restore([&] { rootView->setAutoresizesSubviews(autoresizes); });
    // Otherwise the new content size would stretch the box and any sizable rows a second time.
    rootView->setAutoresizesSubviews(false);
    getWindow()->setHeightSizable(true);
    getWindow()->setContentSize({_panelWidth, height});
    getWindow()->setHeightSizable(isResizable);
}

ZKSize ZKPreferencesPanel::windowWillResize(ZKSize size) {
    const ZKSize newSize = Inherited::windowWillResize(size);
    _panelWidth = newSize.width;
    return newSize;
}

ZKRect ZKPreferencesPanel::getAccessoryRect() const {
    ZKAssert(_popUpButton);
    const ZKRect button = _popUpButton->getFrame();
    // With the button at 24 and 150 wide, x is 180, and a panel of 450 leaves 246 up to the right
    // margin.
    const float x = button.x + button.width + rowGap;
    return {x, button.y, _panelWidth - x - margin, button.height};
}

void ZKPreferencesPanel::performAction(ZKAction* action) {
    if (action->getName() && action->getName()->isEqual(actionName()))
        selectGroupAtIndex(_popUpButton->getIntValue());
    else
        Inherited::performAction(action);
}

// -- For experts

bool ZKPreferencesPanel::handleKeySequence(ZKString* keySequence, int32_t) {
    if (_isExpert || !keySequence || !_popUpButton)
        return false;
    const std::string text = keySequence->getUTF8String();
    _typedText += text;
    // Until six characters are there, the answer is whether the new piece occurs in the word at
    // all.
    if (_typedText.size() < expertWord.size())
        return expertWord.find(text) != expertWord.npos;
    // Searched before it is cut, since one sequence may bring several characters. Six are kept, so
    // a seventh key gives seven to search and then drops the first.
    _isExpert = _typedText.find(expertWord) != _typedText.npos;
    _typedText.erase(0, _typedText.size() - expertWord.size());
    if (!_isExpert)
        return false;
    // The button needs the new title before selectGroupAtIndex can select it there.
    updateGroupTitles();
    selectGroupWithTitle(getExpertTitle());
    return true;
}
