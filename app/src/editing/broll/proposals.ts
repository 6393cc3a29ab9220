/**
 * NAME     proposals: the proposed cutaways as the card and the chooser show them, and what an answer accepts
 */
import { cleanName, clockText, type LaneCard } from "#main/editing/cards/index.ts";
import { bit, type Row, sheet } from "#main/editing/cards/sheet.ts";
import { shortened } from "#main/editing/cards/text.ts";
import type { BrollGate } from "#main/jobs/runner/types.ts";

/** What the user answers. */
export type BrollSet = Pick<BrollGate, "set_hash" | "proposals" | "coverage">;
/** "all", "none", or the ids that were turned on. */
export type BrollChoice = "all" | "none" | readonly string[];

const CARD_ROWS = 4;
const MAX_SAID = 40;
const MAX_ROW = 120;
/** Characters of the card's text. */
const MAX_TEXT = 560;

export interface ProposalRow {
  id: string;
  /** The words that it goes over. */
  word: string;
  clip: string;
  /** Where in the edit. */
  at: string;
  length: string;
  confidence: string;
  seen: string;
  why: string;
  sound: string;
  clipId: string | null;
  /** Where in the clip it starts. */
  src_in_s: number | null;
}

export function proposalRows({ proposals }: BrollSet): ProposalRow[] {
  return proposals.map((it) => ({
    id: it.id,
    word: wordsOf(it.said),
    clip: cleanName(it.name, 40),
    at: clockText(it.at_s) ?? "",
    length: it.dur_s === null ? "" : `${it.dur_s.toFixed(1)} s`,
    confidence: it.confidence === null ? "" : `${Math.round(it.confidence * 100)}%`,
    seen: cleanName(it.seen, 80),
    why: cleanName(it.why, 120),
    sound: it.sound ? "its own sound, under the voice" : "picture only",
    clipId: it.clip || null,
    src_in_s: it.src_in_s,
  }));
}

/** The job runner cuts long sentences at their last letter. */
function wordsOf(said: string): string {
  const words = cleanName(said, MAX_SAID);
  return said.length < MAX_SAID ? words : shortened(`${words}…`, MAX_SAID);
}

/** Lists fewer cutaways before its text grows too long. The chooser shows all. */
export function brollCard(set: BrollSet): LaneCard {
  const rows = proposalRows(set);
  for (let listed = Math.min(CARD_ROWS, rows.length); ; listed--) {
    const card = cardOf(rows, listed);
    if (card.text.length <= MAX_TEXT || listed <= 1) return card;
  }
}

function cardOf(rows: readonly ProposalRow[], listed: number): LaneCard {
  const left = rows.length - listed;
  const which = rows.length === 1 ? "this cutaway" : `these ${rows.length} cutaways`;
  return sheet("broll", {
    title: `Use ${which} from your own footage?`,
    subline: "They go over your voice. Nothing is placed until you choose.",
    rows: [
      ...rows.slice(0, listed).map((row) => line("cut", textOf(row))),
      left > 0 ? line("dot", `${left} more under Choose`) : null,
    ],
  });
}

function textOf({ clip, length, word, at }: ProposalRow): string {
  const over = [`over “${word}”`, at && `at ${at}`].filter(Boolean).join(" ");
  return cleanName([clip, length, over].filter(Boolean).join(", "), MAX_ROW);
}

const line = (icon: Row["icon"], text: string): Row => ({ icon, bits: [bit(text)] });

/** The ids in the set's order. Those that it doesn't hold are left out. */
export function decisionFor(
  { set_hash, proposals }: BrollSet,
  choice: BrollChoice,
): { set_hash: string; accept: string[] } {
  const isAccepted = (id: string) => choice === "all" || (choice !== "none" && choice.includes(id));
  return { set_hash, accept: proposals.map(({ id }) => id).filter(isAccepted) };
}
