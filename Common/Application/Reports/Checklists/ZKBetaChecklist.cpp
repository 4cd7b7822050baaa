/*
 * Holds a checklist as a tree of items under one root chapter, along with a description of the
 * system, the application and its preferences at the time of testing. A new checklist takes its
 * names and its tree from a template. Owners point back up the tree; setRootChapter keeps the link
 * to the root right, and restoreOwners rebuilds the links below it and rejects whatever is no
 * proper tree.
 */
#include "Common/Application/Reports/Checklists/ZKBetaChecklist.h"

#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapter.h"
#include "Common/Application/Reports/Checklists/ZKBetaChecklistChapterTemplate.h"
#include "Common/Application/Reports/ZKBetaChecklistEnvironment.h"
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKApplication.h"

#include <unordered_set>
#include <vector>

ZK_DESCRIBE(ZKBetaChecklist)
    .toOne<&ZKBetaChecklist::_rootChapter>("_rootChapter", "ZKBetaChecklistChapter")
    .field<&ZKBetaChecklist::_systemDescription>("_systemDescription")
    .field<&ZKBetaChecklist::_appData>("_appData")
    .field<&ZKBetaChecklist::_preferences>("_preferences")
    .field<&ZKBetaChecklist::_fileName>("_fileName")
    .field<&ZKBetaChecklist::_defaultFileName>("_defaultFileName")
    .field<&ZKBetaChecklist::_prefIdentMac>("_prefIdentMac")
    .field<&ZKBetaChecklist::_prefIdentWin>("_prefIdentWin");

void ZKBetaChecklist::initObject() {
    Inherited::initObject();
    updateSystemDescription();
    updateApplicationData();
}

void ZKBetaChecklist::releaseObjects() {
    // Goes through the setter, so that a chapter which outlives the checklist does not keep
    // pointing to it as its owner.
    setRootChapter(nullptr);
    Inherited::releaseObjects();
}

void ZKBetaChecklist::initWithTemplate(ZKBetaChecklistChapterTemplate* checklistTemplate) {
    for (ZKString* key : {"defaultFileName"_zk, "prefIdentMac"_zk, "prefIdentWin"_zk})
        setValueForKey(checklistTemplate->getValueForKey(key), key);
    setRootChapter(ZKBetaChecklistChapter::createWithTemplate(checklistTemplate));
}

// -- The tree

void ZKBetaChecklist::setRootChapter(ZKBetaChecklistChapter* chapter) {
    // A chapter that has passed to another owner meanwhile keeps that one.
    if (_rootChapter && _rootChapter->getOwner() == this)
        _rootChapter->setOwner(nullptr);
    _rootChapter = chapter;
    if (chapter)
        chapter->setOwner(this);
}

bool ZKBetaChecklist::restoreOwners() {
    // Items down to depth 100 are accepted, with the root at 0. A subitem of an item at depth 100
    // makes the result false.
    constexpr int deepestNesting = 100;
    if (!_rootChapter)
        return false;
    _rootChapter->setOwner(this);
    struct Place {
        ZKRef<ZKBetaChecklistItem> item;
        int depth;
    };
    std::vector<Place> places{{_rootChapter, 0}};
    std::unordered_set<const ZKObject*> known{_rootChapter.get()};
    bool isTree = true;
    for (size_t index = 0; index < places.size(); ++index) {
        // A copy, not a reference into the vector: push_back below may move the elements.
        const Place place = places[index];
        place.item->restoreOwners();
        for (ZKBetaChecklistItem* subitem : ZKEach<ZKBetaChecklistItem>(place.item->getSubitems())) {
            // An item met twice has two parents or lies on a circle. It is not queued again, so
            // the walk ends even then.
            const bool isNew = known.insert(subitem).second;
            isTree = isTree && isNew && place.depth < deepestNesting;
            if (isNew)
                places.push_back({subitem, place.depth + 1});
        }
    }
    // One bad link costs all items their subitems, including the root. The references in places
    // keep the items alive while the links are cut.
    if (!isTree)
        for (const Place& place : places)
            place.item->setSubitems(ZKSharedList()); // circles would keep themselves alive
    return isTree;
}

// -- What was tested, and with what

void ZKBetaChecklist::updateSystemDescription() {
    _systemDescription = ZKBetaChecklistEnvironment::getSharedEnvironment()->getEnvironmentDescription();
}

void ZKBetaChecklist::updateApplicationData() {
    ZKApplication* application = ZKApplication::getApplication();
    _appData = application ? application->getInfoDictionaryDescription() : nullptr;
    _preferences = getTestedPreferences();
    // The application's own preferences stand in when those under _prefIdentWin are not named or
    // cannot be read.
    if (!_preferences && application)
        _preferences = application->getPreferencesDescription();
}

ZKString* ZKBetaChecklist::getTestedPreferences() const {
    if (!_prefIdentWin)
        return nullptr;
    try {
        ZKDictionary* preferences = ZKDictionary::createWithRegistryPath(_prefIdentWin);
        return preferences ? preferences->getObjectDescription() : nullptr;
    } catch (ZKException*) {
        // A failed read is only logged, so that the checklist can still be created.
        ZKLog("error reading preferences file");
        return nullptr;
    }
}
