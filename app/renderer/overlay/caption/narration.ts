/**
 * NAME     narration: requests speech for a scene's lines
 * PURPOSE  A line is spoken while its ink is drawn, and missing audio never blocks the drawing.
 * SCOPE    speakNarrate, prefetchNarrate, flushNarrateWaiters, startNarration
 */
import { api, sendToMain } from "../bridge.ts";
import { page } from "../page-state.ts";
import { setCaption } from "./captions.ts";

let lastId = 0;
const waiting = new Map<unknown, () => void>();

export function startNarration(): void {
  api()?.on("overlay:narrate-done", ({ id }) => waiting.get(id)?.());
}

/** Resolves when the line has been spoken or dropped. */
export async function speakNarrate(text: string, sceneId: number, lang?: string): Promise<void> {
  const line = text.trim();
  if (!line || sceneId !== page.activeSceneId) return;
  setCaption(line, sceneId, page.spokenTurn);
  const ov = api();
  if (!ov) return;
  const id = ++lastId;
  await new Promise<void>((done) => {
    const end = () => {
      clearTimeout(deadline);
      waiting.delete(id);
      done();
    };
    const deadline = setTimeout(end, Math.max(8000, 2000 + 130 * line.length));
    waiting.set(id, end);
    try {
      ov.overlayNarrate({ id, text: line, ...(lang ? { lang } : {}) });
    } catch {
      end();
    }
  });
}

/** Synthesizes the next line while the current one plays. */
export function prefetchNarrate(text: string, lang?: string): void {
  const line = text.trim();
  if (line) {
    sendToMain((ov) =>
      ov.overlayNarrate({ text: line, prefetch: true, ...(lang ? { lang } : {}) }),
    );
  }
}

export function flushNarrateWaiters(): void {
  for (const end of waiting.values()) end();
}
