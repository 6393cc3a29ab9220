/**
 * NAME     wire-sources: answers questions from attached documents, or from a folder that the user names
 * PURPOSE  Both are read for the question at hand, without adding them to the knowledge folder.
 * SCOPE    The `sources` feature; it offers nothing to others.
 */
import { join } from "node:path";
import {
  excerptsFor,
  findFolders,
  loadFolderSource,
  pruneFolderSources,
} from "#main/knowledge/folder-source/index.ts";
import { readDocument } from "#main/knowledge/ingest/drop.ts";
import { registerIngestDropIpc } from "#main/knowledge/ipc/ingest-drop.ts";
import { createAttachedFiles } from "#main/knowledge/ingest/attached-files.ts";
import { isAccountKey } from "#main/services/settings/namespaces.ts";
import type { Core } from "../core/contract.ts";
import type { Needs } from "../wires.ts";

export const needs = ["answer", "home", "knowledge", "routing"] as const;

/** Holds the text of documents from folders that were read for a question. */
const CACHE_FOLDER = "folder-reads";

export function wire(core: Core, { answer, home, knowledge, routing }: Needs<typeof needs>): void {
  const { clock, dataFolder } = core;
  const attached = createAttachedFiles({
    read: readDocument,
    questions: core.questions,
    clock,
    changed: () => core.send("attached:changed", { files: attached.waiting() }),
  });
  registerIngestDropIpc({ ...core, attached });
  answer.parts.contribute({ attachedFor: attached.forQuestion, questionEnded: attached.ended });
  home.parts.contribute({ attachFile: (payload) => attached.attach({ kind: "file", payload }) });
  const useAccount = () => {
    const account = core.settings.currentAccountNamespace();
    attached.useAccount(isAccountKey(account) ? account : null);
  };
  useAccount();
  core.onAccountMove("forget", useAccount);

  const cacheDir = join(dataFolder, CACHE_FOLDER);
  const knowledgeDir = () => knowledge.context.folder();
  routing.parts.contribute({
    folders: {
      findFolders: (name, options) =>
        findFolders(name, { ...options, knowledgeDir: knowledgeDir() }),
      loadFolderSource: (path, options) =>
        loadFolderSource(path, { ...options, cacheDir, knowledgeDir: knowledgeDir() }),
      excerptsFor,
    },
  });
  core.onStartup("home", () => void pruneFolderSources(cacheDir, { now: clock.now() }));
}
