// The arguments of a system event, made of the message that fires it.
//
// Each event has the number of a pattern, which says what the two parameters of the message hold; the types are those with which
// the event is declared. Some arguments are variables: what a script writes into them goes back to where the message's sender
// waits for it.

#pragma once

#include <cstdint>

#include "objmgr/instances/holders.h"
#include "platform/types.h"

struct obThis;

class EventArguments {
public:
    static constexpr int32_t most = 6;

    EventArguments(obThis* session, ob_obinst* instance, uint32_t token /* or `no_event` */, uintptr_t word,
                   intptr_t value);
    ~EventArguments();
    EventArguments& operator=(EventArguments&&) = delete;

    const OB_DATA_NODE* cells() const { return cells_; }
    int32_t count() const { return count_; }
    void copyBack();

private:
    uint16_t nextType() const;
    void add(int64_t number);
    void addText(const char* text, size_t most = SIZE_MAX);
    void addObject(ob_obinst* object);
    void addTextVariable(size_t room);
    void addNumberVariable(int32_t number);
    void addKey(uint32_t key);
    void addPlace(int32_t x, int32_t y);
    void addRectangle(bool asVariables);
    void addWindowPosition();
    void addDragged();
    void addChosen(uint32_t message);
    void addOfListView();
    void addOfTree();
    void addOfTab();
    void addOfRichText();
    void addOfPresentation();
    size_t roomForText() const;
    template <class Record>
    const Record* record() const;
    bool isTextOfScript() const;
    HWND window() const;

    obThis* session_;
    ob_obinst* instance_;
    uint32_t token_;
    uintptr_t word_;
    intptr_t value_;
    bool isAddress_;
    size_t room_ = 0;   // for the text that goes back, with its NUL
    int32_t count_ = 0, variableCount_ = 0;
    OB_DATA_NODE cells_[most], variables_[most];
    Near<ob_obinst> draggedOver_{};   // the part of a presentation; held, since nobody else may
    HWND presentation_ = 0;           // whose part that is
};
