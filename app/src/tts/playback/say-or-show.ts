/**
 * NAME     say-or-show: tells the user one line, aloud if it would be heard and as a notice if not
 * PURPOSE  The caller can wait for the line to end, and knows whether there is anything to wait for.
 * SCOPE    createSayOrShow
 */
import { createLog } from "#main/shared/log.ts";
import type { Pump } from "./pump.ts";

const log = createLog("speech");

/** `done` resolves to true once the whole line has played, and to false if it was cut off or never played. */
export type Told = { heard: false } | { heard: true; done: Promise<boolean> };
export type SayOrShow = (
  line: string,
  options?: { notice?: string; language?: string | undefined },
) => Told;

export function createSayOrShow(deps: {
  ttsWillSpeak: () => boolean;
  speech: Pick<Pump, "playTtsForText" | "awaitPlaybackEnd" | "state">;
  notice: (message: string) => void;
}): SayOrShow {
  const { speech } = deps;

  async function play(line: string, language: string): Promise<boolean> {
    const result = await speech.playTtsForText(line, null, { language, whenHeld: "drop" });
    if (!result.ok || result.reason) return false;
    const { gen } = speech.state;
    await speech.awaitPlaybackEnd(gen);
    const { stoppedGen, unheardGen } = speech.state;
    return stoppedGen < gen && unheardGen !== gen;
  }

  return (line, { notice = line, language = "en" } = {}) => {
    if (!deps.ttsWillSpeak()) {
      deps.notice(notice);
      return { heard: false };
    }
    const done = play(line, language).catch((error: unknown) => {
      log.warn("a line was not spoken:", error);
      return false;
    });
    return { heard: true, done };
  };
}
