/**
 * NAME     event-sink: records named events in local files when enabled
 * PURPOSE  The user can inspect and delete the records. Nothing is uploaded.
 * SCOPE    TelemetrySink. Disabled by default.
 * NOTES    No caller yet. One file per UTC day and one JSON line per event, with its breadcrumbs.
 */
import { appendFileSync, existsSync, mkdirSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { hostname, tmpdir, userInfo } from "node:os";
import { join } from "node:path";
import { hostSystem } from "#main/shared/system.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { errorMessage } from "#main/shared/errors.ts";
import { isRecord, sha256 } from "#main/shared/values.ts";
import { ALL_EVENTS } from "./events.ts";

export const BREADCRUMB_MAX = 32;
const MESSAGE_MAX = 240;
const FILE_PREFIX = "events-";

export interface TelemetryOptions {
  enabled?: boolean;
  rootDir?: string;
  userDataDir?: string;
  machineId?: string;
  /** ms since 1970. */
  now?: () => number;
}

export interface Breadcrumb {
  ts: string;
  category: string;
  message: string;
  data?: Record<string, unknown>;
}

export type Captured =
  | { ok: true; file: string }
  | { ok: false; reason: "disabled" }
  | { ok: false; reason: "unknown-event"; name: string }
  | { ok: false; reason: "write-failed"; detail: string };

export class TelemetrySink {
  readonly #folder: string;
  readonly #machineId: string;
  readonly #now: () => number;
  #enabled: boolean;
  #trail: Breadcrumb[] = [];

  constructor(options: TelemetryOptions = {}) {
    const { enabled, rootDir, userDataDir, machineId, now = Date.now } = options;
    this.#enabled = enabled === true;
    this.#folder =
      rootDir || (userDataDir ? join(userDataDir, "telemetry") : join(tmpdir(), "moxel-telemetry"));
    this.#machineId = machineId || deriveMachineId();
    this.#now = now;
  }

  setEnabled(on: boolean): void {
    this.#enabled = on;
  }
  isEnabled(): boolean {
    return this.#enabled;
  }

  breadcrumb(category: string, message: string, data?: Record<string, unknown>): void {
    if (!this.#enabled) return;
    const crumb = {
      ts: this.#timestamp(),
      category: category || "generic",
      message: cutText(message, MESSAGE_MAX),
    };
    this.#trail.push(isRecord(data) ? { ...crumb, data } : crumb);
    this.#trail = this.#trail.slice(-BREADCRUMB_MAX);
  }

  capture(name: string, properties?: Record<string, unknown>): Captured {
    if (!this.#enabled) return { ok: false, reason: "disabled" };
    if (!ALL_EVENTS.some((event) => event === name)) {
      return { ok: false, reason: "unknown-event", name };
    }
    const ts = this.#timestamp();
    const record = {
      ts,
      event: name,
      properties: isRecord(properties) ? properties : {},
      breadcrumbs: this.#trail,
      machine_id: this.#machineId,
    };
    this.#trail = [];
    try {
      const file = this.#fileOf(dayOf(ts));
      mkdirSync(this.#folder, { recursive: true, mode: 0o700 });
      appendFileSync(file, `${JSON.stringify(record)}\n`, { mode: 0o600 });
      return { ok: true, file };
    } catch (error) {
      return { ok: false, reason: "write-failed", detail: errorMessage(error) };
    }
  }

  /** `day` as "2026-01-31"; today without one. Damaged lines are left out. */
  readDay(day: string = dayOf(this.#timestamp())): unknown[] {
    if (!/^\d{4}-\d{2}-\d{2}$/.test(day)) return [];
    try {
      return readFileSync(this.#fileOf(day), "utf8").split("\n").flatMap(parseLine);
    } catch {
      return [];
    }
  }

  purge(): { ok: true; deleted: number } | { ok: false; reason: "purge-failed"; detail: string } {
    try {
      if (!existsSync(this.#folder)) return { ok: true, deleted: 0 };
      const files = readdirSync(this.#folder).filter((name) => name.startsWith(FILE_PREFIX));
      for (const name of files) rmSync(join(this.#folder, name));
      return { ok: true, deleted: files.length };
    } catch (error) {
      return { ok: false, reason: "purge-failed", detail: errorMessage(error) };
    }
  }

  #timestamp(): string {
    return new Date(this.#now()).toISOString();
  }
  #fileOf(day: string): string {
    return join(this.#folder, `${FILE_PREFIX}${day}.jsonl`);
  }
}

/** Returns an anonymous identifier for this computer. */
function deriveMachineId(): string {
  try {
    const seed = [hostname(), userInfo().username, hostSystem()].join("|");
    return sha256(seed).slice(0, 24);
  } catch {
    return `anon-${"0".repeat(24)}`;
  }
}

function parseLine(line: string): unknown[] {
  try {
    return line ? [JSON.parse(line)] : [];
  } catch {
    return [];
  }
}

function dayOf(timestamp: string): string {
  return timestamp.slice(0, 10);
}
