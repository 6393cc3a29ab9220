/**
 * NAME     greeting: decides and runs Moxel's hello at start-up
 * PURPOSE  Moxel always waves, and speaks only when that disturbs nobody.
 * SCOPE    runGreeting and its pure steps. The greeting is never written on the screen.
 */
import { type DayLines, SPOKEN_LINES } from "#main/moxel/talk/spoken-lines/index.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { isNumber, isRecord, parseRecord } from "#main/shared/values.ts";
import { clamp } from "#page/lib/common/geometry.ts";

export const GREETING = {
  /** A start this soon after the last hello may be a crash loop, and only waves. */
  relaunchMs: 10 * 60_000,
  delayMs: 1500,
  retryMs: 6000,
  onlineWaitMs: 60_000,
} as const;
const MAX_ATTEMPTS = 1 + Math.floor(GREETING.onlineWaitMs / GREETING.retryMs);
const ACCOUNTS_KEPT = 50;

/** Why the voice is skipped, in the order in which it is tested. */
export const SKIP = [
  "signed-out",
  "no-folder",
  "region-held",
  "offline",
  "no-voice",
  "muted",
  "focus",
  "mic-in-use",
  "camera-in-use",
  "screen-shared",
  "relaunch",
  "language",
] as const;
type Skip = (typeof SKIP)[number];
/** These may only mean that the app is not ready yet. */
export const READINESS_SKIPS: ReadonlySet<string | null> = new Set<Skip>([
  "signed-out",
  "offline",
  "no-voice",
]);

export type GreetingKind = "first" | "start";

/** The state of the account, the voice and the computer. */
export interface Surroundings {
  /** Also true when the voice needs no account. */
  signedIn?: boolean;
  regionHeld?: boolean;
  online?: boolean;
  voiceReady?: boolean;
  speakReplies?: boolean;
  muted?: boolean;
  /** A Focus (Do Not Disturb) is on. */
  focus?: boolean;
  micInUse?: boolean;
  cameraInUse?: boolean;
  screenShared?: boolean;
  lang?: string;
}

export interface GreetingFacts extends Surroundings {
  enabled?: boolean;
  firstDone?: boolean;
  noFolder?: boolean;
  lastAt?: number | null;
  lastLine?: string | null;
  pc?: boolean;
  now: number;
  random?: (() => number) | undefined;
}

export interface GreetingPlan {
  wave: boolean;
  voice: boolean;
  kind: GreetingKind | null;
  /** Null unless `voice` is true. */
  line: string | null;
  skip: Skip | "off" | "error" | null;
}

export interface GreetingRecord {
  /** When a hello was last spoken. */
  lastAt: number | null;
  lastLine: string | null;
  /** The keys of the accounts that have heard the first hello. */
  firstDone: string[];
}

export interface GreetingNote extends Pick<GreetingPlan, "kind" | "skip"> {
  at: number;
  firstSkip: GreetingPlan["skip"];
  attempts: number;
  spoken: boolean;
}

export interface GreetingDeps {
  now: () => number;
  enabled: () => boolean;
  accountKey: () => string | null;
  load: () => unknown;
  save: (record: GreetingRecord) => void;
  facts: () => Promise<Surroundings>;
  wave: (kind: GreetingKind) => void;
  /** Resolves true if the line played. */
  speak: (line: string, lang: string) => Promise<boolean>;
  /** Resolves false to give up. */
  wait: (ms: number) => Promise<boolean>;
  note: (note: GreetingNote) => void;
  log: (line: string) => void;
  /** A PC's lines name its own keys. */
  pc: boolean;
  random?: () => number;
}

type GreetingRun = GreetingPlan & { spoken: boolean; attempts: number };

const NOTHING = { wave: false, voice: false, kind: null, line: null } as const;

/** Never rejects. */
export async function runGreeting(deps: GreetingDeps): Promise<GreetingRun> {
  try {
    if (attempt(deps.enabled) !== false) return await greet(deps);
    deps.log("off");
    return { ...NOTHING, skip: "off", spoken: false, attempts: 0 };
  } catch (error) {
    deps.log(`failed ${errorMessage(error)}`);
    return { ...NOTHING, skip: "error", spoken: false, attempts: 0 };
  }
}

async function greet(deps: GreetingDeps): Promise<GreetingRun> {
  const record = readGreetingRecord(attempt(deps.load));
  let last = await look(deps, record);
  const { kind: firstKind, skip: firstSkip } = last.plan;
  if (firstKind) attempt(() => deps.wave(firstKind));

  // One more attempt covers a slow start. A login before the network is up gets a minute.
  let attempts = 1;
  let wasOffline = firstSkip === "offline";
  while (READINESS_SKIPS.has(last.plan.skip) && attempts < (wasOffline ? MAX_ATTEMPTS : 2)) {
    if (!(await deps.wait(GREETING.retryMs).catch(() => false))) break;
    attempts += 1;
    last = await look(deps, record);
    wasOffline ||= last.plan.skip === "offline";
  }

  const { plan, key, lang, at } = last;
  const { kind, skip, line } = plan;
  const spoken = line !== null && (await deps.speak(line, lang).catch(() => false));
  if (spoken) attempt(() => deps.save(nextRecord(record, plan, key, at)));
  attempt(() => deps.note({ at, kind, firstSkip, skip, attempts, spoken }));
  deps.log(
    `${kind} wave=${plan.wave} voice=${plan.voice}${skip ? ` skip=${skip}` : ""}` +
      `${attempts > 1 ? ` retried(${firstSkip})` : ""} spoken=${spoken}`,
  );
  return { ...plan, spoken, attempts };
}

async function look(deps: GreetingDeps, { firstDone, lastAt, lastLine }: GreetingRecord) {
  const key = attempt(deps.accountKey) ?? null;
  const facts = await deps.facts().catch((): Surroundings => ({}));
  const at = deps.now();
  const plan = decideGreeting({
    ...facts,
    // Without an account the first hello could not be recorded, so it waits.
    firstDone: key === null || firstDone.includes(key),
    noFolder: facts.signedIn === true && key === null,
    lastAt,
    lastLine,
    now: at,
    random: deps.random,
    pc: deps.pc,
  });
  return { plan, key, at, lang: facts.lang || "en" };
}

export function decideGreeting(facts: GreetingFacts): GreetingPlan {
  if (facts.enabled === false) return { ...NOTHING, skip: "off" };
  const { now, lastAt = null, lastLine = null, pc } = facts;
  const lang = facts.lang || "en";
  const kind = facts.firstDone ? "start" : "first";
  const line =
    kind === "start"
      ? pickStartLine(new Date(now), lastLine, lang, facts.random, pc)
      : inLanguage(pc ? SPOKEN_LINES.greetFirstPc : SPOKEN_LINES.greetFirst, lang);
  const holds: Record<Skip, boolean | undefined> = {
    "signed-out": !facts.signedIn,
    "no-folder": facts.noFolder,
    "region-held": facts.regionHeld,
    offline: facts.online === false,
    "no-voice": !facts.voiceReady,
    muted: facts.muted,
    focus: facts.focus,
    "mic-in-use": facts.micInUse,
    "camera-in-use": facts.cameraInUse,
    "screen-shared": facts.screenShared,
    relaunch: lastAt !== null && now >= lastAt && now - lastAt < GREETING.relaunchMs,
    language: line === null,
  };
  const skip = SKIP.find((reason) => holds[reason]) ?? null;
  return { wave: true, voice: skip === null, kind, line: skip ? null : line, skip };
}

export function partOfDay(date: Date): keyof DayLines {
  const hour = Number.isNaN(date.getTime()) ? 12 : date.getHours();
  if (hour < 5 || hour >= 22) return "night";
  if (hour < 12) return "morning";
  return hour < 17 ? "afternoon" : "evening";
}

/** Never repeats `last` while there is another line. Returns null in a language without lines. */
export function pickStartLine(
  date: Date,
  last: string | null,
  lang: string,
  random: () => number = Math.random,
  pc = false,
): string | null {
  const table = pc ? SPOKEN_LINES.greetStartPc : SPOKEN_LINES.greetStart;
  const all = inLanguage(table, lang)?.[partOfDay(date)] ?? [];
  const fresh = all.filter((line) => line !== last);
  const lines = fresh.length > 0 ? fresh : all;
  return lines[clamp(Math.floor(random() * lines.length) || 0, 0, lines.length - 1)] ?? null;
}

/** The record after a hello was spoken. */
export function nextRecord(
  record: GreetingRecord,
  { kind, line }: Pick<GreetingPlan, "kind" | "line">,
  accountKey: string | null,
  now: number,
): GreetingRecord {
  const firstDone = record.firstDone.slice(-ACCOUNTS_KEPT);
  if (kind === "first" && accountKey && !firstDone.includes(accountKey)) firstDone.push(accountKey);
  return { lastAt: now, lastLine: kind === "start" ? line : record.lastLine, firstDone };
}

export function readGreetingRecord(stored: unknown): GreetingRecord {
  const { lastAt, lastLine, firstDone } = isRecord(stored) ? stored : {};
  return {
    lastAt: isNumber(lastAt) ? lastAt : null,
    lastLine: typeof lastLine === "string" ? lastLine : null,
    firstDone: Array.isArray(firstDone) ? firstDone.filter((key) => typeof key === "string") : [],
  };
}

/** Reads the text of the Do Not Disturb assertions file of macOS. */
export function focusFromAssertions(text: string): boolean {
  const data = parseRecord(text)?.["data"];
  const isActive = (entry: unknown) => {
    const records = isRecord(entry) && entry["storeAssertionRecords"];
    return Array.isArray(records) && records.length > 0;
  };
  return Array.isArray(data) && data.some(isActive);
}

function inLanguage<T>(table: Readonly<Record<string, T>>, lang: string): T | null {
  return Object.hasOwn(table, lang) ? (table[lang] ?? null) : null;
}
