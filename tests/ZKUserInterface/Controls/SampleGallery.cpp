/*
 * Builds a window full of controls and keeps a text record of what they send. fill() makes two tab
 * pages with the same controls, the first enabled and the second disabled, and puts a split view
 * beside them. add() points each control at the gallery itself, so what the user does comes back
 * through act(). There the moves of a drag are held apart from the log, a new one replacing the
 * one before, until another phase or takeLog() brings in the last of them.
 */
#include "tests/ZKUserInterface/Controls/SampleGallery.h"

#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKButton.h"
#include "ZKUserInterface/Controls/ZKColorWell.h"
#include "ZKUserInterface/Controls/ZKComboBox.h"
#include "ZKUserInterface/Controls/ZKCustomCircularSlider.h"
#include "ZKUserInterface/Controls/ZKImageView.h"
#include "ZKUserInterface/Controls/ZKLabel.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKProgressBar.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Controls/ZKSlider.h"
#include "ZKUserInterface/Text/ZKTextView.h"
#include "ZKUserInterface/Views/ZKBoxView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"
#include "ZKUserInterface/Views/ZKSplitView.h"
#include "ZKUserInterface/Views/ZKTabView.h"
#include "ZKUserInterface/Views/ZKTabViewItem.h"
#include "tests/ZKUserInterface/Views/SampleViews.h"

// The name has to be the one that add() and the menu items set, since an action finds its method
// by this string.
ZK_DESCRIBE(SampleGallery).method<&SampleGallery::act>("act");

void SampleGallery::act(ZKAction* action) {
    ZKString* title = action->getTitle();
    const std::string message = (title ? title->getUTF8String() : "") + "=" +
                                std::to_string(static_cast<int>(action->getFloatValue() * 100)) + "; ";
    // A drag that starts at 10, moves over 12, 15 and 19 and ends at 20 is logged as 10, 19 and
    // 20: each move overwrites the one before, and the end puts the last move ahead of itself.
    if (action->getPhase() == ZKActionPhase::Continues)
        _lastMove = message;
    else
        _log += std::exchange(_lastMove, {}) + message;
    if (onAction)
        onAction();
}

void SampleGallery::fill(ZKWindow* window) {
    const ZKRef<ZKTabView> tabs = ZKNew<ZKTabView>();
    tabs->setFrame({10, 10, 340, 380});
    window->addSubview(tabs);
    for (const char* title : {"Sounds", "Editor"}) {
        const ZKRef<ZKTabViewItem> item = ZKNew<ZKTabViewItem>();
        item->setTitle(ZKString::createWithCString(title));
        item->setView(ZKNew<ZKView>());
        // The count of the items is the index after the last one, so the pages keep the order of
        // the titles.
        tabs->insertItemAtIndex(item, tabs->getItems()->getCount());
    }
    // A plain pointer that holds no reference: it is good only as long as the view itself is kept.
    firstPage = tabs->getItems()->getObjectAtIndex<ZKTabViewItem>(0)->getView();
    addControls(firstPage, true);
    addControls(tabs->getItems()->getObjectAtIndex<ZKTabViewItem>(1)->getView(), false);
    tabs->selectItemAtIndex(0);
    addSplitView(window);
}

template <class Control>
ZKRef<Control> SampleGallery::add(ZKView* page, ZKRect frame, const char* title) {
    ZKRef<Control> control = ZKNew<Control>();
    control->setFrame(frame);
    // Without a title the control keeps its own, but the call is still compiled, so each Control
    // needs a setTitle().
    if (title)
        control->setTitle(ZKString::createWithCString(title));
    control->setActionName("act"_zk);
    control->setResponder(this);
    page->addSubview(control);
    return control;
}

void SampleGallery::addControls(ZKView* page, bool isEnabled) {
    add<ZKLabel>(page, {10, 10, 60, 16}, "Tempo:");
    add<ZKTextField>(page, {80, 8, 90, 18}, "96.00 bpm");
    add<ZKComboBox>(page, {180, 8, 130, 18}, "Slow Air")
        ->setItemTitles(ZKList::createWithObjects("Slow Air"_zk, "Rolling Bass"_zk));
    add<ZKButton>(page, {10, 36, 60, 16}, "Setup");
    add<ZKSwitchButton>(page, {80, 36, 90, 16}, "Pitch Bend")->setIntValue(1);
    add<ZKRadioButton>(page, {180, 36, 90, 16}, "Seconds");
    const auto popUp = add<ZKPopUpButton>(page, {10, 62, 90, 16});
    popUp->setItemTitles(ZKList::createWithObjects("Map Scale"_zk, "Transpose"_zk));
    popUp->selectItemAtIndex(0);
    const ZKRef<ZKMenu> menu = ZKNew<ZKMenu>();
    menu->addItemWithTitle("Load"_zk, "act"_zk)->setResponder(this);
    menu->addItemWithTitle("Save"_zk, "act"_zk)->setResponder(this);
    add<ZKPullDownButton>(page, {110, 62, 60, 16}, "File")->setMenu(menu);
    add<ZKColorWell>(page, {180, 62, 40, 16})->setColor(ZKColor::colorWithRGB(0.2F, 0.7F, 0.5F));
    add<ZKSlider>(page, {10, 90, 160, 16})->setFloatValue(0.6F);
    add<ZKCustomCircularSlider>(page, {180, 86, 32, 32})->setFloatValue(0.7F);
    add<ZKProgressBar>(page, {10, 116, 160, 12})->setFloatValue(0.4F);
    add<ZKScroller>(page, {10, 136, 160, 16})->setFloatValue(0.3F);
    const auto picture = add<ZKImageView>(page, {230, 90, 80, 60});
    picture->setBorderStyle(1);
    picture->setDropEnabled(true);
    // Up to here the page holds nothing but what add() made, so the cast to a control fits. The
    // notes come after the loop, and their text stays editable on the disabled page too.
    for (ZKControl* control : ZKEach<ZKControl>(page->getSubviews()))
        control->setIsEnabled(isEnabled);
    addNotes(page);
}

void SampleGallery::addNotes(ZKView* page) {
    const ZKRef<ZKBoxView> box = ZKNew<ZKBoxView>();
    box->setFrame({10, 160, 300, 180});
    box->setTitle("Notes"_zk);
    page->addSubview(box);
    const ZKRef<ZKScrollView> scrollView = ZKNew<ZKScrollView>();
    scrollView->setFrame({10, 20, 280, 150});
    scrollView->setHasVerticalScroller(true);
    const ZKRef<ZKTextView> text = ZKNew<ZKTextView>();
    text->setFrame({0, 0, 260, 150});
    text->setForegroundColor(ZKAppearance::getCurrentAppearance()->getBlackColor());
    text->setEditable(true);
    text->setSelectable(true);
    text->setString(ZKString::createWithUTF8String("Phrases follow the song.\nÄnderungen, naïveté, 音楽 and 🎻."));
    scrollView->setDocumentView(text);
    box->addSubview(scrollView);
}

void SampleGallery::addSplitView(ZKWindow* window) {
    const ZKRef<ZKSplitView> split = ZKNew<ZKSplitView>();
    split->setFrame({360, 10, 250, 380});
    window->addSubview(split);
    // Both panes begin at the same place, and adjustSubviews() lays them out once both are in.
    // Their two heights of 184 leave 12 of the 380.
    for (const bool isFirst : {true, false}) {
        const ZKRef<ZKBoxView> pane = ZKNew<ZKBoxView>();
        pane->setFrame({0, 0, 250, 184});
        split->addItem(pane, 50, 50, 1000, 1000, true, isFirst, 0);
    }
    split->adjustSubviews();
}
