/**
 * NAME     screen: the accessibility reader and the displays of macOS
 * PURPOSE  Each read runs the native reader once and returns its output unchanged.
 * SCOPE    createScreen
 * NOTES    No limit on what the reader prints: a scene with its menus runs past 100 KB.
 */
import type { Display } from "#main/shell/contract.ts";
import type { PlatformIo } from "../io.ts";
import { parseReply, runHelper } from "../run-helper.ts";
import type { DisplayMapEntry, ScreenArea } from "../types.ts";
import { helperFinder } from "./helper-lookup.ts";

const DEFAULT_TIMEOUT_MS = 5000;
const MAX_DISPLAYS = 16;
const MAX_COORD = 1_000_000;
const [SCALE_MIN, SCALE_MAX] = [0.5, 8];

export function createScreen(io: PlatformIo): ScreenArea {
  const axBinaryPath = helperFinder("ax-reader", io);
  return {
    axBinaryPath,
    async axRun(argv, opts) {
      const path = axBinaryPath();
      if (!path) throw new Error("ax-reader binary not present");
      if (io.verifyHash(path) !== true) throw new Error("ax-reader integrity check failed");
      const asked = opts?.timeoutMs ?? 0;
      const { stdout, ...ended } = await runHelper(io.spawn, path, argv, {
        timeoutMs: Number.isFinite(asked) && asked > 0 ? asked : DEFAULT_TIMEOUT_MS,
        signal: opts?.signal,
      });
      return { ...ended, ...parseReply(stdout) };
    },
    hasReader: () => true,
    displayMap() {
      try {
        const displays = io.shell().screen?.getAllDisplays() ?? [];
        return displays.flatMap(entryOf).slice(0, MAX_DISPLAYS);
      } catch {
        return [];
      }
    },
    // The helpers of macOS convert points themselves.
    keepDisplayMap: () => Promise.resolve({ ok: true, kept: false }),
  };
}

function entryOf({ id, bounds, scaleFactor }: Display): DisplayMapEntry[] {
  const { x, y, width, height } = bounds;
  const sane =
    Number.isSafeInteger(id) &&
    [x, y, width, height].every((side) => Number.isInteger(side) && Math.abs(side) <= MAX_COORD) &&
    Math.min(width, height) > 0;
  if (!sane) return [];
  const scale = scaleFactor >= SCALE_MIN && scaleFactor <= SCALE_MAX ? scaleFactor : 1;
  const pixels = (points: number) => Math.round(points * scale) + 0; // never -0
  return [
    {
      id,
      dip: { x, y, width, height },
      px: { x: pixels(x), y: pixels(y), width: pixels(width), height: pixels(height) },
      scale,
    },
  ];
}
