#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"

#include <string>
#include <tinyxml.h>

namespace {

constexpr size_t tenMegabytes = 10 * 1024 * 1024;

// What one slider adds to the archive of a window.
void appendSlider(std::string& text, int number) {
    auto append = [&](const char* key, const char* kind, const std::string& value) {
        text += std::string("\t\t\t<key>") + key + "</key>\n\t\t\t<" + kind + ">" + value + "</" + kind + ">\n";
    };
    text += "\t\t<dict>\n";
    append("@id", "integer", std::to_string(number));
    append("@isa", "string", "ZKSlider");
    append("minValue", "real", std::to_string(number * 0.25));
    append("title", "string", "Volume &amp; panorama " + std::to_string(number));
    append("continuous", "string", "YES");
    text += "\t\t\t<key>frame</key>\n\t\t\t<dict>\n";
    append("x", "real", std::to_string(number * 1.5));
    append("y", "real", std::to_string(number * 3.25));
    append("width", "real", "120.000000");
    append("height", "real", "17.000000");
    text += "\t\t\t</dict>\n\t\t</dict>\n";
}

std::string makeArchive() {
    std::string text = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n<plist version=\"1.0\">\n<dict>\n"
                       "\t<key>objects</key>\n\t<array>\n";
    for (int number = 0; text.size() < tenMegabytes; ++number)
        appendSlider(text, number);
    return text + "\t</array>\n</dict>\n</plist>\n";
}

} // namespace

ZK_COMPARE("read an XML property list of 10 MB", 1.5) {
    ZKPoolScope pool;
    const std::string text = makeArchive();
    ZKData* data = ZKData::createWithBytes(text.data(), static_cast<int32_t>(text.size()));
    compare(
        [&] {
            ZKPoolScope innerPool;
            return ZKDictionary::createWithPropertyListData(data)->getCount();
        },
        [&] {
            TiXmlDocument document;
            document.Parse(text.c_str());
            return document.FirstChildElement() != nullptr;
        });
}
