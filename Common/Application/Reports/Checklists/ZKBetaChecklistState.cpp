/*
 * Makes the verdicts and holds them in one table, built at the first request and shared from then
 * on. Lines refer to these same objects, so changing one would change it for all of them.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistState.h"

#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKBetaChecklistState)
    .field<&ZKBetaChecklistState::_title>("_title")
    .field<&ZKBetaChecklistState::_needsBugReport>("_needsBugReport");

ZKBetaChecklistState* ZKBetaChecklistState::createWithTitle(ZKString* title, bool needsBugReport) {
    ZKRef<ZKBetaChecklistState> state = ZKNew<ZKBetaChecklistState>();
    state->setTitle(title);
    state->setNeedsBugReport(needsBugReport);
    return state.autorelease();
}

ZKDictionary* ZKBetaChecklistState::getStateTable() {
    static ZKDictionary* const table = [] {
        ZKRef<ZKDictionary> states = ZKNew<ZKDictionary>();
        const auto add = [&states](const char* name, bool needsBugReport) {
            ZKString* title = ZKLocalizedString(name, "BetaForm");
            // The title is also the key, so the text picked leads straight to its verdict.
            states->setObjectForKey(createWithTitle(title, needsBugReport), title);
        };
        add("ok", false);
        add("cosmetic", true);
        add("malfunction", true);
        add("crash", true);
        // Here they differ: the user picks "not set", and the verdict has an empty title.
        states->setObjectForKey(createWithTitle(ZKString::getEmptyString(), true),
                                ZKLocalizedString("not set", "BetaForm"));
        // Gives up the reference without releasing it, so that the table outlives this function.
        return states.detach();
    }();
    return table;
}
