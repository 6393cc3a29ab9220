/*
 * Checks how access lists are judged and how files are made private, without running Windows' own
 * tools. The first tests hand list texts straight to the parser; later ones run the storage on
 * real files and links, with a fake `runSync` that answers as `whoami` and `icacls`. Each fake
 * holds one list that changes when an entry is removed, so the order of calls on it matters.
 */
import { lstatSync, readdirSync, symlinkSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { PlatformIo } from "../io.ts";
import { otherAllowSids, othersIn, rightsMask } from "./sddl.ts";
import { createStorage, decode } from "./storage.ts";

const ME = "S-1-5-21-11-22-33-1001";
const ADMIN = "S-1-5-21-11-22-33-500";
const OURS = `(A;;FA;;;SY)(A;;FA;;;BA)(A;;FA;;;${ME})`;

// `0x1200a9` shares bit 1 with the read mask and nothing with the write mask, so it only reads.
// The doubly nested condition is too deep for the entry pattern, which then matches just the
// `Member_of` part; that has no sixth field, so the whole list is unknown. `LA` counts as another
// account here because this user's SID ends in 1001, not 500.
test.each([
  { list: `D:PAI${OURS}`, others: "nobody" },
  { list: `D:AI${OURS}(A;ID;0x1200a9;;;BU)`, others: "others-can-read" },
  { list: `D:${OURS}(A;;FR;;;BU)(A;;fw;;;WD)`, others: "others-can-write" },
  { list: `D:(D;;FA;;;WD)${OURS}`, others: "nobody" },
  { list: `D:${OURS}(A;OICIIO;FA;;;BU)`, others: "nobody" },
  { list: `D:${OURS}(XA;;FR;;;BU;(@User.Title=="PM" && (Member_of {SID(BA)})))`, others: null },
  { list: `D:${OURS}(XA;;FR;;;BU;(@User.Title=="PM"))`, others: "others-can-read" },
  { list: `D:${OURS}(A;;FR;;BU)`, others: null },
  { list: `D:${OURS}(A;;ZZ;;;BU)`, others: "others-can-write" },
  { list: "D:NO_ACCESS_CONTROL", others: "others-can-write" },
  { list: "D:PAINO_ACCESS_CONTROL", others: "others-can-write" },
  { list: `D:${OURS}(A;;FA;;;LA)`, others: "others-can-write" },
])("$list: $others", ({ list, others }) => {
  expect(othersIn(list, ME)).toBe(others);
});

test("the built-in administrator counts as this user only when the SIDs match", () => {
  expect(othersIn("D:(A;;FA;;;LA)", ADMIN)).toBe("nobody");
});

test("parses rights in letters and numbers, and assumes full access when in doubt", () => {
  const masks = ["FA", "fa", "0x1200a9", "FRFW", "", "FRF", "ZZ"].map(rightsMask);
  // FR and FW combine bit by bit: 0x120089 | 0x120116 = 0x12019f. Empty text, an odd length and an
  // unknown pair each give every right.
  expect(masks).toEqual([
    0x1f01ff, 0x1f01ff, 0x1200a9, 0x12019f, 0xffffffff, 0xffffffff, 0xffffffff,
  ]);
});

test("others are removed by their SIDs, also where only a folder's files would get them", () => {
  // BU appears twice but is returned once, and the lower-case SID comes back in capitals. DU has
  // no entry in the alias table, which sets `unnamed`.
  const list = `D:${OURS}(A;OICIIO;FA;;;BU)(A;;FR;;;s-1-5-21-7-7-7-9)(A;;FR;;;BU)(A;;FR;;;DU)`;
  expect(otherAllowSids(list, ME)).toEqual({
    sids: ["S-1-5-32-545", "S-1-5-21-7-7-7-9"],
    unnamed: true,
  });
});

test("decodes tool output with and without a byte order mark", () => {
  // The mark `ff fe` is skipped; without it, a zero second byte means UTF-16, and the last buffer
  // has a colon there.
  expect(decode(Buffer.from("\ufeffD:P", "utf16le"))).toBe("D:P");
  expect(decode(Buffer.from("D:P", "utf16le"))).toBe("D:P");
  expect(decode(Buffer.from("D:P"))).toBe("D:P");
});

const folder = testFolder();
/**
 * The process id in the name keeps lists saved by other processes out of the count.
 */
const savedLists = () =>
  readdirSync(tmpdir()).filter((name) => name.startsWith(`ottervale-acl-${process.pid}-`));

/**
 * A fake Windows with one access list for every file. It applies the owner's changes to entries
 * that have a SID.
 */
function windows(list: string, refuses: (args: readonly string[]) => boolean = () => false) {
  // Only the BU entry can be removed, and the reassigned `list` makes later saves show the
  // removal.
  const runSync = vi.fn<PlatformIo["runSync"]>((tool, args) => {
    if (refuses(args)) throw new Error("Access is denied.");
    if (tool.endsWith("whoami.exe")) return Buffer.from(`"desk\\ada","${ME}"\r\n`);
    const saved = args[args.indexOf("/save") + 1] ?? "";
    if (args.includes("/save")) writeFileSync(saved, `file\r\n${list}\r\n`, "utf16le");
    if (args.includes("/remove:g")) list = list.replace("(A;;FR;;;BU)", "");
    return Buffer.alloc(0);
  });
  return { runSync, storage: createStorage({ runSync, env: { SystemRoot: "D:\\Windows" } }) };
}

test("an entry without a SID leaves the file open, and this is reported", () => {
  const file = folder("notes.json");
  writeFileSync(file, "");
  const { storage, runSync } = windows(`D:${OURS}(A;;FR;;;BU)`);
  expect(storage.makePrivate(file)).toBe(true);
  // Call 0 was `whoami`. A plain file gets no `(OI)(CI)` in its grants.
  expect(runSync.mock.calls[1]).toEqual([
    "D:\\Windows\\System32\\icacls.exe",
    [file, "/inheritance:r", "/grant:r", `*${ME}:F`, "*S-1-5-18:F", "*S-1-5-32-544:F", "/L", "/Q"],
    { timeout: 5000 },
  ]);
  // DU yields no SID to remove, so the final check still finds a reader.
  expect(windows(`D:${OURS}(A;;FR;;;DU)`).storage.makePrivate(file)).toBe(false);
});

test("never changes a link, and returns null when Windows gives no answer", () => {
  const [file, link] = [folder("file"), folder("link")];
  writeFileSync(file, "");
  symlinkSync(file, link);
  const { storage, runSync } = windows(`D:${OURS}`);
  expect(storage.makePrivate(link)).toBe(false);
  expect(runSync.mock.calls.flat(2)).not.toContain("/grant:r");
  expect(storage.isPrivate(folder("gone"))).toEqual({ private: false, why: "missing" });
  // The grants succeed here, but the list cannot be read back, so privacy stays unknown and
  // `makePrivate` reports failure.
  const silent = windows(`D:${OURS}`, (args) => args.includes("/save")).storage;
  expect([silent.isPrivate(file), silent.makePrivate(file)]).toEqual([null, false]);
  expect(lstatSync(link).isSymbolicLink()).toBe(true);
  expect(savedLists()).toEqual([]);
});

test.each([
  { local: "D:\\Data\\Local", home: "C:\\Users\\Ada", root: "D:\\Data\\Local" },
  { local: "\\\\server\\ada", home: "C:\\Users\\Ada", root: "C:\\Users\\Ada\\AppData\\Local" },
  { local: "\\\\server\\ada", home: "\\\\server\\ada", root: null },
])("data of $home lies in $root", ({ local, home, root }) => {
  const env = { LOCALAPPDATA: local };
  // A share is passed over for the home folder, and if that is a share too there is no root.
  expect(createStorage({ runSync: vi.fn(), env }, () => home).dataRoot()).toBe(root);
});
