/*
 * Checks the actions that SXRegisterActions puts into the shared action pool, and the rows of
 * commands behind SXGetCommandGroups. The fixture registers the actions before the body of each of
 * its tests, and the tests then look them up by name and compare keys, groups, number ranges and
 * release behaviour. The pool is shared by the process, so where several tests run in one process,
 * registering must bear being repeated.
 */
#include "Common/Application/Actions/SXActions.h"
#include "Common/Application/Actions/SXCommand.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Actions/ZKActionGroup.h"
#include "ZKUserInterface/Actions/ZKActionPool.h"
#include "ZKUserInterface/Actions/ZKActionRegistration.h"
#include "ZKUserInterface/Application/ZKEvent.h"

#include <gmock/gmock.h>

#include <map>
#include <set>

using namespace testing;

namespace {

class SXActionsTest : public Test {
protected:
    SXActionsTest() { SXRegisterActions(); }

    // Goes from the name to the registration and from there to its info without a check between,
    // so the action must be registered.
    float getNumber(const char* actionName, ZKString* key) {
        return ZKFloatFromObject(actions->getRegistrationForAction(ZKString::createWithCString(actionName))
                                     ->getInfo()
                                     ->getObjectForKey(key));
    }

    // Declared before actions, so that it is in place when that member is initialised and when the
    // constructor registers the actions.
    ZKPoolScope pool;
    ZKActionPool* actions = ZKActionPool::getSharedActionPool();
};

TEST_F(SXActionsTest, GivesEachKeyToOneAction) {
    std::map<std::string, std::string> actionsOfKeys;
    for (auto* registration : ZKEach<ZKActionRegistration>(actions->getRegistrations())) {
        const std::string name = registration->getActionName()->getUTF8String();
        // The lookup gives one registration for a name. Of two with the same name, at least one
        // would differ from it here.
        EXPECT_EQ(actions->getRegistrationForAction(registration->getActionName()), registration) << name << " twice";
        ZKEvent* key = registration->getKeyEvent();
        if (!key)
            continue;
        EXPECT_TRUE(ZKEvent::parseKeyDescription(registration->getKeyEquivalent()).isValid) << name;
        // emplace leaves an existing entry as it is and gives false, so a second action with the
        // same key fails under its own name.
        EXPECT_TRUE(actionsOfKeys.emplace(key->getStoredKeyDescription()->getUTF8String(), name).second) << name;
    }
    // Where the key is missing, the brackets insert an empty string, and the comparison fails
    // instead of throwing.
    EXPECT_EQ(actionsOfKeys["F6"], "SXSetNoteSeparationToolAction");
    EXPECT_EQ(actionsOfKeys["Alt-0"], "SXScrollToMarker10Action");
}

TEST_F(SXActionsTest, PutsGroupsIntoGroups) {
    ZKActionGroup* transport = actions->getGroupWithIdentifier("SXTransportActionGroup"_zk);
    ZKActionGroup* markers = actions->getGroupWithIdentifier("SXMarkersActionGroup"_zk);
    EXPECT_EQ(markers->getParent(), transport);
    EXPECT_TRUE(actions->getGroups()->containsObject(transport));
    // The pool's own list holds groups at the top. A group with a parent is reached by its
    // identifier or through that parent.
    EXPECT_FALSE(actions->getGroups()->containsObject(markers));
    const auto getGroupOf = [&](ZKString* actionName) {
        ZKActionRegistration* action = actions->getRegistrationForAction(actionName);
        // Only the list of the markers is looked at; whatever is not in it counts as transport.
        return markers->getRegistrations()->containsObject(action) ? markers : transport;
    };
    EXPECT_EQ(getGroupOf("SXCreateMarkerAction"_zk), markers);
    EXPECT_EQ(getGroupOf("SXStartPlayingAction"_zk), transport);
}

TEST_F(SXActionsTest, TellsControllersWhatAnActionTakes) {
    EXPECT_FLOAT_EQ(getNumber("ZKMixerSetTrackEQGainAction", "minValue"_zk), -18);
    EXPECT_FLOAT_EQ(getNumber("SXChangeTrackPitchAction", "maxValue"_zk), 23.625F);
    // The wheel has a limit of its own: 24 here, where the value itself ends at 23.625.
    EXPECT_FLOAT_EQ(getNumber("SXChangeTrackPitchAction", "maxWheelValue"_zk), 24);
    EXPECT_FLOAT_EQ(getNumber("SXChangeGlobalTempoAction", "maxWheelValue"_zk), 2);
    const struct {
        const char* action;
        bool hasValue, hasChannel, hasIndex, hasRange;
    } cases[] = {{"ZKMixerSetMasterVolumeAction", true, false, false, true},
                 {"ZKMixerSetTrackGainAction", true, true, false, true},
                 {"ZKMixerSetTrackAuxGainAction", true, true, true, true},
                 {"SXResetTrackPitchAction", false, true, false, false},
                 {"ZKMidiControllerSelectBankByIndexAction", false, false, true, false},
                 {"SXStartPlayingAction", false, false, false, false}};
    // A row is read in the order value, channel, index, range. An action without a number to set,
    // such as SXResetTrackPitchAction, still names its channel.
    for (const auto& [action, hasValue, hasChannel, hasIndex, hasRange] : cases) {
        ZKString* name = ZKString::createWithCString(action);
        EXPECT_EQ(actions->actionHasInfoForKey(name, "value"_zk), hasValue) << action;
        EXPECT_EQ(actions->actionHasInfoForKey(name, "channel"_zk), hasChannel) << action;
        EXPECT_EQ(actions->actionHasInfoForKey(name, "index"_zk), hasIndex) << action;
        EXPECT_EQ(actions->actionHasInfoForKey(name, "minValue"_zk), hasRange) << action;
    }
}

TEST_F(SXActionsTest, WindsWhileAKeyIsHeld) {
    EXPECT_TRUE(actions->isKeyReleaseSensitive("SXPerformFastForewindAction"_zk));
    EXPECT_TRUE(actions->isKeyReleaseSensitive("SXPerformFastRewindAction"_zk));
    EXPECT_FALSE(actions->isKeyReleaseSensitive("SXStartPlayingAction"_zk));
    EXPECT_FALSE(actions->isKeyReleaseSensitive("SXTogglePlayingAction"_zk)) << "a pad would play and stop at once";
}

TEST(SXCommandTest, HasOneRowForEachCommand) {
    // One set for all groups, so that a name may not come back in another group either. It holds
    // views, not copies, of the names.
    std::set<std::string_view> names;
    for (const SXCommandGroup& group : SXGetCommandGroups())
        for (const SXCommand& command : group.commands)
            EXPECT_TRUE(names.insert(command.name).second) << command.name;
}

} // namespace
