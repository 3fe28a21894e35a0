#include "core/nodes/shaderOwner.h"

#include "catalogues/pluginIds.h"
#include "core/nodes/parameter.h"
#include "core/nodes/shaderTree.h"
#include "core/nodes/undo.h"

#include "tests/support/document.h"

#include <algorithm>
#include <map>
#include <random>
#include <set>

namespace {

using Nodes = std::vector<BaseList2D*>;

constexpr Int32 kLinks[] = {7001, 7002, 7003};

class ShaderOwnerTest : public DocumentTest {
protected:
    BaseMaterial* addMaterial(const char* name, Int32 type = pluginId::LumoraMaterial) {
        BaseMaterial* material = BaseMaterial::Alloc(type);
        document->InsertMaterial(material);
        material->SetName(name);
        return material;
    }

    static BaseShader* makeShader(const String& name, Int32 type = pluginId::MixTexture) {
        BaseShader* shader = BaseShader::Alloc(type);
        shader->SetName(name);
        return shader;
    }

    BaseShader* fill(BaseList2D* user, const char* name, Int32 link = kLinks[0]) {
        BaseShader* shader = makeShader(name);
        connectShader(user, link, shader);
        return shader;
    }
};

TEST_F(ShaderOwnerTest, AReplacedInputLeavesWhatOthersUse) {
    BaseMaterial *wall = addMaterial("wall"), *floor = addMaterial("floor");
    BaseShader *dirt = fill(wall, "dirt"), *noise = fill(dirt, "noise"), *own = fill(dirt, "own", kLinks[1]);
    BaseShader* stain = fill(floor, "stain");
    connectShader(stain, kLinks[0], noise);
    EXPECT_EQ(getShaderOwner(noise), wall);

    {
        const UndoStep step(document);
        replaceShader(wall, kLinks[0], makeShader("paint"));
    }
    EXPECT_EQ(getPrmLink(wall, kLinks[0])->GetName(), "paint");
    EXPECT_EQ(getPrmLink(stain, kLinks[0]), noise);
    EXPECT_EQ(getShaderOwner(noise), floor);
    EXPECT_FALSE(dirt->GetDocument());
    EXPECT_FALSE(own->GetDocument());

    document->DoUndo();
    EXPECT_EQ(getPrmLink(wall, kLinks[0]), dirt);
    EXPECT_EQ(getPrmLink(dirt, kLinks[0]), noise);
    EXPECT_EQ(getPrmLink(dirt, kLinks[1]), own);
    EXPECT_EQ(getPrmLink(stain, kLinks[0]), noise);
    document->DoRedo();
    EXPECT_EQ(getPrmLink(stain, kLinks[0]), noise);
    EXPECT_FALSE(dirt->GetDocument());
}

TEST_F(ShaderOwnerTest, AnInputMayTakeThePlaceOfItsUser) {
    BaseMaterial* material = addMaterial("wall");
    BaseShader *filter = fill(material, "filter"), *image = fill(filter, "image");
    replaceShader(material, kLinks[0], image);
    EXPECT_EQ(getPrmLink(material, kLinks[0]), image);
    EXPECT_FALSE(filter->GetDocument());

    BaseShader* around = makeShader("around"); // and the other way round
    connectShader(around, kLinks[0], image);
    replaceShader(material, kLinks[0], around);
    EXPECT_EQ(getPrmLink(material, kLinks[0]), around);
    EXPECT_EQ(getPrmLink(around, kLinks[0]), image);

    removeShader(around); // alone
    EXPECT_EQ(getPrmLink(material, kLinks[0]), nullptr);
    EXPECT_EQ(getShaderOwner(image), material);
}

TEST_F(ShaderOwnerTest, ADeletedMaterialLeavesWhatOthersUse) {
    BaseMaterial *gone = addMaterial("gone"), *stays = addMaterial("stays");
    BaseShader *image = fill(gone, "image"), *own = fill(gone, "own", kLinks[1]);
    connectShader(stays, kLinks[0], image);
    removeShaderList(gone);
    EXPECT_EQ(gone->GetFirstShader(), nullptr);
    EXPECT_FALSE(own->GetDocument());
    gone->Remove();
    EXPECT_EQ(getPrmLink(stays, kLinks[0]), image);
}

// Also through groups in groups, whichever of them comes first.
TEST_F(ShaderOwnerTest, ADeletedMaterialLeavesWhatGroupsOfOthersUse) {
    for (const Bool innerFirst : {false, true}) {
        SCOPED_TRACE(innerFirst);
        BaseMaterial *wall = addMaterial("wall"), *floor = addMaterial("floor");
        BaseShader *noise = fill(wall, "noise"), *outer = makeShader("outer", pluginId::NodeGraphTexture),
                   *inner = makeShader("inner", pluginId::NodeGraphTexture);
        for (BaseShader* group : {innerFirst ? inner : outer, innerFirst ? outer : inner}) insertShader(floor, group);
        connectShader(floor, kLinks[0], outer);
        connectShader(outer, kLinks[0], inner);
        connectShader(inner, kLinks[0], noise);
        removeShaderList(wall);
        EXPECT_EQ(getShaderOwner(noise), floor);
    }
}

TEST_F(ShaderOwnerTest, CopiesStandOnTheirOwn) {
    BaseMaterial *from = addMaterial("from"), *to = addMaterial("to");
    BaseShader *mix = fill(from, "mix"), *noise = fill(mix, "noise"), *other = fill(from, "other", kLinks[1]);
    connectShader(mix, kLinks[1], noise);
    connectShader(mix, kLinks[2], other);
    connectShader(other, kLinks[0], noise);

    ShaderCopies copies;
    BaseShader* noiseCopy = copyShader(noise, to, &copies);
    BaseShader* mixCopy = copyShader(mix, to, &copies);
    ASSERT_TRUE(noiseCopy && mixCopy);
    EXPECT_NE(mixCopy, mix);
    for (const Int32 link : {kLinks[0], kLinks[1]}) EXPECT_EQ(getPrmLink(mixCopy, link), noiseCopy);
    BaseList2D* otherCopy = getPrmLink(mixCopy, kLinks[2]);
    ASSERT_TRUE(otherCopy);
    EXPECT_NE(otherCopy, other);
    EXPECT_EQ(getPrmLink(otherCopy, kLinks[0]), noiseCopy);
    EXPECT_EQ(copyShader(noise, to, &copies), noiseCopy);

    Int32 count = 0; // nothing twice
    for (const BaseList2D* each = to->GetFirstShader(); each; each = each->GetNext()) {
        EXPECT_EQ(each->GetDown(), nullptr);
        ++count;
    }
    EXPECT_EQ(count, 3);
    EXPECT_EQ(getPrmLink(mix, kLinks[0]), noise);

    const AutoFree<BaseMaterial> loose(BaseMaterial::Alloc(pluginId::LumoraMaterial));
    const BaseShader* looseCopy = copyShader(mix, loose.get());
    ASSERT_TRUE(looseCopy);
    EXPECT_EQ(getPrmLink(looseCopy, kLinks[0])->GetName(), "noise");
    EXPECT_NE(getPrmLink(looseCopy, kLinks[0]), noise);
}

TEST_F(ShaderOwnerTest, MaterialsThatOthersNeedAreFound) {
    BaseMaterial *mix = addMaterial("mix", pluginId::LumoraMixMaterial), *part = addMaterial("part"),
                 *lender = addMaterial("lender"), *clip = addMaterial("clip", pluginId::ClippingMaterial);
    addMaterial("other");
    BaseShader* lent = fill(lender, "lent");
    mix->SetParameter(1271, BaseLink(part));
    mix->SetParameter(1272, BaseLink(mix));
    fill(part, "reference")->GetDataInstance()->SetLink(1400, lent);
    clip->SetParameter(1202, BaseLink(mix));
    std::vector<BaseMaterial*> needed;
    collectNeededMaterials(clip, needed);
    EXPECT_EQ(needed, (std::vector<BaseMaterial*>{mix, part, lender}));
}

// ---- Any row of edits

class RandomEdits : public ShaderOwnerTest {
protected:
    std::mt19937 random{7};
    static constexpr std::size_t kMost = 40; // shaders; copies would double them again and again
    Nodes owners;
    std::set<const BaseList2D*> named;

    Int32 pick(std::size_t count) { return Int32(random() % count); }
    BaseList2D* pickFrom(const Nodes& list) { return list.empty() ? nullptr : list[pick(list.size())]; }

    Nodes getLiving() const {
        Nodes living;
        for (BaseList2D* owner : owners) collectShaderTree(living, owner, true);
        return living;
    }

    using Links = std::map<std::pair<BaseList2D*, Int32>, BaseList2D*>;
    Links getLinks() const {
        Links links;
        Nodes users = getLiving();
        users.insert(users.end(), owners.begin(), owners.end());
        for (BaseList2D* user : users)
            for (const Int32 id : kLinks)
                if (BaseList2D* target = getPrmLink(user, id)) links[{user, id}] = target;
        return links;
    }

    // Where everything lies and leads; the order among neighbours has no meaning.
    static std::string describe(const BaseList2D* node) {
        std::string text = node->GetName().ToUtf8();
        for (const Int32 id : kLinks) {
            const BaseList2D* target = getPrmLink(node, id);
            text += target ? ">" + target->GetName().ToUtf8() : ">";
        }
        std::vector<std::string> below;
        for (const BaseList2D* each = node->GetFirstShader(); each; each = each->GetNext())
            below.push_back(describe(each));
        for (const BaseList2D* each = node->GetDown(); each; each = each->GetNext()) below.push_back(describe(each));
        std::ranges::sort(below);
        for (const std::string& each : below) text += " (" + each + ")";
        return text;
    }
    std::string describe() const {
        std::string text;
        for (const BaseList2D* owner : owners) text += describe(owner) + "\n";
        return text;
    }

    static Bool leadsTo(const BaseList2D* from, const BaseList2D* to) {
        if (from == to) return true;
        return from && std::ranges::any_of(
                           kLinks, [&](Int32 id) { return getPrmLink(from, id) && leadsTo(getPrmLink(from, id), to); });
    }

    void nameNewOnes() {
        for (BaseList2D* each : getLiving())
            if (named.insert(each).second) each->SetName(String::IntToString(Int64(named.size())));
    }

    // Does one edit; what it may change is taken out of the links that must stay.
    void edit(Links& kept) {
        const Nodes living = getLiving();
        Nodes users = living;
        users.insert(users.end(), owners.begin(), owners.end());
        BaseList2D* user = pickFrom(users);
        auto* shader = static_cast<BaseShader*>(pickFrom(living));
        const Int32 link = kLinks[pick(std::size(kLinks))];
        switch (pick(10)) {
        case 0:
            if (!shader) return;
            removeShader(shader);
            std::erase_if(kept, [&](const auto& each) { return each.second == shader || each.first.first == shader; });
            return;
        case 1:
            if (shader && !leadsTo(shader, user)) insertShader(user, shader);
            return;
        case 2:
            if (living.size() < kMost) copyShader(shader, pickFrom(owners));
            return;
        default:
            const Int32 what = pick(5);
            if (what < 2 || (shader && leadsTo(shader, user))) shader = what == 0 ? nullptr : makeShader("new");
            BaseList2D* former = getPrmLink(user, link);
            kept.erase({user, link});
            if (pick(2)) {
                connectShader(user, link, shader);
                EXPECT_TRUE(!former || former->GetDocument());
            } else {
                replaceShader(user, link, shader);
                const Links left = getLinks();
                const Bool used = std::ranges::any_of(left, [&](const auto& each) { return each.second == former; });
                EXPECT_TRUE(!former || used || !former->GetDocument() || former == user);
                std::erase_if(kept, [](const auto& each) { return !each.first.first->GetDocument(); });
            }
            EXPECT_EQ(getPrmLink(user, link), shader);
        }
    }
};

TEST_F(RandomEdits, NoOtherLinkLosesItsShader) {
    constexpr Int32 kRounds = 100, kEdits = 20;
    for (const char* name : {"A", "B", "C"}) owners.push_back(addMaterial(name));
    owners.push_back(addMaterial("host", materialType::standardMaterial));
    BaseObject* light = BaseObject::Alloc(objectType::light);
    document->InsertObject(light);
    owners.push_back(light->MakeTag(pluginId::LumoraLightTag));
    for (Int32 round = 0; round < kRounds && !HasFailure(); ++round) {
        if (getLiving().size() > kMost) removeShaderList(pickFrom(owners));
        std::vector<std::string> states{describe()};
        for (Int32 i = 0; i < kEdits && !HasFailure(); ++i) {
            Links kept = getLinks();
            {
                const UndoStep step(document);
                recordChange(owners[0]); // so that each has an entry
                edit(kept);
                nameNewOnes();
            }
            const Links links = getLinks();
            for (const auto& [place, target] : kept) {
                const auto found = links.find(place);
                ASSERT_TRUE(found != links.end() && found->second == target)
                    << "round " << round << ", edit " << i << ": " << place.first->GetName().ToUtf8() << "\n"
                    << states.back() << describe();
            }
            states.push_back(describe());
        }
        for (Int32 i = kEdits; i > 0 && !HasFailure(); --i) {
            document->DoUndo();
            ASSERT_EQ(describe(), states[i - 1]) << "undo of edit " << i << " in round " << round;
        }
        const Int32 again = pick(kEdits + 1);
        for (Int32 i = 1; i <= again && !HasFailure(); ++i) {
            document->DoRedo();
            ASSERT_EQ(describe(), states[i]) << "redo of edit " << i << " in round " << round;
        }
    }
}

} // namespace
