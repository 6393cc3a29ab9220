/*
 * Tests preference sync between simulated computers and a gateway started for each test. A user's
 * edit is saved through the live settings, noted by the sync and uploaded after a wait or by
 * `flush`. A pull brings the account's values back through the same save path. Baseline files on
 * disk let a later launch tell a local change from a value that was lost. Calling `computer` again
 * with the same name reuses its files, which acts as a quit and restart without a sign-out.
 */
import { existsSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type Gateway, startGateway } from "#dev/gateway/server.ts";
import { type SignedIn, signedIn } from "#dev/gateway/signed-in.ts";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { whileUnreadable } from "#dev/test-kit/unreadable.ts";
import { testSettingsDeps } from "#dev/test-kit/settings.ts";
import { deferred } from "#main/shared/async.ts";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import { ACCOUNT_SCOPED_KEYS, PROFILE_FILE } from "./account-part.ts";
import { createCloudPrefs, projectCloudPrefs } from "./cloud-prefs.ts";
import { createLiveSettings } from "./ipc/live-effects.ts";
import {
  createPrefsBaseline,
  dropBaseline,
  dropLostBaseline,
  FILE_NAME,
  SYNCED_MARK,
} from "./prefs-baseline.ts";
import { SETTINGS_FILE } from "./namespaces.ts";
import { createSettingsStore } from "./store.ts";
import type { SettingsPatch } from "./types.ts";

const folder = testFolder();
let clock: TestClock;
let gateway: Gateway;
let ada: SignedIn;
let bob: SignedIn;
beforeEach(async () => {
  clock = createTestClock();
  gateway = await startGateway({ clock, paceMs: 0 });
  [ada, bob] = [await signedIn(gateway), await signedIn(gateway, "bob@ottervale.example")];
});
afterEach(() => gateway.close());

/** Ada's preferences at the gateway. */
const held = () => gateway.accounts.accountOf("ada@ottervale.example").preferences;

/** Simulates a launch on one computer. The same name reuses its data folder. */
function computer(
  name: string,
  {
    machineId = () => name,
    write = writeFileAtomicSync,
    remove,
  }: {
    machineId?: () => string | null;
    write?: (path: string, text: string) => void;
    remove?: ((file: string) => void) | undefined;
  } = {},
) {
  const deps = testSettingsDeps(folder(name), {
    readMachineId: machineId,
    hostname: () => `${name}.local`,
    clock,
    write,
    // A baseline is dropped together with the file it describes. `remove` lets a test make that
    // deletion fail.
    onSetAside: (file) => dropBaseline(file, remove),
    onRemoved: (file) => dropBaseline(file, remove),
  });
  // Runs before the store can write a new settings file, which would hide that the old one was
  // lost.
  dropLostBaseline(join(deps.userData, SETTINGS_FILE));
  const settings = createSettingsStore(deps);
  const live = createLiveSettings(settings);
  let who: SignedIn | null = null;
  const inAccount = (file: string) => join(settings.currentAccountDir() ?? "", file);
  const accountScoped = (key: string) => ACCOUNT_SCOPED_KEYS.some((it) => it === key);
  const prefs = createCloudPrefs({
    client: () => who?.client ?? null,
    signedIn: () => who !== null,
    read() {
      const read = settings.getSettings();
      // While the key is pending, the settings just read are placeholders. Null keeps the sync
      // from treating them as the user's values.
      return settings.keyPending() ? null : read;
    },
    adopt(clean) {
      // Saved as "account", so the listener below does not note the value as a user's change and
      // queue it for upload again.
      const { _writeError } = live.save(clean, "account");
      // Turns a failed save into a failed pull, which the full-disk test sees as `adopt_failed`.
      if (_writeError) throw new Error(_writeError);
    },
    wasSynced: () => existsSync(inAccount(SYNCED_MARK)),
    markSynced: () => writeFileAtomicSync(inAccount(SYNCED_MARK), ""),
    baseline: createPrefsBaseline({
      deviceFile: () => join(deps.userData, FILE_NAME),
      accountFile: () => (who ? inAccount(FILE_NAME) : null),
      accountScoped,
      account: () => who?.accountId ?? null,
    }),
    accountScoped,
    clock,
  });
  live.onSaved(({ changed, from }) => from === "user" && prefs.noteChange(changed));
  return {
    prefs,
    settings,
    userData: deps.userData,
    profile: () => inAccount(PROFILE_FILE),
    user: (patch: SettingsPatch) => void live.save(patch, "user"),
    async signIn(next: SignedIn = ada) {
      // Clears the previous account's sync state first. The account and its folder must then be
      // set before the pull, which uses both.
      prefs.reset();
      who = next;
      settings.useAccountNamespace(next.accountId.replaceAll("-", ""));
      // The path depends on the namespace chosen just above, so this check cannot come earlier.
      dropLostBaseline(inAccount(PROFILE_FILE));
      return prefs.pull();
    },
    async signOut() {
      // The upload needs the client, so `who` is cleared only after it has ended or timed out.
      await prefs.signOut();
      who = null;
      settings.useAccountNamespace("local");
    },
  };
}

test("syncs the listed preferences between computers, and nothing else", async () => {
  const home = computer("home");
  await home.signIn();
  home.user({ moxelSkin: "coral", cua: { enabled: false }, knowledgeDir: "" });
  home.user({ account: { firstName: "Ada", email: "ada@ottervale.example" } });
  home.user({ moxelSkin: "purple" });
  // Uploads wait, so nothing has been sent yet. The two skin picks then go out as one, with only
  // "purple".
  expect(held()).toEqual({});
  await clock.advance(1_500);
  await vi.waitFor(() => expect(home.prefs.pending()).toEqual([]));
  // `cua`, `knowledgeDir` and the email address stay on the computer.
  expect(held()).toEqual({ moxelSkin: "purple", account: { firstName: "Ada" } });

  const work = computer("work");
  expect(await work.signIn()).toMatchObject({ ok: true, adopted: ["account", "moxelSkin"] });
  expect(work.settings.getSettings()).toMatchObject({
    moxelSkin: "purple",
    account: { firstName: "Ada" },
    cua: { enabled: true },
  });
  // Adopted values must not come back as local changes.
  expect(work.prefs.pending()).toEqual([]);
});

test("a local change survives a quit and wins over the account's older value", async () => {
  const first = computer("home");
  await first.signIn();
  first.user({ moxelSkin: "coral" });
  await first.prefs.flush();
  first.user({ moxelSkin: "white" }); // The app quits before uploading this.

  const again = computer("home");
  // "coral" was the last uploaded value and "white" is on disk. That difference marks a local
  // change, so the pull keeps it.
  expect(await again.signIn()).toMatchObject({ kept: ["moxelSkin"] });
  await again.prefs.flush();
  expect(held()).toMatchObject({ moxelSkin: "white" });
});

test("a device change is uploaded only to the last account; another account keeps its own values", async () => {
  const home = computer("home");
  await home.signIn();
  home.user({ moxelSkin: "coral" });
  await home.signOut();
  // Changed with nobody signed in, after Ada. It may go to Ada's account later, but not to Bob's.
  home.user({ moxelSkin: "yellow", userName: "nobody's" });

  const bobs = computer("bobs");
  await bobs.signIn(bob);
  bobs.user({ moxelSkin: "purple" });
  await bobs.prefs.flush();

  // Bob's "purple" replaces "yellow", because the last account on this computer was Ada's.
  expect(await home.signIn(bob)).toMatchObject({ adopted: ["moxelSkin"] });
  expect(home.settings.getSettings()).toMatchObject({ moxelSkin: "purple", userName: "" });
  await home.signOut();
  home.user({ moxelSkin: "white" });
  await home.signIn(ada);
  // Bob was the last account this time, so "white" is not a change of Ada's and her "coral"
  // returns.
  expect(home.settings.getSettings().moxelSkin).toBe("coral");
});

/**
 * Two values live in the account's profile and one in the device file, so harm to either file
 * loses something.
 */
const FULL = { userName: "Ada L.", resume: "Mathematics", moxelSkin: "coral" } as const;

test.each([
  { lost: "the profile is gone", harm: "profile", how: "remove" },
  { lost: "the profile is broken", harm: "profile", how: "break" },
  { lost: "the settings are gone", harm: "settings", how: "remove" },
  { lost: "the settings are broken", harm: "settings", how: "break" },
])("$lost: the account's values come back and are never blanked", async ({ harm, how }) => {
  const home = computer("home");
  await home.signIn();
  home.user(FULL);
  await home.prefs.flush();
  const file = harm === "profile" ? home.profile() : join(home.userData, SETTINGS_FILE);
  if (how === "remove") rmSync(file);
  else writeFileSync(file, "{ half");

  const again = computer("home");
  // Lets the store meet the harmed device file before any account is signed in.
  again.settings.getSettings();
  await again.signIn();
  await again.prefs.flush();
  expect(again.settings.getSettings()).toMatchObject(FULL);
  // An exact match: no default value was uploaded in place of a lost one.
  expect(held()).toEqual(FULL);
});

const heldOpen = () => {
  throw new Error("EBUSY");
};
test.each([
  { baseline: "removable", remove: undefined },
  { baseline: "held open by another program", remove: heldOpen },
])("files removed while the app runs do not blank the account: baseline $baseline", async (it) => {
  const home = computer("home", it);
  await home.signIn();
  home.user(FULL);
  await home.prefs.flush();
  rmSync(home.profile());
  rmSync(join(home.userData, SETTINGS_FILE));
  // One value for each removed file, so both are written anew without the name, resume and skin.
  // Against the old baseline, those gaps would look like the user's own deletions.
  home.user({ smart: true, knowledgeDir: "/notes" });

  const again = computer("home");
  await again.signIn();
  await again.prefs.flush();
  expect(held()).toEqual(FULL);
  expect(again.settings.getSettings()).toMatchObject(FULL);

  again.user({ moxelSkin: "purple" });
  const third = computer("home");
  await third.signIn();
  // The unsent "purple" outlives a restart, so change tracking works again after the loss.
  expect(third.settings.getSettings().moxelSkin).toBe("purple");
});

test("neither uploads nor saves placeholder values while the machine key is unavailable", async () => {
  const home = computer("home");
  await home.signIn();
  home.user(FULL);
  await home.prefs.flush();
  // Read through a callback, so the id can return later without a new launch.
  let id: string | null = null;
  const locked = computer("home", { machineId: () => id });
  expect(await locked.signIn()).toMatchObject({ ok: false, error: "settings_unreadable" });
  locked.user({ moxelSize: "large" });
  await locked.prefs.flush();
  expect(held()).toEqual(FULL);
  id = "home";
  // Long enough for the waiting retries to come due once the id is back.
  await clock.advance(10 * 60_000);
  await vi.waitFor(() => expect(locked.settings.getSettings()).toMatchObject(FULL));
});

test("drops a response for an account that has signed out", async () => {
  const home = computer("home");
  await home.signIn(bob);
  home.user({ moxelSkin: "purple" });
  await home.prefs.flush();
  await home.signOut();
  gateway.faults.arrange({ route: "/v1/me/preferences", delayMs: 60 });
  // Not awaited: the delayed answer must arrive after the sign-out. It carries "purple", which
  // would otherwise overwrite "white".
  const late = home.signIn(bob);
  await home.signOut();
  home.user({ moxelSkin: "white" });
  expect(await late).toMatchObject({ ok: false });
  expect(home.settings.getSettings().moxelSkin).toBe("white");
});

test("a slow read does not undo a change uploaded meanwhile", async () => {
  const home = computer("home");
  await home.signIn();
  home.user({ moxelSkin: "coral" });
  await home.prefs.flush();
  const slow = deferred<unknown>();
  // A copy, so the next upload cannot alter what the slow answer will deliver.
  const older = structuredClone(held());
  vi.spyOn(ada.client, "get").mockReturnValueOnce(slow.promise);
  const pulled = home.prefs.pull();
  home.user({ moxelSkin: "white" });
  await home.prefs.flush();
  slow.resolve(older);
  // The answer still says "coral", but "white" was uploaded after the read began, so nothing is
  // adopted.
  expect(await pulled).toEqual({ ok: true, adopted: [] });
  expect(home.settings.getSettings().moxelSkin).toBe("white");
});

test("uploads nothing before the first read, which is retried after 5, 30 and 120 seconds", async () => {
  const home = computer("home");
  // Three refusals use up the sign-in's read and the retries after 5 and 30 seconds. The retry
  // after 120 seconds succeeds.
  gateway.faults.arrange({ route: "/v1/me/preferences", refuse: "rate_limited", times: 3 });
  await home.signIn();
  home.user({ moxelSkin: "coral", userName: "typed too early" });
  expect(await home.prefs.flush()).toMatchObject({ ok: false, error: "not_synced" });
  const pull = vi.spyOn(ada.client, "get");
  for (const seconds of [5, 30, 120]) {
    const before = pull.mock.calls.length;
    // Stops one millisecond short to prove that the retry does not come early.
    await clock.advance(seconds * 1000 - 1);
    expect(pull).toHaveBeenCalledTimes(before);
    await clock.advance(1);
    expect(pull).toHaveBeenCalledTimes(before + 1);
    // The answer arrives in real time, not on the test clock. It must be handled before the next
    // wait can begin.
    await Promise.allSettled([pull.mock.results.at(-1)?.value]);
    await new Promise((done) => setImmediate(done));
  }
  await home.prefs.flush();
  expect(held()).toEqual({ moxelSkin: "coral", userName: "typed too early" });
});

test("after a full disk, reads the values again before uploading anything", async () => {
  const before = computer("before");
  await before.signIn();
  before.user({ moxelSkin: "coral" });
  await before.prefs.flush();
  let full = true;
  const home = computer("home", {
    write(path, text) {
      if (full) throw new Error("ENOSPC");
      writeFileAtomicSync(path, text);
    },
  });
  expect(await home.signIn()).toMatchObject({ error: "adopt_failed" });
  full = false;
  home.user({ markHold: false });
  // The pull could not save its values, so it does not count as a first read and uploads stay
  // blocked.
  expect(await home.prefs.flush()).toMatchObject({ error: "not_synced" });
  await clock.advance(5_000);
  await vi.waitFor(() => expect(home.settings.getSettings().moxelSkin).toBe("coral"));
  await home.prefs.flush();
  expect(held()).toEqual({ moxelSkin: "coral", markHold: false });
});

test("uploads a change made during an upload next, and never an unsendable text", async () => {
  const home = computer("home");
  await home.signIn();
  // The resume ends in half of a surrogate pair, which is not valid Unicode text. It is left out
  // of the upload without holding back the skin.
  home.user({ moxelSkin: "coral", resume: "half \ud83d" });
  gateway.faults.arrange({ route: "/v1/me/preferences", delayMs: 30 });
  const upload = home.prefs.flush();
  home.user({ moxelSkin: "white" });
  expect(await upload).toEqual({ ok: true, sent: ["moxelSkin"] });
  // The finished upload carried "coral", so it must not clear the newer "white" from the queue.
  expect(home.prefs.pending()).toEqual(["moxelSkin"]);
  await home.prefs.flush();
  expect(held()).toEqual({ moxelSkin: "white" });

  // The account's text does not replace it either.
  await ada.client.send("/v1/me/preferences", {
    method: "PATCH",
    json: () => ({ preferences: { resume: "older" } }),
  });
  await home.prefs.pull();
  expect(home.settings.getSettings().resume).toBe("half \ud83d");
});

test("a sign-out waits two seconds for its upload and no longer; the pick is kept", async () => {
  const home = computer("home");
  await home.signIn();
  home.user({ moxelSkin: "coral" });
  gateway.faults.arrange({ route: "/v1/me/preferences", delayMs: 100, refuse: "internal" });
  const out = home.prefs.signOut();
  // The test clock passes two seconds long before the answer, which is delayed by 100 real
  // milliseconds, so the timeout wins.
  await clock.advance(2_000);
  expect(await out).toMatchObject({ ok: false, error: "timeout" });
  expect(home.prefs.pending()).toEqual([]);
  // Only the sync has signed out here, not the computer, so the same account can pull again. The
  // queue is empty, yet the pick is still recognised as local.
  expect(await home.prefs.pull()).toMatchObject({ kept: ["moxelSkin"] });
});

// An account that holds only an email address is omitted entirely. A text with a null character is
// dropped while its neighbour `resume` is sent, and a list yields nothing.
test.each([
  { settings: { account: { email: "a@b", role: "x" } }, sent: { account: { role: "x" } } },
  { settings: { account: { email: "a@b" }, provider: "mock", apiKeys: { a: "b" } }, sent: {} },
  { settings: { talk: "on", userName: "a\u0000b", resume: "r" }, sent: { resume: "r" } },
  { settings: ["userName"], sent: {} },
])("projects $settings to $sent", ({ settings, sent }) => {
  expect(projectCloudPrefs(settings)).toEqual(sent);
});

test("a local change survives a failed read of the baseline, during a pull or another change", async () => {
  const first = computer("home");
  await first.signIn();
  first.user({ moxelSkin: "coral" });
  await first.prefs.flush();
  first.user({ moxelSkin: "purple" });
  first.prefs.reset(); // quits before the upload

  const next = computer("home");
  // "purple" is not uploaded yet. If the unreadable baseline were taken for an empty one, or
  // rewritten by the second edit, that change could be lost.
  await whileUnreadable(join(next.userData, FILE_NAME), async () => {
    await next.signIn();
    next.user({ moxelSize: "large" });
  });
  // The baseline can be read again, so this pull sees both edits as local and the flush sends
  // them.
  await next.prefs.pull();
  await next.prefs.flush();
  expect(held()).toMatchObject({ moxelSkin: "purple", moxelSize: "large" });
});
