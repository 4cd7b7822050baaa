/*
 * Sends a recording problem as a notification and folds the user infos of several such
 * notifications into one text. post() packs the strings into a dictionary; describe() groups those
 * dictionaries by equal sharedMessage and gives each group one paragraph. A problem without a
 * sharedMessage is a group of its own.
 */
#include "ZKAudio/SoundFiles/ZKRecordingProblem.h"

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Collections/ZKList.h"
#include "ZKFoundation/System/ZKNotificationCenter.h"
#include "ZKFoundation/Text/ZKString.h"

#include <algorithm>
#include <vector>

ZKString* ZKRecordingProblem::getNotificationName() { return "ZKSoundFileRecordingProblemNotification"_zk; }

void ZKRecordingProblem::post(ZKObject* sender) const {
    ZKDictionary* userInfo = ZKDictionary::createWithObjectsAndKeys(message, "message"_zk);
    const auto add = [userInfo](ZKString* text, ZKString* key) {
        // A null name or detail goes in as an empty string, so describeKind can use both
        // unchecked.
        userInfo->setObjectForKey(text ? text : ZKString::getEmptyString(), key);
    };
    if (sharedMessage) {
        add(sharedMessage, "sharedMessage"_zk);
        add(name, "name"_zk);
        add(detail, "detail"_zk);
    }
    ZKNotificationCenter::getDefaultCenter()->postNotification(getNotificationName(), sender, userInfo, ZKPostWhenIdle);
}

namespace {

ZKString* getText(ZKDictionary* problem, ZKString* key) { return problem->getObjectForKey<ZKString>(key); }

bool isOfSameKind(ZKDictionary* problem, ZKDictionary* other) {
    ZKString* sharedMessage = getText(problem, "sharedMessage"_zk);
    return sharedMessage && sharedMessage->isEqual(getText(other, "sharedMessage"_zk));
}

ZKString* describeKind(const std::vector<ZKDictionary*>& problems) {
    // A lone problem is told in its own message. Those without a sharedMessage always end here, so
    // the lines below can count on the shared keys.
    if (problems.size() == 1)
        return getText(problems.front(), "message"_zk);
    const ZKRef<ZKList> names = ZKNew<ZKList>();
    for (ZKDictionary* problem : problems)
        names->addObject(getText(problem, "name"_zk));
    // The shared message is itself the format and gets one argument: "No room for %@" with the
    // names A and B becomes "No room for A, B".
    ZKString* text = ZKString::createWithFormatString(getText(problems.front(), "sharedMessage"_zk),
                                                      ZKString::createByJoiningComponents(names, ", "_zk));
    ZKString* detail = getText(problems.front(), "detail"_zk);
    return detail->getLength() > 0 ? ZKString::createWithFormat("%@\n\n%@", text, detail) : text;
}

} // namespace

ZKString* ZKRecordingProblem::describe(ZKList* problems) {
    std::vector<std::vector<ZKDictionary*>> kinds;
    for (ZKDictionary* problem : ZKEach<ZKDictionary>(problems)) {
        // Comparing with the first of each group is enough, as all in it have the same shared
        // message. Groups and their members keep the order of the list, so the detail shown is
        // that of the earliest problem.
        const auto kind =
            std::ranges::find_if(kinds, [&](const auto& others) { return isOfSameKind(problem, others.front()); });
        (kind == kinds.end() ? kinds.emplace_back() : *kind).push_back(problem);
    }
    const ZKRef<ZKList> texts = ZKNew<ZKList>();
    for (const auto& kind : kinds)
        texts->addObject(describeKind(kind));
    return ZKString::createByJoiningComponents(texts, "\n\n"_zk);
}
