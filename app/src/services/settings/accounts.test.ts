/*
 * Runs account switches on real files: the settings store, the vault, the folder keys and the
 * index that names the current account. `open` builds a bare store, and `start` adds the vault and
 * the account folder on top. Within a test both use the same data folder, so opening again acts as
 * a restart. The tests damage, remove or block files between those steps, then check whose values
 * show and what was moved, kept or refused.
 */
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { beforeEach, expect, test, vi } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { createTestSecureStore, testSettingsDeps } from "#dev/test-kit/settings.ts";
import { whileUnreadable } from "#dev/test-kit/unreadable.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { vaultKeySource } from "#main/services/security/vault-key.ts";
import { keepOrBringBack } from "#main/services/vault-recovery/kept-launch.ts";
import { defaultSealer, OttervaleVault, type VaultDeps } from "#main/services/security/vault.ts";
import { createAccountFolder } from "./account-folder.ts";
import { KEY_RETRY_MS } from "./machine-key.ts";
import { keyFor, readIndex, validKey, wipe, writeIndex } from "./namespaces.ts";
import { createSettingsStore, type SettingsStoreDeps } from "./store.ts";

const folder = testFolder();
let clock: TestClock;
beforeEach(() => {
  clock = createTestClock();
  vi.spyOn(console, "warn").mockReturnValue();
});

const ada = "0b7c1d0e-5a52-4a7e-9d0a-3f4f6a8b9c01";
const eve = "1c8d2e1f-6b63-4b8f-8e1b-4a5a7b9cad12";
/**
 * Well-formed keys, so a test can switch accounts without deriving a key from a vault secret.
 */
const [A, B] = ["a".repeat(32), "b".repeat(32)];
const open = (over: Partial<SettingsStoreDeps> = {}) =>
  createSettingsStore(testSettingsDeps(folder(), { clock, ...over }));
const data = (...path: string[]) => folder("user-data", ...path);

/** Simulates a launch up to sign-in. */
function start(o: { pepperOf?: string } = {}) {
  // Another `pepperOf` gives the launch a secure store that cannot open the vault of the earlier
  // launches.
  const vaultDeps: VaultDeps = {
    readMachineId: () => "a-pc",
    keySource: vaultKeySource("win32", { packaged: true }),
    sealer: defaultSealer(createTestSecureStore(o.pepperOf ?? "this system user")),
    clock,
  };
  const settings = open();
  const vault = new OttervaleVault(vaultDeps, data("vault.json"));
  const kept = keepOrBringBack({ root: data(), vault, vaultDeps, clock });
  // The vault step can replace the `accounts` folder after the store was built. The store must
  // then look up the current account again instead of using a remembered one.
  if (kept.kept || kept.back) settings.rereadAccounts();
  let account: string | null = null;
  const accountFolder = createAccountFolder({ vault, settings, accountId: () => account });
  return {
    settings,
    accountFolder,
    async signIn(id: string) {
      // Set before the sync, which asks for the account through the `accountId` callback.
      account = id;
      return accountFolder.sync();
    },
    signOut() {
      account = null;
      accountFolder.forget();
      settings.useAccountNamespace("local");
    },
  };
}

test("two accounts keep their own profile, also across a vault that is set aside and comes back", async () => {
  let app = start();
  // Saved with nobody signed in, so both values go to the device file. Only `userName` is
  // account-scoped: it moves to Ada, and the skin stays with the computer.
  app.settings.setSettings({ userName: "Ada, before signing in", moxelSkin: "coral" });
  expect(await app.signIn(ada)).toBe(true);
  expect(app.settings.getSettings().userName).toBe("Ada, before signing in");
  app.settings.setSettings({ userName: "Ada" });
  app.signOut();
  expect(app.settings.getSettings().userName).toBe("");
  await app.signIn(eve);
  // The move happened once, for Ada. Eve therefore starts with an empty name but sees the
  // computer's skin.
  expect(app.settings.getSettings()).toMatchObject({ userName: "", moxelSkin: "coral" });
  app.settings.setSettings({ userName: "Eve", resume: "hers" });

  app = start({ pepperOf: "after a password reset" });
  expect(app.settings.getSettings()).toMatchObject({ userName: "", moxelSkin: "coral" });
  await app.signIn(ada);
  expect(app.accountFolder.inOwnFolder()).toBe(true);
  // Eve was current at the last quit. Her "hers" must not turn up in the folder Ada gets now.
  expect(app.settings.getSettings().resume).toBe("");

  // With the first secure store back, Eve is current before anyone signs in, because she never
  // signed out.
  app = start();
  expect(app.settings.getSettings()).toMatchObject({ userName: "Eve", resume: "hers" });
  await app.signIn(ada);
  expect(app.settings.getSettings()).toMatchObject({ userName: "Ada", resume: "" });
});

test("moves pre-account folders to the first account and updates the settings that point into them", () => {
  mkdirSync(data("persona"), { recursive: true });
  writeFileSync(data("persona", "me.md"), "kind");
  writeFileAtomicSync(data("knowledge", "plan.md"), "ink"); // the default folder until the first sign-in
  mkdirSync(folder("home", ".appdata", "knowledge"), { recursive: true });
  open().setSettings({ personaDir: data("persona"), resume: "mine" });
  const store = open();
  store.useAccountNamespace(A);
  const { personaDir, resume, knowledgeDir } = store.getSettings();
  // Reads through the setting, so the moved folder and the rewritten path must agree.
  expect(readFileSync(`${personaDir}/me.md`, "utf8")).toBe("kind");
  expect({ personaDir, resume }).toEqual({
    personaDir: data("accounts", A, "persona"),
    resume: "mine",
  });
  // The account's knowledge folder now holds plan.md, so the older folder under home is not chosen
  // and the setting stays empty.
  expect(knowledgeDir).toBe("");
  expect(readFileSync(data("accounts", A, "knowledge", "plan.md"), "utf8")).toBe("ink");
  store.useAccountNamespace(B);
  expect(store.getSettings()).toMatchObject({ personaDir: "", resume: "" });
});

test("an old default knowledge folder stays in use if the user has begun no other", () => {
  // No knowledge folder exists in the user data here, so the account's own is empty and the
  // setting is pointed at this older one.
  mkdirSync(folder("home", ".appdata", "knowledge"), { recursive: true });
  const store = open();
  store.useAccountNamespace(A);
  expect(store.getSettings().knowledgeDir).toBe(folder("home", ".appdata", "knowledge"));
});

test("a postponed move also takes what lies in a folder that the account has begun meanwhile", async () => {
  const note = (text: string, ...path: string[]) =>
    writeFileAtomicSync(data(...path, "sessions", text), text);
  note("before", ".");
  note("both", ".");
  open().setSettings({ resume: "mine" });
  const store = open();
  // The move stops at the unreadable device file, before any path is touched. The index still
  // makes A current and keeps the move owed to it.
  await whileUnreadable(data("settings.json"), () => store.useAccountNamespace(A));
  // The account now has a sessions folder of its own, so the retry cannot rename the whole folder
  // and must merge it name by name.
  note("since", "accounts", A);
  note("both", "accounts", A);
  expect(store.getSettings().resume).toBe("mine"); // finishes the move
  expect(readdirSync(data("accounts", A, "sessions"))).toEqual(["before", "both", "since"]);
  // A name that exists on both sides is not replaced. The old copy stays behind, and the move
  // still counts as complete.
  expect(readdirSync(data("sessions"))).toEqual(["both"]);
});

test("a postponed move is reserved for its account and loses no edit made meanwhile", async () => {
  open().setSettings({ resume: "mine" });
  let full = true;
  const write = (path: string, text: string) => {
    // Refuses only the device file. The profile is written before it and has to be removed again,
    // or it would override edits that still go to the device file.
    if (full && path.endsWith("settings.json")) throw new Error("ENOSPC");
    mkdirSync(data("accounts", A), { recursive: true });
    writeFileSync(path, text);
  };
  const store = open({ write });
  store.useAccountNamespace(A);
  expect(store.getSettings().resume).toBe("mine");
  full = false;
  // The clock has not moved since the failed retry, so the move is still waiting and this edit
  // lands in the device file.
  store.setSettings({ resume: "edited" });

  const later = open();
  // The index reserves the move for A, so B gets defaults and not "edited".
  later.useAccountNamespace(B);
  expect(later.getSettings().resume).toBe("");
  later.useAccountNamespace(A);
  expect(later.getSettings().resume).toBe("edited");
  // The first store still believes that its move is pending. Its retry finds the device values
  // already blank and must leave A's profile alone.
  await clock.advance(KEY_RETRY_MS);
  expect(store.getSettings().resume).toBe("edited");
  expect(readIndex(data("accounts"))).toEqual({ current: A, migrated: true });
});

test("keeps an account's existing profile and backs up the device's values beside it", () => {
  const first = open();
  first.useAccountNamespace(A);
  first.setSettings({ resume: "the account's" });
  // Without an index, the next sign-in counts as the first again, although A already has a
  // profile.
  rmSync(data("accounts", "index.json"));
  open().setSettings({ resume: "the device's" });
  const store = open();
  store.useAccountNamespace(A);
  expect(store.getSettings().resume).toBe("the account's");
  // The two resumes differ, so the device's values are written to a file named after the profile
  // plus `.before-` and the time.
  expect(readdirSync(data("accounts", A)).some((name) => name.includes(".before-"))).toBe(true);
});

test("while the index cannot be read, nothing of an account is shown or saved", () => {
  open().useAccountNamespace(A);
  open().setSettings({ resume: "mine" });
  const index = readFileSync(data("accounts", "index.json"));
  rmSync(data("accounts", "index.json"));
  // A folder at this path makes the read fail. A missing index would instead count as a fresh
  // start.
  mkdirSync(data("accounts", "index.json"));
  const store = open();
  expect(store.setSettings({ resume: "lost?", moxelSkin: "coral" })).toMatchObject({
    _writeError: "settings-unreadable",
    resume: "",
    moxelSkin: "coral",
  });
  expect([store.useAccountNamespace(A), store.currentAccountDir()]).toEqual([false, null]);
  rmSync(data("accounts", "index.json"), { recursive: true });
  writeFileSync(data("accounts", "index.json"), index);
  // Each switch reads the index anew, so the same store recovers without a restart.
  expect([store.useAccountNamespace(A), store.getSettings().resume]).toEqual([true, "mine"]);
});

// In the second row an unfinished move without `owedTo` is reserved for the current account A. In
// the fourth a finished move drops the reservation. In the last a malformed key becomes null and
// "yes" does not count as true.
test.each([
  { stored: { current: "local", migrated: false }, read: { current: "local", migrated: false } },
  { stored: { current: A, migrated: false }, read: { current: A, migrated: false, owedTo: A } },
  { stored: { current: B, owedTo: A }, read: { current: B, migrated: false, owedTo: A } },
  { stored: { current: A, migrated: true, owedTo: A }, read: { current: A, migrated: true } },
  { stored: { current: "../x", migrated: "yes" }, read: { current: null, migrated: false } },
])("the index $stored reads as $read", ({ stored, read }) => {
  mkdirSync(folder("accounts"));
  writeFileSync(folder("accounts", "index.json"), JSON.stringify(stored));
  expect(readIndex(folder("accounts"))).toEqual(read);
  // Writing back what was read must not change its meaning.
  writeIndex(folder("accounts"), read);
  expect(readIndex(folder("accounts"))).toEqual(read);
});

test("accepts only well-formed folder keys", () => {
  const secret = Buffer.alloc(32, 1);
  expect(keyFor(secret, ada.toUpperCase())).toBe(keyFor(secret, ada));
  // One secret is 31 bytes long instead of 32, and one id lacks its first dash. Neither gives a
  // key.
  expect([keyFor(secret.subarray(1), ada), keyFor(secret, ada.replace("-", ""))]).toEqual([
    null,
    null,
  ]);
  expect(["local", A, "LOCAL", A.toUpperCase(), `${A}a`, ".."].map(validKey)).toEqual([
    true,
    true,
    false,
    false,
    false,
    false,
  ]);
  // Wiping a folder that was never made succeeds, but ".." is refused because it would lead out of
  // the given root.
  expect([wipe(folder(), A), wipe(folder(), "..")]).toEqual([true, false]);
});

test.each([
  ["read-failed:EBUSY", "folder-refused"],
  ["pepper-unavailable", "folder-refused"],
  ["pepper-locked", "pepper-locked"],
] as const)("a vault that answers %s pauses the account as %s", async (reason, paused) => {
  const settings = open();
  // `put` would succeed, so only the failed read can stop the sync.
  const vault = { get: () => ({ ok: false, reason }) as const, put: () => ({ ok: true }) as const };
  const account = createAccountFolder({ vault, settings, accountId: () => ada });
  expect(await account.sync()).toBe(false);
  expect([account.paused(), account.inOwnFolder()]).toEqual([paused, false]);
  account.forget();
  expect(account.paused()).toBeNull();
});

test("names no folder with an unsaved secret or for an account that has signed out", async () => {
  const settings = open();
  const vault = { get: vi.fn<OttervaleVault["get"]>(), put: vi.fn<OttervaleVault["put"]>() };
  vault.get.mockReturnValue({ ok: false, reason: "not-found" });
  vault.put.mockReturnValueOnce({ ok: false, reason: "write-failed:ENOSPC" });
  const account = createAccountFolder({ vault, settings, accountId: () => ada });
  expect([await account.sync(), account.paused()]).toEqual([false, "folder-refused"]);
  vault.put.mockReturnValue({ ok: true });
  expect(await account.sync()).toBe(true);
  // The retry offers the same secret as the failed attempt. The folder key depends on the secret,
  // so a new one would name another folder.
  expect(vault.put.mock.calls[1]).toEqual(vault.put.mock.calls[0]);

  const late = account.sync();
  // Signs out while the sync is still running. Its late result must not put the account back in
  // its folder.
  account.forget();
  expect([await late, account.inOwnFolder()]).toEqual([false, false]);
});
