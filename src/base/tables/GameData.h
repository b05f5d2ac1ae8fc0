#pragma once
// GD: the tables of the game's design data, one JSON file each under res/tables/, read into typed rows at
// start. A row is looked up by its id; a missing one is null, and every caller says what it does then. Servers
// may replace whole tables.
//
//     if (const Item* item = GD::items[id]) name = item->itemName;

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/io/Json.h"

class TableBase {
public:
    explicit TableBase(const char* file);  // joins the list of all tables; "": only servers fill it
    virtual ~TableBase() = default;
    virtual void fill(const Json& rows) = 0;  // replaces the rows
    const std::string file;

    static const std::vector<TableBase*>& all();
};

// `Row` is a struct with a constructor from the row's JSON and its id.
template <class Row>
class Table : public TableBase {
public:
    using TableBase::TableBase;
    const Row* operator[](int64_t id) const {
        auto found = places_.find(id);
        return found == places_.end() ? nullptr : &rows_[found->second];
    }
    const std::vector<Row>& rows() const { return rows_; }  // in the file's order
    size_t size() const { return rows_.size(); }
    void fill(const Json& rows) override {
        rows_.clear();
        places_.clear();
        int64_t next = 0;
        auto add = [this](const Json& row, int64_t id) {
            places_[id] = rows_.size();
            rows_.emplace_back(row, id);
        };
        if (rows.isObject()) {
            for (const auto& [key, row] : rows.members()) add(row, Json(key).integer());
        } else {
            for (const Json& row : rows) ++next, add(row, row["id"].integer(next));
        }
    }

private:
    std::vector<Row> rows_;
    std::unordered_map<int64_t, size_t> places_;
};

struct Item {
    Item(const Json& row, int64_t id);
    int64_t id;
    std::string itemName, icon, pram, itemDes, ver, iosver;
    int itemTpye, quality;
    int64_t skin, theme;
    Json fields;  // fields that single features read
};

struct ItemIconRule {  // by item kind
    ItemIconRule(const Json& row, int64_t id);
    bool iconPlist;    // a frame of a sheet, else a file of its own
    double iconScale;  // in percent
};

// How a skin is drawn: the pictures of its segments, and how its preview moves.
struct SkinClient {
    SkinClient(const Json& row, int64_t id);
    int64_t id, skinID;  // skinID: in the names of its pictures
    std::string name;
    int skinType;  // 1: its previews look down, else up
    int count, bodyStart,
        bodyEnd;                // segment pictures; those from bodyStart to bodyEnd repeat, a further one is the tail
    bool spineHead, spineBody;  // animations instead of pictures
    int nodeCount;              // segments for each unit of length
    double bodyGap, scale;
    // Its preview:
    double showCount, showOffsetY;  // length and lift
    bool showScale;                 // a larger one has no more segments
    bool headSwing, bodyStill;
    double swingOffset;  // the larger, the less it sways
    bool isNi;           // a themed skin
    Json fields;         // fields that single features read
};

struct PlainRow {  // tables that few read, as they stand
    PlainRow(const Json& row, int64_t id) : id(id), json(row) {}
    int64_t id;
    Json json;
    const Json& operator[](std::string_view field) const { return json[field]; }
};

namespace GD {
void load();  // reads every table; a missing or malformed file is reported and leaves its table empty

extern Table<Item> items;
extern Table<ItemIconRule> itemConfig;
extern Table<SkinClient> skinClient;
extern Table<PlainRow> pendantClient, giftAnimi, deathEnergy, giftData, loginNotice, SocketError, vipRebirth,
    soulSnakeChange, soulSnakeScale, pictureFrame, talkTitle, Language, map, hd_rank, potential, skinTheme, skin,
    modelChg, props, killFB, deathEChange, buff;
extern Json setting;  // one record
extern Json ads;      // the ad networks' ids (Ads.h)
}  // namespace GD
