// How actions find what they do, and those that choose the tool.

#include "Common/UserInterface/Views/Melody/SXZoroViewActions.h"
#include "Common/UserInterface/Views/Melody/SXPlayPositionLine.h"
#include "Common/UserInterface/Views/SXNoteTools.h"
#include "ZKFoundation/ZKFoundation.h"

// Finds what an action does by its name, in static tables built on first use and shared by all
// views. Performing and validating both ask the action tables first, then the commands, then the
// inherited class, so a name found early hides the same name further on. The tool rows are partly
// written out and partly made from the list of note tools.
const ZKActionTable<SXZoroView>& SXZoroView::getActions() {
    static const Actions actions = {&getToolActions(),      &getSoundActions(),     &getMarkerActions(),
                                    &getPlaceActions(),     &getSelectionActions(), &getPlayActions(),
                                    &getClipboardActions(), &getGroupActions()};
    return actions;
}

void SXZoroView::performAction(ZKAction* action) {
    ZKString* name = action->getName();
    if (name && getIgnoredActionNames()->containsObject(name))
        return;
    // Must come before the tables: ZKCopy with no notes selected fails its check, so it goes to
    // the inherited class.
    if (isForNextResponder(name))
        return Inherited::performAction(action);
    if (getActions().perform(this, action))
        return;
    if (getCommands().find(name))
        performActionWithValue(action, 0, nullptr);
    else if (name && name->hasPrefix("SXScrollToMarker"_zk))
        scrollToNumberedMarker(action);
    else
        Inherited::performAction(action);
}

/// What needs other notes than are selected here may mean something to the next one.
bool SXZoroView::isForNextResponder(ZKString* actionName) {
    static const Actions actionsOnNotes = {&getSelectionActions(), &getClipboardActions()};
    const Actions::Row* own = actionsOnNotes.find(actionName);
    // Tests first whether the row has a check at all; a row without one stays with this view.
    return own && own->isEnabled && !validateAction(actionName);
}

bool SXZoroView::validateAction(ZKString* actionName) {
    std::optional<bool> isEnabled = getActions().isEnabled(this, actionName);
    // An empty result means that no action table knows the name, while false is an answer and ends
    // the search.
    if (!isEnabled)
        isEnabled = getCommands().isEnabled(this, actionName);
    return isEnabled ? *isEnabled : Inherited::validateAction(actionName);
}

const ZKActionTable<SXZoroView>& SXZoroView::getToolActions() {
    static const Actions actions = [] {
        Actions made = getToolBoxActions();
        // Adds to a copy of the toolbox rows. A tool without an action name gets no row, and each
        // row keeps its own copy of the tool.
        for (const SXNoteTools::Tool& each : SXNoteTools::getAll())
            if (each.actionName)
                made.add({each.actionName, [tool = each.tool](SXZoroView& view, ZKAction* action) {
                              view.setTool(tool, action->getName());
                          }});
        return made;
    }();
    return actions;
}

const ZKActionTable<SXZoroView>& SXZoroView::getToolBoxActions() {
    static const Actions actions = {
        {"SXTogglePreviousToolAction",
         [](SXZoroView& view) {
             // Holds a reference of its own, so the name stays alive if setTool replaces the
             // member during the call.
             const ZKRef<ZKString> actionName = view._previousToolActionName;
             view.setTool(view._previousTool, actionName);
         }},
        {"ZKToolBoxWillOpen", [](SXZoroView& view) { view._playPositionLine->toolBoxWillOpen(); }},
        {"ZKToolBoxDidClose", [](SXZoroView& view) { view._playPositionLine->toolBoxDidClose(); }},
        {"SXShowPlayPositionAction", &SXZoroView::updatePlayPosition},
    };
    return actions;
}
