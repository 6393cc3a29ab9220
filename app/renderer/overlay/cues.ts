/**
 * NAME     cues: shows a meeting's live cue in a balloon beside Moxel
 * PURPOSE  The user can read a suggested line at a glance, and click straight through it.
 * SCOPE    Exports startCues, and the pure cueLine, cueHoldMs and cueSkinFor.
 */
import type { PayloadOf } from "#bridge/channels.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { clamp } from "#page/lib/common/geometry.ts";
import { countWords } from "#page/lib/common/latin-length.ts";
import { make } from "#page/lib/dom/make.ts";
import { collapse } from "#page/lib/moxel/say-card/index.ts";
import { api } from "./bridge.ts";
import { pieces } from "./registry.ts";
import { page } from "./page-state.ts";
import { residentSummon, residentTalking } from "./resident/index.ts";
import { topClearOfBand } from "./resident/place.ts";
import { resident, RESIDENT_MOVED, residentIsAway } from "./resident/state.ts";

const CUE_HOLD_MIN_MS = 6_000;
const CUE_HOLD_MAX_MS = 14_000;
const CUE_BASE_MS = 2_500;
const CUE_MS_PER_WORD = 380;
const CUE_TALK_MS = 2_200;
const CUE_MAX_CHARS = 160;
const FOLLOW_MS = 300;
/** The 240 ms fade and a frame. */
const FADE_MS = 260;
const TAIL_PT = 12;
const MARGIN_PT = 8;
/** Fractions of Moxel's box: the empty strip beside the head, and the height of the face. */
const INSET = 0.14;
const FACE = 0.34;

let balloon: HTMLElement | null = null;
let timers: ReturnType<typeof setTimeout>[] = [];

export function startCues(): void {
  pieces.clearCue = clearCue;
  const ov = api();
  ov?.on("overlay:cue", renderCue);
  ov?.on("overlay:resident-skin", colourCue);
  document.addEventListener(RESIDENT_MOVED, placeCue);
}

export function cueSkinFor(skin: MoxelSkin): "yellow" | "coral" {
  return skin === "yellow" ? "coral" : "yellow";
}

export function cueHoldMs(text: string): number {
  const readingMs = CUE_BASE_MS + CUE_MS_PER_WORD * countWords(text);
  return clamp(readingMs, CUE_HOLD_MIN_MS, CUE_HOLD_MAX_MS);
}

/** Joins the pipe-separated pieces of a cue into one line. */
export function cueLine(text: string): string {
  const [first = "", ...later] = collapse(text)
    .split(/ ?\| ?/)
    .filter(Boolean);
  let line = first;
  for (const raw of later) {
    const piece = raw.replace(/^[,;:–—]+ ?/, "");
    if (!piece) continue;
    if (/[.?!…]$/.test(line)) line = `${line} ${piece}`;
    else line = [line.replace(/ ?[,;:–—-]+$/, ""), piece].filter(Boolean).join(", ");
  }
  return line;
}

function renderCue(cue: PayloadOf<"overlay:cue"> | undefined): void {
  if (!cue || "cleared" in cue) return clearCue();
  const line = cueLine(cue.text);
  if (!line || !resident.element) return;
  pieces.teamWelcomeStop?.("interrupted"); // first, because the welcome keeps Moxel away
  if (residentIsAway()) return;
  residentSummon();
  clearCue();

  const shown =
    line.length > CUE_MAX_CHARS ? `${cutText(line, CUE_MAX_CHARS - 1).trimEnd()}…` : line;
  const attributes = { class: "moxel-cue", role: "status", "aria-live": "polite" };
  balloon = make(document, "div", attributes, shown);
  document.body.append(balloon);
  colourCue();
  placeCue();
  residentTalking(true);
  const holdMs = cueHoldMs(line);
  timers = [
    setTimeout(stopTalking, CUE_TALK_MS),
    setInterval(placeCue, FOLLOW_MS),
    setTimeout(() => balloon?.classList.add("is-out"), holdMs),
    setTimeout(clearCue, holdMs + FADE_MS),
  ];
}

function clearCue(): void {
  if (!balloon) return;
  for (const timer of timers.splice(0)) clearTimeout(timer); // also clears an interval
  balloon.remove();
  balloon = null;
  stopTalking();
}

function stopTalking(): void {
  if (!page.speechState.active) residentTalking(false);
}

function colourCue(): void {
  balloon?.classList.remove("is-yellow", "is-coral");
  balloon?.classList.add(`is-${cueSkinFor(page.residentSkin)}`);
}

function placeCue(): void {
  if (!balloon || !resident.element) return;
  const moxel = resident.element.getBoundingClientRect();
  const [w, h] = [balloon.offsetWidth, balloon.offsetHeight]; // unaffected by the entrance's scale
  const inset = Math.round(moxel.width * INSET);
  const onLeft = moxel.left + inset - w - TAIL_PT;
  const isLeft = onLeft >= MARGIN_PT;
  balloon.classList.toggle("is-left", isLeft);
  balloon.classList.toggle("is-right", !isLeft);
  const wanted = isLeft ? onLeft : moxel.right - inset + TAIL_PT;
  const x = Math.min(wanted, window.innerWidth - w - MARGIN_PT);
  const beside = Math.max(MARGIN_PT, moxel.top + FACE * moxel.height - h);
  const y = topClearOfBand({ x, y: beside, w, h }, MARGIN_PT);
  balloon.style.left = `${Math.round(x)}px`;
  balloon.style.top = `${Math.round(y)}px`;
}
