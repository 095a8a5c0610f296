#include <gtest/gtest.h>

#include "gui/core/job.h"
#include "gui/test/stage.h"

using namespace gui;

namespace {

struct Saved {
    int version;
};

struct Document : Object {
    int version = 0;
    void set(int to) {
        version = to;
        notify();
    }
    void save() { emit(Saved{version}); }
    void rename(std::string_view) {}
};

struct Quiet : View {
    El render(Window&) override { return row(); }
};

}  // namespace

TEST(Entity, HandlersDoNothingOnceTheirObjectIsGone) {
    Stage t({10, 10});
    auto document = make<Document>();
    const Fn<void(Window&)> set = document->bind(&Document::set, 3);  // leaves the window out
    const Fn<void(int)> set_to = document->bind(&Document::set);
    set_to(2);
    EXPECT_EQ(document->version, 2);
    const Weak<Document> weak = document;
    EXPECT_TRUE(weak.lock());
    document = nullptr;
    EXPECT_FALSE(weak.lock());
    set_to(5);
    const auto next = make<Document>();  // takes the same place
    set_to(5);
    EXPECT_EQ(next->version, 0);
}

TEST(Entity, ObserversHearOfChangesAfterTheTurn) {
    Stage t({10, 10});
    t.open<Quiet>();
    auto document = make<Document>();
    std::vector<std::string> heard;
    Subscription changed = observe(document, [&] { heard.push_back("changed"); });
    Subscription saved = subscribe<Saved>(
        document, [&](const Saved& event) { heard.push_back("saved " + std::to_string(event.version)); });

    document->set(1);
    document->set(2);  // still the same turn
    EXPECT_TRUE(heard.empty());
    t.settle();
    EXPECT_EQ(heard, std::vector<std::string>{"changed"});

    document->save();
    document = nullptr;  // its last word is heard
    t.settle();
    EXPECT_EQ(heard.back(), "saved 2");

    document = make<Document>();
    changed = observe(document, [&] { heard.push_back("again"); });
    changed = {};
    document->set(3);
    t.settle();
    EXPECT_EQ(heard.back(), "saved 2");
}

TEST(Entity, GlobalsTellWhoObservesThem) {
    struct Accent {
        int hue;
    };
    Stage t({10, 10});
    EXPECT_EQ(global<Accent>(), nullptr);
    int seen = 0;
    const Subscription watch = observe_global<Accent>([&] { seen = global<Accent>()->hue; });
    set_global(Accent{7});
    t.settle();
    EXPECT_EQ(seen, 7);
}

TEST(Jobs, HandTheirResultsToTheMainThread) {
    Stage t({10, 10});
    auto document = make<Document>(), closed = make<Document>();
    const auto here = std::this_thread::get_id();
    bool called = false;
    background([here] {
        return std::this_thread::get_id() == here ? 0 : 42;
    }).then(document, [](Document& document, int result) { document.set(result); });
    background([] {}).then(closed, [&] { called = true; });
    closed = nullptr;
    t.settle();
    EXPECT_EQ(document->version, 42);
    EXPECT_FALSE(called);
}

TEST(Jobs, CanBeGivenUpIfTheyTakeAProgress) {
    Stage t({10, 10});
    auto document = make<Document>();
    const auto trace = [](Progress& progress) {
        progress.at(0.4);
        while (!progress.stopped()) std::this_thread::yield();
        return 1;
    };
    long_job("Tracing", trace)
        .then(
            Weak<Document>(document), [](Document& document, int) { document.version = 1; },
            [](Document& document) { document.version = 2; });
    const std::shared_ptr<RunningJob> job = running_jobs().at(0);
    while (!job->progress.part()) std::this_thread::yield();
    EXPECT_NEAR(*job->progress.part(), 0.4, 1e-6);
    job->progress.stop();
    t.settle();
    EXPECT_EQ(document->version, 2);
    EXPECT_TRUE(running_jobs().empty());
}

TEST(Jobs, ADriveThatHangsHoldsUpNoSaveElsewhere) {
    std::atomic<bool> hangs = true, saved = false;
    {
        Stage t({10, 10});
        for (int i = 0; i != 100; ++i) write_in_background([&] { hangs.wait(true); });
        write_in_background([&] { saved = true; });
        for (int i = 0; i != 1000 && !saved; ++i) std::this_thread::sleep_for(std::chrono::milliseconds(5));
        EXPECT_TRUE(saved);
        hangs = false;
        hangs.notify_all();
    }
}

TEST(Jobs, AreDoneToTheirEndWhenTheProgramQuits) {
    std::atomic<int> done = 0;
    {
        Stage t({10, 10});
        auto document = make<Document>();
        const auto wait = [](Progress& progress) {
            while (!progress.stopped()) std::this_thread::yield();
        };
        for (int i = 0; i != 100; ++i) {  // more than there are threads
            long_job("Waiting", wait).then(Weak<Document>(document), [] {});
            long_job("Saving", [&done] { ++done; }).then(Weak<Document>(document), [] {});
        }
    }
    EXPECT_EQ(done, 100);
}

TEST(Timers, RunOnceInOrderAndEndWhenDropped) {
    Stage t({10, 10});
    std::string ran;
    after(200, [&] { ran += 'b'; }).detach();
    after(100, [&] { ran += 'a'; }).detach();
    const Subscription kept = after(300, [&] { ran += 'c'; });
    {
        const Subscription dropped = after(100, [&] { ran += 'x'; });
    }
    t.advance(250);
    EXPECT_EQ(ran, "ab");
    t.advance(1000);
    EXPECT_EQ(ran, "abc");
}
