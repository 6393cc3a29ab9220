/**
 * NAME     speakers: the far-side speakers of a discussion, as chips that can be renamed
 * PURPOSE  A name from the summary waits as a question until the user uses or dismisses it. A name given reaches the
 *          transcript, the summary and the record.
 * SCOPE    ntPaintSpeakers, ntRenameLive, onRename and dismissLive for the live discussion; ntSpeakersStrip for any
 */
import type { SpeakerSuggestion, TranscriptTurn } from "#bridge/types/notes.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make, makeSvg } from "#page/lib/dom/make.ts";
import { SpeakerRename } from "#page/lib/notetaker/speaker-rename.ts";
import { byId } from "../elements.ts";
import { isTabShown } from "./screen.ts";
import { notes } from "./state.ts";
import { ntPaintSummary, setSummary } from "./summary.ts";
import { nameField } from "./turn-row.ts";

const log = createLog("notes");

export interface StripActions {
  rename: (from: string, to: string) => Promise<unknown>;
  dismiss: (suggestion: SpeakerSuggestion) => Promise<unknown>;
}

const LIVE: StripActions = { rename: ntRenameLive, dismiss: dismissLive };

let repaintLines: (from: string, to: string) => unknown = () => {};
/** The strips are painted once the user has given the name that is being typed, or has left its field. */
let isPutOff = false;

/** `repaint` draws the transcript's lines again, which show the speakers' names. */
export function onRename(repaint: typeof repaintLines): void {
  repaintLines = repaint;
}

export function ntPaintSpeakers(): void {
  isPutOff = false;
  const labels = SpeakerRename.speakersOf(notes.sessionTurns);
  const waiting = notes.ntSpeakers.filter(({ label }) => labels.includes(label));
  const asked = labels.filter((label) => waiting.some((it) => it.label === label));
  paint("nt-speakers", labels, isTabShown("transcript"));
  paint("nt-sum-speakers", asked, isTabShown("summary"));

  function paint(id: string, chips: readonly string[], isShown: boolean): void {
    const host = byId(id);
    const { activeElement: field } = document;
    const label = field?.closest("[data-label]")?.getAttribute("data-label") ?? "";
    const isNaming = host.contains(field) && field?.matches("input:not([readonly])") === true;
    if (isNaming && isShown && chips.includes(label)) {
      isPutOff = true;
      return;
    }
    keepChipFocus(host, () => {
      host.replaceChildren(ntSpeakersStrip(chips, waiting, LIVE));
      host.hidden = chips.length === 0 || !isShown;
    });
  }
}

/**
 * Runs `draw`, which draws the chips in `host` again. The keyboard's focus stays on the same button, or else on the chip in
 * its place. Returns false if no chip had it, or none is there.
 */
export function keepChipFocus(host: HTMLElement, draw: () => void): boolean {
  const focused = host.querySelector(":focus-visible");
  const at = chipsIn(host).findIndex((chip) => chip.contains(focused));
  draw();
  const chips = at < 0 ? [] : chipsIn(host);
  const buttons = chips.flatMap((chip) => [...chip.querySelectorAll("button")]);
  const same = buttons.find(({ ariaLabel }) => ariaLabel === focused?.ariaLabel);
  const next = same ?? chips[at]?.querySelector("button");
  next?.focus();
  return Boolean(next);
}

const chipsIn = (host: HTMLElement) => [...host.querySelectorAll<HTMLElement>(".nt-spk")];

export function hasChip(label: string): boolean {
  return byId("nt-speakers").querySelector(`[data-label="${CSS.escape(label)}"]`) !== null;
}

/** `seen` limits it to the turns that the call's window puts under one name: "Them" stands for many people. */
export async function ntRenameLive(
  from: string,
  to: string,
  seen?: { name: string; turns: readonly TranscriptTurn[] },
): Promise<void> {
  const { held } = notes;
  if (held.id === null || !SpeakerRename.canRename(from, to)) return ntPaintSpeakers(); // takes the name's field away
  await window.ov.ntRenameSpeaker(held.id, from, to, ...(seen ? [seen.name] : []));
  if (held !== notes.held) return;
  SpeakerRename.renameTurns(seen?.turns ?? notes.sessionTurns, from, to);
  if (!seen) renameRest(from, to);
  ntPaintSpeakers();
  repaintLines(from, to);
}

function renameRest(from: string, to: string): void {
  const speakers = SpeakerRename.speakersOf(notes.sessionTurns);
  const renamed = SpeakerRename.renameInText(notes.aiNotesText, from, to, speakers);
  if (renamed !== notes.aiNotesText) {
    setSummary(renamed, { edited: notes.aiNotesEdited });
    ntPaintSummary();
  }
  notes.ntSpeakers = SpeakerRename.withoutSuggestion(notes.ntSpeakers, from);
}

export async function dismissLive({ label }: SpeakerSuggestion): Promise<void> {
  notes.ntSpeakers = SpeakerRename.withoutSuggestion(notes.ntSpeakers, label);
  ntPaintSpeakers();
  if (notes.held.id !== null) await window.ov.ntDismissName(notes.held.id, label);
}

export function ntSpeakersStrip(
  labels: readonly string[],
  suggestions: readonly SpeakerSuggestion[],
  actions: StripActions,
): HTMLElement {
  const chips = labels.map((label) =>
    makeChip(
      label,
      suggestions.find((it) => it.label === label),
      actions,
    ),
  );
  const group = { class: "nt-strip", role: "group", "aria-label": "Speakers" };
  return make(document, "div", group, make(document, "b", {}, "Speakers"), ...chips);
}

function makeChip(
  label: string,
  suggestion: SpeakerSuggestion | undefined,
  actions: StripActions,
): HTMLElement {
  const { name } = suggestion ?? {};
  const rename = make(
    document,
    "button",
    { type: "button", "data-tip": "Rename", "aria-label": `Rename ${label}` },
    name ? `${label} is ${name}?` : label,
  );
  const classes = `vs-chip nt-spk${suggestion ? " has-hint" : ""}`;
  const chip = make(document, "span", { class: classes, "data-label": label }, rename);
  rename.addEventListener("click", () => {
    const value = name ?? label;
    const input = nameField({ class: "nt-spk-field", value, name: label }, (to) => {
      if (to && to !== label) return run(actions.rename(label, to));
      const hadFocus = chip.contains(document.activeElement);
      const again = makeChip(label, suggestion, actions);
      chip.replaceWith(again);
      if (hadFocus) again.querySelector("button")?.focus();
      if (isPutOff) ntPaintSpeakers();
    });
    chip.replaceChildren(input);
    input.focus();
    input.select();
  });
  if (!suggestion) return chip;

  const use = make(
    document,
    "button",
    {
      type: "button",
      class: "nt-spk-use",
      "data-tip": suggestion.from === "invite" ? "From the invite" : "Said in the discussion",
      "aria-label": `Use ${name} for ${label}`,
    },
    "Use",
  );
  use.addEventListener("click", () => void run(actions.rename(label, suggestion.name)));
  const dismiss = make(
    document,
    "button",
    { type: "button", class: "vs-chip-x", "aria-label": `Dismiss ${name}` },
    makeSvg(
      document,
      "svg",
      { class: "set-glyph", width: 12, height: 12, viewBox: "0 0 16 16", "aria-hidden": "true" },
      makeSvg(document, "path", { d: "M4.5 4.5l7 7M11.5 4.5l-7 7" }),
    ),
  );
  dismiss.addEventListener("click", () => void run(actions.dismiss(suggestion)));
  chip.append(use, dismiss);
  return chip;
}

async function run(action: Promise<unknown>): Promise<void> {
  await action.catch((error: unknown) => log.warn("a speaker was not renamed:", error));
}
