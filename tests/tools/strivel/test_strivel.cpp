// The real program, on files that other programs wrapped and zipped.

#include "tests/support/starter_data.h"
#include "tests/support/system_files.h"
#include "tests/support/temporary_folder.h"
#include "tools/strivel/macbinary.h"
#include "tools/strivel/zip_archives.h"

#include <gtest/gtest.h>

namespace {

struct strivel_program : testing::Test {
    temporary_folder outside;
    std::string folder = outside.path + "/downloads", film;

    strivel_program()
    {
        for (uint32_t index = 0; index < 1000; ++index)
            film += static_cast<char>(index * index * 2654435761u >> 24 | 1);
        put_content(folder + "/bare", film);
        run("macstream -d bare >wrapped");
    }

    void run(const std::string &command) { ASSERT_EQ(run_in(folder, command + " 2>&1"), ""); }
    std::string unwrap(const std::string &files) { return run_in(folder, quote(build_folder / "strivel") + " " + files); }
    std::string list_files() { return run_in(outside.path, "find . ! -type d -printf '%P\\n' | LC_ALL=C sort | paste -sd' '"); }
    void replace_in(const std::string &name, const std::string &old, const std::string &replacement)
    {
        std::string content = get_content(folder + "/" + name);
        for (size_t at; (at = content.find(old)) != std::string::npos;)
            content.replace(at, old.size(), replacement);
        put_content(folder + "/" + name, content);
    }
};

TEST_F(strivel_program, unpacks_a_wrapped_archive_with_all_that_is_in_it)
{
    run("mkdir more && cp wrapped more/one && mv wrapped two && zip -qm0 inner.zip two && "
        "zip -qrm all.zip more inner.zip && macstream -d all.zip >FILMS.ZIP && rm all.zip");
    EXPECT_EQ(unwrap("FILMS.ZIP bare gone"),
        "Version 2.1b2\n"
        "Processing files:\n"
        "  FILMS.ZIP (removed MacBinary header from Zip archive)\n"
        "  FILMS.ZIP looks like a Zip archive; adding contents to end of film list:\n"
        "  inflating: ./more/one\n"
        "  inflating: ./inner.zip\n"
        "  bare (not a MacBinary file; skipping file)\n"
        "  gone (error reading file size; skipping file)\n"
        "  ./more/ (file is too small; skipping file)\n"
        "  ./more/one\n"
        "  ./inner.zip looks like a Zip archive; adding contents to end of film list:\n"
        "  inflating: ./two\n"
        "  ./two\n"
        "...done!\n");
    EXPECT_EQ(get_content(folder + "/more/one"), film);
    EXPECT_EQ(get_content(folder + "/two"), film);
    EXPECT_EQ(list_files(), "downloads/FILMS.ZIP downloads/bare downloads/inner.zip downloads/more/one downloads/two\n");
}

TEST_F(strivel_program, leaves_a_stripped_film_its_rights_and_its_links)
{
    run("chmod 600 wrapped && mkdir shelf && ln -s ../wrapped shelf/link");
    unwrap("shelf/link");
    EXPECT_EQ(run_in(folder, "stat -c '%a %s' wrapped && readlink shelf/link"), "600 1000\n../wrapped\n");
}

TEST_F(strivel_program, knows_a_header_by_each_of_its_conditions)
{
    const struct {
        std::vector<std::pair<size_t, std::string>> changes;
        bool passes;
    } cases[] = {{{}, true}, {{{0, "\1"}}, false}, {{{74, "\1"}}, false}, {{{82, "\1"}}, false}, {{{108, "\1"}}, false},
        {{{115, "\1"}}, false}, {{{121, "\1"}}, false}, {{{127, "\1"}}, false}, {{{1, "\x3F"}}, true}, {{{1, "\x40"}}, false},
        {{{84, "\x7F\xFF\xFF"}}, true}, {{{84, "\x80"}}, false}, {{{88, "\x80"}}, false}, {{{122, "\x81\x81"}}, true},
        {{{122, "\5"}}, false}, {{{123, "\x80"}}, false}, {{{102, "mBIN"}, {122, "\x82\x81"}}, true},
        {{{102, "mBIN"}, {122, "\x81\x81"}}, false}, {{{102, "mBIN"}, {122, "\x82"}}, false}};
    for (const auto &it : cases) {
        std::string header(strivel::macbinary_header_size, 0);
        for (const auto &[at, bytes] : it.changes)
            header.replace(at, bytes.size(), bytes);
        uint32_t length;
        EXPECT_EQ(strivel::is_macbinary_header(header, length), it.passes) << &it - cases;
    }
}

TEST_F(strivel_program, leaves_what_it_cannot_strip_and_the_users_own_files_alone)
{
    run("macstream -r bare >empty && head -c 600 wrapped >cut && cp wrapped a && cp wrapped b && "
        "echo mine >a.temp_bak && echo mine >strivel_tempfile_b");
    const std::string before = run_in(folder, "cksum *");
    EXPECT_EQ(unwrap("empty cut a b"),
        "Version 2.1b2\nProcessing files:\n"
        "  empty (error reading 0 from file; skipping file)\n"
        "  cut (error reading 1000 from file; skipping file)\n"
        "  a (error when updating file; skipping file)\n"
        "  b (error opening temp file; skipping file)\n...done!\n");
    EXPECT_EQ(run_in(folder, "cksum *"), before);
}

TEST_F(strivel_program, replaces_no_file_that_has_a_members_name)
{
    run("cp wrapped film && cp bare letter && cp bare link && zip -q all.zip film letter link && "
        "echo mine >letter && ln -sf letter link");
    EXPECT_EQ(unwrap("all.zip"),
        "Version 2.1b2\nProcessing files:\n"
        "  all.zip looks like a Zip archive; adding contents to end of film list:\n"
        "  inflating: ./film\n"
        "  inflating: ./letter\n"
        "  ./letter (another file has this name; skipping file)\n"
        "  inflating: ./link\n"
        "  ./link (another file has this name; skipping file)\n"
        "  ./film\n...done!\n");
    EXPECT_EQ(get_content(folder + "/letter"), "mine\n");
    EXPECT_EQ(get_content(folder + "/film"), film);
}

TEST_F(strivel_program, lets_no_archive_do_harm_and_goes_on_with_the_next_file)
{
    const std::string absolute = outside.path + "/x", long_name(absolute.size(), 'y');
    const struct {
        std::string make, old, replacement;
    } cases[] = {
        {"cp bare UP_x && zip -qm bad.zip UP_x", "UP_x", "../x"},
        {"cp bare " + long_name + " && zip -qm bad.zip " + long_name, long_name, absolute},
        {"ln -s .. link && zip -qy bad.zip link bare && rm link"},
        {"mkdir up && cp bare up/x && zip -qm bad.zip up/x && rm -rf up && ln -s .. up"},
        {"zip -q0 bad.zip bare", film.substr(500, 8), "spoiled!"},
        {"zip -q -P secret bad.zip bare"},
    };
    for (const auto &it : cases) {
        run("rm -f bad.zip && cp wrapped next && " + it.make);
        if (!it.old.empty())
            replace_in("bad.zip", it.old, it.replacement);
        const std::string before = list_files(), printed = unwrap("bad.zip next");
        EXPECT_TRUE(printed.ends_with("  (error unzipping archive; skipping file)\n  next\n...done!\n")) << printed;
        EXPECT_EQ(list_files(), before) << it.make;
        EXPECT_EQ(get_content(folder + "/bare"), film) << it.make;
    }
    run("cp bare bad.zip");
    EXPECT_NE(unwrap("bad.zip").find("Zip archive but I can't seem to read it; skipping file\n"), std::string::npos);
}

TEST_F(strivel_program, passes_over_hidden_members_and_shows_the_terminal_no_control_characters)
{
    run("mkdir -p more/.d && cp bare more/.d/x && cp bare .profile && cp bare \"$(printf 'a\\033[2Jé')\" && "
        "zip -qrm all.zip more .profile a*");
    const std::string printed = unwrap("all.zip");
    EXPECT_NE(printed.find("  inflating: ./a?[2Jé\n"), std::string::npos) << printed;
    EXPECT_EQ(list_files(), "downloads/a\033[2Jé downloads/all.zip downloads/bare downloads/wrapped\n");
}

TEST_F(strivel_program, gives_up_on_archives_without_end)
{
    run("touch a b .c && zip -q many.zip a b .c");
    std::vector<std::string> members;
    for (const strivel::member_budget &budget : {strivel::member_budget{5, 100}, {100, 17}}) {
        strivel::member_budget left = budget;
        EXPECT_TRUE(strivel::list_zip_archive(folder + "/many.zip", ".", members, left));
        EXPECT_FALSE(strivel::list_zip_archive(folder + "/many.zip", ".", members, left));
    }

    run("zip -q 0.zip wrapped && for n in $(seq 16); do zip -qm $n.zip $((n - 1)).zip; done");
    EXPECT_TRUE(unwrap("16.zip").ends_with("./0.zip looks like a Zip archive; adding contents to end of film list:\n"
                                           "  (error unzipping archive; skipping file)\n...done!\n"));

    run("for n in $(seq 17); do macstream -d 16.zip >again && mv again 16.zip; done");
    const std::string printed = unwrap("16.zip");
    EXPECT_TRUE(printed.ends_with("Zip archive)\n  16.zip (error unzipping archive; skipping file)\n...done!\n")) << printed;
}

} // namespace
