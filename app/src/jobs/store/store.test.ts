/*
 * Runs the stores and the launch sweeps on real files in a test folder and looks at what is left
 * on disk, not only at what the calls return. A toy seal takes the place of the system's, and its
 * availability can be switched while a store is in use. The account tests build all stores at once
 * around one variable, so that signing in changes the folder under stores that already exist. Age
 * is tested by setting file times back, which has to happen before the call that prunes or sweeps.
 */
import { mkdirSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { describe, expect, test } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import type { SecureStore } from "#main/shell/contract.ts";
import { createFileStore } from "./file-store.ts";
import { createJobStores } from "./index.ts";
import { pruneEditingCaches, sweepListenTemp } from "./sweeps.ts";

const folder = testFolder();
const DAY_MS = 24 * 60 * 60 * 1000;
const now = () => Date.now();

/** Seals by turning the text around. */
function createStore(isAvailable = () => true): SecureStore {
  // Turning twice gives the text back, so one function both seals and opens. "Boats" lands in the
  // file as "staoB", which is why a search for the title finds nothing.
  const turned = (text: string) => text.split("").toReversed().join("");
  return {
    isEncryptionAvailable: isAvailable,
    encryptString: (text: string) => Buffer.from(turned(text)),
    decryptString: (bytes: Buffer) => turned(bytes.toString()),
  } as SecureStore;
}

/**
 * Sets both times of the file, though the stores and sweeps read only the time of the last change.
 */
function aged(path: string, days: number): void {
  const time = new Date(now() - days * DAY_MS);
  utimesSync(path, time, time);
}

describe("a record", () => {
  test("is one sealed file that only its owner may read", async () => {
    const store = createFileStore(folder("s"), { secureStore: createStore(), now });
    await store.save("job-1", { title: "Boats" });
    expect(readdirSync(folder("s"))).toEqual(["job-1.enc"]);
    expect(readFileSync(folder("s/job-1.enc"), "utf8")).not.toContain("Boats");
    // The mask drops the file type from the mode and keeps the permission bits.
    expect(statSync(folder("s/job-1.enc")).mode & 0o777).toBe(0o600);
    expect(await store.load("job-1")).toEqual({ title: "Boats" });
  });

  test("of an earlier build is sealed when it is read", async () => {
    let canSeal = false;
    // The seal asks the variable at each call, so the same store sees it change.
    const store = createFileStore(folder(), { secureStore: createStore(() => canSeal), now });
    writeFileSync(folder("a.json"), '{"old":1}');
    expect(await store.load("a")).toEqual({ old: 1 });
    // Without a seal the plain record is still returned, but its file has to stay, as nothing has
    // replaced it.
    expect(readdirSync(folder())).toEqual(["a.json"]);
    await expect(store.save("b", {})).rejects.toThrow("cannot seal");
    canSeal = true;
    // This read writes a.enc first and then removes a.json.
    expect(await store.load("a")).toEqual({ old: 1 });
    expect(readdirSync(folder())).toEqual(["a.enc"]);
    canSeal = false;
    writeFileSync(folder("a.json"), '{"old":0}');
    // With both files there and no seal, load gives null and not { old: 0 }, since the plain file
    // may be the older one.
    expect(await store.load("a")).toBeNull();
    expect(readdirSync(folder()).toSorted()).toEqual(["a.enc", "a.json"]); // it may open later
  });

  test("that is damaged is set aside, and can be written again", async () => {
    // The fixed clock makes the name of the damaged file predictable: it ends in 7.
    const store = createFileStore(folder(), { secureStore: createStore(), now: () => 7 });
    writeFileSync(folder("a.enc"), "garbage");
    expect(await store.load("a")).toBeNull();
    await store.save("a", { v: 1 });
    expect(readdirSync(folder()).toSorted()).toEqual(["a.enc", "a.enc.corrupt-7"]);
    // The damaged file shares the id, but its longer name doesn't count as a record.
    expect(await store.list()).toEqual(["a"]);
  });

  // The long id is one character over the limit of 64.
  test.each(["a/b", "..", "x".repeat(65), ""])("never has the id %j", async (id) => {
    const store = createFileStore(folder("s"), { secureStore: createStore(), now });
    await expect(store.save(id, {})).rejects.toThrow("bad job id");
    await expect(store.load(id)).rejects.toThrow("bad job id");
    // The text alone fills the 8 MiB, and the JSON around it adds 11 bytes, which puts it over the
    // limit.
    await expect(store.save("a", { text: "x".repeat(8 * 1024 * 1024) })).rejects.toThrow(
      "too large",
    );
  });

  test("goes when it was not touched for 30 days", async () => {
    const options = { secureStore: createStore(), now };
    const store = createFileStore(folder(), { ...options, maxAgeMs: 30 * DAY_MS });
    for (const id of ["old", "new"]) await store.save(id, {});
    // As old as the record that goes, but its name is not one that the store writes, so prune must
    // leave it.
    writeFileSync(folder("other.txt"), "");
    for (const name of ["old.enc", "other.txt"]) aged(folder(name), 31);
    aged(folder("new.enc"), 29);
    // A store prunes once, at its first list. The files are therefore aged after the saves and
    // before this call.
    expect(await store.list()).toEqual(["new"]);
    expect(readdirSync(folder()).toSorted()).toEqual(["new.enc", "other.txt"]);
  });
});

describe("accounts", () => {
  function stores() {
    let account: string | null = null;
    const made = createJobStores({
      userData: folder(),
      secureStore: createStore(),
      accountDir: () => account,
      movesLegacyStyles: () => account !== null,
      now,
    });
    const signIn = (name: string | null) => (account = name && folder("accounts", name));
    return { ...made, signIn };
  }

  test("take over the shared styles once, and never see each other's", async () => {
    const { styles, signIn } = stores();
    // Nobody is signed in yet, so this lands in the shared folder.
    await styles.save("s1", { name: "shared" });
    signIn("ada");
    // The list itself moves the file into the account's folder before it reads the names there.
    expect(await styles.list()).toEqual(["s1"]);
    signIn("bob");
    expect(await styles.list()).toEqual([]);
    // The shared styles folder is removed once its last style has moved.
    expect(readdirSync(folder("jobs"))).toEqual([]);
  });

  test("keep their runs where they were made", async () => {
    const { runs, signIn } = stores();
    await runs.save("r0", {});
    // While signed out, the shared folder is the one in use, so its runs are not pending.
    expect(runs.legacyPending()).toBe(false);
    signIn("ada");
    expect([await runs.list(), runs.legacyPending()]).toEqual([[], true]);
    // Holds the first account's own store. The save below goes there although another account has
    // signed in by then.
    const home = runs.here();
    signIn("bob");
    await home.save("r1", {});
    expect(await runs.list()).toEqual([]);
  });

  const timeline = { spec: {}, revision: 1 };
  test("keep the last 20 versions of an edit", async () => {
    const { versions, signIn } = stores();
    await expect(versions.save("job-1", 1, timeline)).rejects.toThrow("no account folder");
    signIn("ada");
    for (let n = 1; n <= 21; n++) await versions.save("job-1", n, timeline);
    await versions.save("job-2", 5, timeline);
    // Saving version 21 removed version 1. The ids sort as text, with v10 before v2, so this also
    // proves the order by number.
    expect((await versions.list("job-1")).slice(0, 2)).toEqual([2, 3]);
    expect(await versions.jobs()).toEqual(["job-1", "job-2"]);
    expect(await versions.load("job-1", 3)).toEqual(timeline);
    await expect(versions.save("job-1", 1, { spec: {}, state: "sealed" })).rejects.toThrow(
      "a version is a timeline",
    );
    // With "-v1" the id has 62 characters and would pass as a file name, but the job's part may
    // have only 58.
    await expect(versions.save("x".repeat(59), 1, timeline)).rejects.toThrow("bad version");

    mkdirSync(folder("accounts/bob/jobs/versions"), { recursive: true });
    // The toy seal opens the copy for either account, so only the account name inside the record
    // can turn it down.
    writeFileSync(
      folder("accounts/bob/jobs/versions/job-1-v3.enc"),
      readFileSync(folder("accounts/ada/jobs/versions/job-1-v3.enc")),
    );
    signIn("bob");
    expect(await versions.load("job-1", 3)).toBeNull();
    signIn("ada");
    expect(await versions.remove("job-1")).toBe(20);
  });
});

test("a launch removes what earlier ones left", () => {
  // ZZ is not hexadecimal, so the third file stays, however old it is.
  for (const name of ["ot-listen-0a1b.wav", "ot-listen-ff.m4a", "ot-listen-ZZ.wav"]) {
    writeFileSync(folder(name), "");
    aged(folder(name), 1);
  }
  writeFileSync(folder("ot-listen-ee.wav"), ""); // another copy of the app is listening
  expect(sweepListenTemp(folder(), now())).toHaveLength(2);
  for (const [story, days] of [
    ["used", 1],
    ["left", 31],
  ] as const) {
    mkdirSync(folder("editing/story", story), { recursive: true });
    writeFileSync(folder("editing/story", story, "clip"), "");
    aged(folder("editing/story", story, "clip"), days);
    // The folder is aged last, because writing the clip renews the folder's time. "used" then
    // shows that one recent file keeps a folder of 40 days.
    aged(folder("editing/story", story), 40);
  }
  expect(pruneEditingCaches({ userData: folder(), now: now() })).toEqual([
    folder("editing/story/left"),
  ]);
  // An empty userData must end early, or the cache paths would be relative to the working
  // directory.
  expect([
    pruneEditingCaches({ userData: "", now: now() }),
    sweepListenTemp(folder("none"), now()),
  ]).toEqual([[], []]);
});
