/**
 * NAME     keys-step: first run's step for trying the hold keys
 * PURPOSE  A user has held each chord once before needing it.
 * SCOPE    buildKeys, chordHeld, armKeys
 */
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { FirstRunGuide } from "#page/lib/first-run/guide/index.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { frPaintSkip, heading, showError } from "./frame.ts";
import { frGuideShow } from "./guide-link.ts";
import { fr, isAt } from "./state.ts";

const log = createLog("first-run");

type Chord = (typeof FirstRunGuide.CHORDS)[number];

const CHORDS: Record<Chord, { title: string; line: string }> = {
  talk: { title: "Talk", line: "Ask about your screen" },
  mark: { title: "Mark an area", line: "Show him where to look" },
  dictation: { title: "Dictate", line: "Type with your voice" },
};
const TRIED = "Got it";
/** The names printed on a Mac's keys beside their signs. */
const KEY_NAMES = new Map([
  ["⌃", "control"],
  ["⇧", "shift"],
  ["⌥", "option"],
]);

export function buildKeys(): Node[] {
  const rows = FirstRunGuide.CHORDS.map((chord) => {
    const isHeld = fr.context.chords?.[chord] === true;
    const { title, line } = CHORDS[chord];
    return make(
      document,
      "div",
      { class: isHeld ? "fr-key is-done" : "fr-key", "data-kind": chord },
      make(document, "span", { class: "fr-caps" }, ...PlatformFace.caps(chord).map(drawCap)),
      make(
        document,
        "div",
        { class: "fr-key-text" },
        make(document, "h2", {}, title),
        make(document, "p", {}, line),
      ),
      make(
        document,
        "span",
        { class: "fr-key-tried", role: "status", "data-guide": `key-${chord}` },
        isHeld ? TRIED : "Not tried yet",
      ),
    );
  });
  void armKeys();
  return [
    ...heading("Your keys", "They work in every app. Hold each pair once to try it."),
    make(document, "div", { class: "fr-card" }, ...rows),
  ];
}

/** The main process starts listening only once it may. Call it again when a grant may have changed. */
export async function armKeys(): Promise<void> {
  const armed = await window.ov.onboardingArmKeys().catch((error: unknown) => {
    log.warn("the keys were not started:", error);
    return null;
  });
  if (!isAt("keys")) return;
  const isHearing = armed?.ok === true && armed.tapAlive;
  const isTrusted = armed?.ok === true && armed.accessibilityTrusted;
  const isMissing = armed?.ok === true && armed.isHelperMissing;
  const { say, grants } = PlatformFace;
  const notWorking = say(isMissing ? "notice.keys-missing" : "notice.keys-not-working");
  fr.context.keysBlocked = !isHearing;
  fr.hasNotch = armed?.ok !== true || armed.hasNotch;
  // The guide's usual line blames the permission.
  if (isMissing || (isTrusted && grants.includes("accessibility")))
    fr.context.lines = { ...FirstRunGuide.LINES, keysBlocked: notWorking };
  if (isHearing) showError("");
  else showError(isMissing || isTrusted ? notWorking : say("notice.keys-need-accessibility"));
  frGuideShow();
}

export function chordHeld(kind: string): void {
  const chord = FirstRunGuide.CHORDS.find((it) => it === kind);
  if (!chord) return;
  fr.context.chords = { ...fr.context.chords, [chord]: true };
  if (!isAt("keys")) return;
  const row = document.querySelector(`.fr-key[data-kind="${chord}"]`);
  row?.classList.add("is-done");
  row?.querySelector(".fr-key-tried")?.replaceChildren(TRIED);
  frPaintSkip();
  frGuideShow();
}

function drawCap(cap: string): HTMLElement {
  const name = KEY_NAMES.get(cap);
  if (!name) return make(document, "kbd", {}, cap);
  return make(document, "kbd", {}, make(document, "i", { "aria-hidden": "true" }, cap), name);
}
