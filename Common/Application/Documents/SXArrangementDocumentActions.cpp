#include "Common/Application/Application/SXCurrentWork.h"
#include "Common/Application/Documents/SXArrangementDocument.h"
#include "Common/Application/Documents/SXInsertTrackController.h"
#include "Common/Application/Export/SXExportPanel.h"
#include "Common/Application/Windows/SXArrangementController.h"
#include "Common/Application/Windows/SXEditorController.h"
#include "Common/Model/Arrangements/SXArrangement.h"
#include "Common/Model/Arrangements/SXTrack.h"
#include "Common/Model/Melody/SXMelody.h"
#include "Common/Model/SXModelServices.h"
#include "Common/UserInterface/Views/Melody/SXZoroView.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKAction.h"

#include <algorithm>

namespace {

SXTrack* getTrackOfMelody(const SXMelody* melody) {
    SXMelodyTrack* track = melody ? melody->getTrack() : nullptr;
    return track ? ZKCast<SXTrack>(track->getTrackObject()) : nullptr;
}

bool always(SXArrangement*) { return true; }

bool hasRoomForMelody(SXArrangement* arrangement) {
    return arrangement->getNumberOfTracksWithNotes() < SXModelServices::get()->getMaximumTrackCount();
}

bool hasRoomForTrack(SXArrangement* arrangement) {
    return arrangement->getTracks()->getCount() < SXModelServices::get()->getMaximumTrackCount();
}

bool canRemoveTrack(SXArrangement* arrangement) {
    return arrangement->getTracks()->getCount() > 1 && SXCurrentWork::get()->getCurrentMelody();
}

} // namespace

struct SXArrangementDocument::NamedAction {
    const char* name;
    void (*perform)(SXArrangementDocument& document);
    bool (*isValid)(SXArrangement* arrangement);
};

const SXArrangementDocument::NamedAction* SXArrangementDocument::findAction(ZKString* name) {
    using Document = SXArrangementDocument;
    static constexpr NamedAction actions[] = {
        {"SXAddMelodyAction", [](Document& document) { document.chooseMelodies(); }, hasRoomForMelody},
        {"SXExportDocumentAction", [](Document& document) { document.exportArrangement(SXExportPanel::UserChooses); },
         always},
        {"SXExportAudioAction", [](Document& document) { document.exportArrangement(SXExportPanel::Audio); }, always},
        {"SXExportMidiAction", [](Document& document) { document.exportArrangement(SXExportPanel::Midi); }, always},
        {"SXAddTrackAction", [](Document& document) { document.insertTracks(); }, hasRoomForTrack},
        {"SXRemoveTrackAction", [](Document& document) { document.removeCurrentTrack(); }, canRemoveTrack},
        {"SXShowArrangementWindowAction", [](Document& document) { document.showArrangementWindow(); }, always},
        {"SXShowEditorWindowAction", [](Document& document) { document.showEditorWindow(); }, always},
    };
    const auto* found = std::ranges::find_if(
        actions, [name](const NamedAction& action) { return name && name->isEqualToCString(action.name); });
    return found == std::end(actions) ? nullptr : found;
}

void SXArrangementDocument::performAction(ZKAction* action) {
    if (const NamedAction* named = findAction(action->getName()))
        named->perform(*this);
    else
        Inherited::performAction(action);
}

bool SXArrangementDocument::validateAction(ZKString* actionName) {
    const NamedAction* named = findAction(actionName);
    return named ? named->isValid(_arrangement) : Inherited::validateAction(actionName);
}

void SXArrangementDocument::nameEdit(const char* name, const char* table) {
    if (ZKUndoManager* undoManager = getUndoManager())
        undoManager->setActionName(ZKLocalizedString(name, table));
}

void SXArrangementDocument::chooseMelodies() {
    showArrangementWindow();
    importSoundFilesWithPanel();
    nameEdit("Adding Melody", "Arrangement");
}

void SXArrangementDocument::exportArrangement(int32_t kind) {
    SXExportPanel* panel = SXExportPanel::getSharedPanel();
    if (kind != SXExportPanel::Midi)
        panel->setIsFirstExport(!std::exchange(_hasExported, true));
    panel->runPanel(kind, _arrangement);
}

void SXArrangementDocument::insertTracks() {
    const ZKRef<SXTrack> track = getTrackOfMelody(SXCurrentWork::get()->getCurrentMelody());
    showArrangementWindow();
    SXInsertTrackController::getSharedController()->runInsertTracks(_arrangement, track);
}

void SXArrangementDocument::removeCurrentTrack() {
    const SXCurrentWork* work = SXCurrentWork::get();
    const ZKRef<SXZoroView> view = work->getCurrentZoroView();
    const ZKRef<SXMelody> melody = work->getCurrentMelody();
    const ZKRef<SXTrack> track = getTrackOfMelody(melody);
    if (!view || !track || _arrangement->getTracks()->getCount() <= 1)
        return;
    showArrangementWindow();
    if (melody->getMelodyNotes()->getCount() > 0 &&
        ask("Remove Track", formatText("Remove the Track and Delete its Content?"), "Remove", "Cancel") != 0)
        return;
    view->setCurrentRepresentation(nullptr);
    const SXArrangementController* controller = getArrangementController();
    SXZoroView* arrangementView = controller ? controller->getZoroView() : nullptr;
    if (arrangementView && arrangementView != view)
        arrangementView->setCurrentRepresentation(nullptr);
    _arrangement->removeTrack(track);
    nameEdit("Removing Track", "Arrangement");
}

void SXArrangementDocument::showEditorWindow() {
    SXEditorController* controller = getEditorController();
    if (!controller) {
        SXMelody* melody = SXCurrentWork::get()->getCurrentMelody();
        controller = createEditorController(melody ? ZKList::createWithObjects(melody) : nullptr);
    }
    controller->showWindow();
}
