// Threads, time, files and what the host keeps between two runs.
#include <atomic>
#include <fstream>
#include <thread>

#include "tests/support/host.h"

// ---- Threads

namespace {

// Exercises the host's services one at a time: threads and core messages, the clock, console and
// status texts, scripts, files, stored containers and compression. Worker notes what it sees on
// its own thread in atomics, which the test reads from outside while the thread runs and after it
// has ended. The file tests build their own files and folders under home.path, using plain
// standard streams to prepare input and to check results without the functions under test. Within
// a test the steps build on each other, so a later check often needs the file or setting left by
// an earlier one.
class Worker : public C4DThread {
public:
    // Ending the thread here, before the atomics below are destroyed, keeps Main() from touching
    // members that no longer exist when a test leaves early.
    ~Worker() override { End(); }
    void Main() override {
        // The id is set before the two flags, so seeing id >= 0 proves only that Main() has begun.
        // The test therefore reads the flags after End().
        id = GetCurrentThreadId();
        onMain = IsMainThread();
        knowsItself = GetCurrentThread() == this;
        while (!TestBreak()) std::this_thread::yield();
        ended = true;
    }
    std::atomic<Int32> id = -1;
    // Each flag starts as the opposite of what the test expects, so a thread that never ran cannot
    // pass.
    std::atomic<Bool> onMain = true, knowsItself = false, ended = false;
};

using HostThreads = HostTest;

} // namespace

TEST_F(HostThreads, RunUntilTheyAreAskedToStop) {
    Worker worker;
    EXPECT_TRUE(worker.Start(threadMode::asynchronous, threadPriority::lowestPriority));
    EXPECT_FALSE(worker.Start(threadMode::asynchronous, threadPriority::lowestPriority));
    EXPECT_TRUE(bench::waitUntil([&] { return worker.id >= 0; }));
    StopAllThreads(); // not the plug-in's
    EXPECT_TRUE(worker.IsRunning());
    // End() has to ask and then wait: ended is set after the loop in Main(), and the next line
    // already expects it.
    worker.End();
    EXPECT_TRUE(worker.ended);
    EXPECT_TRUE(worker.knowsItself);
    EXPECT_FALSE(worker.onMain);
    EXPECT_NE(worker.id, GetCurrentThreadId());
    EXPECT_TRUE(IsMainThread());
    EXPECT_EQ(lateThreads(), 0);
}

TEST_F(HostThreads, EventsOfAllArrive) {
    constexpr Int32 kThreads = 4, kEvents = 500;
    class Counter : public MessageData {
    public:
        Bool CoreMessage(Int32 id, const BaseContainer& message) override {
            if (id != 18000) return true;
            const Int32 thread = Int32(GetCoreValue(message, 1)), number = Int32(GetCoreValue(message, 2));
            // next[thread] is both the number of events received and the number expected next.
            // With next[2] at 7, event 7 raises it to 8; if event 9 came instead, inOrder would
            // turn false and, through &=, stay false.
            inOrder &= next[thread]++ == number;
            return true;
        }
        Int32 next[kThreads] = {};
        Bool inOrder = true;
    };
    auto* counter = new Counter; // the host's from now on
    ASSERT_TRUE(RegisterMessagePlugin(1, "", 0, counter));
    std::vector<std::thread> threads;
    for (Int32 thread = 0; thread < kThreads; ++thread) {
        threads.emplace_back([thread] {
            for (Int32 i = 0; i < kEvents; ++i) SpecialEventAdd(18000, thread, i);
        });
    }
    // The wait looks at the handled events, not at the senders, because a finished sender does not
    // show that its events have arrived. Order is promised only within one thread, so each has its
    // own count up to 500.
    const Bool all = bench::waitUntil([&] {
        return std::all_of(counter->next, counter->next + kThreads, [](Int32 count) { return count == kEvents; });
    });
    // Joining comes before the checks and whatever the wait returned, since destroying a
    // std::thread that is still joinable ends the program.
    for (std::thread& thread : threads) thread.join();
    EXPECT_TRUE(all);
    EXPECT_TRUE(counter->inOrder);
}

// ---- Time, console, machine

TEST_F(HostTest, TheClockNeverRunsBack) {
    const Float64 before = GeGetMilliSeconds();
    advanceClock(5000);
    // A negative step must not take anything back: the result is at least before + 5000, not
    // before + 4900. Real time may add to it, hence no test for equality.
    advanceClock(-100);
    EXPECT_GE(GeGetMilliSeconds(), before + 5000);
}

TEST(Time, DatesAsTexts) {
    // Hour 26 is out of range on purpose: the text shows the fields as they are, without carrying
    // over into the next day.
    const DateTime time{2023, 1, 5, 26, 7, 9};
    EXPECT_EQ(time.GetTimeText(), "26:07:09");
    EXPECT_EQ((DateTime{2023, 1, 5, 10, 11, 12}.Format("[%F %T]")), "[2023-01-05 10:11:12]");
    // 2024 is a leap year, so 29 February lies between the two dates and the difference is 2, not
    // 1.
    EXPECT_EQ((DateTime{2024, 3, 1}.GetDayNumber() - DateTime{2024, 2, 28}.GetDayNumber()), 2);
}

TEST_F(HostTest, TextsAreKeptAndNothingOutsideIsStarted) {
    GePrint("a line");
    StatusSetText("working");
    // Values above 100 are cut to 100, as the check of percent shows.
    StatusSetBar(140);
    EXPECT_EQ(consoleLines(), std::vector<String>{"a line"});
    EXPECT_EQ(statusBar().text, "working");
    EXPECT_EQ(statusBar().percent, 100);
    StatusClear();
    EXPECT_EQ(statusBar().text, "");

    // This call and the next are recorded in call order, so index 0 holds the program with its
    // file and index 1 the address.
    EXPECT_TRUE(GeExecuteProgram("editor; rm", "a file"));
    OpenWebAddress("https://example.org");
    ASSERT_EQ(outsideCalls().size(), 2u);
    EXPECT_EQ(outsideCalls()[0].file, "a file");
}

TEST_F(HostTest, ScriptsAreNotedAndCanBeStoodInFor) {
    const AutoFree<BaseList2D> node(BaseList2D::Alloc(python::pythonNode));
    ASSERT_TRUE(node);
    node->GetDataInstance()->SetString(python::pythonCode, "print(1)");
    String ran;
    onScript([&](const String& code) { ran = code; });
    EXPECT_TRUE(node->Message(nodeMessage::runScript));
    EXPECT_EQ(ran, "print(1)");
    EXPECT_EQ(scriptRuns(), std::vector<String>{"print(1)"});
    // The handler refers to the local variable ran, so it has to be taken out before this test
    // returns.
    onScript(nullptr);
}

// ---- Files

namespace {

void write(const std::string& path, const std::string& text) {
    // The temporary stream closes at the end of the statement, so the text is in the file when the
    // function returns. A missing folder is not created or reported.
    std::ofstream(path, std::ios::binary) << text;
}

std::string readText(const std::string& path) {
    // A file that cannot be opened reads as an empty string, so a comparison with expected text
    // fails instead of crashing.
    std::ifstream file(path, std::ios::binary);
    return std::string(std::istreambuf_iterator<char>(file), {});
}

class FileTest : public HostTest {
protected:
    Filename below(const std::string& name) const { return Filename(home.path + "/" + name); }
};

} // namespace

TEST_F(FileTest, FilesAndFolders) {
    const Filename folder = Filename(home.path) + Filename("a");
    const Filename deep = folder + Filename("b/c");
    EXPECT_TRUE(GeFExist(Filename(home.path + "/prefs"), true));
    // Folder "a" does not exist yet, and the plain call makes only the last folder of a path. The
    // recursive one makes "a", "b" and "c".
    EXPECT_FALSE(GeFCreateDir(deep));
    EXPECT_TRUE(GeFCreateDirRec(deep));
    EXPECT_FALSE(GeFExist(deep));
    EXPECT_TRUE(GeFExist(deep, true));

    write(home.path + "/a/z.txt", "one");
    write(home.path + "/a/d.txt", "two");
    // With copyFlag1 an existing target makes the copy fail, so d.txt keeps its text.
    EXPECT_FALSE(GeFCopyFile(folder + Filename("z.txt"), folder + Filename("d.txt"), fileFlag::copyFlag1));
    // The backslash counts as a separator: the copy lands in folder "b" as e.txt.
    EXPECT_TRUE(GeFCopyFile(folder + Filename("z.txt"), folder + Filename("b\\e.txt"), fileFlag::copyFlag1));
    EXPECT_EQ(readText(home.path + "/a/b/e.txt"), "one");

    std::vector<std::string> names;
    for (BrowseFiles files(folder); files.GetNext();)
        names.push_back(files.GetFilename().GetString().ToUtf8() + (files.IsDir() ? "/" : ""));
    // The order is by name, not by time of writing: z.txt was written before d.txt.
    EXPECT_EQ(names, (std::vector<std::string>{"b/", "d.txt", "z.txt"}));
    EXPECT_FALSE(BrowseFiles(Filename("/no/such/folder")).GetNext());

    DateTime modified;
    EXPECT_TRUE(GetFileTime(folder + Filename("z.txt"), modified));
    EXPECT_EQ(modified.GetDayNumber(), DateTime::Now().GetDayNumber());
    EXPECT_FALSE(GetFileTime(folder + Filename("none"), modified));
    // The folder goes with everything in it. A second call finds nothing and fails, as does one
    // with an empty name.
    EXPECT_TRUE(GeFDelete(folder));
    EXPECT_FALSE(GeFDelete(folder));
    EXPECT_FALSE(GeFDelete(Filename()));
}

TEST_F(FileTest, TexturesAreSearchedFromTheNearest) {
    GeFCreateDirRec(below("scene/tex"));
    GeFCreateDirRec(below("hint"));
    write(home.path + "/scene/tex/wood.png", "");
    const Filename scene(home.path + "/scene"), hint(home.path + "/hint");
    Filename found;
    EXPECT_TRUE(SearchTexture(scene, "wood.png", hint, found));
    EXPECT_EQ(found, scene + Filename("tex/wood.png"));
    // Until now the hint folder was empty and the scene's "tex" folder supplied the file. With the
    // same name in both, the hint folder wins.
    write(home.path + "/hint/wood.png", "");
    EXPECT_TRUE(SearchTexture(scene, "wood.png", hint, found));
    EXPECT_EQ(found, hint + Filename("wood.png"));
    EXPECT_FALSE(SearchTexture(scene, "stone.png", hint, found));
    EXPECT_TRUE(IsInSearchPath(scene + Filename("tex/wood.png"), scene));
    EXPECT_FALSE(IsInSearchPath(hint + Filename("wood.png"), scene));
}

TEST_F(FileTest, OneFileObjectIsUsedAgainAndAgain) {
    BaseFile file;
    const Filename path(home.path + "/text");
    EXPECT_FALSE(file.Open(path));
    ASSERT_TRUE(file.Open(path, FILEOPEN_WRITE));
    EXPECT_TRUE(file.WriteBytes("abc", 3));
    // There is no Close() between the openings: opening again has to finish the earlier access
    // first, or "abc" would be missing from the 5 bytes read below.
    ASSERT_TRUE(file.Open(path, FILEOPEN_APPEND));
    EXPECT_TRUE(file.WriteBytes("de", 2));
    ASSERT_TRUE(file.Open(path));
    EXPECT_EQ(file.GetLength(), 5);
    // The zeros end the string after the 5 bytes read, which EXPECT_STREQ relies on.
    char bytes[10] = {};
    EXPECT_EQ(file.ReadBytes(bytes, 10), 5);
    EXPECT_STREQ(bytes, "abcde");
    EXPECT_FALSE(file.Open(Filename(home.path)));
}

TEST_F(FileTest, ValuesComeBackFromAFileAsTheyWere) {
    const Filename path(home.path + "/values");
    BaseContainer inner, data;
    inner.SetFloat(3, 0.1);
    data.SetString(9, "text\nwith lines");
    data.SetContainer(1, inner);
    HyperFile file;
    ASSERT_TRUE(file.Open(fileFlag::fileIdent, path, FILEOPEN_WRITE, fileFlag::FILEDIALOG_IGNOREOPEN));
    // Values are read back in the order they are written: integer, string, container.
    EXPECT_TRUE(file.WriteInt32(-5));
    EXPECT_TRUE(file.WriteString("näme"));
    EXPECT_TRUE(file.WriteContainer(data));
    EXPECT_TRUE(file.Close());

    EXPECT_FALSE(file.Open(fileFlag::fileIdent + 1, path, FILEOPEN_READ, 0)); // another kind of file
    ASSERT_TRUE(file.Open(fileFlag::fileIdent, path, FILEOPEN_READ, 0));
    Int32 number = 0;
    String text;
    BaseContainer read;
    read.SetBool(77, true); // replaced
    EXPECT_TRUE(file.ReadInt32(number));
    EXPECT_TRUE(file.ReadString(text));
    EXPECT_TRUE(file.ReadContainer(read));
    EXPECT_EQ(number, -5);
    EXPECT_EQ(text, "näme");
    EXPECT_EQ(read, data);
    EXPECT_FALSE(file.ReadInt32(number)); // the end
    file.Close();

    // A file that was cut off reads up to the cut.
    const std::string bytes = readText(home.path + "/values");
    // Half the file still holds the integer and the string whole; the cut falls into the
    // container, which was written last.
    write(home.path + "/values", bytes.substr(0, bytes.size() / 2));
    ASSERT_TRUE(file.Open(fileFlag::fileIdent, path, FILEOPEN_READ, 0));
    EXPECT_TRUE(file.ReadInt32(number));
    EXPECT_TRUE(file.ReadString(text));
    EXPECT_FALSE(file.ReadContainer(read));
    EXPECT_EQ(read, data); // left alone
}

TEST_F(FileTest, PluginDataIsReplacedOrAddedTo) {
    BaseContainer first, second, read;
    EXPECT_FALSE(GetWorldPluginData(5, read));
    first.SetInt32(1, 1);
    first.SetInt32(2, 2);
    second.SetInt32(2, 22);
    EXPECT_TRUE(SetWorldPluginData(5, first));
    // With true the new values are merged: {1: 1, 2: 2} and {2: 22} give {1: 1, 2: 22}. Without
    // it, as further down, the old container is dropped and key 1 disappears.
    EXPECT_TRUE(SetWorldPluginData(5, second, true));
    ASSERT_TRUE(GetWorldPluginData(5, read));
    EXPECT_EQ(read.GetInt32(1), 1);
    EXPECT_EQ(read.GetInt32(2), 22);
    EXPECT_TRUE(SetWorldPluginData(5, second));
    ASSERT_TRUE(GetWorldPluginData(5, read));
    EXPECT_FALSE(read.Has(1));
}

// ---- The zip library

TEST(Zip, BytesComeBackExactly) {
    // The last sample needs its length given, since its first byte is zero and would otherwise end
    // the text at once.
    const std::string samples[] = {"", "x", std::string(100000, 'a'), std::string("\0\1\2", 3)};
    for (const std::string& sample : samples) {
        const Bytes packed = Compress(sample.data(), Int64(sample.size()));
        ASSERT_FALSE(packed.empty());
        Bytes bytes;
        ASSERT_TRUE(Uncompress(packed.data(), Int64(packed.size()), bytes));
        EXPECT_EQ(std::string(bytes.begin(), bytes.end()), sample);
        // One missing byte at the end is enough for a refusal; a shortened result must not pass as
        // complete.
        EXPECT_FALSE(Uncompress(packed.data(), Int64(packed.size()) - 1, bytes));
    }
    const UInt8 claims[16] = {255, 255, 255, 255, 255, 255, 255, 127}; // an absurd length
    Bytes bytes;
    EXPECT_FALSE(Uncompress(claims, sizeof claims, bytes));
}

TEST_F(FileTest, ArchivesAreRealOnes) {
    write(home.path + "/long.txt", std::string(5000, 'b'));
    write(home.path + "/short.txt", "c");
    ZipFile zip;
    EXPECT_FALSE(zip.Open(below("none/x.zip")));
    ASSERT_TRUE(zip.Open(below("x.zip")));
    EXPECT_TRUE(zip.AddFile(below("long.txt"), "folder/long.txt"));
    // A source that cannot be read fails alone: the archive stays open and takes the next file.
    EXPECT_FALSE(zip.AddFile(below("missing"), "missing"));
    EXPECT_TRUE(zip.AddFile(below("short.txt"), "short.txt"));
    EXPECT_TRUE(zip.Close());
    GeFCreateDir(below("out"));
    // Unpacking with CMake's tar command checks the format with a separate reader. It needs cmake
    // on the path, and the archive must be closed by then.
    ASSERT_EQ(std::system(("cd " + home.path + "/out && cmake -E tar xf ../x.zip").c_str()), 0);
    EXPECT_EQ(readText(home.path + "/out/folder/long.txt"), std::string(5000, 'b'));
    EXPECT_EQ(readText(home.path + "/out/short.txt"), "c");
}
