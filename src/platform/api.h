// The platform layer's calls, records and constants, under the names known to programmers of the platform.
//
// One small window system in memory serves the plug-in, the installer and the tests. Only what our system uses is
// declared here; our own additions are in own.h. Rules that hold everywhere:
//  - one thread calls everything;
//  - texts are bytes in Windows-1252, colours are 0x00BBGGRR;
//  - a call with an empty or dead handle does nothing and answers 0;
//  - GetLastError() answers the last failure (see the ERROR_ constants).
#pragma once

#include <cstddef>
#include <cstdint>

// ---- Types

typedef int BOOL;
typedef uint8_t BYTE;
typedef uint16_t WORD;
typedef uint32_t UINT;
typedef uint32_t DWORD;
typedef uint32_t COLORREF;
typedef int16_t SHORT;
typedef int32_t LONG;
typedef int32_t HRESULT;
typedef char16_t WCHAR;
typedef uint16_t ATOM;
typedef uintptr_t WPARAM;
typedef intptr_t LPARAM;
typedef intptr_t LRESULT;
typedef uintptr_t UINT_PTR;
typedef intptr_t INT_PTR;
typedef intptr_t LONG_PTR;

constexpr BOOL FALSE = 0;
constexpr BOOL TRUE = 1;

// A handle holds a slot and a use counter in one value, so none comes back within a process.
typedef void* HANDLE;
typedef void* HGDIOBJ;
typedef struct WindowHandle* HWND;
typedef struct ContextHandle* HDC;
typedef struct MenuHandle* HMENU;
typedef struct MemoryHandle* HGLOBAL;
typedef struct ModuleHandle* HINSTANCE;
typedef HINSTANCE HMODULE;
typedef struct PenHandle* HPEN;
typedef struct BrushHandle* HBRUSH;
typedef struct FontHandle* HFONT;
typedef struct BitmapHandle* HBITMAP;
typedef struct RegionHandle* HRGN;
typedef struct CursorHandle* HCURSOR;
typedef struct IconHandle* HICON;
typedef struct KeyHandle* HKEY;
typedef struct ResourceHandle* HRSRC;
typedef struct GlContextHandle* HGLRC;

struct RGBQUAD {
    BYTE rgbBlue, rgbGreen, rgbRed, rgbReserved;
};

constexpr COLORREF RGB(int red, int green, int blue)
{
    return COLORREF(red & 255) | COLORREF(green & 255) << 8 | COLORREF(blue & 255) << 16;
}
constexpr BYTE GetRValue(COLORREF c)
{
    return BYTE(c);
}
constexpr BYTE GetGValue(COLORREF c)
{
    return BYTE(c >> 8);
}
constexpr BYTE GetBValue(COLORREF c)
{
    return BYTE(c >> 16);
}
constexpr WORD LOWORD(uintptr_t v)
{
    return WORD(v);
}
constexpr WORD HIWORD(uintptr_t v)
{
    return WORD(v >> 16);
}

// ---- Constants

enum : DWORD {
    ERROR_SUCCESS = 0,
    ERROR_FILE_NOT_FOUND = 2,
    ERROR_PATH_NOT_FOUND = 3,
    ERROR_ACCESS_DENIED = 5,
    ERROR_NOT_ENOUGH_MEMORY = 8,
    ERROR_NO_MORE_FILES = 18,
    ERROR_SHARING_VIOLATION = 32,
    ERROR_INVALID_PARAMETER = 87,
    ERROR_ALREADY_EXISTS = 183,
    ERROR_MORE_DATA = 234,
    ERROR_NO_MORE_ITEMS = 259,
    ERROR_INVALID_WINDOW_HANDLE = 1400,
    ERROR_TLW_WITH_WSCHILD = 1406
};

// Window messages
enum : UINT {
    WM_CREATE = 0x0001,
    WM_DESTROY = 0x0002,
    WM_SIZE = 0x0005,
    WM_ACTIVATE = 0x0006,
    WM_SETFOCUS = 0x0007,
    WM_KILLFOCUS = 0x0008,
    WM_SETTEXT = 0x000C,
    WM_GETTEXT = 0x000D,
    WM_PAINT = 0x000F,
    WM_CLOSE = 0x0010,
    WM_QUIT = 0x0012,
    WM_ERASEBKGND = 0x0014,
    WM_SETCURSOR = 0x0020,
    WM_DRAWITEM = 0x002B,
    WM_MEASUREITEM = 0x002C,
    WM_SETFONT = 0x0030,
    WM_NCDESTROY = 0x0082,
    WM_KEYDOWN = 0x0100,
    WM_KEYUP = 0x0101,
    WM_CHAR = 0x0102,
    WM_SYSKEYDOWN = 0x0104,
    WM_SYSKEYUP = 0x0105,
    WM_INITDIALOG = 0x0110,
    WM_COMMAND = 0x0111,
    WM_TIMER = 0x0113,
    WM_MOUSEMOVE = 0x0200,
    WM_LBUTTONDOWN = 0x0201,
    WM_LBUTTONUP = 0x0202,
    WM_LBUTTONDBLCLK = 0x0203,
    WM_RBUTTONDOWN = 0x0204,
    WM_RBUTTONUP = 0x0205,
    WM_RBUTTONDBLCLK = 0x0206,
    WM_MBUTTONDOWN = 0x0207,
    WM_MBUTTONUP = 0x0208,
    WM_MBUTTONDBLCLK = 0x0209,
    WM_MOUSEWHEEL = 0x020A // to the window under the pointer; 120 for each step in the upper half of wParam
};

// Virtual keys; letters and digits are their upper-case characters
enum : int {
    VK_LBUTTON = 1,
    VK_RBUTTON = 2,
    VK_MBUTTON = 4,
    VK_BACK = 8,
    VK_TAB = 9,
    VK_RETURN = 13,
    VK_SHIFT = 16,
    VK_CONTROL = 17,
    VK_MENU = 18,
    VK_CAPITAL = 20,
    VK_ESCAPE = 27,
    VK_SPACE = 32,
    VK_PRIOR = 33,
    VK_NEXT = 34,
    VK_END = 35,
    VK_HOME = 36,
    VK_LEFT = 37,
    VK_UP = 38,
    VK_RIGHT = 39,
    VK_DOWN = 40,
    VK_INSERT = 45,
    VK_DELETE = 46,
    VK_F10 = 121
};

// Window styles
enum : DWORD {
    WS_POPUP = 0x80000000,
    WS_CHILD = 0x40000000,
    WS_VISIBLE = 0x10000000,
    WS_DISABLED = 0x08000000,
    WS_CLIPSIBLINGS = 0x04000000,
    WS_CLIPCHILDREN = 0x02000000,
    WS_CAPTION = 0x00C00000,
    WS_BORDER = 0x00800000,
    WS_SYSMENU = 0x00080000,
    WS_THICKFRAME = 0x00040000,
    WS_MINIMIZEBOX = 0x00020000,
    WS_MAXIMIZEBOX = 0x00010000,
    WS_TABSTOP = 0x00010000
};
enum : DWORD { WS_EX_DLGMODALFRAME = 0x0001, WS_EX_TOPMOST = 0x0008, WS_EX_CLIENTEDGE = 0x0200 };
enum : UINT { CS_DBLCLKS = 0x0008, CS_NOCLOSE = 0x0200 };
enum : DWORD { ES_AUTOHSCROLL = 0x0080, ES_MULTILINE = 0x0004 };
enum : UINT { EM_SETSEL = 0x00B1, EM_SETLIMITTEXT = 0x00C5 };
constexpr int CW_USEDEFAULT = int(0x80000000);
enum : int { SW_HIDE = 0, SW_SHOW = 5 };
enum : UINT {
    SWP_NOSIZE = 1,
    SWP_NOMOVE = 2,
    SWP_NOZORDER = 4,
    SWP_NOREDRAW = 8,
    SWP_NOACTIVATE = 16,
    SWP_SHOWWINDOW = 64,
    SWP_HIDEWINDOW = 128
};
inline const HWND HWND_TOP = nullptr;
inline const HWND HWND_TOPMOST = reinterpret_cast<HWND>(intptr_t(-1));
enum : int { SM_CXSCREEN = 0, SM_CYSCREEN = 1 };
enum : UINT { CWP_ALL = 0, CWP_SKIPINVISIBLE = 1, CWP_SKIPDISABLED = 2 };
enum : int { GWL_STYLE = -16, GWLP_WNDPROC = -4, GWLP_USERDATA = -21 };
enum : UINT { PM_NOREMOVE = 0, PM_REMOVE = 1 };
enum : int { IDC_ARROW = 32512, IDC_IBEAM = 32513, IDC_WAIT = 32514, IDC_HAND = 32649 };

// Drawing
enum : int { WHITE_BRUSH = 0, BLACK_BRUSH = 4, NULL_BRUSH = 5, WHITE_PEN = 6, BLACK_PEN = 7, NULL_PEN = 8 };
enum : int { PS_SOLID = 0 };
enum : int { HS_FDIAGONAL = 2 };
enum : DWORD { SRCCOPY = 0x00CC0020, SRCINVERT = 0x00660046 };
enum : int { ALTERNATE = 1 };
enum : UINT { DIB_RGB_COLORS = 0 };
enum : DWORD { BI_RGB = 0 };

// Text and fonts
enum : UINT {
    DT_LEFT = 0,
    DT_CENTER = 1,
    DT_VCENTER = 4,
    DT_WORDBREAK = 0x10,
    DT_SINGLELINE = 0x20,
    DT_NOPREFIX = 0x800
};
enum : int { TRANSPARENT = 1, OPAQUE = 2 };
enum : int { FW_NORMAL = 400, FW_BOLD = 700 };
enum : DWORD {
    DEFAULT_CHARSET = 1,
    DEFAULT_PITCH = 0,
    OUT_DEFAULT_PRECIS = 0,
    CLIP_DEFAULT_PRECIS = 0,
    DEFAULT_QUALITY = 0
};
enum : DWORD { TRUETYPE_FONTTYPE = 4 };

// Menus, boxes, tool tips
enum : UINT {
    MF_STRING = 0,
    MF_GRAYED = 1,
    MF_CHECKED = 8,
    MF_POPUP = 0x10,
    MF_OWNERDRAW = 0x100,
    MF_BYPOSITION = 0x400,
    MF_SEPARATOR = 0x800
};
enum : UINT { TPM_LEFTALIGN = 0, TPM_RETURNCMD = 0x100 };
enum : UINT { ODA_DRAWENTIRE = 1, ODA_SELECT = 2, ODS_SELECTED = 1 };
enum : UINT { MB_OK = 0 };
enum : int { IDOK = 1, IDCANCEL = 2 };
enum : UINT { TTM_ADDTOOL = 0x0404, TTM_SETMAXTIPWIDTH = 0x0418, TTF_SUBCLASS = 0x10 };
enum : DWORD { TTS_ALWAYSTIP = 1, TTS_NOPREFIX = 2 };

// Memory, files, registry, resources
enum : UINT { CF_UNICODETEXT = 13 };
enum : UINT { GMEM_MOVEABLE = 2, GMEM_ZEROINIT = 0x40 };
enum : DWORD {
    GENERIC_READ = 0x80000000,
    GENERIC_WRITE = 0x40000000,
    FILE_SHARE_READ = 1,
    CREATE_ALWAYS = 2,
    OPEN_EXISTING = 3,
    OPEN_ALWAYS = 4,
    FILE_FLAG_DELETE_ON_CLOSE = 0x04000000,
    FILE_ATTRIBUTE_NORMAL = 0x80
};
enum : DWORD { FILE_BEGIN = 0, FILE_CURRENT = 1, FILE_END = 2 };
enum : DWORD { INVALID_SET_FILE_POINTER = 0xFFFFFFFF, INVALID_FILE_SIZE = 0xFFFFFFFF };
enum : DWORD { INVALID_FILE_ATTRIBUTES = 0xFFFFFFFF, FILE_ATTRIBUTE_DIRECTORY = 0x10, FILE_ATTRIBUTE_LINK = 0x400 };
inline const HANDLE INVALID_HANDLE_VALUE = reinterpret_cast<HANDLE>(intptr_t(-1));
enum : DWORD { MOVEFILE_REPLACE_EXISTING = 1 };
enum : int { CSIDL_PERSONAL = 5, CSIDL_APPDATA = 26 };
enum : int { MAX_PATH = 1024 }; // bytes: letters that aren't Latin take two or three
inline const HKEY HKEY_LOCAL_MACHINE = reinterpret_cast<HKEY>(uintptr_t(0x80000002));
enum : DWORD { KEY_READ = 0x20019, REG_SZ = 1 };
enum : int { RT_CURSOR = 1, RT_BITMAP = 2, RT_ICON = 3, RT_DIALOG = 5 }; // others are four-letter codes such as 'PiPL'

// OpenGL
enum : DWORD { PFD_DOUBLEBUFFER = 1, PFD_DRAW_TO_WINDOW = 4, PFD_SUPPORT_OPENGL = 32 };
enum : BYTE { PFD_TYPE_RGBA = 0 };

DWORD GetLastError();
void SetLastError(DWORD);

// ---- Windows

struct POINT {
    LONG x, y;
};
struct RECT {
    LONG left, top, right, bottom;
};
typedef LRESULT (*WNDPROC)(HWND, UINT message, WPARAM, LPARAM);
struct WNDCLASSEX {
    UINT style;
    WNDPROC lpfnWndProc;
    HINSTANCE hInstance;
    HICON hIcon;
    HCURSOR hCursor;
    HBRUSH hbrBackground;
    const char *lpszMenuName, *lpszClassName;
};
struct CREATESTRUCT {
    void* lpCreateParams;
    HINSTANCE hInstance;
    HWND hwndParent;
    int x, y, cx, cy;
    LONG style;
};

ATOM RegisterClassEx(const WNDCLASSEX*);
HWND CreateWindowEx(DWORD exStyle, const char* cls, const char* text, DWORD style, int x, int y, int w, int h,
                    HWND parent, HMENU menuOrId, HINSTANCE, void* param);
BOOL DestroyWindow(HWND);
BOOL IsWindow(HWND);
HWND SetParent(HWND, HWND newParent);
HWND GetParent(HWND);
BOOL IsChild(HWND ancestor, HWND);
BOOL ShowWindow(HWND, int show);
BOOL IsWindowVisible(HWND);
BOOL EnableWindow(HWND, BOOL);
BOOL IsWindowEnabled(HWND);
BOOL MoveWindow(HWND, int x, int y, int w, int h, BOOL repaint);
BOOL SetWindowPos(HWND, HWND after, int x, int y, int w, int h, UINT flags);
BOOL AdjustWindowRectEx(RECT*, DWORD style, BOOL menu, DWORD exStyle);
BOOL GetClientRect(HWND, RECT*);
BOOL GetWindowRect(HWND, RECT*);
BOOL ClientToScreen(HWND, POINT*);
BOOL ScreenToClient(HWND, POINT*);
int MapWindowPoints(HWND from, HWND to, POINT*, UINT count);
int GetSystemMetrics(int index);
HWND ChildWindowFromPointEx(HWND, POINT, UINT flags);
BOOL EnumChildWindows(HWND, BOOL (*)(HWND, LPARAM), LPARAM);
BOOL EnumThreadWindows(DWORD thread, BOOL (*)(HWND, LPARAM), LPARAM);
DWORD GetCurrentThreadId();
BOOL SetProp(HWND, const char*, HANDLE);
HANDLE GetProp(HWND, const char*);
HANDLE RemoveProp(HWND, const char*);
LONG_PTR GetWindowLongPtr(HWND, int which);
LONG_PTR SetWindowLongPtr(HWND, int which, LONG_PTR); // GWL_STYLE, GWLP_WNDPROC, GWLP_USERDATA
BOOL SetWindowText(HWND, const char*);
int GetWindowText(HWND, char* out, int size);
BOOL InvalidateRect(HWND, const RECT* area, BOOL erase);
BOOL UpdateWindow(HWND);
HWND SetFocus(HWND);
HWND GetFocus();
HWND GetForegroundWindow();
HWND SetCapture(HWND);
BOOL ReleaseCapture();
HWND GetCapture();

// ---- Messages and queue

struct MSG {
    HWND hwnd;
    UINT message;
    WPARAM wParam;
    LPARAM lParam;
    DWORD time;
    POINT pt;
};
BOOL PeekMessage(MSG*, HWND window, UINT first, UINT last, UINT remove);
BOOL GetMessage(MSG*, HWND, UINT, UINT);
BOOL TranslateMessage(const MSG*);
LRESULT DispatchMessage(const MSG*);
BOOL PostMessage(HWND, UINT, WPARAM, LPARAM);
LRESULT SendMessage(HWND, UINT, WPARAM, LPARAM);
void PostQuitMessage(int code);
LRESULT DefWindowProc(HWND, UINT, WPARAM, LPARAM);
LRESULT CallWindowProc(WNDPROC, HWND, UINT, WPARAM, LPARAM);
UINT_PTR SetTimer(HWND, UINT_PTR id, UINT ms, void (*)(HWND, UINT, UINT_PTR, DWORD));
BOOL KillTimer(HWND, UINT_PTR id);

// ---- Live input and clock

// Negative while the key is held: the first one when the message being handled came, the second one now. Handlers ask
// the first one, long operations the second.
SHORT GetKeyState(int key);
SHORT GetAsyncKeyState(int key);
BOOL GetCursorPos(POINT*);
void Sleep(DWORD ms);
DWORD GetTickCount();
struct SYSTEMTIME {
    WORD wYear, wMonth, wDayOfWeek, wDay, wHour, wMinute, wSecond, wMilliseconds;
};
void GetSystemTime(SYSTEMTIME*); // UTC
HCURSOR LoadCursor(HINSTANCE module, int id);
HCURSOR SetCursor(HCURSOR);
HICON LoadIcon(HINSTANCE, int id);
BOOL MessageBeep(UINT);

// ---- Drawing

struct PAINTSTRUCT {
    HDC hdc;
    BOOL fErase;
    RECT rcPaint;
};
struct BITMAPINFOHEADER {
    DWORD biSize;
    LONG biWidth, biHeight;
    WORD biPlanes, biBitCount;
    DWORD biCompression, biSizeImage;
    LONG biXPelsPerMeter, biYPelsPerMeter;
    DWORD biClrUsed, biClrImportant;
}; // 40 bytes
struct BITMAPINFO {
    BITMAPINFOHEADER bmiHeader;
    RGBQUAD bmiColors[1];
}; // blue, green, red, 0
HDC GetDC(HWND window);
HDC GetDCEx(HWND, HRGN, DWORD flags);
int ReleaseDC(HWND, HDC);
HDC BeginPaint(HWND, PAINTSTRUCT*);
BOOL EndPaint(HWND, const PAINTSTRUCT*);
HDC CreateCompatibleDC(HDC);
BOOL DeleteDC(HDC);
HGDIOBJ SelectObject(HDC, HGDIOBJ);
HGDIOBJ GetStockObject(int);
BOOL DeleteObject(HGDIOBJ);
HBITMAP CreateDIBSection(HDC, const BITMAPINFO*, UINT, void** bits, HANDLE, DWORD);
int SetDIBitsToDevice(HDC, int x, int y, DWORD w, DWORD h, int sx, int sy, UINT firstLine, UINT lines, const void* bits,
                      const BITMAPINFO*, UINT);
BOOL BitBlt(HDC, int x, int y, int w, int h, HDC from, int sx, int sy, DWORD mode);
BOOL StretchBlt(HDC, int x, int y, int w, int h, HDC from, int sx, int sy, int sw, int sh, DWORD mode);
COLORREF GetPixel(HDC, int x, int y);
HPEN CreatePen(int style, int width, COLORREF);
HBRUSH CreateSolidBrush(COLORREF);
HBRUSH CreateHatchBrush(int style, COLORREF);
BOOL SetBrushOrgEx(HDC, int x, int y, POINT* old);
BOOL MoveToEx(HDC, int x, int y, POINT* old);
BOOL LineTo(HDC, int x, int y);
BOOL Polyline(HDC, const POINT*, int);
BOOL Polygon(HDC, const POINT*, int);
BOOL Rectangle(HDC, int l, int t, int r, int b);
BOOL Ellipse(HDC, int l, int t, int r, int b);
BOOL RoundRect(HDC, int l, int t, int r, int b, int cornerWidth, int cornerHeight);
int FillRect(HDC, const RECT*, HBRUSH);
int FrameRect(HDC, const RECT*, HBRUSH);
BOOL InvertRect(HDC, const RECT*);
BOOL DrawFocusRect(HDC, const RECT*);
HRGN CreatePolygonRgn(const POINT*, int, int mode);
BOOL FillRgn(HDC, HRGN, HBRUSH);
BOOL FrameRgn(HDC, HRGN, HBRUSH, int w, int h);
int IntersectClipRect(HDC, int l, int t, int r, int b);
int SelectClipRgn(HDC, HRGN region);
BOOL BeginPath(HDC);
BOOL EndPath(HDC);
BOOL FillPath(HDC);
BOOL AngleArc(HDC, int x, int y, DWORD radius, float start, float sweep);

// ---- Text and fonts

HFONT CreateFont(int height, int width, int escapement, int orientation, int weight, DWORD italic, DWORD underline,
                 DWORD strikeOut, DWORD charSet, DWORD outPrecision, DWORD clipPrecision, DWORD quality,
                 DWORD pitchAndFamily, const char* face);
int DrawText(HDC, const char*, int length, RECT*, UINT flags);
int DrawTextExW(HDC, WCHAR*, int length, RECT*, UINT flags, void*);
DWORD GetTabbedTextExtent(HDC, const char*, int length, int, const int*); // width + height × 65536
int SetBkMode(HDC, int);
COLORREF SetBkColor(HDC, COLORREF);
COLORREF SetTextColor(HDC, COLORREF); // answer the old value
struct TEXTMETRIC {
    LONG tmHeight, tmAscent, tmDescent, tmInternalLeading, tmExternalLeading, tmAveCharWidth, tmMaxCharWidth;
};
BOOL GetTextMetrics(HDC, TEXTMETRIC*);
BOOL GetCharWidth32(HDC, UINT first, UINT last, int* widths);
BOOL GetCharWidth32W(HDC, UINT, UINT, int*);
struct LOGFONT {
    LONG lfHeight, lfWeight;
    BYTE lfItalic, lfCharSet, lfPitchAndFamily;
    char lfFaceName[32];
};
struct ENUMLOGFONTEX {
    LOGFONT elfLogFont;
    char elfFullName[64];
};
int EnumFontFamiliesEx(HDC, const LOGFONT*, int (*)(const ENUMLOGFONTEX*, const TEXTMETRIC*, DWORD type, LPARAM),
                       LPARAM, DWORD);

// ---- Popup menus

HMENU CreatePopupMenu();
BOOL AppendMenu(HMENU, UINT flags, UINT_PTR idOrSubmenu, const char* text);
int TrackPopupMenu(HMENU, UINT flags, int x, int y, int, HWND owner, const RECT*);
BOOL DestroyMenu(HMENU); // with its submenus
struct TOOLINFO {
    UINT uFlags;
    HWND hwnd;
    UINT_PTR uId;
    RECT rect;
    const char* lpszText;
};
struct MEASUREITEMSTRUCT {
    UINT itemID, itemWidth, itemHeight;
};
struct DRAWITEMSTRUCT {
    UINT itemID, itemAction, itemState;
    HDC hDC;
    RECT rcItem;
}; // action 1 whole item, 2 selection changed; state 1 selected

// ---- Boxes and template dialogs

int MessageBox(HWND owner, const char* text, const char* title, UINT type); // 1
INT_PTR DialogBoxParam(HINSTANCE, int id, HWND owner, INT_PTR (*proc)(HWND, UINT, WPARAM, LPARAM), LPARAM);
BOOL EndDialog(HWND, INT_PTR result);
HWND GetDlgItem(HWND, int id);
BOOL SetDlgItemText(HWND, int id, const char*);
UINT GetDlgItemText(HWND, int id, char* out, int size);

// ---- Clipboard and movable memory

BOOL OpenClipboard(HWND);
HANDLE GetClipboardData(UINT format);
BOOL CloseClipboard();
HGLOBAL GlobalAlloc(UINT flags, size_t size);
void* GlobalLock(HGLOBAL);
BOOL GlobalUnlock(HGLOBAL);
HGLOBAL GlobalReAlloc(HGLOBAL, size_t size, UINT flags);
size_t GlobalSize(HGLOBAL);
HGLOBAL GlobalFree(HGLOBAL); // null when freed

// ---- Files, paths, folders

HANDLE CreateFile(const char* path, DWORD access, DWORD share, void*, DWORD disposition, DWORD flags,
                  HANDLE); // (HANDLE)-1 on failure
BOOL ReadFile(HANDLE, void*, DWORD, DWORD* count, void*);
BOOL WriteFile(HANDLE, const void*, DWORD, DWORD* count, void*);
DWORD SetFilePointer(HANDLE, LONG offset, LONG*, DWORD from);
DWORD GetFileSize(HANDLE, DWORD*);
BOOL CloseHandle(HANDLE);
DWORD GetFileAttributes(const char*);
BOOL CreateDirectory(const char*, void*);
BOOL RemoveDirectory(const char*);
BOOL DeleteFile(const char*);
BOOL MoveFile(const char* from, const char* to);
BOOL MoveFileEx(const char* from, const char* to, DWORD flags);
struct WIN32_FIND_DATA {
    DWORD dwFileAttributes;
    char cFileName[260];
};
HANDLE FindFirstFile(const char* pattern, WIN32_FIND_DATA*);
BOOL FindNextFile(HANDLE, WIN32_FIND_DATA*);
BOOL FindClose(HANDLE);
DWORD GetModuleFileName(HMODULE module, char* out, DWORD size);
HRESULT SHGetFolderPath(HWND, int folder, HANDLE, DWORD, char* out); // 0 = done

// ---- Registry

LONG RegOpenKeyEx(HKEY root, const char* key, DWORD, DWORD, HKEY* out);
LONG RegCloseKey(HKEY); // 0 = done
LONG RegEnumValue(HKEY, DWORD index, char* name, DWORD* nameSize, DWORD*, DWORD* type, BYTE* data, DWORD* dataSize);
LONG RegQueryValueEx(HKEY, const char* name, DWORD*, DWORD* type, BYTE* data, DWORD* dataSize);

// ---- Resources

HRSRC FindResource(HMODULE, int id, int type);
HGLOBAL LoadResource(HMODULE, HRSRC);
void* LockResource(HGLOBAL);
DWORD SizeofResource(HMODULE, HRSRC);

// ---- OpenGL windows

struct PIXELFORMATDESCRIPTOR {
    WORD nSize, nVersion;
    DWORD dwFlags;
    BYTE iPixelType, cColorBits, cAlphaBits, cDepthBits;
};
int ChoosePixelFormat(HDC, const PIXELFORMATDESCRIPTOR*);
BOOL SetPixelFormat(HDC, int, const PIXELFORMATDESCRIPTOR*);
HGLRC wglCreateContext(HDC);
BOOL wglShareLists(HGLRC, HGLRC);
BOOL wglMakeCurrent(HDC, HGLRC);
BOOL wglDeleteContext(HGLRC);
HGLRC wglGetCurrentContext();
HDC wglGetCurrentDC();
BOOL SwapBuffers(HDC);
