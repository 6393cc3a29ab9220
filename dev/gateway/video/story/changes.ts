/**
 * NAME     changes: reads a change to a film, by the storyboard's controls or in words
 * NOTES    Knows a few requests in English. Any other is told as something that can't be done yet.
 */
import { isNumber, isRecord, type UnknownRecord } from "#main/shared/values.ts";
import {
  type BoardChoices,
  type CutShot,
  type Material,
  NO_MUSIC_BED,
  solve,
  STORYLINES,
} from "./board.ts";

export type BoardChange = { choices: BoardChoices } | { blocked: string };

const SHORTEST_S = 15;
const LONGEST_S = 1200;

export function changeBoard(
  material: Material,
  choices: BoardChoices,
  ops: readonly unknown[],
): BoardChange {
  // The ops work on a copy, so one that fails leaves the choices as they were and nothing of the
  // list is kept. Each op sees what those before it did.
  const next = structuredClone(choices);
  for (const op of ops) {
    const problem = isRecord(op) ? applyOp(material, next, op) : "that is not a change";
    if (problem) return { blocked: problem };
  }
  // Tested after the last op, so a list may pass through an empty film as long as it doesn't end
  // in one.
  if (solve(material, next).length === 0) return { blocked: "a film needs at least one shot" };
  return { choices: next };
}

/** Returns what is wrong with the change. */
function applyOp(material: Material, next: BoardChoices, op: UnknownRecord): string | null {
  const { shot, slot, seconds, aspect, look, ref, attest, id } = op;
  const known = material.shots.find((one) => one.id === shot)?.id;
  const without = (list: string[], gone: string) => list.filter((one) => one !== gone);
  const unknown = "that shot is not in these clips";
  switch (op["op"]) {
    case "drop_shot":
      if (!known) return unknown;
      // A drop also clears the other wishes for the shot. Otherwise a later restore_skipped would
      // bring an old must or hook back with it.
      next.dropped = [...without(next.dropped, known), known];
      next.must = without(next.must, known);
      next.swapped = without(next.swapped, known);
      if (next.hook === known) next.hook = null;
      return null;
    case "restore_skipped":
      if (!known || !next.dropped.includes(known)) return "that shot was not left out";
      next.dropped = without(next.dropped, known);
      // Being in `swapped` makes solve take the shot ahead of the unasked ones; merely lifting the
      // drop would leave it to its worth.
      next.swapped.push(known);
      return null;
    case "must_have":
    case "set_hook":
      if (!known) return unknown;
      // Asking for a shot that was left out brings it back, since solve drops shots before it
      // looks at wishes.
      next.dropped = without(next.dropped, known);
      if (op["op"] === "set_hook") next.hook = known;
      else next.must = [...without(next.must, known), known];
      return null;
    case "swap_shot": {
      // Slot s3 is index 2 of the film as it stands after the ops before this one. A slot that
      // holds no number gives NaN, so `old` is undefined and the swap is refused.
      const old = solve(material, next)[Number(String(slot).slice(1)) - 1];
      if (!known || !old) return unknown;
      const problem = applyOp(material, next, { op: "drop_shot", shot: old.id });
      next.dropped = without(next.dropped, known);
      next.swapped.push(known);
      return problem;
    }
    case "use_candidate": {
      const plan = STORYLINES.find((one) => one === id);
      if (!plan) return "these clips don't have that storyline";
      next.plan = plan;
      return null;
    }
    case "set_length":
      if (!isNumber(seconds) || seconds < SHORTEST_S || seconds > LONGEST_S)
        return `a film is ${SHORTEST_S} seconds to ${LONGEST_S / 60} minutes long`;
      next.target_s = seconds;
      next.isLengthAsked = true;
      return null;
    case "set_aspect":
      if (aspect !== "16:9" && aspect !== "9:16" && aspect !== "both")
        return "there is no such shape";
      next.aspect = aspect;
      return null;
    case "colour_look":
      if (look !== "none" && look !== "film") return "there is no such look";
      next.look = look;
      return null;
    case "set_music":
      if (ref === "loops") return NO_MUSIC_BED;
      // Own keys only, so that an inherited name such as toString doesn't pass for a song.
      if (ref !== "none" && !Object.hasOwn(material.songs, String(ref)))
        return "that song is not one of yours";
      if (ref !== "none" && attest !== true) return "the song has to be yours to use";
      next.music = String(ref);
      // Turning music off also takes back the wish for it, so the storyboard no longer lists music
      // as blocked.
      next.isMusicAsked = ref !== "none";
      return null;
    default:
      return "a film has nothing of that kind";
  }
}

const NUMBERS = "one two three four five six seven eight nine ten".split(" ");
const ORDINALS = "first second third fourth fifth sixth seventh eighth ninth tenth".split(" ");
const LEAVE_OUT = /\b(?:drop|remove|cut|lose|delete|leave out|take out|without)\b/;

/** A film's length, shape, music, look, shots and storyline can be named. */
export function opsInWords(
  material: Material,
  choices: BoardChoices,
  words: string,
): UnknownRecord[] | { blocked: string } {
  const text = words.toLowerCase();
  const cut = solve(material, choices);
  // Length is read first because its words overlap with others: “cut it to two minutes” has a word
  // of LEAVE_OUT but gives 2 * 60 = 120 seconds. Where the word before the unit is no number, as
  // in “drop the second shot”, the count is null and the tests go on.
  const length = /\b(\d+|an?|[a-z]+)[ -](seconds?|secs?|minutes?|mins?)\b/.exec(text);
  const count = length ? numberOf(length[1] ?? "") : null;
  if (count)
    return [{ op: "set_length", seconds: count * (length?.[2]?.startsWith("m") ? 60 : 1) }];
  const shot = shotNamed(text, cut);
  if (shot && LEAVE_OUT.test(text)) return [{ op: "drop_shot", shot: shot.id }];
  if (shot && /\bkeep\b/.test(text)) return [{ op: "must_have", shot: shot.id }];
  if (shot && /\b(?:open|start|begin)\b/.test(text)) return [{ op: "set_hook", shot: shot.id }];
  const { target_s } = choices;
  // Seven tenths of the target, but not less than set_length takes: 20 seconds give 14, which
  // becomes 15.
  if (/\bshorter\b/.test(text))
    return [{ op: "set_length", seconds: Math.max(SHORTEST_S, Math.round(target_s * 0.7)) }];
  if (/\blonger\b/.test(text)) return [{ op: "set_length", seconds: Math.round(target_s * 1.4) }];
  // Stands before the test for missing songs, so that “no music” works for a user who has none.
  if (/\b(?:no|without|drop|remove)\b.*\b(?:music|song)\b/.test(text))
    return [{ op: "set_music", ref: "none" }];
  if (/\b(?:music|song)\b/.test(text) && Object.keys(material.songs).length === 0)
    return { blocked: NO_MUSIC_BED };
  if (/\b(?:vertical|portrait)\b/.test(text)) return [{ op: "set_aspect", aspect: "9:16" }];
  if (/\b(?:widescreen|landscape)\b/.test(text)) return [{ op: "set_aspect", aspect: "16:9" }];
  if (/\bfilm look\b/.test(text)) return [{ op: "colour_look", look: "film" }];
  if (/\b(?:another|other|different) (?:story|storyline|version)\b/.test(text)) {
    const order = (plan: BoardChoices["plan"]) =>
      solve(material, { ...choices, plan })
        .map(({ id }) => id)
        .join();
    // Compares shot ids in order, so a plan that would give the same film isn't offered.
    const next = STORYLINES.find((plan) => order(plan) !== order(choices.plan));
    return next
      ? [{ op: "use_candidate", id: next }]
      : { blocked: "these clips gave one storyline" };
  }
  return { blocked: "try “make it shorter” or “make it vertical”" };
}

function numberOf(word: string): number | null {
  if (/^an?$/.test(word)) return 1;
  // “three” is NaN as a number, then index 2 + 1 = 3. An unknown word gives -1 + 1 = 0 and so
  // null, as does a plain 0.
  return Number(word) || NUMBERS.indexOf(word) + 1 || null;
}

function shotNamed(text: string, cut: readonly CutShot[]): CutShot | undefined {
  const [, ordinal = "", number = ""] =
    /\b(?:(last|[a-z]+)(?= (?:shot|clip))|(?:shot|clip) (\d+|[a-z]+))/.exec(text) ?? [];
  if (ordinal === "last") return cut.at(-1);
  const at = ORDINALS.indexOf(ordinal) + 1 || (number && numberOf(number)) || 0;
  // `at` counts from 1, so “third” is index 2. When no place was understood it is 0, and cut[-1]
  // is undefined.
  return cut[at - 1];
}
