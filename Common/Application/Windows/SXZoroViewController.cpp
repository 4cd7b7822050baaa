/*
 * Runs the life of a window around its note view: becoming current, following edits, and closing
 * step by step. When the window comes to the front, it becomes the application's current
 * controller and gives the note view the keyboard. Changes in the view arrive in updateInspectors,
 * which updates the logic's buttons first and then the shown inspectors. Closing empties the view,
 * hands the current place on and takes the inspectors apart before the inherited part runs.
 * Questions about the arrangement go on to the document, and get null or false without one.
 */
#include "Common/Application/Windows/SXZoroViewController.h"

#include "Common/Application/Application/SXSonopticApplication.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Windows/SXZoroViewControllerLogic.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/UserInterface/Inspectors/SXInspector.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Controls/ZKPullDownButton.h"
#include "ZKUserInterface/Controls/ZKToolBoxView.h"
#include "ZKUserInterface/Views/ZKRootView.h"
#include "ZKUserInterface/Windows/ZKWindow.h"

ZK_DESCRIBE(SXZoroViewController);

namespace {

ZKNotificationCenter* getCenter() { return ZKNotificationCenter::getDefaultCenter(); }

} // namespace

// -- Life

void SXZoroViewController::initObject() {
    Inherited::initObject();
    _logic = SXZoroViewControllerLogic::logicForController(this);
    _viewControllers = ZKNew<ZKDictionary>();
}

void SXZoroViewController::releaseObjects() {
    getCenter()->removeObserver(this);
    if (_zoroView)
        getCenter()->removeObserver(_zoroView);
    // The logic's handler for a change of appearance asks for its controller, so it has to learn
    // that this one is going.
    if (_logic)
        _logic->forgetController();
    if (SXSonopticApplication* application = SXSonopticApplication::getApplication())
        application->controllerWillGo(this);
    Inherited::releaseObjects();
}

SXArrangementDocument* SXZoroViewController::getArrangementDocument() const {
    return ZKCast<SXArrangementDocument>(getDocument());
}

// -- The window

void SXZoroViewController::openWindow() { _zoroView->observePhrase(); }

void SXZoroViewController::setTitleWithDocumentName(ZKFilePath* path) { getWindow()->setDefaultTitle(path); }

// Panels that close with a song bring its window to the front once more.
void SXZoroViewController::windowDidBecomeMain() {
    // _hasLeft is set while the window closes, so a window brought forward once more does not take
    // the current place back from its heir.
    if (_zoroView && !_hasLeft) {
        SXSonopticApplication::getApplication()->setCurrentController(this);
        getWindow()->setDefaultFirstResponder(_zoroView);
        makeZoroViewFirstResponder();
        _zoroView->activate();
    }
    Inherited::windowDidBecomeMain();
}

void SXZoroViewController::resignCurrent() {
    if (_zoroView)
        _zoroView->deactivate();
}

void SXZoroViewController::makeZoroViewFirstResponder() {
    if (getWindow() && _zoroView)
        getWindow()->makeFirstResponder(_zoroView);
}

// From an editor the user comes back to the phrase as a whole, if that is open, and else to the window that is used
// next. That one is current at once: the mixer would go meanwhile, and come back with the keyboard. Another song that
// plays goes on.
void SXZoroViewController::leaveCurrentController() {
    SXSonopticApplication* application = SXSonopticApplication::getApplication();
    if (getArrangementDocument() != application->getCurrentDocument())
        return;
    const bool isEditor = _zoroView->getRepresentationMode() == ZTRepresentationView::EditorMode;
    // When showArrangementController answers false, the editor goes on to look for an heir like
    // other windows.
    if (isEditor && application->showArrangementController())
        return;
    const ZKWindow* heir = getWindow() ? getWindow()->findHeir() : nullptr;
    // An editor hands over even if it is not the current controller, another window only if it is.
    // Without an heir, or with one that has another kind of controller, the application is left
    // with null.
    if (isEditor || application->getCurrentController() == this)
        application->setCurrentController(heir ? ZKCast<SXZoroViewController>(heir->getWindowController()) : nullptr);
}

void SXZoroViewController::closeAndDetach() {
    // Holds the controller until the end of the method, whatever the steps below let go of.
    const ZKRef<ZKViewController> self = this;
    if (_zoroView) {
        _zoroView->removeAllRepresentations(); // the user may be asked, and go to other windows and back meanwhile
        // Set after the question to the user, so that the window can still become current while it
        // is open, and before the heir is chosen.
        _hasLeft = true;
        leaveCurrentController();
        getCenter()->removeObserver(_zoroView);
    }
    // Taking out the last one each time ends the loop, as getLast answers null for an empty list.
    while (ZKViewController* shown = _shownViewControllers.getLast()) {
        shown->removeViewFromSuperview();
        _shownViewControllers.remove(shown);
    }
    // The copy keeps the controllers at hand once the dictionary is empty. Nobody can then get one
    // from there whose responder chain is already broken.
    const ZKRef<ZKList> viewControllers = ZKList::createWithList(_viewControllers->getObjects());
    _viewControllers->removeAllObjects();
    for (ZKViewController* viewController : ZKEach<ZKViewController>(viewControllers))
        viewController->breakResponderChain();
    Inherited::closeAndDetach();
}

// -- What follows the phrase

void SXZoroViewController::updateInspectors(bool full) {
    ZKAssertNamed(_logic, "_logic != 0");
    _logic->updateControls(_zoroView, getArrangementDocument());
    // SXToggleScaleSnapAction reads this value in the logic to choose between scale and notes.
    if (ZKPullDownButton* pullDown = _logic->getScaleSnapPullDownButton())
        pullDown->setIntValue(_zoroView && _zoroView->isScaleSnapActive());
    // Goes through a copy, so an inspector that changes what is shown while it updates does not
    // disturb the loop.
    for (SXInspector* inspector : ZKEach<SXInspector>(ZKList::createWithList(_shownViewControllers)))
        inspector->updateFromSelection(full);
}

// -- For the note view

SXArrangement* SXZoroViewController::getArrangement() {
    const SXArrangementDocument* document = getArrangementDocument();
    return document ? document->getArrangement() : nullptr;
}

bool SXZoroViewController::isNoteAdaptionToTempoActive() {
    SXArrangementDocument* document = getArrangementDocument();
    return document && document->isNoteAdaptionToTempoActive();
}

void SXZoroViewController::setNoteAdaptionToTempoActive(bool isActive) {
    if (SXArrangementDocument* document = getArrangementDocument())
        document->setNoteAdaptionToTempoActive(isActive);
}

void SXZoroViewController::timeScaleDidChange() {
    if (SXArrangementDocument* document = getArrangementDocument())
        document->postTimeScaleChange();
}

void SXZoroViewController::openDefinitionEditorForNote(SXMelodyNote* note) {
    SXSonopticApplication::getApplication()->openDefinitionEditorForNote(note);
}
