// Command text on its way through files, memory and built-in tables.
#include "core/file_stream.h"
#include "core/memory_stream.h"
#include "core/table_stream.h"

#include <gtest/gtest.h>

#include <cstring>
#include <string>
#include <vector>

namespace
{

// Saves texts in quotes and pictures as raw bytes.
struct Diary : CommandEnabler {
    std::vector<std::string> texts, pictures;

    const char* className() const override { return "Diary"; }
    Registry& keywordTable() override
    {
        static Registry& table = newKeywordTable({
            {"Text",
             [](CommandIO& io, CommandEnabler& diary) { return readInto(static_cast<Diary&>(diary).texts, io); }},
            {"Picture", readPicture},
            {"Fail", [](CommandIO&, CommandEnabler&) { return -1; }},
            {"end", endBlock},
        });
        return table;
    }

    int write(CommandIO& io) override
    {
        for (const std::string& text : texts) {
            char escaped[256];
            strcpy(escaped, text.c_str());
            escapeQuotes(escaped);
            io.print("Text \"%s\"\n", escaped);
        }
        for (const std::string& picture : pictures) {
            io.print("Picture %zu\n", picture.size());
            io.writeRaw(picture.data(), int(picture.size()));
        }
        return 0;
    }

    static int readInto(std::vector<std::string>& list, CommandIO& io)
    {
        char text[256];
        if (io.readToken(text, sizeof text))
            return -1;
        list.push_back(text);
        return 0;
    }
    static int readPicture(CommandIO& io, CommandEnabler& diary)
    {
        int size = 0;
        io.readInt(size);
        std::string picture(size_t(size), 0);
        static_cast<Diary&>(diary).pictures.push_back(picture);
        return io.readRaw(static_cast<Diary&>(diary).pictures.back().data(), size);
    }
};

const std::string path = testing::TempDir() + "command_io_test.txt";

void writeFile(const std::string& text)
{
    AFile file(path.c_str());
    ASSERT_EQ(file.openWrite(), 0);
    ASSERT_EQ(file.write(text.data(), int(text.size())), int(text.size()));
}

// Reads a file as a loader does, and answers what stopped it.
int readFile(Diary& diary, const std::string& text)
{
    writeFile(text);
    AFile file(path.c_str());
    EXPECT_EQ(file.openRead(), 0);
    AFileIO io(&diary);
    io.setInput(&file);
    return io.readBlock(&diary);
}

std::string tokens(CommandIO& io)
{
    std::string all;
    char token[20];
    while (!io.readToken(token, sizeof token))
        all += std::string("[") + token + "]";
    EXPECT_FALSE(io.hasData());
    return all;
}

}

TEST(CommandText, ComesBackFromFilesAndMemory)
{
    const std::string filled(255, 'x'), quotes(255, '"');
    const std::pair<std::string, std::string> texts[] = {
        {"plain", "plain"},
        {"", ""},
        {"say \"hi\" # no comment", "say \"hi\" # no comment"},
        {"C:\\maps\\", "C:\\maps"}, // a backslash at the end would hide the closing quote
        {"a\\\"b", "a\\\"b"},
        {"two\r\nlines", "two  lines"},
        {"Caf\xe9", "Caf\xe9"},
        {filled, filled},
        {quotes, quotes.substr(0, 127)},
    };
    Diary diary, expected;
    for (const auto& [text, result] : texts) {
        diary.texts.push_back(text);
        expected.texts.push_back(result);
    }
    diary.pictures = expected.pictures = {std::string("\n\0 \"#", 5), std::string(70000, '\n'), ""};

    Diary fromFile;
    AFile file(path.c_str());
    AFileIO out(&diary), in(&fromFile);
    ASSERT_EQ(file.openWrite(), 0);
    out.setOutput(&file);
    EXPECT_EQ(diary.writeBlock(out), 0);
    ASSERT_EQ(file.openRead(), 0);
    in.setInput(&file);
    EXPECT_EQ(in.readBlock(&fromFile), 0);
    EXPECT_EQ(fromFile.texts, expected.texts);
    EXPECT_EQ(fromFile.pictures, expected.pictures);

    Diary fromMemory;
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 3);
    {
        MemCmdIO memory(&diary);
        EXPECT_EQ(memory.setOutput(block, 3), 0);
        EXPECT_EQ(diary.writeBlock(memory), 0);
        memory.finish();
        EXPECT_EQ(memory.setInput(block, 3), 0);
        EXPECT_EQ(memory.readBlock(&fromMemory), 0);
        EXPECT_EQ(commandMessage, std::string());
    }
    EXPECT_EQ(fromMemory.texts, expected.texts);
    EXPECT_EQ(fromMemory.pictures, expected.pictures);
    GlobalFree(block);
}

TEST(CommandText, NotesKeepTheirLinesInFiles)
{
    const char notes[] = "For \"night\"\r\n\r\nand rain\\";
    Diary diary;
    EXPECT_EQ(readFile(diary, "Text \"" + CommandEnabler::escapedNotes(notes) + "\"\nText next"), 0);
    EXPECT_EQ(diary.texts, (std::vector<std::string>{"For \"night\"\r\n\r\nand rain", "next"}));
}

TEST(CommandText, IsWrittenWithItsDepth)
{
    Diary diary;
    diary.texts = {"a"};
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 0);
    MemCmdIO io(&diary);
    io.setOutput(block, 0);
    diary.writeBlock(io);
    io.hexEncode("\x09\xfe", 2);
    io.writeLine();
    io.finish();
    const std::string text = " begin Diary\n\n  Text \"a\"\n\n end Diary\n\n 09fe\n **EndOfStream**\n";
    ASSERT_EQ(GlobalSize(block), text.size() + 1);
    EXPECT_EQ(static_cast<char*>(GlobalLock(block)), text);
    EXPECT_EQ(io.hexEncode(text.data(), 25000), -1);
    GlobalFree(block);
}

TEST(CommandText, TokensMayLieAcrossTheEndOfAChunk)
{
    const std::string text = "one \"t\\\"w\\o\"three\t# 4 \"5\"\n#6\r\n \"\" se\"ven#7 aVeryLongWordThatIsCut last";
    const std::string expected = "[one][t\"w\\o][three][][se\"ven#7][aVeryLongWordThatIs][last]";
    for (int before = 49900; before <= 50000; before++) {
        writeFile(std::string(size_t(before), ' ') + text);
        AFile file(path.c_str());
        AFileIO io(nullptr);
        ASSERT_EQ(file.openRead(), 0);
        io.setInput(&file);
        ASSERT_EQ(tokens(io), expected) << before;
        ASSERT_EQ(io.position(), before + int(text.size()) - 1);
    }
}

TEST(CommandText, UnknownCommandsAreSkippedWithAWarning)
{
    const struct {
        std::string text;
        int result;
        const char* message;
        size_t texts;
    } cases[] = {
        {"Text a\nText b\nend Diary\nText c", 0, "", 2},
        {"Text a\n**EndOfStream**\nText b", 0, "", 1},
        {"Text a\nText \"never closed\nText b", -1,
         "Error processing scene command <<Text>> for class <<Diary>> at byte 31.", 1},
        {"Colour 1 2 Text a", 0,
         "Warning: Recovering from scene data error for command <<Colour>> for class <<Diary>> at byte 6.", 1},
        {"Text a Fail", -1, "Error processing scene command <<Fail>> for class <<Diary>> at byte 10.", 1},
        {"end Dairy", -1, "Error processing scene command <<end>> for class <<Diary>> at byte 8.", 0},
    };
    for (const auto& c : cases) {
        Diary diary;
        EXPECT_EQ(readFile(diary, c.text), c.result) << c.text;
        EXPECT_STREQ(commandMessage, c.message) << c.text;
        EXPECT_EQ(diary.texts.size(), c.texts) << c.text;
    }

    std::string words;
    for (int i = 0; i < 100; i++)
        words += std::string(300, 'w') + " ";
    Diary diary;
    EXPECT_EQ(readFile(diary, words + "Text a"), -1);
    EXPECT_EQ(commandMessage, "Scene error: unknown command <<" + std::string(232, 'w')); // cut to the buffer
    EXPECT_EQ(readFile(diary, words.substr(301) + "Text a"), 0);
}

TEST(CommandText, NumbersAreReadOrRefused)
{
    const char* const lines[] = {"1.5mm on off -99999999999 On 5000000000 1e999 nan 1 2 3 4", nullptr};
    StringsIO io(nullptr);
    io.setLines(lines);
    double number = 0;
    int integer = 0;
    unsigned natural = 0;
    float floats[3];
    EXPECT_EQ(io.readDouble(number), 0);
    EXPECT_EQ(number, 1.5);
    EXPECT_EQ(io.readInt(integer), 0);
    EXPECT_EQ(integer, 1);
    EXPECT_EQ(io.readInt(integer), 0);
    EXPECT_EQ(integer, 0);
    EXPECT_EQ(io.readInt(integer), 0);
    EXPECT_EQ(integer, -2147483647 - 1);
    EXPECT_EQ(io.readInt(integer), -1);
    EXPECT_EQ(io.readULong(natural), 0);
    EXPECT_EQ(natural, 4294967295u);
    EXPECT_EQ(io.readDouble(number), -1);
    EXPECT_EQ(io.readDouble(number), -1);
    EXPECT_EQ(number, 1.5);
    EXPECT_EQ(io.readFloats(floats, 3), 0);
    EXPECT_EQ(floats[2], 3);
    EXPECT_EQ(io.readInt(integer), 0);
    EXPECT_EQ(integer, 4);
    EXPECT_EQ(io.readInt(integer), -1);
}

TEST(CommandText, TablesAreReadLineByLine)
{
    const char* const lines[] = {"a \"b\\\" c # d", "e \"open", "f", "", "g", nullptr};
    StringsIO io(nullptr);
    EXPECT_EQ(io.setLines(lines), 0);
    EXPECT_EQ(tokens(io), "[a][b\\][c][e][f]");
    EXPECT_EQ(io.setLines(lines + 5), -1);
    EXPECT_FALSE(io.hasData());
}
