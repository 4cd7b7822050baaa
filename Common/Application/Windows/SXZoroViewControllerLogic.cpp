/*
 * Creates and updates the two pull-down buttons in the corners of the scroll view, one for pitch
 * snap and one for the time grid. A choice in a menu arrives in performAction, and its tag decides
 * what the note view is told. updateControls goes the other way: it reads the view's state and
 * sets the check marks and the picture. Tags, tables and the order of the menus therefore have to
 * agree. The pictures of the grid button are drawn when first needed and shared through one
 * dictionary, which a change of appearance empties.
 */
#include "Common/Application/Windows/SXZoroViewControllerLogic.h"

#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXLetterFitting.h"
#include "Common/Application/Windows/SXZoroViewController.h"
#include "Common/Model/Preferences/SXSettings.h"
#include "Common/UserInterface/Views/Editor/SXEditorView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Views/ZKRulerView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <algorithm>
#include <array>
#include <cmath>

ZK_DESCRIBE(SXZoroViewControllerLogic);

namespace {

// The index in snapModes is the tag of the menu item, by which setSnapMode finds the entry again.
// The menu shows menuTitle, and the button the shorter title.
struct SnapMode {
    const char* menuTitle;
    const char* title;
    int32_t mode;
};
constexpr std::array<SnapMode, 3> snapModes{{{"No Pitch Snap", "None", SXPitchModeFree},
                                             {"Note Snap", "Note", SXPitchModeRelativeNotes},
                                             {"Scale Snap", "Scale", SXPitchModeRelativeScale}}};

/// As the menu lists them, from 1 on.
struct Grid {
    int32_t quanta;
    const char* upperLabel;
    const char* lowerLabel;
};
// A tag is the index plus one, so the grids take 1 to 9 and leave 10 and 11 to seconds and SMPTE.
// The labels follow the sizes: 3072 is 1 over 4, half of it 1 over 8, and two thirds of it, 2048,
// is T over 4.
constexpr std::array<Grid, 9> grids{{{-1, "1", "1"},
                                     {3072, "1", "4"},
                                     {2048, "T", "4"},
                                     {1536, "1", "8"},
                                     {1024, "T", "8"},
                                     {768, "1", "16"},
                                     {512, "T", "16"},
                                     {384, "1", "32"},
                                     {256, "T", "32"}}};
// Belongs to 3072, at index 1 of grids. getTagForView falls back on it for a size that the table
// lacks.
constexpr int32_t quarterNoteTag = 2;
constexpr int32_t secondsTag = 10;
constexpr int32_t smpteTag = 11;

// In place of a grid.
constexpr int32_t smpteValue = -2;
// This value and the one above must not occur in grids, where -1 is already taken, or getFace
// could not tell them from a grid.
constexpr int32_t secondsValue = -3;

// Points into the table itself, so that getTagForView can subtract its beginning to get the index.
const Grid* findGrid(int32_t quanta) {
    const auto* grid = std::ranges::find(grids, quanta, &Grid::quanta);
    return grid == grids.end() ? nullptr : grid;
}

// Tags other than 10 and 11 mean bars, those that no grid has included.
int32_t getTimeDisplayModeOfTag(int32_t tag) {
    return tag == secondsTag ? SXZoroView::Seconds : tag == smpteTag ? SXZoroView::SMPTE : SXZoroView::BarsAndBeats;
}

// Finds the menu tag for what the view shows. The display mode is asked first, because the grid
// size stays set under seconds and SMPTE. A size of 1536 stands at index 3 and gives 4.
int32_t getTagForView(SXZoroView* view) {
    if (view->getTimeDisplayMode() == SXZoroView::Seconds)
        return secondsTag;
    if (view->getTimeDisplayMode() == SXZoroView::SMPTE)
        return smpteTag;
    const Grid* grid = findGrid(view->getQuantizeQuanta());
    return grid ? static_cast<int32_t>(grid - grids.data()) + 1 : quarterNoteTag;
}

} // namespace

namespace {

/// Drawn once for all windows.
ZKRef<ZKDictionary> quantizeImages;

ZKDictionary* getQuantizeImages() {
    if (!quantizeImages) {
        quantizeImages = ZKNew<ZKDictionary>();
        // Lets go of the dictionary when the task ends, so that the static reference does not hold
        // the images any longer.
        ZKTask::getCurrentTask()->addExitHandler([](void*) { quantizeImages = nullptr; }, nullptr);
    }
    return quantizeImages;
}

} // namespace

SXZoroViewControllerLogic* SXZoroViewControllerLogic::logicForController(SXZoroViewController* controller) {
    ZKRef<SXZoroViewControllerLogic> logic = ZKNew<SXZoroViewControllerLogic>();
    // Set once the object is made, so the controller is not yet known in initObject, where
    // observing begins. handleNotification tests for that.
    logic->_controller = controller;
    // The caller has to keep the object, as the controller does in _logic.
    return logic.autorelease();
}

void SXZoroViewControllerLogic::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, "ZKAppearanceChangedNotification"_zk);
}

void SXZoroViewControllerLogic::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

// The buttons are drawn in its colours.
void SXZoroViewControllerLogic::handleNotification(ZKNotification* notification) {
    // Has to come before updateControls: the keys say nothing of colours, so the old picture would
    // be found again.
    getQuantizeImages()->removeAllObjects();
    if (_quantizePullDownButton && _controller && _controller->getZoroView())
        updateControls(_controller->getZoroView(), _controller->getArrangementDocument());
}

// -- The buttons

namespace {

/// Where small letters don't help, the button grows beyond the ruler above it.
void makeRoomForSnapModes(ZKPullDownButton* button) {
    constexpr float smallestLetters = 10;
    float missing = 0;
    // The letters shrink from title to title and do not grow back, so one size serves all three. A
    // positive result means that the smallest size is reached, and it holds for the titles that
    // follow. Negative results are room to spare and lose against the 0.
    for (const SnapMode& snapMode : snapModes)
        missing = std::max(missing, SXFitLetters(button, ZKLocalizedString(snapMode.title, "Melody"), smallestLetters));
    const ZKRect frame = button->getFrame();
    // Rounded up to a whole width: if 3.2 is missing, the button gets 4 wider.
    button->setFrame({frame.x, frame.y, frame.width + std::ceil(missing), frame.height});
}

} // namespace

void SXZoroViewControllerLogic::createScaleSnapPullDown(ZKScrollView* scrollView, ZKResponder* responder) {
    // To be called once for each logic, and after logicForController has set the controller.
    ZKAssert(_scaleSnapPullDownButton == 0 && _controller != 0);
    _scaleSnapPullDownButton = ZKNew<ZKPullDownButton>();
    _scaleSnapPullDownButton->setBorderStyle(cornerBorder);
    _scaleSnapPullDownButton->setFrame({0, 0, getThickness(scrollView->getVerticalRulerView()),
                                        scrollView->getAppearance()->getHorizontalScrollerHeight()});
    // Has to follow setFrame, because the room for the letters is measured from the button's
    // bounds.
    makeRoomForSnapModes(_scaleSnapPullDownButton);
    _scaleSnapPullDownButton->setTitle(ZKLocalizedString(SXSettings::snapsToPitches.get() ? "Note" : "None", "Melody"));
    // The button itself reports to the controller, while its menu items report to the responder
    // that was passed in.
    _scaleSnapPullDownButton->setResponder(_controller);
    scrollView->setHorizontalLeftAuxiliaryView(_scaleSnapPullDownButton);

    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    for (const SnapMode& snapMode : snapModes) {
        menu->addItemWithResponder(ZKLocalizedString(snapMode.menuTitle, "Melody"), "SXTakeSnapModeAction"_zk, nullptr,
                                   responder);
        // The distance from the beginning of the table is the index. This needs the loop to go by
        // reference, as a copy would have an address of its own.
        menu->getLastItem()->setTag(static_cast<int32_t>(&snapMode - snapModes.data()));
    }
    _scaleSnapPullDownButton->setMenu(menu);
}

// The caller brings the menu. Its items need the tags 1 to 9 in the order of grids, 10 for seconds
// and 11 for SMPTE, or updateControls checks the wrong one.
void SXZoroViewControllerLogic::createQuantizePullDown(ZKScrollView* scrollView, ZKMenu* menu) {
    ZKAssert(_quantizePullDownButton == 0 && _controller != 0);
    _quantizePullDownButton = ZKNew<ZKPullDownButton>();
    _quantizePullDownButton->setBorderStyle(cornerBorder);
    // getQuantizeImage draws its pictures in the size that is set here.
    _quantizePullDownButton->setFrame({0, 0, smallestSide, getThickness(scrollView->getHorizontalRulerView())});
    // A click on the button leads to toggleBeatSnap in the controller, while the menu chooses the
    // grid.
    _quantizePullDownButton->setSendsActionOnClick(true);
    _quantizePullDownButton->setActionName("GMToggleQuantizeAction"_zk);
    _quantizePullDownButton->setResponder(_controller);
    _quantizePullDownButton->setMenu(menu);
    scrollView->setVerticalTopAuxiliaryView(_quantizePullDownButton);
}

// Expects a ruler view or null, as the cast does not test the class.
float SXZoroViewControllerLogic::getThickness(ZKView* ruler) {
    return ruler ? static_cast<ZKRulerView*>(ruler)->getRuleThickness() : smallestSide;
}

// -- What they send

bool SXZoroViewControllerLogic::performAction(ZKAction* action, SXZoroView* view) {
    // An action without a name counts as one with an empty name, which matches nothing below and
    // gives false.
    const std::string_view name = action->getName() ? action->getName()->getCStringView() : "";
    if (name == "SXToggleScaleSnapAction") {
        // A value of 0 gives snapping to notes, another one snapping to the scale.
        if (_scaleSnapPullDownButton)
            setPitchSnapMode(view, _scaleSnapPullDownButton->getIntValue() != 0 ? SXPitchModeRelativeScale
                                                                                : SXPitchModeRelativeNotes);
        // True even without a button: it says that the name belongs here, not that something has
        // changed.
        return true;
    }
    if (name == "SXTakeSnapModeAction") {
        if (view && _scaleSnapPullDownButton)
            setSnapMode(action->getTag(), view);
        return true;
    }
    if (name == "SXTakeQuantizeSizeAction") {
        if (view && _quantizePullDownButton)
            takeGrid(action, view);
        return true;
    }
    return false;
}

void SXZoroViewControllerLogic::setPitchSnapMode(SXZoroView* view, int32_t mode) {
    // Only editor views take a pitch mode; for others nothing happens.
    if (auto* editorView = ZKCast<SXEditorView>(view))
        editorView->setPitchSnapMode(mode);
}

void SXZoroViewControllerLogic::setSnapMode(int32_t tag, SXZoroView* view) {
    // Tags from 0 to 2 have an entry, and others would reach outside the table. Tag 1 gives
    // SXPitchModeRelativeNotes and the title Note.
    if (tag < 0 || tag >= static_cast<int32_t>(snapModes.size()))
        return;
    const SnapMode& snapMode = snapModes[static_cast<size_t>(tag)];
    setPitchSnapMode(view, snapMode.mode);
    if (_scaleSnapPullDownButton)
        _scaleSnapPullDownButton->setTitle(ZKLocalizedString(snapMode.title, "Melody"));
}

// Seconds leave the grid as it was, for when the user comes back to bars.
void SXZoroViewControllerLogic::takeGrid(ZKAction* action, SXZoroView* view) {
    const int32_t tag = action->getTag();
    const int32_t mode = getTimeDisplayModeOfTag(tag);
    if (view->getTimeDisplayMode() != mode)
        view->setTimeDisplayMode(mode);
    // Only the tags of grids go on. Tag 4 is sent as 4.5, midway between two whole numbers, which
    // gives 4 again when rounded down.
    if (tag < secondsTag)
        view->performActionWithValue(action, static_cast<float>(tag) + 0.5F, nullptr);
}

// -- What they show

void SXZoroViewControllerLogic::updateControls(SXZoroView* view, SXArrangementDocument* document) {
    ZKMenu* menu = _quantizePullDownButton ? _quantizePullDownButton->getMenu() : nullptr;
    if (!menu || !view) // as in a window that has been closed
        return;
    const int32_t tag = getTagForView(view);
    // Passes over the autostretch item as well, so the mark of that one has to be set after this
    // loop.
    for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems()))
        item->setChecked(item->getTag() == tag);
    ZKMenuItem* autostretch = menu->getItemWithActionName("SXToggleIsNoteAdaptionToTempoActiveAction"_zk);
    if (autostretch && document)
        autostretch->setChecked(document->isNoteAdaptionToTempoActive());
    // Under seconds and SMPTE the view still has a grid size, so a value of its own stands for the
    // picture.
    const int32_t value = tag == secondsTag ? secondsValue : tag == smpteTag ? smpteValue : view->getQuantizeQuanta();
    _quantizePullDownButton->setImage(getQuantizeImage(value, view->isBeatSnapActive()));
}

namespace {

// An imageName wins over the labels when the face is drawn, but the label is needed even then, as
// part of the key in getQuantizeImage. Without a lowerLabel the label has the whole face to
// itself.
struct Face {
    const char* label;
    const char* lowerLabel = nullptr;
    const char* imageName = nullptr;
};

// 2048 becomes T over 4. A size that is not in grids gets a plain S.
Face getFace(int32_t value) {
    if (value == smpteValue)
        return {.label = "SMPTE", .imageName = "TinySMPTE"};
    if (value == secondsValue)
        return {.label = "SEC", .imageName = "TinySEC"};
    const Grid* grid = findGrid(value);
    return grid ? Face{.label = grid->upperLabel, .lowerLabel = grid->lowerLabel} : Face{.label = "S"};
}

void drawFace(const Face& face, ZKRect bounds) {
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    ZKAppearance* appearance = ZKAppearance::getCurrentAppearance();
    const auto draw = [&](const char* label, ZKRect rect) {
        appearance->drawTitle(context, ZKAppearance::PushButton, rect, ZKString::createStaticWithConstCString(label),
                              appearance->getSystemFont(), ZKGraphicsContext::AlignCenter, true, false, 0);
    };
    if (face.imageName) {
        // If there is no such picture, the face stays empty; the label does not step in.
        if (ZKImage* image = ZKImage::imageNamed(ZKString::createStaticWithConstCString(face.imageName)))
            image->drawAtPoint({std::floor((bounds.width - image->getSize().width) / 2),
                                std::floor((bounds.height - image->getSize().height) / 2)});
        return;
    }
    if (!face.lowerLabel)
        return draw(face.label, bounds);
    constexpr float arrowHeight = 7; // which stands below
    // With a height of 27, middle is (27 - 7) / 2 = 10. The upper label takes 0 to 10, the line
    // lies at 10, the lower label takes 11 to 21, and the rest is left to the arrow.
    const float middle = std::floor((bounds.height - arrowHeight) / 2);
    draw(face.label, {0, 0, bounds.width, middle});
    draw(face.lowerLabel, {0, middle + 1, bounds.width, middle});
    constexpr float margin = 3;
    context->setLineWidth(1);
    // The 1 accounts for the last pixel: with a width of 30 the line runs from 3 to 26, which
    // leaves three on either side.
    context->drawLine(margin, middle, bounds.width - 1 - margin, middle);
}

} // namespace

ZKImage* SXZoroViewControllerLogic::getQuantizeImage(int32_t value, bool isSnapActive) {
    const Face face = getFace(value);
    // 1536 gives 181 with the snap on and 180 with it off; seconds give SEC1 and SEC0. The state
    // belongs in the key because the button behind the face is drawn differently for it.
    ZKString* key =
        ZKString::createWithFormat("%s%s%i", face.label, face.lowerLabel ? face.lowerLabel : "", int32_t{isSnapActive});
    if (auto* image = getQuantizeImages()->getObjectForKey<ZKImage>(key))
        return image;
    const ZKRect bounds = _quantizePullDownButton->getBounds();
    ZKImage* image = ZKImage::createWithSize(bounds.width, bounds.height);
    ZKAppearance* appearance = _quantizePullDownButton->getAppearance();
    image->lockFocus();
    // Gives the focus back however the method is left, also when something raises an exception
    // while drawing.
    const ZKScopeExit endOfDrawing([image] { image->unlockFocus(); });
    ZKGraphicsContext* context = ZKGraphicsContext::getCurrentContext();
    appearance->drawControl(context, ZKAppearance::PullDownButton, bounds, cornerBorder, isSnapActive, true, 0, false);
    // Set after the button is drawn, so that the line between the labels gets this colour.
    context->setColor(appearance->getBlackColor());
    context->setFont(appearance->getSystemFont());
    drawFace(face, bounds);
    getQuantizeImages()->setObjectForKey(image, key);
    return image;
}
