// The way leads from the end of the file to the table of objects, and from object to object:
//
//     startxref -> xref ... /Root -> /Pages -> /Kids -> /Illustrator -> /Private -> /AIPrivateData1, 2, 3 ...
//
// Each name is followed by the number of the next object.
#include "formats/illustrator_pdf.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <optional>

namespace
{

constexpr std::string_view blanks{" \t\r\n\f\0", 6};

using ObjectNumber = int;

std::string_view from(std::string_view text, size_t position)
{
    return text.substr(std::min(position, text.size()));
}

bool takeNumber(std::string_view& text, int& number)
{
    const std::string_view digits = from(text, text.find_first_not_of(blanks));
    const char* end = digits.data() + digits.size();
    const auto [next, error] = std::from_chars(digits.data(), end, number);
    if (error != std::errc() || number < 0)
        return false;
    text = {next, size_t(end - next)};
    return true;
}

// "20 0 R": the second number tells nothing new.
bool takeReference(std::string_view& text, ObjectNumber& reference)
{
    std::string_view rest = text;
    int generation;
    if (!takeNumber(rest, reference) || !takeNumber(rest, generation))
        return false;
    rest = from(rest, rest.find_first_not_of(blanks));
    if (!rest.starts_with('R'))
        return false;
    text = rest.substr(1);
    return true;
}

std::optional<int> numberBehind(std::string_view text, std::string_view key)
{
    int number;
    const size_t found = text.find(key);
    if (found == text.npos)
        return {};
    text = from(text, found + key.size());
    return takeNumber(text, number) ? std::optional(number) : std::nullopt;
}

// Of a list, the first one.
std::optional<ObjectNumber> referenceBehind(std::string_view text, std::string_view key)
{
    for (size_t found; (found = text.find(key)) != text.npos;) {
        text = from(text, found + key.size());
        std::string_view value = from(text, text.find_first_not_of(blanks));
        if (value.starts_with('['))
            value.remove_prefix(1);
        ObjectNumber reference;
        if (takeReference(value, reference))
            return reference;
    }
    return {};
}

class ObjectTable
{
public:
    explicit ObjectTable(std::string_view pdf) : m_pdf(pdf)
    {
        constexpr std::string_view word = "xref";
        constexpr size_t searchedBefore = 64; // some programs count a little too far
        const size_t last = pdf.rfind("startxref");
        const auto offset = last == pdf.npos ? std::nullopt : numberBehind(pdf.substr(last), "startxref");
        if (!offset || size_t(*offset) >= pdf.size())
            return;
        size_t start = size_t(*offset);
        if (pdf.substr(start, word.size() + 1).find(word) == pdf.npos)
            start -= std::min(start, searchedBefore);
        std::string_view text = pdf.substr(start);
        const size_t found = text.find(word);
        int count;
        if (found > searchedBefore + 1)
            return;
        text = from(text, found + word.size());
        if (!takeNumber(text, m_first) || !takeNumber(text, count))
            return;
        for (int offset, generation; count > 0 && takeNumber(text, offset) && takeNumber(text, generation); count--) {
            m_offsets.push_back(offset);
            text = from(text, text.find_first_not_of(blanks));
            text = from(text, 1); // the letter tells whether it is in use
        }
        m_trailer = text;
    }

    std::string_view trailer() const { return m_trailer; }

    // From its number up to its end; empty when there is none. The first place of the table is never an object.
    std::string_view object(const std::optional<ObjectNumber>& reference) const
    {
        const int64_t i = reference ? int64_t(*reference) - m_first : 0;
        return i > 0 && i < int64_t(m_offsets.size()) ? from(m_pdf, size_t(m_offsets[size_t(i)])) : std::string_view();
    }
    std::string_view dictionary(const std::optional<ObjectNumber>& reference) const
    {
        const std::string_view text = object(reference);
        return text.substr(0, text.find("endobj"));
    }

private:
    std::string_view m_pdf, m_trailer;
    int m_first = 0;
    std::vector<int> m_offsets;
};

std::string_view firstPage(const ObjectTable& table)
{
    constexpr int deepest = 100; // pages within pages, which could lead in a circle
    const std::string_view catalog = table.dictionary(referenceBehind(table.trailer(), "/Root"));
    std::string_view page = table.dictionary(referenceBehind(catalog, "/Pages"));
    auto kid = referenceBehind(page, "/Kids");
    for (int depth = 0; kid && depth < deepest; depth++) {
        page = table.dictionary(kid);
        kid = referenceBehind(page, "/Kids");
    }
    return page;
}

std::optional<PrivateStream> findStream(const ObjectTable& table, ObjectNumber reference)
{
    constexpr size_t longestDictionary = 1024;
    constexpr std::string_view word = "stream";
    std::string_view text = table.object(reference);
    text = from(text, text.find('<'));
    const size_t end = text.substr(0, longestDictionary).find(word);
    if (end == text.npos)
        return {};
    const std::string_view dictionary = text.substr(0, end);
    auto length = numberBehind(dictionary, "/Length");
    if (const auto elsewhere = referenceBehind(dictionary, "/Length"))
        length = numberBehind(table.object(elsewhere), "obj");
    if (!length)
        return {};
    text.remove_prefix(end + word.size());
    text.remove_prefix(text.starts_with("\r\n") ? 2 : std::min<size_t>(text.size(), 1));
    return PrivateStream{text.substr(0, size_t(*length)), dictionary.find("/Filter") != dictionary.npos};
}

}

std::vector<PrivateStream> findPrivateStreams(std::string_view pdf)
{
    const ObjectTable table(pdf);
    const std::string_view info = table.dictionary(referenceBehind(firstPage(table), "/Illustrator"));
    std::string_view text = table.dictionary(referenceBehind(info, "/Private"));

    constexpr std::string_view key = "/AIPrivateData";
    std::map<int, ObjectNumber> parts; // their names are sorted as text: 10 comes before 2
    for (size_t found; (found = text.find(key)) != text.npos;) {
        text = from(text, found + key.size());
        int part;
        ObjectNumber reference;
        if (takeNumber(text, part) && takeReference(text, reference))
            parts[part] = reference;
    }

    std::vector<PrivateStream> streams;
    for (const auto& [part, reference] : parts) {
        const auto stream = findStream(table, reference);
        if (!stream)
            return {};
        streams.push_back(*stream);
    }
    return streams;
}
