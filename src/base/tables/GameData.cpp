/*
 * Defines the game's tables and fills them from JSON files. Each table adds itself to a common
 * list when it is constructed, and GD::load later goes through that list, reads each file and lets
 * the table build its rows. So load has to run after the globals have been initialised, and before
 * anything looks up a row.
 */
#include "src/base/tables/GameData.h"

#include "engine/base/Log.h"
#include "engine/io/Files.h"

namespace {
constexpr double kRatioUnit = 10000;  // shares stand in ten thousandths

// A static inside a function exists from its first use. Tables are globals, and the order in which
// different files initialise theirs isn't fixed, so a plain global list might not exist yet when a
// table registers.
std::vector<TableBase*>& tables() {
    static std::vector<TableBase*> list;
    return list;
}

// A missing file is reported once and doesn't stop the loading of the other tables.
Json read(const std::string& file) {
    std::string path = "tables/" + file + ".json";
    if (Files::fullPath(path).empty()) Log::warnOnce(path, path + ": missing, the table is empty");
    return Files::readJson(path);
}
}  // namespace

// The list keeps this pointer and nothing removes it, so a table has to live until the program
// ends and must not be moved.
TableBase::TableBase(const char* file) : file(file) { tables().push_back(this); }
const std::vector<TableBase*>& TableBase::all() { return tables(); }

// A row without "itemTpye" or "quality" gets 1 for it. `fields` is built from the whole row, for
// columns that have no member of their own.
Item::Item(const Json& row, int64_t id)
    : id(id),
      itemName(row["itemName"].text()),
      icon(row["icon"].text()),
      pram(row["pram"].text()),
      itemDes(row["itemDes"].text()),
      ver(row["ver"].text()),
      iosver(row["iosver"].text()),
      itemTpye(int(row["itemTpye"].integer(1))),
      quality(int(row["quality"].integer(1))),
      skin(row["skin"].integer()),
      theme(row["theme"].integer()),
      fields(row) {}

// The id is not used; the parameter gives this constructor the same form as those of the other
// rows.
ItemIconRule::ItemIconRule(const Json& row, int64_t)
    : iconPlist(row["iconPlist"].flag()), iconScale(row["iconScale"].number(100)) {}

// A "scale" of 12500 becomes 1.25, and a missing one becomes 1, since its default is the unit
// itself. "skinID" falls back to the row's id. Flags such as spineHead and headSwing need exactly
// 1, while isNi accepts any number but 0.
SkinClient::SkinClient(const Json& row, int64_t id)
    : id(id),
      skinID(row["skinID"].integer(id)),
      name(row["name"].text()),
      skinType(int(row["skinType"].integer(1))),
      count(int(row["count"].integer(1))),
      bodyStart(int(row["bodyStart"].integer(1))),
      bodyEnd(int(row["bodyEnd"].integer(1))),
      spineHead(row["spineHead"].integer() == 1),
      spineBody(row["spineBody"].integer() == 1),
      nodeCount(int(row["nodeCount"].integer(1))),
      bodyGap(row["bodyGap"].number()),
      scale(row["scale"].number(kRatioUnit) / kRatioUnit),
      showCount(row["showCount"].number()),
      showOffsetY(row["showOffsetY"].number()),
      showScale(row["showScale"].integer() == 1),
      headSwing(row["headSwing"].integer() == 1),
      bodyStill(row["bodyMove"].number() != 0),
      swingOffset(row["swingOffset"].number() / kRatioUnit),
      isNi(row["isNi"].integer() != 0),
      fields(row) {}

namespace GD {
// The text is the file's name without folder and ending: "items" is read from tables/items.json.
Table<Item> items("items");
Table<ItemIconRule> itemConfig("itemConfig");
Table<SkinClient> skinClient("skinClient");
Table<PlainRow> pendantClient("pendantClient"), giftAnimi("giftAnimi"), deathEnergy("deathEnergy"),
    giftData("giftData"), loginNotice("loginNotice"), SocketError("SocketError"), vipRebirth("vipRebirth"),
    soulSnakeChange("soulSnakeChange"), soulSnakeScale("soulSnakeScale"), pictureFrame("pictureFrame"),
    talkTitle("talkTitle"), Language("Language"), map("map"), hd_rank("hd_rank"), potential("potential"),
    skinTheme("skinTheme"), skin(""), modelChg(""), props(""), killFB(""), deathEChange(""), buff("");
// These two are plain JSON and don't register themselves, so load reads them by name. Until then
// they are absent values.
Json setting, ads;

void load() {
    // A table without a file name is filled from an absent value, which avoids a search for a file
    // and its warning.
    for (TableBase* table : TableBase::all()) table->fill(table->file.empty() ? Json() : read(table->file));
    setting = read("setting");
    ads = read("ads");
}
}  // namespace GD
