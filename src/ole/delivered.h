// Classes that the system brings along, by the names that scripts use.

#pragma once

#include "velmorandine/automation.h"

namespace ole {

inline constexpr GUID application_class = {
    0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x01}};
inline constexpr GUID sheets_class = {0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x02}};
inline constexpr GUID letters_class = {0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x03}};
// Documents that windows embed, from "Excel.Sheet.8" and "Word.Document.8".
inline constexpr GUID sheet_document_class = {0x00020820, 0x0000, 0x0000, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
inline constexpr GUID letter_document_class = {0x00020906, 0x0000, 0x0000, {0xC0, 0, 0, 0, 0, 0, 0, 0x46}};
// Running controls, on the thread of their windows (window/running_controls.h).
inline constexpr GUID application_access_class = {
    0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x04}};
inline constexpr GUID rowscape_access_class = {
    0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x05}};
inline constexpr GUID rich_text_access_class = {
    0x4E1B7C22, 0x93D5, 0x4A6F, {0xB2, 0x08, 0x5C, 0x71, 0xE6, 0x3D, 0x02, 0x06}};

// What the objects tell of the run time.
inline constexpr struct { int32_t major = 8, minor = 0, fix = 4, build = 10656, edition = 0x20010; } version;

// Enters what the registry lacks. What a person has changed there stays. Does so once in a process.
void enterDeliveredClasses();

}   // namespace ole
