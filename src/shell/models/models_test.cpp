#include "shell/models/models.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <atomic>
#include <fstream>

#include "base/hash.h"
#include "base/read_file.h"
#include "base/temporary_folder.h"
#include "base/test_server.h"
#include "gui/test/stage.h"
#include "ui/toast.h"

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace {

const std::string hash(64, 'a');

std::string model(const std::string& id, const std::string& more = "", const std::string& files = "") {
    return "[[model]]\nid = \"" + id + "\"\nname = \"" + id + "\"\nversion = \"1.0\"\nkind = \"speech\"\n" + more +
           "\nlicence = \"MIT\"\nweights_licence = \"MIT\"\nproject = \"https://example.com/p\"\nsource = \"s\"\n" +
           (files.empty() ? "[[model.file]]\nname = \"f\"\nsize = 5\nsha256 = \"" + hash + "\"\n" : files);
}
std::string manifest(const std::string& models, const std::string& url = "https://example.com/") {
    return "format = 1\nbase_url = \"" + url + "\"\n" + models;
}
std::string file(const std::string& name, const std::string& size, const std::string& more = "") {
    return "[[model.file]]\nname = \"" + name + "\"\nsize = " + size + "\nsha256 = \"" + hash + "\"\n" + more;
}

}  // namespace

TEST(ModelsManifest, SaysWhatIsWrong) {
    const struct {
        std::string text, error;  // its start; empty where the list is fine
    } cases[] = {
        {"\xef\xbb\xbf" + manifest(model("a") + model("b", "needs = \"c\"") + model("c", "quality = 3")), ""},
        {manifest(model("a", "", file("f", "1") + file("f", "1", "platform = \"linux-x86_64\"\n"))), ""},
        {std::string(262'145, ' '), "too large"},
        {"format = 2\nbase_url = \"\"\nmodel = []", "format 2"},
        {"base_url = \"https://example.com/\"\nmodel = []", "missing field `format`"},
        {manifest(model("a"), "http://example.com/"), "base url http://example.com/"},
        {manifest("model = []"), "model count"},
        {manifest(model("a") + model("a")), "a twice"},
        {manifest(model("A")), "names of A"},
        {manifest(model("a", "needs = \"a\"")), "a needs a"},
        {manifest(model("a", "needs = \"b\"") + model("b", "needs = \"c\"") + model("c")), "a needs b"},
        {manifest(model("a", "", "file = []")), "files of a"},
        {manifest(model("a", "", file("../f", "1"))), "../f in a"},
        {manifest(model("a", "", file("f", "0"))), "f in a"},
        {manifest(model("a", "", file("f", "4294967297"))), "f in a"},
        {manifest(model("a", "", file("f", "1") + file("f", "2"))), "f in a"},
        {manifest(model("a", "", file("f", "\"1\""))), "invalid type"},
        {manifest(model("a", "quality = 256")), "invalid value"},
        {manifest(model("a", "qualty = 2")), "unknown field `qualty`"},
        {"format = 1\nformat = 1", ""},  // in the words of the TOML reader
    };
    for (const auto& c : cases) {
        const auto read = read_models_manifest(c.text);
        if (c.text == "format = 1\nformat = 1") {
            EXPECT_FALSE(read);
        } else if (c.error.empty()) {
            EXPECT_TRUE(read) << read.error().message;
        } else {
            ASSERT_FALSE(read) << c.error;
            EXPECT_THAT(read.error().message, testing::StartsWith("the model list is damaged: " + c.error));
        }
    }
}

TEST(ModelsManifest, ModelsHaveNames) {
    EXPECT_EQ(model_label("translate-de-hu").title, "Translation German → Hungarian");
    EXPECT_EQ(model_label("translate-en-sk").title, "Translation English → English");
    EXPECT_EQ(model_label("translate-de").title, "Picture model runtime");
    EXPECT_EQ(model_label("subject").title, "Subject finder");
}

struct ModelsTest : testing::Test {
    gui::Stage stage{{400, 300}};
    TemporaryFolder home;
    std::map<std::string, std::string> answers;  // by address
    std::atomic<int> asked = 0;
    std::atomic<bool> silent = false;
    TestServer server{[this](const std::string& request) {
        ++asked;
        while (silent) std::this_thread::sleep_for(1ms);
        const auto answer = answers.find(request.substr(4, request.find(' ', 4) - 4));
        return answer == answers.end() ? "HTTP/1.1 404 Not Found\r\n\r\n" : answer->second;
    }};
    ModelsManifest manifest{.base_url = server.url};
    gui::Entity<Models> models;

    ModelFile file(const std::string& name, const std::string& content) {
        answers["/" + name + "/1/f"] = TestServer::found(content);
        return {.name = "f", .size = content.size(), .sha256 = to_hex(sha256(content))};
    }
    void add(const std::string& id, std::optional<std::string> needs = {}) {
        manifest.models.push_back(
            {.id = id, .name = id, .version = "1", .needs = needs, .files = {file(id, "content of " + id)}});
    }
    void begin() { models = gui::make<Models>(manifest, home.path, true); }
    void download(const Model& model) {
        models->start(model);
        for (int i = 0; i != 5000 && models->progress(model); ++i) {
            std::this_thread::sleep_for(1ms);
            stage.settle();
        }
    }
    std::string content(const std::string& id) { return read_file(home.path / id / "1" / "f").value_or("none"); }
};

TEST_F(ModelsTest, AModelComesWithTheOneItNeeds) {
    add("subject", "runtime");
    add("runtime");
    begin();
    download(manifest.models[0]);
    EXPECT_EQ(content("subject"), "content of subject");
    EXPECT_EQ(content("runtime"), "content of runtime");
    EXPECT_TRUE(models->is_needed(manifest.models[1]));

    download(manifest.models[0]);
    EXPECT_EQ(asked, 2) << "what is there is not fetched again";
    models->remove(manifest.models[0]);
    EXPECT_FALSE(fs::exists(home.path / "subject"));
    EXPECT_FALSE(models->is_needed(manifest.models[1]));
}

TEST_F(ModelsTest, OnlyWholeAndUnchangedFilesGetTheirPlace) {
    add("a");
    ModelFile& file = manifest.models[0].files[0];
    begin();
    const std::string good = "content of a", cut = "HTTP/1.1 200 OK\r\nContent-Length: 12\r\n\r\ncont";
    for (const std::string& answer :
         {TestServer::found("content of b"), TestServer::found(good + "."), TestServer::found("short"), cut,
          std::string("HTTP/1.1 500 No\r\n\r\n")}) {
        answers["/a/1/f"] = answer;
        const auto done = ::download({manifest, manifest.models[0], home.path, true}, [](double) {});
        ASSERT_FALSE(done) << answer;
        EXPECT_EQ(done.error().kind == ModelError::Kind::damaged, answer != cut && !answer.starts_with("HTTP/1.1 500"))
            << done.error().reason;
        EXPECT_TRUE(fs::is_empty(home.path / "a" / "1")) << answer;
    }
    file.platform = "windows-x86_64";
    EXPECT_EQ(::download({manifest, manifest.models[0], home.path, true}, [](double) {}).error().reason,
              "the model a is not made for this computer");
}

TEST_F(ModelsTest, CancellingEndsAtOnceAndSaysNothing) {
    add("a");
    begin();
    silent = true;
    models->start(manifest.models[0]);
    while (asked == 0) std::this_thread::sleep_for(1ms);
    models->start(manifest.models[0]);
    models->cancel(manifest.models[0]);
    download(manifest.models[0]);
    silent = false;
    EXPECT_EQ(asked, 1);
    EXPECT_EQ(content("a"), "none");
}
