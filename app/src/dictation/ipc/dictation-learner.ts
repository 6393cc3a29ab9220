/**
 * NAME     dictation-learner: channels to list and edit learned terms and snippets
 * PURPOSE  The user can review and remove everything that dictation has learned.
 * SCOPE    registerDictationLearnerIpc.
 */
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { DictationLearner } from "../dictation-learner.ts";

export interface DictationLearnerIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  /** The instance that dictation uses. */
  learner: DictationLearner;
  /** Returns whether it was saved. */
  saveLearnerState: () => boolean;
}

type Change =
  | "dictation:add-vocab"
  | "dictation:remove-vocab"
  | "dictation:add-snippet"
  | "dictation:remove-snippet";

const REFUSED = { ok: false };

export function registerDictationLearnerIpc(deps: DictationLearnerIpcDeps): void {
  const { channels, fromTrustedFrame, learner, saveLearnerState } = deps;
  channels.handle(
    "dictation:vocabulary",
    fromTrustedFrame,
    () => ({ ok: true, terms: learner.learnedTerms }),
    REFUSED,
  );
  channels.handle(
    "dictation:snippets",
    fromTrustedFrame,
    () => ({ ok: true, snippets: Object.fromEntries(learner.snippets) }),
    REFUSED,
  );

  /** `make` returns null if a required argument is missing. */
  function change(
    channel: Change,
    needs: string,
    make: (sent: UnknownRecord) => boolean | null,
  ): void {
    channels.handle(
      channel,
      fromTrustedFrame,
      (_event, sent?: unknown) => {
        const ok = make(isRecord(sent) ? sent : {});
        if (ok === null) return { ok: false, error: `${needs} required` };
        return ok && !saveLearnerState() ? { ok, unsaved: true as const } : { ok };
      },
      REFUSED,
    );
  }
  change("dictation:add-vocab", "term", ({ term }) =>
    isText(term) ? learner.addLearnedTerm(term) : null,
  );
  change("dictation:remove-vocab", "term", ({ term }) =>
    isText(term) ? learner.removeLearnedTerm(term) : null,
  );
  change("dictation:add-snippet", "trigger and expansion", ({ trigger, expansion }) =>
    isText(trigger) && isText(expansion) ? learner.addSnippet(trigger, expansion) : null,
  );
  change("dictation:remove-snippet", "trigger", ({ trigger }) =>
    isText(trigger) ? learner.removeSnippet(trigger) : null,
  );
}

const isText = (value: unknown): value is string => typeof value === "string";
