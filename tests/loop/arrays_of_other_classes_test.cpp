// Arrays that were declared in other classes, or for descendants: they grow and take items as their new place says.

#include "bodies.h"

namespace {

constexpr char box[] = R"(global type n_box from NonVisualObject
   s_card Cards[]
   Colour Colours[]
end type
public function long Fill ()
   Cards[1].Name = "ace"
   Colours = {Red, Green}
   return 1
end function
public function any Given ()
   return Cards
end function
public function string Added (s_card more)
   Cards[UpperBound(Cards) + 1] = more
   return Cards[UpperBound(Cards)].Name
end function
)";

constexpr char functions[] = R"(global type n_test from NonVisualObject
   s_card Own[]
end type
public function string Grown (s_card cards[], s_card c)
   cards[3] = c
   cards[2].Name = "two"
   return cards[1].Name + cards[2].Name + cards[3].Name
end function
public function long Engage (ref n_person people[])
   people[2] = create n_person
   return UpperBound(people)
end function
public function long Replace (ref n_person people[])
   n_person others[]
   others[1] = create n_person
   people = others
   return UpperBound(people)
end function
public function double Fee ()
   return 2.5
end function
public function long Counted (ref long a[])
   a[3] += Fee()
   return UpperBound(a)
end function
)";

constexpr Body bodies[] = {
    {"structures of another class", R"(
        n_box b
        s_card cards[], c
        b = create n_box
        b.Fill()
        cards = b.Cards
        c.Name = "king"
        cards[2] = c
        cards[4] = c
        Own = b.Given()
        Own[2] = c
        b.Cards = cards
        c.Name = "queen"
        return cards[1].Name + cards[4].Name + Own[1].Name + Own[2].Name + b.Added(c) + Grown(b.Cards, c) + String(UpperBound(b.Cards)))",
     "acekingacekingqueenacetwoqueen5"},
    {"enumerations of another class", R"(
        n_box b
        Colour colours[]
        b = create n_box
        b.Fill()
        colours = b.Colours
        colours[4] = Blue
        b.Colours = colours
        b.Colours[5] = Blue
        if colours[1] = Red and colours[4] = Blue and b.Colours[5] = Blue then return UpperBound(colours)
        return 0)",
     "4"},
    {"an array of descendants keeps to them", R"(
        n_pilot pilots[]
        n_person people[]
        long i, n
        pilots[1] = create n_pilot
        for i = 1 to 2
           try
              if i = 1 then n += Engage(pilots) else n += Replace(pilots)
           catch (RuntimeError e)
              n += e.Number * 100
           end try
        end for
        people = pilots
        n += Engage(people)
        people[3] = create n_person
        if IsValid(pilots[1]) then n += 10
        return n)",
     "4612"},
    {"an array that another class only reads stays what it is", R"(
        n_pilot pilots[]
        n_view view
        any count
        view = create n_view
        pilots[1] = create n_pilot
        count = dynamic view.Seen(pilots)
        count = dynamic view.Trained(pilots)
        return count)",
     "2"},
    {"an item that is changed by a value of another type comes to be", R"(
        long a[], none[]
        double d[]
        s_card cards[]
        a[2] += Fee()
        a[2] += 1.75
        cards[2].Worth += Fee()
        d[3] += Fee()
        return String(a[2]) + String(UpperBound(a)) + String(cards[2].Worth) + String(d[3]) + String(Counted(none)))",
     "4222.53"},
};

TEST(ArraysOfOtherClasses, AreThoseOfTheirNewPlace) {
    runBodies({{"n_test.sru", functions},
               {"n_box.sru", box},
               {"s_card.srs", "global type s_card structure\n string Name\n long Worth\nend type\n"},
               {"colour.sru", "global type Colour enumeration\n Red\n Green\n Blue\nend type\n"},
               {"n_person.sru", "global type n_person from NonVisualObject\n string Name\nend type\n"},
               {"n_view.sru",
                "global type n_view from NonVisualObject\nend type\n"
                "public function long Seen (readonly n_person people[])\n return UpperBound(people)\nend function\n"
                "public function long Trained (ref n_pilot pilots[])\n pilots[2] = create n_pilot\n"
                "return UpperBound(pilots)\nend function\n"},
               {"n_pilot.sru", "global type n_pilot from n_person\n string License\nend type\n"}},
              bodies);
}

}   // namespace
