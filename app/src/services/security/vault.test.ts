/*
 * Exercises the vault through its public methods and the files it leaves in a test folder. A
 * restart is imitated by building a new instance on the same path, so a result must come from disk
 * and not from an earlier instance's memory. The cases combine a setup that needs neither machine
 * id nor pepper, one that needs both, and an override whose machine id is null. Damage is done by
 * editing or removing files between two instances, and the next instance must then give the right
 * refusal.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore } from "#dev/test-kit/settings.ts";
import { vaultKeySource } from "./vault-key.ts";
import { defaultSealer, OttervaleVault, PEPPER_FILE, type VaultDeps } from "./vault.ts";

const folder = testFolder();
const file = () => folder("vault.json");
const stored = () => JSON.parse(readFileSync(file(), "utf8"));
/**
 * For darwin, vaultKeySource asks for neither a machine id nor a pepper, so this setup can also
 * create an unbound vault.
 */
const mac: VaultDeps = {
  readMachineId: () => "a-mac",
  keySource: vaultKeySource("darwin", { packaged: true }),
  sealer: defaultSealer(createTestSecureStore("ada")),
  clock: createTestClock(),
};
/**
 * The combination of win32 and packaged turns on both requirements: the machine id and the pepper.
 */
const windows = { ...mac, keySource: vaultKeySource("win32", { packaged: true }) };
const noId = { readMachineId: () => null };
/**
 * A new instance holds no contents and no key, so it reads the file and derives the key again.
 */
const open = (deps: Partial<VaultDeps> = {}) => new OttervaleVault({ ...mac, ...deps }, file());

test("stores values encrypted and reads them back after a restart", () => {
  const vault = open();
  expect(vault.openState()).toEqual({ state: "open", entries: 0 });
  expect(vault.get("token")).toEqual({ ok: false, reason: "not-found" });
  // Neither openState nor a failed get may create the vault file.
  expect(existsSync(file())).toBe(false);
  for (const [name, value] of [
    ["token", "first"],
    ["token", "Ünï👍"],
    ["", "x"],
    ["empty", ""],
  ] as const) {
    // The second put of "token" replaces the first. An empty name is refused, while an empty value
    // is a valid secret.
    expect(vault.put(name, value).ok).toBe(name !== "");
  }
  expect(open().get("token")).toEqual({ ok: true, value: "Ünï👍" });
  expect(open().get("empty")).toEqual({ ok: true, value: "" });
  expect(stored()).toMatchObject({
    v: 1,
    hardwareBound: true,
    installSalt: expect.stringMatching(/^[\w-]{43}$/),
  });
  expect(readFileSync(file(), "utf8")).not.toContain("Ünï");
  expect(vault.delete("token")).toEqual({ ok: true, wasPresent: true });
  expect(open().entryNames()).toEqual(["empty"]);
});

test("leaves a bound vault untouched while the machine id is unreadable", () => {
  open().put("token", "secret");
  const before = readFileSync(file(), "utf8");
  const vault = open(noId);
  const waits = { ok: false, reason: "machine-id-unavailable" };
  // The file records a bound key. Without the id, a derived key would not be the one that sealed
  // the entry, so the vault refuses before it changes anything.
  expect([vault.get("token"), vault.put("b", "x"), vault.delete("token"), vault.rotate()]).toEqual([
    waits,
    waits,
    waits,
    waits,
  ]);
  expect(vault.openState()).toEqual({ state: "not-yet", reason: "machine-id-unavailable" });
  // These two calls need no key: has reads names, and delete returns early for a name that is
  // absent.
  expect([vault.has("token"), vault.delete("none").ok]).toEqual([true, true]);
  expect(readFileSync(file(), "utf8")).toBe(before);
});

test("a vault created without a machine id opens without one, and is bound once the id and all entries are readable", () => {
  open(noId).put("token", "secret");
  expect(open(noId).bindToComputer()).toBe(false);
  const damaged = stored();
  // The wrapped data key stays intact here, so rotate alone would carry this entry over. Binding
  // must notice the damage by reading the value.
  damaged.entries.bad = { ...damaged.entries.token, ct: "AAAA" };
  writeFileSync(file(), JSON.stringify(damaged));
  expect(open().bindToComputer()).toBe(false);
  open().delete("bad");
  expect(open().bindToComputer()).toBe(true);
  expect(stored().hardwareBound).toBe(true);
  expect(open().get("token")).toEqual({ ok: true, value: "secret" });
  expect(open(noId).get("token").ok).toBe(false);
});

test("rotate keeps the entries that decrypt and lists the others", () => {
  open().put("good", "1");
  open().put("bad", "2");
  const file1 = stored();
  // This breaks the wrapping of the data key, unlike a damaged ct, so rotate cannot rewrap the
  // entry and drops it.
  file1.entries.bad.wrapTag = "AAAAAAAAAAAAAAAAAAAAAA==";
  writeFileSync(file(), JSON.stringify(file1));
  // One entry that unwraps is enough for "open", and the count still includes the damaged one.
  expect(open().openState()).toEqual({ state: "open", entries: 2 });
  expect(open().get("bad")).toEqual({ ok: false, reason: "auth-failed" });
  expect(open().rotate()).toEqual({ ok: true, droppedKeys: ["bad"] });
  expect(open().get("good")).toEqual({ ok: true, value: "1" });
  expect(stored().installSalt).not.toBe(file1.installSalt);
});

test("a failed save keeps the old file, serves the value from memory and writes it with the next save", () => {
  open().put("a", "1");
  const vault = open();
  // Loads contents and key into memory, so the puts below do not depend on the removed file.
  vault.get("a");
  rmSync(file());
  // A folder that is not empty now stands at the vault's path, so the save must fail.
  mkdirSync(folder("vault.json", "in the way"), { recursive: true });
  expect(vault.put("b", "2")).toMatchObject({
    ok: false,
    reason: expect.stringMatching(/^write-failed:/),
  });
  expect(vault.get("b")).toEqual({ ok: true, value: "2" });
  rmSync(file(), { recursive: true });
  // A save writes the whole map, so "b" reaches the disk together with "c".
  vault.put("c", "3");
  expect(open().entryNames()).toEqual(["a", "b", "c"]);
});

const pepper = () => folder(PEPPER_FILE);
test.each([
  {
    said: "the pepper is gone",
    harm: () => rmSync(pepper()),
    state: "locked",
    reason: "pepper-missing",
  },
  {
    said: "another user of the system",
    deps: { sealer: defaultSealer(createTestSecureStore("eve")) },
    state: "locked",
    reason: "pepper-locked",
  },
  {
    said: "the secure store is not up yet",
    deps: { sealer: { ...windows.sealer, available: () => false } },
    state: "not-yet",
    reason: "pepper-unavailable",
  },
  {
    said: "no machine id, asked first",
    deps: noId,
    state: "not-yet",
    reason: "machine-id-unavailable",
  },
  {
    said: "another computer",
    deps: { readMachineId: () => "other" },
    state: "locked",
    reason: "auth-failed",
  },
  {
    said: "not JSON",
    harm: () => writeFileSync(file(), "{"),
    state: "not-yet",
    reason: "parse-failed",
  },
  {
    said: "a newer file",
    harm: () => writeFileSync(file(), '{"v":2}'),
    state: "not-yet",
    reason: "wrong-version",
  },
])("packaged Windows, $said: $state", ({ harm, deps, state, reason }) => {
  open(windows).put("token", "secret");
  expect(open(windows).get("token")).toEqual({ ok: true, value: "secret" });
  harm?.();
  // Taken after the harm, so the comparison shows that openState neither creates a pepper nor
  // renames one.
  const files = readdirSync(folder());
  expect(open({ ...windows, ...deps }).openState()).toEqual({ state, reason });
  expect(readdirSync(folder())).toEqual(files);
});

test("a rotated vault still needs its pepper", () => {
  open(windows).put("token", "secret");
  expect(open(windows).rotate()).toMatchObject({ ok: true });
  expect(open(windows).get("token")).toEqual({ ok: true, value: "secret" });
  rmSync(pepper());
  expect(open(windows).get("token").ok).toBe(false);
});

test("a new vault is not locked out by the pepper of an old one, which is kept", () => {
  open(windows).put("token", "secret");
  // The pepper file stays behind, sealed by a store that the next instance no longer has.
  rmSync(file());
  const reset = { ...windows, sealer: defaultSealer(createTestSecureStore("ada after a reset")) };
  expect(open(reset).put("token", "new")).toEqual({ ok: true });
  expect(open(reset).get("token")).toEqual({ ok: true, value: "new" });
  expect(readdirSync(folder()).filter((name) => name.includes(".old-"))).toHaveLength(1);
});

test("undecryptable entries do not mark an unbound vault as locked", () => {
  open(noId).put("token", "secret");
  // Another salt gives another key, so the entry no longer unwraps, although the file still says
  // it is unbound.
  writeFileSync(file(), JSON.stringify({ ...stored(), installSalt: "another" }));
  expect(open().openState()).toEqual({ state: "not-yet", reason: "auth-failed-unbound" });
});
