// Plays the image host: loads a picture, lets a filter plug-in work on it and writes the result.
//
// The scene that the plug-in has made lies beside the picture, so the next start with the same picture brings it back.
#include "imagehost/new_file.h"
#include "imagehost/progress.h"
#include "imagehost/run.h"
#include "imagehost/scene_place.h"
#include "imagehost/services.h"
#include "platform/encoding.h"
#include "platform/own.h"
#include "platform/paths.h"

#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <getopt.h>
#include <stdexcept>
#include <unistd.h>
#include <variant>

#include <X11/Xlib.h>

namespace fs = std::filesystem;

namespace
{

enum ExitCode { Done, WrongUse, Failed, Cancelled, Unsound };

const char usage[] = R"(imagehost [options] PICTURE [RESULT]

Puts a 3D title into a picture. The result is a new file, PICTURE-3d when no other is named. Pictures are png, jpg,
pgm, ppm, pam or fplanes files.

  --plugin FILE         the plug-in to use
  --replay              no window: render the scene stored with the picture
  --play N              another way to play the stored scene (0 silent, 1 with the window)
  --new                 ignore the stored scene; a new one leaves it as PICTURE.qvscene~
  --record FILE         use the scene stored in this file
  --scene FILE          use a project file, or scene text
  --keep FILE           store the scene here
  --script FILE         let a script take the place of mouse and keyboard
  --timeline            open the timeline, the animation controls and the forces, too

  --depth N             convert the picture to 8, 16 or 32 bits a sample
  --planes N            convert the picture to so many planes; 1 keeps a grey photo grey
  --mode N              claim another image mode (1 grey, 3 RGB, 4 CMYK, 9 Lab, ...)
  --rect L,T,R,B        filter this part only
  --mask FILE           a grey picture; black is left alone
  --selection FILE      a grey picture; what is grey is changed in part
  --tile WxH            size of the tiles to offer (256x256)
  --max-space N         free bytes to offer (100000000)
  --small               offer no 32-bit rectangles

  --about               ask for the about box first
  --abort N             abort after N progress reports
  --fail NAME[:N[=CODE]]  let the N-th call of a host routine fail
  --repeat N            N runs over the same picture, each with the scene of the one before
  --log FILE            write down what the plug-in asks for
)";

struct Options {
    RunSettings run;
    std::string picture, result, plugin, record, scene, keep, mask, selection;
    bool replay = false, fresh = false, timeline = false;
    int depth = 0, planes = 0, mode = -1, repeat = 1;
};

const std::string sceneEnding = ".qvscene"; // of the scene that is stored with a picture
const std::string noMemory =
    "There is not enough memory for this picture. Close other programs, or make the picture smaller.";

std::string complaints, newPicture;

// In a terminal the line takes the place of the progress.
void say(const std::string& text)
{
    fprintf(stderr, "%s%s\n", isatty(STDERR_FILENO) ? "\r\033[K" : "", text.c_str());
}

// To the terminal at once, and at the end in a box for those who started the program from the desktop.
void complain(const std::string& text)
{
    say(text);
    complaints += (complaints.empty() ? "" : "\n") + text;
}

[[noreturn]] void wrongUse(const std::string& why)
{
    throw std::invalid_argument(why + "\nimagehost --help lists the options.");
}

// Reads whole numbers in a form such as "%d,%d"; the text must end with the last.
template <class... Numbers>
void readNumbers(const char* option, const char* text, const char* form, Numbers*... out)
{
    int length = -1;
    if (sscanf(text, (std::string(form) + "%n").c_str(), out..., &length) != sizeof...(out) || length < 0 ||
        text[length])
        wrongUse("--" + std::string(option) + " " + text + " isn't understood.");
}

// An option and where its value goes; a flag takes none.
struct Known {
    const char* name;
    std::variant<std::string*, int*, bool*> target;
};

// Whether the host may show boxes of its own, if there is a display. A script is for the plug-in alone.
bool mayAsk(bool replay)
{
    return !replay && !interrupted && plat::setting("QV_SCRIPT").empty();
}

// Whether a person can be asked, and looks at the screen alone.
bool isDesktopStart(bool replay)
{
    return mayAsk(replay) && !isatty(STDERR_FILENO) && plat::interactive();
}

// The start menu names no picture. Cancel ends the program.
std::string askForPicture()
{
    plat::FileChooser chooser;
    chooser.title = "3D Volumora";
    chooser.prompt = "Choose the picture for your title.";
    chooser.types = {{"Pictures", picturePatterns()}};
    chooser.path = plat::fromLinux("."); // the home folder
    if (!plat::chooseFile(chooser))
        exit(Cancelled);
    return plat::toLinux(chooser.path.c_str());
}

Options readOptions(int count, char** words)
{
    Options o;
    RunSettings& run = o.run;
    bool help = false;
    int play = -1;
    std::string script, log, rect, tile, failure;
    const Known known[] = {
        {"plugin", &o.plugin},
        {"replay", &o.replay},
        {"play", &play},
        {"new", &o.fresh},
        {"record", &o.record},
        {"scene", &o.scene},
        {"keep", &o.keep},
        {"script", &script},
        {"timeline", &o.timeline},
        {"depth", &o.depth},
        {"planes", &o.planes},
        {"mode", &o.mode},
        {"rect", &rect},
        {"mask", &o.mask},
        {"selection", &o.selection},
        {"tile", &tile},
        {"max-space", &run.maxSpace},
        {"small", &run.smallOnly},
        {"about", &run.about},
        {"abort", &run.abortAfter},
        {"fail", &failure},
        {"repeat", &o.repeat},
        {"log", &log},
        {"help", &help},
    };
    std::vector<option> options;
    for (const auto& [name, target] : known)
        options.push_back({name, std::holds_alternative<bool*>(target) ? no_argument : required_argument, nullptr, 0});
    options.push_back({});
    for (int i, found; (found = getopt_long(count, words, "", options.data(), &i)) != -1;) {
        if (found)
            wrongUse("");
        if (auto text = std::get_if<std::string*>(&known[i].target))
            **text = optarg;
        else if (auto number = std::get_if<int*>(&known[i].target))
            readNumbers(known[i].name, optarg, "%d", *number);
        else
            *std::get<bool*>(known[i].target) = true;
    }
    if (help) {
        fputs(usage, stdout);
        exit(Done);
    }
    const bool isMissing = optind == count;
    if (count - optind > 2 || (isMissing && !isDesktopStart(o.replay)))
        wrongUse("Give one picture, and at most one result.");
    o.picture = isMissing ? askForPicture() : words[optind];
    o.result = optind + 1 < count ? words[optind + 1] : "";
    run.playInfo = play >= 0 ? play : o.replay ? 0 : 1;
    if (o.depth && o.depth != 8 && o.depth != 16 && o.depth != 32)
        wrongUse("--depth must be 8, 16 or 32.");
    if (o.planes < 0 || o.planes > 5)
        wrongUse("--planes must lie between 1 and 5.");
    if (o.repeat < 1)
        wrongUse("--repeat must be 1 or more.");
    if (!rect.empty())
        readNumbers("rect", rect.c_str(), "%d,%d,%d,%d", &run.area.left, &run.area.top, &run.area.right,
                    &run.area.bottom);
    if (!tile.empty())
        readNumbers("tile", tile.c_str(), "%dx%d", &run.tileWidth, &run.tileHeight);
    if (std::min(run.tileWidth, run.tileHeight) < 1 || std::max(run.tileWidth, run.tileHeight) > INT16_MAX)
        wrongUse("--tile must lie between 1x1 and 32767x32767.");
    if (!failure.empty() && !planFailure(failure))
        wrongUse("--fail " + failure + " isn't understood.");
    if (!script.empty())
        setenv("QV_SCRIPT", fs::absolute(script).c_str(), 1);
    if (o.timeline)
        setenv("QV_EXTRA_PANELS", "2,3,13", 1);
    if (!log.empty())
        openLog(log);
    return o;
}

Image loadConverted(const Options& options)
{
    Image picture = loadImage(options.picture);
    int planes = options.planes;
    const int inColour = picture.planes + 2; // a gold title on a black-and-white photo is gold
    if (!planes && options.mode < 0 && picture.planes < 3 && isPhoto(options.picture) &&
        (options.result.empty() || canHold(options.result, inColour)))
        planes = inColour;
    if (planes)
        picture = withPlanes(picture, planes);
    if (options.depth)
        picture = withSamples(picture, options.depth, options.depth == 8 ? 255 : options.depth == 16 ? 65535 : 1);
    return picture;
}

Image loadMask(const std::string& path, const Image& picture)
{
    Image mask = withSamples(withPlanes(loadImage(path), 1), 8, 255);
    if (mask.width != picture.width || mask.height != picture.height)
        fail(path, "it must be as large as the picture");
    return mask;
}

// A stored scene is 8 free bytes, the text of the scene manager with its "begin" and "end", the end mark and a free
// byte. Project files hold the lines between "begin" and "end" only.
std::string recordOf(const std::string& text)
{
    static const std::string begin = "begin VolmoSceneManager", end = "end VolmoSceneManager", mark = "**EndOfStream**";
    auto beginsAt = [&](size_t at) {
        return !text.compare(std::min(text.find_first_not_of(" \t\r\n", at), text.size()), begin.size(), begin);
    };
    if (!beginsAt(0) && beginsAt(8))
        return text;
    std::string scene = text.substr(0, text.find(mark));
    if (!beginsAt(0))
        scene = begin + "\n" + scene + "\n" + end;
    scene.erase(scene.find_last_not_of("\r\n") + 1);
    return std::string(8, '\0') + scene + "\n" + mark + "\n" + '\0';
}

std::optional<std::string> findScene(const Options& options, const fs::path& stored)
{
    std::error_code ignored;
    if (!options.scene.empty())
        return recordOf(readWhole(options.scene));
    if (!options.record.empty())
        return readWhole(options.record);
    if (!options.fresh && fs::exists(stored, ignored))
        if (std::string scene = readWhole(stored); !scene.empty())
            return scene;
    if (options.replay && !options.fresh)
        fail(options.picture, "no scene is stored with this picture; give --record or --scene");
    return std::nullopt;
}

// What depends on the picture.
void finishSettings(Options& options, const Image& picture)
{
    RunSettings& settings = options.run;
    Rect32& area = settings.area;
    if (!area.left && !area.top && !area.right && !area.bottom)
        area = {0, 0, picture.height, picture.width};
    if (area.left < 0 || area.top < 0 || area.right > picture.width || area.bottom > picture.height ||
        area.left >= area.right || area.top >= area.bottom)
        wrongUse("--rect must lie in the picture.");
    if (settings.smallOnly && std::max(picture.width, picture.height) > INT16_MAX)
        wrongUse("--small: the picture is too large for it.");
    if (!options.mask.empty())
        settings.mask = loadMask(options.mask, picture);
    if (!options.selection.empty())
        settings.selection = loadMask(options.selection, picture);
    settings.mode = options.mode >= 0 ? options.mode : picture.planes < 3 ? 1 : 3;
}

// Asked before the plug-in opens a window that nobody could see or close.
bool hasDisplay()
{
    Display* display = XOpenDisplay(nullptr);
    if (display)
        XCloseDisplay(display);
    return display;
}

void stopRun(int)
{
    interrupted = 1;
}

ExitCode run(Options& options)
{
    if (options.replay) {
        setenv("QV_OUTLET", "none", 1);
    } else if (plat::setting("QV_SCRIPT").empty() && (plat::setting("QV_OUTLET") == "none" || !hasDisplay())) {
        throw std::runtime_error("There is no display to show the window on. --replay renders the stored scene.");
    } else {
        signal(SIGHUP, SIG_IGN);  // closing the terminal must not close the window, with an unsaved scene in it
        signal(SIGTERM, stopRun); // the user logs out
    }

    const Image picture = loadConverted(options);
    const fs::path source = options.picture, scenePath = options.picture + sceneEnding;
    const bool isStoredBeside = options.keep.empty() && !options.replay;
    if (isStoredBeside && fittingPath(source.parent_path(), source.filename(), sceneEnding) != scenePath)
        fail(source, "the name is too long for the scene, which is stored beside the picture as NAME" + sceneEnding +
                         ". Give the picture a shorter name.");
    const bool isNamed = !options.result.empty();
    const fs::path beside = isNamed ? options.result : options.picture;
    checkFormat(beside, picture.planes);
    const fs::path folder = fs::absolute(beside).parent_path();
    if (access(folder.c_str(), W_OK))
        fail(folder,
             reasonOf(errno) + ". Copy the picture to a folder of your own, or name another place for the result.");

    finishSettings(options, picture);
    const RunSettings& settings = options.run;
    const Plugin plugin = loadPlugin(options.plugin);
    if (!plugin.takes(settings.mode)) {
        complain("The plug-in doesn't take pictures of mode " + std::to_string(settings.mode) + ".");
        return Failed;
    }

    std::optional<std::string> scene = findScene(options, scenePath);
    const bool goesOn = !options.fresh && options.record.empty() && options.scene.empty();
    ScenePlace place = options.keep.empty() ? ScenePlace(scenePath, folder, goesOn && scene ? *scene : "", complain)
                                            : ScenePlace(options.keep, folder, std::nullopt, complain);
    bool kept = true, stored = false, hasScene = false; // of this run
    auto store = [&](bool givesWay) {
        kept = place.store(*scene, {.mayAsk = mayAsk(options.replay), .givesWay = givesWay});
        stored = kept && !place.holdsAnother();
    };
    if (scene && !options.keep.empty())
        store(false); // it stays there when the plug-in fails
    auto takeScene = [&](const std::string& made, bool cancelled) {
        scene = made;
        hasScene = true;
        if (isStoredBeside || !options.keep.empty())
            store(cancelled && !interrupted); // at a signal the plug-in hands over only what was worked on
    };

    Progress progress([&] { return isDesktopStart(options.replay); });
    // When the user has closed the first dialog there is no scene, and the picture stays as it is.
    options.run.progress = [&](double share) { return !hasScene || progress.show(share); };
    Image edited;
    RunResult outcome;
    bool sound = true;
    for (int i = 0; i < options.repeat && !outcome.result; i++) {
        edited = picture;
        outcome = runFilter(plugin, settings, edited, scene, takeScene);
        sound &= outcome.sound;
    }
    const bool isCopy = !hasScene && edited.bytes == picture.bytes;
    if (!outcome.result && isCopy && !options.replay && options.result.empty())
        outcome.result = -128; // the user has closed the first dialog
    const std::string sceneNote = stored ? " The scene is stored." : "";
    if (!outcome.result) {
        try {
            NewFile result = isNamed
                                 ? NewFile(options.result)
                                 : NewFile(source.parent_path(), source.stem().string() + "-3d", source.extension());
            saveImage(edited, result);
            newPicture = result.target();
            say(newPicture);
        } catch (const std::runtime_error& error) {
            complain(error.what() + std::string(". Once that is settled, ") +
                     (stored ? "open the picture again and press OK: the scene is stored." : "try again."));
            return WrongUse;
        }
    } else if (outcome.result == -108) {
        complain(noMemory + sceneNote);
    } else if (outcome.result != -128) {
        complain("The plug-in has failed with the code " + std::to_string(outcome.result) + "." + sceneNote);
    } else if (interrupted || progress.hasBegun()) {
        complain("The run was stopped, without a new picture." + sceneNote);
    }
    if (!sound)
        complain("The plug-in has kept or damaged memory of the host; --log shows more.");
    return !sound ? Unsound : !kept ? WrongUse : !outcome.result ? Done : outcome.result == -128 ? Cancelled : Failed;
}

// For those who started the program from the desktop: what went wrong, and the new picture.
void endOnScreen(bool replay)
{
    if (!isDesktopStart(replay))
        return;
    const auto tell = [](const std::string& text) {
        MessageBox(nullptr, plat::textInside(text).c_str(), "3D Volumora", MB_OK);
    };
    if (!complaints.empty())
        tell(complaints);
    const bool isCaptured = isatty(STDIN_FILENO); // a shell reads the path, and goes on with the picture
    if (!newPicture.empty() && !isCaptured && !plat::openFile(fs::absolute(newPicture)))
        tell("The new picture is " + fs::absolute(newPicture).string());
}

}

int main(int count, char** words)
{
    plat::useLargePages();
    // Nobody may read the messages any more: then they are lost, not the program. Unlike one that is ignored, a signal
    // with a handler is as usual again in the programs started from here.
    signal(SIGPIPE, [](int) {});
    // The first Ctrl+C ends the run in good order, a second one the program.
    struct sigaction stop = {};
    stop.sa_handler = stopRun;
    stop.sa_flags = SA_RESETHAND | SA_RESTART;
    sigaction(SIGINT, &stop, nullptr);
    plat::quitWhen([] { return interrupted != 0; });
    Options options;
    ExitCode code = WrongUse;
    try {
        options = readOptions(count, words);
        code = run(options);
    } catch (const std::bad_alloc&) {
        complain(noMemory);
    } catch (const std::exception& error) {
        complain(error.what());
    }
    endOnScreen(options.replay);
    return code;
}
