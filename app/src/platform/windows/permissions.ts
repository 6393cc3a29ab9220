/**
 * NAME     permissions: what the user has allowed the app on Windows
 * PURPOSE  Only the user can turn the microphone's switch on. Reading the screen and sending input
 *          need no permission.
 * SCOPE    createPermissions; readerInSession, its pure half
 */
import { attempt } from "#main/shared/errors.ts";
import { type PlatformIo, runFailure } from "../io.ts";
import type { MediaGrant, PermissionsArea } from "../types.ts";
import { systemTool } from "./system-folder.ts";

const PANE: ReadonlyMap<string, string> = new Map([
  ["microphone", "ms-settings:privacy-microphone"],
  ["taskbar", "ms-settings:taskbar"],
]);
const MIC_WORD = new Map<unknown, MediaGrant>([
  ["granted", "granted"],
  ["denied", "denied"],
  ["restricted", "denied"], // the switch of the whole device is the user's too
  ["not-determined", "unknown"], // Windows never asks, so there is no answer to wait for
  ["unknown", "unknown"],
]);
const READERS: ReadonlySet<string> = new Set(["narrator.exe", "nvda.exe", "jfw.exe"]);
const LIST_LIMITS = { timeout: 2000, maxBuffer: 4 * 1024 * 1024 };

export function createPermissions({
  shell,
  run,
  env,
}: Pick<PlatformIo, "shell" | "run" | "env">): PermissionsArea {
  function microphone(): MediaGrant | null {
    const reply = attempt(() => shell().systemPreferences?.getMediaAccessStatus("microphone"));
    return MIC_WORD.get(reply) ?? null;
  }
  return {
    mediaStatus(kind) {
      if (kind === "screen") return "granted";
      return kind === "microphone" ? microphone() : null;
    },
    axTrusted: (_prompt) => true,
    async askMicrophone() {
      const status = microphone();
      if (status === null) return { ok: false, reason: "failed" };
      return { ok: true, granted: status === "granted" };
    },
    settingsAddress: (kind) => PANE.get(kind) ?? null,
    async screenReaderOn() {
      try {
        const args = ["/NH", "/FO", "CSV"];
        const { stdout } = await run(systemTool(env, "tasklist.exe"), args, LIST_LIMITS);
        const on = readerInSession(stdout, process.pid);
        return on === null ? { ok: false, reason: "failed" } : { ok: true, on };
      } catch (error) {
        const { reason } = runFailure(error);
        return { ok: false, reason: reason === "spawn-failed" ? reason : "failed" };
      }
    },
  };
}

/** Another user's screen reader does not count; null when the list does not even hold this process. */
export function readerInSession(list: string, pid: number): boolean | null {
  const rows = list.split("\n").flatMap((line) => {
    // By the quotes: a number in a cell may hold commas of its own.
    const cells = [...line.matchAll(/"([^"]*)"/g)].map(([, cell = ""]) => cell);
    const [image = "", id, , session] = cells;
    return session === undefined ? [] : [{ image: image.toLowerCase(), id: Number(id), session }];
  });
  const own = rows.find(({ id }) => id === pid);
  if (!own) return null;
  return rows.some(({ image, session }) => session === own.session && READERS.has(image));
}
