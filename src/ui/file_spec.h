// The name of a file, and the dialogs in which the user chooses one.
#pragma once

#include "platform/api.h"

#include <string>

class qvWindow;
namespace plat
{
struct FileChooser;
}

class qvFileSpec
{
public:
    // Kinds of files that the choosers list. The numbers are those that callers and texts know.
    enum Type {
        IllustratorFiles,
        ImageFiles,
        ImageAndMovieFiles,
        PictFiles,
        TargaFiles,
        JpegFiles,
        BitmapFiles,
        MaterialLibraries,
        ObjectStyleLibraries,
        LightLibraries,
        LightingStyleLibraries,
        ProjectFiles,
        MotionProjects,
        FlagProjects,
        AllProjects,
        FactFiles,
        Cinema4DFiles,
        ObjFiles,
        DxfFiles,
        LightwaveFiles,
        Studio3DFiles,
        ObjectFiles,
        FontFiles,
        TextFiles,
        MovieFiles,
        AviFiles,
        PdfFiles,
        PhotoshopFiles,
        FbxFiles,
        AllFiles
    };

    // What the dialog for Illustrator files asks for, besides the file.
    struct IllustratorOptions {
        bool asLayers = false, asLayerCycle = false; // a layer cycle has layers
        bool useIllustratorColors = false, dismantleGroups = false, moveToCenter = true;
    };

    struct ExportOptions {
        enum Objects { All, Selected, Visible };

        int format = 0; // number of the file format, as the object manager counts them
        int objects = All;
        int quality = 0; // 0 the better one, 1 the faster one
        bool bakeTransforms = false;
        double scale = 1;
    };

    struct ImportOptions {
        int format = 0; // as above
        bool moveToCenter = true;
        double scale = 1;
    };

    qvFileSpec() = default;
    explicit qvFileSpec(const char* path);
    qvFileSpec(const qvFileSpec& other) { copyFrom(other); }
    qvFileSpec& operator=(const qvFileSpec& other)
    {
        copyFrom(other);
        return *this;
    }
    ~qvFileSpec() { endFind(); }
    static qvFileSpec ofModule(); // the file of this plug-in or program

    const char* path() const { return m_path.c_str(); }
    const char* name() const { return m_name.c_str(); }
    const char* folder() const { return m_folder.c_str(); } // with the last slash

    void copyFrom(const qvFileSpec& other); // the texts; a search of this one ends
    void clear();
    void setName(const char* name);      // in the same folder
    void appendFolder(const char* name); // the file now lies there
    bool exists() const;

    // Goes through the folder, each entry becoming this file. IllustratorFiles lists "*.ai", ImageFiles "*.bmp", any
    // other type everything.
    bool findFirst(int type); // whether there is one; findNext makes it this file
    bool findNext();          // false at the end
    void endFind();

    // ---- Choosers. All answer false on Cancel; it is then empty. `types` lists what can be chosen, the first
    // one preselected.
    bool chooseOpen(int count, const int* types, const char* prompt);
    // `index` is the place in the list that is preselected, then that of the type chosen. Both may be null.
    bool chooseSave(int count, const int* types, const char* prompt, const char* initialName = nullptr,
                    int* chosenType = nullptr, int* index = nullptr);
    // For a file that is missing; `skipAll` shows and takes a check box.
    bool locateFile(int count, const int* types, const char* title, bool& skipAll);
    bool chooseFolder(const char* title, bool startAtPath);
    // The boxes begin with asLayers and asLayerCycle, the others always alike. With `fixedOptions` they are grey.
    bool chooseIllustratorFile(IllustratorOptions& options, bool fixedOptions, bool layerCycleAllowed,
                               qvWindow* owner = nullptr, const char* prompt = nullptr);
    // The name's extension tells the format chosen. The options are good for the next call.
    bool chooseExportFile(const char* prompt, ExportOptions& options, bool bestDraftWording);

    // The options begin as they are always, and are only shown when `askOptions` is set.
    bool chooseModelFile(ImportOptions& options, bool askOptions);

private:
    bool choose(plat::FileChooser& chooser);
    void splitPath();
    void joinPath();

    std::string m_path, m_name, m_folder;
    HANDLE m_search = nullptr;
    WIN32_FIND_DATA m_found{};
    bool m_firstReturned = false;
};
