/*
 * Runs the development shell against a real browser and checks the parts of the Electron API that
 * the app relies on, from IPC and sessions to input and crashes. The tests share one shell and one
 * simulated person, and windows are destroyed after each test. Handlers on `ipcMain` or the
 * default session outlive the windows, so tests that set them also take them away. Pages and sound
 * files live in one temporary folder, where a later `open` overwrites the page of an earlier one.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import type { PageContents, ShellWindow } from "#main/shell/contract.ts";
import { createShell, type DevShell } from "./index.ts";
import { createPerson, type Person } from "#dev/driver/person.ts";
import { ffmpeg } from "#dev/test-kit/video/ffmpeg.ts";
import { ensureWavFile } from "./silence.ts";

const folder = mkdtempSync(join(tmpdir(), "shell-test-"));
let dev: DevShell;
let person: Person;

// Electron accepts privileged schemes only before the app is ready, so `deferReady` holds that
// moment back until the scheme is registered.
beforeAll(async () => {
  dev = await createShell({
    data: join(folder, "data"),
    microphone: ensureWavFile(join(folder, "said.wav")),
    systemSound: ensureWavFile(join(folder, "played.wav")),
    log: () => undefined,
    deferReady: true,
  });
  const privileges = { standard: true, stream: true };
  dev.shell.protocol.registerSchemesAsPrivileged([{ scheme: "ot-media", privileges }]);
  dev.becomeReady();
  dev.shell.app.on("window-all-closed", () => undefined); // otherwise the app quits between tests
  person = createPerson(dev);
});
afterEach(() => {
  for (const window of dev.host.windows) window.destroy();
});
// The shell keeps its data inside the folder, so it has to stop before the folder is deleted.
afterAll(async () => {
  await dev.stop();
  rmSync(folder, { recursive: true, force: true });
});

function file(name: string, text: string): string {
  const path = join(folder, name);
  writeFileSync(path, text);
  return path;
}

/**
 * The bridge that the tests' pages see as `api`. `on` returns 7 so that a test can tell whether a
 * return value crosses the bridge, and `port` doubles what it receives so that an answer differs
 * from an echo.
 */
const PRELOAD = `
  const { contextBridge, ipcRenderer, webUtils } = require("electron");
  contextBridge.exposeInMainWorld("api", {
    ask: (...args) => ipcRenderer.invoke("ask", ...args),
    on: (listener) => { ipcRenderer.on("news", (_event, news) => listener(news)); return 7; },
    pathOf: (file) => webUtils.getPathForFile(file),
    port: () => new Promise((done) => ipcRenderer.once("port", ({ ports: [port] }) => {
      port.onmessage = ({ data }) => port.postMessage(data * 2);
      done(true);
    })),
  });`;

type Options = ConstructorParameters<DevShell["shell"]["BrowserWindow"]>[0];
/**
 * Merges `webPreferences` separately, because spreading `options` alone would drop the preload as
 * soon as a test passes a preference of its own. Both files are rewritten on each call, so a
 * window that is already open keeps its page until it reloads.
 */
async function open(html = "<p>page</p>", options: Options = {}): Promise<ShellWindow> {
  const window = new dev.shell.BrowserWindow({
    ...options,
    webPreferences: { preload: file("preload.js", PRELOAD), ...options.webPreferences },
  });
  await window.loadFile(file("page.html", `<!doctype html>${html}`), { query: { a: "1" } });
  return window;
}
/**
 * Waits for a promise that the code evaluates to. Code whose promise settles later, or whose value
 * isn't wanted, therefore starts with `void`.
 */
const run = (window: ShellWindow, code: string) => window.webContents.executeJavaScript(code);

test("a page invokes a handler through its bridge and receives a push", async () => {
  const answer = vi.fn(() => ({ ok: true, bytes: new Uint8Array([1, 2]) }));
  dev.shell.ipcMain.handle("ask", answer);
  const window = await open();
  // Not awaited here, since it settles only with the push further down. The awaited call after it
  // goes to the same page, so the listener is in place before `send`.
  const heard = run(window, "new Promise((done) => { globalThis.answer = api.on(done); })");
  // A Map that holds `undefined` would not survive JSON, so its arrival shows that arguments are
  // cloned structurally. The bytes are spread into an array to make them easy to compare.
  const asked = "api.ask('Ann', new Map([[1, undefined]])).then(({ bytes }) => [...bytes])";
  expect(await run(window, asked)).toEqual([1, 2]);
  window.webContents.send("news", { title: "ink" });
  expect(await heard).toEqual({ title: "ink" });
  expect(await run(window, "answer")).toBe(7);
  expect(answer).toHaveBeenCalledWith(
    expect.objectContaining({ sender: window.webContents }),
    "Ann",
    new Map([[1, undefined]]),
  );
  dev.shell.ipcMain.removeHandler("ask");
  await expect(run(window, "api.ask()")).rejects.toThrow("No handler registered for 'ask'");
});

test("the sender frame comes from the browser, and page code cannot modify the exposed API", async () => {
  const frames: unknown[] = [];
  dev.shell.ipcMain.handle("ask", ({ senderFrame }) => void frames.push(senderFrame));
  // Has to exist before `open` loads the page that frames it. `nodeIntegrationInSubFrames` is what
  // makes the preload run in that inner frame too.
  file("inner.html", "<!doctype html><p>inner</p>");
  const window = await open("<iframe src=inner.html></iframe>", {
    webPreferences: { nodeIntegrationInSubFrames: true },
  });
  await run(window, "api.ask()");
  await run(window, "frames[0].api.ask()");
  const { mainFrame } = window.webContents;
  expect(frames[0]).toBe(mainFrame);
  expect(frames[1]).not.toBe(mainFrame);
  expect(frames[1]).toMatchObject({
    url: expect.stringContaining("inner.html"),
    parent: mainFrame,
  });
  // Outside strict mode, writing to or deleting a read-only property fails silently, so the last
  // `typeof` tells whether the function is still there.
  expect(await run(window, "api.ask = 1, delete globalThis.api, typeof api.ask")).toBe("function");
  expect(await run(window, "typeof require + typeof __ottervaleSend")).toBe("undefinedundefined");
  dev.shell.ipcMain.removeHandler("ask");
});

test("a dropped file's path is returned synchronously; a file created by the page has none", async () => {
  const window = await open(`<p id=here>drop</p>`);
  // A page must cancel `dragover`, or the browser doesn't fire `drop` on it. The path is stored
  // without an await, which would store a promise if `pathOf` were asynchronous.
  await run(
    window,
    `addEventListener("dragover", (event) => event.preventDefault());
     addEventListener("drop", (event) => {
       event.preventDefault();
       globalThis.path = api.pathOf(event.dataTransfer.files[0]);
     });`,
  );
  const dropped = file("letter.txt", "Dear Ada");
  await person.dropFiles("page.html", "#here", [dropped]);
  expect(await person.waitFor("page.html", "globalThis.path")).toBe(dropped);
  expect(await run(window, "api.pathOf(new File(['x'], 'x.txt'))")).toBe("");
});

test("a message port transferred to a page works, and closes with the page", async () => {
  const window = await open();
  const { port1, port2 } = new dev.shell.MessageChannelMain();
  const closed = new Promise<void>((done) => port1.on("close", done));
  const answer = new Promise((done) => port1.on("message", ({ data }) => done(data)));
  port1.start();
  port1.postMessage(21); // queued until the page has the port
  // `void` is needed because `api.port()` settles once the port arrives, and that is posted on the
  // next line; waiting for it here would hang. Awaiting the run itself makes sure that the page
  // listens first.
  await run(window, "void (globalThis.ready = api.port())");
  window.webContents.postMessage("port", null, [port2]);
  // The page doubles the queued 21.
  expect(await answer).toBe(42);
  window.destroy();
  await closed;
});

test("a media element reads a declared scheme of its session in parts", async () => {
  const path = join(folder, "index-at-its-end.mov");
  // 45 seconds of 16-bit stereo at 48,000 Hz make about 8.6 MB. FFmpeg writes a MOV file's index
  // after the sound by default, so a player has to jump to the end to learn the duration.
  ffmpeg("-f lavfi -i anullsrc=r=48000:cl=stereo:d=45 -c:a pcm_s16le", path);
  const sound = readFileSync(path);
  const ranges: (string | null)[] = [];
  dev.shell.session.fromPartition("media").protocol.handle("ot-media", ({ headers }) => {
    ranges.push(headers.get("range"));
    // A missing header or an open end, as in `bytes=0-`, means up to the last byte. The header's
    // end is inclusive while that of `subarray` is not, hence the `end + 1` below.
    const [, first = "0", last = ""] = /bytes=(\d+)-(\d*)/.exec(headers.get("range") ?? "") ?? [];
    const end = Math.min(Number(last || sound.length), sound.length - 1);
    return new Response(sound.subarray(Number(first), end + 1), {
      status: 206,
      headers: {
        "Content-Type": "video/quicktime",
        "Content-Range": `bytes ${first}-${end}/${sound.length}`,
      },
    });
  });
  const policy = `<meta http-equiv="Content-Security-Policy" content="media-src ot-media:">`;
  // The handler above belongs to the `media` partition, so the window must use the same one to
  // reach it.
  const window = await open(policy, { webPreferences: { partition: "media" } });
  const play = `new Promise((done) => {
    const sound = new Audio("ot-media://m/1");
    sound.oncanplaythrough = () => done(sound.duration);
    sound.onerror = () => done(sound.error.message);
  })`;
  expect(await run(window, play)).toBeCloseTo(45, 1);
  expect(ranges[0]).toMatch(/^bytes=0-\d+$/);
});

test("pages run only scripts from disk, and the request filter sees file: URLs", async () => {
  const seen: string[] = [];
  // Every request has to be answered through `go`, or it stays pending. Here just the script with
  // "forbidden" in its URL is cancelled.
  dev.shell.session.defaultSession.webRequest.onBeforeRequest(({ url }, go) => {
    seen.push(url);
    go({ cancel: url.includes("forbidden") });
  });
  file("page.js", "globalThis.ran = true; addEventListener('message', () => {})");
  file("echo-worker.js", "onmessage = ({ data }) => postMessage(data + 1)");
  file("forbidden.js", "globalThis.forbidden = true");
  const window = await open(
    `<script>globalThis.inline = true</script>
     <script src=page.js></script><script src=forbidden.js></script>`,
  );
  // `typeof` yields "undefined" for a script that didn't run, without throwing: the inline one and
  // the cancelled one.
  expect(
    await run(window, "[typeof ran, typeof inline, typeof forbidden, isSecureContext]"),
  ).toEqual(["boolean", "undefined", "undefined", true]);
  const asked = `new Promise((done) => {
    const worker = new Worker("echo-worker.js");
    worker.onmessage = ({ data }) => done(data);
    worker.postMessage(1);
  })`;
  expect(await run(window, asked)).toBe(2);
  expect(await run(window, "fetch('https://example.com').catch(() => 'refused')")).toBe("refused");
  // With the folder directly inside `/tmp`, this path resolves to `/etc/passwd`. It lies outside
  // the page's folder, and the answer is a status and not a rejected fetch.
  expect(await run(window, "fetch('../../etc/passwd').then((answer) => answer.status)")).toBe(404);
  expect(seen).toContain(`file://${folder}/page.html?a=1`);
  dev.shell.session.defaultSession.webRequest.onBeforeRequest(null);
});

test("navigation and window.open can be blocked", async () => {
  const window = await open(`<a href="other.html">go</a>`);
  file("other.html", "<!doctype html>other");
  const wishes: string[] = [];
  window.webContents.on("will-navigate", (event) => {
    wishes.push(event.url);
    event.preventDefault();
  });
  window.webContents.setWindowOpenHandler(({ url }) => {
    wishes.push(url);
    return { action: "deny" };
  });
  await person.clickOn("page.html", "a");
  // Retries, since the event may reach this process after the click has returned.
  await vi.waitFor(() => expect(wishes).toEqual([expect.stringContaining("other.html")]));
  await run(window, "void open('other.html')");
  await vi.waitFor(() => expect(wishes).toHaveLength(2));
  expect(await run(window, "document.body.textContent")).toBe("go");
});

test("pending calls settle when a window closes during a click", async () => {
  const window = await open("<p>page</p>", { x: 0, y: 0, width: 200, height: 200 });
  // The page logs and then loops forever, so it can answer neither the click nor the pending
  // script. Closing the window on that message is what has to settle both.
  window.webContents.on("console-message", () => window.destroy());
  const asked = run(
    window,
    "new Promise(() => { onmousedown = () => { console.log('pressed'); for (;;); }; })",
  );
  // Attached before the click, so that the rejection already has a handler when it comes.
  const refused = expect(asked).rejects.toThrow("the page has closed");
  await person.waitFor("page.html", "onmousedown !== null");
  await person.clickAt({ x: 50, y: 50 });
  await refused;
});

test("a missing page fails to load; a crashed page is reported and can be reloaded", async () => {
  const window = await open();
  const failed = vi.fn();
  window.webContents.on("did-fail-load", failed);
  await expect(window.loadFile(join(folder, "none.html"))).rejects.toThrow("ERR_FILE_NOT_FOUND");
  expect(failed).toHaveBeenCalledOnce();

  const gone = new Promise((done) =>
    window.webContents.on("render-process-gone", (_event, { reason }) => done(reason)),
  );
  // Windows of earlier tests are gone, so the first one is this test's.
  const [shown] = dev.host.windows;
  const wire = await shown?.webContents.wire();
  // The page dies while handling this command, so its reply is not awaited and an error is
  // ignored.
  wire?.send("Page.crash").catch(() => undefined);
  expect(await gone).toBe("crashed");
  expect(window.webContents.isCrashed()).toBe(true);
  // Listens before the reload starts, so that the event can't be missed.
  const back = new Promise<void>((done) => window.webContents.once("did-finish-load", done));
  window.webContents.reload();
  await back;
  expect(await run(window, "typeof api.ask")).toBe("function");
});

test.each([true, false])(
  "the app's permission handler decides on the microphone: %s",
  async (granted) => {
    // Answers each request with the value of the current round.
    const asked = vi.fn(
      (_page: PageContents, _permission: string, answer: (yes: boolean) => void) => answer(granted),
    );
    dev.shell.session.defaultSession.setPermissionRequestHandler(asked);
    const window = await open();
    const isHeard = vi.fn(async () => {});
    // Begins before the page asks for the microphone and waits up to a minute for it. It resolves
    // to whether the sound was played, so a refusal gives false without using up that minute.
    const isPlayed = dev.host.microphone.play({
      wav: readFileSync(join(folder, "said.wav")),
      durationMs: 1000,
      patienceMs: 60_000,
      isHeard,
    });
    const code = `navigator.mediaDevices.getUserMedia({ audio: true })
    .then((stream) => stream.getAudioTracks().length, (error) => error.name)`;
    expect(await run(window, code)).toBe(granted ? 1 : "NotAllowedError");
    expect(await isPlayed).toBe(granted);
    expect(isHeard).toHaveBeenCalledTimes(granted ? 1 : 0);
    expect(asked).toHaveBeenCalledWith(window.webContents, "media", expect.any(Function));
    // The session is shared, and a refusing handler left behind would also decide for the next
    // test.
    dev.shell.session.defaultSession.setPermissionRequestHandler(null);
  },
);

test("the microphone and system audio play the current contents of their files", async () => {
  const session = dev.shell.session.defaultSession;
  session.setDisplayMediaRequestHandler((_request, answer) => answer({ audio: "loopback" }));
  const window = await open();
  /** Reads samples until one is loud or `seconds` of audio have passed. */
  const isLoud = (open: string, seconds: number) =>
    run(
      window,
      `(async () => {
        const stream = await navigator.mediaDevices.${open};
        const [track] = stream.getAudioTracks();
        const pieces = new MediaStreamTrackProcessor({ track, maxBufferSize: 2000 }).readable.getReader();
        let isLoud = false;
        for (let heard = 0; !isLoud && heard < ${seconds}; ) {
          const { value: piece } = await pieces.read();
          const levels = new Float32Array(piece.numberOfFrames);
          piece.copyTo(levels, { planeIndex: 0, format: "f32-planar" });
          isLoud = levels.some((level) => level > 0.1);
          heard += piece.numberOfFrames / piece.sampleRate;
          piece.close();
        }
        for (const one of stream.getTracks()) one.stop();
        return isLoud;
      })()`,
    );
  const plain = "{ echoCancellation: false, noiseSuppression: false, autoGainControl: false }";
  const microphone = `getUserMedia({ audio: ${plain} })`;
  const computer = "getDisplayMedia({ audio: true, video: true })";
  // Both files are still silent at this point, which gives the baseline for the loud ones below.
  expect([await isLoud(microphone, 0.5), await isLoud(computer, 0.5)]).toEqual([false, false]);
  for (const name of ["said.wav", "played.wav"]) {
    const sound = readFileSync(join(folder, name));
    // Samples begin after the 44-byte header and take two bytes each. The sign flips every 32
    // bytes, or 16 samples, which makes a square wave. Its level is 16,000 / 32,768, about 0.49,
    // well above the threshold of 0.1.
    for (let at = 44; at < sound.length; at += 2)
      sound.writeInt16LE(at % 64 < 32 ? 16_000 : -16_000, at);
    writeFileSync(join(folder, name), sound);
  }
  // Allows up to 20 seconds of audio, as the new contents need not be heard at once; reading ends
  // at the first loud piece.
  expect([await isLoud(microphone, 20), await isLoud(computer, 20)]).toEqual([true, true]);

  // what is spoken to the app waits until it is heard
  const wav = readFileSync(join(folder, "said.wav"));
  // Never resolves, so the speech stays on hold. The microphone must be silent meanwhile, although
  // both `wav` and its file are loud by now.
  const isHeard = () => new Promise<void>(() => {});
  void dev.host.microphone.play({ wav, durationMs: 1000, patienceMs: 60_000, isHeard });
  expect(await isLoud(microphone, 0.5)).toBe(false);
  // Ends the wait of the pending `play`.
  dev.host.microphone.refused();

  session.setDisplayMediaRequestHandler(null);
  await expect(isLoud(computer, 0.5)).rejects.toThrow("Permission denied");
});

test("clicks and keys reach the frontmost window that is not click-through", async () => {
  const at = { x: 100, y: 100, width: 300, height: 200 };
  const below = await open("<input id=name>", at);
  // Covers the same rectangle as the window below, so a point has the same page coordinates in
  // both.
  const above = await open("<p>above</p>", { ...at, transparent: true, focusable: false });
  above.setAlwaysOnTop(true, "screen-saver");
  // Clicks pass through, while `forward` still reports mouse moves to the page; the last
  // expectation relies on that.
  above.setIgnoreMouseEvents(true, { forward: true });
  await run(
    above,
    "addEventListener('mousemove', ({ clientX }) => { globalThis.moved = clientX; })",
  );
  const field = await run(
    below,
    "document.querySelector('input').getBoundingClientRect().toJSON()",
  );
  const { x, y } = Object(field);
  // Window corner plus the field's offset in the page, and 5 points more to land inside the field.
  await person.clickAt({ x: at.x + x + 5, y: at.y + y + 5 });
  await person.type("Añ 1");
  await person.press("Backspace");
  expect(below.isFocused()).toBe(true);
  expect(await run(below, "document.querySelector('input').value")).toBe("Añ ");
  expect(await run(above, "moved")).toBe(x + 5);
});

test("concurrent screenshots change neither the page's size nor pointer positions", async () => {
  const window = await open("<p>page</p>", { x: 100, y: 100, width: 300, height: 200 });
  const [display] = dev.host.desktop.displays();
  if (!display) throw new Error("There is a display.");
  // Makes the shell see a display with a scale of 2. The bounds are set after this, and the page
  // is expected to report that scale.
  const sharp = vi.spyOn(dev.host.desktop, "displays");
  sharp.mockReturnValue([{ ...display, scaleFactor: 2 }]);
  const photograph = () => person.photograph("page.html", join(folder, "page.png"));
  window.setBounds({ x: 100, y: 100, width: 400, height: 250 });
  await Promise.all([photograph(), photograph()]);
  await run(window, "onmousemove = ({ clientX }) => { globalThis.moved = clientX; }");
  await person.moveTo({ x: 180, y: 150 });
  // The pointer is at 180 and the window begins at 100, so the page must see 80 in CSS pixels, not
  // 160, despite the scale.
  expect(await run(window, "[innerWidth, devicePixelRatio, moved]")).toEqual([400, 2, 80]);
  sharp.mockRestore();
});

test("a page follows its window to a display left of the main one, and back", async () => {
  const window = await open();
  const size = () => run(window, "[screenX, screenY, innerWidth, innerHeight]");
  for (const [x, y, width, height] of [
    [-900, -60, 700, 450],
    [40, 50, 600, 400],
  ] as const) {
    window.setBounds({ x, y, width, height });
    // The page learns its new place some time after `setBounds` returns, so the comparison is
    // repeated for up to five seconds.
    await vi.waitFor(async () => expect(await size()).toEqual([x, y, width, height]), 5_000);
  }
});

test("nobody waits for a page of a browser that has crashed", async () => {
  // Crashes a browser of its own, since the shared one has to survive for the other tests.
  const other = await createShell({ data: join(folder, "other"), log: () => undefined });
  const window = new other.shell.BrowserWindow();
  await window.loadFile(file("page.html", "<p>page</p>"));
  // The condition can't come true, so nothing but the crash can end the wait. The expectation is
  // set up first to catch the rejection.
  const waited = expect(createPerson(other).waitFor("page.html", "false")).rejects.toThrow("gone");
  // The connection may break before a reply arrives, so a failure of the command itself is
  // ignored.
  await other.host.browser.send("Browser.crash").catch(() => undefined);
  await waited;
});
