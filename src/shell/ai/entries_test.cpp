#include "shell/ai/entries.h"

#include <gtest/gtest.h>

namespace {

const ServerEntry vorm{"vorm", "/opt/a \"b\"/vorm"};

struct Case {
    const char* name;
    std::string before;
    std::string added, removed;  // empty: stays as it is
};

// What `edit` makes of the text, or why it does not.
std::string outcome(const Edited& edited) { return edited ? edited->value_or("") : edited.error().message; }

const std::string lines =
    "[mcp_servers.vorm]\ncommand = '/opt/a \"b\"/vorm'\nargs = [\"--mcp\"]\ntool_timeout_sec = 900\n";

}  // namespace

TEST(Entries, OnlyOurTomlLinesChange) {
    const Case cases[] = {
        {"a new file", "", lines, ""},
        {"other settings", "model = \"x\" # note\n", "model = \"x\" # note\n\n" + lines, ""},
        {"without a last line end", "a = 1", "a = 1\n\n" + lines, ""},
        {"in its place",
         "# top\n[mcp_servers.a] # note\ncommand = '''\n[fake]\n'''\n\n# ours\n[ mcp_servers . \"vorm\" ]\ncommand = "
         "\"old\"\nargs = [\"--mcp\",\n  \"x\"] # tail\n[mcp_servers.vorm.env]\nA = \"1\"\n\n# about z\n[z]\nq = 1\n",
         "# top\n[mcp_servers.a] # note\ncommand = '''\n[fake]\n'''\n\n# ours\n" + lines + "\n# about z\n[z]\nq = 1\n",
         "# top\n[mcp_servers.a] # note\ncommand = '''\n[fake]\n'''\n\n# ours\n\n# about z\n[z]\nq = 1\n"},
        {"inline", "e = 'ü'\nmcp_servers = { a = { command = 'q' } } # c\nb = 2\n",
         "e = 'ü'\nmcp_servers = { a = { command = 'q' }, vorm = { args = [ '--mcp' ], command = '/opt/a \"b\"/vorm', "
         "tool_timeout_sec = 900 } } # c\nb = 2\n",
         ""},
        {"dotted keys", "mcp_servers.vorm.command = 'x'\nmcp_servers.b.command = 'y'\n",
         "mcp_servers.b.command = 'y'\n" + lines, "mcp_servers.b.command = 'y'\n"},
        {"dotted keys below a header", "[mcp_servers]\nvorm.command = 'x'\nb.command = 'y'\n[z]\n",
         "[mcp_servers]\nb.command = 'y'\n[z]\n" + lines, "[mcp_servers]\nb.command = 'y'\n[z]\n"},
        {"a number", "mcp_servers = 3\n", "\"mcp_servers\" is not a table", "\"mcp_servers\" is not a table"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const Edited added = add_toml_entry(c.before, vorm);
        EXPECT_EQ(outcome(added), c.added);
        EXPECT_EQ(outcome(remove_toml_entry(c.before, "vorm")), c.removed);
        EXPECT_TRUE(!added || command_in_toml(**added, "vorm") == FoundCommand(vorm.command));
    }
    EXPECT_EQ(outcome(remove_toml_entry("a = 1\n\n" + lines, "vorm")), "a = 1\n");
    EXPECT_EQ(command_in_toml("mcp_servers = 3\n", "vorm"), FoundCommand(std::nullopt));
    EXPECT_TRUE(outcome(add_toml_entry("a = \n", vorm)).starts_with("not valid TOML settings ("));
}

TEST(Entries, OtherJsonValuesKeepTheirText) {
    const std::string entry = R"("vorm": {"command":"/opt/a \"b\"/vorm","args":["--mcp"]})";
    const std::string alone = "{\n  \"mcpServers\": {\n    " + entry + "\n  }\n}\n";
    const Case cases[] = {
        {"a new file", "", alone, ""},
        {"white space", " \n", alone, ""},
        {"others stay", "{\"a\":[1,\n 2.50], \"mcpServers\":{\"b\" : {\"command\":\"q\"}},\"z\":{}}",
         "{\n  \"a\": [1,\n 2.50],\n  \"mcpServers\": {\n    \"b\": {\"command\":\"q\"},\n    " + entry +
             "\n  },\n  \"z\": {}\n}\n",
         ""},
        {"twice", R"({"mcpServers":{"vorm":1,"b":2,"vorm":3}})",
         "{\n  \"mcpServers\": {\n    " + entry + ",\n    \"b\": 2,\n    \"vorm\": 3\n  }\n}\n",
         "{\n  \"mcpServers\": {\n    \"b\": 2\n  }\n}\n"},
        {"a list", R"({"mcpServers":[]})", "\"mcpServers\" is not an object", "\"mcpServers\" is not an object"},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const Edited added = add_json_entry(c.before, vorm);
        EXPECT_EQ(outcome(added), c.added);
        EXPECT_EQ(outcome(remove_json_entry(c.before, "vorm")), c.removed);
        EXPECT_TRUE(!added || command_in_json(**added, "vorm") == FoundCommand(vorm.command));
    }
    for (const char* broken : {"[]", "{} x", "{\"a\":1,}", "// no\n{}", "{\"a\":"})
        EXPECT_TRUE(outcome(add_json_entry(broken, vorm)).starts_with("not valid JSON settings (")) << broken;
}
