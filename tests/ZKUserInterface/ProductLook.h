/*
 * Swaps the current appearance for one loaded from an archive when constructed, and puts the
 * earlier one back when destroyed. Each object restores what it found, so nested ones have to end
 * in the reverse order of their creation, as local variables do.
 */
#pragma once

#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Appearances/ZKFlatAppearance.h"
#include "tests/BuiltFiles.h"

/// Gives windows the look of the instrument while it lives: `const ProductLook look;`. The others are "blue", "red" and
/// "yellow".
class ProductLook {
public:
    explicit ProductLook(const char* color = "green") : _before(ZKAppearance::getCurrentAppearance()) {
        ZKFilePath* packet = ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(resourcePacket));
        _resources = ZKFileArchive::createWithFilePath(packet);
        const bool isGreen = std::string_view(color) == "green";
        // Green is the one colour whose folder has no suffix; "blue" leads to
        // "Kestrelhorn_blue.appearance".
        ZKString* folder =
            isGreen ? "Kestrelhorn.appearance"_zk : ZKString::createWithFormat("Kestrelhorn_%s.appearance", color);
        appearance->loadDescription(
            _resources->getRootFilePath()->getPathToFileWithName(folder)->getPathToFileWithName("Info.plist"_zk));
        ZKAppearance::setCurrentAppearance(appearance);
    }
    ~ProductLook() { ZKAppearance::setCurrentAppearance(_before); }
    ProductLook(const ProductLook&) = delete;
    ProductLook& operator=(const ProductLook&) = delete;

    const ZKRef<ZKFlatAppearance> appearance = ZKNew<ZKFlatAppearance>();

private:
    ZKRef<ZKFileArchive> _resources;
    // A plain pointer, so the earlier appearance has to be kept alive by its owner until this
    // object ends.
    ZKAppearance* _before;
};
