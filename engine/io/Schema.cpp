/*
 * Turns the text of a schema into message types at run time, then converts data between their
 * binary form and `Json`. `parse` builds the descriptors in a pool, and `Impl::make` creates an
 * empty message from them by name. `decode` and `encode` pass such a message through the library's
 * own JSON text, in opposite directions. `parse` returns a schema only if its file was built, so
 * `enums` can use `file` without a check.
 */
#include "engine/io/Schema.h"

#include <google/protobuf/compiler/parser.h>
#include <google/protobuf/dynamic_message.h>
#include <google/protobuf/io/tokenizer.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>
#include <google/protobuf/util/json_util.h>

namespace pb = google::protobuf;

namespace {
// Collects syntax errors from the parser and, through the second `AddError`, errors from the pool,
// such as unknown types.
class ErrorList : public pb::io::ErrorCollector, public pb::DescriptorPool::ErrorCollector {
public:
    std::string text;

    void AddError(int line, int, const std::string& what) override { add("line " + std::to_string(line + 1), what); }
    void AddError(const std::string&, const std::string& element, const pb::Message*, ErrorLocation,
                  const std::string& what) override {
        add(element, what);
    }

private:
    void add(const std::string& where, const std::string& what) {
        text += (text.empty() ? "" : "; ") + where + ": " + what;
    }
};

// Removes empty members. `Json` writes an empty list as `{}`, which the library reads as an object. In a message, an
// empty field is the same as a missing one.
Json withoutEmptyMembers(const Json& value) {
    if (value.size() == 0) return value;
    Json kept = value.isObject() ? Json::object() : Json::list();
    for (const auto& [key, member] : value.members()) {
        // The test comes before the recursion: {"a": {"b": {}}, "c": {}} becomes {"a": {}}, so "a"
        // is still sent.
        if (!member.isList() || member.size() > 0) kept.set(key, withoutEmptyMembers(member));
    }
    if (value.isObject()) return kept;
    // Empty items stay, since dropping one would shift those after it.
    for (const Json& item : value) kept.push(withoutEmptyMembers(item));
    return kept;
}
}  // namespace

struct Schema::Impl {
    pb::DescriptorPool pool;
    const pb::FileDescriptor* file = nullptr;
    // Declared after `pool` so that it is destroyed first: its messages use the pool's
    // descriptors.
    pb::DynamicMessageFactory factory{&pool};

    std::unique_ptr<pb::Message> make(const std::string& name) {
        const pb::Descriptor* type = pool.FindMessageTypeByName(name);
        return std::unique_ptr<pb::Message>(type ? factory.GetPrototype(type)->New() : nullptr);
    }
};

Schema::Schema() : impl_(std::make_unique<Impl>()) {}
Schema::~Schema() = default;

std::shared_ptr<Schema> Schema::parse(std::string_view text, std::string* error) {
    ErrorList errors;
    pb::io::ArrayInputStream stream(text.data(), int(text.size()));
    pb::io::Tokenizer tokens(&stream, &errors);
    pb::compiler::Parser parser;
    parser.RecordErrorsTo(&errors);
    pb::FileDescriptorProto description;
    description.set_name("schema.proto");
    std::shared_ptr<Schema> schema(new Schema);
    if (parser.Parse(&tokens, &description)) {
        // A schema with imports fails here, because the pool holds no other file. `file` then
        // stays null.
        schema->impl_->file = schema->impl_->pool.BuildFileCollectingErrors(description, &errors);
    }
    if (error) *error = errors.text;
    return schema->impl_->file ? schema : nullptr;
}

Json Schema::enums() const {
    Json result = Json::object();
    for (int i = 0; i < impl_->file->enum_type_count(); ++i) {
        const pb::EnumDescriptor* type = impl_->file->enum_type(i);
        Json& values = result.ensure(type->name()) = Json::object();
        for (int k = 0; k < type->value_count(); ++k) values.set(type->value(k)->name(), type->value(k)->number());
    }
    return result;
}

Json Schema::decode(const std::string& name, std::string_view bytes) const {
    const auto message = impl_->make(name);
    if (!message || !message->ParseFromArray(bytes.data(), int(bytes.size()))) return {};
    pb::util::JsonPrintOptions options;
    options.preserve_proto_field_names = true;
    options.always_print_enums_as_ints = true;
    std::string text;
    return pb::util::MessageToJsonString(*message, &text, options).ok() ? Json::parse(text) : Json();
}

bool Schema::encode(const std::string& name, const Json& value, std::string& bytes) const {
    const auto message = impl_->make(name);
    pb::util::JsonParseOptions options;
    options.ignore_unknown_fields = true;
    // The message is checked first, because an unknown name gives null. A missing required field
    // stops the conversion before `bytes` is touched.
    return message && value.isObject() &&
           pb::util::JsonStringToMessage(withoutEmptyMembers(value).dump(), message.get(), options).ok() &&
           message->IsInitialized() && message->SerializeToString(&bytes);
}
