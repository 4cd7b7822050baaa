/*
 * Hands out the installed chooser, or else one that opens a new file panel for each question.
 */
#include "ZKUserInterface/Panels/ZKFileChooser.h"

#include "ZKUserInterface/Panels/ZKFilePanel.h"

namespace {

ZKFileChooser* installedChooser = nullptr;

class PanelChooser : public ZKFileChooser {
    std::vector<std::string> chooseFiles(const ZKFileQuestion& question) override {
        return ZKNew<ZKFilePanel>()->run(question);
    }
};

} // namespace

ZKFileChooser& ZKFileChooser::getCurrent() {
    static PanelChooser panel;
    return installedChooser ? *installedChooser : panel;
}

// The chooser is not owned here, so it has to live until another is installed.
void ZKFileChooser::install(ZKFileChooser* chooser) { installedChooser = chooser; }
