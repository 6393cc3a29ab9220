/**
 * NAME     index: movies and recordings on Windows
 * PURPOSE  The app's own export page, in a window that is never shown, stands in for the exporter
 *          of macOS.
 * SCOPE    createVideo
 * NOTES    The page decodes untrusted files, so it runs only in a session with no network access.
 */
import { statSync } from "node:fs";
import { join } from "node:path";
import { hardenSession } from "#main/services/security/harden-session.ts";
import { attempt } from "#main/shared/errors.ts";
import type { ShellSession } from "#main/shell/contract.ts";
import type { PlatformIo } from "../../io.ts";
import type { VideoArea } from "../../types.ts";
import { createDecode } from "./decode.ts";
import { ENGINE_PARTITION, EngineProcess } from "./engine-process.ts";

/** Substitutes for the macOS fonts that looks name. Urbanist ships with the app. */
const FONT_STAND_INS: ReadonlyMap<string, string> = new Map([
  ["Avenir Next", "Urbanist"],
  ["Futura", "Urbanist"],
  ["Helvetica Neue", "Arial"],
]);

export function createVideo({
  shell,
  appRoot,
  clock,
}: Pick<PlatformIo, "shell" | "appRoot" | "clock">): VideoArea {
  const page = join(appRoot, "renderer", "render.html");
  const bridge = join(appRoot, "bridge", "render-engine", "index.js");
  const fontStandIns = Object.fromEntries(FONT_STAND_INS);
  let session: ShellSession | undefined;

  const renderBinaryPath = (): string | null =>
    attempt(() => statSync(page).isFile()) ? page : null;

  /** Null where its window or its session cannot be made, or not yet. */
  function start(bedOnly: boolean): EngineProcess | null {
    const { BrowserWindow, MessageChannelMain, session: sessions } = shell();
    if (!BrowserWindow || !MessageChannelMain || !sessions) return null;
    session ??= attempt(() =>
      hardenSession(sessions.fromPartition(ENGINE_PARTITION), { network: "none" }),
    );
    if (!session) return null;
    return new EngineProcess({
      shell: { BrowserWindow, MessageChannelMain },
      page,
      bridge,
      start: { bedOnly, fontStandIns },
    });
  }

  return {
    renderBinaryPath,
    renderTrusted: (bin) => !!bin && bin === renderBinaryPath(),
    spawnRender(bin, args, _opts) {
      if (!bin || bin !== renderBinaryPath()) throw new Error("the exporter failed its check");
      const engine = start(args.includes("--bed-only"));
      if (!engine) throw new Error("the exporter could not start");
      return engine;
    },
    outsideEditors: () => [],
    fontStandIns: () => FONT_STAND_INS,
    decode: createDecode({ start: () => (renderBinaryPath() ? start(false) : null), clock }),
  };
}
