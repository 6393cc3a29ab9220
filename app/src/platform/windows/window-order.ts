/**
 * NAME     window-order: what only the input helper can do with windows
 * PURPOSE  A running app comes forward instead of being launched again, and our own windows neither
 *          hide the taskbar nor stay behind.
 * SCOPE    raiseApp, frontWindow, markNonRude
 * NOTES    Each function holds the helper for one request. The helper refuses windows that it may
 *          not touch.
 */
import { isRecord } from "#main/shared/values.ts";
import type { PlatformEnvelope } from "../types.ts";
import { type InputHelper, plainWord } from "./helpers/input-helper.ts";

const RAISE_MS = 2500;
const OWN_WINDOW_MS = 1500;
const MAX_APP_IDS = 8;
const MAX_HANDLE = 2n ** 48n;
const HANDLE = /^0x[0-9a-f]{1,12}$/;

export type Raised = PlatformEnvelope<{
  result: "raised" | "no-window" | "refused";
  why?: string;
}>;

/** `prefer` is the window to take when it is one of that app's, as the reader names it. */
export async function raiseApp(
  helper: InputHelper,
  ids: readonly string[],
  prefer: string | null,
): Promise<Raised> {
  const app = ids.filter(Boolean).slice(0, MAX_APP_IDS);
  if (app.length === 0) return { ok: false, reason: "failed", detail: "bad-args" };
  const window = prefer?.toLowerCase() ?? "";
  const args = { app, ...(HANDLE.test(window) ? { prefer: window } : {}) };
  const reply = await helper.ask("window.raise", args, { deadlineMs: RAISE_MS });
  return reply.ok ? readResult(reply.data, ["raised", "no-window", "refused"]) : reply;
}

/** Bypasses Windows' foreground lock, for a window opened by the user's own shortcut. */
export async function frontWindow(
  helper: InputHelper,
  handle: Buffer,
): Promise<PlatformEnvelope<{ result: "fronted" | "refused"; why?: string }>> {
  const hwnd = handleText(handle);
  if (!hwnd) return { ok: false, reason: "failed", detail: "bad-args" };
  const reply = await helper.ask("window.front", { hwnd }, { deadlineMs: OWN_WINDOW_MS });
  return reply.ok ? readResult(reply.data, ["fronted", "refused"]) : reply;
}

/** Windows hides the taskbar for a window as large as the screen, unless it carries the property `NonRudeHWND`. */
export async function markNonRude(helper: InputHelper, handle: Buffer): Promise<PlatformEnvelope> {
  const hwnd = handleText(handle);
  if (!hwnd) return { ok: false, reason: "failed", detail: "bad-args" };
  const reply = await helper.ask("window.nonRude", { hwnd }, { deadlineMs: OWN_WINDOW_MS });
  return reply.ok ? { ok: true } : reply;
}

/** The helper's name for a window, from the bytes that the shell gives as its native handle. */
export function handleText(handle: Buffer): string | null {
  if (handle.length !== 8 && handle.length !== 4) return null;
  const value = handle.length === 8 ? handle.readBigUInt64LE() : BigInt(handle.readUInt32LE());
  return value > 0n && value <= MAX_HANDLE ? `0x${value.toString(16)}` : null;
}

function readResult<Result extends string>(
  data: unknown,
  results: readonly Result[],
): PlatformEnvelope<{ result: Result; why?: string }> {
  const reply = isRecord(data) ? data : {};
  const result = results.find((one) => one === reply["result"]);
  if (!result) return { ok: false, reason: "bad-reply" };
  const why = result === "refused" ? plainWord(reply["why"]) : undefined;
  return { ok: true, result, ...(why ? { why } : {}) };
}
