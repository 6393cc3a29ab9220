/**
 * NAME     browser-commands: what tests that run in Chromium can ask of this computer
 * SCOPE    Loaded by the tests' configuration. Tests call `commands` of "vitest/browser".
 */
import { mkdtempSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { BrowserCommand } from "vitest/node";
import { ffmpeg } from "../video/ffmpeg.ts";

declare module "vitest/browser" {
  interface BrowserCommands {
    /** Returns the file that ffmpeg makes with these options, as a data URL. */
    makeMedia(options: string): Promise<string>;
  }
}

/** Through a file, since the index of a movie is written last. */
export const makeMedia: BrowserCommand<[options: string]> = (_context, options) => {
  const folder = mkdtempSync(join(tmpdir(), "ottervale-media-"));
  const file = join(folder, "media");
  try {
    ffmpeg(options, file);
    return `data:;base64,${readFileSync(file).toString("base64")}`;
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
};
