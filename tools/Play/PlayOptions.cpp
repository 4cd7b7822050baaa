/*
 * Turns the command line into PlayOptions, in one pass that tells the song from options by the
 * leading dash. The arguments must begin behind the program's name, which would otherwise be taken
 * for the song. Anything that doesn't fit raises WrongOption, so a caller gets either complete
 * options or none.
 */
#include "tools/Play/PlayOptions.h"

#include <charconv>

namespace {

int32_t parseNumber(const std::string& option, const std::string& text, int32_t smallest, int32_t greatest) {
    int32_t number = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    // All of the text has to be used up: "512x" stops before its end and is refused, as is a
    // number beyond int32_t.
    if (error != std::errc() || end != text.data() + text.size() || number < smallest || number > greatest)
        throw WrongOption(option + " takes a number from " + std::to_string(smallest) + " to " +
                          std::to_string(greatest) + ", not \"" + text + "\".");
    return number;
}

} // namespace

PlayOptions PlayOptions::parse(std::span<const char* const> arguments) {
    PlayOptions options;
    for (size_t index = 0; index < arguments.size(); ++index) {
        const std::string argument = arguments[index];
        if (!argument.starts_with("-")) {
            if (!options.song.empty())
                throw WrongOption("One song is played at a time: " + options.song + " or " + argument + ".");
            options.song = argument;
            continue;
        }
        // Steps the loop's index over the value, so that it isn't read as an argument of its own.
        const auto takeValue = [&]() -> std::string {
            if (index + 1 == arguments.size())
                throw WrongOption(argument + " needs a value behind it.");
            return arguments[++index];
        };
        if (argument == "--editor")
            options.showsEditor = true;
        else if (argument == "--soundbank")
            options.soundbank = takeValue();
        else if (argument == "--output")
            options.output = takeValue();
        else if (argument == "--sample-rate")
            options.sampleRate = parseNumber(argument, takeValue(), 8000, 192000);
        else if (argument == "--buffer-size")
            options.bufferSize = parseNumber(argument, takeValue(), 1, 100000);
        else
            throw WrongOption("There is no option " + argument + ".");
    }
    // Checked after the loop, since --editor may stand before or behind the song.
    if (options.showsEditor && !options.song.empty())
        throw WrongOption("The editor plays no song, such as " + options.song + ".");
    return options;
}
