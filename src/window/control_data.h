// What each class of controls keeps beside the common members of its descriptor.
//
// `…Data` comes from the object's fields with each fill; texts in it are the object's own. `…State` is what the control's life
// brings. The comments name what a value means where the name doesn't say it. Windows have theirs in windows/window_data.h.

#pragma once

#include <memory>
#include <string>
#include <vector>

#include "controls/pictures/image_list.h"
#include "controls/pictures/picture.h"
#include "controls/rich_text.h"
#include "window/descriptor.h"
#include "window/windows/message_parameters.h"

class KZROICONTROL;

// ---- buttons, labels and pictures

struct CheckButtonData : FN_CTLDATA::Data {   // and option buttons, which have no third state
    bool isChecked = false, isUndecided = false;
};
struct OptionButtonState : FN_CTLDATA::State {
    HWND group = 0;                      // the group frame around it
    int32_t firstId = -1, lastId = -1;   // of its group; -1 until the groups are numbered
};

struct PictureButtonData : FN_CTLDATA::Data {
    bool usesSystemColors = false, keepsSize = false;
    const char *picture = nullptr, *disabledPicture = nullptr, *tip = nullptr;
    int32_t horizontal = 0, vertical = 0;   // where the text stands
};

struct PictureData : FN_CTLDATA::Data {
    bool keepsSize = false, isInverted = false, showsFocus = false, usesSystemColors = false;
    const char *picture = nullptr, *link = nullptr, *tip = nullptr;   // a link only for link pictures
};
struct PictureState : FN_CTLDATA::State {   // of all three classes that show a picture
    OS_PICTURE* image = nullptr;
    HICON icon = 0;              // drawn in its place, in its size: one of the library's pictures
    std::string name;            // of the picture that is shown
    std::string file;            // what its file was like then; empty when it comes from elsewhere
    bool isAnimated = false;     // timer 13 runs
    bool showsDefault = false;   // a button that has the default one's look now
};

struct LabelData : FN_CTLDATA::Data {
    int32_t alignment = 0;      // 0 left, 1 centre, 2 right
    uint32_t fillPattern = 0;   // a hatch style plus 1
    uint32_t borderColor = 0;
    bool showsFocus = false, isEngravedDisabled = false;
    const char* link = nullptr;
};

// ---- fields

struct FieldData : FN_CTLDATA::Data {
    int32_t limit = 0;   // of the text
    bool isDisplayOnly = false;
};
struct TextAreaData : FieldData {
    std::vector<int32_t> tabStops;
    bool takesEnter = false;   // also where the window has a default button
};
struct MaskedFieldData : TextAreaData {
    int32_t type = 0;   // of the data
    const char* mask = nullptr;
    bool skipsAhead = false, hasSpin = false;
    double increment = 0;
    const char *range = nullptr, *codes = nullptr;   // as `KZE_CREATEINFO` takes them
    bool usesCodes = false;
};

struct RichTextData : FN_CTLDATA::Data {
    RICHTEXT_CREATION creation{};   // its texts are the object's own
};

// ---- lists

struct ListData : FN_CTLDATA::Data {   // text lists, drop-down lists and both with pictures
    std::vector<const char*> items;
    std::vector<int32_t> tabStops;
    int32_t limit = 0;   // of drop-down lists
    std::vector<int32_t> pictureOfItem;
    std::vector<const char*> pictures;
};
struct ListState : FN_CTLDATA::State {
    ~ListState() override {
        if (images) KZImageList_Destroy(images);
    }
    SIZE pictureSize() const {   // 0 without any
        SIZE size;
        KZImageList_GetIconSize(images, &size.cx, &size.cy);
        return size;
    }
    KZ_BITMAPLIST* images = nullptr;
    bool needsExtent = false;   // the width for its horizontal scroll bar is to be computed
};

struct ListViewData : FN_CTLDATA::Data {
    bool deletesItems = false, keepsPlaces = false;   // by the Delete key; when an item is dropped inside
    std::vector<const char*> items, largePictures, smallPictures, statePictures;
    std::vector<int32_t> pictureOfItem;
    int32_t sortType = 0;
    uint32_t extendedViewStyle = 0;
};
struct TreeViewData : FN_CTLDATA::Data {
    int32_t indent = 0;   // in layout units
    bool deletesItems = false;
    std::vector<const char*> pictures, statePictures;
    int32_t sortType = 0;
};
struct LevelPictures {   // of a tree's items, by number; 0 is none
    int32_t picture = 0, selected = 0, state = 0, overlay = 0;
};
struct TreeViewState : FN_CTLDATA::State {
    ~TreeViewState() override {
        if (images) KZImageList_Destroy(images);
        if (stateImages) KZImageList_Destroy(stateImages);
    }
    KZ_BITMAPLIST *images = nullptr, *stateImages = nullptr;
    std::vector<LevelPictures> levels;   // from the root's items on
    std::vector<uint32_t> numbers;       // the handle of each item that scripts know (views/tree_view_items.h)
};

// ---- bars

struct BarData : FN_CTLDATA::Data {   // scroll, track and progress bars; each has some of it
    int32_t minimum = 0, maximum = 0, position = 0;
    bool hasStandardSize = false;                                    // scroll bars
    int32_t tickFrequency = 0, page = 0, line = 0, sliderSize = 0;   // track bars
    int32_t step = 0;                                                // progress bars
};

// ---- shapes

struct ShapeData : FN_CTLDATA::Data {
    int32_t thickness = 0, lineStyle = 0;   // pixels, and a pen's style
    uint32_t lineColor = 0, fillColor = 0, fillPattern = 0;
    int32_t cornerWidth = 0, cornerHeight = 0;   // of round rectangles
};

// ---- user objects and tabs

enum class UserObjectType { custom = 0, external = 1, vbx = 2 };
struct ScrollSteps {   // of a window or user object; layout units and counts
    int32_t unitsPerLine = 0, linesPerPage = 0, unitsPerColumn = 0, columnsPerPage = 0;
};
struct ScrollRange {   // pixels
    int32_t line = 0, page = 0, maximum = 0, position = 0;
};
struct UserObjectData : FN_CTLDATA::Data {
    UserObjectType type = UserObjectType::custom;
    const char *className = nullptr, *library = nullptr;   // of an external one
    ScrollSteps steps;
    uint32_t tabTextColor = 0, tabBackColor = 0, pictureMask = 0;   // of a tab page
    const char *picture = nullptr, *tip = nullptr;
};
struct UserObjectState : FN_CTLDATA::State {
    HMODULE library = nullptr;     // an external one's
    WNDPROC procedure = nullptr;   // its own
    bool isTabPage = false, hasControls = false, wasConstructed = false;
    int32_t tab = 0;                                   // its page's place, from 0
    std::unique_ptr<KeptMessageParameter> parameter;   // for the constructor of a page that is created on demand
    ScrollRange horizontal, vertical;
};

struct TabControlData : FN_CTLDATA::Data {
    uint32_t tabStyle = 0;   // bits of the tab control
    bool createsOnDemand = false;
};

// ---- documents and controls of other programs

class ControlSite;   // embedding/control_site.h
struct OleControlData : FN_CTLDATA::Data {
    bool showsFocus = false, isDropTarget = false;
    const char *entry = nullptr,
               *className = nullptr;   // where the stored object lies, by its group; as whom it knows its place
    int32_t index = 0;                 // in that entry
    int32_t displayType = 1, contentsAllowed = 0, linkUpdate = 0, sizeMode = 0;   // of documents
    int32_t setting = 0;                                                          // of controls
};
struct OleControlState : FN_CTLDATA::State {
    KZROICONTROL* control = nullptr;
    ControlSite* site = nullptr;        // held
    bool isDesigned = false;            // nothing runs
    RECT documentBorder, frameBorder;   // how much the object's tools have on each side, while it is in place
    HWND windowToLeave = 0;             // for which an object that refused is asked again
    intptr_t messageWhenLeft = 0;       // that this window gets then
};

// ---- what the presentation engine shows

struct RowscapeData : FN_CTLDATA::Data {   // and DataStores, which have neither icon nor syntax
    const char *object = nullptr, *icon = nullptr;
    const char* syntax = nullptr;   // to be compiled in place of loading the object
};
