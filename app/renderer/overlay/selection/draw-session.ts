/**
 * NAME     draw-session: the user draws around what he asks about
 * PURPOSE  one area on his asking, or as many as he likes while he talks; each goes out as the display's own pixels
 * SCOPE    startDrawing connects it to the main process, which begins and ends every session
 * NOTES    the whole overlay takes the mouse meanwhile, so each session has a longest time
 */
import { make, makeSvg } from "#page/lib/dom/make.ts";
import { cornersOf, createSnip, type Snip } from "#page/lib/dom/snip.ts";
import { api, tell } from "../bridge.ts";
import { page, sceneRoot } from "../page-state.ts";
import { removeLocal, sayLocalMount, sayRelayout } from "../say/index.ts";
import { clearScene } from "../scene/index.ts";
import { clearKeptInk, keepInk } from "./kept-ink.ts";
import { holdPointer } from "./pointer.ts";

type Mode = "select" | "talk";
interface Session {
  mode: Mode;
  layer: SVGSVGElement;
  snip: Snip;
  /** Stops all that watches over it. */
  stop(): void;
}

const LONGEST_MS: Record<Mode, number> = { select: 20_000, talk: 60_000 };
/** The outline stays for a moment, as an answer to the hand. */
const OUTLINE_MS = 1_200;
const VERDICT_WAIT_MS = 4_000;
const CAPTURED_MS = 2_200;
const REFUSED_MS = 3_000;

let session: Session | null = null;
let hint: HTMLElement | null = null;
let hintTimer: ReturnType<typeof setTimeout> | undefined;

export function startDrawing(): void {
  const ov = api();
  ov?.on("overlay:draw-start", ({ mode }) => startDrawSession(mode === "talk" ? "talk" : "select"));
  ov?.on("overlay:draw-end", endTalkDraw);
  ov?.on("overlay:draw-cancel", cancelDrawing);
  ov?.on("overlay:region-captured", ({ ok }) => onRegionCaptured(ok));
}

function startDrawSession(mode: Mode): void {
  if (session) return;
  clearScene();
  clearKeptInk();
  page.speechState.endedSinceShow = false;
  const layer = makeSvg(document, "svg", { class: `moxel-draw-layer moxel-draw-${mode}` });
  // what is drawn while talking outlives his scenes
  const home = mode === "talk" ? document.body : sceneRoot();
  home.append(layer);
  const snip = createSnip({
    svg: layer,
    dim: mode === "select" ? "start" : "drag",
    many: mode === "talk",
    onSelect: () => mode === "select" && finishSelect(),
  });

  const watching = new AbortController();
  const onKey = ({ key }: KeyboardEvent) => key === "Escape" && cancelDrawing();
  addEventListener("keydown", onKey, { capture: true, signal: watching.signal });
  const removal = new MutationObserver(() => layer.isConnected || cancelDrawing());
  removal.observe(home, { childList: true });
  const deadline = setTimeout(cancelDrawing, LONGEST_MS[mode]);
  session = {
    mode,
    layer,
    snip,
    stop() {
      clearTimeout(deadline);
      removal.disconnect();
      watching.abort();
      snip.detach();
    },
  };
  if (mode === "select")
    showHint("Drag over the part you want to ask about.", "Press Esc to cancel.");
  holdPointer(true);
}

/** Forgotten first, so that whatever ends it a second time does nothing. */
function endSession(mode?: Mode): Session | null {
  const ended = session;
  if (!ended || (mode && ended.mode !== mode)) return null;
  session = null;
  ended.stop();
  holdPointer(false);
  return ended;
}

function cancelDrawing(): void {
  const ended = endSession();
  if (!ended) return;
  ended.layer.remove();
  hideHint();
  tell((ov) => ov.overlayDrawCancelled());
}

function finishSelect(): void {
  const ended = endSession("select");
  if (!ended) return;
  const [points = []] = drawnIn(ended.snip).slice(-1);
  tell((ov) => ov.overlayRegion({ points, mode: "select" }));
  setTimeout(() => ended.layer.remove(), OUTLINE_MS);
  showHint("Capturing…");
  hideHintIn(VERDICT_WAIT_MS);
}

/** The talk keys are up. An empty list is an answer too: the turn waits for it. */
function endTalkDraw(): void {
  if (session?.mode !== "talk") return;
  session.snip.finish();
  const ended = endSession("talk");
  if (!ended) return;
  const points = drawnIn(ended.snip);
  tell((ov) => ov.overlayRegion({ points, strokes: points.length, mode: "talk" }));
  if (points.length === 0) return ended.layer.remove();
  ended.layer.classList.add("is-drawn");
  keepInk(ended.layer);
}

/** In the display's own pixels, as a picture of it has them. */
function drawnIn(snip: Snip): [x: number, y: number][][] {
  const by = devicePixelRatio || 1;
  return snip.rects().map((area) => cornersOf(area).map(([x, y]) => [x * by, y * by]));
}

// ---- the word beside him --------------------------------------------------------------------------------------------

function onRegionCaptured(ok: boolean): void {
  if (!hint) return;
  const isCaptured = ok !== false;
  showHint(
    isCaptured ? "Captured. Explaining it now…" : "No area captured. Try selecting a larger area.",
  );
  hideHintIn(isCaptured ? CAPTURED_MS : REFUSED_MS);
}

function showHint(lead: string, sub?: string): void {
  clearTimeout(hintTimer);
  const words = [
    make(document, "div", { class: "say-lead" }, lead),
    sub && make(document, "div", { class: "say-sub" }, sub),
  ].filter((line) => typeof line === "object");
  hint ??= make(document, "section");
  hint.replaceChildren(...words);
  sayLocalMount("hint", hint, "info");
  sayRelayout();
}

function hideHintIn(ms: number): void {
  hintTimer = setTimeout(hideHint, ms);
}

function hideHint(): void {
  clearTimeout(hintTimer);
  hint = null;
  removeLocal("hint");
}
