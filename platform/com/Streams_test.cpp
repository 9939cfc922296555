/*
 * Checks the streams through their public calls, and the persistence helpers that read and write
 * records and texts on top of them. Memory and file streams go through one and the same sequence,
 * so a difference between them fails the test. Files are made inside a ScratchFolder. The steps
 * within a test build on each other: positions, sizes and files left by one are what the next
 * expects.
 */
#include <gtest/gtest.h>

#include "platform/foundation/Persistence.h"
#include "platform/os/ScratchFolder.h"

namespace ZEPH {

// Moves the stream's position: after the call it stands behind the bytes read, at most 100 of
// them.
static std::string ContentOf(IStream& stream) {
    char bytes[100];
    stream.Seek(0, SeekOrigin::Begin, nullptr);
    return {bytes, ReadUpTo(stream, bytes, sizeof bytes)};
}

TEST(Streams, AreAlikeInMemoryAndInFiles) {
    const ScratchFolder folder;
    ComPtr<IStream> streams[2];
    ASSERT_EQ(CreateMemoryStream(streams[0].Receive()), S_OK);
    ASSERT_EQ(CreateFileStream(folder.Path("bytes").c_str(), "x", streams[1].Receive()), S_OK);
    for (const auto& stream : streams) {
        WriteBytes(*stream, "ab", 2);
        // One beyond the end of 2 bytes is position 3, so the "c" becomes the fourth byte and a
        // zero fills the third.
        EXPECT_EQ(stream->Seek(1, SeekOrigin::End, nullptr), S_OK);
        WriteBytes(*stream, "c", 1);
        EXPECT_EQ(ContentOf(*stream), std::string("ab\0c", 4));

        uint64_t position = 0;
        // ContentOf left the position at 4, so -5 would land before the start. The refused calls
        // must not move it, which the -1 leading to 3 then proves.
        EXPECT_EQ(stream->Seek(-5, SeekOrigin::Current, nullptr), E_INVALIDARG);
        EXPECT_EQ(stream->Seek(0, SeekOrigin{3}, nullptr), E_INVALIDARG);
        EXPECT_EQ(stream->Seek(-1, SeekOrigin::Current, &position), S_OK);
        EXPECT_EQ(position, 3u);
        char bytes[2];
        uint32_t read = 0;
        EXPECT_EQ(stream->Read(bytes, 2, &read), S_OK);  // fewer than asked for
        EXPECT_EQ(read, 1u);
        EXPECT_EQ(stream->Read(bytes, 2, &read), S_FALSE);  // the clean end

        // A clone shares the bytes, and copying into it does not chase its own end.
        EXPECT_EQ(stream->SetSize(2), S_OK);
        // The clone takes over position 2 and keeps it when the original goes back to 0, so the
        // two bytes are appended to themselves.
        stream->Seek(0, SeekOrigin::End, nullptr);
        ComPtr<IStream> clone;
        ASSERT_EQ(stream->Clone(clone.Receive()), S_OK);
        stream->Seek(0, SeekOrigin::Begin, nullptr);
        EXPECT_EQ(stream->CopyTo(clone.Get(), UINT64_MAX, nullptr, nullptr), S_OK);
        EXPECT_EQ(ContentOf(*stream), "abab");
    }
}

TEST(Streams, TellWhyAFileCannotBeUsed) {
    const ScratchFolder folder;
    const std::string path = folder.Path("bytes");
    ComPtr<IStream> stream;
    EXPECT_EQ(CreateFileStream(path.c_str(), "r", stream.Receive()), Result(0x80070002));
    EXPECT_EQ(CreateFileStream(path.c_str(), "a", stream.Receive()), E_INVALIDARG);
    // Makes the file that the "x" below must find in its way and that the "r" after it can open.
    EXPECT_EQ(CreateFileStream(path.c_str(), "w", stream.Receive()), S_OK);
    EXPECT_EQ(CreateFileStream(path.c_str(), "x", stream.Receive()), Result(0x80070050));
    ASSERT_EQ(CreateFileStream(path.c_str(), "r", stream.Receive()), S_OK);
    EXPECT_EQ(stream->Write("a", 1, nullptr), E_ACCESSDENIED);
    // On Linux this device can be opened, but refuses each write for want of space.
    ASSERT_EQ(CreateFileStream("/dev/full", "w", stream.Receive()), S_OK);
    EXPECT_EQ(stream->Write("a", 1, nullptr), Result(0x80070070));
}

TEST(Streams, ChooseTheVersionOfARecordByTheirDocument) {
    ComPtr<IStream> stream;
    CreateMemoryStream(stream.Receive());
    EXPECT_EQ(SaveVersion(*stream, {-1, 4, 7}), 7);  // the newest, unless told otherwise
    for (const auto& [document, record] : {std::pair{-3, -1}, {1, 4}, {104, 7}}) {
        Query<IDocumentVersion>(stream)->PutVersion(document);
        EXPECT_EQ(SaveVersion(*stream, {-1, 4, 7}), record) << document;
    }
}

TEST(Streams, DoNotBelieveTheLengthOfAText) {
    // The text has 4 bytes. A length of 3 splits a character, 6 promises more than follows, and
    // the last one is even but close to 4 GiB.
    for (const auto& [bytes, result] : {std::pair{4u, S_OK}, {3u, E_FAIL}, {6u, E_FAIL}, {0xFFFFFFFEu, E_FAIL}}) {
        ComPtr<IStream> stream;
        CreateMemoryStream(stream.Receive());
        Write(*stream, bytes);
        WriteBytes(*stream, u"ab", 4);
        stream->Seek(0, SeekOrigin::Begin, nullptr);
        EXPECT_EQ(AtBoundary([&] { return ReadText(*stream) == u"ab" ? S_OK : S_FALSE; }), result) << bytes;
    }
}

}  // namespace ZEPH
