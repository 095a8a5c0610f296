#include "shell/ai/mcp.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <sstream>
#include <thread>

#include "base/read_file.h"
#include "base/temporary_folder.h"
#include "shell/ai/server.h"

using namespace std::chrono_literals;
using testing::ElementsAre, testing::HasSubstr, testing::StartsWith;

namespace {

// An application that answers with what it was asked.
std::unique_ptr<ai::Server> echo(const std::filesystem::path& folder) {
    const auto answer = [](const ai::ToolCall& call) {
        call.answer(ToolOutput{call.client + " asked for " + call.tool + " " + json::print(call.args)});
    };
    return std::move(ai::Server::start(folder, {answer, [] {}}).value());
}

json::Value ask(ai::Forwarder& app, const std::string& tool, json::Value args = json::Object{}) {
    const ToolResult result = app.call("Test", tool, args, std::chrono::steady_clock::now() + 10s, {});
    return result ? result->text : std::string(names(ErrorCode{})[std::size_t(result.error().code)]);
}

// Talks as an assistant does and gives the answers, a line each.
std::vector<std::string> talk(ai::Forwarder app, std::string lines) {
    std::stringstream in(std::move(lines));
    std::ostringstream out;
    serve_mcp(in, out, std::move(app));
    std::vector<std::string> answers;
    std::istringstream said(out.str());
    for (std::string line; std::getline(said, line);) answers.push_back(line);
    return answers;
}

}  // namespace

TEST(AiServer, AnswersCallsThatAreInOrder) {
    const TemporaryFolder folder;
    auto server = echo(folder.path);
    ai::Forwarder app(folder.path, [] {});
    EXPECT_EQ(ask(app, "app_status"), json::Value("Test asked for app_status {}"));
    EXPECT_EQ(ask(app, "App_status"), json::Value("unknown_tool"));
    EXPECT_EQ(ask(app, "app_status", json::Array{}), json::Value("invalid_arguments"));
    EXPECT_EQ(ask(app, "app_status", json::Object{{{"a", std::string(65'536, 'x')}}}), json::Value("too_large"));
    EXPECT_THAT(server->clients(), ElementsAre("Test"));

    server.reset();
    EXPECT_FALSE(std::filesystem::exists(folder.path / "secret"));
    server = echo(folder.path);
    EXPECT_EQ(ask(app, "set_style"), json::Value("failed")) << "after a restart, another drawing may be open";
    EXPECT_EQ(ask(app, "app_status"), json::Value("Test asked for app_status {}"));
    EXPECT_EQ(ask(app, "set_style"), json::Value("Test asked for set_style {}"));
    for (int i = 0; i != 18; ++i) EXPECT_EQ(ask(app, "unknown"), json::Value("unknown_tool"));
    EXPECT_EQ(ask(app, "unknown"), json::Value("rate_limited"));
}

TEST(AiServer, StopsAtOnceAndAnswersWhoWaits) {
    const TemporaryFolder folder;
    std::binary_semaphore asked{0};
    auto server = ai::Server::start(folder.path, {[&](const ai::ToolCall&) { asked.release(); }, [] {}}).value();
    EXPECT_FALSE(ai::Server::start(folder.path, {})) << "one at a time";
    ai::Forwarder app(folder.path, [] {});
    std::jthread stopping([&] {
        asked.acquire();
        server.reset();
    });
    EXPECT_EQ(ask(app, "app_status"), json::Value("cancelled"));
}

TEST(AiServer, NobodyWaitsForAnApplicationThatHangs) {
    const TemporaryFolder folder;
    const auto hangs = platform::Listener::open(folder.path);
    ASSERT_TRUE(hangs);
    std::ofstream(folder.path / "secret") << "secret";
    std::vector<platform::Pipe> before_us;
    for (int full = 0; full != 2; ++full) {
        ai::Forwarder app(folder.path, [] {});
        std::stop_source assistant;
        const std::jthread ends([&] {
            std::this_thread::sleep_for(50ms);
            assistant.request_stop();
        });
        const auto start = std::chrono::steady_clock::now();
        EXPECT_FALSE(app.call("Test", "app_status", json::Object{}, start + 10s, assistant.get_token()));
        EXPECT_LT(std::chrono::steady_clock::now() - start, 5s);
        while (auto pipe = platform::Pipe::connect(folder.path)) before_us.push_back(std::move(*pipe));
    }
}

TEST(AiServer, TurnsAwayWhoDoesNotBelong) {
    const TemporaryFolder folder;
    const auto server = echo(folder.path);
    const std::string secret = read_file(folder.path / "secret").value();
    EXPECT_EQ(secret.size(), 64u);
    EXPECT_EQ(secret.find_first_not_of("0123456789abcdef"), secret.npos);

    const auto greet = [&](const std::string& text) -> std::string {
        auto pipe = platform::Pipe::connect(folder.path).value();
        EXPECT_TRUE(ai::write_frame(pipe, text));
        const auto answer = ai::read_frame(pipe, ai::ServerMessage::longest, 10s);
        return answer ? *answer : answer.error().message;
    };
    const std::string wrong(64, '0'), rest = R"(","client":"A"})";
    EXPECT_THAT(
        greet(R"({"type":"hello","client":"A","version":1,"secret":")" + secret + "\"} \n"), HasSubstr("welcome"));
    const std::pair<std::string, const char*> cases[] = {
        {R"({"type":"hello","version":1,"secret":")" + wrong + rest, "turned off or restarted"},
        {R"({"type":"hello","version":2,"secret":")" + secret + rest, "another version"},
        {R"({"type":"hello","version":-1,"secret":")" + secret + rest, "turned off or restarted"},
        {R"({"type":"call","id":1,"tool":"app_status"})", "turned off or restarted"},
        {std::string(100'000, '['), "turned off or restarted"},
        {"", "turned off or restarted"},
    };
    for (const auto& [text, why] : cases) EXPECT_THAT(greet(text), HasSubstr(why)) << text.substr(0, 80);

    auto pipe = platform::Pipe::connect(folder.path).value();
    EXPECT_TRUE(pipe.write(std::string_view("\x7f\xff\xff\xff", 4)));
    EXPECT_THAT(ai::read_frame(pipe, 1000, 10s).value_or(""), HasSubstr("refused")) << "too long a frame is not read";

    while (!server->clients().empty()) std::this_thread::sleep_for(1ms);  // the first one leaves
    std::vector<ai::Forwarder> apps;
    for (int i = 0; i != 5; ++i) {
        ai::Forwarder& app = apps.emplace_back(folder.path, [] {});
        EXPECT_THAT(json::print(ask(app, "app_status")), HasSubstr(i < 4 ? "asked" : "off"));
    }
}

TEST(Mcp, SpeaksWithAndWithoutAHandshake) {
    const std::string modern = R"("_meta":{"io.modelcontextprotocol/protocolVersion":"2026-07-28"})";
    const auto request = [](const std::string& method, const std::string& params) {
        return R"({"jsonrpc":"2.0","id":7,"method":")" + method + R"(","params":{)" + params + "}}\n";
    };
    const struct {
        std::string said;
        const char* heard;
    } cases[] = {
        {request("initialize", R"("protocolVersion":"2025-03-26")"), R"("protocolVersion":"2025-03-26")"},
        {request("initialize", R"("protocolVersion":"1999-01-01")"), R"("protocolVersion":"2025-11-25")"},
        {request("ping", ""), R"({"jsonrpc":"2.0","id":7,"result":{}})"},
        {request("server/discover", modern), R"("supportedVersions":["2026-07-28"])"},
        {request("tools/list", modern), R"("resultType":"complete")"},
        {request("tools/list", R"("_meta":{"io.modelcontextprotocol/protocolVersion":"2030-01-01"})"), "-32022"},
        {request("resources/list", ""), R"("error":{"code":-32601,"message":"resources/list"})"},
        {request("tools/call", R"("name":"App_status")"),
         R"("text":"There is no tool of that name."}],"isError":true)"},
        {request("tools/call", R"("name":"app_status","arguments":[])"), "-32602"},
        {"{\n", "-32700"},
        {std::string(100'000, '[') + "\n", "-32700"},
        {"[]\n", "-32600"},
        {R"({"jsonrpc":"2.0","id":null,"method":"ping"})", "-32600"},
    };
    for (const auto& c : cases) {
        const auto answers = talk({"/nowhere", [] {}}, c.said);
        ASSERT_EQ(answers.size(), 1u) << c.said.substr(0, 200);
        EXPECT_THAT(answers[0], HasSubstr(c.heard)) << c.said.substr(0, 200);
    }
    EXPECT_TRUE(talk({"/nowhere", [] {}}, R"({"jsonrpc":"2.0","method":"notifications/initialized"})").empty());
}
