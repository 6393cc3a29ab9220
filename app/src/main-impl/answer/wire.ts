/**
 * NAME     wire: typed questions and their answers
 * PURPOSE  whoever takes typed words in hands them to one lane; whoever draws learns what the answer was written over
 * SCOPE    services.answerLane, typedTurn (the picture of the last question) and typedParts
 * NOTES    a domain with something to bring to a typed turn adds it in its own `onReady`:
 *          `Object.assign(root.services.typedParts ?? {}, { _typedTaskTurn })`
 */
import { registerAnswerIpc } from "#main/answer/ipc/answer.ts";
import { withFailover } from "#main/providers/provider-failover.ts";
import { isRealPackaged } from "#main/shared/build-policy.ts";
import {
  type AnswerLane,
  type AskPicture,
  createAnswerLane,
  type TypedTurnParts,
  type TypedTurnView,
} from "#main/answer/lane.ts";
import { MODEL_EDGE } from "../marking/region-ask.ts";
import type { Root } from "../root.ts";
import type {} from "../models/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../screen/wire.ts";
import type {} from "../settings/wire.ts";

declare module "../state.ts" {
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

export function onLoad(root: Root): void {
  const { services, state, send, tick, turnLog } = root;
  const parts: Partial<TypedTurnParts> = {
    captureAskPicture: () => captureUnderPointer(root),
    _frameLight: (image) => services.scenes?._frameLight(image) ?? null,
    _framePage: (image, resizeScale) => services.scenes?._framePage(image, resizeScale) ?? null,
  };
  const { answerLane, view } = createAnswerLane({
    send,
    state,
    poke: () => tick.poke(),
    turnLog,
    settings: () => present(services.settings).getSettings(),
    createProvider: (settings) =>
      withFailover(present(services.createProvider), settings, { packaged: isRealPackaged() }),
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

async function captureUnderPointer({ services, shell }: Root): Promise<AskPicture | null> {
  const { screen } = shell;
  const { id: displayId } = screen.getDisplayNearestPoint(screen.getCursorScreenPoint());
  const { longestEdge = MODEL_EDGE, ...quality } = services.settings?.getSettings().capture ?? {};
  const meta: { resizeScale?: number } = {};
  const sized = { ...quality, displayId, longestEdge, downscale: true, meta } as const;
  const image = await services.captureScreenshot?.(sized);
  return image ? { image, displayId, resizeScale: meta.resizeScale ?? 1 } : null;
}

/** A question asked of an app that could not start whole is told so. */
function present<T>(service: T | undefined): T {
  if (service === undefined) throw new Error("Moxel couldn’t start fully. Restart Ottervale.");
  return service;
}
