// Boxes, the clipboard and what passes through them, without a person.

#include "platform/user.h"
#include "toolkit/user.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <pty.h>
#include <sys/wait.h>
#include <unistd.h>

#include <csignal>
#include <cstring>
#include <fstream>
#include <thread>

#include "platform/com.h"
#include "platform/global.h"
#include "platform/testing.h"
#include "toolkit/common_dialogs.h"
#include "toolkit/dde.h"
#include "toolkit/input_method.h"
#include "toolkit/message.h"
#include "toolkit/testing_screen.h"
#include "toolkit/window.h"

namespace {

// Checks message boxes, file dialogs, the event log, the clipboard, global memory, atoms and input
// methods with no person present. Where a person's typing matters, converse forks a child on a
// terminal of its own, types for it, collects what it shows and takes its exit code as the answer.
// Elsewhere the testing functions supply answers beforehand and hand back what was recorded. State
// changed in a forked child does not reach the tests that follow.
struct Conversation {
    std::string shown;
    int answer;
};

// Runs `ask` in a process on a terminal of its own, where `typed` is typed.
template <class Ask>
Conversation converse(const std::string& typed, Ask ask) {
    int terminal;
    pid_t child = forkpty(&terminal, nullptr, nullptr, nullptr);
    // The child leaves by _exit, so it does not run on into the remaining tests or the exit
    // handlers it inherited.
    if (child == 0) _exit(ask());
    EXPECT_EQ(write(terminal, typed.data(), typed.size()), static_cast<ssize_t>(typed.size()));
    Conversation conversation;
    char part[200];
    // Reading goes on until the child's end of the terminal is closed, which shows as zero or an
    // error. It comes before waitpid because a child with much to show could otherwise block on a
    // full terminal while the parent waits for it.
    for (ssize_t size; (size = read(terminal, part, sizeof part)) > 0;)
        conversation.shown.append(part, static_cast<size_t>(size));
    int status;
    waitpid(child, &status, 0);
    close(terminal);
    // An exit code carries only eight bits, which is enough for button numbers and truth values.
    conversation.answer = WEXITSTATUS(status);
    return conversation;
}

Conversation converse(uint32_t style, const char* text, const std::string& typed) {
    return converse(typed, [=] { return MessageBoxA(0, text, "Title", style); });
}

}   // namespace

TEST(MessageBox, TakesTheHarmlessAnswerWhenNobodyIsThere) {
    int nothing = open("/dev/null", O_RDWR);
    // Input stays replaced for the rest of this process. The conversations are not affected, since
    // each child gets a terminal as its input.
    dup2(nothing, STDIN_FILENO);
    struct Case {
        uint32_t style;
        int32_t answer;
    };
    // Cancel is taken where it is offered, otherwise Ignore or No. OK is the answer only where it
    // is the sole button.
    const Case cases[] = {
        {MB_OK, IDOK},
        {MB_OKCANCEL, IDCANCEL},
        {MB_ABORTRETRYIGNORE | MB_ICONHAND, IDIGNORE},
        {MB_YESNOCANCEL, IDCANCEL},
        {MB_YESNO, IDNO},
        {MB_RETRYCANCEL, IDCANCEL},
    };
    for (const Case& test : cases) EXPECT_EQ(MessageBoxA(0, "text", "caption", test.style), test.answer);
}

TEST(MessageBox, IsAnsweredByTestsAndRemembered) {
    // Answers are used up in order, one for each box.
    testing_platform::answerBoxes({IDYES, IDRETRY});
    EXPECT_EQ(MessageBoxA(0, "first", "caption", MB_YESNO), IDYES);
    EXPECT_EQ(MessageBoxA(0, "second", nullptr, MB_RETRYCANCEL), IDRETRY);
    std::vector<testing_platform::Box> boxes = testing_platform::takeBoxes();
    ASSERT_EQ(boxes.size(), 2u);
    EXPECT_EQ(boxes[0].caption, "caption");
    EXPECT_EQ(boxes[1].text, "second");
    EXPECT_EQ(boxes[1].style, MB_RETRYCANCEL);
    // Taking the boxes also clears the record, so a later test starts without them.
    EXPECT_TRUE(testing_platform::takeBoxes().empty());
}

TEST(MessageBox, AsksThePersonAtTheTerminal) {
    // Asks again until it is answered; shows accents, and no control characters.
    Conversation asked = converse(MB_YESNOCANCEL, "Grüße\x1B[2J?\xC2\x9B", "what\ny\n");
    // The word "what" fits no button and leads to another question; "y" then settles it. Of the
    // escape sequence only the harmless "[2J" is left to see.
    EXPECT_EQ(asked.answer, IDYES);
    // The terminal itself puts the \r before each line break.
    for (const char* const part : {"Title\r\nGrüße[2J?\r\n", "[Yes / No / Cancel] "})   // the answer may come between
        EXPECT_NE(asked.shown.find(part), std::string::npos) << asked.shown;
    // Old text, and one that is longer than a piece.
    const std::string many(1000, 'x');
    // Old bytes and UTF-8 stand in one text here: \xFC and \x80 are read as old characters, while
    // the euro sign at the end is kept as it is. Decoding therefore cannot choose one encoding for
    // the whole text.
    EXPECT_NE(converse(MB_OK, ("f\xFCr 5 \x80 " + many + "€").c_str(), "\n").shown.find("für 5 € " + many + "€"),
              std::string::npos);
    EXPECT_EQ(converse(MB_OK, "text", "\n").answer, IDOK);
    // Ctrl+D ends the input, which gives the same answer as having nobody there.
    EXPECT_EQ(converse(MB_ABORTRETRYIGNORE, "text", "\x04").answer, IDIGNORE);   // the end of the input
}

// A timer that fails again and again while nobody is at the desk: one message too many for the screen may not stop the others there.
TEST(MessageBox, AsksNobodyAtTheTerminalBehindOthersOnTheScreen) {
    const Conversation told = converse("y\n", [] {
        testing_platform::showBoxes(true);
        // The timer fires while the first box waits on the screen, and its own box decides how the
        // child ends. Although "y" is waiting at the terminal, the answer must be No, which shows
        // that the second box did not read it.
        SetTimer(0, 0, 1, [](HWND, uint32_t, uint32_t, uint32_t) { _exit(MessageBoxA(0, "text", "Title", MB_YESNO)); });
        return MessageBoxA(0, "text", "Title", MB_OK);
    });
    EXPECT_EQ(told.answer, IDNO);
    EXPECT_NE(told.shown.find("text"), std::string::npos);
}

// A program that is started without streams, and one whose reader has gone.
TEST(StandardStreams, AreThereAndOutliveTheirReader) {
    const pid_t child = fork();
    if (child == 0) {
        // With 0, 1 and 2 closed, the next files opened would get these numbers. The later check
        // that the pipe lies above them shows that loading the library filled them first.
        for (int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) close(stream);
        // By default a write to a pipe without a reader kills the process. The child can only
        // reach its last line if loading the library changes that.
        std::signal(SIGPIPE, SIG_DFL);
        int ends[2];
        if (!dlopen(PROGRAMS "/rari80.dll", RTLD_NOW) || pipe(ends) != 0) _exit(1);
        if (write(STDOUT_FILENO, "x", 1) >= 0) _exit(3);   // nobody gets it
        close(ends[0]);
        // The codes tell the failures apart: 1 for loading or the pipe, 3 for output that was
        // accepted, 2 for this last check. Death by a signal also gives a status other than 0.
        _exit(ends[0] > STDERR_FILENO && write(ends[1], "x", 1) < 0 ? 0 : 2);
    }
    int status;
    waitpid(child, &status, 0);
    EXPECT_EQ(status, 0);
}

TEST(FileDialog, TakesANameFromTheTestOrThePersonAtTheTerminal) {
    char file[40] = "proposed.txt";
    OPENFILENAMEA dialog{};
    dialog.file = file;
    dialog.fileSize = sizeof file;
    dialog.defaultExtension = "txt";
    dialog.initialDirectory = "C:\\data";
    testing_platform::answerFileDialog("C:\\chosen.txt");
    EXPECT_EQ(GetOpenFileNameA(&dialog), 1);
    EXPECT_STREQ(file, "C:\\chosen.txt");
    // An empty answer stands for a cancelled dialog.
    testing_platform::answerFileDialog("");
    EXPECT_EQ(GetSaveFileNameA(&dialog), 0);

    // This runs in the child, so the name it writes does not reach the parent's buffer. The typed
    // "new" gains the initial folder and the default extension, and an empty line cancels.
    auto choose = [&] { return GetSaveFileNameA(&dialog) == 1 && std::strcmp(file, "C:\\data\\new.txt") == 0; };
    EXPECT_EQ(converse("new\n", choose).answer, 1);
    EXPECT_EQ(converse("\n", choose).answer, 0);
}

TEST(EventLog, WritesALineForEachEntry) {
    testing_platform::TemporaryFolder folder;
    testing_platform::setSettingsRoot(folder.path());
    testing_platform::setClock(2024, 2, 29, 7, 8, 9);
    HANDLE source = RegisterEventSourceA("Server");
    // The line break inside the second text becomes one space, so a text cannot pass for an entry
    // of its own. The null text leaves an empty place behind the last bar.
    const char* texts[] = {"started", "für\r\n2024-02-29 forged", nullptr};
    EXPECT_EQ(ReportEventA(source, EVENTLOG_INFORMATION_TYPE, 0, 5, 3, texts), 1);
    EXPECT_EQ(DeregisterEventSource(source), 1);
    // A closed source is refused, and nothing is recorded: one event is found below.
    EXPECT_EQ(ReportEventA(source, EVENTLOG_INFORMATION_TYPE, 0, 5, 0, nullptr), 0);

    std::ifstream log(folder.path() + "/events.log");
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(log), {}),
              "2024-02-29 07:08:09 Server 5: started | für 2024-02-29 forged | \n");
    std::vector<testing_platform::LoggedEvent> events = testing_platform::takeEvents();
    ASSERT_EQ(events.size(), 1u);
    EXPECT_EQ(events[0].source, "Server");
    EXPECT_EQ(events[0].strings[0], "started");
}

TEST(Clipboard, HoldsABlockForEachFormatAndIsOpenForOneThread) {
    HGLOBAL text = GlobalAlloc(GMEM_MOVEABLE, 6);
    std::strcpy(static_cast<char*>(GlobalLock(text)), "hello");
    // A refused block still belongs to the caller, so it can be offered again below. Once
    // accepted, it belongs to the clipboard, which hands out the same handle and not a copy.
    EXPECT_EQ(SetClipboardData(CF_TEXT, text), 0);   // not open
    ASSERT_EQ(OpenClipboard(0), 1);
    // The clipboard is held by a thread, so another thread is needed to see it refused.
    std::thread([] { EXPECT_EQ(OpenClipboard(0), 0); }).join();
    EXPECT_EQ(EmptyClipboard(), 1);
    EXPECT_EQ(SetClipboardData(CF_TEXT, text), 1);
    EXPECT_EQ(GetClipboardData(CF_TEXT), text);
    EXPECT_EQ(GetClipboardData(CF_TEXT + 1), 0u);
    EXPECT_EQ(SetClipboardData(CF_TEXT, GlobalAlloc(GMEM_MOVEABLE, 1)), 1);
    EXPECT_EQ(GlobalLock(text), nullptr);   // replaced, so freed
    CloseClipboard();
    std::thread([] { EXPECT_EQ(OpenClipboard(0), 1); }).join();
}

TEST(GlobalMemory, KnowsItsExactSizeAndItsHandles) {
    HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 5);
    EXPECT_EQ(GlobalSize(block), 5u);
    // The literal's own closing NUL is the fifth byte compared.
    EXPECT_EQ(std::memcmp(GlobalLock(block), "\0\0\0\0", 5), 0);
    EXPECT_EQ(GlobalUnlock(block), 1);
    EXPECT_EQ(GlobalFree(block), 1);
    // A freed handle is recognised, so a second free fails without harm to other blocks.
    EXPECT_EQ(GlobalFree(block), 0);
    EXPECT_EQ(GlobalLock(block), nullptr);
}

TEST(GlobalMemory, TakesNewSizesAndRemembersItsFlags) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE | GMEM_DISCARDABLE, 3);
    std::memcpy(GlobalLock(block), "abc", 3);
    // Growing keeps the handle and the old bytes, and this flag makes the two new bytes zero.
    EXPECT_EQ(GlobalReAlloc(block, 5, GMEM_ZEROINIT), block);
    EXPECT_EQ(GlobalSize(block), 5u);
    EXPECT_EQ(std::memcmp(GlobalLock(block), "abc\0\0", 5), 0);
    EXPECT_EQ(GlobalFlags(block), GMEM_DISCARDABLE);
    GlobalFree(block);
    EXPECT_EQ(GlobalReAlloc(block, 5, 0), 0u);
    EXPECT_EQ(GlobalFlags(block), GMEM_INVALID_HANDLE);
}

TEST(Clipboard, HoldsOtherFormatsAndBitmaps) {
    const uint32_t format = RegisterClipboardFormatA("Object Descriptor");
    EXPECT_GE(format, 0xC000u);
    // Names are matched without regard to case, so both spellings share one number.
    EXPECT_EQ(RegisterClipboardFormatA("object descriptor"), format);
    const HBITMAP bitmap = CreateBitmap(1, 1, 1, 24, nullptr);
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, 1);
    OpenClipboard(0);
    EXPECT_EQ(SetClipboardData(format, block), 1);
    EXPECT_EQ(SetClipboardData(CF_BITMAP, bitmap), 1);
    EXPECT_EQ(GetClipboardData(CF_BITMAP), bitmap);
    // Each item must be released in the way of its kind, the bitmap as a drawing object and the
    // block as global memory.
    EmptyClipboard();
    CloseClipboard();
    EXPECT_EQ(GetObjectA(bitmap, 0, nullptr), 0);   // it belonged to the clipboard
    EXPECT_EQ(GlobalLock(block), nullptr);
}

TEST(Conversations, ValuesArePackedIntoOneAndNamesIntoAtoms) {
    for (const uint32_t message : {WM_DDE_ACK, WM_DDE_DATA, WM_DDE_REQUEST}) {
        // Both values have their top bit set, so a sign carried over while packing or unpacking
        // would show.
        const intptr_t packed = PackDDElParam(message, 0x8000, 0xC123);
        uintptr_t low = 0, high = 0;
        EXPECT_EQ(UnpackDDElParam(message, packed, &low, &high), 1);
        EXPECT_EQ(low, 0x8000u);
        EXPECT_EQ(high, 0xC123u);
        EXPECT_EQ(FreeDDElParam(message, packed), 1);
        EXPECT_EQ(UnpackDDElParam(message, packed, &low, &high),
                  message == WM_DDE_REQUEST);   // whose value is all there is
    }
    char name[16];
    // The numbers from 0xC000 to 0xFFFF are 16,384, so 20,000 rounds succeed only if deleting an
    // atom gives its number back.
    for (int i = 0; i < 20'000; ++i) {   // more than there are numbers
        const uint16_t atom = GlobalAddAtomA(std::to_string(i).c_str());
        ASSERT_GT(atom, 0xBFFF);
        ASSERT_EQ(GlobalDeleteAtom(atom), 0);
        ASSERT_EQ(GlobalGetAtomNameA(atom, name, sizeof name), 0u);
    }
    const uint16_t atom = GlobalAddAtomA("Orders");
    // Adding the name again counts a second use and keeps the first spelling. One deletion
    // therefore leaves the atom in place, and the second removes it.
    EXPECT_EQ(GlobalAddAtomA("ORDERS"), atom);
    GlobalDeleteAtom(atom);
    EXPECT_EQ(GlobalGetAtomNameA(atom, name, sizeof name), 6u);
    EXPECT_STREQ(name, "Orders");
    GlobalDeleteAtom(atom);
}

TEST(InputMethod, IsThereOnlyWhenATestGivesOne) {
    const HWND window = CreateWindowExA(0, "static", "", WS_POPUP, 0, 0, 1, 1, 0, 0, nullptr, nullptr);
    EXPECT_EQ(ImmGetContext(window), 0u);
    testing_platform::setInputMethod(true, "kana");
    const HIMC context = ImmGetContext(window);
    ASSERT_TRUE(context);
    EXPECT_FALSE(ImmGetOpenStatus(context));
    ImmSetOpenStatus(context, 1);
    ImmSetConversionStatus(context, 9, 8);
    uint32_t conversion = 0, sentence = 0;
    ImmGetConversionStatus(context, &conversion, &sentence);
    EXPECT_EQ(conversion, 9u);
    EXPECT_EQ(sentence, 8u);
    EXPECT_TRUE(ImmGetOpenStatus(context));
    char text[2];
    // The result counts bytes and there is no room for a NUL, so the text is built from its
    // length. Two bytes of "kana" fit.
    EXPECT_EQ(ImmGetCompositionStringA(context, GCS_RESULTREADSTR, text, sizeof text), 2);
    EXPECT_EQ(std::string(text, 2), "ka");
    testing_platform::setInputMethod(false);
    // The context obtained earlier stops working once the input method is gone.
    EXPECT_FALSE(ImmSetOpenStatus(context, 1));
    DestroyWindow(window);
}

// Both ids start as zeros, so a call that reported success without filling them in would fail the
// comparison.
TEST(Com, NewIdsDiffer) {
    GUID first{}, second{};
    EXPECT_EQ(CoCreateGuid(&first), S_OK);
    EXPECT_EQ(CoCreateGuid(&second), S_OK);
    EXPECT_FALSE(first == second);
}
