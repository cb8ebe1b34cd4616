// A tree view whose items are spoken of by their labels, and what it tells its parent, in words.

#pragma once

#include <string>

#include "control_fixture.h"
#include "controls/classes.h"
#include "controls/views/tree_view.h"

namespace {

class TreeTest : public ControlTest {
protected:
    static constexpr uint32_t usual = TVS_HASBUTTONS | TVS_HASLINES | TVS_LINESATROOT;

    TreeTest() {
        testing_platform::setClock(2026, 12, 24);
        own = [this](uint32_t message, uintptr_t, intptr_t value) -> intptr_t {
            return message == WM_NOTIFY ? hear(*reinterpret_cast<NMHDR*>(value)) : 0;
        };
    }

    HWND makeTree(uint32_t style = usual, const RECT& place = {10, 10, 210, 110}) {
        make(control_classes::tree_view, style, place);
        heard.clear();
        return control;
    }

    // A line for each item, indented by its level: "a", " b".
    void fill(std::initializer_list<const char*> lines) {
        std::vector<HTREEITEM> parents{0};
        for (const char* line : lines) {
            size_t level = 0;
            while (line[level] == ' ') ++level;
            parents.resize(level + 1);
            parents.push_back(add(parents[level], line + level));
        }
        testing_platform::serveMessages();
        heard.clear();
    }
    HTREEITEM add(HTREEITEM parent, const char* label, HTREEITEM after = TVI_LAST) {
        TVINSERTSTRUCTA inserted{parent, after, {.mask = TVIF_TEXT, .text = const_cast<char*>(label)}};
        return static_cast<HTREEITEM>(send(TVM_INSERTITEMA, 0, reinterpret_cast<intptr_t>(&inserted)));
    }
    HTREEITEM next(uintptr_t way, HTREEITEM item = 0) const {
        return static_cast<HTREEITEM>(send(TVM_GETNEXTITEM, static_cast<intptr_t>(way), item));
    }
    HTREEITEM named(const std::string& label) const {
        HTREEITEM item = next(TVGN_ROOT);
        while (item && labelOf(item) != label) item = next(TVGN_TREENEXT, item);
        return item;
    }
    std::string labelOf(HTREEITEM item) const {
        char text[300] = "";
        TVITEMA asked{.mask = TVIF_TEXT, .item = item, .text = text, .textSize = sizeof text};
        if (!item || !send(TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&asked))) return "-";
        return asked.text == LPSTR_TEXTCALLBACK ? "?" : text;
    }
    std::string at(uintptr_t way) const { return labelOf(next(way)); }
    std::string selected() const { return at(TVGN_CARET); }
    std::string top() const { return at(TVGN_FIRSTVISIBLE); }
    std::string shown() const {   // all rows, from the first root on
        std::string all;
        for (HTREEITEM item = next(TVGN_ROOT); item; item = next(TVGN_NEXTVISIBLE, item))
            all += (all.empty() ? "" : " ") + labelOf(item);
        return all;
    }
    TVITEMA get(HTREEITEM item) const {
        TVITEMA asked{.mask = TVIF_STATE | TVIF_CHILDREN | TVIF_IMAGE | TVIF_PARAM, .item = item};
        send(TVM_GETITEMA, 0, reinterpret_cast<intptr_t>(&asked));
        return asked;
    }
    uint32_t stateOf(const std::string& label) const { return get(named(label)).state; }
    intptr_t set(TVITEMA item) const { return send(TVM_SETITEMA, 0, reinterpret_cast<intptr_t>(&item)); }
    intptr_t select(const std::string& label) const { return send(TVM_SELECTITEM, TVGN_CARET, named(label)); }
    intptr_t expand(const std::string& label, uintptr_t action = TVE_EXPAND) const {
        return send(TVM_EXPAND, static_cast<intptr_t>(action), named(label));
    }
    RECT placeOf(const std::string& label, bool labelOnly = true) const {   // empty for one that isn't there
        RECT place{static_cast<int32_t>(named(label)), 0, 0, 0};
        return send(TVM_GETITEMRECT, labelOnly, reinterpret_cast<intptr_t>(&place)) ? place : RECT{};
    }
    POINT on(const std::string& label, int32_t fromLabel = 5) const {   // on the screen
        const RECT place = placeOf(label);
        POINT point{place.left + fromLabel, (place.top + place.bottom) / 2};
        ClientToScreen(control, &point);
        return point;
    }

    std::string take() { return std::exchange(heard, ""); }

    std::string heard;     // since the last `take`
    std::string refused;   // a word that is answered with 1
    bool hearsStates = false;
    std::function<void(const std::string& word, NMHDR& header)> act;

private:
    intptr_t hear(NMHDR& header) {
        const auto& change = reinterpret_cast<const NMTREEVIEWA&>(header);
        const auto& info = reinterpret_cast<const NMTVDISPINFOA&>(header);
        const auto name = [&](const TVITEMA& item) { return labelOf(item.item); };
        const auto action = [&] { return std::to_string(change.action); };   // only some headers have one
        std::string word;
        switch (header.code) {
        case NM_CLICK: word = "click"; break;
        case NM_DBLCLK: word = "double"; break;
        case NM_RETURN: word = "return"; break;
        case NM_RCLICK: word = "rclick"; break;
        case NM_SETFOCUS: word = "focus"; break;
        case NM_KILLFOCUS: word = "nofocus"; break;
        case TVN_SELCHANGINGA:
            word = "changing" + action() + ":" + name(change.oldItem) + ">" + name(change.newItem);
            break;
        case TVN_SELCHANGEDA:
            word = "changed" + action() + ":" + name(change.oldItem) + ">" + name(change.newItem);
            break;
        case TVN_SETDISPINFOA:
            if (hearsStates) word = "state:" + name(info.item) + "=" + std::to_string(info.item.state);
            break;
        case TVN_ITEMEXPANDINGA: word = "expanding" + action() + ":" + name(change.newItem); break;
        case TVN_ITEMEXPANDEDA: word = "expanded" + action() + ":" + name(change.newItem); break;
        case TVN_BEGINDRAGA: word = "drag:" + name(change.newItem); break;
        case TVN_DELETEITEMA: word = "delete:" + name(change.oldItem); break;
        case TVN_BEGINLABELEDITA: word = "edit:" + name(info.item); break;
        case TVN_ENDLABELEDITA:
            word = "edited:" + name(info.item) + "=" + (info.item.text ? info.item.text : "(null)");
            break;
        case TVN_KEYDOWN: word = "key" + std::to_string(reinterpret_cast<const NMTVKEYDOWN&>(header).key); break;
        default: break;
        }
        if (!word.empty()) heard += (heard.empty() ? "" : " ") + word;
        if (act) act(word, header);
        return !refused.empty() && word.starts_with(refused);
    }
};

}   // namespace
