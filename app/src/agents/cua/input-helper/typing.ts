/**
 * NAME     typing: the ways in which the agent's text reaches another app
 * PURPOSE  Text goes in at the caret, or replaces a one-line field. A document is never replaced.
 * SCOPE    createTyping, for index.ts
 */
import { LINE_ROLES, TEXT_BOX_MIN_PT } from "#main/agents/gates/element-roles.ts";
import { isChatApp, isCodeEditor } from "#main/agents/gates/step-effect/index.ts";
import type { InsertResult, TextInjector } from "#main/screen/ax/focused-field.ts";
import type { Platform } from "#main/platform/types.ts";
import { typeChunks } from "#main/platform/windows/type-chunks.ts";
import { isPositiveCount } from "#main/shared/values.ts";
import { ABORTED, type HelperEnd, type RunRequest } from "./run-helper.ts";
import type { HelperCap } from "./caps.ts";
import type { Posted, TypeArgs, VerbRefusal, VerbResult } from "./types.ts";

const DEADLINE_MS = 3000;
/** The real keyboard types one character at a time. */
const KEYBOARD_MS_PER_UNIT = 50;
const MAX_DEADLINE_MS = 120_000;
/** The text inserter cannot be stopped. It takes about 100 ms for this much text. */
const INSERT_PART_UNITS = 200;
const MAX_CHUNK_SIZE = 4096;
const MAX_SLEEP_MS = 5000;

/** The text inserter's reasons for not being there at all. */
const NO_INSERTER: ReadonlySet<string> = new Set(["binary-missing", "not-darwin", "unsupported"]);

export interface FocusedField {
  pid: number | null;
  role: string;
  /** The app's id. */
  app?: string | undefined;
  /** In points. */
  height?: number | undefined;
}

export interface TypingDeps {
  system: Platform["id"];
  caps: () => Promise<ReadonlySet<string>>;
  run: (request: RunRequest) => Promise<HelperEnd | VerbRefusal>;
  readPosted: (end: HelperEnd, tier: string) => VerbResult<Posted>;
  textInput: () => Pick<TextInjector, "insertText" | "injectText">;
  /** Null when it cannot be read. */
  readFocusedField: () => Promise<FocusedField | null>;
}

export function createTyping(deps: TypingDeps) {
  const { system, caps, run, readPosted, textInput, readFocusedField } = deps;

  async function typeByHelper(
    args: Pick<TypeArgs, "text" | "signal" | "pid">,
    { hid, deadlineMs }: { hid: boolean; deadlineMs: number },
  ): Promise<VerbResult<Posted>> {
    const { text, signal, pid } = args;
    const flags = ["--type-stdin", ...(hid ? ["--hid"] : []), "--pid", String(pid)];
    const end = await run({ args: flags, text, signal, deadlineMs });
    return "reason" in end ? end : readPosted(end, hid ? "hid" : "unicode-pid");
  }

  async function insert(args: TypeArgs): Promise<VerbResult<Posted>> {
    const { text, pid, signal } = args;
    if (isPositiveCount(pid) && (await caps()).has("type-stdin"))
      return typeByHelper(args, { hid: false, deadlineMs: DEADLINE_MS });
    let done: VerbResult<Posted> = { ok: true };
    for (const part of typeChunks(text, INSERT_PART_UNITS)) {
      if (signal?.aborted) return ABORTED;
      done = readInserted(await textInput().insertText(part));
      if (!done.ok) return done;
    }
    return done;
  }

  /** Replaces the content of a one-line field. Anywhere else, the text goes in at the caret. */
  async function setField(args: TypeArgs): Promise<VerbResult<Posted>> {
    const field = await readFocusedField().catch(() => null);
    if (args.signal?.aborted) return ABORTED;
    // The field of whatever app is in front has been read.
    if (isPositiveCount(args.pid) && isPositiveCount(field?.pid) && field?.pid !== args.pid)
      return { ok: false, reason: "key-needs-front-app" };
    if (!field || !isOneLine(field, system))
      return insert({ ...args, pid: field?.pid ?? args.pid });
    return readInserted(await textInput().injectText(args.text));
  }

  return async function type(args: TypeArgs): Promise<VerbResult<Posted>> {
    const { text, insert: inserts, hid, pid, chunkSize = 20, sleepMs = 10 } = args;
    if (typeof text !== "string" || text === "") return { ok: false, reason: "bad-text" };
    if (!(chunkSize > 0 && chunkSize <= MAX_CHUNK_SIZE))
      return { ok: false, reason: "bad-chunk-size" };
    if (!(sleepMs >= 0 && sleepMs <= MAX_SLEEP_MS)) return { ok: false, reason: "bad-sleep-ms" };
    if (!inserts) return setField(args);
    if (!hid) return insert(args);
    if (!isPositiveCount(pid)) return { ok: false, reason: "no-target-pid" };
    const needed: HelperCap = "hid-keys";
    if (!(await caps()).has(needed)) return { ok: false, reason: "unsupported", detail: needed };
    const deadlineMs = Math.min(DEADLINE_MS + KEYBOARD_MS_PER_UNIT * text.length, MAX_DEADLINE_MS);
    return typeByHelper(args, { hid: true, deadlineMs });
  };
}

/**
 * On Windows the message box of a chat and the text of a code editor have the role of a one-line field, whatever their
 * height. Setting them would replace a draft or a whole file.
 */
function isOneLine({ role, app, height = 0 }: FocusedField, system: Platform["id"]): boolean {
  if (!LINE_ROLES.has(role)) return false;
  return (
    system !== "windows" || (height < TEXT_BOX_MIN_PT && !isChatApp(app) && !isCodeEditor(app))
  );
}

/** A missing inserter is told apart from a field that refuses: the task can then go on with screen control. */
function readInserted(done: InsertResult): VerbResult<Posted> {
  if (done.ok || !NO_INSERTER.has(done.reason)) return done;
  return { ok: false, reason: "text-inject-unavailable", detail: done.reason };
}
