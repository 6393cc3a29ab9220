/**
 * NAME     broll: proposes the user's own footage as cutaways over what is said
 * PURPOSE  Nothing is placed without the user's answer to exactly what was proposed.
 * SCOPE    brollNeeds and takeBroll for the engine, placedCutaways for its files
 * NOTES    A clip fits words that its name has. The others are spread over the edit, with less confidence.
 */
import { basename, dirname } from "node:path";
import { isRecord, sha256 } from "#main/shared/values.ts";
import type {
  BrollProposal,
  EditParams,
  Facts,
  LibraryClip,
  Need,
} from "#main/shared/video-wire.ts";
import { editFrame } from "./cuts.ts";
import type { Delivered, PlacedCutaway } from "./delivered.ts";
import { plainWord, sentencesOf } from "./words.ts";

/**
 * A clip in neither list still has to be looked at. An empty `cutaways` means that the user took
 * none, which is an answer, unlike null.
 */
export interface BrollState {
  /** Clips whose pictures were seen, and those that gave none. */
  seen: string[];
  unseen: string[];
  /** Null until the user has answered. */
  cutaways: Cutaway[] | null;
}

/**
 * Tied to a word and not to a time, so its place can be worked out again after the cuts change.
 */
export interface Cutaway {
  clip: string;
  /** The word that it begins over. */
  word: number;
  dur_s: number;
  src_in_s: number;
}

/** Each once: a camera is shown again and again. */
export const clipsIn = (placed: readonly PlacedCutaway[]): LibraryClip[] => [
  ...new Map(placed.map(({ clip }) => [clip.id, clip])).values(),
];

const MAX_CLIPS = 32;
const MAX_TILES = 12;
const SHEETS_AT_ONCE = 3;
const LONGEST_S = 4;
const SHORTEST_S = 1;
/** Between the starts of two cutaways. */
const APART_S = 6;
const SURE = 0.9;
const UNSURE = 0.4;

/**
 * The same job and subject give the same id. That is how takeBroll finds the answer to a need
 * without having stored its id.
 */
const idOf = (job: string, what: string): string => sha256(`${job}:${what}`).slice(0, 32);
const clipsOf = ({ broll }: EditParams): LibraryClip[] => broll?.clips.slice(0, MAX_CLIPS) ?? [];

/**
 * Asks in two rounds: first for pictures of the clips, then, once each is known as seen or unseen,
 * for the user's choice. After an answer it needs nothing more.
 */
export function brollNeeds(job: string, edit: Delivered, state: BrollState): Need[] {
  const known = new Set([...state.seen, ...state.unseen]);
  const open = clipsOf(edit.params).filter(({ id }) => !known.has(id));
  if (open.length > 0) {
    // A few at a time: seven clips take three calls, with 3, 3 and 1, if each is answered before
    // the next.
    return open.slice(0, SHEETS_AT_ONCE).map((clip) => {
      const { id, file, duration_s, fps, width, height } = clip;
      // One tile for each second begun, from 1 to 12: 2.3 seconds give 3 tiles, 40 seconds give
      // 12.
      const count = Math.max(1, Math.min(MAX_TILES, Math.ceil(duration_s)));
      const tiles = Array.from({ length: count }, (_, at) => ({ id: `T${at + 1}` }));
      const about = { clip: id, file, duration_s, fps, width, height, tiles };
      return { kind: "broll-sheet", id: idOf(job, `sheet:${id}`), ...about };
    });
  }
  if (state.cutaways) return [];
  const proposals = proposalsFor(edit, state);
  if (proposals.length === 0) return [];
  // A share of the recording's length, not the edit's, to two decimals: 10 seconds of 120 give
  // 0.08.
  const covered = proposals.reduce((sum, { dur_s }) => sum + dur_s, 0);
  const coverage = Math.round((100 * covered) / edit.recording.duration) / 100;
  const set_hash = hashOf(proposals);
  const id = idOf(job, set_hash);
  // The word's index is left out of what is shown, but the hash above was made with it. takeBroll
  // must hash the full proposals too.
  const shown = proposals.map(({ word: _word, ...proposal }) => proposal);
  return [{ kind: "broll-choice", id, set_hash, coverage, proposals: shown }];
}

/** For the plan's card. */
export function brollNote({ broll }: EditParams): string | null {
  if (!broll) return null;
  const [root = ""] = broll.roots;
  // A folder called "Original Media" says little, so the folder around it gives the name.
  const name = basename(root) === "Original Media" ? basename(dirname(root)) : basename(root);
  const place = broll.roots.length === 1 ? `“${name}”` : `${broll.roots.length} folders`;
  const count = broll.clips.length === 1 ? "1 clip" : `${broll.clips.length} clips`;
  const more = broll.clips.length > MAX_CLIPS ? "; more are left out" : "";
  return `B-roll: ${count} from ${place} looked at${more}`;
}

const hashOf = (proposals: readonly Proposal[]): string =>
  `sha256:${sha256(JSON.stringify(proposals))}`;

/**
 * Sheets go first, because the proposals are made from the clips seen. A clip that has neither a
 * sheet nor an unmet need stays open and is asked for again.
 */
export function takeBroll(job: string, edit: Delivered, state: BrollState, facts: Facts): void {
  const unmet = new Set(facts.unmet?.map(({ id }) => id));
  for (const { id } of clipsOf(edit.params)) {
    const need = idOf(job, `sheet:${id}`);
    if (facts.broll_sheets?.[need]) state.seen.push(id);
    else if (unmet.has(need)) state.unseen.push(id);
  }
  const [choice] = Object.values(facts.broll_choices ?? {}).filter(isRecord);
  if (!choice) return;
  const proposals = proposalsFor(edit, state);
  const { set_hash, accept } = choice;
  // An answer to another set of proposals is dropped. `cutaways` stays null, so the present set is
  // proposed again.
  if (set_hash !== hashOf(proposals) || !Array.isArray(accept)) return;
  state.cutaways = proposals
    .filter(({ id }) => accept.includes(id))
    .map(({ clip, word, dur_s, src_in_s }) => ({ clip, word, dur_s, src_in_s }));
}

type Proposal = BrollProposal & { word: number };

/**
 * Walks through the sentences and gives each at most one clip, and each clip to one sentence. It
 * must give the same result for the same input, since takeBroll makes the list again to compare
 * hashes.
 */
function proposalsFor({ params, recording, kept }: Delivered, { seen }: BrollState): Proposal[] {
  const { words, rate } = recording;
  const open = clipsOf(params).filter(({ id }) => seen.includes(id));
  const proposals: Proposal[] = [];
  let free = 0;
  for (const { first, last } of sentencesOf(words)) {
    const [from, to] = [words[first]?.start ?? 0, words[last]?.end ?? 0];
    // A sentence whose first frame was cut gets no cutaway, even if the rest of it still plays.
    const frame = editFrame(kept, Math.floor((from * rate.num) / rate.den));
    if (frame === null || open.length === 0) continue;
    const at_s = (frame * rate.den) / rate.num;
    if (at_s < free) continue;
    const said = words.slice(first, last + 1).map(({ w }) => w);
    const named = open.find(({ name }) => said.some((word) => isIn(name, word)));
    const clip = named ?? open[0];
    // No longer than the sentence or the clip: 2.5 seconds of speech over a 10-second clip give
    // 2.5.
    const dur_s = Math.min(LONGEST_S, to - from, clip?.duration_s ?? 0);
    if (!clip || dur_s < SHORTEST_S) continue;
    open.splice(open.indexOf(clip), 1);
    // Counted from this one's start in the edit: after a cutaway at 3 seconds, the next can begin
    // at 9.
    free = at_s + APART_S;
    // The part shown comes from the middle of the clip: 4 seconds of a 10-second clip begin at 3.
    proposals.push({
      id: `B${proposals.length + 1}`,
      said: said.join(" "),
      clip: clip.id,
      name: clip.name,
      at_s,
      dur_s,
      src_in_s: Math.round(((clip.duration_s - dur_s) / 2) * 1000) / 1000,
      confidence: named ? SURE : UNSURE,
      seen: `${clip.name}, ${Math.round(clip.duration_s)} seconds`,
      why: named ? "its name says what you say" : "it breaks up a long shot",
      sound: false,
      word: first,
    });
  }
  return proposals;
}

function isIn(name: string, word: string): boolean {
  const plain = plainWord(word);
  // Short words would match too many names. "Boat" is found in "Boats at sea.mov", but "sea" is
  // too short to count.
  return plain.length > 3 && name.toLowerCase().includes(plain);
}

/** A cutaway whose words were cut since is left out. */
export function placedCutaways(edit: Delivered, cutaways: readonly Cutaway[]): PlacedCutaway[] {
  const { params, recording, kept } = edit;
  const { rate, words } = recording;
  const frames = (seconds: number) => Math.round((seconds * rate.num) / rate.den);
  const end = kept.reduce((sum, { from, to }) => sum + to - from, 0);
  return cutaways.flatMap(({ clip: id, word, dur_s, src_in_s }) => {
    const clip = clipsOf(params).find((one) => one.id === id);
    const at = words[word]?.start;
    // Worked out from the present cuts, so a cutaway moves along with its word. A start of 0 is
    // valid, hence the test for undefined.
    const start = at === undefined ? null : editFrame(kept, Math.floor((at * rate.num) / rate.den));
    if (!clip || start === null) return [];
    // Held to the end of the edit: 100 frames from frame 950 of 1,000 end at 1,000.
    return [{ clip, start, end: Math.min(end, start + frames(dur_s)), src_in_s }];
  });
}
