#include "ZKFoundation/ZKFoundation.h"
#include "benchmarks/Support/Comparison.h"
#include "tests/ZKFoundation/Files/Bytes.h"

#include <zip.h>

namespace {

constexpr int32_t largeLength = 100'000'000;

void store(ZKFileArchive* archive, const std::string& path, ZKData* data) {
    ZKFile* file = archive->getFilePathForPosixPath(ZKString::createWithUTF8String(path))->openFileForWriting();
    file->writeData(data);
    file->close();
}

// What was written incrementally, as soundbanks are handed out.
void writeCompactArchive(const TestFolder& folder, const std::string& name, void (*fill)(ZKFileArchive* archive)) {
    ZKRef<ZKFileArchive> archive = ZKNew<ZKFileArchive>();
    archive->openForWriting(pathOf(folder / "draft"));
    fill(archive);
    archive->writeCompactCopyToFilePath(pathOf(folder / name));
}

int64_t readInPieces(ZKFile* file) {
    static std::vector<char> piece(64 * 1024);
    int64_t sum = 0;
    for (int32_t length = 1; length > 0; sum += length) {
        length = static_cast<int32_t>(piece.size());
        file->readBytes(piece.data(), &length);
    }
    return sum;
}

// Two levels, as phrases lie in a soundbank.
std::string entryPath(int32_t number) {
    return "Phrases " + std::to_string(number / 100) + "/phrase " + std::to_string(number) + ".sar";
}
constexpr int32_t countOfEntries = 10'000;

void writeZip(const std::string& path) {
    zip_t* zip = zip_open(path.c_str(), ZIP_CREATE, nullptr);
    for (int32_t number = 0; number < countOfEntries; ++number) {
        const zip_int64_t index =
            zip_file_add(zip, entryPath(number).c_str(), zip_source_buffer(zip, "phrase", 6, 0), 0);
        zip_set_file_compression(zip, static_cast<zip_uint64_t>(index), ZIP_CM_STORE, 0);
    }
    zip_close(zip);
}

} // namespace

ZK_COMPARE("read 100 MB from an archive", 1.1) {
    ZKPoolScope pool;
    const TestFolder folder;
    writeCompactArchive(folder, "archive", [](ZKFileArchive* archive) {
        store(archive, "/large", ZKData::createWithLength(largeLength));
    });
    ZKData::createWithLength(largeLength)->writeToFile(pathOf(folder / "plain"));
    ZKFileArchive* archive = ZKFileArchive::createWithFilePath(pathOf(folder / "archive"));
    ZKFilePath* large = archive->getFilePathForPosixPath("/large"_zk);
    ZKFilePath* plain = pathOf(folder / "plain");
    compare([&] { return readInPieces(large->openFileForReading()); },
            [&] { return readInPieces(plain->openFileForReading()); });
}

ZK_COMPARE("open an archive and find its 10,000 files", 1.0) {
    ZKPoolScope pool;
    const TestFolder folder;
    writeCompactArchive(folder, "archive", [](ZKFileArchive* archive) {
        ZKData* phrase = ZKData::createWithBytes("phrase", 6);
        for (int32_t number = 0; number < countOfEntries; ++number)
            store(archive, "/" + entryPath(number), phrase);
    });
    writeZip(folder / "zip");
    std::vector<std::string> names;
    ZKRef<ZKList> paths = ZKNew<ZKList>();
    for (int32_t number = 0; number < countOfEntries; ++number) {
        names.push_back(entryPath(number));
        paths->addObject(ZKString::createWithUTF8String("/" + names.back()));
    }
    compare(
        [&] {
            ZKPoolScope innerPool;
            ZKFileArchive* archive = ZKFileArchive::createWithFilePath(pathOf(folder / "archive"));
            int32_t found = 0;
            for (ZKString* path : ZKEach<ZKString>(paths))
                found += archive->getFilePathForPosixPath(path)->isFile();
            return found;
        },
        [&] {
            zip_t* zip = zip_open((folder / "zip").c_str(), ZIP_RDONLY, nullptr);
            int32_t found = 0;
            for (const std::string& name : names)
                found += zip_name_locate(zip, name.c_str(), 0) >= 0;
            zip_discard(zip);
            return found;
        });
}
