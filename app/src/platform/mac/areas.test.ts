import {
  chmodSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from "node:fs";
import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { type PlatformIo, systemIo } from "../io.ts";
import type { StatedFile, VideoArea } from "../types.ts";
import { createApps } from "./apps.ts";
import { createAwayFiles } from "./away-files.ts";
import { findApp } from "./find-app.ts";
import { openArgs } from "./input.ts";
import { createOverlay } from "./overlay.ts";
import { createScreen } from "./screen.ts";
import { secureHolderPid } from "./secure-holder.ts";
import { createSound } from "./sound.ts";
import { createStartAtLogin } from "./start-at-login.ts";
import { createStorage } from "./storage.ts";
import { createVideo } from "./video.ts";

const folder = testFolder();

// ---- input ----------------------------------------------------------------------------------------------------------

test.each([
  {
    said: "the second user is on the console, and a brace in a name ends nothing",
    users: `({"kCGSSessionUserNameKey"="Bo","kCGSSessionSecureInputPID"=7},{"kCGSSessionOnConsoleKey"=Yes,"kCGSessionLongUserNameKey"="A}d)\\"a","kCGSSessionSecureInputPID"=512})`,
    pid: 512,
  },
  {
    said: "nobody holds it",
    users: `({"kCGSSessionOnConsoleKey"=Yes,"kCGSSessionSecureInputPID"=0})`,
    pid: null,
  },
  {
    said: "the holder stands behind the list",
    users: `() "x" = ({"kCGSSessionOnConsoleKey"=Yes,"kCGSSessionSecureInputPID"=9})`,
    pid: null,
  },
])("who holds secure entry: $said", ({ users, pid }) => {
  expect(secureHolderPid(`+-o Root\n  "IOConsoleUsers" = ${users}\n`)).toBe(pid);
});

test.each([
  [{ url: "https://example.org" }, ["https://example.org/"]],
  [{ url: "https://example.org", app: "Safari" }, ["-a", "Safari", "https://example.org/"]],
  [{ app: "-n" }, null],
  [{ url: "file:///etc/passwd" }, null],
  [{ pane: "privacy" }, null],
  [
    { pane: "sound", app: "Mail" },
    ["x-apple.systempreferences:com.apple.Sound-Settings.extension"],
  ],
])("%j is opened with %j", (target, args) => {
  expect(openArgs(target)).toEqual(args);
});

// ---- screen and overlay ---------------------------------------------------------------------------------------------

test("displays keep their order and whole numbers, and an invalid one is omitted", () => {
  const display = (id: number, x: number, scaleFactor: number, width = 10) =>
    Object.assign({ id, scaleFactor, bounds: { x, y: 0, width, height: 8 } });
  const many = Array.from({ length: 18 }, (_, i) => display(i + 10, 0, 2));
  const screen = Object.assign({
    getAllDisplays: () => [
      display(1, -5, 1.5),
      display(2, 0, 2, 0),
      display(3, 1.5, 2),
      display(2 ** 60, 0, 2),
      display(4, 7, 9),
      ...many,
    ],
  });
  const map = createScreen(systemIo({ shell: () => ({ screen }) })).displayMap() ?? [];
  expect(map[0]).toEqual({
    id: 1,
    dip: { x: -5, y: 0, width: 10, height: 8 },
    px: { x: -7, y: 0, width: 15, height: 12 },
    scale: 1.5,
  });
  expect(map[1]).toMatchObject({ id: 4, px: { x: 7 }, scale: 1 });
  expect(map).toHaveLength(16);
  expect(createScreen(systemIo()).displayMap()).toEqual([]);
});

test.each([
  ["as large as the display", { x: 0, y: 0, w: 1440, h: 900 }, true],
  ["a point off", { x: 1, y: 0, width: 1440, height: 899 }, true],
  ["below the menu bar", { x: 0, y: 25, w: 1440, h: 875 }, false],
  ["without a width", { x: 0, y: 0, w: 0, h: 900 }, false],
])("a window %s", (_said, window, fills) => {
  const display = { x: 0, y: 0, width: 1440, height: 900 };
  expect(createOverlay(systemIo()).fillsDisplay(window, display)).toBe(fills);
});

// ---- apps -----------------------------------------------------------------------------------------------------------

/** plutil returns the app's property list; LaunchServices returns what the test supplies. */
function answering(launchServices: string | Error): PlatformIo["run"] {
  return async (program, args) => {
    if (program.endsWith("plutil"))
      return { stdout: readFileSync(args.at(-1) ?? "", "utf8"), stderr: "" };
    if (typeof launchServices !== "string") throw launchServices;
    return { stdout: launchServices, stderr: "" };
  };
}

test.each([
  {
    asked: "Pages",
    apps: { "Pages.app": "com.apple.Pages" },
    is: { ok: true, app: { name: "Pages", id: "com.apple.Pages" } },
  },
  {
    asked: "Reel",
    apps: { "Maker/Reel.app": "org.maker.reel" },
    is: { ok: true, app: { name: "Reel", id: "org.maker.reel" } },
  },
  {
    asked: "Reel",
    apps: {},
    told: '{"id":"org.maker.reel"}',
    is: { ok: true, app: { name: "Reel", id: "org.maker.reel" } },
  },
  {
    asked: "Reel",
    apps: { "Reel.app": "" },
    is: { ok: false, reason: "failed", detail: "unread" },
  },
  {
    asked: "After Effects",
    apps: { "Adobe After Effects 2026/Adobe After Effects 2026.app": "com.adobe.ae" },
    is: { ok: false, reason: "failed", detail: "part-of-a-name" },
  },
  {
    asked: "Reel",
    apps: {},
    told: Object.assign(new Error("late"), { killed: true }),
    is: { ok: false, reason: "timeout" },
  },
  { asked: "Reel", apps: {}, told: "{]", is: { ok: false, reason: "bad-reply" } },
  { asked: "Reel", apps: { "Photos.app": "com.apple.Photos" }, is: { ok: true, app: null } },
  { asked: "; rm", apps: { "; rm.app": "x.y" }, is: { ok: true, app: null } },
])("$asked among $apps: $is", async ({ asked, apps, told = "", is }) => {
  for (const [path, id] of Object.entries(apps)) {
    mkdirSync(folder("Applications", path, "Contents"), { recursive: true });
    writeFileSync(folder("Applications", path, "Contents", "Info.plist"), id);
  }
  expect(await findApp({ run: answering(told) }, asked, { root: folder() })).toEqual(is);
});

test("only a plain bundle id is opened, and only known tools and languages run", async () => {
  const ran: unknown[] = [];
  const apps = createApps(
    systemIo({
      async run(...call) {
        ran.push(call);
        return { stdout: "", stderr: "" };
      },
    }),
  );
  for (const id of ["", "-n", "com.apple;x", "a b"])
    expect(await apps.openById(id)).toEqual({ ok: false, reason: "unsupported" });
  await expect(apps.tool("rm", [])).rejects.toThrow("unknown tool rm");
  await expect(apps.script(JSON.parse('"ruby"'), "")).rejects.toThrow(
    "unknown script language ruby",
  );
  expect(ran).toEqual([]);
  await apps.script("jxa", "run", ["a"]);
  expect(ran).toEqual([["/usr/bin/osascript", ["-l", "JavaScript", "-e", "run", "a"]]]);
});

test("distinguishes a missing Finder permission from a Finder failure", async () => {
  const asked = (stderr: string) =>
    createApps(
      systemIo({
        run: () => Promise.reject(Object.assign(new Error("failed"), { code: 1, stderr })),
      }),
    ).frontFolder();
  expect(
    await asked("execution error: Not authorised to send Apple events to Finder. (-1743)"),
  ).toEqual({ ok: false, reason: "not-permitted" });
  expect(await asked("Finder got an error: Can’t get window 1. (-1728)")).toMatchObject({
    reason: "failed",
  });
});

// ---- away files -----------------------------------------------------------------------------------------------------

test("a file counts as local only when its flags prove it", async () => {
  const files = ["here", "cloud", "gone", "cut"].map((name): StatedFile => {
    writeFileSync(folder(name), "");
    return { full: folder(name), stat: { size: 9, blocks: 0 } };
  });
  const line = (name: string, flags: string) => {
    const { dev, ino } = lstatSync(folder(name));
    return `${dev} ${ino} ${flags}`;
  };
  const printed = `${line("here", "20")}\n${line("cloud", "40000060")}\n${line("cut", "4")}`;
  const runs: number[] = [];
  // One file has vanished: stat exits with 1 but still reports the others.
  const failed = (args: readonly string[]) => {
    runs.push(args.length - 3);
    return Object.assign(new Error("stat"), { code: 1, stdout: printed });
  };
  const { awayFiles, awayFilesSync } = createAwayFiles({
    run: (_stat, args) => Promise.reject(failed(args)),
    runSync(_stat, args) {
      throw failed(args);
    },
  });
  const away = ["cloud", "gone", "cut"].map((name) => folder(name));
  const plain = { full: folder("plain"), stat: { size: 9, blocks: 8 } };
  expect(await awayFiles([plain, ...files])).toEqual({ ok: true, away });
  expect(awayFilesSync([plain, ...files])).toEqual(away);
  expect(awayFilesSync([plain])).toEqual([]);
  expect(runs).toEqual([4, 4]);
  await awayFiles(Array.from({ length: 450 }, () => files[0] ?? plain));
  expect(runs.slice(2)).toEqual([200, 200, 50]);
});

test("a stat that fails proves nothing", async () => {
  const entry = { full: folder("x"), stat: { size: 1, blocks: 0 } };
  const { awayFiles } = createAwayFiles(systemIo({ run: () => Promise.reject(new Error("none")) }));
  expect(await awayFiles([entry])).toEqual({ ok: true, away: [entry.full] });
});

// ---- storage --------------------------------------------------------------------------------------------------------

test.each([
  [0o600, { private: true }],
  [0o400, { private: true }],
  [0o640, { private: false, why: "others-can-read" }],
  [0o620, { private: false, why: "others-can-write" }],
  [0o711, { private: false, why: "others-can-read" }],
])("a file of mode %o is judged, and made private", (mode, judged) => {
  const storage = createStorage(systemIo());
  writeFileSync(folder("file"), "");
  chmodSync(folder("file"), mode);
  expect(storage.isPrivate(folder("file"))).toEqual(judged);
  expect(storage.makePrivate(folder("file"))).toBe(true);
  expect(storage.isPrivate(folder("file"))).toEqual({ private: true });
});

test("checks a link itself and never changes it; another user's file is not private", () => {
  const storage = createStorage(systemIo());
  writeFileSync(folder("file"), "", { mode: 0o644 });
  symlinkSync(folder("file"), folder("link"));
  expect(storage.isPrivate(folder("link"))).toMatchObject({ private: false });
  expect(storage.makePrivate(folder("link"))).toBe(false);
  expect(lstatSync(folder("file")).mode & 0o777).toBe(0o644);
  const stranger = createStorage({ getuid: () => -5 });
  expect(stranger.isPrivate(folder("file"))).toEqual({ private: false, why: "other-owner" });
  expect(createStorage({ getuid: () => null }).isPrivate(folder("file"))).toBeNull();
});

// ---- start at login -------------------------------------------------------------------------------------------------

test("the login agent names this copy of the app, unless the copy is translocated", async () => {
  const home = folder('A & "B"');
  const ran: string[][] = [];
  const io = systemIo({
    env: { HOME: home },
    appRoot: "/x/app",
    runSync(program, args) {
      ran.push([program, ...args]);
      return Buffer.alloc(0);
    },
  });
  const at = (execPath: string) => createStartAtLogin(io, { platform: "darwin", execPath });
  const file = `${home}/Library/LaunchAgents/app.ottervale.session.plist`;
  const moved = at("/private/var/folders/T/AppTranslocation/7/d/O.app/Contents/MacOS/O");
  expect(await moved({ on: true })).toMatchObject({ detail: "not-in-applications" });
  expect(existsSync(file)).toBe(false);

  const own = at("/x/O & Co/electron");
  expect(await own(Object.assign({ on: "true" }))).toMatchObject({ detail: "bad-op" });
  expect(await own({ on: true })).toEqual({ ok: true });
  expect(await own("get")).toEqual({ ok: true, on: true });
  expect(ran).toEqual([["launchctl", "load", "-w", file]]);
  expect(readFileSync(file, "utf8")).toMatch(
    /<string>\/x\/O &amp; Co\/electron<\/string>\s+<string>\/x\/app<\/string>/,
  );
  expect(await own({ on: false })).toEqual({ ok: true });
  expect(await own("get")).toEqual({ ok: true, on: false });
});

test("an app started by its login agent can remove the agent without quitting", async () => {
  const runSync = vi.fn(() => Buffer.alloc(0));
  const env = { HOME: folder(), XPC_SERVICE_NAME: "app.ottervale.session" };
  const agent = createStartAtLogin(systemIo({ env, runSync }), {
    platform: "darwin",
    execPath: "/x/O",
  });
  await agent({ on: true });
  expect(await agent({ on: false })).toEqual({ ok: true });
  expect(await agent("get")).toEqual({ ok: true, on: false });
  expect(runSync).not.toHaveBeenCalled();
});

// ---- sound and video ------------------------------------------------------------------------------------------------

test.each([
  [{}, ["-r", "190", "-f", "-"]],
  [{ rate: -10, voice: "" }, ["-r", "190", "-f", "-"]],
  [
    { voice: "Ava", rate: 172.5, toFile: "/tmp/a.wav" },
    ["-v", "Ava", "-r", "173", "-o", "/tmp/a.wav", "--data-format=LEI16@22050", "-f", "-"],
  ],
])("the system's voice with %j", (options, args) => {
  const started: unknown[] = [];
  const { spawn } = systemIo();
  const sound = createSound(
    systemIo({
      spawn(program, given) {
        started.push(program, given);
        return spawn("true", []);
      },
    }),
  );
  expect(sound.spawnSystemVoice(options)?.why).toBeNull();
  expect(started).toEqual(["say", args]);
});

function video(failing: (call: string) => boolean) {
  const calls: string[] = [];
  const io = systemIo({
    async run(program, args) {
      const call = [program.replace("/usr/bin/", ""), ...args].join(" ");
      calls.push(call);
      if (failing(call)) throw new Error("x".repeat(300));
      return { stdout: "told", stderr: "" };
    },
  });
  const area: Readonly<VideoArea> = createVideo(io, createApps(io));
  return { calls, decode: area.decode };
}

test("a recording's sound is read also where only the media framework opens the file", async () => {
  const input = { file: "/r/clip.mp4", outFile: "/t/clip.wav", req: { rate: 16000 } };
  const camera = video((call) => call.includes("clip.mp4") && call.startsWith("afconvert"));
  expect(await camera.decode("sound", input)).toEqual({ ok: true, stdout: "" });
  expect(camera.calls).toEqual([
    "afconvert -f WAVE -d LEI16@16000 -c 2 /r/clip.mp4 /t/clip.wav",
    "afconvert -f WAVE -d LEI16@16000 -c 1 /r/clip.mp4 /t/clip.wav",
    "avconvert --source /r/clip.mp4 --preset PresetAppleM4A --output /t/sound.m4a --replace",
    "afconvert -f WAVE -d LEI16@16000 -c 2 /t/sound.m4a /t/clip.wav",
  ]);
  const broken = await video(() => true).decode("sound", input);
  expect(broken).toMatchObject({ ok: false, reason: "failed", detail: "x".repeat(200) });
  const half = { ...input, req: { rate: 16000.5 } };
  expect(await camera.decode("sound", half)).toMatchObject({ detail: "no-rate" });
  expect(await camera.decode("sound", { file: "clip.mp4" })).toMatchObject({ detail: "no-file" });
});

test("a picture read runs its caller's script on the file, the place for its output and the request", async () => {
  const { calls, decode } = video(() => false);
  const input = { file: "/r/a.mov", outFile: "/t/stills", req: { at: [1] } };
  expect(await decode("stills", input)).toMatchObject({ detail: "no-script" });
  expect(await decode(JSON.parse('"frames"'), input, { script: "s" })).toMatchObject({
    detail: "unknown-kind",
  });
  expect(await decode("stills", input, { script: "s" })).toEqual({ ok: true, stdout: "told" });
  expect(calls).toEqual(['osascript -l JavaScript -e s /r/a.mov /t/stills {"at":[1]}']);
  const { decode: decoding } = video(() => false);
  const run = () =>
    Promise.reject(Object.assign(new Error("slow"), { killed: true, signal: "SIGTERM" }));
  expect(await decoding("song", input, { script: "s", run })).toMatchObject({
    reason: "timeout",
    error: { message: "slow", killed: true, signal: "SIGTERM" },
  });
});
