/*
 * Runs the set-aside and restore of a vault with its accounts on real files in a test folder,
 * first through whole launches, then through the helpers for notes and folders. Each `start()`
 * builds a new vault object over the same folder, so what one launch hands to the next lies on
 * disk. Two shared variables steer a launch: `machineId`, which decides whether a vault opens, and
 * `clock`. A test therefore sets them first, calls `start()`, and then reads the result and the
 * folder.
 */
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { keepOrBringBack, madeSince } from "./kept-launch.ts";
import {
  changeNote,
  chooseBack,
  dropKept,
  listKept,
  markTold,
  moveAll,
  newKeptDir,
  NOT_NOW_MS,
  notNow,
  row,
  untold,
  writeNote,
} from "./kept-vault.ts";
import { defaultSealer, OttervaleVault } from "#main/services/security/vault.ts";
import { FILE_NAME as BASELINE_FILE } from "#main/services/settings/prefs-baseline.ts";

const folder = testFolder();
let clock: TestClock;
let machineId = "";
beforeEach(() => {
  clock = createTestClock();
  machineId = "old-board";
  vi.spyOn(console, "warn").mockReturnValue();
});

/** Simulates a launch: runs the launch step, then opens the vault. */
function start() {
  const vaultDeps = {
    // Read through a closure, so a test changes machines by assigning `machineId` between two
    // starts.
    readMachineId: () => machineId,
    keySource: { requireMachineId: false, pepper: false },
    sealer: defaultSealer(createTestSecureStore("ada")),
    clock,
  };
  const vault = new OttervaleVault(vaultDeps, folder("vault.json"));
  return { vault, ...keepOrBringBack({ root: folder(), vault, vaultDeps, clock }) };
}

/**
 * The last part of `path` is the file's name; the parts before it become folders. With a single
 * part the file lands in the root.
 */
function write(text: string, ...path: string[]): void {
  mkdirSync(folder(...path.slice(0, -1)), { recursive: true });
  writeFileSync(folder(...path), text);
}

/**
 * Must run while `machineId` is still "old-board". It leaves two items in the root, `vault.json`
 * and `accounts`, which the later moves act on.
 */
function useOldBoard(): void {
  start().vault.put("cua.macros", "[1]");
  write("notes", "accounts", "a1", "sessions", "call");
}

test("sets aside a vault that cannot be opened, reports it once and restores it when its key returns", () => {
  useOldBoard();
  machineId = "new-board";
  const moved = start();
  expect(moved).toMatchObject({ kept: true, back: false, offer: null });
  expect(moved.vault.get("cua.macros")).toEqual({ ok: false, reason: "not-found" });
  expect(existsSync(folder("accounts"))).toBe(false);
  const name = untold(folder()) ?? "";
  expect(readFileSync(folder(name, "accounts", "a1", "sessions", "call"), "utf8")).toBe("notes");
  // The order matters: `markTold` writes the note first, and `untold` then finds the newest locked
  // set already told.
  expect([markTold(folder(), name), untold(folder())]).toEqual([true, null]);

  moved.vault.put("accountNamespaceSecret", "fresh"); // a sign-in, and nothing else
  // Neither the namespace secret nor a `profile.json` counts as the user's work, so the old set
  // can return below without a question.
  write("{}", "accounts", "b2", "profile.json");
  expect(start()).toMatchObject({ kept: false, back: false });
  machineId = "old-board";
  const back = start();
  expect(back.back).toBe(true);
  expect(back.vault.get("cua.macros")).toEqual({ ok: true, value: "[1]" });
  expect(readFileSync(folder("accounts", "a1", "sessions", "call"), "utf8")).toBe("notes");
  expect([row(folder()), untold(folder())]).toEqual([null, null]); // The replaced set held no user data.
});

test("with newer user data, offers the reopened set, snoozes it for a week and swaps it in on confirmation", async () => {
  useOldBoard();
  machineId = "new-board";
  start().vault.put("connector.x.token", "mine");
  machineId = "old-board";
  expect(start()).toMatchObject({ kept: true }); // The vault made on the new machine is now the locked one.
  machineId = "new-board";
  const newer = start();
  // The set made on this machine opens again here, so it returns with its token, and the old
  // board's set is the locked one.
  expect(newer).toMatchObject({ back: true });
  expect(newer.vault.has("connector.x.token")).toBe(true);

  // On a machine that opens both, the older set waits for the user's decision.
  const [older] = listKept(folder()).filter(({ note }) => note.why === "locked");
  const name = older?.name ?? "";
  // The key of "new-board" does not open the older set, so the flag is written into its note by
  // hand.
  changeNote(folder(), name, { opens: true });
  expect(start().offer).toBe(name);
  notNow(folder(), name, clock.now());
  expect(start().offer).toBeNull();
  // Exactly 604,800,000 ms, or 7 days of 86,400,000 ms. The offer is due again once the full week
  // has passed, not a moment after it.
  await clock.advance(NOT_NOW_MS);
  expect(start().offer).toBe(name);
  // This only records the wish in the note. The folders change places at the next start, which
  // needs the old machine's key to open the chosen set.
  chooseBack(folder(), name);
  machineId = "old-board";
  const chosen = start();
  expect(chosen.vault.get("cua.macros")).toEqual({ ok: true, value: "[1]" });
  const offered = row(folder());
  // The clock has not been advanced since the swap, so the recorded time can be compared exactly.
  expect(offered?.at).toBe(new Date(clock.now()).toISOString());
  expect(readdirSync(folder(offered?.name ?? ""))).toContain("vault.json");
});

test("a set that could not be read when its key came back is tried again at the next start", () => {
  useOldBoard();
  machineId = "new-board";
  start();
  const file = folder(untold(folder()) ?? "", "vault.json");
  const whole = readFileSync(file, "utf8");
  writeFileSync(file, whole.replace('"v":1', '"v":2')); // As a newer build might have left it before a downgrade.
  machineId = "old-board";
  expect(start().back).toBe(false);
  // The same key is tried a second time, so the failed read must not have been recorded as a final
  // answer for that key.
  writeFileSync(file, whole);
  expect(start().back).toBe(true);
});

test("a vault that may open later stays where it is", () => {
  // Torn JSON does not prove that the key is wrong, so the file must not be treated as a locked
  // vault.
  write("{ torn", "vault.json");
  expect(start()).toMatchObject({ kept: false });
  expect(listKept(folder())).toEqual([]);
});

// 0 stands for a stop after the note was written but before the first rename. 1 leaves the set
// split, with `vault.json` moved and `accounts` still behind.
test.each([0, 1])("finishes a move that was interrupted after %i items", (count) => {
  useOldBoard();
  const items = ["vault.json", "accounts"];
  const kept = newKeptDir(folder(), clock.now());
  writeNote(kept, { v: 1, why: "locked", leaving: items });
  for (const item of items.slice(0, count)) renameSync(folder(item), `${kept}/${item}`);
  machineId = "new-board";
  start();
  expect(readdirSync(kept).sort()).toEqual(["accounts", "kept.json", "vault.json"]);

  const [set] = listKept(folder());
  // `writeNote` replaces the whole note. From here the same interruption is played in the other
  // direction, with the first `count` items already back in the root.
  writeNote(kept, { v: 1, why: "locked", coming: true });
  for (const item of items.slice(0, count)) renameSync(`${kept}/${item}`, folder(item));
  machineId = "old-board";
  const back = start();
  // `set` was read before the note was overwritten, so this shows that finishing the outward move
  // cleared `leaving`.
  expect(set?.note.leaving).toBeUndefined();
  expect(back.back).toBe(true);
  expect(back.vault.has("cua.macros")).toBe(true);
  expect(existsSync(kept)).toBe(false);
});

test("all of a set moves or none of it", () => {
  useOldBoard();
  mkdirSync(folder("to"));
  // Fails only on the way out of the root. `vault.json` comes first in `SET_ITEMS` and has already
  // moved by then, so the rollback has something to return.
  const rename = (from: string, to: string) => {
    if (from === folder("accounts")) throw new Error("busy");
    renameSync(from, to);
  };
  expect(() => moveAll(folder(), folder("to"), { rename })).toThrow("busy");
  expect(readdirSync(folder("to"))).toEqual([]);
  expect(readdirSync(folder()).sort()).toEqual(["accounts", "to", "vault.json"]);
});

test("lists the newest set first and ignores folders without a note", () => {
  const [one, two] = [newKeptDir(folder(), 0), newKeptDir(folder(), 0)];
  // Both folders ask for the same second, so the second one gets "-2". Their sort keys end in 01
  // and 02, which puts the later one first.
  expect([one, two]).toEqual([folder("kept-19700101-000000"), folder("kept-19700101-000000-2")]);
  for (const kept of [one, two]) writeNote(kept, { v: 1, why: "replaced" });
  write('{"v":2,"why":"locked"}', "kept-20260101-000000", "kept.json");
  write('{"v":1,"why":"locked"}', "elsewhere", "kept.json");
  expect(listKept(folder()).map((set) => set.folder)).toEqual([two, one]);
  // The first name fits the pattern, but its note has version 2. The others fail the name pattern,
  // which also keeps "../x" from leading out of the root.
  for (const name of ["kept-20260101-000000", "elsewhere", "../x", ""]) {
    expect([markTold(folder(), name), chooseBack(folder(), name)]).toEqual([false, false]);
  }
  write("v", "kept-19700101-000000", "vault.json");
  // The "-2" set is newer but holds no `vault.json`, so the row passes over it.
  expect(row(folder())?.name).toBe("kept-19700101-000000");
  // The first folder still holds a vault and must stay. The second holds nothing but its note and
  // can go.
  expect([dropKept(one), dropKept(two), existsSync(two)]).toEqual([false, true, false]);
});

// The place counts as well as the name: `profile.json` directly in an account is no work, but
// under `projects` it is.
test.each([
  { path: ["index.json"], work: false },
  { path: ["a1", "profile.json"], work: false },
  { path: ["a1", BASELINE_FILE], work: false },
  { path: ["a1", "profile.json.0a1b2c.tmp"], work: false },
  { path: ["a1", "diagnostics", "deep", "log"], work: false },
  { path: ["a1", "projects", "profile.json"], work: true },
  { path: ["a1", "profile.json.corrupt-1"], work: true },
  { path: ["a1", "styles.json"], work: true },
])("$path counts as the user's work: $work", ({ path, work }) => {
  const vault = { entryNames: () => ["accountNamespaceSecret"] };
  // A file of zero bytes lies beside each case and must not count as work by itself.
  write("", "accounts", "a1", "empty");
  write("{}", "accounts", ...path);
  expect(madeSince(folder(), vault)).toBe(work);
  rmSync(folder("accounts"), { recursive: true });
  // With no accounts left, a vault entry other than the secret is enough.
  expect(madeSince(folder(), { entryNames: () => ["cua.macros"] })).toBe(true);
});
