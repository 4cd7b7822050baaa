/*
 * Compares the stored version with the running one, and asks before an older program goes on.
 * Unless the user quits, the running version is stored in place of the other, so the same program
 * doesn't ask again at its next start.
 */
#include "Common/Model/Preferences/SXLastUsedVersion.h"

#include "Common/Model/Preferences/SXSettings.h"
#include "Common/Model/SXModelServices.h"
#include "ZKFoundation/ZKFoundation.h"

namespace {

ZKString* getVersionKey() { return "SXApplicationVersion"_zk; }

bool wantsToQuit(ZKString* title, ZKString* version, ZKString* lastVersion) {
    // The index of the first title in the list below. Both have to change together.
    constexpr int32_t quit = 0;
    ZKString* format = ZKLocalizedString("Last time you have used %@ %@. It is recommended to quit this application "
                                         "and to use the newer version.",
                                         "Application");
    return SXModelServices::get()->ask(
               ZKString::createWithFormat("%@ %@", title, version),
               ZKString::createWithFormatString(format, title, lastVersion),
               ZKList::createWithObjects(ZKLocalizedString("Quit", "Application"),
                                         ZKLocalizedString("Continue anyway", "Application"))) == quit;
}

} // namespace

void SXCheckLastUsedVersion(ZKString* title, ZKString* version) {
    ZKPreferences* preferences = ZKPreferences::getDefaultPreferences();
    auto* lastVersion = ZKCast<ZKString>(preferences->getObjectForKey(getVersionKey()));
    if (lastVersion && lastVersion->getFloatValue() > version->getFloatValue() &&
        wantsToQuit(title, version, lastVersion)) {
        // This end is wanted, so the mark of a crash is taken away and saved before the process
        // goes. If the call below comes back, the code goes on as if the user had continued.
        SXSettings::hasCrashed.set(false);
        preferences->save();
        ZKHandleFatalError();
    }
    preferences->setObjectForKeyIfChanged(version, getVersionKey());
}
