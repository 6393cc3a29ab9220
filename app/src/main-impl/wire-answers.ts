/**
 * NAME     wire-answers: typed questions and their answers
 * PURPOSE  whoever takes typed words in hands them to one lane; whoever draws learns what the answer was written over
 * SCOPE    services.answerLane, typedTurn (the picture of the last question) and typedParts
 * NOTES    a domain with something to bring to a typed turn adds it in its own `onReady`:
 *          `Object.assign(root.services.typedParts ?? {}, { _typedTaskTurn })`
 */
import { registerAnswerIpc } from "#main/answer/ipc/answer.ts";
import {
  type AnswerLane,
  createAnswerLane,
  type TypedTurnParts,
  type TypedTurnView,
} from "./answer-lane.ts";
import type { Root } from "./root.ts";
import type {} from "./wire-models.ts";
import type {} from "./wire-overlay.ts";
import type {} from "./wire-settings.ts";

declare module "./state.ts" {
  interface Services {
    answerLane: AnswerLane;
    typedTurn: TypedTurnView;
    typedParts: Partial<TypedTurnParts>;

    /** The chunks of a document that was dropped on the ask box. */
    dropIngest: { getSession(id: string): { chunks: readonly string[] } | null };
    /** Keeps what people type, for whoever completes it. */
    appendToComposeCorpus: (text: string) => void;
    /** Takes words that are about a folder; a newer question ends its reading. */
    folderAsk: {
      ask(feature: string, text: string, dropChunks?: readonly string[]): Promise<boolean>;
      cancel(): void;
    };
  }
}

export function onLoad({ services, state, send, tick, turnLog }: Root): void {
  const parts: Partial<TypedTurnParts> = {
    _frameLight: (image) => services.scenes?._frameLight(image) ?? null,
    _framePage: (image, resizeScale) => services.scenes?._framePage(image, resizeScale) ?? null,
  };
  const { answerLane, view } = createAnswerLane({
    send,
    state,
    poke: () => tick.poke(),
    turnLog,
    settings: () => present(services.settings).getSettings(),
    createProvider: (settings) => present(services.createProvider)(settings),
    parts,
  });
  services.typedParts = parts;
  services.answerLane = answerLane;
  services.typedTurn = view;
}

export function onReady({ channels, fromTrustedFrame, services, state }: Root): void {
  registerAnswerIpc({
    channels,
    fromTrustedFrame,
    dropIngest: { getSession: (id) => services.dropIngest?.getSession(id) ?? null },
    appendToComposeCorpus: (text) => services.appendToComposeCorpus?.(text),
    _cancelFolderRead: () => services.folderAsk?.cancel(),
    _typedFolderAsk: (feature, text, dropChunks) =>
      services.folderAsk?.ask(feature, text, dropChunks) ?? false,
    answerLane: (feature, text, options) => present(services.answerLane)(feature, text, options),
    getActiveRun: () => state.activeRun,
    getCueRun: () => state.cueRun,
    setCueRun: (run) => {
      state.cueRun = run;
    },
  });
}

/** A question asked of an app that could not start whole is told so. */
function present<T>(service: T | undefined): T {
  if (service === undefined) throw new Error("Moxel couldn’t start fully. Restart Ottervale.");
  return service;
}
