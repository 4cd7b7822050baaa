// Opens the document that it is given and tells, into the other file, what it has asked and which
// notes are in it.

#include "tests/Common/Application/Documents/DescribePhrase.h"

#include <fstream>

int main(int, char** arguments) {
    SampleApplication sample;
    sample.answer("OK");
    const ZKRef<SXArrangementDocument> document = ZKNew<SXArrangementDocument>();
    if (!document->readFromFile(ZKFilePath::createWithPosixPath(ZKString::createWithUTF8String(arguments[1]))))
        return 1;
    std::ofstream description(arguments[2]);
    for (const std::string& question : sample.questions)
        description << question << '\n';
    description << describePhrase(document->getArrangement());
    return 0;
}
