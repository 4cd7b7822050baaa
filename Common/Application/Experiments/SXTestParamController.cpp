/*
 * Shows a small panel in which twenty test parameters of the application can be seen and changed,
 * with captions that depend on the chosen algorithm. Fields, labels and parameters share one
 * index, and a field carries it as its tag, so that an edit goes to the parameter of the same
 * number. In the other direction a change notification, or showing the panel, fills the fields
 * from the application. Notifications are passed over while the window is hidden, so showPanel has
 * to read the values itself.
 */
#include "Common/Application/Experiments/SXTestParamController.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKTextField.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

#include <span>

ZK_DESCRIBE(SXTestParamController);

namespace {

// Caption indices below have to stay under this, as updateLabels uses them without a check.
constexpr int32_t valueCount = 20;

ZKString* changeNotificationName() { return "SXTestParametersChangedNotification"_zk; }

struct Caption {
    int32_t index;
    const char* text;
};

// Rows that aren't listed keep their number as label. The same row can mean something else
// elsewhere: 17 is WinMode here and Filter Decay (0.98) for smoothing.
constexpr Caption formantCaptions[] = {
    {2, "Period Filter"},   {4, "0: Overlap 4"},    {5, "0: Window 2x"},      {7, "Period Phase"},
    {9, "1: Scale Energy"}, {11, "Processed Bins"}, {12, "Processed Bins 2"}, {17, "WinMode"},
    {18, "0: No Out Win"},  {19, "1: Cubic Intp"},
};
constexpr Caption smoothingCaptions[] = {
    {8, "0 = fixed Wave"}, {10, "0 = Phase Extrapol"},  {15, "Periodic Amp"},
    {16, "Noise Amp"},     {17, "Filter Decay (0.98)"}, {19, "Filter Size (100)"},
};
constexpr Caption attackCaptions[] = {{10, "Main Sound"}, {11, "Attack"}};
constexpr Caption separationCaptions[] = {
    {2, "Period Filter"},  {15, "on/off"},    {16, "Periodic Amp"},
    {17, "Suboctave Amp"}, {18, "Noise Amp"}, {19, "1 / tonal Width"},
};

struct Algorithm {
    const char* title;
    std::span<const Caption> captions{};
};

// The position is the pop-up's index, and the numbers in the titles agree with it until an entry
// is put in between. Without captions the labels are plain numbers.
constexpr Algorithm algorithms[] = {
    {"0 Poly default"},
    {"1"},
    {"2 Phase Resets"},
    {"3"},
    {"4 Mono Formant", formantCaptions},
    {"5 Mono Formant Double", formantCaptions},
    {"6 Smoothen Sound", smoothingCaptions},
    {"7 Attack", attackCaptions},
    {"8 Mono Separate", separationCaptions},
    {"9", formantCaptions},
    {"10"},
};

/// In two columns, of ten rows each.
ZKRect getPlace(int32_t index, float x, float width) {
    constexpr int32_t rowCount = 10;
    // Whole division comes before the cast: index 13 is column 1 and row 3, so with x 10 it lies
    // at 190, 135.
    const auto column = static_cast<float>(index / rowCount);
    const auto row = static_cast<float>(index % rowCount);
    return {x + 180 * column, 45 + 30 * row, width, 23};
}

ZKString* toText(int32_t number) { return ZKString::createWithFormat("%i", number); }

float getValue(int32_t index) {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    // Without an application the fields show 0.
    return application ? application->getTestParameter(index) : 0;
}

} // namespace

SXTestParamController* SXTestParamController::getSharedController() {
    static SXTestParamController* const controller = [] {
        ZKRef<SXTestParamController> shared = ZKNew<SXTestParamController>();
        shared->openWindow();
        return shared.detach();
    }();
    return controller;
}

void SXTestParamController::initObject() {
    Inherited::initObject();
    ZKNotificationCenter::getDefaultCenter()->addObserver(this, changeNotificationName());
}

void SXTestParamController::releaseObjects() {
    // Taken off before the base class releases its objects, so that no notification reaches a half
    // dismantled controller.
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

// -- The window

void SXTestParamController::openWindow() {
    openWindowWithStyleMask(ZKWindow::Panel | ZKWindow::Closable | ZKWindow::Floating);
    getWindow()->setContentSize({380, 350});
    getWindow()->setTitle("Test"_zk);
    getWindow()->setWidthSizable(false);
    getWindow()->setHeightSizable(false);

    const ZKRef<ZKNumberFormatter> formatter = ZKNew<ZKNumberFormatter>();
    formatter->setPrecision(2);
    for (int32_t index = 0; index < valueCount; ++index) {
        const ZKRef<ZKTextField> field = ZKNew<ZKTextField>();
        field->setFrame(getPlace(index, 10, 50));
        field->setActionName("SXTakeTestValueAction"_zk);
        field->setResponder(this);
        field->setIsContinuous(true);
        field->setDragAndEditEnabled(true);
        field->setFormatter(formatter);
        // Stands there until showPanel or a notification brings the real value.
        field->setFloatValue(1);
        field->setTag(index);
        getWindow()->addSubview(field);
        _valueFields.add(field);

        const ZKRef<ZKLabel> label = ZKNew<ZKLabel>();
        label->setFrame(getPlace(index, 70, 110));
        label->setTextAlignment(0);
        getWindow()->addSubview(label);
        _valueLabels.add(label);
    }

    const auto addPopUp = [this](float x) {
        ZKRef<ZKPopUpButton> popUp = ZKNew<ZKPopUpButton>();
        popUp->setFrame({x, 10, 160, 20});
        popUp->setResponder(this);
        getWindow()->addSubview(popUp);
        return popUp;
    };
    _algorithmPopUp = addPopUp(10);
    _secondPopUp = addPopUp(190);
    // Both pop-ups get an item for each algorithm, the second one with the bare number.
    for (int32_t index = 0; index < static_cast<int32_t>(std::size(algorithms)); ++index) {
        _algorithmPopUp->addItemWithTitle(ZKString::createWithCString(algorithms[index].title));
        _secondPopUp->addItemWithTitle(toText(index));
    }
    _algorithmPopUp->setActionName("SXTestParamsTakeAlgorithmIndexAction"_zk);
    _algorithmPopUp->setIntValue(2);
    _secondPopUp->setIntValue(1);
    // Reads the algorithm's pop-up, so its items and value have to be set before. Algorithm 2 has
    // no captions, and the labels start as 0 to 19.
    updateLabels();
    getWindow()->setFrameOrigin({50, 50});
}

void SXTestParamController::updateLabels() {
    // Clears the captions of the previous algorithm: going from 6 to 7, row 8 loses "0 = fixed
    // Wave" and shows 8 again.
    for (int32_t index = 0; index < valueCount; ++index)
        _valueLabels[index]->setTitle(toText(index));
    const int32_t algorithm = _algorithmPopUp->getIntValue();
    // A negative index can't be looked up; the labels keep their numbers.
    if (algorithm < 0)
        return;
    for (const Caption& caption : algorithms[algorithm].captions)
        _valueLabels[caption.index]->setTitle(ZKString::createWithCString(caption.text));
}

void SXTestParamController::showPanel() {
    if (!isWindowVisible())
        getWindow()->makeKeyAndOrderFront();
    showValues();
}

// -- Values

void SXTestParamController::showValues() {
    for (int32_t index = 0; index < valueCount; ++index)
        _valueFields[index]->setFloatValue(getValue(index));
}

void SXTestParamController::refreshValues() {
    if (isWindowVisible())
        showValues();
}

void SXTestParamController::handleNotification(ZKNotification* notification) {
    if (notification->getName()->isEqual(changeNotificationName()))
        refreshValues();
    else
        Inherited::handleNotification(notification);
}

void SXTestParamController::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    const int32_t index = action->getTag();
    if (name && name->isEqualToCString("SXTakeTestValueAction")) {
        SXSonopticApplication* application = SXSonopticApplication::getApplication();
        // The tag is an index into _valueFields, so it is checked before use; without an
        // application the edit goes nowhere.
        if (application && index >= 0 && index < valueCount)
            application->setTestParameter(index, _valueFields[index]->getFloatValue());
    } else if (name && name->isEqualToCString("SXTestParamsTakeAlgorithmIndexAction")) {
        // Changes the labels alone; no parameter is sent to the application.
        updateLabels();
    } else {
        Inherited::performAction(action);
    }
}
