import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { build } from "esbuild";
import { afterAll, beforeAll, expect, test } from "vitest";
import { createShell, type DevShell } from "#dev/shell/index.ts";
import { createWindowsAdapter } from "../index.ts";

const appRoot = mkdtempSync(join(tmpdir(), "export-test-"));
let dev: DevShell;

/**
 * Copies its recording into the movie. For a probe, reports the recording's size and whether the
 * network is reachable.
 */
const PAGE = `renderEngineBridge.onStart(async (line, options) => {
  const bridge = renderEngineBridge;
  const { op, output } = JSON.parse(line);
  const { size } = await bridge.stat("m0");
  if (op === "probe") {
    const online = await fetch("https://example.com").then(() => true, () => false);
    bridge.emit({ type: "done", answer: { size, online } });
    return bridge.exit(0);
  }
  const checked = await bridge.checkOutput({ estimatedBytes: size });
  if (!checked.ok) {
    bridge.emit({ type: "error", ...checked });
    return bridge.exit(1);
  }
  for (let at = 32; at < size; at += 65536)
    await bridge.writePayload(await bridge.read("m0", at, 65536));
  const { bytes } = await bridge.finish(await bridge.read("m0", 0, 32));
  bridge.emit({ type: "done", file: output.file, bytes, fonts: options.fontStandIns });
  bridge.exit(0);
});`;

beforeAll(async () => {
  mkdirSync(join(appRoot, "renderer"));
  writeFileSync(join(appRoot, "renderer", "render.js"), PAGE);
  const page = "<!doctype html><title>Ottervale export</title><script src=render.js></script>";
  writeFileSync(join(appRoot, "renderer", "render.html"), page);
  await build({
    entryPoints: ["app/bridge/render-engine/index.ts"],
    outfile: join(appRoot, "bridge", "render-engine", "index.js"),
    bundle: true,
    format: "iife",
    external: ["electron"],
  });
  dev = await createShell({ data: join(appRoot, "data"), log: () => undefined });
  await dev.shell.app.whenReady();
  dev.shell.app.on("window-all-closed", () => undefined);
});
afterAll(async () => {
  await dev.stop();
  rmSync(appRoot, { recursive: true, force: true });
});

test("a hidden window writes a movie, never over another, and reads a recording without any network", async () => {
  const { video } = createWindowsAdapter({ appRoot, shell: () => dev.shell });
  const folder = join(appRoot, "movies");
  mkdirSync(folder);
  const recording = randomBytes(300_000);
  const [clip, movie] = [join(folder, "clip.mov"), join(folder, "Trip.mp4")];
  writeFileSync(clip, recording);

  async function render() {
    const job = video.spawnRender(video.renderBinaryPath(), ["--spec", "-"]);
    const said = job.stdout ? text(job.stdout) : "";
    const closed = new Promise((done) => job.once("close", done));
    job.stdin?.write(
      `${JSON.stringify({ media: [{ id: "m0", file: clip }], output: { file: movie } })}\n`,
    );
    await expect.poll(() => [...dev.host.windows].map((one) => one.isVisible())).toEqual([false]);
    return { code: await closed, line: JSON.parse(await said) as unknown };
  }
  const fonts = { "Avenir Next": "Urbanist", Futura: "Urbanist", "Helvetica Neue": "Arial" };
  const line = { type: "done", file: movie, bytes: 300_000, fonts };
  expect(await render()).toEqual({ code: 0, line });
  expect(readFileSync(movie).equals(recording)).toBe(true);

  writeFileSync(movie, "the user's own");
  expect(await render()).toMatchObject({ code: 1, line: { code: "out_exists" } });
  expect(readFileSync(movie, "utf8")).toBe("the user's own");

  const facts = '{"size":300000,"online":false}';
  expect(await video.decode("probe", { file: clip })).toEqual({ ok: true, stdout: facts });
  expect(readdirSync(folder).toSorted()).toEqual(["Trip.mp4", "clip.mov"]);
  expect(dev.host.windows.size).toBe(0);
});

test("only the app's own page is an exporter, and none starts before the shell is there", async () => {
  const { video } = createWindowsAdapter({ appRoot });
  const page = video.renderBinaryPath();
  expect(page).toBe(join(appRoot, "renderer", "render.html"));
  expect(video.renderTrusted(join(appRoot, "renderer", "render.js"))).toBe(false);
  expect(() => video.spawnRender("C:\\other.exe", [])).toThrow("the exporter failed its check");
  expect(() => video.spawnRender(page, [])).toThrow("the exporter could not start");
  const file = join(appRoot, "clip.mov");
  expect(await video.decode("probe", { file })).toMatchObject({ reason: "unsupported" });
  expect(createWindowsAdapter({ appRoot: "/nowhere" }).video.renderBinaryPath()).toBeNull();
});
