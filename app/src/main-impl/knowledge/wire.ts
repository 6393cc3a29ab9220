/**
 * NAME     wire: keeps the user's documents and persona loaded for every prompt
 * PURPOSE  A new folder, a new account or a changed document takes effect at the next question.
 * SCOPE    The `knowledge` feature.
 */
import { settingsRewarm } from "#main/app/gates/settings-rewarm.ts";
import { createAudioFeed } from "../notetaker/capture/audio-feed.ts";
import { type ContextReload, createContextReload } from "./context-reload.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import type { Needs } from "../wires.ts";
import type { Knowledge, KnowledgeParts } from "./contract.ts";
import { createTypedFolderAsk } from "#main/answer/folder-ask.ts";

export const needs = ["answer"] as const;
export const optional = ["codingTool"] as const;

export function wire(
  core: Core,
  { answer, codingTool }: Needs<typeof needs, typeof optional>,
): Knowledge {
  const { settings, clock, send } = core;
  const parts = createParts<KnowledgeParts>("knowledge", {
    getMeetingContext: () => "",
    parkedVideo: () => null,
  });
  const context = createContextReload({
    clock,
    settings: () => settings.getSettings(),
    send,
    loaders: () => parts,
    createProvider: core.models.createProvider,
    meetingContext: parts.getMeetingContext,
  });
  core.onQuit("stores", () => context.close());
  core.onAccountMove("forget", () => context.forget());
  core.onAccountMove("enter", () => reload(context));

  core.liveSettings.onSaved(({ keys, changed, before, after }) => {
    if (changed.includes("personaDir")) context.reloadPersona();
    if (keys.includes("knowledgeDir")) void context.reloadKnowledge();
    const rewarm = settingsRewarm(before, after, keys);
    if (rewarm === "respawn") codingTool?.shutdown();
    if (rewarm) context.warmProvider();
  });

  answer.parts.contribute({
    folderAsk: createTypedFolderAsk({
      step: () => parts.folderStep,
      parkedVideo: parts.parkedVideo,
      answerLane: answer.answerLane,
      showAnswer: (line) => answer.typedParts.showTypedAnswer?.(line),
      send,
    }),
  });
  answer.typedParts.contribute({
    account: () => ({
      knowledgeText: context.corpus()?.text ?? "",
      persona: context.persona().text,
      meetingContext: parts.getMeetingContext(),
    }),
  });
  core.onStartup("home", () => {
    reload(context);
    context.warmProvider(); // also for a user who has no documents
  });
  const pushAudio = createAudioFeed({
    ears: () => parts.meetingEars,
    dictating: core.status.dictating,
  });
  return { context, pushAudio, parts };
}

/** The persona loads first: it is small, and every warm session includes it. */
function reload(context: ContextReload): void {
  context.reloadPersona();
  void context.reloadKnowledge();
}
