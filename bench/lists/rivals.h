// The same jobs with a list of FLTK (a browser) and of GTK (a tree view of fixed row heights over a list store).

#pragma once

#include <string>
#include <vector>

#define LIST_OF(library)                              \
    namespace library {                               \
    void open();                                      \
    void fill(const std::vector<std::string>& texts); \
    int find(const std::string& beginning);           \
    void scrollTo(int item);                          \
    void close();                                     \
    }
LIST_OF(fltk)
LIST_OF(gtk)
#undef LIST_OF
