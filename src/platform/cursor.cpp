// Cursors, icons and the beep.
#include "platform/core.h"
#include "platform/resource_data.h"

#include <utility>

using namespace plat;

static_assert(int(ArrowCursor) == IDC_ARROW && int(TextCursor) == IDC_IBEAM && int(WaitCursor) == IDC_WAIT &&
              int(HandCursor) == IDC_HAND);

namespace
{

struct Icon {
    Picture picture;
};

HandleTable<Cursor> cursors;
HandleTable<Icon> icons;
HCURSOR shown;

// One id always gives the same handle.
template <class Handle>
Handle& knownHandle(int id)
{
    static std::map<int, Handle>& known = *new std::map<int, Handle>;
    return known[id];
}

}

HCURSOR LoadCursor(HINSTANCE module, int id)
{
    HCURSOR& known = knownHandle<HCURSOR>(id);
    if (!known) {
        auto cursor = std::make_unique<Cursor>();
        cursor->id = id;
        cursor->own = module && resourcePicture(id, RT_CURSOR, cursor->picture);
        if (module && !cursor->own)
            return LoadCursor(nullptr, IDC_ARROW);
        known = static_cast<HCURSOR>(cursors.add(std::move(cursor)));
    }
    return known;
}

HCURSOR SetCursor(HCURSOR cursor)
{
    HCURSOR old = std::exchange(shown, cursor);
    if (cursor != old)
        outlet().setCursor(shownCursor().id, shownCursor().own ? &shownCursor().picture : nullptr);
    return old;
}

const Cursor& plat::shownCursor()
{
    static const Cursor arrow;
    const Cursor* cursor = cursors.find(shown);
    return cursor ? *cursor : arrow;
}

HICON LoadIcon(HINSTANCE, int id)
{
    HICON& known = knownHandle<HICON>(id);
    auto icon = std::make_unique<Icon>();
    if (!known && resourcePicture(id, RT_ICON, icon->picture))
        known = static_cast<HICON>(icons.add(std::move(icon)));
    return known;
}

const Picture* plat::iconPicture(HICON handle)
{
    const Icon* icon = icons.find(handle);
    return icon ? &icon->picture : nullptr;
}

BOOL MessageBeep(UINT type)
{
    lastShown("beep") = std::to_string(type);
    outlet().beep();
    return TRUE;
}
