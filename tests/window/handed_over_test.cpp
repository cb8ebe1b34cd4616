// What the system keeps for a script: an object lives as long as it has it there, though no variable refers to it any more.

#include "fixture.h"

namespace {

struct Place {
    const char* give;   // a script that hands over `it`, and returns
    const char* take;   // what it reads later into `it`
};
constexpr Place places[] = {
    {"item.Data = it\n list.AddItem(item)", "list.GetItem(1, item)\n it = item.Data"},
    {"line.It = it\n item.Data = line\n list.AddItem(item)", "list.GetItem(2, item)\n line = item.Data\n it = line.It"},
    {"all[2] = it\n item.Data = all\n list.AddItem(item)", "list.GetItem(3, item)\n all = item.Data\n it = all[2]"},
    {"list.GetItem(1, item)\n item.Data = it\n list.SetItem(1, item)", "list.GetItem(1, item)\n it = item.Data"},
    {"branch.Data = it\n tree.InsertItemLast(0, branch)",
     "tree.GetItem(tree.FindItem(NodeRoot, 0), branch)\n it = branch.Data"},
    {"all[2] = it\n branch.Data = all\n tree.InsertItemFirst(0, branch)",
     "tree.GetItem(tree.FindItem(NodeRoot, 0), branch)\n all = branch.Data\n it = all[2]"},
    {"all[2] = it\n post Hear(all)", "it = Heard\n Heard = none"},
    {"UserObject part\n OpenUserObjectWithParm(part, it, \"Part\")",
     "it = Message.ObjectParameter\n Message.ObjectParameter = none"},
};

TEST(HandedOver, LivesWhileTheSystemHasIt) {
    std::string functions;
    const std::string variables = " Thing it, none, all[]\n Line line\n ListViewEntry item\n TreeViewEntry branch\n ";
    for (size_t i = 0; i < std::size(places); ++i) {
        const std::string number = std::to_string(i);
        functions += "public function string Give" + number + " ()\n" + variables + "it = create Thing\n it.Name = \"" +
                     number + "\"\n it.Other = it\n " + places[i].give + "\n return \"\"\nend function\n";
        functions += "public function string Take" + number + " ()\n" + variables + "GarbageCollect()\n " +
                     places[i].take + "\n return it.Name\nend function\n";
    }
    Application application(
        {{"test.sra",
          "global type test from Application\nend type\nglobal variables\n long Living\nend variables\n"
          "event Open ()\n Open(main)\nend event\n"},
         {"Thing.sru",
          "global type Thing from NonVisualObject\n string Name\n Thing Other\nend type\n"
          "event Constructor ()\n Living++\nend event\nevent Destructor ()\n Living --\nend event\n"},
         {"Line.srs", "global type Line structure\n Thing It\nend type\n"},
         {"Part.sru", "global type Part from UserObject\nend type\n"},
         {"main.srw",
          "global type main from Window\n Thing Heard\nend type\n"
          "type list from ListViewControl within main\nend type\n"
          "type tree from TreeViewControl within main\nend type\n"
          "public subroutine Hear (Thing all[])\n GarbageCollect()\n Heard = all[2]\nend subroutine\n"
          "public function string Left ()\n list.DeleteItems()\n tree.DeleteItem(0)\n GarbageCollect()\n"
          " return String(Living)\nend function\n" +
              functions}});
    Application::Steps steps;
    for (size_t i = 0; i < std::size(places); ++i) {
        const std::string number = std::to_string(i);
        steps.push_back([&, number] { EXPECT_EQ(application.call("main", "Give" + number), ""); });
        steps.push_back(
            [&, number, i] { EXPECT_EQ(application.call("main", "Take" + number), number) << places[i].give; });
    }
    steps.push_back([&] {
        EXPECT_EQ(application.call("main", "Left"), "0");   // also of those that refer to themselves
        SendMessageA(application.window("main"), WM_CLOSE, 0, 0);
    });
    application.run(std::move(steps));
}

}   // namespace
