#include "keyboard.h"

#include <cstdlib>
#include <string_view>

#define explicit explicit_   // the next header has members of this name
#include <xcb/xkb.h>
#undef explicit
#include <xkbcommon/xkbcommon-compose.h>
#include <xkbcommon/xkbcommon-keysyms.h>
#include <xkbcommon/xkbcommon-x11.h>

#include "toolkit/input.h"

namespace display {

namespace {

constexpr char usual_locale[] = "C.UTF-8";

struct Row {
    xkb_keysym_t symbol;
    int32_t key;
};

constexpr Row keys[] = {
    {XKB_KEY_BackSpace, VK_BACK},
    {XKB_KEY_Tab, VK_TAB},
    {XKB_KEY_ISO_Left_Tab, VK_TAB},
    {XKB_KEY_Clear, VK_CLEAR},
    {XKB_KEY_Return, VK_RETURN},
    {XKB_KEY_KP_Enter, VK_RETURN},
    {XKB_KEY_Shift_L, VK_SHIFT},
    {XKB_KEY_Shift_R, VK_SHIFT},
    {XKB_KEY_Control_L, VK_CONTROL},
    {XKB_KEY_Control_R, VK_CONTROL},
    {XKB_KEY_Alt_L, VK_MENU},
    {XKB_KEY_Alt_R, VK_MENU},
    {XKB_KEY_Meta_L, VK_MENU},
    {XKB_KEY_Pause, VK_PAUSE},
    {XKB_KEY_Break, VK_CANCEL},
    {XKB_KEY_Caps_Lock, VK_CAPITAL},
    {XKB_KEY_Escape, VK_ESCAPE},
    {XKB_KEY_space, VK_SPACE},
    {XKB_KEY_Prior, VK_PRIOR},
    {XKB_KEY_Next, VK_NEXT},
    {XKB_KEY_End, VK_END},
    {XKB_KEY_Home, VK_HOME},
    {XKB_KEY_Left, VK_LEFT},
    {XKB_KEY_Up, VK_UP},
    {XKB_KEY_Right, VK_RIGHT},
    {XKB_KEY_Down, VK_DOWN},
    {XKB_KEY_Print, VK_SNAPSHOT},
    {XKB_KEY_Insert, VK_INSERT},
    {XKB_KEY_Delete, VK_DELETE},
    {XKB_KEY_Help, VK_HELP},
    {XKB_KEY_Menu, VK_APPS},
    {XKB_KEY_Num_Lock, VK_NUMLOCK},
    {XKB_KEY_Scroll_Lock, VK_SCROLL},
    {XKB_KEY_KP_Multiply, VK_MULTIPLY},
    {XKB_KEY_KP_Add, VK_ADD},
    {XKB_KEY_KP_Subtract, VK_SUBTRACT},
    {XKB_KEY_KP_Divide, VK_DIVIDE},
    {XKB_KEY_KP_Decimal, VK_DECIMAL},
    {XKB_KEY_KP_Separator, VK_DECIMAL},
    {XKB_KEY_KP_Prior, VK_PRIOR},
    {XKB_KEY_KP_Next, VK_NEXT},
    {XKB_KEY_KP_End, VK_END},
    {XKB_KEY_KP_Home, VK_HOME},
    {XKB_KEY_KP_Left, VK_LEFT},
    {XKB_KEY_KP_Up, VK_UP},
    {XKB_KEY_KP_Right, VK_RIGHT},
    {XKB_KEY_KP_Down, VK_DOWN},
    {XKB_KEY_KP_Begin, VK_CLEAR},
    {XKB_KEY_KP_Insert, VK_INSERT},
    {XKB_KEY_KP_Delete, VK_DELETE},
    {XKB_KEY_semicolon, VK_OEM_1},
    {XKB_KEY_plus, VK_OEM_PLUS},
    {XKB_KEY_equal, VK_OEM_PLUS},
    {XKB_KEY_comma, VK_OEM_COMMA},
    {XKB_KEY_minus, VK_OEM_MINUS},
    {XKB_KEY_period, VK_OEM_PERIOD},
    {XKB_KEY_slash, VK_OEM_2},
    {XKB_KEY_grave, VK_OEM_3},
    {XKB_KEY_bracketleft, VK_OEM_4},
    {XKB_KEY_backslash, VK_OEM_5},
    {XKB_KEY_bracketright, VK_OEM_6},
    {XKB_KEY_apostrophe, VK_OEM_7},
};

int32_t numberOfSymbol(xkb_keysym_t symbol) {
    if (symbol >= XKB_KEY_a && symbol <= XKB_KEY_z) return static_cast<int32_t>(symbol - XKB_KEY_a) + 'A';
    if ((symbol >= XKB_KEY_A && symbol <= XKB_KEY_Z) || (symbol >= XKB_KEY_0 && symbol <= XKB_KEY_9))
        return static_cast<int32_t>(symbol);
    if (symbol >= XKB_KEY_F1 && symbol <= XKB_KEY_F24) return static_cast<int32_t>(symbol - XKB_KEY_F1) + VK_F1;
    if (symbol >= XKB_KEY_KP_0 && symbol <= XKB_KEY_KP_9)
        return static_cast<int32_t>(symbol - XKB_KEY_KP_0) + VK_NUMPAD0;
    for (const Row& row : keys)
        if (row.symbol == symbol) return row.key;
    return 0;
}

}   // namespace

const char* localeOfLetters() {
    const char* locale = usual_locale;
    for (const char* name : {"LANG", "LC_CTYPE", "LC_ALL"})
        if (const char* set = std::getenv(name); set && *set) locale = set;
    return locale;
}

Keyboard::Keyboard(Connection& connection) : connection_(connection), context_(xkb_context_new(XKB_CONTEXT_NO_FLAGS)) {
    xcb_connection_t* server = connection.server;
    if (!xkb_x11_setup_xkb_extension(server, 1, 0, XKB_X11_SETUP_XKB_EXTENSION_NO_FLAGS, nullptr, nullptr, &firstEvent_,
                                     nullptr))
        return;
    device_ = xkb_x11_get_core_keyboard_device_id(server);
    loadLayout();

    xkb_context_set_log_level(context_, XKB_LOG_LEVEL_CRITICAL);
    xkb_compose_table* table =   // how dead keys combine
        xkb_compose_table_new_from_locale(context_, localeOfLetters(), XKB_COMPOSE_COMPILE_NO_FLAGS);
    if (!table)   // not known, such as en_DE.UTF-8, or not in UTF-8, such as pl_PL
        table = xkb_compose_table_new_from_locale(context_, usual_locale, XKB_COMPOSE_COMPILE_NO_FLAGS);
    if (table) compose_ = xkb_compose_state_new(table, XKB_COMPOSE_STATE_NO_FLAGS);

    constexpr uint16_t events =
        XCB_XKB_EVENT_TYPE_NEW_KEYBOARD_NOTIFY | XCB_XKB_EVENT_TYPE_MAP_NOTIFY | XCB_XKB_EVENT_TYPE_STATE_NOTIFY;
    constexpr uint16_t all_parts = 0xFF, all_states = 0x3FFF;
    xcb_xkb_select_events_details_t details{};   // without them a change of layout goes unnoticed
    details.affectState = details.stateDetails = all_states;
    details.affectNewKeyboard = details.newKeyboardDetails = XCB_XKB_NKN_DETAIL_KEYCODES;
    const auto device = static_cast<uint16_t>(device_);
    xcb_xkb_select_events_aux(server, device, events, 0, 0, all_parts, all_parts, &details);
    constexpr uint32_t repeats =
        XCB_XKB_PER_CLIENT_FLAG_DETECTABLE_AUTO_REPEAT;   // no release between repeated presses
    xcb_xkb_per_client_flags(server, device, repeats, repeats, 0, 0, 0);
}

void Keyboard::loadLayout() {
    xkb_state_unref(state_);
    xkb_keymap_unref(layout_);
    layout_ = xkb_x11_keymap_new_from_device(context_, connection_.server, device_, XKB_KEYMAP_COMPILE_NO_FLAGS);
    state_ = layout_ ? xkb_x11_state_new_from_device(layout_, connection_.server, device_) : nullptr;
}

// A key has its number from the symbol that it makes alone, else from that with Shift (digits on some layouts), else from another layout of the
// person's (letters that are not Latin), else from its place. So the number stays the same while he lets Shift go before the key.
int32_t Keyboard::numberOf(uint8_t code) const {
    const int32_t now = numberOfSymbol(xkb_state_key_get_one_sym(state_, code));
    if ((now >= VK_NUMPAD0 && now < VK_F1) || code == 0) return now;   // the keypad's depend on its lock
    const xkb_layout_index_t layouts = xkb_keymap_num_layouts_for_key(layout_, code);
    const xkb_layout_index_t current = xkb_state_key_get_layout(state_, code);
    for (xkb_layout_index_t each = 0; each < layouts; ++each)
        for (xkb_level_index_t level = 0; level < 2; ++level) {
            const xkb_keysym_t* symbols = nullptr;
            const xkb_layout_index_t layout = (current + each) % layouts;
            if (xkb_keymap_key_get_syms_by_level(layout_, code, layout, level, &symbols) > 0)
                if (const int32_t number = numberOfSymbol(symbols[0])) return number;
        }
    constexpr uint8_t first = 10;   // the key of 1, from which each row goes on; the gaps write nothing
    constexpr std::string_view places = "1234567890-=  qwertyuiop[]  asdfghjkl;'` \\zxcvbnm,./";
    const bool writes = code >= first && code < first + places.size() && places[code - first] != ' ';
    return writes ? numberOfSymbol(static_cast<uint8_t>(places[code - first])) : 0;
}

// What the dead key that waits writes by itself, as people get it by the space bar.
std::string Keyboard::accent() const {
    xkb_compose_state* alone =
        xkb_compose_state_new(xkb_compose_state_get_compose_table(compose_), XKB_COMPOSE_STATE_NO_FLAGS);
    char text[8] = "";
    for (const xkb_keysym_t symbol : {dead_, xkb_keysym_t{XKB_KEY_space}}) xkb_compose_state_feed(alone, symbol);
    if (xkb_compose_state_get_status(alone) == XKB_COMPOSE_COMPOSED)
        xkb_compose_state_get_utf8(alone, text, sizeof text);
    xkb_compose_state_unref(alone);
    return text;
}

std::optional<Keyboard::Key> Keyboard::take(uint8_t code, bool down, uint16_t modifiers) {
    if (!state_) return std::nullopt;
    // As it was with this key. A layout that has just been loaded brings the state of now, and a scanner may be further by then: when
    // another keyboard is used than before, the server tells a new layout.
    constexpr uint32_t all_modifiers = 0xFF, first_layout_bit = 13, all_layouts = 3;
    xkb_state_update_mask(state_, modifiers & all_modifiers, 0, 0, 0, 0, modifiers >> first_layout_bit & all_layouts);
    const int32_t number = numberOf(code);
    char text[64] = "";
    xkb_state_key_get_utf8(state_, code, text, sizeof text);
    if (number == VK_SPACE && static_cast<uint8_t>(text[0]) >= 0x80)
        text[0] = ' ', text[1] = 0;   // some layouts have blanks that don't break, too near to AltGr and Shift
    if (down && compose_) {
        const xkb_keysym_t symbol = xkb_state_key_get_one_sym(state_, code);
        const bool isFirst = xkb_compose_state_get_status(compose_) != XKB_COMPOSE_COMPOSING;
        if (isHeld(XKB_MOD_NAME_ALT) && !isHeld(XKB_MOD_NAME_CTRL))
            xkb_compose_state_reset(compose_);   // it chooses a button or a menu
        else if (xkb_compose_state_feed(compose_, symbol) == XKB_COMPOSE_FEED_ACCEPTED)   // not of Shift and its like
            switch (xkb_compose_state_get_status(compose_)) {
            case XKB_COMPOSE_COMPOSING:
                if (isFirst) dead_ = symbol;
                return std::nullopt;
            case XKB_COMPOSE_CANCELLED: {
                xkb_compose_state_reset(compose_);
                if (number == VK_BACK || number == VK_ESCAPE) return std::nullopt;   // only takes the accent back
                const std::string before = accent();
                std::optional<Key> key = take(code, down, modifiers);
                if (key && static_cast<uint8_t>(key->text[0]) > ' ') key->text.insert(0, before);
                return key;
            }
            case XKB_COMPOSE_COMPOSED:
                xkb_compose_state_get_utf8(compose_, text, sizeof text);
                xkb_compose_state_reset(compose_);
                break;
            case XKB_COMPOSE_NOTHING: break;
            }
    }
    if (number == VK_DELETE || isCommand(number, text[0])) text[0] = 0;   // it makes no character
    return Key{number, down ? text : ""};
}

bool Keyboard::isHeld(const char* modifier) const {
    return xkb_state_mod_name_is_active(state_, modifier, XKB_STATE_MODS_EFFECTIVE) > 0;
}

// Ctrl makes control characters of letters and a few signs, and commands of all others: 1 and + aren't typed then. Together with Alt it
// may stand for AltGr.
bool Keyboard::isCommand(int32_t number, char character) const {
    const bool isDigit = number >= '0' && number <= '9';   // 8 would be the character of Delete
    return (isDigit || static_cast<uint8_t>(character) >= ' ') && isHeld(XKB_MOD_NAME_CTRL) &&
           !isHeld(XKB_MOD_NAME_ALT) && !isHeld("Mod5");
}

bool Keyboard::handleEvent(const xcb_generic_event_t& event) {
    if (!firstEvent_ || (event.response_type & 0x7F) != firstEvent_) return false;
    const auto& change = reinterpret_cast<const xcb_xkb_state_notify_event_t&>(event);
    if (change.xkbType != XCB_XKB_STATE_NOTIFY)
        loadLayout();
    else if (state_)
        xkb_state_update_mask(state_, change.baseMods, change.latchedMods, change.lockedMods,
                              static_cast<xkb_layout_index_t>(change.baseGroup),
                              static_cast<xkb_layout_index_t>(change.latchedGroup), change.lockedGroup);
    return true;
}

}   // namespace display
