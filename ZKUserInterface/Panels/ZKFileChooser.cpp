#include "ZKUserInterface/Panels/ZKFileChooser.h"

namespace {

ZKFileChooser* installedChooser = nullptr;

/// Where nobody can be asked.
class NoChooser : public ZKFileChooser {
    std::vector<std::string> chooseFiles(const ZKFileQuestion&) override { return {}; }
};

} // namespace

ZKFileChooser& ZKFileChooser::getCurrent() {
    static NoChooser nobody;
    return installedChooser ? *installedChooser : nobody;
}

void ZKFileChooser::install(ZKFileChooser* chooser) { installedChooser = chooser; }
