/*
 * Finds out whether a library offers one of the given names without loading it, so none of its
 * code runs. The way leads from the ELF header to the table of sections, and from each table of
 * dynamic symbols to the table with their names. Each step goes through read(), whose empty result
 * for a wrong place or size ends in the answer false.
 */
#include "Platform/Files.h"
#include "Platform/Libraries.h"

#include <algorithm>
#include <cstring>
#include <elf.h>
#include <link.h>
#include <optional>
#include <string_view>
#include <vector>

namespace platform {

namespace {

using Header = ElfW(Ehdr);
using Section = ElfW(Shdr);
using Symbol = ElfW(Sym);

#if defined(__x86_64__)
constexpr auto ownMachine = EM_X86_64;
#elif defined(__aarch64__)
constexpr auto ownMachine = EM_AARCH64;
#endif

constexpr size_t largestTable = 256 << 20; // what a damaged file says of itself is not believed beyond it

/// A library as it lies on the disk.
class LibraryFile {
public:
    explicit LibraryFile(const std::string& path) : _file(File::open(path)) {}

    bool offersAnyOf(std::span<const char* const> names) {
        const std::vector<Section> sections = readSections();
        return std::ranges::any_of(sections, [&](const Section& section) {
            // sh_link is the index of the section with the names. It comes from the file, so it is
            // checked before it is used.
            return section.sh_type == SHT_DYNSYM && section.sh_link < sections.size() &&
                   holdsAnyOf(section, sections[section.sh_link], names);
        });
    }

private:
    std::vector<Section> readSections() {
        // Either empty or exactly one header.
        const std::vector<Header> headers = read<Header>(0, sizeof(Header));
        if (headers.empty() || !isForThisMachine(headers.front()))
            return {};
        const Header& header = headers.front();
        return read<Section>(header.e_shoff, size_t{header.e_shnum} * sizeof(Section));
    }

    // The structures are used just as they lie in the file, so word size, byte order and the size
    // of a section entry must match those of this program.
    static bool isForThisMachine(const Header& header) {
        return std::memcmp(header.e_ident, ELFMAG, SELFMAG) == 0 && header.e_ident[EI_CLASS] == ELFCLASS64 &&
               header.e_ident[EI_DATA] == ELFDATA2LSB && header.e_machine == ownMachine && header.e_type == ET_DYN &&
               header.e_shentsize == sizeof(Section);
    }

    bool holdsAnyOf(const Section& symbolTable, const Section& nameTable, std::span<const char* const> names) {
        const std::vector<char> texts = read<char>(nameTable.sh_offset, nameTable.sh_size);
        // With a zero at the very end, each name that starts inside the table also ends inside it.
        if (texts.empty() || texts.back() != 0)
            return false;
        return std::ranges::any_of(read<Symbol>(symbolTable.sh_offset, symbolTable.sh_size), [&](const Symbol& symbol) {
            // An undefined symbol is one that the library needs from others, not one that it
            // offers.
            return symbol.st_shndx != SHN_UNDEF && symbol.st_name < texts.size() &&
                   std::ranges::find(names, std::string_view(&texts[symbol.st_name])) != names.end();
        });
    }

    /// Empty when the file has no such bytes.
    template <class Element>
    std::vector<Element> read(uint64_t position, uint64_t length) {
        const auto fileSize = static_cast<uint64_t>(_file.size().value_or(0));
        // Written as a subtraction because position + length could overflow with numbers from the
        // file. The check before it makes sure that the difference isn't negative. A file that
        // couldn't be opened counts as empty.
        if (length > largestTable || position > fileSize || length > fileSize - position)
            return {};
        // An incomplete last element is left out: 50 bytes hold two symbols of 24 bytes.
        std::vector<Element> elements(length / sizeof(Element));
        const size_t wanted = elements.size() * sizeof(Element);
        return _file.readAt(static_cast<int64_t>(position), elements.data(), wanted) == wanted ? elements
                                                                                               : std::vector<Element>();
    }

    File _file;
};

} // namespace

bool offersAnyOf(const std::string& path, std::span<const char* const> names) {
    return LibraryFile(path).offersAnyOf(names);
}

} // namespace platform
