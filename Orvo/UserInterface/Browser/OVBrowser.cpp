/*
 * Shows soundbanks, folders and phrases in columns and keeps the state of the controls around
 * them. Actions change the display mode or the play mode. Cells are drawn from a shared prototype,
 * which willDisplayCellForItem() fills anew for each row with the mode, the selection and whether
 * the phrase is sounding. The voice that plays is reached through the panel's controller, so it
 * has to be stopped before the controller is let go. awakeFromCoder() starts observing
 * notifications, and releaseObjects() ends it.
 */
#include "Orvo/UserInterface/Browser/OVBrowser.h"

#include "Common/Model/Time/ZTToneScaleCatalogue.h"
#include "Orvo/Engine/OVAuxVoice.h"
#include "Orvo/Engine/OVSoundbank.h"
#include "Orvo/Engine/OVSoundbankRegistry.h"
#include "Orvo/UserInterface/Browser/OVBrowserDataField.h"
#include "Orvo/UserInterface/Panel/OVProcessorController.h"
#include "ZKFoundation/System/ZKNotificationTable.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKAppearance.h"
#include "ZKUserInterface/Application/ZKAction.h"
#include "ZKUserInterface/Controls/ZKControlMatrix.h"
#include "ZKUserInterface/Controls/ZKPopUpButton.h"
#include "ZKUserInterface/Controls/ZKScroller.h"
#include "ZKUserInterface/Graphics/ZKGraphicsContext.h"
#include "ZKUserInterface/Tables/ZKTableView.h"
#include "ZKUserInterface/Views/ZKClipView.h"
#include "ZKUserInterface/Views/ZKScrollView.h"

#include <cmath>

// The browser as a view. What it plays stands in a source of its own.

ZK_DESCRIBE(OVBrowser)
    .toOne<&OVBrowser::_toneScalePopUp>("_toneScalePopUp", "ZKPopUpButton")
    .toOne<&OVBrowser::_toneKeyField>("_toneKeyField", "ZKControl")
    .toOne<&OVBrowser::_scaleSyncMatrix>("_scaleSyncMatrix", "ZKControlMatrix")
    .toOne<&OVBrowser::_scaleSyncPopUp>("_scaleSyncPopUp", "ZKPopUpButton")
    .toOne<&OVBrowser::_scaleSyncButton>("_scaleSyncButton", "ZKSwitchButton")
    .toOne<&OVBrowser::_playModePopUp>("_playModePopUp", "ZKPopUpButton")
    .toOne<&OVBrowser::_processorController>("_processorController", "OVProcessorController")
    .transient()
    .method<&OVBrowser::takeScaleAutosync>("takeScaleAutosync")
    .method<&OVBrowser::takeScaleMode>("takeScaleMode")
    .method<&OVBrowser::takeScale>("takeScale")
    .method<&OVBrowser::takeKey>("takeKey");

namespace {

/// Without an effect yet.
bool isFolderAction(ZKString* name) {
    return name->isEqual("OVCreateArchiveAction"_zk) ||
           name->isEqual("OVApplyDefaultFormantShiftForTranspositionsAction"_zk);
}

/// The display mode that the action chooses, or -1.
int32_t findDisplayMode(ZKString* actionName) {
    // None is -1 and not 0, because 0 is already the mode Titles.
    if (actionName->isEqual("OVShowTitlesAction"_zk))
        return OVBrowser::Titles;
    if (actionName->isEqual("OVShowWaveformAction"_zk))
        return OVBrowser::Waveforms;
    return actionName->isEqual("OVShowWavenotesAction"_zk) ? OVBrowser::Notes : -1;
}

} // namespace

// -- Life

// Autosync is on, and maps phrases to the scale.
void OVBrowser::awakeFromCoder(ZKCoder* coder) {
    Inherited::awakeFromCoder(coder);
    // Ended in releaseObjects(): the notification centre must not call a browser that has gone.
    getNotifications().observe(this);
    if (_toneScalePopUp) {
        // The items from the document make way for the catalogue's scales, in the catalogue's
        // order. getChosenScale() relies on this: it takes the index in the menu as the index in
        // the catalogue.
        _toneScalePopUp->removeAllItems();
        for (ZTToneScale* scale : ZKEach<ZTToneScale>(ZTToneScaleCatalogue::getSharedCatalogue()->getScaleTemplates()))
            _toneScalePopUp->addItemWithTitle(scale->getScaleName());
        _toneScalePopUp->setIntValue(0);
    }
    // Each of these controls may be missing from the document, and null ones are passed over.
    for (ZKControl* control : std::initializer_list<ZKControl*>{_scaleSyncButton, _scaleSyncMatrix, _scaleSyncPopUp})
        if (control)
            control->setIntValue(1);
    if (_toneKeyField)
        _toneKeyField->setStringValue("C"_zk);
    // The menu follows the member here. Later, takePlayMode goes the other way.
    if (_playModePopUp)
        _playModePopUp->setIntValue(_playMode);
}

void OVBrowser::releaseObjects() {
    ZKNotificationCenter::getDefaultCenter()->removeObserver(this);
    Inherited::releaseObjects();
}

// Without a panel nobody could stop what is heard.
void OVBrowser::setProcessorController(OVProcessorController* controller) {
    // Setting the same controller again must not interrupt what is heard.
    if (controller == _processorController)
        return;
    // Before the assignment below, since the voice is found through the old controller.
    if (OVAuxVoice* voice = getAuditionVoice(); voice && voice->isSounding())
        voice->stopAudition();
    _processorController = controller;
}

void OVBrowser::breakResponderChain() {
    // Ahead of the inherited work, while the panel can still be asked for its voice.
    setProcessorController(nullptr);
    Inherited::breakResponderChain();
}

// -- Actions

void OVBrowser::performAction(ZKAction* action) {
    // An action without a name is compared as an empty string, so that the tests below need no
    // check for null.
    ZKString* name = action->getName() ? action->getName() : ""_zk;
    if (name->isEqual("takePlayMode"_zk))
        _playMode = _playModePopUp ? _playModePopUp->getIntValue() : _playMode;
    else if (const int32_t mode = findDisplayMode(name); mode != -1)
        setDisplayMode(mode);
    else if (!isFolderAction(name))
        Inherited::performAction(action);
}

bool OVBrowser::validateAction(ZKString* actionName) {
    if (findDisplayMode(actionName) != -1)
        return true;
    if (!isFolderAction(actionName))
        return Inherited::validateAction(actionName);
    // These actions are for folders: with nothing selected, or with a file, they are disabled.
    auto* path = ZKCast<ZKFilePath>(getSelectedItem());
    return path && path->isDirectory();
}

// -- Items

ZKFilePath* OVBrowser::getNextItem(ZKFilePath* path) {
    ZKList* items = getLastColumn() ? getLastColumn()->getChildren() : nullptr;
    // Without a column, without a path, or for a path that is not in the last column, the index is
    // -1 and the answer null. Of five items, the one at index 3 leads to index 4, and the one at
    // index 4 to null.
    const int32_t index = items && path ? items->getIndexOfObject(path) : -1;
    return index != -1 && index + 1 < items->getCount() ? items->getObjectAtIndex<ZKFilePath>(index + 1) : nullptr;
}

// From the soundbank on.
void OVBrowser::revealPhrase(ZKFilePath* path, ZKString* soundbankIdentifier) {
    // Climbs from the phrase to the top and puts each directory in front, so the list runs from
    // the top down, as the columns do. From a/b/c come a, a/b and a/b/c.
    const ZKRef<ZKList> items = ZKNew<ZKList>();
    for (ZKFilePath* item = path; item; item = item->getDirectory()) {
        ZKString* posixPath = item->getPosixPath();
        if (!posixPath || posixPath->getLength() == 0)
            break;
        items->insertObjectAtIndex(item, 0);
    }
    OVSoundbank* soundbank =
        soundbankIdentifier ? OVSoundbankRegistry::getSharedRegistry()->getSoundbankWithIdentifier(soundbankIdentifier)
                            : nullptr;
    // The topmost entry gives way to the soundbank itself, the item that the first column shows.
    // If it isn't found, the path is set with the plain directory in its place.
    if (soundbank && items->getCount() > 0)
        items->setObjectAtIndex(soundbank, 0);
    else
        ZKLog("Bank %s not found", soundbankIdentifier ? soundbankIdentifier : ""_zk);
    setPath(items);
}

// The soundbank may have been made anew since somebody has looked into it.
void OVBrowser::addColumnForItem(ZKObject* item) {
    // First, so that the inherited method asks for the children again and doesn't show those it
    // remembers.
    forgetChildrenOfItem(item);
    Inherited::addColumnForItem(item);
}

// -- What it looks like

ZKControl* OVBrowser::getDataFieldPrototype() {
    // One cell for all browsers, made at the first call and kept until the process ends.
    // ownsCell() compares senders with it.
    static OVBrowserDataField* const prototype = ZKNew<OVBrowserDataField>().detach();
    return prototype;
}

void OVBrowser::setDisplayMode(int32_t mode) {
    // Stores the new mode and compares the old one with it, so that choosing the same mode again
    // costs no reload.
    if (std::exchange(_displayMode, mode) == mode)
        return;
    setNeedsDisplay();
    for (ZKBrowserColumn* column : ZKEach<ZKBrowserColumn>(getColumns()))
        column->reloadData(); // phrases have other titles now
}

void OVBrowser::willDisplayCellForItem(ZKObject* item, ZKControl* cell, ZKBrowserColumn* column) {
    auto* path = ZKCast<ZKFilePath>(item);
    if (auto* field = ZKCast<OVBrowserDataField>(cell)) {
        field->setDisplayMode(_displayMode); // other browsers draw with it, too
        // An empty row has a null item, which would otherwise equal the null of an empty
        // selection.
        field->setSelected(item && item == getSelectedItem());
        // How far the table is scrolled to the right, which is the width that the row has lost on
        // its left.
        field->setHiddenWidth(column->getTableView()->getVisibleRect().x);
        field->setAuditioned(path && isAuditioned(path));
    }
    Inherited::willDisplayCellForItem(path, cell, column);
}

// The last column has more room, for the phrases.
void OVBrowser::tile() {
    for (ZKBrowserColumn* column : ZKEach<ZKBrowserColumn>(getColumns())) {
        const float width = getDefaultColumnSize().width;
        // Whole units only: from a default width of 125 the last column gets 187, not 187.5. The
        // widths are set before the inherited tiling places the columns.
        column->setWidth(column == getLastColumn() ? std::floor(1.5f * width) : width);
    }
    Inherited::tile();
}

// Behind the columns: a scroller that has nothing to scroll is seen as well.
void OVBrowser::drawRect(ZKRect) {
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    for (ZKBrowserColumn* column : ZKEach<ZKBrowserColumn>(getColumns())) {
        ZKScroller* scroller = column->getScrollView()->getVerticalScroller();
        // A scroller that is cut off at the side is left out: drawn at its full width, it would
        // reach beyond its column's visible part.
        if (!scroller || scroller->getBounds().width > scroller->getVisibleRect().width)
            continue;
        const ZKRect bounds = scroller->getBounds();
        // The scroller's bounds are in its own coordinates, while the drawing happens in the
        // browser's.
        const ZKPoint origin = convertPointFromView({bounds.x, bounds.y}, scroller);
        getAppearance()->drawControl(context, ZKAppearance::VerticalScroller,
                                     {origin.x, origin.y, bounds.width, bounds.height}, 0, 0, true, 0, false);
    }
}

// A line between columns.
void OVBrowser::drawSubviewsInRect(ZKRect rect) {
    // The columns come first, so that the lines lie on top of them.
    Inherited::drawSubviewsInRect(rect);
    const ZKRef<ZKGraphicsContext> context = ZKGraphicsContext::getCurrentContext();
    context->setColor(getAppearance()->getColorForKey("browserGidColor"_zk));
    for (ZKBrowserColumn* column : ZKEach<ZKBrowserColumn>(getColumns())) {
        const ZKRect frame = column->getScrollView()->getVisibleRect();
        const ZKRect bounds = column->getScrollView()->getBounds();
        // The line takes the last unit inside the column: at a width of 160 it stands at 159.
        const ZKPoint end = convertPointFromView({bounds.width - 1, frame.y}, column->getScrollView());
        // Only where the column's right edge is in sight. At a width of 160, a visible part from
        // 40 to 160 gets its line, and one from 0 to 100 gets none.
        if (column != getLastColumn() && frame.x + frame.width == bounds.width)
            context->fillRect({end.x, end.y, 1, frame.height});
    }
}

// What lies beside a row's text reaches over its edges.
void OVBrowser::passInvalidRectUp(ZKView* child, ZKRect rect, bool isCoveredByOpaque) {
    constexpr float margin = 20;
    // A rect 24 high is grown, while one of 16, or of exactly 20, goes up as it came.
    Inherited::passInvalidRectUp(child, rect.height > margin ? ZKGrowRect(rect, margin) : rect, isCoveredByOpaque);
}
