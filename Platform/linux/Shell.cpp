#include "Platform/Shell.h"

#include "Platform/Files.h"
#include "Platform/Processes.h"
#include "Platform/linux/System.h"
#include "Platform/linux/UserFolders.h"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <unistd.h>

namespace platform {

namespace {

// The text between the quotes, in which a backslash stands before what a shell would take for its own.
std::string unquote(std::string_view text) {
    std::string value;
    for (size_t index = 0; index < text.size() && text[index] != '"'; index++) {
        if (text[index] == '\\')
            index++;
        if (index < text.size())
            value += text[index];
    }
    return value;
}

// What the user has chosen in the file that desktops keep for it, in lines such as XDG_DESKTOP_DIR="$HOME/Desktop".
std::string chosenFolder(std::string_view key) {
    constexpr std::string_view home = "$HOME";
    std::ifstream file(toSystemPath(userFolder("XDG_CONFIG_HOME", ".config") + "/user-dirs.dirs"));
    for (std::string line; std::getline(file, line);) {
        const std::string_view text = line;
        if (!text.starts_with(key) || !text.substr(key.size()).starts_with("=\""))
            continue;
        const std::string_view value = text.substr(key.size() + 2);
        return value.starts_with(home) ? homeFolder() + unquote(value.substr(home.size())) : unquote(value);
    }
    return {};
}

std::string folderInHome(std::string_view key, const char* usualName) {
    const std::string chosen = chosenFolder(key);
    const std::string folder = chosen.empty() ? homeFolder() + "/" + usualName : chosen;
    const auto info = fileInfo(folder);
    return info && info->isFolder ? fromSystemPath(toSystemPath(folder)) : homeFolder();
}

std::string temporaryFolder() { return fromSystemPath(toSystemPath(folderIn("TMPDIR").value_or("/tmp"))); }

std::string environmentText(const char* variable) {
    const char* value = std::getenv(variable);
    return value ? value : "";
}

} // namespace

std::string specialFolder(SpecialFolder folder) {
    switch (folder) {
    case SpecialFolder::documents: return folderInHome("XDG_DOCUMENTS_DIR", "Documents");
    case SpecialFolder::desktop: return folderInHome("XDG_DESKTOP_DIR", "Desktop");
    case SpecialFolder::applicationData: return userFolder("XDG_DATA_HOME", ".local/share");
    case SpecialFolder::caches: return userFolder("XDG_CACHE_HOME", ".cache");
    case SpecialFolder::temporary: return temporaryFolder();
    case SpecialFolder::system: return "/usr";
    }
    return {};
}

std::string pathFromArgument(const char* argument) {
    std::error_code error;
    return fromSystemPath(std::filesystem::absolute(argument, error).native());
}

std::string makeTemporaryFolder() {
    std::string path = toSystemPath(temporaryFolder()) + "/" + systemName + "-XXXXXX";
    if (mkdtemp(path.data()))
        return fromSystemPath(path);
    fail();
    return {};
}

std::string pathOfTemporaryFile(const std::string& name) {
    return temporaryFolder() + "/" + systemName + "-" + std::to_string(geteuid()) + "-" + name;
}

bool isPage(const std::string& url) {
    const size_t end = url.find(':');
    std::string scheme = url.substr(0, end);
    std::transform(scheme.begin(), scheme.end(), scheme.begin(),
                   [](char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    return end != url.npos && (scheme == "http" || scheme == "https" || scheme == "mailto");
}

Process openForUser(const std::string& urlOrPath) {
    std::string target = urlOrPath;
    if (!isPage(urlOrPath)) {
        if (!fileInfo(urlOrPath))
            return {};
        std::error_code error;
        target = std::filesystem::absolute(toSystemPath(urlOrPath), error); // never looks like an option
    }
    return Process::start({.program = "xdg-open", .arguments = {target}});
}

std::string userLanguage() {
    std::string locale;
    for (const char* variable : {"LC_ALL", "LC_MESSAGES", "LANG"})
        if (locale.empty())
            locale = environmentText(variable);
    const auto languageOf = [](const std::string& text) { return text.substr(0, text.find_first_of("_.@:")); };
    const std::string language = languageOf(locale);
    if (language.empty() || language == "C" || language == "POSIX")
        return "en";
    const std::string preferred = languageOf(environmentText("LANGUAGE"));
    return preferred.empty() ? language : preferred;
}

} // namespace platform
