// The image texture: its file, sequences, and what it shows and lists.
#include "catalogues/pluginIds.h"
#include "core/flags.h"
#include "tests/plugins/nodeTest.h"

#include <filesystem>
#include <fstream>

namespace {

// Checks the image texture from the attribute view, the renderer and the asset messages. Pictures
// are real files: savePicture writes one, choose names it in the file field, and sample or
// listAssets reads what the node makes of it. The path lives in two parameters, the chooser at
// 1108 and the text at 1100, and much of the testing is about keeping them in step.
class ImageTextures : public NodeTest {
protected:
    void SetUp() override {
        // The base must run first, since make inserts the shader into a material that it creates.
        NodeTest::SetUp();
        folder = home.path + "/images/";
        std::filesystem::create_directories(folder);
        image = make(pluginId::ImageTexture);
        ASSERT_TRUE(image);
    }

    // Left half red, right half blue.
    std::string savePicture(const std::string& name) {
        const AutoFree<BaseBitmap> bitmap(BaseBitmap::Alloc());
        bitmap->Init(4, 2);
        // Sampling divides by 256, so red 128 is read back as exactly 0.5 and blue 255 as 255 /
        // 256.
        for (Int32 y = 0; y < 2; ++y)
            for (Int32 x = 0; x < 4; ++x) bitmap->SetPixel(x, y, x < 2 ? 128 : 0, 0, x < 2 ? 0 : 255);
        const std::string path = folder + name;
        EXPECT_EQ(bitmap->Save(Filename(path), fileFormat::FILTER_PNG, nullptr, 0), imageResult::IMAGERESULT_OK);
        return path;
    }

    // As the file field of the attribute view does.
    void choose(const std::string& path) {
        AttributeView view({image});
        view.edit(DescID(1108), Filename(path));
    }

    // InitRender must come before Sample and FreeRender after it. Every call does all three, so a
    // parameter changed between two samples takes effect.
    Vector sample(Float u, Float v = 0.5) {
        auto* shader = static_cast<BaseShader*>(image);
        EXPECT_EQ(shader->InitRender(InitRenderStruct(document)), 0);
        ChannelData data;
        data.point = Vector(u, v, 0);
        const Vector color = shader->Sample(data);
        shader->FreeRender();
        return color;
    }

    // Returns bare file names without folders, in the order in which the node reported them.
    std::vector<std::string> listAssets(Bool currentFrameOnly) {
        AssetData assets;
        assets.currentFrameOnly = currentFrameOnly;
        image->Message(nodeMessage::collectAssets, &assets);
        std::vector<std::string> names;
        for (const auto& asset : assets.GetAssets()) names.push_back(asset.file.GetFileString().ToUtf8());
        return names;
    }

    std::string folder;
    BaseList2D* image = nullptr;
};

TEST_F(ImageTextures, TheChooserShowsTheFileThatOthersNamed) {
    // A new view is opened for each reading, so no value is left over from an earlier one.
    const auto shown = [&] { return AttributeView({image}).read(DescID(1108)).GetFilename().GetString(); };
    EXPECT_EQ(shown(), String());
    image->SetParameter(DescID(1100), GeData(String("dropped.png")));
    EXPECT_EQ(shown(), String("dropped.png"));
    choose("chosen.png");
    EXPECT_EQ(shown(), String("chosen.png"));
    image->SetParameter(DescID(1100), GeData(String("replaced.png")));
    EXPECT_EQ(shown(), String("replaced.png"));
    // The chooser had this very name before. A node that compares only with the chooser's last
    // choice would see no change and keep replaced.png.
    choose("chosen.png"); // again
    EXPECT_EQ(shown(), String("chosen.png"));
    image->SetParameter(DescID(1108), GeData(Filename("keyed.png"))); // keys send no message
    EXPECT_EQ(shown(), String("keyed.png"));
    // The text parameter has to follow as well, even though no message told the node of the
    // change.
    EXPECT_EQ(getPrmString(image, 1100), "keyed.png");
}

TEST_F(ImageTextures, ShowTheChosenFile) {
    document->SetParameter(DescID(documentParam::linearWorkflow), true); // colours stay as the file has them
    document->SetParameter(DescID(documentParam::colorProfile), 1);
    choose(savePicture("halves.png"));
    EXPECT_EQ(getPrmString(image, 1100), (folder + "halves.png").c_str());
    EXPECT_LT((sample(0.1) - Vector(0.5, 0, 0)).GetLength(), 1e-9);
    // 1.9 and -0.1 both wrap to 0.9, which lies in the blue half.
    EXPECT_LT((sample(1.9) - Vector(0, 0, 255 / 256.0)).GetLength(), 1e-9); // tiled
    EXPECT_LT((sample(-0.1) - Vector(0, 0, 255 / 256.0)).GetLength(), 1e-9);

    image->SetParameter(DescID(1104), true);
    // 1104 inverts each channel: (0.5, 0, 0) becomes (0.5, 1, 1).
    EXPECT_LT((sample(0.1) - Vector(0.5, 1, 1)).GetLength(), 1e-9);
    image->SetParameter(DescID(1104), false);
    image->SetParameter(DescID(1105), 1);
    // Mode 1 spreads the mean of the three channels over all of them: (0.5 + 0 + 0) / 3.
    EXPECT_LT((sample(0.1) - Vector(0.5 / 3)).GetLength(), 1e-9);
    image->SetParameter(DescID(1105), 2);
    // Mode 2 gives 255 / 256 in all channels where the pixel itself is dark red, so the result
    // does not come from the colour.
    EXPECT_LT((sample(0.1) - Vector(255 / 256.0)).GetLength(), 1e-9);

    choose(""); // an empty chooser leaves the file
    EXPECT_EQ(getPrmString(image, 1100), (folder + "halves.png").c_str());
    choose(folder + "missing.png");
    // A file that does not exist gives black, and InitRender still reports success, which sample
    // checks.
    EXPECT_EQ(sample(0.1), Vector());
}

TEST_F(ImageTextures, AreReadAgainOnRequest) {
    choose(savePicture("halves.png"));
    // The first button must clear this text and set 1004; the second one takes 1004 back. Each
    // fallback is the opposite of what is expected.
    image->SetParameter(DescID(993), String("old"));
    press(image, 1124);
    EXPECT_TRUE(getPrmBool(image, 1004, false));
    EXPECT_TRUE(getPrmString(image, 993).IsEmpty());
    press(image, 3000);
    EXPECT_FALSE(getPrmBool(image, 1004, true));
}

TEST_F(ImageTextures, FitTheirTransformToThePicture) {
    choose(savePicture("halves.png"));
    press(image, 1128);
    BaseList2D* transform = getPrmLink(image, 1110);
    ASSERT_TRUE(transform);
    // The picture is 4 by 2, so the width stays at 1 and the height becomes 2 / 4 = 0.5. The
    // button also has to create the transform, which was not linked before.
    EXPECT_EQ(getPrmFloat(transform, 1269, 0), 1);
    EXPECT_EQ(getPrmFloat(transform, 1270, 0), 0.5);
    EXPECT_TRUE(getPrmBool(transform, 1275, false));
}

TEST_F(ImageTextures, ListTheFilesOfASequence) {
    // Adding 10000 and cutting the first digit pads with zeros: 7 gives "10007" and then "0007".
    for (Int32 frame = 7; frame <= 12; ++frame) savePicture("sea" + std::to_string(10000 + frame).substr(1) + ".png");
    choose(folder + "sea0009.png");
    // Neighbouring files do not count until the sequence has been set up.
    EXPECT_EQ(listAssets(false), std::vector<std::string>{"sea0009.png"});

    press(image, 1134);
    // The range is searched both ways from the chosen frame 9, down to 7 and up to 12.
    EXPECT_EQ(getPrmInt(image, 2000, 0), 7);
    EXPECT_EQ(getPrmInt(image, 2001, 0), 12);
    image->SetParameter(DescID(2000), 9);
    EXPECT_EQ(listAssets(false),
              (std::vector<std::string>{"sea0009.png", "sea0010.png", "sea0011.png", "sea0012.png"}));
    image->SetParameter(DescID(2000), 7);
    document->SetTime(BaseTime(3, document->GetFps()));
    // For the current frame only, two of the six files are listed.
    EXPECT_EQ(listAssets(true).size(), 2u);

    choose(folder + "clip02.mp4"); // its frames lie in the one file
    EXPECT_EQ(listAssets(false), std::vector<std::string>{"clip02.mp4"});
    std::ofstream(folder + "clip02.mp4") << "film";
    press(image, 1134);
    // The film now exists, but it holds no numbered pictures, so the range found before stays.
    EXPECT_EQ(getPrmInt(image, 2001, 0), 12);
}

TEST_F(ImageTextures, FollowARenamedFile) {
    choose(savePicture("halves.png"));
    RenameAssetData other{Filename(folder + "other.png"), Filename("new.png")};
    image->Message(nodeMessage::renameAsset, &other);
    // A request for another file must leave the counter alone, as it tells the sender how many
    // places were changed.
    EXPECT_EQ(other.changes, 0);
    RenameAssetData request{Filename(folder + "halves.png"), Filename("tex/new.png")};
    EXPECT_TRUE(image->Message(nodeMessage::renameAsset, &request));
    EXPECT_EQ(request.changes, 1);
    EXPECT_EQ(getPrmString(image, 1100), "tex/new.png");
    image->Message(nodeMessage::dropFolders);
    // Only the folder "tex/" is cut off; the new name stays.
    EXPECT_EQ(getPrmString(image, 1100), "new.png");
}

TEST_F(ImageTextures, ShareTheCompressionOfAFile) {
    ASSERT_TRUE(Lumora::apiMode_Shared_start());
    engineStarted = true;
    const std::string path = savePicture("halves.png");
    choose(path);
    BaseList2D* twin = make(pluginId::ImageTexture);
    // The twin gets the same path through the text parameter, while `image` got it through the
    // chooser. They must still be recognised as users of one file.
    twin->SetParameter(DescID(1100), String(path));
    image->SetParameter(DescID(1116), 9);
    EXPECT_EQ(labelOf(image, 1137), "RGB floating point -> 8bit(BC6)");
    // The answer has to wait before the button is pressed, because the menu opens during the
    // press.
    answerPopup(100);
    press(image, 1137);
    EXPECT_EQ(getPrmInt(image, 1116, -1), 0);
    // Only `image` was pressed, yet the twin must end on the same value. The fallback of -1 makes
    // an absent value fail.
    EXPECT_EQ(getPrmInt(twin, 1116, -1), 0);
}

} // namespace
