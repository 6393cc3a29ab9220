/**
 * NAME     narration: has a scene's lines said
 * PURPOSE  a line is said while its ink comes, and a silent voice never holds up the drawing
 * SCOPE    speakNarrate, prefetchNarrate, flushNarrateWaiters, startNarration
 */
import { api, tell } from "../bridge.ts";
import { page } from "../page-state.ts";
import { setCaption } from "./captions.ts";

let lastId = 0;
const waiting = new Map<unknown, () => void>();

export function startNarration(): void {
  api()?.on("overlay:narrate-done", ({ id }) => waiting.get(id)?.());
}

/** Resolves when the line has been said, or when nobody will say it any more. */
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

/** The next line's sound is made while this one plays. */
export function prefetchNarrate(text: string, lang?: string): void {
  const line = text.trim();
  if (line) {
    tell((ov) => ov.overlayNarrate({ text: line, prefetch: true, ...(lang ? { lang } : {}) }));
  }
}

export function flushNarrateWaiters(): void {
  for (const end of waiting.values()) end();
}
