// BLAKE3 in the terms of its specification: chunks of 1024 bytes, each a chain of blocks, are the leaves of a tree.
#include <algorithm>
#include <cstring>
#include <vector>

#include "base/hash.h"

namespace {
using Word = std::uint32_t;
using Words = std::array<Word, 8>;
// Operators work on each lane by itself, so compress needs only one text for both widths.
typedef Word Lanes __attribute__((vector_size(16)));  // four chunks side by side

constexpr std::size_t block_size = 64, chunk_size = 1024;
// Single bits, to be combined: a message of one block is start, end and root at once, 1 + 2 + 8 =
// 11.
constexpr Word chunk_start = 1, chunk_end = 2, parent = 4, root = 8;
constexpr Words start_value = {
    0x6a09e667, 0xbb67ae85, 0x3c6ef372, 0xa54ff53a, 0x510e527f, 0x9b05688c, 0x1f83d9ab, 0x5be0cd19};

// Which message word each of the seven rounds takes at each place.
constexpr auto schedule = [] {
    constexpr std::array<std::uint8_t, 16> permutation = {2, 6, 3, 10, 7, 0, 4, 13, 1, 11, 12, 5, 9, 14, 15, 8};
    std::array<std::array<std::uint8_t, 16>, 7> rounds{};
    for (std::uint8_t i = 0; i != 16; ++i) rounds[0][i] = i;
    // Each round permutes the order of the round before. Round 1 begins 2, 6, 3, and round 2 takes
    // places 2, 6 and 3 of that, which gives 3, 4, 10.
    for (std::size_t round = 1; round != 7; ++round)
        for (std::size_t i = 0; i != 16; ++i) rounds[round][i] = rounds[round - 1][permutation[i]];
    return rounds;
}();

template <class W>
void turn_right(W& word, int bits) {
    // The number of bits must lie between 1 and 31, as a shift by 0 or 32 on either side would not
    // be a turn.
    word = word >> bits | word << (32 - bits);
}

// W is a Word, or Lanes for as many chunks at once.
template <class W>
void compress(W chain[8], const W message[16], W counter_low, W counter_high, Word length, Word flags) {
    W state[16];
    for (int i = 0; i != 8; ++i) state[i] = chain[i];
    // Adding to W{} spreads a single word over all lanes; for a plain Word it adds to zero.
    for (int i = 0; i != 4; ++i) state[i + 8] = W{} + start_value[i];
    state[12] = counter_low;
    state[13] = counter_high;
    state[14] = W{} + length;
    state[15] = W{} + flags;
    const auto mix = [&](int a, int b, int c, int d, const W& first, const W& second) {
        state[a] += state[b] + first;
        turn_right(state[d] ^= state[a], 16);
        state[c] += state[d];
        turn_right(state[b] ^= state[c], 12);
        state[a] += state[b] + second;
        turn_right(state[d] ^= state[a], 8);
        state[c] += state[d];
        turn_right(state[b] ^= state[c], 7);
    };
    // The state is a square of four by four words. The first four calls mix its columns and the
    // next four its diagonals, so that every word reaches the others.
    for (const auto& word : schedule) {
        mix(0, 4, 8, 12, message[word[0]], message[word[1]]);
        mix(1, 5, 9, 13, message[word[2]], message[word[3]]);
        mix(2, 6, 10, 14, message[word[4]], message[word[5]]);
        mix(3, 7, 11, 15, message[word[6]], message[word[7]]);
        mix(0, 5, 10, 15, message[word[8]], message[word[9]]);
        mix(1, 6, 11, 12, message[word[10]], message[word[11]]);
        mix(2, 7, 8, 13, message[word[12]], message[word[13]]);
        mix(3, 4, 9, 14, message[word[14]], message[word[15]]);
    }
    // The new chain value replaces the old one and is what the chunk's next block starts from.
    for (int i = 0; i != 8; ++i) chain[i] = state[i] ^ state[i + 8];
}

// The last chunk may be short, and is empty when there are no bytes at all.
Words hash_chunk(std::string_view bytes, std::uint64_t index, Word extra_flags) {
    Words chain = start_value;
    Word flags = chunk_start;
    do {
        const std::string_view block = bytes.substr(0, block_size);
        bytes.remove_prefix(block.size());
        // Asked after the block is taken off, so that the last block is known as such even when it
        // is full. Only that block may carry the root flag.
        if (bytes.empty()) flags |= chunk_end | extra_flags;
        // A short block is filled up with zeros; its length goes into compress too, so it differs
        // from one that really ends in zeros.
        Word message[16] = {};
        // Bytes are copied as they lie, which gives the little-endian words of BLAKE3 on a
        // little-endian machine.
        block.copy(reinterpret_cast<char*>(message), block.size());
        compress(chain.data(), message, static_cast<Word>(index), static_cast<Word>(index >> 32),
                 static_cast<Word>(block.size()), flags);
        flags = 0;
    } while (!bytes.empty());
    return chain;
}

// Needs 4096 readable bytes at the pointer, and appends the four hashes in the order of their
// chunks.
void hash_four_chunks(const char* bytes, std::uint64_t index, std::vector<Words>& hashes) {
    Lanes chain[8], counter_low, counter_high;
    for (int i = 0; i != 8; ++i) chain[i] = Lanes{} + start_value[i];
    // The sum is made in 64 bits before it is split, so a carry into the high word reaches just
    // the lanes it belongs to.
    for (int lane = 0; lane != 4; ++lane) {
        counter_low[lane] = static_cast<Word>(index + lane);
        counter_high[lane] = static_cast<Word>((index + lane) >> 32);
    }
    for (std::size_t at = 0; at != chunk_size; at += block_size) {
        Word blocks[4][16];
        for (int lane = 0; lane != 4; ++lane) std::memcpy(blocks[lane], bytes + lane * chunk_size + at, block_size);
        Lanes message[16];
        // Turns rows into columns: message[i] holds word i of all four chunks.
        for (int i = 0; i != 16; ++i) message[i] = Lanes{blocks[0][i], blocks[1][i], blocks[2][i], blocks[3][i]};
        const Word flags = (at == 0 ? chunk_start : 0) | (at + block_size == chunk_size ? chunk_end : 0);
        compress(chain, message, counter_low, counter_high, block_size, flags);
    }
    for (int lane = 0; lane != 4; ++lane) {
        Words& hash = hashes.emplace_back();
        for (int i = 0; i != 8; ++i) hash[i] = chain[i][lane];
    }
}

// Two hashes of 32 bytes fill one block exactly. Left and right must not be swapped, and the
// counter is 0 for every parent.
Words hash_parent(const Words& left, const Words& right, Word extra_flags) {
    Words chain = start_value;
    Word message[16];
    std::copy(right.begin(), right.end(), std::copy(left.begin(), left.end(), message));
    // W is named because the literal zeros are ints and would not let it be deduced.
    compress<Word>(chain.data(), message, 0, 0, block_size, parent | extra_flags);
    return chain;
}

// For 5000 bytes, four chunks go through the lanes and the last 904 bytes go alone; the row then
// shrinks from 5 to 3, 2 and 1.
Words hash_tree(std::string_view bytes) {
    // A single chunk has no parent, so it is the root itself.
    if (bytes.size() <= chunk_size) return hash_chunk(bytes, 0, root);
    std::vector<Words> row;
    row.reserve(bytes.size() / chunk_size + 1);
    while (bytes.size() >= 4 * chunk_size) {
        // The row's size is the index of the next chunk; it is passed by value, before the call
        // makes the row longer.
        hash_four_chunks(bytes.data(), row.size(), row);
        bytes.remove_prefix(4 * chunk_size);
    }
    while (!bytes.empty()) {
        row.push_back(hash_chunk(bytes.substr(0, chunk_size), row.size(), 0));
        bytes.remove_prefix(std::min(chunk_size, bytes.size()));
    }
    // Pairs become parents, row by row; an odd last one moves up unchanged.
    while (row.size() > 1) {
        // Only the last pair makes the root, and its flag has to be set while hashing.
        const Word flags = row.size() == 2 ? root : 0;
        std::size_t parents = 0;
        // Parents overwrite the row from the front. This is sound because parents never gets ahead
        // of i, so a slot is written only once its old hash has been used.
        for (std::size_t i = 0; i < row.size(); i += 2)
            row[parents++] = i + 1 < row.size() ? hash_parent(row[i], row[i + 1], flags) : row[i];
        row.resize(parents);
    }
    return row.front();
}
}  // namespace

Hash blake3(std::string_view bytes) {
    const Words words = hash_tree(bytes);
    Hash hash;
    std::memcpy(hash.data(), words.data(), hash.size());
    return hash;
}
