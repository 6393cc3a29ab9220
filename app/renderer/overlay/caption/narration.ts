/**
 * NAME     narration: requests speech for a scene's lines
 * PURPOSE  A line is spoken while its ink is drawn, and missing audio never blocks the drawing.
 * SCOPE    speakNarrate, lastLineSaid, prefetchNarrate, flushNarrateWaiters, isNarrating, showTalking,
 *          startNarration
 */
import { latinLength } from "#page/lib/common/latin-length.ts";
import { api, sendToMain } from "../bridge.ts";
import { pieces } from "../registry.ts";
import { isLiveScene, page } from "../page-state.ts";
import { placeBottomStack } from "./bottom-stack.ts";
import { setCaption } from "./captions.ts";

const LANGUAGE_TAG = /^[a-z]{2,3}(-[a-z0-9]{2,8}){0,2}$/i;

let lastId = 0;
/** Ends the line with that id. */
const saying = new Map<unknown, () => void>();
let lastSaid = Promise.resolve();
/** Each lets a scene go on, whose line is being said. */
const waiting = new Set<() => void>();

export function startNarration(): void {
  pieces.placeSubtitle = placeBottomStack;
  api()?.on("overlay:narrate-done", ({ id }) => saying.get(id)?.());
  window.addEventListener("resize", () => {
    placeBottomStack();
    pieces.reportControls?.();
  });
}

/** Resolves when the line has been said, at its deadline, or when its scene is cleared. */
export async function speakNarrate(text: string, sceneId: number, lang?: string): Promise<void> {
  const line = text.trim();
  if (!line || !isLiveScene(sceneId)) return;
  const ov = api();
  setCaption(line, sceneId, !(page.spokenTurn && ov));
  if (!ov) return;
  const id = ++lastId;
  const said = new Promise<void>((done) => {
    const end = () => {
      clearTimeout(deadline);
      saying.delete(id);
      done();
    };
    const deadline = setTimeout(end, Math.max(8000, 2000 + 130 * latinLength(line)));
    saying.set(id, end);
    try {
      ov.overlayNarrate({ id, text: line, ...languageOf(lang) });
    } catch {
      end();
    }
  });
  lastSaid = said;
  await new Promise<void>((done) => {
    const end = () => {
      waiting.delete(end);
      showTalking();
      done();
    };
    waiting.add(end);
    showTalking();
    void said.then(end);
  });
}

/** Resolves when the latest line has been said, even if its scene has been replaced. */
export function lastLineSaid(): Promise<void> {
  return lastSaid;
}

/** Synthesizes the next line while the current one plays. */
export function prefetchNarrate(text: string, lang?: string): void {
  const line = text.trim();
  if (line)
    sendToMain((ov) => ov.overlayNarrate({ text: line, prefetch: true, ...languageOf(lang) }));
}

/** Without a valid tag, the main process judges the language from the words. */
function languageOf(lang = ""): { lang?: string } {
  const tag = lang.trim().replaceAll("_", "-");
  return LANGUAGE_TAG.test(tag) ? { lang: tag } : {};
}

export function flushNarrateWaiters(): void {
  for (const end of waiting) end();
}

export function isNarrating(): boolean {
  return waiting.size > 0;
}

/** Bounces the teach cursor's face during a line, unless its own life already moves the face. */
export function showTalking(): void {
  const { teach } = page;
  if (!teach) return;
  const bounces = isNarrating() && pieces.lifeSpeaks?.(teach.cursorNode) !== true;
  teach.svg.classList.toggle("moxel-talking", bounces);
}
