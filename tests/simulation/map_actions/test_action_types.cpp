// The table of types says which parameters each reads. It is held against what the procedures look for in the tests of this
// folder, and scripts are held against the table.

#include "tests/simulation/map_actions/busy_map.h"

#include <set>

namespace {

struct parameter_read {
    tag type; // of the action; no_tag: one that others list
    tag name;
    int16_t kind;
    auto operator<=>(const parameter_read &) const = default;
};
std::set<parameter_read> reads;

void remember_read(int16_t action, tag name, int16_t kind)
{
    const bool is_number = (name | 0xFF000000) == no_tag;
    if (const map_action *it = map_actions.get(action); it && name != no_tag)
        reads.insert({it->type, is_number ? named_by_number : name, kind});
}

bool is_described(const parameter_read &it)
{
    const auto is_it = [&](const map_action_parameter &parameter) {
        const bool is_mark = parameter.type == any_parameter && it.kind == parameter_flag; // as a munger looks for it
        return parameter.name == it.name && (parameter.type == it.kind || is_mark);
    };
    return std::ranges::any_of(get_map_action_types(), [&](const map_action_type &type) {
        return (it.type == type.type || it.type == no_tag) && std::ranges::any_of(type.parameters, is_it);
    });
}

struct reads_of_all_tests : testing::Environment {
    void SetUp() override { map_action_parameter_listener = remember_read; }
    void TearDown() override
    {
        if (GTEST_FLAG_GET(filter) != "*")
            return;
        for (const map_action_type &type : get_map_action_types())
            for (const map_action_parameter &it : type.parameters) {
                const bool is_read =
                    reads.contains({type.type, it.name, it.type}) || reads.contains({no_tag, it.name, it.type});
                EXPECT_TRUE(is_read || type.type == "mung"_tag) // which goes through its lists in their order
                    << "no test makes " << tag_to_string(type.type) << " read " << tag_to_string(it.name);
            }
    }
};
const testing::Environment *const environment = testing::AddGlobalTestEnvironment(new reads_of_all_tests);

struct action_types : busy_map {};

TEST_F(action_types, describe_all_that_is_read)
{
    std::set<parameter_read> earlier;
    reads.swap(earlier);
    start(7);
    run(1200);
    for (const parameter_read &it : reads)
        EXPECT_TRUE(is_described(it) || it.name >> 24 == '#' || it.name >> 24 == '!') // a procedure's own
            << tag_to_string(it.type) << " reads " << tag_to_string(it.name) << " of type " << it.kind;
    reads.merge(earlier);
}

struct script_faults : scripted_map {};

TEST_F(script_faults, are_parameters_that_nobody_reads)
{
    const action_label lender = script.add(no_tag, "lender").units("subj"_tag, {1000}).real("lost"_tag, 1),
                       linked = script.add("plan"_tag).point("wayp"_tag, at(9, 9));
    script.add("plan"_tag, "timer").integer("tiem"_tag, 3).actions("acso"_tag, {lender});
    script.add("geom"_tag, "ford")
        .integer("radi"_tag, 3)
        .field_names("insi"_tag, {"near"_tag})
        .units("near"_tag, {})
        .integer("mark"_tag, 1);
    script.add("lock"_tag).actions(string_to_tag("3"), {lender}).link({linked}).string("#sta"_tag, "");
    script.add("mung"_tag).actions("pins"_tag, {lender}).point("cent"_tag, at(9, 9)).point("cnet"_tag, at(9, 9));
    script.add("guar"_tag).actions("acti"_tag, {linked, script.add("atta"_tag).distance("radi"_tag, 9)});
    script.add("spup"_tag)
        .field_names("setu"_tag, {"few "_tag})
        .actions("few "_tag, {script.add("grou"_tag).integer("coun"_tag, 2)});
    script.add("paln"_tag, "typist").flag("over"_tag);
    const std::vector<std::string> faults = {
        "map action #0 'lender' (): nobody reads the real \"lost\"",
        "map action #2 'timer' (plan): it doesn't read the integer \"tiem\"",
        "map action #2 'timer' (plan): it reads the integer \"time\": at most so many seconds of this phase are left",
        "map action #2 'timer' (plan): it doesn't read the actions \"acso\"",
        "map action #2 'timer' (plan): it reads the actions \"acos\": activated when it succeeds",
        "map action #3 'ford' (geom): it doesn't read the integer \"radi\"",
        "map action #3 'ford' (geom): it reads the distance \"radi\": inside this circle",
        "map action #5 '' (mung): nobody reads the point \"cnet\"",
        "map action #10 'typist' (paln): there is no such type of action",
    };
    EXPECT_EQ(script.find_faults(), faults);
    EXPECT_FALSE(script.write_to(mesh));
    clear_pending_error();

    is_made_elsewhere = true;
    set_map_action_debugging(debugging_on);
    start();
    set_map_action_debugging(debugging_off);
    std::string log;
    platform::read_whole_file("vask_log.txt", log);
    EXPECT_NE(log.find("#2 plan timer: error: it doesn't read the integer \"tiem\""), std::string::npos) << log;
}

// A value that exists and does no harm.
void add_some_value(script_action &it, const map_action_parameter &parameter, action_label other)
{
    const parameter_type type = parameter.type == any_parameter ? parameter_flag : parameter.type;
    const uint16_t word = type == parameter_action ? other.identifier : uint16_t{1000};
    const std::array<int32_t, 4> numbers = {type == parameter_projectile ? static_cast<int32_t>(pebble) : 1, 1, 1, 1};
    if (map_action_parameter_size(type, 1, false) == sizeof(word))
        it.parameter(parameter.name, type, 1, &word);
    else
        it.parameter(parameter.name, type, type == parameter_projectile ? 1 : 2, numbers.data());
}

TEST_F(script_faults, are_needed_parameters_that_are_missing)
{
    const auto is_needed = [](const map_action_parameter &it) { return std::string(it.meaning).starts_with("needed"); };
    std::vector<std::pair<action_label, std::string>> gaps;
    const action_label other = lamp();
    for (const map_action_type &type : get_map_action_types())
        for (const map_action_parameter &missing : type.parameters)
            if (is_needed(missing)) {
                script_action &it = script.add(type.type);
                for (const map_action_parameter &present : type.parameters)
                    if (is_needed(present) && &present != &missing)
                        add_some_value(it, present, other);
                gaps.emplace_back(it, std::string(tag_to_string(type.type)) + " without " + tag_to_string(missing.name));
            }
    is_made_elsewhere = true;
    start();
    const auto get_log_size = [] {
        std::string log;
        platform::read_whole_file("vask_log.txt", log);
        return log.size();
    };
    set_map_action_debugging(debugging_on);
    for (const auto &[action, what] : gaps) {
        const size_t before = get_log_size();
        trigger(action);
        EXPECT_GT(get_log_size(), before) << what;
    }
    set_map_action_debugging(debugging_off);
}

} // namespace
