// Where the scene of a picture lies between two runs. Neither a full disk nor another scene may cost the user one.
#pragma once

#include <filesystem>
#include <optional>
#include <string>

class ScenePlace
{
public:
    // `replaced` is the scene there that a new one replaces. Any other is put aside as FILE~: it may have come from a
    // second window over the same picture. Without `replaced` whatever lies there is replaced.
    // `tell` gets what the user must know.
    ScenePlace(std::filesystem::path file, std::filesystem::path resultFolder, std::optional<std::string> replaced,
               void (*tell)(const std::string&));

    bool holdsAnother() const; // a scene that isn't the one to be replaced

    struct Manner {
        bool mayAsk = false;
        bool givesWay = false; // to another scene: then nothing is written
    };
    // When the file can't be written, the scene goes beside the result, else where the user says, else to any place
    // that has room. False when it doesn't lie where it belongs.
    bool store(const std::string& scene, const Manner&);

private:
    std::string write(const std::string& scene, bool givesWay);
    std::filesystem::path storeWithUser(const std::string& scene, std::string failure);

    std::filesystem::path m_file, m_resultFolder;
    std::optional<std::string> m_replaced;
    void (*m_tell)(const std::string&);
};
