// Reading command text, against plain scanning of its words.
#include "core/file_stream.h"
#include "ratio.h"

#include <cstdio>
#include <filesystem>
#include <memory>
#include <string>

// A file of 10 MB that reads like a scene. It goes with the last benchmark that holds it.
static std::shared_ptr<std::string> sceneText()
{
    const std::string name = std::filesystem::temp_directory_path() / "command_text_bench.txt";
    FILE* file = fopen(name.c_str(), "w");
    for (long size = 0, i = 0; size < 10000000; i++)
        size += fprintf(
            file,
            "  begin ObjectX\n   name \"Title.%ld\"\n   Translation %f 0.000000 %f\n   Visible on\n  end ObjectX\n", i,
            double(i) / 7, double(i) / -13);
    fclose(file);
    return {new std::string(name), [](const std::string* path) {
                remove(path->c_str());
                delete path;
            }};
}

static BenchWork readTokens()
{
    return {[path = sceneText()] {
        AFile file(path->c_str());
        AFileIO io(nullptr);
        char token[256];
        file.openRead();
        io.setInput(&file);
        while (!io.readToken(token, sizeof token))
            keep(token[0]);
    }};
}

static BenchWork scanWords()
{
    return {[path = sceneText()] {
        FILE* file = fopen(path->c_str(), "r");
        char word[256];
        while (fscanf(file, "%255s", word) == 1)
            keep(word[0]);
        fclose(file);
    }};
}

static RatioBenchmark tokens("command text of 10 MB / fscanf", 1, readTokens, scanWords);
