/**
 * NAME     render: draws the transcript, the cuts and the waiting changes
 * PURPOSE  Words and reasons come from a recording, and enter the page as text only.
 */
import { make } from "../../dom/make.ts";
import { clockText, counted } from "../text.ts";
import { counts } from "./changes.ts";
import { type Change, quoted, type TranscriptModel, wordStates, type WordStates } from "./model.ts";
import type { CutRecord } from "./read-snapshot.ts";

/** A pause this long begins a new paragraph, and so does a sentence after this many words. */
const PARAGRAPH_GAP_S = 1.5;
const PARAGRAPH_WORDS = 120;

const whyOf = ({ reasons, kinds }: CutRecord): string =>
  reasons.length > 0 ? reasons.join("; ") : kinds.join(", ");

/** Each word's element carries its number as `data-w`. A folded cut is one button. */
export function renderTranscript(doc: Document, m: TranscriptModel): HTMLElement[] {
  const { snap } = m;
  const states = wordStates(m);
  const { next } = counts(m);
  const blocks: HTMLElement[] = [];
  const scenes = new Map(snap.markers.toReversed().map((marker) => [marker.sentence, marker]));
  let paragraph: HTMLElement | null = null;
  let lastEnd = 0;
  let from = 0;
  for (const [index, { first, last }] of snap.sentences.entries()) {
    const scene = scenes.get(index);
    if (scene) {
      const at = make(doc, "span", { class: "vt-scene-at" }, clockText(scene.at));
      const name = make(doc, "span", { class: "vt-scene-name" }, scene.name || "Scene");
      blocks.push(make(doc, "p", { class: "vt-scene" }, at, " ", name));
    }
    const gap = (snap.words[first]?.start ?? 0) - lastEnd;
    const isLong = last - from >= PARAGRAPH_WORDS;
    if (!paragraph || scene || gap >= PARAGRAPH_GAP_S || isLong) {
      from = first;
      paragraph = make(doc, "p", { class: "vt-p" });
      blocks.push(paragraph);
    }
    for (let word = first; word <= last; word += 1) {
      const shown = states.folded(word) ? foldOf(doc, m, word) : wordOf(doc, m, word, states, next);
      if (shown) paragraph.append(shown, " ");
    }
    lastEnd = snap.words[last]?.end ?? lastEnd;
  }
  return blocks.filter((block) => block.hasChildNodes());
}

/** Only the first word of a folded cut gives a button. */
function foldOf(doc: Document, { snap, cutOf }: TranscriptModel, word: number): Node | null {
  const cut = snap.removals[cutOf[word] ?? -1];
  if (!cut?.words || cut.words[0] !== word) return null;
  const count = cut.words[1] - cut.words[0] + 1;
  return make(
    doc,
    "button",
    {
      class: "vt-fold",
      type: "button",
      "data-unfold": cut.id,
      title: `${counted(count, "word")} cut: ${whyOf(cut)}. Show them`,
      "aria-label": count === 1 ? "Show the cut word" : `Show ${count} cut words`,
    },
    "…",
  );
}

function wordOf(
  doc: Document,
  m: TranscriptModel,
  word: number,
  states: WordStates,
  next: number,
): HTMLElement {
  const element = doc.createElement("span");
  element.dataset["w"] = String(word);
  element.textContent = m.snap.words[word]?.w ?? "";
  dress(element, wordLook(m, word, states, next));
  return element;
}

/** Updates the words that look different after a change. Folding needs a new `renderTranscript`. */
export function restyle(m: TranscriptModel, words: readonly (HTMLElement | undefined)[]): void {
  const states = wordStates(m);
  const { next } = counts(m);
  words.forEach((element, word) => element && dress(element, wordLook(m, word, states, next)));
}

function dress(element: HTMLElement, { classes, notes }: ReturnType<typeof wordLook>): void {
  const title = notes.join(". ");
  if (element.className !== classes) element.className = classes;
  if (element.title !== title) element.title = title;
}

/** The cuts that are folded now. */
export function foldedCuts(m: TranscriptModel): string {
  const { isFolded } = wordStates(m);
  return m.snap.removals.flatMap((cut) => (isFolded(cut) ? cut.id : [])).join(" ");
}

function wordLook(m: TranscriptModel, word: number, states: WordStates, next: number) {
  let classes = "vt-w";
  const notes: string[] = [];
  const removal = m.snap.removals[m.cutOf[word] ?? -1];
  const waiting = states.waiting(word);
  if (removal && states.comesBack(removal.id)) {
    classes += " is-back";
    notes.push(`Coming back in r${next}`);
  } else if (removal) {
    classes += " is-cut";
    notes.push(`Cut: ${whyOf(removal)}`);
  } else if (waiting) {
    classes += " is-pending";
    notes.push(`${waiting.hide ? "Cut" : "Struck"} in r${next}: ${waiting.why}`);
  }
  if (m.locked[word]) {
    classes += " is-locked";
    notes.push("Your own change in Final Cut");
  }
  return { classes, notes };
}

// ---- Cuts

const GROUPS = [
  { id: "own", label: "Your own changes", holds: (cut: CutRecord) => !cut.restore },
  { id: "retakes", label: "Retakes", holds: (cut: CutRecord) => cut.kinds.includes("retake") },
  { id: "fillers", label: "Fillers", holds: (cut: CutRecord) => cut.kinds.includes("filler") },
  { id: "words", label: "Other words", holds: (cut: CutRecord) => cut.words !== undefined },
  { id: "pauses", label: "Pauses", holds: () => true },
] as const;

/** Every cut is in exactly one group. */
export function cutGroups({ snap }: TranscriptModel) {
  const groupOf = (cut: CutRecord) => GROUPS.find(({ holds }) => holds(cut))?.id;
  return GROUPS.map(({ id, label }) => ({
    id,
    label,
    cuts: snap.removals.filter((cut) => groupOf(cut) === id),
  })).filter(({ cuts }) => cuts.length > 0);
}

export function renderCuts(doc: Document, m: TranscriptModel): HTMLElement[] {
  const groups = cutGroups(m);
  if (groups.length === 0) return [note(doc, "Nothing is cut from this edit.")];
  const { comesBack } = wordStates(m);
  const tightened = new Set(
    m.pending.flatMap((it) => (it.kind === "tighten" ? it.removal_id : [])),
  );
  return groups.flatMap(({ id, label, cuts }) => {
    const canReturn = cuts.some((cut) => cut.restore && !comesBack(cut.id));
    const all = button(doc, "Bring back all", {
      "data-restore-group": id,
      "aria-label": `Bring back all: ${label.toLowerCase()}`,
      disabled: !canReturn,
    });
    const title = make(doc, "h3", {}, `${label} (${cuts.length})`);
    const heading = make(doc, "div", { class: "vt-group" }, title, all);
    const rows = cuts.map((cut) => {
      const notes = [
        clockText(cut.from),
        whyOf(cut),
        tightened.has(cut.id) && "pause tightened",
        !cut.restore && "your own change stays",
      ];
      const text = textOf(m, cut);
      const control = comesBack(cut.id)
        ? make(doc, "span", { class: "set-state" }, "Coming back")
        : button(doc, "Bring back", {
            "data-restore": cut.id,
            "aria-label": `Bring back ${text}`,
            disabled: !cut.restore,
          });
      return row(doc, text, notes.filter(Boolean).join(" · "), control);
    });
    return [heading, make(doc, "div", { class: "ot-rows" }, ...rows)];
  });
}

function textOf(m: TranscriptModel, { words, from, to }: CutRecord): string {
  return words ? quoted(m, words) : `Pause, ${Math.max(0, to - from).toFixed(1)} s`;
}

// ---- Waiting changes

const HINT =
  "Select words in the transcript, then Cut or Strike. Nothing changes until you make the next version.";

export function renderPending(doc: Document, m: TranscriptModel): HTMLElement[] {
  if (m.pending.length === 0) return [note(doc, HINT)];
  const rows = m.pending.map((change) => {
    const text = changeText(m, change);
    const control = { "data-undo": change.id, "aria-label": `Undo: ${text}` };
    return row(doc, text, "", button(doc, "Undo", control));
  });
  return [make(doc, "div", { class: "ot-rows" }, ...rows)];
}

function changeText(m: TranscriptModel, change: Change): string {
  if (change.kind === "cut") {
    const { sentences, words, hide } = change;
    const isOne = sentences?.[0] === sentences?.[1];
    const unit = sentences ? (isOne ? " (the whole sentence)" : " (whole sentences)") : "";
    return `${hide ? "Cut" : "Strike"} ${quoted(m, words)}${unit}`;
  }
  const removal = m.snap.removals.find(({ id }) => id === change.removal_id);
  const at = clockText(removal?.from);
  if (change.kind === "tighten") return `Keep ${change.keep_ms} ms of the pause at ${at}`;
  return `Bring back ${removal?.words ? quoted(m, removal.words) : `the pause at ${at}`}`;
}

// ---- Pieces

function note(doc: Document, text: string): HTMLElement {
  return make(doc, "p", { class: "set-note" }, text);
}

export function button(
  doc: Document,
  text: string,
  attributes: Record<string, string | boolean>,
): HTMLElement {
  return make(doc, "button", { class: "ot-btn", type: "button", ...attributes }, text);
}

export function row(doc: Document, label: string, hint: string, ...controls: Node[]): HTMLElement {
  const words = make(
    doc,
    "div",
    {},
    make(doc, "b", {}, label),
    hint && make(doc, "small", {}, hint),
  );
  return make(doc, "div", { class: "ot-row" }, words, ...controls);
}
