#include "ZKUserInterface/UIDocuments/ZKUIDTreeCheck.h"

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Application/ZKMenu.h"
#include "ZKUserInterface/Application/ZKMenuItem.h"
#include "ZKUserInterface/Views/ZKView.h"

bool ZKUIDTreeCheck::add(ZKObject* child, ZKObject* parent) { return _parents.try_emplace(child, parent).second; }

bool ZKUIDTreeCheck::addChildren(ZKObject* object) {
    if (auto* view = ZKCast<ZKView>(object))
        for (ZKView* subview : ZKEach<ZKView>(view->getSubviews()))
            if (!add(subview, view))
                return false;
    if (auto* menu = ZKCast<ZKMenu>(object))
        for (ZKMenuItem* item : ZKEach<ZKMenuItem>(menu->getItems()))
            if (item->getSubmenu() && !add(item->getSubmenu(), menu))
                return false;
    return true;
}

bool ZKUIDTreeCheck::hasEnd(ZKObject* object) const {
    for (int32_t level = 0; level < deepestNesting; ++level) {
        const auto place = _parents.find(object);
        if (place == _parents.end())
            return true;
        object = place->second;
    }
    return false;
}

bool ZKUIDTreeCheck::accepts(ZKList* objects) {
    for (ZKObject* object : *objects)
        if (!addChildren(object))
            return false;
    for (const auto& [child, parent] : _parents)
        if (!hasEnd(child))
            return false;
    for (ZKView* view : ZKEach<ZKView>(objects)) {
        const auto place = _parents.find(view);
        ZKView* superview = place == _parents.end() ? nullptr : ZKCast<ZKView>(place->second);
        if (view->getSuperview() != superview)
            view->setSuperview(superview);
    }
    return true;
}
