/*
 * Walks through the tour from index.html, reading pages from a stack and collecting the names of
 * linked pages and pictures, then compares them with the files in the folder.
 */
#include "ZKFoundation/ZKFoundation.h"
#include "ZKUserInterface/Graphics/ZKImage.h"
#include "ZKUserInterface/Text/ZKHtmlText.h"
#include "tests/BuiltFiles.h"

#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>

namespace {

TEST(TourTest, LeadsToEachOfItsPagesAndPictures) {
    const ZKPoolScope pool;
    const std::filesystem::path folder = std::filesystem::path(resourcePacket).parent_path() / "Tour/English.lproj";
    std::set<std::string> seen{"index.html"};
    std::vector<std::string> pages{"index.html"};
    while (!pages.empty()) {
        const std::string page = pages.back();
        pages.pop_back();
        std::ifstream file(folder / page);
        const std::string html((std::istreambuf_iterator(file)), {});
        // A page that can't be opened reads as empty, so a dead link fails here.
        EXPECT_NE(html, "") << page;
        const ZKHtmlText text = ZKHtmlText::read(html, [&](const std::string& name) {
            seen.insert(name);
            ZKImage* picture = ZKImage::createWithResourceFilePath(
                ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String((folder / name).string())));
            EXPECT_TRUE(picture) << name;
            return picture;
        });
        // A name is pushed only when it is new, so pages that link to each other don't keep the
        // loop going.
        for (const ZKHtmlText::Span& span : text.spans)
            if (!span.link.empty() && seen.insert(span.link).second)
                pages.push_back(span.link);
    }
    std::set<std::string> files;
    for (const auto& entry : std::filesystem::directory_iterator(folder))
        files.insert(entry.path().filename());
    // Equality works both ways: it also fails for a file that no page leads to.
    EXPECT_EQ(seen, files);
}

} // namespace
