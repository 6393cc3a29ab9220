/**
 * NAME     wire: keeps the user's documents and persona loaded for every prompt
 * PURPOSE  A new folder, a new account or a changed document takes effect at the next question.
 * SCOPE    The `knowledge` feature.
 */
import { homedir } from "node:os";
import { join } from "node:path";
import { settingsRewarm } from "#main/app/gates/settings-rewarm.ts";
import { loadAsync } from "#main/knowledge/corpus/index.ts";
import { cacheDir } from "#main/knowledge/index-cache.ts";
import { readersInstallable } from "#main/knowledge/ingest/extract.ts";
import { registerContentSourcesIpc } from "#main/knowledge/ipc/content-sources.ts";
import { dropAccountCopies } from "#main/memory/persona-form.ts";
import { loadPersona } from "#main/memory/persona.ts";
import { profileName } from "#main/services/auth/ipc/auth.ts";
import { attempt } from "#main/shared/errors.ts";
import { createAudioFeed } from "../notetaker/capture/audio-feed.ts";
import { type ContextReload, createContextReload } from "./context-reload.ts";
import type { Core } from "../core/contract.ts";
import { createParts } from "../core/parts.ts";
import type { Needs } from "../wires.ts";
import type { Knowledge, KnowledgeParts } from "./contract.ts";
import { createMaterial } from "./material.ts";
import { createDocumentsReady } from "./documents-ready.ts";
import { createTypedFolderAsk } from "#main/answer/folder-ask.ts";

export const needs = ["answer"] as const;
export const optional = ["codingTool"] as const;

export function wire(
  core: Core,
  { answer, codingTool }: Needs<typeof needs, typeof optional>,
): Knowledge {
  const { settings, clock, send } = core;
  const accountFolder = () => settings.currentAccountDir() ?? core.dataFolder;
  const parts = createParts<KnowledgeParts>("knowledge", {
    getMeetingContext: () => "",
    conversation: () => null,
    earlierCalls: async () => "",
    parkedVideo: () => null,
    project: () => null,
    projectReady: async () => {},
  });
  const personaFormDir = () => join(accountFolder(), "persona");
  const defaultKnowledgeDir = () => join(accountFolder(), "knowledge");
  const context = createContextReload({
    clock,
    settings: () => settings.getSettings(),
    send,
    knowledgeDir: () => settings.getSettings().knowledgeDir || defaultKnowledgeDir(),
    loadCorpus: (folder) => loadAsync(folder, { cacheDir: cacheDir(accountFolder()) }),
    loadPersona(folder) {
      const now = settings.getSettings();
      const account = { name: profileName(now), role: now.account.role ?? "" };
      attempt(() => dropAccountCopies(personaFormDir(), account));
      return loadPersona(folder);
    },
    createProvider: core.models.createProvider,
    meetingContext: parts.getMeetingContext,
  });
  const material = createMaterial({
    corpus: () => context.corpus(),
    project: parts.project,
    before: () =>
      core.questions
        .exchanges()
        .map(({ words }) => words)
        .toReversed(),
  });
  const ready = createDocumentsReady(clock, () =>
    Promise.all([context.corpus() ?? context.corpusReady(), parts.projectReady()]),
  );
  core.onQuit("stores", () => context.close());
  // Reading begins when the keys go down, while the user is still speaking.
  core.questions.onBegin(() => void ready());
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
      showAnswer: (line, how) => answer.typedParts.showTypedAnswer?.(line, how),
      deliver: (line) => answer.typedParts.deliver?.(line),
      send,
    }),
  });
  answer.typedParts.contribute({
    async knowledgeExcerpts(words) {
      if (!context.corpus()) await context.corpusReady();
      return material.excerptsFor(words).text;
    },
    account: () => ({
      knowledgeText: material.text(),
      persona: context.persona().text,
      meetingContext: parts.getMeetingContext(),
      transcript: parts.conversation(),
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
  registerContentSourcesIpc({
    channels: core.channels,
    fromTrustedFrame: core.fromTrustedFrame,
    home: homedir(),
    settings: () => settings.getSettings(),
    saveSettings: (patch) => core.liveSettings.save(patch, "user"),
    ...context,
    defaultKnowledgeDir,
    readersInstallable,
    personaFormDir,
    openFolder: (path) => core.shell.shell.openPath(path),
  });
  return { context, material, ready, pushAudio, parts };
}

/** The persona loads first: it is small, and every warm session includes it. */
function reload(context: ContextReload): void {
  context.reloadPersona();
  void context.reloadKnowledge();
}
