#pragma once

#include <functional>
#include <string>
#include <vector>

/// What the user is asked for: files to open, a folder, or a name to save under.
struct ZKFileQuestion {
    enum Kind { OpenFile, OpenFiles, ChooseFolder, SaveFile };

    Kind kind = OpenFile;
    std::string folder{};   ///< where he begins to look; empty stands for the folder of the last time
    std::string fileName{}; ///< the name that is proposed
    /// Files of other types are hidden; empty shows all.
    std::vector<std::string> extensions{};
    /// What the name that was typed becomes, for who asks whether that file may be replaced. The extension is that of
    /// the type that was chosen, if there are any.
    std::function<std::string(const std::string& path, const std::string& extension)> completePath{};
};

/// Asks the user for files. Tests install one of their own.
class ZKFileChooser {
public:
    virtual ~ZKFileChooser() = default;

    /// Answers whole paths, and none when he chooses nothing.
    virtual std::vector<std::string> chooseFiles(const ZKFileQuestion& question) = 0;

    static ZKFileChooser& getCurrent();
    /// Null brings the panel back.
    static void install(ZKFileChooser* chooser);
};
