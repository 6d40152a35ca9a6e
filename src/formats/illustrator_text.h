// The text inside an Illustrator file, line by line.
//
// Versions up to 8 write it as it is. Later ones keep it in the streams of a PDF (illustrator_pdf.h), each packed for
// itself or all of them as a whole. Either way it is unpacked in pieces: it can be a thousand times as long as the
// file.
#pragma once

#include "formats/illustrator_pdf.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

class Unpacker;

class IllustratorText
{
public:
    static constexpr std::string_view drawingMark = "%%EndSetup"; // a line before the drawing

    IllustratorText();
    ~IllustratorText();

    // Skips to the first mark. False: the file can't be read, or there is none in it.
    bool open(const char* path);
    // To the next gradient or the mark before the drawing, whatever lies between; false: there is neither.
    bool skipToMark();

    // Passes over empty lines and embedded data. The line is good until the next call; false at the end.
    bool readLine(std::string_view& line);

private:
    bool readOn(); // makes the text longer; false at the end
    bool readStreams(std::string& out);
    void findPackedText();
    size_t findLineEnd();
    void skipData(std::string_view length);

    std::string m_file;
    std::vector<PrivateStream> m_streams;
    size_t m_stream = 0; // that is being read
    std::unique_ptr<Unpacker> m_streamUnpacker;

    // Once the text is packed as a whole, what is still to be unpacked.
    std::unique_ptr<Unpacker> m_textUnpacker;
    std::string m_packed;
    std::string_view m_packedRest;

    std::string m_text; // what was unpacked last
    size_t m_position = 0;
};
