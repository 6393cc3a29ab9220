/**
 * NAME     exporter: the export page in a browser, without the rest of the app
 * PURPOSE  Movies and recordings go through the code that ships for Windows.
 * SCOPE    startExporter
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { build } from "esbuild";
import { createShell } from "#dev/shell/index.ts";
import { createWindowsAdapter } from "#main/platform/windows/index.ts";
import type { VideoArea } from "#main/platform/types.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";

export interface Exporter {
  video: VideoArea;
  /** Runs one export, and returns its exit status and the lines that it wrote. */
  render(spec: RenderSpecWire): Promise<{ code: number | null; lines: Record<string, unknown>[] }>;
  stop(): Promise<void>;
}

export async function startExporter(): Promise<Exporter> {
  const root = mkdtempSync(join(tmpdir(), "ottervale-exporter-"));
  const page = join("renderer", "lib", "render-engine", "boot");
  const bridge = join("bridge", "render-engine", "index");
  await build({
    entryPoints: [page, bridge].map((entry) => ({ in: join("app", `${entry}.ts`), out: entry })),
    outdir: root,
    bundle: true,
    format: "iife",
    target: "chrome140",
    external: ["electron"],
    logLevel: "warning",
  });
  mkdirSync(join(root, "renderer"), { recursive: true });
  for (const name of ["render.html", "fonts"]) {
    cpSync(join("app", "renderer", name), join(root, "renderer", name), { recursive: true });
  }
  const dev = await createShell({ data: join(root, "data"), root });
  await dev.shell.app.whenReady();
  dev.shell.app.on("window-all-closed", () => undefined); // otherwise the app quits between jobs
  const { video } = createWindowsAdapter({ appRoot: root, shell: () => dev.shell });
  return {
    video,
    async render(spec) {
      const job = video.spawnRender(video.renderBinaryPath(), ["--spec", "-"]);
      const said = job.stdout ? text(job.stdout) : "";
      const closed = new Promise<number | null>((done) => job.once("close", done));
      job.stdin?.write(`${JSON.stringify(spec)}\n`);
      const code = await closed;
      const lines = (await said).split("\n").filter(Boolean);
      return { code, lines: lines.map((line): Record<string, unknown> => JSON.parse(line)) };
    },
    async stop() {
      await dev.stop();
      rmSync(root, { recursive: true, force: true });
    },
  };
}
