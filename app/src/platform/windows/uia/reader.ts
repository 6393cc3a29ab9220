/**
 * NAME     reader: the one ottervale-uia.exe that reads for the screen, the input and the apps area
 * PURPOSE  One process serves all reads. It also remembers the apps that the user was in, and each
 *          one's last-read window.
 * SCOPE    createUiaReader
 * NOTES    The reader works through its requests one at a time, so a short one behind a long one
 *          may run late.
 */
import { browserWindowId } from "#main/shared/browser-window.ts";
import type { PlatformIo } from "../../io.ts";
import { helperFinder } from "../helper-lookup.ts";
import { createProtoClient, type ProtoClient, SILENT_MS } from "../helpers/proto-client.ts";

const HELPER = "ottervale-uia";
const HELLO_NAME = "uia-reader";
const LAST_WINDOWS_MAX = 32;
const MAX_APP_ID = 200;
const WINDOW = /^0x[0-9a-f]{1,12}$/;

export interface UiaReader {
  path: () => string | null;
  /** The helper starts with the first request. */
  readonly client: ProtoClient;
  /**
   * Records an app that was in front or was read. Only such an app may be opened by its bare id.
   */
  meet(app: unknown): void;
  /** Returns every id seen on that app's windows; empty for an unseen app. */
  metAs(id: string): string[];
  /** Records the window that an app was read in. */
  noteWindow(app: unknown, window: unknown): void;
  /** The window that any of these apps was read in last. */
  lastWindow(ids: readonly string[]): string | null;
}

export function createUiaReader(io: PlatformIo): UiaReader {
  const path = helperFinder(HELPER, io);
  /** The newest last. */
  const windows = new Map<string, string>();
  const met = new Set<string>();
  return {
    path,
    client: createProtoClient({
      path,
      verify: io.verifyHash,
      spawn: io.spawn,
      clock: io.clock,
      helper: HELLO_NAME,
      silentMs: SILENT_MS,
    }),
    meet(app) {
      if (typeof app !== "string" || !app || app.length > MAX_APP_ID) return;
      met.add(app.toLowerCase());
    },
    metAs(id) {
      const key = id.toLowerCase();
      return [...met].filter((one) => one === key || browserWindowId(one) === key);
    },
    noteWindow(app, window) {
      if (typeof app !== "string" || typeof window !== "string") return;
      const id = app.trim().toLowerCase();
      const handle = window.toLowerCase();
      if (!id || id.length > MAX_APP_ID || !WINDOW.test(handle)) return;
      for (const key of new Set([id, browserWindowId(id)])) {
        windows.delete(key);
        windows.set(key, handle);
      }
      for (const oldest of windows.keys())
        if (windows.size > LAST_WINDOWS_MAX) windows.delete(oldest);
    },
    lastWindow(ids) {
      const wanted = new Set(ids.map((id) => id.toLowerCase()));
      return [...windows].findLast(([app]) => wanted.has(app))?.[1] ?? null;
    },
  };
}
