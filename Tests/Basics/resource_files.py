"""A second opinion on resource files and AppleDouble companions, written from their published layouts.

    resource_files.py read FILE            lines "type id attributes name data", all but the numbers in hex
    resource_files.py write FILE           makes FILE from such lines on standard input
    resource_files.py read-companion FILE  a line "finder HEX", then the resources of the fork
    resource_files.py write-companion FILE TYPECREATOR
"""
import struct
import sys


def read_fork(fork):
    data_at, map_at, data_size, map_size = struct.unpack(">4I", fork[:16])
    assert data_at + data_size <= len(fork) and map_at + map_size <= len(fork)
    types_at, names_at = struct.unpack(">2H", fork[map_at + 24 : map_at + 28])
    types_at += map_at
    (count,) = struct.unpack(">H", fork[types_at : types_at + 2])
    for t in range((count + 1) & 0xFFFF):
        code, last, refs = struct.unpack(">4s2H", fork[types_at + 2 + 8 * t : types_at + 10 + 8 * t])
        for r in range(last + 1):
            at = types_at + refs + 12 * r
            number, name_at, place, _ = struct.unpack(">hHII", fork[at : at + 12])
            name = None
            if name_at != 0xFFFF:
                start = map_at + names_at + name_at
                name = fork[start + 1 : start + 1 + fork[start]]
            start = data_at + (place & 0xFFFFFF)
            (size,) = struct.unpack(">I", fork[start : start + 4])
            yield code, number, place >> 24, name, fork[start + 4 : start + 4 + size]


def make_fork(resources):
    data, names, refs, types = b"", b"", b"", []
    for code in dict.fromkeys(r[0] for r in resources):
        own = [r for r in resources if r[0] == code]
        types.append((code, len(own) - 1, len(refs)))
        for _, number, attributes, name, content in own:
            refs += struct.pack(">hHII", number, 0xFFFF if name is None else len(names), attributes << 24 | len(data), 0)
            if name is not None:
                names += bytes([len(name)]) + name
            data += struct.pack(">I", len(content)) + content
    listing = struct.pack(">H", (len(types) - 1) & 0xFFFF)
    for code, last, at in types:
        listing += struct.pack(">4s2H", code, last, 2 + 8 * len(types) + at)
    tail = struct.pack(">2H", 28, 28 + len(listing) + len(refs)) + listing + refs + names
    head = struct.pack(">4I", 256, 256 + len(data), len(data), 24 + len(tail))
    return head + bytes(240) + data + head + bytes(8) + tail


def show(resources):
    for code, number, attributes, name, content in resources:
        print(code.hex(), number, attributes, "-" if name is None else "=" + name.hex(), "=" + content.hex())


def given():
    for line in sys.stdin:
        code, number, attributes, name, content = line.split()
        yield (bytes.fromhex(code), int(number), int(attributes), None if name == "-" else bytes.fromhex(name[1:]),
               bytes.fromhex(content[1:]))


def main():
    command, path = sys.argv[1:3]
    if command == "read":
        show(read_fork(open(path, "rb").read()))
    elif command == "write":
        open(path, "wb").write(make_fork(list(given())))
    elif command == "read-companion":
        whole = open(path, "rb").read()
        magic, version, count = struct.unpack(">2I16xH", whole[:26])
        assert (magic, version) == (0x00051607, 0x00020000)
        parts = [struct.unpack(">3I", whole[26 + 12 * i : 38 + 12 * i]) for i in range(count)]
        parts = {number: whole[at : at + size] for number, at, size in parts}
        print("finder", parts[9].hex())
        show(read_fork(parts[2]))
    else:
        finder, fork = sys.argv[3].encode() + bytes(24), make_fork(list(given()))
        note = b"a comment"  # a part that the program knows nothing of
        at = 26 + 3 * 12
        entries = struct.pack(">9I", 9, at, 32, 4, at + 32, len(note), 2, at + 32 + len(note), len(fork))
        open(path, "wb").write(struct.pack(">2I16xH", 0x00051607, 0x00020000, 3) + entries + finder + note + fork)


if __name__ == "__main__":
    main()
