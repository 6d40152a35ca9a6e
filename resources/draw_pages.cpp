// The about picture, the help page and the icons.
#include "draw.h"

#include <algorithm>

namespace
{

// ---- The about picture: quiet on the right below the title, where the version is written

void drawAbout(Artwork& artwork)
{
    Picture picture(600, 300, Paper);
    Shape all(picture);
    picture.paint(all.box(0, 0, 600, 300),
                  [](Point p) { return mix(grey(0xFA), grey(0xC0), (p.x * 0.3 + p.y) / 480); });
    paintTitle(picture, {"Volumora", {20, 18, 580, 160}, 132, 4, 14});
    picture.text({32, 171, 360, 190}, "3D titles with bevels, light and shadow", 0);
    const Matter matters[] = {
        [](Normal) { return RGB(240, 178, 60); },
        [](Normal) { return RGB(206, 44, 34); },
        [](Normal n) { return int((n.x + 2) * 4) % 2 == int((n.y + 2) * 4) % 2 ? Paper : grey(0x60); },
        [](Normal) { return RGB(56, 112, 236); },
        [](Normal n) { return mix(grey(0x40), Paper, n.y < 0.1 ? 0.5 - 0.6 * n.y : n.y - 0.1); }, // mirrors a horizon
    };
    auto place = [](int ball) { return Point{52 + ball * 50., 238}; };
    for (int ring = 0; ring < 6; ring++) { // their shadows, darker towards the middle
        Shape shadows(picture);
        for (int i = 0; i < 5; i++)
            shadows.disc({place(i).x + 6, place(i).y + 19}, 24 - 2 * ring, 6 - ring * 0.7);
        picture.paint(shadows, grey(0xCA - 10 * ring));
    }
    for (int i = 0; i < 5; i++)
        paintBall(picture, place(i), 20, 0.9, matters[i]);
    picture.text({368, 244, 590, 260}, "Quorvane 3D Volumora", grey(0x33));
    artwork.add(365, picture);
}

// ---- The help page

const struct {
    int picture;
    const char *name, *key, *drag, *withControl;
} tools[] = {
    {109, "Object", "O", "The tools work on the selected objects", ""},
    {104, "Camera", "C", "The tools work on the view", ""},
    {110, "Light", "L", "Dragging turns the light", ""},
    {127, "Tumble", "T", "Turn sideways and up or down", "Roll"},
    {122, "Roll", "R", "Turn like a wheel", "Tumble"},
    {116, "Track", "M", "Move across the picture", "Dolly"},
    {119, "Dolly", "D", "Move away or nearer", "Track"},
    {125, "Scale", "S", "Change width and height of objects", "Depth; with Shift too: all alike"},
    {132, "Selection", "V", "Draw a frame around objects", ""},
    {170, "Zoom", "Z", "Click to come nearer, Alt+click to go back", ""},
};

// "Shift+drag" is a key and a word: keys begin with a capital letter or a digit. Without keys it is a heading.
struct Row {
    const char *keys, *effect;
};
const std::vector<Row> mouseRows = {
    {"", "Mouse in the 3D Preview"},
    {"click", "Select the object there"},
    {"Shift+click", "Add it to the selection, or take it out"},
    {"Alt+click", "Select its whole text"},
    {"double click", "Edit the text"},
    {"Shift+drag", "Keep to one direction"},
    {"Alt+drag", "Along the object's own axes"},
    {"Space+drag", "Track the view, whatever the tool"},
    {"Space+Ctrl+drag", "Dolly the view"},
    {"Space+Alt+drag", "Tumble the view"},
    {"", "Panels"},
    {"drag", "a tab to dock its panel elsewhere"},
    {"drag", "the border between two panels"},
    {"drag", "a swatch onto an object to apply it"},
    {"click", "a workspace button to arrange panels"},
    {"Shift+click", "it to store how they are arranged now"},
};
const std::vector<Row> keyRows = {
    {"", "Keys"},
    {"Arrows", "One step with the tool in use"},
    {"Shift+Arrows", "A large step"},
    {"Delete", "Delete the selected objects"},
    {"Ctrl+D", "Duplicate them"},
    {"Ctrl+A", "Select all objects"},
    {"Ctrl+T", "New 3D text"},
    {"Ctrl+P", "New 3D primitive"},
    {"Ctrl+F", "Outlines from an Illustrator file"},
    {"Ctrl+Z", "Undo"},
    {"Ctrl+Y", "Redo"},
    {"Ctrl+N", "New scene"},
    {"Ctrl+O", "Open a scene"},
    {"Ctrl+1", "First workspace button, and so on to 8"},
    {"Ctrl+Enter", "OK"},
};

void drawHeading(Picture& picture, int x, int y, int right, const std::string& text)
{
    picture.text({x, y, right, y + 16}, text, 0, 13, true);
    picture.fill(x, y + 15, right, y + 16, Faint);
}

void drawKeys(Picture& picture, int x, int y, const std::string& names)
{
    for (size_t at = 0; at < names.size();) {
        size_t end = std::min(names.find('+', at), names.size());
        std::string name = names.substr(at, end - at);
        int width = int(LOWORD(GetTabbedTextExtent(picture, name.c_str(), int(name.size()), 0, nullptr)));
        bool isKey = name[0] < 'a';
        if (isKey) {
            width = std::max(width + 8, 17);
            Tool pen(picture, CreatePen(PS_SOLID, 1, grey(0x77))), brush(picture, CreateSolidBrush(Paper));
            RoundRect(picture, x, y - 1, x + width, y + 15, 5, 5);
            picture.fill(x + 2, y + 13, x + width - 2, y + 14, grey(0xC4));
        }
        picture.text({x, y, x + width, y + 15}, name, 0, 13, false, isKey ? DT_CENTER : DT_LEFT);
        x += width + 3;
        at = end + 1;
    }
}

void drawHelp(Artwork& artwork)
{
    const int size = 635, left = 12, right = size - 12, half = 334;
    Picture picture(size, size, grey(0xEE));
    auto write = [&](int x, int y, const char* text) { picture.text({x, y, right, y + 15}, text, 0); };
    picture.fill(0, 0, size, 26, FrameGround); // a button to close the page lies at its right end
    picture.text({left, 5, 400, 26}, "The mouse and the keys", Paper, 16, true);

    int y = 34;
    drawHeading(picture, left, y, right, "Tools of the 3D Preview");
    write(150, y, "What a drag does");
    write(430, y, "With Ctrl held");
    y += 19;
    for (const auto& tool : tools) {
        artwork.show(tool.picture, picture, left, y);
        write(left + 32, y + 4, tool.name);
        drawKeys(picture, 110, y + 4, tool.key);
        write(150, y + 4, tool.drag);
        write(430, y + 4, tool.withControl);
        y += 24;
    }
    auto drawRows = [&](int x, int textX, int end, const std::vector<Row>& rows) {
        int rowY = y - 20;
        for (const Row& row : rows) {
            rowY += *row.keys ? 18 : 26;
            if (*row.keys) {
                drawKeys(picture, x, rowY + 2, row.keys);
                write(textX, rowY + 2, row.effect);
            } else
                drawHeading(picture, x, rowY, end, row.effect);
        }
    };
    drawRows(left, left + 108, half - 16, mouseRows);
    drawRows(half, half + 100, right, keyRows);
    artwork.add(1204, picture);
}

// ---- The icons

void drawIcon(Artwork& artwork, int id, bool installs)
{
    Picture picture(32, 32, grey(0x30));
    Shape tile(picture), light(picture);
    tile.disc({7, 7}, 6).disc({25, 7}, 6).disc({7, 25}, 6).disc({25, 25}, 6).box(1, 7, 31, 25).box(7, 1, 25, 31);
    picture.paint(light.box(0, 0, 32, 32), [](Point p) { return mix(grey(0x78), grey(0x28), (p.x + p.y) / 64); });
    paintTitle(picture, {"V", {0, -4, 30, 40}, 34, 1.6, 4});
    if (installs) {
        Shape badge(picture), arrow(picture);
        picture.paint(badge.disc({23, 23}, 8), OnBlue);
        picture.paint(arrow.box(22, 18, 24, 24).arrowHead({23, 28}, 90, 5, 10), Paper);
    }
    artwork.addIcon(id, picture, tile);
}

}

void drawPages(Artwork& artwork)
{
    drawIcon(artwork, 209, false);
    drawIcon(artwork, 107, true);
    drawAbout(artwork);
    drawHelp(artwork);
}
