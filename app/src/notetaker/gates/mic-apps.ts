/**
 * NAME     mic-apps: writes and reads the report of which apps use the microphone
 * PURPOSE  Both systems report in the same form, so one call watch serves both.
 * SCOPE    MicApp, micUseText, parseMicUse and inProcessTree; pure
 */
import { isNumber, isPositiveCount, isRecord } from "#main/shared/values.ts";
import { cutText } from "#page/lib/common/cut-text.ts";

export interface MicApp {
  /** A bundle id; on Windows a package's application id or an image name. */
  bundle: string;
  name: string;
  pid: number;
  /** An old system cannot say which app it is. All such entries share one key. */
  legacy: boolean;
  key: string;
  /** On Windows: the process belongs to the app in front. */
  frontTree?: boolean;
}
export interface ProcessParent {
  pid: number;
  ppid: number;
}

export const LEGACY_KEY = "legacy";
export const MIC_APPS_MAX = 32;
const BUNDLE_MAX = 200;
const NAME_MAX = 80;
const PROCESS_DEPTH = 64;

/** The report on Windows. On macOS, the notch helper writes it. */
export function micUseText(users: readonly { app: string; name: string; pid: number }[]): string {
  const apps = users.slice(0, MIC_APPS_MAX).flatMap(({ app, name, pid }) => {
    const bundle = cutText(app.trim(), BUNDLE_MAX);
    return bundle ? [{ bundle, name: cutText(name, NAME_MAX), pid, legacy: false }] : [];
  });
  return JSON.stringify(apps);
}

/** Returns an empty list for malformed text. */
export function parseMicUse(text: string): MicApp[] {
  const apps = listOf(text).slice(0, MIC_APPS_MAX);
  return apps.flatMap((entry) => {
    if (!isRecord(entry)) return [];
    const bundle = cutText(textOf(entry["bundle"]), BUNDLE_MAX);
    const name = cutText(textOf(entry["name"]), NAME_MAX);
    const pid = isNumber(entry["pid"]) && Number.isInteger(entry["pid"]) ? entry["pid"] : 0;
    const legacy = entry["legacy"] === true;
    const key = legacy ? LEGACY_KEY : bundle || name || (pid ? String(pid) : "");
    return key ? [{ bundle, name, pid, legacy, key }] : [];
  });
}

/** Whether `rootPid` is the process or one of its ancestors. */
export function inProcessTree(
  pid: number,
  rootPid: number,
  rows: readonly ProcessParent[],
): boolean {
  if (!isPositiveCount(pid) || !isPositiveCount(rootPid)) return false;
  const parents = new Map(rows.map((row) => [row.pid, row.ppid]));
  let at = pid;
  for (let steps = 0; steps <= PROCESS_DEPTH; steps += 1) {
    if (at === rootPid) return true;
    const parent = parents.get(at);
    if (!isPositiveCount(parent) || parent === at) return false;
    at = parent;
  }
  return false;
}

function listOf(text: string): unknown[] {
  try {
    const list: unknown = JSON.parse(text);
    return Array.isArray(list) ? list : [];
  } catch {
    return [];
  }
}

function textOf(value: unknown): string {
  return typeof value === "string" ? value : "";
}
