#include "Common/Application/SoundLibrary/SXTarvinoxSoundbank.h"

#include "ZKFoundation/ZKFoundation.h"

#include <algorithm>
#include <iterator>
#include <string>
#include <string_view>

ZK_DESCRIBE(SXTarvinoxSoundbank);

namespace {

constexpr const char* productPage = "https://tarvinox.example/cms/index.php";

/// As the web site counts them.
int32_t getLanguageNumber() {
    constexpr std::string_view languages[] = {"English",  "German",  "French", "Spanish",
                                              "Japanese", "Italian", "Swedish"};
    ZKLocale* locale = ZKLocale::getCurrentLocale();
    const auto* found = std::ranges::find(languages, locale ? locale->getName()->getCStringView() : languages[0]);
    return found == std::end(languages) ? 0 : static_cast<int32_t>(found - languages);
}

} // namespace

ZKString* SXTarvinoxSoundbank::getVendorTitle() { return "Tarvinox Software"_zk; }

// A demo has the page of the whole library.
ZKURL* SXTarvinoxSoundbank::getProductWebSiteURL() {
    if (!getIdentifier())
        return nullptr;
    constexpr std::string_view demoEnding = ".demo";
    std::string name = getIdentifier()->getUTF8String();
    if (name.ends_with(demoEnding))
        name.resize(name.size() - demoEnding.size());
    name.erase(0, name.rfind('.') + 1);
    return ZKURL::createWithStringAndParameters(
        ZKString::createStaticWithConstCString(productPage),
        ZKDictionary::createWithObjectsAndKeys(ZKString::createWithUTF8String(name), "id"_zk,
                                               ZKString::createWithFormat("%i", getLanguageNumber()), "L"_zk));
}
