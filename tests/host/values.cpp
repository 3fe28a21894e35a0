// Texts, names, times, rotations, containers: the values that everything else is made of.
#include "c4d.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

// Checks the value types by small examples with known results: texts and paths, times, matrices,
// colours, random numbers, containers, gradients and parallel loops. Most of the tests aim at the
// edges, such as broken text, zero lengths, numbers out of range and entries overwritten while in
// use. They share no state, so each can be run alone. Results of trigonometry and colour curves
// are compared with a small tolerance, others exactly.
constexpr Float kPi = std::numbers::pi;

TEST(HostString, NumbersAreWrittenWithoutExponentAndPadding) {
    // Without a number of decimals there are at most three and trailing zeros go; with one, they
    // are kept, as in "2.500". -0.0004 rounds to zero and loses its sign, and 2.5 without decimals
    // becomes "2". The long integer is one past 2^53 in size, so a detour through Float would
    // change its last digit.
    const struct {
        String text;
        const char* expected;
    } cases[] = {
        {String::FloatToString(2.5), "2.5"},
        {String::FloatToString(3), "3"},
        {String::FloatToString(-0.0004), "0"},
        {String::FloatToString(1.23456), "1.235"},
        {String::FloatToString(1e21), "1000000000000000000000"},
        {String::FloatToString(2.5, 0), "2"},
        {String::FloatToString(2.5, 3), "2.500"},
        {String::FloatToString(1.0 / 3, 6), "0.333333"},
        {String::IntToString(Int64(-9007199254740993)), "-9007199254740993"},
        {String::HexToString(255), "ff"},
    };
    for (const auto& each : cases) EXPECT_EQ(each.text.ToUtf8(), each.expected);
}

TEST(HostString, TextThatIsNoNumberReadsAsZero) {
    // Leading spaces and the plus are skipped, and reading stops at the first character that does
    // not belong to the number.
    EXPECT_EQ(String("  +42 px").ToInt32(), 42);
    EXPECT_EQ(String("abc").ToInt32(), 0);
    // Too large for 32 bits gives 0, not the nearest limit.
    EXPECT_EQ(String("99999999999").ToInt32(), 0);
    EXPECT_EQ(String("-1.5e2").ToFloat(), -150);
    EXPECT_EQ(String("").ToFloat(), 0);
}

TEST(HostString, CharactersAreUnicodeAndCopiesStayApart) {
    const String original = "Grün \xF0\x9F\x8E\xA8";
    // Characters are counted, not bytes: the picture sign takes four bytes and ü two, but each
    // counts as one.
    EXPECT_EQ(original.GetLength(), 6);
    EXPECT_EQ(original[2], char32_t(0xfc));
    String copy = original;
    copy.SetChar(2, 'u');
    // Replaces the space and the picture sign, characters 4 and 5, so "Grun" becomes "Grunen".
    copy.Replace(4, 2, "en");
    EXPECT_EQ(copy, String("Grunen"));
    EXPECT_EQ(original.ToUtf8(), "Grün \xF0\x9F\x8E\xA8");

    // Three letters and the two bytes of ü would fill all five places and leave none for the
    // closing zero.
    char buffer[5];
    EXPECT_EQ(String("abc\xC3\xBC").GetCString(buffer, 5), 3); // the two bytes of the last character do not fit
    EXPECT_STREQ(buffer, "abc");
    EXPECT_EQ(String("\xC3(").GetLength(), 2); // a broken byte takes nothing else with it
}

TEST(HostString, PartsAreFoundAndReplaced) {
    String text = "one two one";
    EXPECT_EQ(text.FindFirst("one"), 0);
    // The search starts at character 1, past the first "one", and the result still counts from the
    // start of the text.
    EXPECT_EQ(text.FindFirst("one", 1), 8);
    EXPECT_EQ(text.FindLast("one"), 8);
    EXPECT_EQ(text.FindFirst("three"), -1);
    EXPECT_EQ(text.ReplaceAll("one", "1"), 2);
    EXPECT_EQ(text, String("1 two 1"));
    // The parts are "o 1", "1" and "two".
    EXPECT_EQ(text.Right(3) + text.Left(1) + text.SubStr(2, 3), String("o 11two"));
    // The text is both source and target here, so appending must not read what it has just
    // written.
    text += text;
    EXPECT_EQ(text, String("1 two 11 two 1"));
    EXPECT_EQ(String("ÄPFEL").ToLower(), String("äpfel"));
}

TEST(HostFilename, PartsOfAPath) {
    const struct {
        // Only the last dot of the file name starts a suffix. A dot in a folder or at the start of
        // the name does not, and a path that ends in a slash has no file name. Both kinds of slash
        // separate.
        const char *path, *folder, *file, *suffix, *bare;
    } cases[] = {
        {"/a/b.tar/c.x.png", "/a/b.tar", "c.x.png", "png", "c.x"},
        {"C:\\tex\\wood.JPG", "C:\\tex", "wood.JPG", "JPG", "wood"},
        {"/file", "/", "file", "", "file"},
        {".hidden", "", ".hidden", "", ".hidden"},
        {"/folder.d/", "/folder.d", "", "", ""},
    };
    for (const auto& each : cases) {
        const Filename name(each.path);
        EXPECT_EQ(name.GetDirectory(), Filename(each.folder)) << each.path;
        EXPECT_EQ(name.GetFileString(), String(each.file)) << each.path;
        EXPECT_EQ(name.GetSuffix(), String(each.suffix)) << each.path;
        EXPECT_EQ(name.GetFileStringNoSuffix(), String(each.bare)) << each.path;
    }
    Filename image = "/a.b/wood.jpg";
    // The dot in the folder "/a.b" must not be taken for the start of the suffix, here or in
    // ClearSuffix.
    image.SetSuffix("png");
    EXPECT_EQ(image, Filename("/a.b/wood.png"));
    image.ClearSuffix();
    EXPECT_EQ(image, Filename("/a.b/wood"));
    EXPECT_EQ(Filename("/a/") + Filename("b"), Filename("/a") + Filename("b"));
}

TEST(HostTime, FractionsOfDifferentRatesMeet) {
    const BaseTime frame(30, 25);
    EXPECT_EQ(frame.Get(), 1.2);
    EXPECT_EQ(frame, BaseTime(1.2));
    // 1.2 has no exact binary form and lies slightly below 30/25, yet the frame must not drop to
    // 29.
    EXPECT_EQ(BaseTime(1.2).GetFrame(25), 30);
    EXPECT_LT(BaseTime(29.5, 25), frame);
    // A tenth of a frame still counts as later, so whatever tolerance equality has must be smaller
    // than that.
    EXPECT_GT(BaseTime(1.2 + 0.1 / 25), frame);
    EXPECT_EQ(BaseTime(-1, 25).GetFrame(25), -1);
    EXPECT_EQ((frame - BaseTime(5, 25)).GetFrame(25), 25);
    EXPECT_EQ((BaseTime(1, 2) + BaseTime(1, 4)).Get(), 0.75);
    // A rate of 0 gives time 0 instead of a division by zero.
    EXPECT_EQ(BaseTime(5, 0).Get(), 0);
    EXPECT_EQ(BaseTime(5, 0).GetFrame(30), 0);
}

void expectNear(const Vector& a, const Vector& b) {
    EXPECT_NEAR(a.x, b.x, 1e-12);
    EXPECT_NEAR(a.y, b.y, 1e-12);
    EXPECT_NEAR(a.z, b.z, 1e-12);
}

TEST(HostMatrix, AnglesPointAnAxisAlongADirection) {
    // These all have length 1, as the axes they are compared with do. Straight up and down are
    // included because the heading is undefined there.
    for (const Vector& direction : {Vector(0, 1, 0), Vector(0, -1, 0), Vector(1, 0, 0), Vector(0, 0, -1),
                                    Vector(0.48, 0.6, -0.64), Vector(-0.6, 0, 0.8)}) {
        Vector angles = VectorToHPB(direction);
        expectNear(HPBToMatrix(angles, rotationOrder::orderHpb).v3, direction);
        // A quarter turn less in pitch brings the Y axis to where the Z axis pointed.
        angles.y -= kPi / 2;
        expectNear(HPBToMatrix(angles, rotationOrder::orderHpb).v2, direction);
    }
    // Straight up, any heading would fit; 0 is the one given.
    expectNear(VectorToHPB({0, 1, 0}), {0, kPi / 2, 0});
}

TEST(HostMatrix, AnglesComeBackFromTheirMatrixInEveryOrder) {
    // Each angle stays below a quarter turn in size. Beyond that, other angles can describe the
    // same rotation and the comparison would fail.
    for (const Int32 order : {rotationOrder::orderHpb, rotationOrder::orderTextureTag})
        for (const Vector& angles : {Vector(0.3, -0.7, 1.1), Vector(-1.2, 1.2, -0.4)}) {
            Matrix matrix = HPBToMatrix(angles, order);
            // Axes of different lengths must not change the angles that are read back.
            matrix.Scale({2, 3, 4});
            expectNear(MatrixToHPB(matrix, order), angles);
        }
    EXPECT_NE(MatrixToHPB(MatrixRotY(0.5), rotationOrder::orderHpb),
              MatrixToHPB(MatrixRotY(0.5), rotationOrder::orderTextureTag));
}

TEST(HostMatrix, ProductsInversesAndTurns) {
    const Matrix a = MatrixMove({1, 2, 3}) * MatrixRotX(0.4) * MatrixScale({2, 2, 5}), b = MatrixRotY(1.3);
    const Vector p(0.5, -7, 2);
    // The factor on the right acts first, so b is applied to the point before a.
    expectNear((a * b) * p, a * (b * p));
    expectNear(a.GetInverse() * (a * p), p);
    // A matrix that flattens one axis has no inverse; the default matrix is returned instead.
    EXPECT_EQ(MatrixScale({1, 0, 1}).GetInverse(), Matrix());
    // Only the direction of the axis counts; its length of 5 does not enter the rotation.
    expectNear(RotAxisToMatrix({0, 5, 0}, 0.9).v3, MatrixRotY(0.9).v3);
    expectNear(RotAxisToMatrix({3, 0, 0}, 0.9).v2, MatrixRotX(0.9).v2);
    EXPECT_EQ(RotAxisToMatrix({}, 1), Matrix());
    EXPECT_EQ(Vector().GetNormalized(), Vector());
}

TEST(HostColor, CodesAreEachOthersInverse) {
    // Three parts of the sRGB curve: 0.002 lies on its straight start, 0.5 on the power part, and
    // 3 is above white and must not be cut off.
    const Vector color(0.002, 0.5, 3);
    expectNear(TransformColor(TransformColor(color, colorCode::linearToSrgb), colorCode::srgbToLinear), color);
    // ((0.5 + 0.055) / 1.055) ^ 2.4 = 0.21404.
    EXPECT_NEAR(TransformColor(Vector(0.5), colorCode::srgbToLinear).x, 0.21404, 1e-5);
    EXPECT_EQ(TransformColor(color, colorCode::documentColor11), color);
    // The last colour is a grey, which has no hue but must come back all the same.
    for (const Vector& rgb : {Vector(1, 0, 0), Vector(0.2, 0.9, 0.4), Vector(0.7, 0.1, 0.6), Vector(0.5)})
        expectNear(HSVToRGB(RGBToHSV(rgb)), rgb);
}

TEST(HostRandom, TheSameSeedsGiveTheSameNumbers) {
    Random a, b, c;
    a.Init(7, 1);
    b.Init(7, 1);
    // 0 is a valid seed too and must give a sequence of its own.
    c.Init(0, 1);
    Int32 equal = 0;
    for (Int32 i = 0; i < 1000; ++i) {
        const Float value = a.Get01();
        EXPECT_EQ(value, b.Get01());
        // 0 may occur but 1 may not, so a value times a count can serve as an index.
        EXPECT_TRUE(value >= 0 && value < 1);
        equal += value == c.Get01();
    }
    EXPECT_EQ(equal, 0);
}

// ---- Containers

TEST(HostContainer, OrderIsThatOfInsertion) {
    BaseContainer data;
    for (const Int32 id : {3, 0, 2}) data.SetInt32(id, id);
    // Overwriting keeps the place, even with another type: id 0 stays at index 1.
    data.SetString(0, "again");
    EXPECT_EQ(data.GetIndexId(1), 0);
    EXPECT_EQ(data.GetType(0), dataType::typeString);
    data.RemoveData(3);
    // An entry that was removed and set again goes to the end, so the order is now 0, 2, 3.
    data.SetInt32(3, 3);
    EXPECT_EQ(data.GetIndexId(2), 3);
    EXPECT_EQ(data.GetIndexId(3), -1);
    // Adds a second entry for id 2 instead of replacing the first. The count becomes 4, and
    // reading by id still finds the first, with its value 2.
    data.InsData(2, 5);
    EXPECT_EQ(data.GetCount(), 4);
    EXPECT_EQ(data.GetInt32(2), 2);
}

TEST(HostContainer, NumbersConvertAndOthersDoNot) {
    BaseContainer data;
    data.SetBool(1, true);
    data.SetFloat(2, -2.9);
    data.SetInt64(3, Int64(1) << 40);
    data.SetPointer(4, &data);
    data.SetString(5, "7");
    data.SetFloat(6, 0.5);
    EXPECT_EQ(data.GetType(1), dataType::typeInt32);
    EXPECT_EQ(data.GetFloat(1), 1);
    // The fraction is cut off towards zero, so -2.9 gives -2 and not -3.
    EXPECT_EQ(data.GetInt32(2), -2);
    // 2^40 does not fit into 32 bits, so the caller's default is returned.
    EXPECT_EQ(data.GetInt32(3, -5), -5);
    EXPECT_EQ(data.GetPointer(3), reinterpret_cast<void*>(Int64(1) << 40));
    EXPECT_EQ(data.GetInt64(4), Int64(reinterpret_cast<std::intptr_t>(&data)));
    // Text is not read as a number, not even "7"; the default is returned.
    EXPECT_EQ(data.GetInt32(5, -5), -5);
    EXPECT_EQ(data.GetFilename(5, "preset"), Filename("preset"));
    // Tested for not being zero before any rounding, so 0.5 is true although it reads as the
    // integer 0.
    EXPECT_TRUE(data.GetBool(6));
    EXPECT_EQ(data.GetInt32(6), 0);
    data.SetFloat(7, std::numeric_limits<Float>::quiet_NaN());
    data.SetFloat(8, 1e30);
    EXPECT_EQ(data.GetInt32(7), 0);
    // A Float out of range stops at the limit, unlike the 64-bit integer above, which gives the
    // default.
    EXPECT_EQ(data.GetInt32(8), INT32_MAX);
}

TEST(HostContainer, CopiesAreDeepAndLivePartsStayWhereTheyAre) {
    BaseContainer inner, data;
    inner.SetInt32(1, 1);
    data.SetContainer(10, inner);
    data.SetMemory(11, AllocMemClear(16), 16);
    data.SetCustomData(12, Gradient());
    // This pointer and the one to the gradient are used again after the container has grown.
    BaseContainer* live = data.GetContainerInstance(10);
    auto* gradient = data.GetCustomData<Gradient>(12);
    const BaseContainer copy = data;
    // 300 more entries make the container grow. If that moved the existing values, the two
    // pointers would dangle.
    for (Int32 id = 100; id < 400; ++id) data.SetInt32(id, id);
    live->SetInt32(1, 2);
    gradient->FlushKnots();
    Int64 length;
    static_cast<char*>(data.GetMemory(11, length))[3] = 9;

    EXPECT_EQ(data.GetContainerInstance(10)->GetInt32(1), 2);
    EXPECT_EQ(copy.GetContainer(10).GetInt32(1), 1);
    // A new gradient has two knots; flushing those of the original must not reach the copy.
    EXPECT_EQ(copy.GetCustomData<Gradient>(12)->GetKnotCount(), 2);
    EXPECT_EQ(static_cast<char*>(copy.GetMemory(11, length))[3], 0);
    EXPECT_EQ(length, 16);
    EXPECT_FALSE(copy.GetData(11) == data.GetData(11));
}

TEST(HostContainer, AnEmptyValueKeepsItsPlaceAndMergingReplaces) {
    BaseContainer data, other;
    data.SetInt32(1, 1);
    data.SetInt32(2, 2);
    // Storing an empty value does not remove the entry: the id is still there, but reading it
    // gives the caller's default.
    data.SetData(1, GeData());
    EXPECT_TRUE(data.Has(1));
    EXPECT_EQ(data.GetType(1), dataType::typeNone);
    EXPECT_EQ(data.GetInt32(1, 9), 9);
    other.SetString(2, "two");
    other.SetInt32(3, 3);
    data.Merge(other);
    // Id 1 stays, id 2 is replaced and id 3 is added, which makes three.
    EXPECT_EQ(data.GetCount(), 3);
    EXPECT_EQ(data.GetString(2), String("two"));
    data.SetData(3, data.GetData(2)); // from one entry into another
    EXPECT_EQ(data.GetString(3), String("two"));
}

TEST(HostContainer, EveryDataTypeCanBeMade) {
    for (const Int32 type :
         {dataType::typeInt32, dataType::typeFloat, dataType::typeVector, dataType::typeString, dataType::typeFilename,
          dataType::typeLink, dataType::typeGradient, dataType::CUSTOMDATATYPE_BITMAPBUTTON, dataType::typeInExclude,
          dataType::typePriority, dataType::typeMaterialPreview, dataType::typeLayerSelection}) {
        const GeData value = GeData::GetDefault(type);
        EXPECT_EQ(value.GetType(), type);
        EXPECT_EQ(GeData(value), value);
    }
    // A type that is not known gives an empty value rather than an error.
    EXPECT_TRUE(GeData::GetDefault(123456).IsEmpty());
}

TEST(HostContainer, ElementsAreFoundByFirstIdAndType) {
    const struct {
        // Only the first level counts, with its id and type. A type left out matches any, so 5
        // fits (5, 19), while (5, 15) and (5, 19) differ. The third number and deeper levels are
        // ignored, and id 0 matches nothing, not even itself.
        DescID element, wanted;
        Bool part;
    } cases[] = {
        {DescID(5, 15), DescID(5), true},      {DescID(5), DescID(5, 19), true},
        {DescID(5, 15), DescID(5, 19), false}, {DescID({5, 15, 1}, {6, 0, 0}), DescID(5, 15, 2), true},
        {DescID(0), DescID(0), false},         {DescID(5), DescID(6), false},
    };
    for (const auto& each : cases) EXPECT_EQ(each.element.IsPartOf(each.wanted), each.part);
}

TEST(HostGradient, ColorsRunBetweenKnotsWhateverTheirOrder) {
    Gradient gradient;
    gradient.FlushKnots();
    gradient.InsertKnot({.color = Vector(1), .position = 0.8});
    gradient.InsertKnot({.color = Vector(0), .position = 0.2, .bias = 0.25});
    // The knots keep the order of insertion, although the later one lies further left.
    EXPECT_EQ(gradient.GetKnot(0).position, 0.8);
    // Has to come before CalcColor, which needs the knots in order of position.
    gradient.InitRender();
    // Outside the knots the nearest one's colour goes on: black below 0.2 and white above 0.8.
    EXPECT_EQ(gradient.CalcColor(0).x, 0);
    EXPECT_EQ(gradient.CalcColor(1).x, 1);
    // The bias moves the halfway colour to a quarter of the span: 0.2 + 0.6 * 0.25 = 0.35 gives
    // 0.5.
    EXPECT_NEAR(gradient.CalcColor(0.2 + 0.6 * 0.25).x, 0.5, 1e-12);
    gradient.FreeRender();

    Gradient same = gradient;
    EXPECT_EQ(same.GetText(), gradient.GetText());
    same.SetData(gradientEntry::interpolation, 3);
    // The text includes the settings as well as the knots, so a changed interpolation alone makes
    // it differ.
    EXPECT_NE(same.GetText(), gradient.GetText());
}

TEST(HostParallelThreads, EveryIndexRunsOnce) {
    for (const Int32 count : {0, 1, 3, 1000}) {
        // Atomics can be neither copied nor moved, so the vector is made at its full size at once.
        std::vector<std::atomic<Int32>> hits(count);
        // The last index is included, hence count - 1; a count of 0 gives the range 0 to -1, which
        // runs nothing. The call must not return before all indices are done, as the hits are read
        // right after it.
        ParallelFor(0, count - 1, [&](Int32 i) { ++hits[i]; });
        for (const auto& each : hits) EXPECT_EQ(each, 1);
    }
}

} // namespace
