/**
 * NAME     team-welcome: decides whether Moxel introduces the team, and asks the overlay to play it
 * PURPOSE  Each account sees the welcome once after setup, and again whenever it asks.
 * SCOPE    runTeamWelcome, runSetupWelcome, willPlay and their pure steps
 * NOTES    Nothing is recorded until the overlay reports a start, so a refusal loses nothing.
 */
import type { TeamWelcomeAsk } from "#bridge/types/resident.ts";
import { attempt, errorMessage } from "#main/shared/errors.ts";
import { isRecord } from "#main/shared/values.ts";
import type { Surroundings } from "./greeting.ts";

export const TEAM_WELCOME = {
  delayMs: 1500,
  recordFile: "moxel-team-welcome.json",
  keep: 50,
  /** The voice is recorded in this language only. */
  lang: "en",
  retries: 4,
  retryMs: 10_000,
} as const;

/** Why the welcome does not play, and why it plays without its voice, in the order of the tests. */
export const SKIP = ["quitting", "not-first-run", "off", "setup", "played"] as const;
const VOICE_SKIP = [
  "speak-off",
  "focus",
  "mic-in-use",
  "camera-in-use",
  "screen-shared",
  "language",
] as const;
/** The refusals that may pass by themselves. */
const PASSING: ReadonlySet<string | null> = new Set([
  "docked",
  "asleep",
  "away",
  "playing",
  "no-answer",
  "no-overlay",
]);
const SIGNED_OUT_KEY = "local";

export interface WelcomeFacts extends Surroundings {
  why: TeamWelcomeAsk["why"];
  enabled: boolean;
  onboardingDone: boolean;
  played: boolean;
  quitting: boolean;
}

export interface WelcomeDecision {
  play: boolean;
  voice: boolean;
  skip: (typeof SKIP)[number] | "error" | null;
  voiceSkip: (typeof VOICE_SKIP)[number] | null;
}

export interface WelcomeRun extends WelcomeDecision {
  /** The overlay reported that it started. */
  sent: boolean;
  refused: string | null;
}

export interface WelcomeAnswer {
  started: boolean;
  why: string | null;
}

export interface WelcomeDeps {
  why: TeamWelcomeAsk["why"];
  enabled: () => boolean;
  onboardingDone: () => boolean;
  quitting: () => boolean;
  accountKey: () => string | null;
  load: () => unknown;
  save: (record: { played: string[]; lastAt: number }) => void;
  facts: () => Promise<Surroundings>;
  send: (request: Omit<TeamWelcomeAsk, "token">) => Promise<WelcomeAnswer>;
  /** The welcome played with its voice, which counts as this account's first hello. */
  greeted: (accountKey: string) => void;
  now: () => number;
  log: (line: string) => void;
}

export function decideTeamWelcome(facts: WelcomeFacts): WelcomeDecision {
  const isReplay = facts.why === "replay";
  const skips: Record<(typeof SKIP)[number], boolean> = {
    quitting: facts.quitting,
    "not-first-run": !isReplay && facts.why !== "first-run",
    off: !isReplay && !facts.enabled,
    setup: !facts.onboardingDone,
    played: !isReplay && facts.played,
  };
  const skip = SKIP.find((reason) => skips[reason]);
  if (skip) return { play: false, voice: false, skip, voiceSkip: null };
  const voiceSkips: Record<(typeof VOICE_SKIP)[number], boolean | undefined> = {
    "speak-off": facts.speakReplies === false,
    focus: facts.focus,
    "mic-in-use": facts.micInUse,
    "camera-in-use": facts.cameraInUse,
    "screen-shared": facts.screenShared,
    language: (facts.lang || TEAM_WELCOME.lang) !== TEAM_WELCOME.lang,
  };
  const voiceSkip = VOICE_SKIP.find((reason) => voiceSkips[reason]) ?? null;
  return { play: true, voice: voiceSkip === null, skip: null, voiceSkip };
}

export function playedFor(record: unknown, accountKey: string | null): boolean {
  return playedKeys(record).includes(accountKey ?? SIGNED_OUT_KEY);
}

export function nextTeamRecord(record: unknown, accountKey: string | null, now: number) {
  const played = playedKeys(record);
  if (!playedFor(record, accountKey)) played.push(accountKey ?? SIGNED_OUT_KEY);
  return { played: played.slice(-TEAM_WELCOME.keep), lastAt: now };
}

export function willPlay(deps: WelcomeDeps): boolean {
  return decideTeamWelcome(readBase(deps).base).play;
}

/** Asks the overlay once. Never rejects. */
export async function runTeamWelcome(deps: WelcomeDeps): Promise<WelcomeRun> {
  try {
    return await play(deps);
  } catch (error) {
    deps.log(`failed ${errorMessage(error)}`);
    return {
      play: false,
      voice: false,
      skip: "error",
      voiceSkip: null,
      sent: false,
      refused: null,
    };
  }
}

/** Asks again while the overlay refuses for a reason that may pass. */
export async function runSetupWelcome(
  deps: WelcomeDeps,
  { sleep }: { sleep: (ms: number) => Promise<void> },
): Promise<WelcomeRun> {
  let run = await runTeamWelcome(deps);
  for (let retry = 0; retry < TEAM_WELCOME.retries && PASSING.has(run.refused); retry++) {
    await sleep(TEAM_WELCOME.retryMs);
    run = await runTeamWelcome(deps);
  }
  return run;
}

async function play(deps: WelcomeDeps): Promise<WelcomeRun> {
  const { key, record, base } = readBase(deps);
  let decision = decideTeamWelcome(base);
  if (decision.play) {
    const facts = await deps.facts().catch((): Surroundings => ({}));
    // A quit may have begun while the facts were read.
    decision = decideTeamWelcome({ ...facts, ...base, quitting: attempt(deps.quitting) === true });
  }
  if (!decision.play) {
    deps.log(`skip=${decision.skip}`);
    return { ...decision, sent: false, refused: null };
  }

  const { voice, voiceSkip } = decision;
  const answer = await deps.send({ v: 1, voice, why: deps.why }).catch(() => null);
  const sent = answer?.started === true;
  const refused = sent ? null : (answer?.why ?? "no-overlay");
  if (sent && deps.why === "first-run") {
    attempt(() => deps.save(nextTeamRecord(record, key, deps.now())));
    if (voice && key) attempt(() => deps.greeted(key));
  }
  deps.log(
    `play voice=${voice}${voiceSkip ? ` voiceSkip=${voiceSkip}` : ""}` +
      ` sent=${sent}${refused ? ` refused=${refused}` : ""}`,
  );
  return { ...decision, sent, refused };
}

function readBase(deps: WelcomeDeps) {
  const key = attempt(deps.accountKey) ?? null;
  const record = attempt(deps.load);
  const base: WelcomeFacts = {
    why: deps.why,
    enabled: attempt(deps.enabled) !== false,
    onboardingDone: attempt(deps.onboardingDone) === true,
    quitting: attempt(deps.quitting) === true,
    played: playedFor(record, key),
  };
  return { key, record, base };
}

function playedKeys(record: unknown): string[] {
  const played = isRecord(record) && record["played"];
  return Array.isArray(played) ? played.filter((key) => typeof key === "string") : [];
}
