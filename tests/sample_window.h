// A window with everything that a program of this layer does: a text field, a popup menu, a slider that holds the
// mouse, an OpenGL view and a file chooser.
#pragma once

#include "platform/core.h"
#include "platform/own.h"

#include <GL/gl.h>
#include <algorithm>
#include <string>

namespace sample
{

enum Id { Field = 1, Menu, Slider, View, Open, File };

struct State {
    HWND window = nullptr;
    HGLRC context = nullptr;
    HDC viewDevice = nullptr;
    int value = 30;
    bool hovered = false;
    std::string choice = "Half Pipe", file = "No file";
};
inline State state;

inline void button(HDC context, const RECT& area, const char* text)
{
    SelectObject(context, GetStockObject(BLACK_PEN));
    HBRUSH face = CreateSolidBrush(RGB(180, 180, 180));
    HGDIOBJ old = SelectObject(context, face);
    RoundRect(context, area.left, area.top, area.right, area.bottom, 8, 8);
    SelectObject(context, old);
    DeleteObject(face);
    RECT inside = area;
    DrawText(context, text, -1, &inside, DT_CENTER | DT_VCENTER | DT_SINGLELINE);
}

inline void drawView()
{
    RECT area;
    GetClientRect(GetDlgItem(state.window, View), &area);
    wglMakeCurrent(state.viewDevice, state.context);
    glViewport(0, 0, area.right, area.bottom);
    glClearColor(0.2f, 0.2f, 0.25f, 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glLoadIdentity();
    glRotatef(float(state.value) * 3.6f, 0, 0, 1);
    glBegin(GL_TRIANGLES);
    glColor3f(1, 0.8f, 0.2f);
    glVertex2f(0, 0.8f);
    glColor3f(0.9f, 0.3f, 0.2f);
    glVertex2f(-0.7f, -0.5f);
    glColor3f(0.2f, 0.4f, 0.9f);
    glVertex2f(0.7f, -0.5f);
    glEnd();
    SwapBuffers(state.viewDevice);
}

inline void paint(HWND handle, int id)
{
    PAINTSTRUCT record;
    HDC context = BeginPaint(handle, &record);
    RECT area;
    GetClientRect(handle, &area);
    HBRUSH ground = CreateSolidBrush(RGB(140, 140, 140));
    FillRect(context, &area, ground);
    DeleteObject(ground);
    SetBkMode(context, TRANSPARENT);
    if (id == Menu)
        button(context, area, state.choice.c_str());
    else if (id == Open)
        button(context, area, "Open...");
    else if (id == File)
        DrawText(context, state.file.c_str(), -1, &area, DT_SINGLELINE);
    else if (id == Slider) {
        const int x = 5 + state.value * (area.right - 10) / 100;
        RECT track = {5, 8, area.right - 5, 11}, handleArea = {x - 4, 2, x + 5, 17};
        FillRect(context, &track, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
        HBRUSH grip = CreateSolidBrush(state.hovered ? RGB(255, 232, 0) : RGB(220, 220, 220));
        FillRect(context, &handleArea, grip);
        DeleteObject(grip);
        FrameRect(context, &handleArea, static_cast<HBRUSH>(GetStockObject(BLACK_BRUSH)));
    }
    EndPaint(handle, &record);
    if (id == View)
        drawView();
}

inline void openMenu(HWND handle)
{
    HMENU menu = CreatePopupMenu(), shapes = CreatePopupMenu();
    AppendMenu(menu, MF_STRING | MF_CHECKED, 10, "Half Pipe");
    AppendMenu(menu, MF_STRING, 11, "Chisel");
    AppendMenu(menu, MF_SEPARATOR, 0, nullptr);
    AppendMenu(shapes, MF_STRING, 12, "Sphere");
    AppendMenu(shapes, MF_STRING | MF_GRAYED, 13, "Torus");
    AppendMenu(menu, MF_POPUP, reinterpret_cast<UINT_PTR>(shapes), "Shapes");
    RECT area;
    GetWindowRect(handle, &area);
    const int chosen = TrackPopupMenu(menu, TPM_RETURNCMD, area.left, area.bottom, 0, handle, nullptr);
    DestroyMenu(menu);
    if (chosen)
        state.choice = chosen == 10 ? "Half Pipe" : chosen == 11 ? "Chisel" : "Sphere";
}

inline void slide(HWND handle, UINT message, int x, int y)
{
    RECT area;
    GetClientRect(handle, &area);
    const bool inside = plat::contains(area, x, y), held = GetAsyncKeyState(VK_LBUTTON);
    if (message == WM_LBUTTONDOWN || (message == WM_MOUSEMOVE && held && GetCapture() == handle))
        state.value = std::clamp((x - 5) * 100 / (int(area.right) - 10), 0, 100);
    state.hovered = inside || held;
    state.hovered ? void(SetCapture(handle)) : void(ReleaseCapture()); // already while the pointer only hovers
    InvalidateRect(GetDlgItem(state.window, View), nullptr, FALSE);
}

inline LRESULT procedure(HWND handle, UINT message, WPARAM first, LPARAM second)
{
    const int id = handle == state.window ? 0 : int(reinterpret_cast<intptr_t>(plat::windowOf(handle)->menuOrId));
    const bool press = message == WM_LBUTTONDOWN || message == WM_LBUTTONDBLCLK;
    if (message == WM_PAINT)
        paint(handle, id);
    else if (id == Slider && message >= WM_MOUSEMOVE && message <= WM_LBUTTONUP)
        slide(handle, message, int16_t(LOWORD(second)), int16_t(HIWORD(second)));
    else if (id == Menu && press)
        openMenu(handle);
    else if (id == Open && message == WM_LBUTTONUP) {
        plat::FileChooser chooser;
        chooser.title = "Open";
        chooser.types = {{"Scenes", "*.qvp"}};
        if (plat::chooseFile(chooser))
            state.file = chooser.path.substr(chooser.path.rfind('\\') + 1);
        InvalidateRect(GetDlgItem(state.window, File), nullptr, FALSE);
    }
    if (id && message >= WM_MOUSEMOVE && message <= WM_MBUTTONDBLCLK)
        InvalidateRect(handle, nullptr, FALSE);
    return DefWindowProc(handle, message, first, second);
}

inline void open()
{
    WNDCLASSEX c{};
    c.style = CS_DBLCLKS;
    c.lpfnWndProc = procedure;
    c.lpszClassName = "Sample";
    c.hCursor = LoadCursor(nullptr, IDC_ARROW);
    RegisterClassEx(&c);
    state.window = CreateWindowEx(0, "Sample", "Sample", WS_POPUP | WS_CAPTION | WS_CLIPCHILDREN, 100, 100, 360, 240,
                                  nullptr, nullptr, nullptr, nullptr);
    auto add = [&](const char* cls, DWORD exStyle, DWORD style, Id id, int x, int y, int w, int h) {
        return CreateWindowEx(exStyle, cls, "", style | WS_CHILD | WS_VISIBLE | WS_CLIPCHILDREN, x, y, w, h,
                              state.window, reinterpret_cast<HMENU>(intptr_t(id)), nullptr, nullptr);
    };
    add("EDIT", WS_EX_CLIENTEDGE, ES_AUTOHSCROLL, Field, 10, 10, 150, 20);
    add("Sample", 0, 0, Menu, 10, 40, 150, 22);
    add("Sample", 0, 0, Slider, 10, 74, 150, 20);
    add("Sample", 0, 0, Open, 10, 108, 80, 22);
    add("Sample", 0, 0, File, 10, 140, 150, 14);
    HWND view = add("Sample", 0, 0, View, 170, 10, 180, 200);
    state.viewDevice = GetDC(view);
    SetPixelFormat(state.viewDevice, 1, nullptr);
    state.context = wglCreateContext(state.viewDevice);
    ShowWindow(state.window, SW_SHOW);
}

inline void close()
{
    wglDeleteContext(state.context);
    ReleaseDC(GetDlgItem(state.window, View), state.viewDevice);
    DestroyWindow(state.window);
}

}
