/**
 * NAME     wire: what every prompt knows of the user, kept current
 * PURPOSE  another folder, another account or a changed document counts at the next question
 * SCOPE    services.context, folderAsk and pushAudio; typed parts account and noticeScreenPermissionOnce
 * NOTES    the domains of knowledge, folders and meetings bring their parts; each is absent until it has started
 */
import { settingsRewarm } from "#main/app/gates/settings-rewarm.ts";
import { platform } from "#main/platform/index.ts";
import type { TypedTurnParts } from "#main/answer/lane.ts";
import {
  type AudioSide,
  createAudioFeed,
  type MeetingEars,
} from "../notetaker/capture/audio-feed.ts";
import { type ContextLoaders, type ContextReload, createContextReload } from "./context-reload.ts";
import type { Root } from "../root.ts";
import { createScreenNotice } from "../screen/screen-notice.ts";
import { createTypedFolderAsk, type FolderStep } from "#main/answer/folder-ask.ts";
import type {} from "../answer/wire.ts";
import type {} from "../models/wire-coding-tool.ts";
import type {} from "../models/wire.ts";
import type {} from "../overlay/wire.ts";
import type {} from "../settings/wire.ts";

declare module "../state.ts" {
  interface Services {
    context: ContextReload;
    /** Takes each frame of the main window's microphone and of the system's sound. */
    pushAudio: (side: AudioSide, frame: unknown) => void;

    // What neighbours bring.
    contextLoaders: Partial<ContextLoaders>;
    /** What the Notetaker knows of the meeting under way. */
    getMeetingContext: () => string;
    folderStep: FolderStep;
    /** The one line for a video request while videos can't be made; null for any other words. */
    parkedVideo: (words: string) => string | null;
    meetingEars: MeetingEars;
    /** A dictation is live. */
    dictating: () => boolean;
  }
}

export function onReady(root: Root): void {
  const { services, clock, send } = root;
  const { settings, liveSettings } = services;
  if (!settings) return;
  const context = createContextReload({
    clock,
    settings: () => settings.getSettings(),
    send,
    loaders: () => services.contextLoaders ?? {},
    createProvider: () => services.createProvider,
    meetingContext: () => services.getMeetingContext?.() ?? "",
  });
  services.context = context;
  root.onQuit("stores", () => context.close());
  root.onAccountMove("forget", () => context.forget());
  root.onAccountMove("enter", () => reload(context));

  liveSettings?.onSaved(({ keys, changed, before, after }) => {
    if (changed.includes("personaDir")) context.reloadPersona();
    if (keys.includes("knowledgeDir")) void context.reloadKnowledge();
    const rewarm = settingsRewarm(before, after, keys);
    if (rewarm === "respawn") services.codingTool?.shutdown();
    if (rewarm) context.warmProvider();
  });

  services.pushAudio = createAudioFeed({
    ears: () => services.meetingEars,
    dictating: () => services.dictating?.() ?? false,
  });
  services.folderAsk = createTypedFolderAsk({
    step: () => services.folderStep,
    parkedVideo: (words) => services.parkedVideo?.(words) ?? null,
    answerLane: async (...ask) => services.answerLane?.(...ask),
    send,
  });
  const parts: Partial<TypedTurnParts> = {
    noticeScreenPermissionOnce: createScreenNotice(send, () => platform().id),
    account: () => ({
      knowledgeText: context.corpus()?.text ?? "",
      persona: context.persona().text,
      meetingContext: services.getMeetingContext?.() ?? "",
    }),
  };
  Object.assign(services.typedParts ?? {}, parts);
}

export function onHome({ services }: Root): void {
  if (!services.context) return;
  reload(services.context);
  services.context.warmProvider(); // also for somebody who keeps no documents here
}

/** His memory goes first: it is small, and every warm session carries it. */
function reload(context: ContextReload): void {
  context.reloadPersona();
  void context.reloadKnowledge();
}
