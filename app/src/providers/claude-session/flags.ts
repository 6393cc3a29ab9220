/**
 * NAME     flags: how the coding tool is started
 * PURPOSE  The tool only answers: no tools but two web lookups, no settings but the user's own, no
 *          transcript.
 * SCOPE    buildArgs for a one-shot, buildSessionArgs, buildJsonArgs for a structured answer; cliPosture, refusalRetry
 * NOTES    The question and the system prompt are never passed as arguments, where any program
 *          could read them.
 */
import { FABLE_5, OPUS_4_7, OPUS_5, OPUS_5_5, SONNET_5, SONNET_5_5 } from "../models/catalogue.ts";
import {
  anthropicAlwaysThinks,
  anthropicDisablesThinking,
  anthropicSupportsEffort,
  TEACH_EFFORT,
  UNNAMED_EFFORT,
} from "../models/index.ts";
import { refusalRetryable } from "../refusal.ts";
import type { Effort } from "../types.ts";

/** The options that a child is started with. They are fixed for its lifetime. */
export interface ChildKind {
  model: string;
  webSearch: boolean;
  effort?: string | null | undefined;
  /** No other model may answer. */
  pinned?: boolean;
}

/** The settings derived from a model and an effort level. */
export interface Posture {
  effort: Effort | null;
  /** It answers without thinking first. */
  thinkingOff: boolean;
}

/** The fallback for each model, used on overload or on a retryable refusal. */
const PARTNERS: ReadonlyMap<string, string> = new Map([
  [FABLE_5, OPUS_5_5],
  [OPUS_5_5, SONNET_5],
  [OPUS_5, SONNET_5],
  [OPUS_4_7, SONNET_5],
  [SONNET_5_5, SONNET_5],
]);
const EFFORTS: readonly Effort[] = ["low", "medium", "high"];
const LOOKUPS = "WebSearch,WebFetch";

/**
 * Returns the model to retry a refusal on, with the same thinking setting; null if no retry is
 * allowed.
 */
export function refusalRetry(
  model: string,
  category: string | null,
  named: ChildKind["effort"],
): Pick<ChildKind, "model" | "effort"> | null {
  const partner = PARTNERS.get(model);
  if (!partner || !refusalRetryable(category)) return null;
  const { thinkingOff, effort } = cliPosture(model, named);
  return { model: partner, effort: thinkingOff ? undefined : effort };
}

/**
 * Always sets an effort: otherwise the tool uses the user's coding setting, which may be the
 * highest.
 */
export function cliPosture(model: string, named: string | null | undefined): Posture {
  const given = named?.trim();
  const thinkingOff = !given && anthropicDisablesThinking(model);
  const own = EFFORTS.find((one) => one === given);
  if (own) return { effort: own, thinkingOff };
  if (anthropicDisablesThinking(model)) return { effort: "low", thinkingOff };
  if (anthropicAlwaysThinks(model)) return { effort: TEACH_EFFORT, thinkingOff };
  return { effort: anthropicSupportsEffort(model) ? UNNAMED_EFFORT : null, thinkingOff };
}

/** The tool emits events only in verbose mode. */
const STREAMED = [
  "-p",
  "--input-format",
  "stream-json",
  "--output-format",
  "stream-json",
  "--include-partial-messages",
  "--verbose",
];

type Flags = readonly string[];

export function buildArgs(kind: ChildKind, systemFlags: Flags = []): string[] {
  return [...STREAMED, ...commonFlags(kind), ...systemFlags];
}

export function buildSessionArgs(kind: Omit<ChildKind, "pinned">, systemFlags: Flags): string[] {
  return [
    ...STREAMED,
    ...cliModelFlags(kind),
    ...systemFlags,
    ...cliControlFlags(kind),
    ...cliLatencyFlags(kind),
  ];
}

export function buildJsonArgs(
  kind: Omit<ChildKind, "webSearch">,
  schema: string,
  systemFlags: Flags = [],
): string[] {
  const common = commonFlags({ ...kind, webSearch: false, pinned: true });
  return ["-p", "--output-format", "json", "--json-schema", schema, ...common, ...systemFlags];
}

function commonFlags(kind: ChildKind): string[] {
  return [...cliModelFlags(kind), ...cliLatencyFlags(kind), ...cliControlFlags(kind)];
}

function cliModelFlags({ model, pinned }: ChildKind): string[] {
  const partner = pinned ? undefined : PARTNERS.get(model);
  return ["--model", model, ...(partner ? ["--fallback-model", partner] : [])];
}

function cliLatencyFlags({ model, effort: named }: ChildKind): string[] {
  const { effort } = cliPosture(model, named);
  return effort ? ["--effort", effort] : [];
}

function cliControlFlags({ webSearch }: ChildKind): string[] {
  return [
    "--no-session-persistence",
    "--strict-mcp-config",
    "--setting-sources",
    "user",
    "--disable-slash-commands",
    "--tools",
    webSearch ? LOOKUPS : "",
  ];
}
