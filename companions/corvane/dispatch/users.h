// Who may log in: the file $CORVANE/users, with a line "name:hash:role,role" for each. `openssl passwd -6` makes a hash.
//
// It is read with each login, so a change holds at once.

#pragma once

#include <memory>
#include <string>
#include <vector>

namespace server {

struct User {
    std::string name;
    std::vector<std::string> roles;

    bool isInRole(const std::string& role) const;
};

// Null when the name is unknown or the password wrong; both take the same time.
std::shared_ptr<const User> logIn(const std::string& name, const std::string& password);

// A component logs in to its own server for the client that it works for. In place of the client's password, which nobody keeps, it has a
// word that is valid once.
std::string wordFor(const std::shared_ptr<const User>& user);
std::shared_ptr<const User> logInByWord(const std::string& name, const std::string& word);

}   // namespace server
