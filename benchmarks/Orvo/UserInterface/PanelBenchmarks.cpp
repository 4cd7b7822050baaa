/*
 * Compares a full opening of the editor panel with its bare parts: loading the interface document
 * for a new controller and drawing the editor's root view. Both jobs empty the image caches and
 * register the soundbanks in each run.
 */
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/UIDocuments/ZKUIDLoader.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/Orvo/UserInterface/SamplePanel.h"

// Both begin with nothing in memory. Ours closes the panel as well.
ZK_COMPARE("open the editor, beside what must be read and drawn", 1.5) {
    SamplePanel panel;
    compare(
        [&] {
            const ZKPoolScope pool;
            // The run before has left the panel open, so it must be closed before it can be opened
            // again.
            panel.close();
            ZKImage::releaseCaches();
            SampleSoundbanks::get().registerAll();
            panel.open();
        },
        [&] {
            const ZKPoolScope pool;
            ZKImage::releaseCaches();
            SampleSoundbanks::get().registerAll();
            ZKUIDLoader::loadUserInterfaceWithOwner("SonvoUIDraft"_zk, ZKNew<OVProcessorController>());
            panel.editor.displayRect(panel.editor.getRootView()->getBounds());
        });
}
