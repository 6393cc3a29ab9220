/**
 * NAME     narrate: an overlay has a lesson's next line said
 * PURPOSE  lines are said one after another, in the order they were shown, and a new turn silences the rest
 * SCOPE    registerNarrateIpc
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord } from "#main/shared/values.ts";
import type { PageContents, ShellWindow } from "#main/shell/contract.ts";

const TEXT_MAX = 400;
const LANG_MAX = 16;

export interface NarratedLine {
  id: unknown;
  text: string;
  lang: string | null;
  win: ShellWindow;
  /** Of the turn it came in; a line of an older one is not said. */
  generation: number;
}
/** Whoever speaks the lines. Every line ends in a `overlay:narrate-done`, whatever happens to it. */
export interface Narrator {
  speakLine(line: NarratedLine): Promise<unknown>;
  /** Has the sound ready by the time it is asked for. */
  prefetch(text: string, lang: string | null): void;
  generation(): number;
  /** The lesson goes on: its speech does not end yet. */
  keepOpen(): void;
}

interface Deps {
  channels: ChannelRegistry;
  fromTrustedAppFrame: SenderCheck;
  windowOf: (sender: Pick<PageContents, "id">) => ShellWindow | null;
  narrator: () => Narrator | null;
  /** For a line that nobody can say. */
  done: (win: ShellWindow, id: unknown) => void;
}

export function registerNarrateIpc(deps: Deps): void {
  let queue: Promise<unknown> = Promise.resolve();
  deps.channels.listen("overlay:narrate", deps.fromTrustedAppFrame, ({ sender }, line) => {
    const narrator = deps.narrator();
    const { id, text: said, lang: spokenIn, prefetch } = isRecord(line) ? line : {};
    const text = typeof said === "string" ? cutText(said, TEXT_MAX) : "";
    const lang = typeof spokenIn === "string" ? cutText(spokenIn, LANG_MAX) : null;
    if (prefetch === true) {
      narrator?.prefetch(text, lang);
      return;
    }
    const win = deps.windowOf(sender);
    if (!win) return;
    if (!narrator) {
      deps.done(win, id);
      return;
    }
    narrator.keepOpen();
    const spoken = { id, text, lang, win, generation: narrator.generation() };
    queue = queue.then(() => narrator.speakLine(spoken)).catch(() => undefined);
  });
}
