/*
 * Turns a tree of objects into a single text, so that tests can compare whole trees as strings. It
 * tries one class after another and calls itself for elements, keys and values.
 */
#pragma once

#include "ZKFoundation/Collections/ZKDictionary.h"
#include "ZKFoundation/Values/ZKDate.h"
#include "ZKFoundation/Values/ZKNumber.h"
#include "tests/ZKFoundation/Text/Texts.h"

/// The object with all that it holds, in a form of its own that tells numbers of different kinds apart; empty for null.
inline std::string describe(ZKObject* object) {
    std::string text;
    if (auto* number = ZKCast<ZKNumber>(object)) {
        text = number->getType() + textOf(number->getObjectDescription());
    } else if (auto* value = ZKCast<ZKValue>(object)) {
        text = textOf(value->getTypedStringValue());
    } else if (auto* string = ZKCast<ZKString>(object)) {
        text = "'" + textOf(string) + "'";
    } else if (auto* data = ZKCast<ZKData>(object)) {
        text = "<" + textOf(data->getBase64String()) + ">";
    } else if (auto* date = ZKCast<ZKDate>(object)) {
        text = textOf(date->getStringWithFormat("%Y-%m-%d %H:%M:%S"_zk));
    } else if (auto* list = ZKCast<ZKList>(object)) {
        for (ZKObject* element : *list)
            text += describe(element) + ",";
        // Each element ends with a comma, the last one too: the strings a and b give ('a','b',).
        text = "(" + text + ")";
    } else if (auto* dictionary = ZKCast<ZKDictionary>(object)) {
        // Entries stand in the order of getKeys, unsorted; one entry gives {'k'='v';}.
        for (ZKObject* key : *dictionary->getKeys())
            text += describe(key) + "=" + describe(dictionary->getObjectForKey(key)) + ";";
        text = "{" + text + "}";
    }
    // An object of no class above also ends up empty, just like null.
    return text;
}
