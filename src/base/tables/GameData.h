#pragma once
// GD: the game's design tables. Each one is a JSON file in res/tables/ that is read into typed rows when the game
// starts. The server may replace whole tables.
//
// A table returns null for an id that it doesn't have:
//
//     if (const Item* item = GD::items[id]) name = item->itemName;

#include <cstdint>
#include <string>
#include <unordered_map>
#include <vector>

#include "engine/io/Json.h"

class TableBase {
public:
    explicit TableBase(const char* file);  // the name without .json; empty for a table that only the server fills
    virtual ~TableBase() = default;
    virtual void fill(const Json& rows) = 0;
    const std::string file;

    static const std::vector<TableBase*>& all();
};

// `Row` is a struct with a constructor that takes the row's JSON and its id.
template <class Row>
class Table : public TableBase {
public:
    using TableBase::TableBase;
    const Row* operator[](int64_t id) const {
        auto found = indexById_.find(id);
        return found == indexById_.end() ? nullptr : &rows_[found->second];
    }
    const std::vector<Row>& rows() const { return rows_; }  // in the file's order
    size_t size() const { return rows_.size(); }
    // Replaces the rows. In a list, a row without `id` gets its position as id, from 1.
    void fill(const Json& rows) override {
        rows_.clear();
        indexById_.clear();
        int64_t position = 0;
        auto add = [this](const Json& row, int64_t id) {
            indexById_[id] = rows_.size();
            rows_.emplace_back(row, id);
        };
        if (rows.isObject()) {
            for (const auto& [key, row] : rows.members()) add(row, Json(key).integer());
        } else {
            for (const Json& row : rows) {
                ++position;
                add(row, row["id"].integer(position));
            }
        }
    }

private:
    std::vector<Row> rows_;
    std::unordered_map<int64_t, size_t> indexById_;
};

struct Item {
    Item(const Json& row, int64_t id);
    int64_t id;
    std::string itemName, icon, pram, itemDes, ver, iosver;
    int itemTpye, quality;
    int64_t skin, theme;
    Json fields;  // the whole row
};

// How the icons of one kind of items are drawn.
struct ItemIconRule {
    ItemIconRule(const Json& row, int64_t id);
    bool iconPlist;    // true: part of a sheet, false: a file of its own
    double iconScale;  // in percent
};

// How a skin is drawn in a match and in previews.
struct SkinClient {
    SkinClient(const Json& row, int64_t id);
    int64_t id, skinID;  // skinID: the number in the names of its pictures
    std::string name;
    int skinType;  // 1: the preview looks down, otherwise up
    // `count` is the number of pictures for the segments. Those from bodyStart to bodyEnd repeat along the body. If
    // there are more after bodyEnd, the last one is the tail.
    int count, bodyStart, bodyEnd;
    bool spineHead, spineBody;  // whether they are animations instead of pictures
    int nodeCount;              // segments per unit of length
    double bodyGap, scale;
    // The preview:
    double showCount, showOffsetY;  // the length, and how far it is moved up
    bool showScale;                 // the gap between segments grows with the scale
    bool headSwing, bodyStill;      // the head wobbles; the body doesn't sway
    double swingOffset;             // the larger, the less the body sways
    bool isNi;                      // a themed skin (霓裳)
    Json fields;                    // the whole row
};

// A row that stays JSON, for tables that few features read.
struct PlainRow {
    PlainRow(const Json& row, int64_t id) : id(id), json(row) {}
    int64_t id;
    Json json;
    const Json& operator[](std::string_view field) const { return json[field]; }
};

namespace GD {
void load();  // reads all tables; a missing or malformed file is logged, and its table stays empty

extern Table<Item> items;
extern Table<ItemIconRule> itemConfig;
extern Table<SkinClient> skinClient;
extern Table<PlainRow> pendantClient, giftAnimi, deathEnergy, giftData, loginNotice, SocketError, vipRebirth,
    soulSnakeChange, soulSnakeScale, pictureFrame, talkTitle, Language, map, hd_rank, potential, skinTheme, skin,
    modelChg, props, killFB, deathEChange, buff;
extern Json setting;  // a single record, not rows
extern Json ads;      // the ids of ads at the ad networks (AdPara.cpp)
}  // namespace GD
