/*
 * Passes on the verdicts of the shared state table through a method described to the runtime,
 * where UI documents can find it by name.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklistObjectPool.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklistState.h"
#include "ZKFoundation/ZKFoundation.h"

ZK_DESCRIBE(ZKBetaChecklistObjectPool)
    .toMany<&ZKBetaChecklistObjectPool::_states>("_states", "ZKBetaChecklistState")
    .method<&ZKBetaChecklistObjectPool::getStates>("getStates");

ZKList* ZKBetaChecklistObjectPool::getStates() { return ZKBetaChecklistState::getStateTable()->getObjects(); }
