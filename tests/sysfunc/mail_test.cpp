// Mail of scripts: through the module, a mailbox in a folder, and a program that sends.

#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>

#include "fixture.h"
#include "platform/profile.h"
#include "sysfunc/mail/mail_sessions.h"
#include "toolkit/list_controls.h"
#include "toolkit/window.h"

namespace {

class MailTest : public Functions {
protected:
    // A program in the place of the mail server's, which delivers everything to the own mailbox.
    MailTest() {
        std::filesystem::create_directories(folder_.path() + "/box/new");
        std::ofstream(folder_.path() + "/sendmail") << "#!/bin/sh\necho \"$@\" >> " << folder_.path()
                                                    << "/addresses\ncat > " << folder_.path() << "/box/new/1.$$\n";
        chmod((folder_.path() + "/sendmail").c_str(), 0755);
        setenv("PATH", (folder_.path() + ":" + path_).c_str(), 1);
        setenv("MAILDIR", (folder_.path() + "/box").c_str(), 1);
        setenv("TMPDIR", folder_.path().c_str(), 1);
        setenv("DISPLAY", "", 1);
    }
    ~MailTest() override {
        setenv("PATH", path_.c_str(), 1);
        unsetenv("TMPDIR");
    }
    std::string addresses() const {
        std::ifstream file(folder_.path() + "/addresses");
        return {std::istreambuf_iterator<char>(file), {}};
    }

    testing_platform::TemporaryFolder folder_;
    const std::string path_ = std::getenv("PATH");
};

const std::string logon =
    "MailSession post\n MailMessage letter, back\n post = create MailSession\n post.mailLogon()\n ";

TEST_F(MailTest, WhatIsSentIsReadBack) {
    write("list.txt", std::string("a\0b\n", 4));
    const std::string send = logon +
                             "letter.Subject = \"Grüße~r~nBcc: eve@example.org\"\n letter.Text = \"a = €~r~n.~r~nb\"\n "
                             "letter.Recipients[1].Name = \"Bert Müller\"\n "
                             "letter.Recipients[1].Address = \"SMTP:bert@example.org\"\n "
                             "letter.Recipients[2].Name = \"carla@example.org\"\n "
                             "letter.Recipients[2].Kind = MailBlindCopy\n letter.Files[1].PathName = \"list.txt\"\n "
                             "letter.Files[1].FileName = \"../x y.txt\"\n letter.ReceiptRequested = true\n ";
    expectResults({
        {logon + "return String(post.mailGetMessages() = MailNoMessages) + String(UpperBound(post.MessageIds))",
         "true0"},
        {send + "return post.mailSend(letter) = MailSuccess", "true"},
        {logon +
             "post.mailGetMessages(true)\n post.mailReadMessage(post.MessageIds[1], back, MailWhole, false)\n "
             "return back.Subject + \"|\" + back.Text + \"|\" + String(back.ReceiptRequested) + String(back.Unread)",
         "Grüße  Bcc: eve@example.org|a = €\r\n.\r\nb|truetrue"},
        {logon + "post.mailGetMessages()\n post.mailReadMessage(post.MessageIds[1], back, MailWhole, true)\n "
                 "return String(UpperBound(back.Recipients)) + String(back.Recipients[1].Kind = MailOriginator) + "
                 "back.Recipients[2].Name + back.Recipients[2].Address + back.Files[1].FileName + "
                 "String(FileLength(back.Files[1].PathName))",
         "2trueBert Müllerbert@example.orgx y.txt4"},
        {logon + "return post.mailGetMessages(true) = MailNoMessages", "true"},
        {logon + "post.mailGetMessages()\n post.mailReadMessage(post.MessageIds[1], back, MailEnvelope, true)\n "
                 "return back.Subject + back.Text + String(UpperBound(back.Files)) + "
                 "String(post.mailDeleteMessage(post.MessageIds[1]) = MailSuccess) + "
                 "String(post.mailGetMessages() = MailNoMessages)",
         "Grüße  Bcc: eve@example.org0truetrue"},
    });
    EXPECT_EQ(addresses(), "-i bert@example.org carla@example.org\n");
}

TEST_F(MailTest, TheTextGoesOnBehindAnAttachment) {
    std::ofstream(folder_.path() + "/box/new/1")
        << "From: anna@example.org\nMIME-Version: 1.0\nContent-Type: multipart/mixed; boundary=m\n\n"
           "--m\nContent-Type: multipart/alternative; boundary=a\n\n"
           "--a\nContent-Type: text/html\n\n<b>3 bolts</b>\n--a\nContent-Type: text/plain\n\n3 bolts\n--a--\n"
           "--m\nContent-Type: image/jpeg; name=bolt.jpg\n\nJPEG\n"
           "--m\nContent-Type: text/html\n\n<i>and 5 nuts</i>\n--m\nContent-Type: text/plain\n\nAnna\n--m--\n";
    expectResults({{logon + "post.mailGetMessages()\n "
                            "post.mailReadMessage(post.MessageIds[1], back, MailWhole, true)\n "
                            "return back.Text + String(UpperBound(back.Files))",
                    "3 bolts\r\n<i>and 5 nuts</i>\r\nAnna1"}});
}

TEST_F(MailTest, LongHeadersOfOthersAreWhole) {   // they come in several encoded words
    std::ofstream(folder_.path() + "/box/new/1")
        << "From: =?UTF-8?B?Wm/DqyA=?=\n =?UTF-8?B?TcO8bGxlcg==?= <zoe@example.org>\nSubject: "
           "=?UTF-8?B?R3LDvMOfZSA=?=\n =?UTF-8?B?YXVzIA==?=\n =?UTF-8?B?xYHDs2TFug==?=?\nMIME-Version: 1.0\n"
           "Content-Type: multipart/mixed; boundary=m\n\n--m\n\n=?UTF-8?B?w6Q=?=\n"
           "--m\nContent-Type: text/csv\nContent-Disposition: attachment; filename=\"=?UTF-8?B?w6Q=?= "
           "=?UTF-8?B?w7YudHh0?=\"\n\n1\n--m--\n";
    expectResults(
        {{logon + "post.mailGetMessages()\n post.mailReadMessage(post.MessageIds[1], back, MailWhole, true)\n "
                  "return back.Recipients[1].Name + \"|\" + back.Subject + \"|\" + back.Text + \"|\" + "
                  "back.Files[1].FileName",
          "Zoë Müller|Grüße aus Łódź?|=?UTF-8?B?w6Q=?=|äö.txt"}});
}

TEST_F(MailTest, NoLetterIsLostWhereTheCharactersAreToldWrong) {
    const char* heads[] = {"", "Content-Type: text/plain; charset=us-ascii\n",
                           "Content-Type: text/plain; charset=iso-8859-1\n"};
    for (int i = 0; i < 3; ++i) {
        std::ofstream(folder_.path() + "/box/new/" + std::to_string(i))
            << heads[i] << "Subject: \x80\n\nM\xFCller \x80";
        if (i < 2)
            std::ofstream(folder_.path() + "/box/new/u" + std::to_string(i)) << heads[i] << "Subject: 漢\n\nMüller €";
    }
    std::ofstream(folder_.path() + "/box/new/v")
        << "Content-Type: text/plain; charset=iso-8859-2\nSubject: 2\n\n\xB9\xBC\xBE";
    expectResults({{logon + "long i\n string all\n post.mailGetMessages()\n for i = 1 to UpperBound(post.MessageIds)\n "
                            "post.mailReadMessage(post.MessageIds[i], back, MailWhole, true)\n "
                            "all += back.Subject + back.Text + \";\"\n end for\n return all",
                    "€Müller €;€Müller €;€Müller €;漢Müller €;漢Müller €;2šźž;"}});
}

TEST_F(MailTest, NobodyElseGetsIt) {
    const std::string to = logon + "letter.Recipients[1].Name = \"x\"\n letter.Recipients[1].Address = ";
    const std::string isUnknown = "\n return post.mailSend(letter) = MailUnknownRecipient";
    std::vector<Case> cases;
    for (const char* address : {"|/bin/sh", "-Ofile=x", "/tmp/file", "a b@example.org", "a@example.org,b@example.org",
                                "a@example.org~r~nBcc: b@example.org", ":include:/etc/passwd"})
        cases.push_back({to + "\"" + address + "\"" + isUnknown, "true"});
    for (const char* several :
         {"a@example.org; b@example.org", "a@example.org / b@example.org", "A; B <b@example.org>"})
        cases.push_back({logon + "letter.Recipients[1].Name = \"" + several + "\"" + isUnknown, "true"});
    cases.push_back(
        {logon + "return post.mailSend(letter) = MailUserAbort", "true"});   // nobody sees the window for it
    cases.push_back({logon + "return post.mailDeleteMessage(\"../../addresses\") = MailFailure", "true"});
    cases.push_back({"MailSession post\n post = create MailSession\n return post.mailLogoff() = MailFailure", "true"});
    cases.push_back(
        {"MailSession post\n post = create MailSession\n return post.mailLogon(\"none\", \"\") = MailLoginFailure",
         "true"});
    expectResults(cases);
    EXPECT_EQ(addresses(), "");
}

TEST_F(MailTest, TheMailProgramOpensForTheRest) {
    std::ofstream(folder_.path() + "/xdg-email")
        << "#!/bin/sh\nprintf '%s|' \"$@\" >> " << folder_.path() << "/addresses\n";
    chmod((folder_.path() + "/xdg-email").c_str(), 0755);
    setenv("DISPLAY", ":9", 1);
    write("a b.txt", "x");
    expectResults({{logon + "letter.Subject = \"--attach\"\n letter.Recipients[1].Address = \"a&b@example.org\"\n "
                            "return post.mailSend(letter) = MailSuccess",
                    "true"}},
                  [](obThis* session) {
                      MAIL_CONTEXT context{};
                      EXPECT_EQ(FN_MailWithAttachment(&context, 0, "a b.txt"), 0);
                      context.session = session;
                      EXPECT_EQ(FN_MailWithAttachment(&context, 0, "a b.txt"), 1);
                  });
    EXPECT_EQ(addresses().substr(0, 16), "--utf8|--attach|");
    EXPECT_NE(addresses().find("/a b.txt|mailto:|--utf8|--subject|--attach|mailto:a%26b@example.org|"),
              std::string::npos)
        << addresses();
}

TEST_F(MailTest, MessagesAreSavedAndPeopleFound) {
    WritePrivateProfileStringA("Addresses", "anna", "Anna Berg <anna@example.org>", "mail.ini");
    WritePrivateProfileStringA("Profile work", "Address", "shop@example.org", "mail.ini");
    expectResults({
        {logon + "letter.Subject = \"draft\"\n letter.MessageType = \"ORDER\"\n letter.ConversationId = \"7\"\n "
                 "post.mailSaveMessage(\"\", letter)\n post.mailGetMessages(\"order\")\n letter.Subject = \"final\"\n "
                 "post.mailSaveMessage(post.MessageIds[1], letter)\n "
                 "post.mailReadMessage(post.MessageIds[1], back, MailWhole, true)\n "
                 "return back.Subject + back.ConversationId + String(UpperBound(post.MessageIds)) + "
                 "String(post.mailGetMessages() = MailNoMessages)",
         "final71true"},
        {logon + "string name = \"Anna Berg <anna@example.org>\"\n post.mailResolveRecipient(name)\n return name",
         "Anna Berg"},
        {"MailSession post\n MailMessage letter, back\n post = create MailSession\n post.mailLogon(\"work\", \"\")\n "
         "post.mailSaveMessage(\"\", letter)\n post.mailGetMessages()\n "
         "post.mailReadMessage(post.MessageIds[1], back, MailWhole, true)\n return back.Recipients[1].Address",
         "shop@example.org"},
        {logon + "MailRecipient who\n who.Name = \"anna@example.org\"\n post.mailResolveRecipient(who)\n "
                 "return who.Address + String(Len(who.EntryId))",
         "anna@example.org17"},
        {logon + "string name = \"anna\"\n post.mailResolveRecipient(name)\n return name", "Anna Berg"},
        {logon + "string name = \"nobody\"\n return post.mailResolveRecipient(name) = MailUnknownRecipient", "true"},
    });
}

TEST_F(MailTest, APersonChoosesFromTheAddressBook) {
    WritePrivateProfileStringA("Addresses", "anna", "Anna Berg <anna@example.org>", "mail.ini");
    WritePrivateProfileStringA("Addresses", "bert", "bert@example.org", "mail.ini");
    const uint32_t timer = SetTimer(0, 0, 10, [](HWND, uint32_t, uint32_t, uint32_t) {
        const HWND book = FindWindowA(nullptr, "Address Book");
        if (!book) return;
        SendMessageA(book, WM_COMMAND, 102, 0);
        SendMessageA(GetDlgItem(book, 101), LB_SETCURSEL, 1, 0);
        SendMessageA(book, WM_COMMAND, 103, 0);
        SendMessageA(book, WM_COMMAND, 1, 0);
    });
    expectResults(
        {{logon + "letter.Recipients[1].Name = \"eve@example.org\"\n post.mailAddress(letter)\n "
                  "return letter.Recipients[1].Name + letter.Recipients[2].Address + letter.Recipients[3].Name + "
                  "String(letter.Recipients[3].Kind = MailCopy) + String(UpperBound(letter.Recipients))",
          "eve@example.organna@example.orgberttrue3"}});
    KillTimer(0, timer);
}

}   // namespace
