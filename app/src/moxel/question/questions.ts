/**
 * NAME     questions: the owner of the current question and of the latest exchanges
 * PURPOSE  A new question ends the one before it, and Moxel remembers what was said, however each was asked.
 * SCOPE    createQuestions, for `core.questions`
 * NOTES    In memory only. `clear` runs when the account changes.
 */
import { randomUUID } from "node:crypto";
import type { GatewayPrompt } from "#main/providers/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import {
  extractBeats,
  extractLeadingLang,
  spokenReply,
  stripForStream,
  withoutTrailingTask,
} from "#page/lib/moxel/script/beats/index.ts";
import type { Exchange, Question, SecretKind } from "./question.ts";

/** Exchanges that go along with a question. */
export const HISTORY_MAX = 20;

export interface BeginOptions {
  /** Leaves the overlays as they are, for a question about an area that the user circled. */
  keepOverlay?: boolean;
}
export type BeginListener = (question: Question, how: BeginOptions) => void;

export interface Questions {
  /** The question that is being answered, or was answered last. */
  readonly current: () => Question | null;
  /** Makes the record of a question that is being asked. The current one stays until `begin`. */
  readonly open: (
    about: Pick<Question, "by"> & Partial<Pick<Question, "id" | "words" | "work">>,
  ) => Question;
  /** Makes it the current question. The one before it is aborted, and `onBegin` ends what belongs to that. */
  readonly begin: (question: Question, how?: BeginOptions) => void;
  /** The listener runs synchronously, before anything of the new question is drawn or said. */
  readonly onBegin: (listener: BeginListener) => void;
  /** Aborts the question, or the current one, as Stop does. */
  readonly stop: (question?: Question) => void;

  /** Call before the first piece of an answer. Add each piece to `written`. An answer that is cut off is kept as it is. */
  readonly answering: (
    question: Pick<Question, "words"> & Partial<Pick<Question, "id" | "by" | "secrets">>,
  ) => Exchange;
  /** The latest exchanges, oldest first. One that says and does nothing is not listed. */
  readonly exchanges: () => readonly Exchange[];
  /** The same for a prompt. With `plain`, the answers have no drawing script. */
  readonly history: (how?: { plain: boolean }) => NonNullable<GatewayPrompt["history"]>;
  /** The secret values of the current question and of every exchange that is still sent along. */
  readonly secrets: () => ReadonlyMap<string, SecretKind>;
  /** Forgets everything. An answer that is still being written is not remembered. */
  readonly clear: () => void;
}

export function createQuestions(clock: Pick<Clock, "now">): Questions {
  const aborts = new WeakMap<Question, AbortController>();
  const listeners: BeginListener[] = [];
  let current: Question | null = null;
  let begun: Exchange[] = [];

  const stop = (question = current): void => {
    if (question) aborts.get(question)?.abort();
  };
  const exchanges = () =>
    begun
      .filter(({ overview, written, done }) => overview || written.trim() || done)
      .slice(-HISTORY_MAX);

  return {
    current: () => current,
    open({ by, id = randomUUID(), words = "", work = null }) {
      const abort = new AbortController();
      const { signal } = abort;
      const secrets = new Map<string, SecretKind>();
      const facts = {
        words,
        language: null,
        replyLanguage: null,
        lineLanguage: "en",
        work,
        picture: null,
        drawnOn: { picture: null, light: null, page: null, space: "", ledger: null },
        mark: null,
        user: null,
        given: null,
        secrets,
      };
      const question = { id, by, signal, ...facts };
      aborts.set(question, abort);
      return question;
    },
    begin(question, how = {}) {
      if (question === current) return;
      stop();
      current = question;
      for (const listener of listeners) attempt(() => listener(question, how));
    },
    onBegin: (listener) => void listeners.push(listener),
    stop,
    answering({ id = "", by = "keys", words, secrets = new Map<string, SecretKind>() }) {
      const told = { overview: "", written: "", lane: null, done: null };
      const exchange = { id, by, words, secrets, at: clock.now(), ...told };
      begun = [...begun, exchange].slice(-2 * HISTORY_MAX); // some never get an answer
      return exchange;
    },
    exchanges,
    history: ({ plain } = { plain: false }) =>
      exchanges().flatMap((exchange) => {
        const { words, written } = exchange;
        const told = plain || !written.trim() ? plainReply(exchange) : written;
        const content = told || exchange.done;
        if (!content) return []; // a model refuses an earlier turn that is empty
        return [
          { role: "user", content: words },
          { role: "assistant", content },
        ];
      }),
    secrets: () =>
      new Map(
        [...exchanges(), ...(current ? [current] : [])].flatMap(({ secrets }) => [...secrets]),
      ),
    clear() {
      current = null;
      begun = [];
    },
  };
}

/** What Moxel said, without the drawing. Keeps the opening language tag, so that the model goes on writing it. */
function plainReply({ overview, written }: Exchange): string {
  const { lang } = extractLeadingLang(written);
  const prose = withoutTrailingTask(stripForStream(written, { finished: true }));
  const said = spokenReply({ overview, beats: extractBeats(written).beats, prose });
  return said && `${lang ? `[LANG:${lang}]` : ""}${said}`;
}
