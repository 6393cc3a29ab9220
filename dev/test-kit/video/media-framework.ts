/**
 * NAME     media-framework: the macOS adapter over ffmpeg, without child processes of its own
 * PURPOSE  What the app reads through the Mac's media framework is tested on real recordings, on any system.
 */
import { basename } from "node:path";
import { mediaScript } from "#dev/stand-ins/native-helpers/media-scripts.ts";
import { mediaTools } from "#dev/stand-ins/native-helpers/media-tools.ts";
import { createMacAdapter } from "#main/platform/mac/index.ts";
import type { Runner } from "#main/platform/types.ts";

/** Fails as the real tools do: with what they print to standard error. */
export const runMediaTool: Runner = async (program, args) => {
  const name = basename(program);
  try {
    const script = name === "osascript" ? mediaScript([...args]) : null;
    const stdout = script ? await script() : mediaTools.get(name)?.([...args]);
    if (typeof stdout === "string") return { stdout, stderr: "" };
  } catch (error) {
    const stderr = `execution error: Error: ${String(error)} (-2700)\n`;
    throw Object.assign(new Error(`Command failed: ${name}`), { code: 1, stderr });
  }
  throw Object.assign(new Error(`Command failed: ${name}`), { code: 1, stderr: "" });
};

export const mediaFramework = createMacAdapter({ run: runMediaTool });
