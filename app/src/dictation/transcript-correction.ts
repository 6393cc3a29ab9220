/**
 * NAME     transcript-correction: what a model makes of words that were heard
 * PURPOSE  people read what they meant to say, and never wait long or lose a word for it
 * SCOPE    correctTranscript cleans or rewrites, resolveIntent parts text from commands, prewarmCleanup starts early;
 *          cleanupKeepsFidelity is for whoever types a cleaned text
 * NOTES    nothing here throws: whatever goes wrong, the words come back as they were heard
 */
import type { CleanupLevel } from "#bridge/types/settings.ts";
import type { ProviderHandle, StreamParams } from "#main/providers/types.ts";
import { CLEANUP_LEVELS, DEFAULTS } from "#main/services/settings/defaults.ts";
import { attempt } from "#main/shared/errors.ts";
import { type Clock, systemClock } from "#main/shared/clock.ts";
import type { FieldContext } from "#main/screen/ax/text-inject.ts";
import { isRecord, parseRecord, toText, type UnknownRecord } from "#main/shared/values.ts";
import { type DictationCommand, validateCommand } from "./dictation-commands.ts";
import type { ScreenContext } from "./screen-context.ts";

/** With "none" no model is asked; the others choose the rules that it is given. */
export const LEVELS = CLEANUP_LEVELS;
export const DEFAULT_LEVEL: CleanupLevel = DEFAULTS.dictationCleanupLevel;
/** Of one call. */
export const TIMEOUT_MS = 8000;
/** What a lane takes of UTF-8, prompt and words together: words that reach it alone need not be sent. */
export const LANE_INPUT_BYTES: ReadonlyMap<string, number> = new Map([
  ["cleanup", 4096],
  ["dictation-edit", 32_768],
  ["transcript-cleanup", 65_536],
]);

const GATEWAY_MAX_TOKENS = 64_000;
const MIN_TOKENS = 256;
/** Shorter utterances have nothing to clean. */
const MIN_WORDS = 3;
/** Times the length of what was said: beyond these a model has not cleaned the words but answered them. */
const MIN_LENGTH = 0.2;
const MAX_LENGTH = 3;
const REWRITE_MAX_GROWTH = 10;
const REWRITE_MAX_CHARS = 2000;
const MAX_COMMANDS = 8;

export interface CorrectionOptions {
  /** Made for this call; without one that is ready no call is made. */
  provider?: Pick<ProviderHandle, "ready" | "stream"> | null | undefined;
  /** Names and terms as they are spelt. */
  vocabulary?: readonly string[] | undefined;
  /** What was said just before. */
  recentTurns?: readonly string[] | undefined;
  speaker?: string | undefined;
  /** None: a line of a transcript. */
  mode?: "dictation" | "rewrite" | undefined;
  /** How to write it down; for a rewrite, what was asked for. */
  style?: string | { instruction?: string; formatting?: string } | null | undefined;
  /** The field that has the focus. */
  fieldContext?: FieldContext | null | undefined;
  screenContext?: ScreenContext | null | undefined;
  /** The words stay in it. */
  language?: string | null | undefined;
  level?: unknown;
  /** The lane on which a cleanup is metered. */
  feature?: string | undefined;
  sessionId?: string | null | undefined;
  onSkip?: ((reason: "too-long") => void) | undefined;
  signal?: AbortSignal | undefined;
  clock?: Pick<Clock, "after"> | undefined;
}

export interface Intent {
  text: string;
  commands: DictationCommand[];
}

export function normalizeLevel(level: unknown): CleanupLevel {
  const named = toText(level).trim().toLowerCase();
  return LEVELS.find((one) => one === named) ?? DEFAULT_LEVEL;
}

export async function correctTranscript(
  rawText: string,
  options: CorrectionOptions = {},
): Promise<string> {
  const { mode, style } = options;
  const level = normalizeLevel(options.level);
  if (level === "none" || wordsIn(rawText).length < MIN_WORDS) return rawText;
  const instruction = mode === "rewrite" ? styleOf(style).instruction.trim() : "";
  if (instruction) {
    const rewritten = await ask(rawText, rewriting(rawText, instruction, options), options);
    const most = Math.max(REWRITE_MAX_GROWTH * rawText.length, REWRITE_MAX_CHARS);
    return rewritten && rewritten.length <= most ? rewritten : rawText;
  }
  const cleaned = await ask(rawText, cleaning(rawText, level, options), options);
  const times = (cleaned?.length ?? 0) / rawText.length;
  return cleaned && times >= MIN_LENGTH && times <= MAX_LENGTH ? cleaned : rawText;
}

/** Parts an utterance into what to type and the commands said in it. */
export async function resolveIntent(
  rawText: string,
  options: CorrectionOptions = {},
): Promise<Intent> {
  const asHeard: Intent = { text: rawText, commands: [] };
  if (!rawText.trim()) return asHeard;
  const answer = await ask(rawText, parting(rawText, options), options);
  const parted = extractJsonObject(answer ?? "");
  if (typeof parted?.["text"] !== "string") return asHeard;
  const text = parted["text"].trim();
  if (text.length > MAX_LENGTH * rawText.length) return asHeard;
  const proposed = Array.isArray(parted["commands"]) ? parted["commands"] : [];
  const commands = proposed.slice(0, MAX_COMMANDS).flatMap((one) => validateCommand(one) ?? []);
  return { text, commands };
}

/** False when a model has put words of its own into a cleaned text. */
export function cleanupKeepsFidelity(raw: string, cleaned: string): boolean {
  const said = bareWords(raw);
  const written = bareWords(cleaned);
  if (written.length > 1.5 * said.length + 4) return false;
  const known = new Set(said);
  const added = written.filter((word) => !known.has(word)).length;
  // a short utterance needs room for a name that was misheard
  return added <= Math.max(3, Math.ceil(said.length / 4));
}

/** Starts what the next call will need while the user still speaks; answers whether there was anything to start. */
export function prewarmCleanup(
  provider: Partial<Pick<ProviderHandle, "ready" | "prewarm">> | null | undefined,
  { intent = false, level }: { intent?: boolean; level?: unknown } = {},
): boolean {
  const rules = normalizeLevel(level);
  if (!provider?.ready || (!intent && rules === "none")) return false;
  const prompt = intent
    ? { id: "dictation.intent", input: { text: "" } }
    : { id: "dictation.cleanup", input: { text: "", level: rules } };
  return provider.prewarm?.({ prompt, ...CLEANUP_ROUTE, webSearch: false }) ?? false;
}

/** The first object of a reply, whatever stands around it. */
export function extractJsonObject(text: string): UnknownRecord | null {
  const start = text.indexOf("{");
  if (start < 0) return null;
  let depth = 0;
  let isQuoted = false;
  for (let at = start; at < text.length; at++) {
    const char = text[at];
    if (isQuoted && char === "\\") at++;
    else if (char === '"') isQuoted = !isQuoted;
    else if (isQuoted) continue;
    else if (char === "{") depth++;
    else if (char === "}" && --depth === 0) return parseRecord(text.slice(start, at + 1));
  }
  return null;
}

// ---- what is asked ---------------------------------------------------------------------------------------------------

type Question = Pick<StreamParams, "prompt" | "feature" | "meterFeature" | "effort">;

const CLEANUP_ROUTE = { feature: "cleanup", effort: "low" } as const;

function cleaning(text: string, level: CleanupLevel, options: CorrectionOptions): Question {
  const { mode = "", speaker = "", style, fieldContext: field, screenContext, feature } = options;
  const input = {
    ...wordsAround(text, options),
    speaker,
    level,
    mode,
    style: styleOf(style),
    ...(field?.ok && { field: { value: field.value, cursor: field.cursor } }),
    ...(screenContext && { screen: screenContext }),
  };
  const isElsewhere = !!feature && feature !== CLEANUP_ROUTE.feature;
  return {
    prompt: { id: "dictation.cleanup", input },
    ...CLEANUP_ROUTE,
    ...(isElsewhere && { meterFeature: feature }),
  };
}

function rewriting(text: string, instruction: string, options: CorrectionOptions): Question {
  const { speaker = "" } = options;
  const input = { ...wordsAround(text, options), speaker, instruction };
  return { prompt: { id: "dictation.rewrite", input }, feature: "dictation-edit" };
}

function parting(text: string, options: CorrectionOptions): Question {
  const { style, fieldContext: field } = options;
  const input = {
    ...wordsAround(text, options),
    style: typeof style === "string" ? style : "",
    ...(field?.ok && { field: { value: field.value } }),
  };
  return { prompt: { id: "dictation.intent", input }, ...CLEANUP_ROUTE };
}

function wordsAround(text: string, { vocabulary, recentTurns, language }: CorrectionOptions) {
  return {
    text,
    vocabulary: vocabulary ?? [],
    recentTurns: recentTurns ?? [],
    language: language ?? "",
  };
}

function styleOf(style: CorrectionOptions["style"]): { instruction: string; formatting: string } {
  if (typeof style === "string") return { instruction: style, formatting: "" };
  return { instruction: style?.instruction ?? "", formatting: style?.formatting ?? "" };
}

// ---- asking ----------------------------------------------------------------------------------------------------------

/** The whole answer; null when there is none to be used. */
async function ask(
  text: string,
  question: Question,
  { provider, sessionId, signal, onSkip, clock = systemClock }: CorrectionOptions,
): Promise<string | null> {
  if (!provider?.ready) return null;
  const tooLong = () => attempt(() => onSkip?.("too-long"));
  const room = LANE_INPUT_BYTES.get(question.meterFeature ?? question.feature ?? "") ?? Infinity;
  if (Buffer.byteLength(text) >= room) {
    tooLong();
    return null;
  }
  const deadline = new AbortController();
  const cancelDeadline = clock.after(TIMEOUT_MS, () => deadline.abort());
  const either = signal ? AbortSignal.any([signal, deadline.signal]) : deadline.signal;
  let answer = "";
  let isCut = false;
  try {
    const streamed = provider.stream({
      ...question,
      maxTokens: Math.min(GATEWAY_MAX_TOKENS, Math.max(MIN_TOKENS, 2 * text.length)),
      sessionId: sessionId ?? null,
      signal: either,
      onToken: (piece) => void (answer += piece),
      onUsage: (usage) => void (isCut ||= "truncated" in usage && usage.truncated === true),
    });
    await Promise.race([streamed, failsWith(either)]);
    // an answer that was cut off may end without a word about it
    return isCut || either.aborted ? null : answer.trim();
  } catch (error) {
    if (isRecord(error) && error["status"] === 413) tooLong();
    return null;
  } finally {
    cancelDeadline();
  }
}

/** Nobody waits for a provider that does not hear its signal. */
function failsWith(signal: AbortSignal): Promise<never> {
  return new Promise((_, fail) => {
    if (signal.aborted) fail(signal.reason);
    signal.addEventListener("abort", () => fail(signal.reason), { once: true });
  });
}

const wordsIn = (text: string): string[] => text.match(/\S+/g) ?? [];
const bareWords = (text: string): string[] =>
  text
    .toLowerCase()
    .replaceAll("’", "'")
    .match(/[a-z0-9']+/g) ?? [];
