/**
 * NAME     narrate: handles an overlay's request to speak a lesson's next line
 * PURPOSE  Lines are spoken one at a time, in the order shown, and a new turn cancels the rest.
 * SCOPE    Exports registerNarrateIpc and NARRATE_TEXT_MAX.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord } from "#main/shared/values.ts";
import { splitTtsText } from "#main/tts/managed.ts";
import type { PageContents, ShellWindow } from "#main/shell/contract.ts";

/** What is spoken at once. A longer line is spoken in parts. */
export const NARRATE_TEXT_MAX = 400;
const LINE_MAX = 4000;
const LANG_MAX = 16;

export interface NarratedLine {
  id: unknown;
  text: string;
  lang: string | null;
  win: ShellWindow;
  /** The turn that the line belongs to. Lines of older turns are skipped. */
  generation: number;
}
/** Speaks the lines. Every line ends with `overlay:narrate-done`, even if it fails. */
export interface Narrator {
  speakLine(line: NarratedLine): Promise<unknown>;
  /** Prepares the audio ahead of time. */
  prefetch(text: string, lang: string | null): void;
  narrateGen(): number;
  /** Keeps the speech session open because the lesson continues. */
  keepOpen(): void;
}

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  windowOf: (sender: Pick<PageContents, "id">) => ShellWindow | null;
  narrator: () => Narrator | null;
  /** Completes a line that cannot be spoken. */
  done: (win: ShellWindow, id: unknown) => void;
}

export function registerNarrateIpc(deps: Deps): void {
  let queue: Promise<unknown> = Promise.resolve();
  deps.channels.listen("overlay:narrate", deps.fromTrustedAppFrame, ({ sender }, line) => {
    const narrator = deps.narrator();
    const { id, text: said, lang: spokenIn, prefetch } = isRecord(line) ? line : {};
    const whole = typeof said === "string" ? cutText(said, LINE_MAX) : "";
    const parts = splitTtsText(whole, NARRATE_TEXT_MAX);
    const lang = typeof spokenIn === "string" ? cutText(spokenIn, LANG_MAX) : null;
    if (prefetch === true) {
      if (parts[0]) narrator?.prefetch(parts[0], lang);
      return;
    }
    const win = deps.windowOf(sender);
    if (!win) return;
    if (!narrator || parts.length === 0) {
      deps.done(win, id);
      return;
    }
    narrator.keepOpen();
    const generation = narrator.narrateGen();
    for (const [at, text] of parts.entries()) {
      // The overlay waits for the whole line.
      const part = { id: at === parts.length - 1 ? id : null, text, lang, win, generation };
      queue = queue.then(() => narrator.speakLine(part)).catch(() => undefined);
    }
  });
}
