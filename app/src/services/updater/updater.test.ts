import { generateKeyPairSync, createHash, randomBytes, sign } from "node:crypto";
import { EventEmitter } from "node:events";
import { writeFileSync } from "node:fs";
import { request as httpRequest } from "node:http";
import {
  configureRequestOptions,
  configureRequestUrl,
  HttpExecutor,
  type DownloadOptions,
} from "builder-util-runtime";
import { NsisUpdater } from "electron-updater";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createTestClock, type TestClock } from "#dev/test-kit/clock.ts";
import { testFolder } from "#dev/test-kit/folder.ts";
import { listenOnLoopback, type LoopbackServer } from "#dev/test-kit/loopback-server.ts";
import type { UpdateState } from "#bridge/types/update.ts";
import { deferred } from "#main/shared/async.ts";
import type { NativeUpdater } from "#main/shell/contract.ts";
import { createUpdater, isNewer, WAKE_CHECK_MS } from "./updater.ts";

// Runs the real update framework against a loopback feed. Only its network stack and host app are stubbed.
const INSTALLER = "Ottervale Setup.exe";
const { publicKey, privateKey } = generateKeyPairSync("ed25519");
const HOUR = 3_600_000;

const folder = testFolder();
let clock: TestClock;
let feed: LoopbackServer;
let asked: string[];
/** Maps a file name to the feed's response: bytes, a status, 0 for a lost connection, or a redirect. */
let files: Map<string, Buffer | number | string>;
beforeEach(async () => {
  clock = createTestClock();
  asked = [];
  files = new Map();
  feed = await listenOnLoopback((request, response) => {
    const name = decodeURIComponent(new URL(request.url ?? "", "http://feed").pathname.slice(1));
    asked.push(name);
    const held = files.get(name) ?? 404;
    if (held === 0) response.destroy();
    else if (typeof held === "number") response.writeHead(held).end();
    else if (typeof held === "string") response.writeHead(302, { location: held }).end();
    else response.writeHead(200, { "content-length": held.length }).end(held);
  });
});
afterEach(() => feed.close());

/** Publishes a release: the manifest, the installer and its signature. */
function publish(version: string, given: { payload?: Buffer; signed?: Buffer } = {}): void {
  const { payload = randomBytes(90_000), signed = payload } = given;
  const sha512 = createHash("sha512").update(payload).digest("base64");
  const manifest = { version, files: [{ url: INSTALLER, sha512, size: payload.length }] };
  files.set("latest.yml", Buffer.from(JSON.stringify({ ...manifest, path: INSTALLER, sha512 })));
  files.set(INSTALLER, payload);
  files.set(`${INSTALLER}.sig`, sign(null, signed, privateKey));
}

/** An installed 1.4.0 on Windows, or on a Mac whose own updater is given. */
function installed(mac: NativeUpdater | null = null) {
  writeFileSync(folder("app-update.yml"), "updaterCacheDirName: ottervale\n");
  let quit = (_code: number): void => {};
  const framework = new NsisUpdater(null, {
    version: "1.4.0",
    name: "Ottervale",
    isPackaged: true,
    appUpdateConfigPath: folder("app-update.yml"),
    userDataPath: folder("user"),
    baseCachePath: folder("cache"),
    whenReady: async () => {},
    relaunch() {},
    quit() {},
    onQuit: (handler) => (quit = handler),
  });
  Reflect.set(framework, "httpExecutor", new PlainNetwork());
  Reflect.set(framework, "_testOnlyOptions", { platform: "win32" });
  const install = vi.spyOn(framework, "install").mockReturnValue(true);
  const state = { busy: false };
  const power = new EventEmitter();
  const seen: UpdateState[] = [];
  const updater = createUpdater({
    isBusy: () => state.busy,
    flavour: mac ? "squirrel-mac" : "nsis",
    onState: (it) => void seen.push(it),
    feed: `${feed.origin}/`,
    version: "1.4.0",
    loadFramework: async () => framework,
    nativeUpdater: mac,
    power,
    clock,
    fetch,
    publicKey: publicKey.export({ type: "spki", format: "pem" }).toString(),
  });
  return {
    updater,
    framework,
    state,
    power,
    /** Number of state notifications so far. */
    told: () => seen.length,
    /** The statuses one after another. */
    seen: () => seen.map(({ status }) => status).filter((it, at, all) => it !== all[at - 1]),
    settled: () =>
      vi.waitFor(() => {
        const { status } = updater.state();
        if (status === "checking" || status === "downloading") throw new Error(status);
        return updater.state();
      }),
    /** Whether an ordinary quit runs the installer. */
    installsAtQuit() {
      quit(0);
      return install.mock.calls.length > 0;
    },
  };
}

class PlainNetwork extends HttpExecutor<ReturnType<typeof httpRequest>> {
  createRequest(
    options: Parameters<typeof httpRequest>[1] & object,
    answer: (response: unknown) => void,
  ) {
    return httpRequest(options, answer);
  }
  /** Mirrors the framework's download, including the digest check. */
  download(address: URL, destination: string, options: DownloadOptions): Promise<string> {
    return options.cancellationToken.createPromise((done, fail, onCancel) => {
      const request = { headers: options.headers ?? undefined };
      configureRequestUrl(address, request);
      configureRequestOptions(request);
      const callback = (error: Error | null) => (error ? fail(error) : done(destination));
      const download = { destination, options, onCancel, callback, responseHandler: null };
      this.doDownload(request, download, 0);
    });
  }
}

test("a newer signed build is fetched, checked and installed at the next quit", async () => {
  publish("1.5.0");
  const app = installed();
  await app.updater.check();
  expect(await app.settled()).toMatchObject({ status: "ready", version: "1.5.0", error: null });
  expect(app.seen()).toEqual(["checking", "available", "downloading", "ready"]);
  expect(app.installsAtQuit()).toBe(true);
});

test("a shutdown of the system leaves the installation to the quit after the next start", async () => {
  publish("1.5.0");
  const app = installed();
  await app.updater.check();
  await app.settled();
  app.updater.keepInstaller();
  expect(app.installsAtQuit()).toBe(false);

  const next = installed();
  await next.updater.check();
  expect(await next.settled()).toMatchObject({ status: "ready", version: "1.5.0" });
  expect(next.installsAtQuit()).toBe(true);
  expect(asked.filter((name) => name === INSTALLER)).toHaveLength(1); // it was kept
});

test.each(["1.4.0", "1.3.9", "1.5.0-beta"])(
  "%s is not newer: nothing of it is fetched",
  async (version) => {
    publish(version);
    const app = installed();
    await app.updater.check();
    expect(await app.settled()).toMatchObject({ status: "current" });
    expect(asked).toEqual(["latest.yml"]);
  },
);

const good = randomBytes(90_000);
const changed = Buffer.from(good);
changed[40_000] = (changed[40_000] ?? 0) ^ 1;

test.each([
  {
    wrong: "a byte changed after it was signed",
    arrange: () => publish("1.5.0", { payload: changed, signed: good }),
  },
  { wrong: "no signature", arrange: () => files.set(`${INSTALLER}.sig`, 404) },
  { wrong: "a short signature", arrange: () => files.set(`${INSTALLER}.sig`, Buffer.alloc(63)) },
  { wrong: "a flood", arrange: () => files.set(`${INSTALLER}.sig`, Buffer.alloc(5000)) },
  { wrong: "a redirect", arrange: () => files.set(`${INSTALLER}.sig`, "/elsewhere.sig") },
])("$wrong: never installed, whatever comes later", async ({ arrange }) => {
  publish("1.5.0");
  arrange();
  files.set("elsewhere.sig", sign(null, good, privateKey));
  const app = installed();
  vi.spyOn(console, "warn").mockImplementation(() => {});
  await app.updater.check();
  expect(await app.settled()).toMatchObject({
    status: "error",
    error: "update signature verification failed",
    poisoned: true,
  });
  publish("1.6.0");
  app.updater.setEnabled(false);
  app.updater.setEnabled(true);
  await app.updater.check(true);
  expect(await app.settled()).toMatchObject({ error: "update signature verification failed" });
  expect([app.updater.installNow(), app.installsAtQuit()]).toEqual([false, false]);
});

test.each([
  { wrong: "a feed that is down", answer: 503 },
  { wrong: "a lost connection", answer: 0 },
])("$wrong in place of the signature installs nothing, and is tried again", async ({ answer }) => {
  publish("1.5.0");
  const signature = files.get(`${INSTALLER}.sig`)!;
  files.set(`${INSTALLER}.sig`, answer);
  const app = installed();
  await app.updater.check();
  expect(await app.settled()).toMatchObject({ error: "update download failed", poisoned: false });
  expect([app.updater.installNow(), app.installsAtQuit()]).toEqual([false, false]);
  files.set(`${INSTALLER}.sig`, signature);
  await app.updater.check(true);
  expect(await app.settled()).toMatchObject({ status: "ready", version: "1.5.0" });
});

test("a download that turns out to be an older build is not even checked", async () => {
  publish("1.5.0");
  const app = installed();
  app.framework.prependListener("update-downloaded", (file) =>
    Object.assign(file, { version: "1.3.0" }),
  );
  await app.updater.check();
  expect(await app.settled()).toMatchObject({ status: "current", version: null });
  expect(asked).toEqual(["latest.yml", INSTALLER]);
  expect([app.updater.installNow(), app.installsAtQuit()]).toEqual([false, false]);
});

/** A stub macOS updater that responds to every check with the given event. */
function macUpdater(...answer: [string, Error?]) {
  const events = new EventEmitter();
  return Object.assign(events, { checkForUpdates: vi.fn(() => void events.emit(...answer)) });
}

test.each([
  {
    build: "signed",
    payload: good,
    mac: macUpdater("update-downloaded"),
    handed: 1,
    is: { status: "ready" },
  },
  {
    build: "changed",
    payload: changed,
    mac: macUpdater("update-downloaded"),
    handed: 0,
    is: { poisoned: true },
  },
  {
    build: "signed, for a full disk",
    payload: good,
    mac: macUpdater("error", new Error("No space left on device")),
    handed: 1,
    is: { status: "error", detail: expect.stringContaining("free space"), poisoned: false },
  },
])("macOS is handed a build that is $build $handed times", async ({ payload, mac, handed, is }) => {
  publish("1.5.0", { payload, signed: good });
  const app = installed(mac);
  await app.updater.check();
  expect(await app.settled()).toMatchObject(is);
  expect(mac.checkForUpdates).toHaveBeenCalledTimes(handed);
});

test("a check that completes during quit starts nothing", async () => {
  publish("1.5.0");
  const app = installed();
  const checked = app.updater.check();
  app.updater.stop();
  expect((await checked).status).not.toBe("downloading");
  expect(clock.waiting).toBe(0);
});

test("a file that is not what the manifest promised is a failed download, and may be tried again", async () => {
  publish("1.5.0");
  files.set(INSTALLER, changed);
  const app = installed();
  await app.updater.check();
  expect(await app.settled()).toMatchObject({ error: "update download failed", poisoned: false });
  publish("1.5.0");
  await app.updater.check(true);
  expect(await app.settled()).toMatchObject({ status: "ready" });
});

test("checks continue after the timer fired during a download that then failed", async () => {
  publish("1.5.0");
  const app = installed();
  const download = deferred<string[]>();
  vi.spyOn(app.framework, "downloadUpdate").mockReturnValueOnce(download.promise);
  await app.updater.check();
  await clock.advance(6 * HOUR);
  download.reject(new Error("connection lost"));
  expect(await app.settled()).toMatchObject({ error: "update download failed" });
  await clock.advance(6 * HOUR);
  expect(await app.settled()).toMatchObject({ status: "ready" });
});

test("a download goes on until the framework has ended it, which starts no other before", async () => {
  publish("1.5.0");
  const app = installed();
  const download = deferred<string[]>();
  vi.spyOn(app.framework, "downloadUpdate").mockReturnValueOnce(download.promise);
  await app.updater.check();
  const file = { version: "1.3.0", files: [], path: "", sha512: "", releaseDate: "" };
  app.framework.emit("update-downloaded", { ...file, downloadedFile: INSTALLER });
  expect(app.updater.state().status).toBe("downloading");
  download.resolve([]);
  expect(await app.settled()).toMatchObject({ status: "current" });
});

test("a quit during a second download installs nothing", async () => {
  publish("1.5.0");
  const app = installed();
  await app.updater.check();
  await app.settled();
  publish("1.6.0");
  vi.spyOn(app.framework, "downloadUpdate").mockReturnValueOnce(deferred<string[]>().promise);
  expect(await app.updater.check(true)).toMatchObject({ status: "downloading" });
  expect(app.installsAtQuit()).toBe(false);
});

test("postpones the download until the app is idle", async () => {
  publish("1.5.0");
  const app = installed();
  app.state.busy = true;
  await app.updater.check();
  expect((await app.updater.download()).status).toBe("available");
  await clock.advance(5 * 60_000);
  expect(asked).toEqual(["latest.yml"]);
  app.state.busy = false;
  await clock.advance(60_000);
  expect(await app.settled()).toMatchObject({ status: "ready" });
  app.state.busy = true;
  expect(app.updater.installNow()).toBe(false);
});

test("installs nothing once switched off, whether downloading or ready", async () => {
  publish("1.5.0");
  const app = installed();
  await app.updater.check();
  await app.settled();
  app.updater.setEnabled(false);
  expect(app.installsAtQuit()).toBe(false);
  expect(await app.updater.check(true)).toMatchObject({ status: "disabled" });

  app.updater.setEnabled(true);
  await app.updater.check(true);
  expect(app.updater.state().status).toBe("downloading");
  app.updater.setEnabled(false);
  const told = app.told();
  await vi.waitFor(() => expect(app.told()).toBeGreaterThan(told)); // once the signature is checked
  expect(app.updater.state().status).toBe("disabled");
  expect(app.installsAtQuit()).toBe(false);
});

test("reports failed checks with fixed texts and retries every six hours", async () => {
  const app = installed();
  await app.updater.check();
  expect(app.updater.state()).toMatchObject({ status: "error", error: "no update published" });
  files.set("latest.yml", 500);
  await clock.advance(6 * HOUR);
  expect(await app.settled()).toMatchObject({ error: "update check failed" });
  const before = asked.length;
  await app.updater.check();
  expect(asked).toHaveLength(before);
});

test("an app that started with updates off looks for them once they are switched on", async () => {
  publish("1.5.0");
  const app = installed();
  app.updater.setEnabled(false);
  expect(await app.updater.check()).toMatchObject({ status: "disabled" });
  app.updater.setEnabled(true);
  await clock.advance(6 * HOUR);
  expect(await app.settled()).toMatchObject({ status: "ready", version: "1.5.0" });
});

test("checks after a long sleep, once the network has had time to return", async () => {
  const app = installed();
  publish("1.4.0");
  await app.updater.check();
  vi.spyOn(clock, "now").mockReturnValue(clock.now() + 8 * HOUR); // timers stood still meanwhile
  files.set("latest.yml", 503);
  app.power.emit("resume");
  await clock.advance(WAKE_CHECK_MS - 1);
  publish("1.5.0");
  await clock.advance(1);
  expect(await app.settled()).toMatchObject({ status: "ready", version: "1.5.0" });
});

test("checks once when the gateway requires a newer build", async () => {
  publish("1.4.0");
  const app = installed();
  expect(app.updater.markRequired("2.0")).toMatchObject({ required: { minClient: null } });
  await app.settled();
  app.updater.markRequired("2.0.0");
  await app.settled();
  expect(asked).toEqual(["latest.yml"]);
  expect(app.updater.state()).toMatchObject({
    status: "current",
    required: { minClient: "2.0.0" },
  });
});

test.each([
  ["1.10.0", true],
  ["1.4.1", true],
  ["1.4", false],
  ["0.9.9", false],
  [undefined, false],
])("%s is newer than 1.4.0: %s", (offered, newer) => {
  expect(isNewer(offered, "1.4.0")).toBe(newer);
});
