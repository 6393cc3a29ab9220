/**
 * NAME     reply-voice: says a hands-free reply while it is being written
 * PURPOSE  It is heard from its first sentence on, and shown if it can't be heard, as an answer to held keys is.
 * SCOPE    createReplyVoice; ReplyVoice, for the conversation loop
 */
import type { Secrets } from "#main/moxel/question/secrets.ts";
import type { AnswerSpeech } from "../answer-speech.ts";
import { earlySentence, restAfterLead } from "../talk-mode/early-speech.ts";
import type { SpokenText } from "../talk-mode/types.ts";

export interface ReplyVoice {
  /** Called with the first words of a reply, when its language is known. */
  begin(reply: { language: string; onDone: () => void }): ReplySpeech;
}

export interface ReplySpeech {
  add(text: string): void;
  /** No more text will come. `onDone` is called once all of it has been heard or shown. */
  end(): void;
  /** Silences it for now. The reply may be said again from its beginning. `onDone` is not called. */
  hold(): void;
  /** Ends the reply. `onDone` is not called. */
  cancel(): void;
}

interface Deps {
  speech: AnswerSpeech;
  secrets: Pick<Secrets, "hide">;
  silence: () => void;
  /** Ends the current question. */
  stop: () => void;
}

export function createReplyVoice({ speech, secrets, silence, stop }: Deps): ReplyVoice {
  return {
    begin({ language: lang, onDone }) {
      let written = "";
      /** The first sentence, if it is said before the rest. Null while that is undecided. */
      let first: SpokenText | null | false = null;
      let isCancelled = false;

      function sayRest(): Promise<void> {
        const text = secrets.hide(written.trim());
        if (!text) return Promise.resolve();
        if (!first) return speech.onSpeak({ text, lang });
        const rest = restAfterLead(text, secrets.hide(first.text));
        return speech.onRest({ text, lang, ahead: first.text, rest });
      }

      return {
        add(text) {
          written += text;
          if (first !== null) return;
          first = earlySentence(written, "chat");
          if (first) speech.onFirst({ ...first, lang });
        },
        end() {
          const finish = (): void => {
            if (!isCancelled) onDone();
          };
          sayRest().then(finish, finish);
        },
        hold() {
          isCancelled = true;
          silence();
        },
        cancel() {
          isCancelled = true;
          stop();
          silence();
        },
      };
    },
  };
}
