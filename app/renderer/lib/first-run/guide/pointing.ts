/**
 * NAME     pointing: chooses the control that Moxel stands beside, and the line
 * PURPOSE  At every moment of first run, exactly one control matters.
 * SCOPE    Pure. A pointing's key is the control's `data-guide` name.
 */
import type { GrantKind } from "../../words/platform-face.ts";
import { CHORDS, LINES, PERMS, type Lines } from "./lines.ts";

/**
 * Maps a step and its context to one pointing: a control's key, the line to say and a mood.
 * guideFor handles the simple steps itself and hands permissions and keys to helpers that check
 * conditions in order of priority. Nothing is stored, so equal input gives an equal answer and the
 * guide can ask again on every reflow. An unknown step gives null, which sends the guide away.
 */
export type Mood = "point" | "wait" | "cheer";
export interface Pointing {
  key: string;
  say: string;
  mood: Mood;
}
export interface GuideContext {
  picked?: boolean;
  signedIn?: boolean;
  codeSent?: boolean;
  /**
   * Only "invalid_code" changes the line; another refusal keeps the ordinary request for the code.
   */
  codeRefused?: string | null;
  /** Each permission row's phase. */
  perms?: Partial<Record<GrantKind, string>>;
  change?: { kind: GrantKind; phase: string; prev?: string } | null;
  chords?: Partial<Record<(typeof CHORDS)[number], boolean>>;
  keysBlocked?: boolean;
  demoShown?: boolean;
  lines?: Lines;
  grants?: readonly GrantKind[];
}

/**
 * Within a step the order of checks matters: signedIn outranks codeSent, so a signed-in user is
 * sent to next even if a code was sent.
 */
export function guideFor(step: string, ctx: GuideContext = {}): Pointing | null {
  const lines = ctx.lines ?? LINES;
  switch (step) {
    case "welcome":
      return ctx.picked ? at("next", lines.welcomePicked, "cheer") : at("skins", lines.welcome);
    case "answers":
      if (ctx.signedIn) return at("next", lines.signedIn, "cheer");
      if (!ctx.codeSent) return at("signin", lines.signin);
      return at("code", ctx.codeRefused === "invalid_code" ? lines.codeWrong : lines.code);
    case "about":
      return at("name", lines.name);
    case "permissions":
      return permissions(ctx, lines);
    case "keys":
      return keys(ctx, lines);
    case "consent":
      return at("next", lines.consent);
    case "done":
      return ctx.demoShown ? at("next", lines.finish) : at("demo", lines.demo);
    default:
      return null;
  }
}

function keys({ keysBlocked, chords = {} }: GuideContext, lines: Lines): Pointing {
  if (keysBlocked) return at("back", lines.keysBlocked);
  // The first missing chord in CHORDS order. With talk done, the key is key-mark and the mood is
  // cheer; with none done, it is key-talk and point.
  const next = CHORDS.find((chord) => !chords[chord]);
  if (!next) return at("next", lines.keysDone, "cheer");
  return at(
    `key-${next}`,
    lines.keys[next],
    CHORDS.some((chord) => chords[chord]) ? "cheer" : "point",
  );
}

/**
 * A waiting dialog comes first, then a fresh denial, then grants not yet asked for, earlier
 * denials, blocked grants and finally the all-done line.
 */
function permissions({ grants = PERMS, perms = {}, change }: GuideContext, lines: Lines): Pointing {
  // A grant with no recorded phase counts as unknown. Results keep the order of grants, so taking
  // the first is predictable.
  const inPhase = (...phases: string[]) =>
    grants.filter((kind) => phases.includes(perms[kind] ?? "unknown"));
  const [waiting] = inPhase("waiting");
  if (waiting) return at(`perm-${waiting}`, lines.permWait[waiting], "wait");
  // Answers the denial just made, even when an earlier grant has not been asked for yet.
  if (change?.phase === "denied" && grants.includes(change.kind))
    return at(`perm-${change.kind}`, lines.permFix[change.kind]);
  // Going from unknown to granted gets no thanks, as the earlier phase was not known; a missing
  // prev still counts as a new grant.
  const cheers =
    change?.phase === "granted" && change.prev !== "granted" && change.prev !== "unknown";
  const mood = cheers ? "cheer" : "point";
  const [unasked] = inPhase("idle", "unknown");
  if (unasked)
    return at(`perm-${unasked}`, (cheers ? `${lines.thanks} ` : "") + lines.permAsk[unasked], mood);
  const [denied] = inPhase("denied");
  if (denied) return at(`perm-${denied}`, lines.permFix[denied], mood);
  const blocked = inPhase("restricted");
  // These cannot be asked for here, so the guide points at next, without a cheer even after a new
  // grant.
  if (blocked.length > 0) return at("next", blockedLine(blocked, lines));
  return at("next", cheers ? lines.permDoneThanks : lines.permDone, mood);
}

/**
 * Expects at least one grant. One name gives "A is", two give "A and B are", three give "A, B and
 * C are".
 */
function blockedLine(grants: readonly GrantKind[], lines: Lines): string {
  const names = grants.map((kind) => lines.grantName[kind] || kind);
  const last = names.pop() ?? "";
  const subject = names.length === 0 ? `${last} is` : `${names.join(", ")} and ${last} are`;
  return `${subject} ${lines.permBlockedTail}`;
}

function at(key: string, say: string, mood: Mood = "point"): Pointing {
  return { key, say, mood };
}
