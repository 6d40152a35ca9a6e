// The choosers for files and folders.
//
// Both are one form. Paths inside it are the system's own ("Z:\titles\gold.qvp"); names in the list are shown as the
// machine has them.
#include "platform/choices.h"
#include "platform/context.h"
#include "platform/encoding.h"
#include "platform/own.h"
#include "platform/paths.h"

#include <algorithm>
#include <cctype>
#include <filesystem>

using namespace plat;

namespace
{

// Ids of the chooser's own controls; those of its extra items are the program's.
enum : int { kPrompt = -100, kFolder, kUp, kList, kName, kNameLabel, kType, kFieldLabels = -2000 };

constexpr int kListWidth = 380, kListHeight = 244, kColumn = 180, kPicture = 128, kItemHeight = 21;

std::string& lastFolder()
{
    static std::string folder;
    return folder;
}

std::string nameOf(const std::string& path)
{
    return path.substr(path.rfind('\\') + 1);
}

std::string parentOf(const std::string& path)
{
    size_t slash = path.rfind('\\');
    return slash == path.npos ? path : path.substr(0, std::max<size_t>(slash, 3)); // "Z:\" has none above it
}

std::string joined(const std::string& folder, const std::string& name)
{
    bool whole = name[0] == '\\' || name[0] == '/' || (name.size() > 1 && name[1] == ':');
    std::string path = whole ? name : folder + (folder.ends_with('\\') ? "" : "\\") + name;
    return fromLinux(toLinuxAsWritten(path.c_str()).c_str()); // one form for all ways to write it
}

// "*.tga;*.jpg" → ".tga", ".jpg". "*.*" and "*" give an empty extension, which every name has.
std::vector<std::string> extensionsOf(const std::string& patterns)
{
    std::vector<std::string> extensions;
    for (size_t start = 0; start <= patterns.size();) {
        size_t end = std::min(patterns.find(';', start), patterns.size());
        std::string pattern = patterns.substr(start, end - start);
        extensions.push_back(pattern == "*.*" ? "" : pattern.substr(pattern.find('*') + 1));
        start = end + 1;
    }
    return extensions;
}

// "Title 1.5", "Title.v2" and "Mr. Smith" have none: saved as they stand, they would be missing from the next list.
bool hasExtension(const std::string& name)
{
    const std::string end = name.substr(std::min(name.rfind('.'), name.size()));
    auto isLetter = [](unsigned char c) { return std::isalpha(c) != 0; };
    const bool isVersion =
        end.size() > 2 && (end[1] == 'v' || end[1] == 'V') && std::none_of(end.begin() + 2, end.end(), isLetter);
    return end.find(' ') == end.npos && !isVersion && std::any_of(end.begin(), end.end(), isLetter);
}

class FileForm : public Form
{
public:
    // Without a chooser it chooses a folder.
    FileForm(HWND owner, const std::string& title, FileChooser* chooser, const std::string& start)
        : Form(owner, title, widthFor(chooser), heightFor(chooser)), m_title(title), m_chooser(chooser)
    {
        int width = widthFor(chooser), y = kFormEdge;
        if (int height = promptHeight(chooser)) {
            addText(kPrompt, chooser->prompt, {kFormEdge, y, width - kFormEdge, y + height});
            y += height + kFormGap;
        }
        int right = kFormEdge + kListWidth;
        m_folders.addTo(*this, kFolder, {kFormEdge, y, right - 60 - kFormGap, y + kButtonHeight});
        addButton(kUp, "Up", {right - 60, y, right, y + kButtonHeight});
        y += kButtonHeight + kFormGap;
        m_list.addTo(*this, kList, {kFormEdge, y, right, y + kListHeight});
        if (hasColumn(chooser))
            addItems(right + kFormEdge, y);
        y += kListHeight + kFormGap;
        if (chooser) {
            constexpr int kLabel = 50;
            addText(kNameLabel, "Name:", {kFormEdge, y + 4, kFormEdge + kLabel, y + 4 + kLineHeight});
            addField(kName, chooser->name, {kFormEdge + kLabel, y, right, y + kFieldHeight});
            SendMessage(item(kName), EM_SETLIMITTEXT, MAX_PATH - 1, 0); // it takes whole paths, too
            y += kFieldHeight + kFormGap;
            if (!chooser->types.empty()) {
                addText(0, "Type:", {kFormEdge, y + 5, kFormEdge + kLabel, y + 5 + kLineHeight});
                m_types.addTo(*this, kType, {kFormEdge + kLabel, y, right, y + kButtonHeight});
                y += kButtonHeight + kFormGap;
            }
        }
        y += kFormEdge - kFormGap;
        addAnswers(width - kFormEdge, y,
                   !chooser        ? "OK"
                   : chooser->save ? "Save"
                                   : "Open",
                   chooser && !chooser->cancelLabel.empty() ? chooser->cancelLabel : "Cancel");
        if (chooser && !hasColumn(chooser))
            addItems(kFormEdge, y + 1);

        m_list.selected = [this] { listSelected(); };
        m_list.chosen = [this] { accept(true); };
        m_folders.chosen = [this](int i) { enter(m_folderPaths[size_t(i)]); };
        m_types.chosen = [this](int i) { chooseType(i + 1); };
        showTypes();
        enter(start);
        showItems();
        if (chooser) { // a path can be typed or pasted at once
            gotFocus(item(kName));
            SendMessage(item(kName), EM_SETSEL, 0, -1);
        } else {
            gotFocus(item(kList));
        }
    }

    const std::string& result() const { return m_result; } // empty: cancelled

    // ---- What the user does

    void changed(int id) override
    {
        if (id == kName) { // what is typed counts, not what was selected before
            m_list.select(-1);
            return noteSelected("");
        }
        for (ChooserItem& item : m_chooser->items)
            if (item.kind == ChooserItem::Field)
                item.value = text(item.id);
            else if (item.kind == ChooserItem::Check || item.kind == ChooserItem::Radio)
                item.value = checked(item.id) ? "on" : "";
        report(id);
    }

    // While a name is typed for a file to open, the arrows already choose in the list.
    bool filter(const MSG& message) override
    {
        const WPARAM key = message.wParam;
        if (message.message != WM_KEYDOWN || !m_chooser || m_chooser->save || message.hwnd != item(kName) ||
            (key != VK_UP && key != VK_DOWN && key != VK_PRIOR && key != VK_NEXT))
            return Form::filter(message);
        m_list.key(key);
        SendMessage(item(kName), EM_SETSEL, 0, -1);
        return true;
    }

    bool set(const std::string& name, const std::string& value) override
    {
        const std::string inside = textInside(value);
        if (name == "file" && m_chooser) {
            setText(kName, inside);
            changed(kName);
            return true;
        }
        if (name == "folder") {
            std::string folder = joined(m_folder, inside);
            enter(folder);
            return m_folder == folder;
        }
        if (name == "type" && m_chooser) {
            for (size_t i = 0; i < m_chooser->types.size(); ++i)
                if (std::to_string(i + 1) == value || sameLabel(m_chooser->types[i].first, inside) ||
                    m_chooser->types[i].second == inside) {
                    chooseType(int(i) + 1);
                    return true;
                }
            return false;
        }
        return Form::set(name, value);
    }

protected:
    void command(int id, HWND button) override
    {
        if (id == kUp)
            enter(parentOf(m_folder));
        else if (id == IDCANCEL || !button)
            close();
        else
            accept(false);
    }

private:
    // ---- Layout

    static bool hasColumn(const FileChooser* chooser) { return chooser && chooser->items.size() > 1; }
    static int widthFor(const FileChooser* chooser)
    {
        return kListWidth + 2 * kFormEdge + (hasColumn(chooser) ? kColumn + kFormEdge : 0);
    }
    static int promptHeight(const FileChooser* chooser)
    {
        return chooser && !chooser->prompt.empty() ? textHeight(chooser->prompt, widthFor(chooser) - 2 * kFormEdge) : 0;
    }
    static int heightFor(const FileChooser* chooser)
    {
        int prompt = promptHeight(chooser);
        int height = (prompt ? prompt + kFormGap : 0) + 2 * kButtonHeight + kListHeight + 3 * kFormEdge + kFormGap;
        if (chooser)
            height += kFieldHeight + kFormGap + (chooser->types.empty() ? 0 : kButtonHeight + kFormGap);
        return height;
    }

    // One below the other; a gap sets groups apart. Hidden items leave no room.
    void addItems(int x, int y)
    {
        int group = m_chooser->items.empty() ? 0 : m_chooser->items.front().group;
        for (const ChooserItem& item : m_chooser->items) {
            int gap = std::exchange(group, item.group) == item.group ? 0 : kFormGap;
            RECT line{x, y + gap, x + kColumn, y + gap + kItemHeight - 2};
            switch (item.kind) {
            case ChooserItem::Text:
                line.bottom = line.top + textHeight(item.label, kColumn);
                addText(item.id, item.label, line);
                break;
            case ChooserItem::Check:
                addButton(item.id, item.label, line, CheckBox);
                break;
            case ChooserItem::Radio:
                addButton(item.id, item.label, line, RadioButton, item.group);
                break;
            case ChooserItem::Field: {
                int label = textWidth(item.label) + kFormGap;
                addText(kFieldLabels - item.id, item.label, {x, line.top + 4, x + label, line.top + 4 + kLineHeight});
                addField(item.id, item.value, {x + label, line.top, x + label + 70, line.top + kFieldHeight});
                break;
            }
            case ChooserItem::Picture: {
                auto canvas = std::make_unique<Canvas>();
                canvas->paint = [this](HDC context, const RECT& area) {
                    FillRect(context, &area, greyBrush(kFormGround));
                    if (m_chooser->paint)
                        m_chooser->paint(context, area);
                };
                line.bottom = line.top + kPicture;
                addCanvas(item.id, {x, line.top, x + kPicture, line.bottom}, std::move(canvas));
                break;
            }
            }
            if (item.visible)
                y = line.bottom + 2;
        }
    }

    // ---- Showing what the program has in its record

    void report(int what)
    {
        if (m_chooser->changed)
            m_chooser->changed(*m_chooser, what);
        showItems();
    }

    void showItems()
    {
        if (!m_chooser)
            return;
        for (const ChooserItem& wanted : m_chooser->items) {
            for (int id : {wanted.id, kFieldLabels - wanted.id}) {
                HWND window = item(id);
                if (window && IsWindowEnabled(window) != BOOL(wanted.enabled))
                    EnableWindow(window, wanted.enabled);
                ShowWindow(window, wanted.visible ? SW_SHOW : SW_HIDE);
            }
            if (wanted.kind == ChooserItem::Field)
                setText(wanted.id, wanted.value);
            else if (wanted.kind == ChooserItem::Text)
                setText(wanted.id, wanted.label);
            else if (wanted.kind != ChooserItem::Picture)
                setChecked(wanted.id, !wanted.value.empty());
        }
    }

    void showTypes()
    {
        if (!m_chooser || m_chooser->types.empty())
            return;
        m_chooser->type = std::clamp(m_chooser->type, 1, int(m_chooser->types.size()));
        std::vector<std::string> labels;
        for (const auto& type : m_chooser->types)
            labels.push_back(type.first);
        m_types.setChoices(std::move(labels), m_chooser->type - 1);
    }

    void chooseType(int type)
    {
        if (std::exchange(m_chooser->type, type) == type)
            return;
        showTypes();
        enter(m_folder);
        report(-1);
    }

    // ---- Folders and files

    const std::string& patterns() const
    {
        static const std::string all = "*.*";
        return m_chooser->types.empty() ? all : m_chooser->types[size_t(m_chooser->type) - 1].second;
    }

    bool fits(const FolderName& name) const
    {
        if (!m_chooser)
            return false;
        std::vector<std::string> extensions = extensionsOf(patterns());
        return std::any_of(extensions.begin(), extensions.end(),
                           [&](const std::string& e) { return name.folded.ends_with(foldedName(e)); });
    }

    void enter(const std::string& folder)
    {
        std::vector<FolderName> names;
        if (!listNames(toLinux(folder.c_str()), names)) {
            if (m_folder.empty() && parentOf(folder) != folder) // the first folder may be gone
                enter(parentOf(folder));
            return;
        }
        m_folder = folder;
        const std::string place = toLinux(folder.c_str()) + "/";
        std::error_code ignored;
        std::vector<List::Row> rows, files;
        m_names.clear();
        std::vector<std::string> fileNames;
        for (const FolderName& name : names) {
            if (name.outside[0] == '.')
                continue;
            if (std::filesystem::is_directory(place + name.outside, ignored)) {
                rows.push_back({name.outside, true});
                m_names.push_back(name.inside);
            } else if (fits(name)) {
                files.push_back({name.outside, false});
                fileNames.push_back(name.inside);
            }
        }
        rows.insert(rows.end(), files.begin(), files.end());
        m_names.insert(m_names.end(), fileNames.begin(), fileNames.end());
        m_list.setRows(std::move(rows));

        m_folderPaths.clear();
        std::vector<std::string> labels;
        for (std::string path = m_folder;; path = parentOf(path)) {
            m_folderPaths.push_back(path);
            labels.push_back(nameOf(path).empty() ? "/" : nameOf(path));
            if (parentOf(path) == path)
                break;
        }
        char documents[MAX_PATH];
        if (!SHGetFolderPath(nullptr, CSIDL_PERSONAL, nullptr, 0, documents) &&
            std::find(m_folderPaths.begin(), m_folderPaths.end(), documents) == m_folderPaths.end()) {
            m_folderPaths.push_back(documents);
            labels.push_back(nameOf(documents));
        }
        m_folders.setChoices(std::move(labels), 0);
        noteSelected("");
    }

    void noteSelected(const std::string& path)
    {
        if (!m_chooser || m_chooser->selected == path)
            return;
        m_chooser->selected = path;
        report(-2);
        for (const ChooserItem& shown : m_chooser->items)
            if (shown.kind == ChooserItem::Picture)
                InvalidateRect(item(shown.id), nullptr, FALSE);
    }

    void listSelected()
    {
        size_t row = size_t(m_list.selection());
        bool folder = m_list.rows()[row].folder;
        if (!folder)
            setText(kName, m_names[row]);
        noteSelected(folder ? "" : joined(m_folder, m_names[row]));
    }

    // `opened`: by a double click, which enters a folder instead of choosing it.
    void accept(bool opened)
    {
        int row = m_list.selection();
        std::string folder =
            row >= 0 && m_list.rows()[size_t(row)].folder ? joined(m_folder, m_names[size_t(row)]) : "";
        if (!folder.empty() && (opened || m_chooser))
            return enter(folder);
        if (!m_chooser)
            return finish(folder.empty() ? m_folder : folder);
        std::string name = text(kName);
        if (name.empty())
            return;
        std::string path = joined(m_folder, name);
        if (isFolder(path)) {
            setText(kName, "");
            return enter(path);
        }
        if (m_chooser->save)
            return save(path);
        auto exists = [](const std::string& file) {
            return GetFileAttributes(file.c_str()) != INVALID_FILE_ATTRIBUTES;
        };
        if (!exists(path) && !hasExtension(name))
            for (const std::string& extension : extensionsOf(patterns()))
                if (exists(path + extension))
                    return finish(path + extension);
        if (!exists(path)) {
            showMessage(window(), "'" + nameOf(path) + "' was not found.", m_title, {"OK"});
            return;
        }
        finish(path);
    }

    void save(std::string path)
    {
        if (!hasExtension(nameOf(path)))
            path += extensionsOf(patterns()).front();
        if (m_chooser->finish)
            m_chooser->finish(path, m_chooser->type);
        if (GetFileAttributes(path.c_str()) != INVALID_FILE_ATTRIBUTES &&
            showMessage(window(), "'" + nameOf(path) + "' already exists. Replace it?", m_title, {"Yes", "No"}, 1) != 0)
            return;
        finish(path);
    }

    void finish(const std::string& path)
    {
        m_result = path;
        lastFolder() = m_chooser ? parentOf(path) : m_folder; // a typed path may lead elsewhere
        close();
    }

    std::string m_title;
    FileChooser* m_chooser;
    std::string m_folder, m_result;
    List m_list;
    std::vector<std::string> m_names; // of the rows, as the system knows them
    ChoiceButton m_folders, m_types;
    std::vector<std::string> m_folderPaths; // of the choices above the list
};

// Where a chooser opens: in the folder asked for, else in the one used last, else among the documents.
std::string startFolder(const std::string& wanted)
{
    char documents[MAX_PATH] = "Z:\\";
    SHGetFolderPath(nullptr, CSIDL_PERSONAL, nullptr, 0, documents);
    return isFolder(wanted) ? joined("", wanted) : isFolder(lastFolder()) ? lastFolder() : documents;
}

}

bool plat::chooseFile(FileChooser& chooser)
{
    if (chooser.changed)
        chooser.changed(chooser, 0);
    chooser.selected.clear();
    HWND owner = chooser.owner ? chooser.owner : GetForegroundWindow();
    const char* title = !chooser.title.empty() ? chooser.title.c_str() : chooser.save ? "Save As" : "Open";
    FileForm form(owner, title, &chooser, startFolder(chooser.path));
    form.run();
    if (form.result().empty())
        return false;
    chooser.path = form.result();
    return true;
}

bool plat::chooseFolder(HWND owner, const std::string& title, std::string& path)
{
    FileForm form(owner ? owner : GetForegroundWindow(), title, nullptr, startFolder(path));
    form.run();
    if (form.result().empty())
        return false;
    path = form.result();
    return true;
}
