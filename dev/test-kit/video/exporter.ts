/**
 * NAME     exporter: the export page in a browser, without the rest of the app
 * PURPOSE  Movies and recordings go through the code that ships for Windows.
 * SCOPE    startExporter
 */
import { cpSync, mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { build } from "esbuild";
import { createShell } from "#dev/shell/index.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import { createWindowsAdapter } from "#main/platform/windows/index.ts";
import { readLines } from "#main/platform/lines.ts";
import type { Platform } from "#main/platform/types.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";

type Line = Record<string, unknown>;

export interface Exporter {
  /** The Windows adapter, whose `video` area reads recordings in the page. */
  platform: Platform;
  /** Runs one export, and returns its exit status and the lines that it wrote. */
  render(
    spec: RenderSpecWire,
    onLine?: (line: Line, cancel: () => void) => void,
  ): Promise<{ code: number | null; lines: Line[] }>;
  stop(): Promise<void>;
}

/** `built`: the folder of the built app. Without one, the page is built from its sources. */
export async function startExporter(built?: string): Promise<Exporter> {
  const folder = mkdtempSync(join(tmpdir(), "ottervale-exporter-"));
  const root = built ?? (await buildPage(folder));
  const dev = await createShell({ data: join(folder, "data"), root });
  await dev.shell.app.whenReady();
  dev.shell.app.on("window-all-closed", () => undefined); // otherwise the app quits between jobs
  const platform = createWindowsAdapter({ appRoot: root, shell: () => dev.shell });
  const { video } = platform;
  return {
    platform,
    async render(spec, onLine) {
      const job = video.spawnRender(video.renderBinaryPath(), ["--spec", "-"]);
      const lines: Line[] = [];
      if (job.stdout) {
        readLines(job.stdout, (text) => {
          const line: Line = JSON.parse(text);
          lines.push(line);
          onLine?.(line, () => job.stdin?.write("cancel\n"));
        });
      }
      const closed = new Promise<number | null>((done) => job.once("close", done));
      job.stdin?.write(`${JSON.stringify(spec)}\n`);
      return { code: await closed, lines };
    },
    async stop() {
      await dev.stop();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** Returns the folder, as the root of an app that has this page alone. */
async function buildPage(folder: string): Promise<string> {
  const sources = join(projectRoot(), "app");
  const page = join("renderer", "lib", "render-engine", "boot");
  const bridge = join("bridge", "render-engine", "index");
  await build({
    absWorkingDir: projectRoot(),
    entryPoints: [page, bridge].map((entry) => ({ in: join(sources, `${entry}.ts`), out: entry })),
    outdir: folder,
    bundle: true,
    format: "iife",
    target: "chrome140",
    external: ["electron"],
    logLevel: "warning",
  });
  mkdirSync(join(folder, "renderer"), { recursive: true });
  for (const name of ["render.html", "fonts"]) {
    const from = join(sources, "renderer", name);
    cpSync(from, join(folder, "renderer", name), { recursive: true });
  }
  return folder;
}
