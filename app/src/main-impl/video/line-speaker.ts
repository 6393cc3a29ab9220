/**
 * NAME     line-speaker: tells the user the editing lane's lines, aloud or as a notice
 * PURPOSE  News about an edit never talks over something else, and a question that was not heard can't be
 *          answered by voice.
 * SCOPE    createLineSpeaker
 */
import type { LaneDeps } from "#main/editing/lane/index.ts";
import { laneLanguage } from "#main/moxel/routing/talk-intent/hindi/words.ts";
import type { SayOrShow } from "#main/tts/playback/say-or-show.ts";

export function createLineSpeaker(deps: {
  sayOrShow: SayOrShow;
  ttsWillSpeak: () => boolean;
  /** Moxel or the user is speaking, or something else waits for the user. */
  isTaken: () => boolean;
  /** The lane's own card is up, and asks the question already. */
  isAskedOnCard: () => boolean;
  notice: (message: string) => void;
}): LaneDeps["say"] {
  return (line, { notice, noticeOnly = false, later = false, language }) => {
    const message = notice ?? line;
    if (!noticeOnly && deps.ttsWillSpeak() && !(later && deps.isTaken())) {
      // A film's lines, and reasons from elsewhere, are in English in every request.
      const isEnglish = laneLanguage(line) === "en";
      return deps.sayOrShow(line, { notice: message, ...(!isEnglish && { language }) });
    }
    // Only a question brings a shorter notice.
    if (notice === undefined || !deps.isAskedOnCard()) deps.notice(message);
    return { heard: false };
  };
}
