/**
 * NAME     audit: a log of each edit, without a word of what it holds
 * PURPOSE  The user can ask what the team did. Records are rebuilt from a list of allowed fields, so no
 *          text, path or name of the user's or the engine's can enter.
 * NOTES    A record that can't be written is dropped. The log never breaks an edit.
 */
import { appendFileSync, chmodSync, mkdirSync, rmSync, statSync } from "node:fs";
import { isAbsolute, join } from "node:path";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { namesIn, readTextIfExists } from "#main/shared/files.ts";
import { isNumber, isRecord, parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import { RUN_EVENTS, RUN_STATES } from "./gates/run/lane-transition.ts";

const RETAIN_DAYS = 30;
const MAX_RUNS = 200;
const MAX_RUN_BYTES = 512 * 1024;
const DAY_MS = 86_400_000;

/** Undefined leaves the field out. */
type Form = (value: unknown) => unknown;

const like =
  (pattern: RegExp): Form =>
  (value) =>
    typeof value === "string" && pattern.test(value) ? value : undefined;
const oneOf =
  (words: readonly string[] | string): Form =>
  (value) =>
    (typeof words === "string" ? words.split(" ") : words).find((word) => word === value);
const whole: Form = (value) => (Number.isSafeInteger(value) ? value : undefined);
const finite: Form = (value) => (isNumber(value) ? value : undefined);
const flag: Form = (value) => (typeof value === "boolean" ? value : undefined);

const RUN_ID = /^[a-z\d][a-z\d-]{0,63}$/i;
const id = like(RUN_ID);
const token = like(/^[a-z\d][a-z\d._-]{0,47}$/i);
const hash = like(/^[0-9a-f]{64}$/);
const fraction = like(/^-?\d{1,15}\/\d{1,15}s?$/);
const tokens: Form = (value) => {
  if (!Array.isArray(value)) return undefined;
  const kept = value.filter((item) => token(item) !== undefined).slice(0, 10);
  return kept.length > 0 ? kept : undefined;
};

type Fields = readonly (readonly [name: string, form: Form])[];
const nested =
  (fields: Fields): Form =>
  (value) => {
    const record = rebuilt(value, fields);
    return Object.keys(record).length > 0 ? record : undefined;
  };

const TYPES =
  "transition refused question answer approval plan fact calls file xmllint apple-event inventory " +
  "offer session postcondition qc stop proof-retry";
const VERDICT =
  "verified unverified failed refused declined timeout blocked later open-failed not-run skipped";

/** In the order in which they are written. */
const FIELDS: Fields = [
  ["at", like(/^[\d:.TZ+-]{1,40}$/)],
  ["runId", id],
  ["jobId", id],
  ["parent", id],
  ["r", whole],
  ["type", (value) => oneOf(TYPES)(value) ?? "fact"],
  ["from", oneOf(RUN_STATES)],
  ["to", oneOf(RUN_STATES)],
  ["event", oneOf(RUN_EVENTS)],
  ["entry", oneOf("voice typed desk studio")],
  ["via", oneOf("click voice setting typed desk studio card notch")],
  ...["credits", "stages", "bytes", "calls", "n"].map((name) => [name, whole] as const),
  ["plan_hash", hash],
  ["blocked", tokens],
  ["gaps", tokens],
  ...["question_id", "need", "fact", "why", "recipe", "offer_id", "post"].map(
    (name) => [name, token] as const,
  ),
  [
    "kind",
    oneOf(
      "start budget confirm open by-hand add import export carry-on price storyboard broll organise proof " +
        "proof-look proof-hand",
    ),
  ],
  ["heard", flag],
  ["met", flag],
  ["choice", oneOf("yes no")],
  ["transport", oneOf("cli gateway")],
  ["cost", finite],
  ["duration_s", finite],
  [
    "file",
    nested([
      // A written file's own name is made by this app.
      ["name", like(/^[^/\\\p{Cc}]{1,255}$/u)],
      ["bytes", whole],
      ["sha256", hash],
    ]),
  ],
  [
    "xmllint",
    nested([
      ["ok", flag],
      ["why", token],
      ["version", like(/^\d{1,2}\.\d{1,3}$/)],
    ]),
  ],
  [
    "apple_event",
    nested([
      ["verb", oneOf("open")],
      ["bundle", like(/^[a-z\d-]+(?:\.[a-z\d-]+)+$/i)],
      ["sha256", hash],
    ]),
  ],
  [
    "inventory",
    nested([
      ["status", oneOf(VERDICT)],
      ["why", token],
      ["by", token],
      ["polls", whole],
      ["frame_duration", fraction],
      ["duration", fraction],
      ["frames_apart", finite],
    ]),
  ],
  ["verdict", oneOf(VERDICT)],
  ["code", token],
  ["reason", token],
  ["session", id],
  ["outcome", oneOf("ok declined blocked failed stopped unverified")],
  [
    "qc",
    nested([
      ["passed", whole],
      ["failed", whole],
      ["blocked", whole],
    ]),
  ],
];

export function sanitizeRecord(given: unknown): UnknownRecord {
  return rebuilt(given, FIELDS);
}

function rebuilt(given: unknown, fields: Fields): UnknownRecord {
  const record = isRecord(given) ? given : {};
  return Object.fromEntries(
    fields
      .map(([name, form]) => [name, form(record[name])] as const)
      .filter(([, value]) => value !== undefined),
  );
}

export interface EditingAudit {
  readonly dir: string;
  /** Returns false if the record was dropped. */
  write: (runId: string, record: UnknownRecord) => boolean;
  read: (runId: string) => UnknownRecord[];
  /** Returns how many files went. */
  prune: () => number;
}

export interface EditingAuditOptions {
  dir: string;
  clock: Pick<Clock, "now">;
  maxRunBytes?: number;
}

export function createEditingAudit({
  dir,
  clock,
  maxRunBytes = MAX_RUN_BYTES,
}: EditingAuditOptions): EditingAudit {
  if (!isAbsolute(dir)) throw new TypeError("createEditingAudit: dir must be an absolute path");
  const fileOf = (runId: string) => join(dir, `${runId}.jsonl`);

  function append(runId: string, record: UnknownRecord): boolean {
    mkdirSync(dir, { recursive: true, mode: 0o700 });
    chmodSync(dir, 0o700);
    const at = new Date(clock.now()).toISOString();
    const line = `${JSON.stringify(sanitizeRecord({ ...record, runId, at }))}\n`;
    const file = fileOf(runId);
    const size = statSync(file, { throwIfNoEntry: false })?.size ?? 0;
    if (size + Buffer.byteLength(line) > maxRunBytes) return false;
    appendFileSync(file, line, { mode: 0o600 });
    chmodSync(file, 0o600);
    return true;
  }

  return {
    dir,
    write: (runId, record) => RUN_ID.test(runId) && attempt(() => append(runId, record)) === true,
    read(runId) {
      const text = RUN_ID.test(runId) ? attempt(() => readTextIfExists(fileOf(runId))) : null;
      // A line can be torn by a crash.
      return (text ?? "").split("\n").flatMap((line) => {
        const record = parseRecord(line);
        return record ? [sanitizeRecord(record)] : [];
      });
    },
    prune() {
      const logs = namesIn(dir)
        .filter((name) => name.endsWith(".jsonl") && RUN_ID.test(name.slice(0, -6)))
        .flatMap((name) => {
          const path = join(dir, name);
          const found = attempt(() => statSync(path));
          return found ? [{ path, at: found.mtimeMs }] : [];
        })
        .toSorted((a, b) => b.at - a.at);
      const oldest = clock.now() - RETAIN_DAYS * DAY_MS;
      const old = logs.filter(({ at }, index) => at < oldest || index >= MAX_RUNS);
      return old.filter(({ path }) => attempt(() => (rmSync(path), true)) === true).length;
    },
  };
}
