/*
 * Tokens and typed items are written to session channels, read back, and compared down to the
 * byte, the position and the result code. A channel keeps its own place, so items must be read in
 * the order and with the types they were written. Sessions in memory serve for checking bytes and
 * damaged headers, while stored ones show the splitting into chunks, names, deletion and a full
 * file.
 */
#include "Source/Scripting/RecordingSessions.h"
#include "Source/Scripting/Vocabulary.h"
#include "Tests/Source/Scripting/ScriptFolder.h"

#include <numbers>
#include <numeric>

namespace {

using Bytes = std::vector<uint8_t>;

class Sessions : public ScriptFolder {
protected:
    // All tokens up to the end; the last one is what ended the reading.
    static std::vector<int16_t> Tokens(session_channel* channel) {
        std::vector<int16_t> tokens;
        // Skipping is part of the condition, so a token is listed only when its whole payload
        // could be passed over, and the channel then stands at the next header.
        for (token_header header; read_header(channel, &header) && skip_token(channel, &header);)
            tokens.push_back(header.token);
        return tokens;
    }
};

} // namespace

TEST_F(Sessions, KnowTheWholeVocabulary) {
    for (int16_t token = 1; token <= kLastToken; ++token) {
        const token_entry* entry = find_token(token);
        EXPECT_TRUE(entry->handler || entry->conditions & kTokenTaken) << token;
    }
    for (int16_t number = 1; number <= kLastParameter; ++number)
        EXPECT_TRUE(find_parameter(number)->taken) << number;
    const size_t words = registered_keywords().size();
    // Nothing has been logged so far, so setting up the vocabulary met no conflict. This has to be
    // checked before the registrations below, which are meant to be refused.
    EXPECT_EQ(Alerts(), "(missing)");

    // Token 82 has no handler, so by the loop above it must be marked as taken. The others are a
    // number past the end and a word already in use; none of the three may change the tables.
    register_token(82, proc_start_time, kAlways);
    register_token(kLastToken + 1, proc_start_time, kAlways);
    register_keyword_alternate("posterize", proc_start_time, true);
    EXPECT_EQ(find_token(82)->handler, nullptr);
    EXPECT_EQ(registered_keywords().size(), words);
}

// The length in a header includes its own 8 bytes, so a version number of two bytes gives 10.
// Strings are filled up to an even size: "Sun!" takes a length byte, four letters and one zero,
// giving 8 + 6 = 14. For single items the size passed is the one in memory, so a double is passed
// as 8 although it takes 12 bytes when stored.
TEST_F(Sessions, AreStoredBigEndian) {
    const double rate = 44100;
    const int16_t shorts[] = {1, -2};
    const std::pair<std::function<void(session_channel*)>, Bytes> cases[] = {
        {[](auto* c) { rec_script_version_number_direct(c, 3); }, {1, 7, 0, 0, 0, 0, 0, 10, 0, 3}},
        {[](auto* c) { rec_long_parameter_change_direct(c, 151, 0x12345); },
         {0, 5, 0, 151, 0, 0, 0, 12, 0, 1, 0x23, 0x45}},
        {[](auto* c) { rec_short_parameter_change_direct(c, 4, 1); }, {0, 6, 0, 4, 0, 0, 0, 10, 0, 1}},
        {[](auto* c) { rec_pascal_string_direct(c, 47, PStr("Sun!")); },
         {0, 47, 0, 0, 0, 0, 0, 14, 4, 'S', 'u', 'n', '!', 0}},
        {[&](auto* c) { token_put_inner(c, shorts, 4, kItemShorts); }, {0, 1, 0xFF, 0xFE}},
        // The number of an AIFF file's sampling rate, in words with their low byte first.
        {[&](auto* c) { token_put_inner(c, &rate, 8, kItemDouble); },
         {0x0E, 0x40, 0x0E, 0x40, 0x44, 0xAC, 0, 0, 0, 0, 0, 0}},
    };
    for (const auto& [write, bytes] : cases)
        EXPECT_EQ(Recorded(write), bytes);
}

TEST_F(Sessions, GetANameWhenTheirRecordingWasCutOff) {
    // Two sessions are left without a name. Collecting the names in a set shows that they get
    // different ones, since equal names would leave fewer than three.
    for (const char* name : {"Mine", "", ""})
        Record(rec_start_time, name);
    name_forgotten_sessions();
    std::set<std::string> names;
    for (const named_session& session : all_sessions())
        names.insert(session.name);
    EXPECT_EQ(names.size(), 3u);
    EXPECT_FALSE(names.contains(""));
}

// Nothing more fits into the file of the scripts, but another file can take what was recorded.
TEST_F(Sessions, AreKeptWhenTheirFileIsFull) {
    // This takes 15,728,640 bytes. The recording adds 70,000 tokens of 8 + 10 = 18 bytes, or
    // 1,260,000. Together they pass the 16,777,216 bytes that a resource file can address, while
    // either fits alone.
    Store(Bytes(15 << 20));
    const Channel recording(token_start(kResourceSession, kScriptSession));
    for (int i = 0; i < 70000; ++i)
        rec_pascal_string_direct(recording.get(), token_instruction_string, PStr("Take care"));
    // Copied before the session is ended, to compare with what comes back through the text file.
    const Bytes recorded = recording->data;
    token_end(recording.get());
    EXPECT_TRUE(recording->flags & session_channel::kFailed && recording->flags & session_channel::kNoRoom);
    EXPECT_EQ(all_sessions().size(), 1u);

    // The channel still holds its data, and as a session in memory it can be exported without the
    // file that refused it.
    recording->kind = kMemorySession;
    EXPECT_TRUE(export_session(*recording, At("own.txt").c_str()));
    EXPECT_FALSE(import_session(At("own.txt").c_str(), PStr("Again")));
    EXPECT_NE(Alerts(), "(missing)");
    // This removes the large session stored first and so makes room; the same import that has just
    // failed must now succeed.
    delete_session(PStr("Script"));
    EXPECT_TRUE(import_session(At("own.txt").c_str(), PStr("Again")));
    EXPECT_EQ(session_bytes(find_session(PStr("Again"))), recorded);
}

TEST_F(Sessions, GiveBackEveryItemAcrossChunks) {
    distortion_item distortion;
    std::iota(std::begin(distortion.values), std::end(distortion.values), -3.5);
    const double pi = std::numbers::pi;
    const int32_t numbers[] = {-1, 70000, 3};
    const auto write = [&](session_channel* channel) {
        token_put_inner(channel, &pi, 8, kItemDouble);
        token_put_inner(channel, numbers, 12, kItemLongs);
        token_put_inner(channel, &distortion, sizeof distortion, kItemDistortion);
    };
    // These are stored sizes: 12 for the double, 12 for three longs, 400 for the distortion. A
    // round takes 424 bytes, and 472 rounds make 200,128, which needs four chunks of 65536. The
    // first chunk ends 240 bytes into round 155, in the middle of its distortion, so items really
    // are split.
    const int32_t once = 12 + 12 + 400;
    const int16_t id = Record([&](session_channel* channel) {
        for (int i = 0; i < 200000 / once + 1; ++i)
            write(channel);
    });
    const Channel channel = Open(id);
    ASSERT_TRUE(channel);
    // Only the first chunk is loaded on opening; the total size has to come from all of them.
    EXPECT_EQ(channel->data.size(), 65536u);
    EXPECT_EQ(get_session_size(id), once * (200000 / once + 1));
    int32_t lastOffset = 0;
    for (int i = 0; i < 200000 / once + 1; ++i) {
        lastOffset = get_session_offset(channel.get());
        double number = 0;
        int32_t read[3] = {};
        distortion_item back;
        ASSERT_EQ(session_get_bytes(channel.get(), &number, 8, kItemDouble), kSessionRead);
        ASSERT_EQ(session_get_bytes(channel.get(), read, 12, kItemLongs), kSessionRead);
        ASSERT_EQ(session_get_bytes(channel.get(), &back, sizeof back, kItemDistortion), kSessionRead);
        ASSERT_TRUE(number == pi && std::ranges::equal(read, numbers) &&
                    std::ranges::equal(back.values, distortion.values));
    }
    EXPECT_EQ(session_get_bytes(channel.get(), nullptr, 1, kItemBytes), kSessionEnd);
    // An offset holds the chunk's id in its upper 16 bits and the position within the chunk in the
    // lower. The last round begins at byte 199,704, in the fourth chunk.
    EXPECT_EQ(lastOffset >> 16, id + 3);

    // A place can be found again, from any chunk, and written.
    const int32_t firstNumber = get_session_offset(Open(id).get()) + 12;
    // The places are the first long of the last round and that of the first, each 12 bytes past a
    // double. The channel has to go from the last chunk back to the first and keep the change made
    // before.
    for (const int32_t place : {lastOffset + 12, firstNumber}) {
        ASSERT_TRUE(session_address(channel.get(), place));
        const int32_t other = 5;
        EXPECT_EQ(session_put_bytes(channel.get(), &other, 4, kItemLongs), kSessionRead);
    }
    session_term(channel.get());
    const Channel again = Open(id);
    int32_t changed = 0;
    // One byte past the end is refused, and the refusal must leave the channel where the first
    // call put it, because the read below relies on that place.
    EXPECT_TRUE(session_address(again.get(), lastOffset + 12) && !session_address(again.get(), lastOffset + once + 1));
    session_get_bytes(again.get(), &changed, 4, kItemLongs);
    EXPECT_EQ(changed, 5);
}

// After two full chunks the position is 65536, which doesn't fit into the lower 16 bits of an
// offset. The end must nevertheless be found again; going back to the start first makes sure that
// the second call really moves.
TEST_F(Sessions, EndExactlyWithAChunk) {
    const int16_t id = Store(Bytes(2 * 65536, 7));
    const Channel channel = Open(id);
    ASSERT_EQ(session_get_bytes(channel.get(), nullptr, 2 * 65536, kItemBytes), kSessionRead);
    const int32_t end = get_session_offset(channel.get());
    EXPECT_TRUE(session_address(channel.get(), get_session_offset(Open(id).get())));
    EXPECT_TRUE(session_address(channel.get(), end));
    EXPECT_EQ(channel->bytes_left(), 0);
}

// Token 49 reaches both channels and 50, recorded during the pause, neither. Token 46 goes to the
// second alone, even while the pause lasts. By the time of 45 the second has ended, so only the
// first receives it.
TEST_F(Sessions, RecordSideBySideWithoutMixing) {
    const Channel first(token_start(kResourceSession, kScriptSession)),
        second(token_start(kResourceSession, kScriptSession));
    first->flags |= session_channel::kReceivesAll;
    second->flags |= session_channel::kReceivesAll;
    rec_token(49);
    {
        const RecordingPause pause;
        rec_token(50);
        const RecordingInto only(second.get());
        rec_token(46);
    }
    token_end(second.get());
    rec_token(45);
    token_end(first.get());
    EXPECT_EQ(Tokens(Open(first->first_chunk_id).get()), (std::vector<int16_t>{49, 45}));
    EXPECT_EQ(Tokens(Open(second->first_chunk_id).get()), (std::vector<int16_t>{49, 46}));

    name_session(*first, PStr("First"), true);
    name_session(*second, PStr("Second"), true);
    delete_session(PStr("First"));
    delete_last_recording(second.get());
    EXPECT_TRUE(all_sessions().empty());
    // Count1Resources looks at the current resource file only, so the scripts' file has to be made
    // current first.
    const ResFileScope scripts(file);
    EXPECT_EQ(Count1Resources('SESP'), 0);
}

TEST_F(Sessions, LackWhatCouldNotBeReadAgain) {
    const Channel channel(token_start(kMemorySession, kScriptSession));
    channel->flags |= session_channel::kReceivesAll;
    // A token of this length is left out, and the body that follows must go with it: its four
    // bytes would otherwise be read as the beginning of the next header.
    const token_header longest{token_color_set, 0, kLongestToken};
    token_put(&longest, kTokenHeaderSize, kItemHeader);
    token_put("body", 4, kItemBytes);
    rec_token(49);
    token_end(channel.get());
    EXPECT_EQ(Tokens(channel.get()), std::vector<int16_t>{49});
    EXPECT_NE(Alerts(), "(missing)");
}

TEST_F(Sessions, ReadHeadersOfBothForms) {
    struct {
        const char* what;
        Bytes bytes;
        std::vector<int16_t> tokens;
    } cases[] = {
        {"old headers", {13, 0, 0, 6, 0, 0, 49, 1, 0, 4}, {13, 49}},
        {"an old header with a long length", {13, 0, 0xFF, 0xFF, 0, 0, 0, 6, 0, 0, 49, 1, 0, 4}, {13, 49}},
        {"a new session that begins with a 1", {1, 7, 0, 0, 0, 0, 0, 10, 0, 3, 0, 49, 0, 0, 0, 0, 0, 8}, {263, 49}},
    };
    for (const auto& [what, bytes, tokens] : cases)
        EXPECT_EQ(Tokens(Open(Store(bytes)).get()), tokens) << what;
}

TEST_F(Sessions, RefuseDamagedHeaders) {
    const auto header = [](int token, uint32_t length) {
        return Bytes{uint8_t(token >> 8),  uint8_t(token), 0, 0, uint8_t(length >> 24), uint8_t(length >> 16),
                     uint8_t(length >> 8), uint8_t(length)};
    };
    // The numbers lie past the last token or below 0. The lengths are shorter than the header
    // itself, odd, or far too large; the last is -8 when read as a signed number.
    for (const auto& [token, length] :
         {std::pair{kLastToken + 1, 8u}, {-1, 8u}, {49, 0u}, {49, 6u}, {49, 9u}, {49, 0x1000000u}, {49, 0xFFFFFFF8u}}) {
        session_channel channel = InMemory(header(token, length));
        token_header read;
        EXPECT_EQ(session_get_bytes(&channel, &read, 8, kItemHeader), kSessionBad) << token << ' ' << length;
    }
    // The log up to here is kept so that the search below covers only what the newer session adds.
    // An unknown token in a script of a later version ends the reading too, but isn't reported as
    // damage.
    const std::string damaged = Alerts();
    session_channel newer = InMemory(header(kLastToken + 1, 8));
    newer.version = kScriptVersion + 1;
    EXPECT_EQ(session_get_bytes(&newer, nullptr, 8, kItemHeader), kSessionBad);
    EXPECT_EQ(Alerts().find("session_get_bytes", damaged.size()), std::string::npos) << "it is sound, but newer";

    // The length of 40008 is more than a signed 16-bit number can hold, yet valid, and the payload
    // must be skipped completely.
    session_channel channel = InMemory(header(49, 40008));
    channel.data.resize(8 + 40000);
    EXPECT_EQ(Tokens(&channel), std::vector<int16_t>{49});
    EXPECT_EQ(channel.bytes_left(), 0);
}

TEST_F(Sessions, KeepStringsWithinTheirPayload) {
    // Every byte is 200, so each string claims 200 letters. What the header leaves room for
    // decides: a length of 14 means 6 bytes of payload, one for the count and 5 letters.
    // Afterwards the channel stands behind the payload in every case.
    const Bytes payload(400, 200);
    const struct {
        int32_t length;
        size_t text;
    } cases[] = {{8, 0}, {10, 1}, {14, 5}, {8 + 400, 200}};
    for (const auto& [length, text] : cases) {
        session_channel channel = InMemory(payload);
        const token_header header{13, 0, length};
        Str255 name;
        EXPECT_EQ(session_get_pstring(&channel, &header, name), kSessionRead);
        EXPECT_EQ(TextOf(name).size(), text);
        EXPECT_EQ(channel.position, size_t(length - 8));
    }
    // There is no header to limit this string, only the end of the data. The name must come out
    // empty instead of half filled.
    session_channel cut = InMemory(Bytes(100, 200));
    Str255 name;
    EXPECT_EQ(session_get_pstring2(&cut, name), kSessionEnd);
    EXPECT_EQ(name[0], 0);
}
