/**
 * NAME     projects: the channels of the Projects page
 * PURPOSE  A project takes only documents that the user picked or dropped, never a path that the page names.
 * SCOPE    registerProjectsIpc
 */
import { resolve } from "node:path";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import type { IssuedPaths } from "#main/services/security/issued-paths.ts";
import { attempt } from "#main/shared/errors.ts";
import { isRecord, toText } from "#main/shared/values.ts";
import { PICK_EXT } from "../extract-text.ts";
import type { ProjectsRegistry, Reading } from "../registry/index.ts";

export interface PickOptions {
  title: string;
  buttonLabel: string;
  properties: ("openFile" | "multiSelections")[];
  filters: { name: string; extensions: string[] }[];
}

interface Deps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  registry: ProjectsRegistry;
  reading: Reading;
  issuedPaths: Pick<IssuedPaths, "issue" | "split">;
  /** Shows the system's file panel over the main window. Resolves to [] if it is cancelled. */
  pickFiles: (options: PickOptions) => Promise<string[]>;
  onChange: () => void;
}

const PICKER: PickOptions = {
  title: "Add documents to this project",
  buttonLabel: "Add",
  properties: ["openFile", "multiSelections"],
  filters: [
    { name: "Documents", extensions: PICK_EXT },
    { name: "All files", extensions: ["*"] },
  ],
};

export function registerProjectsIpc(deps: Deps): void {
  const { channels, fromTrustedFrame, registry, issuedPaths } = deps;
  const changed = <T>(answer: T): T => {
    attempt(deps.onChange);
    return answer;
  };

  channels.handle(
    "projects:list",
    fromTrustedFrame,
    () => attempt(() => registry.list()) ?? { projects: [], activeId: null },
    null,
  );
  channels.handle(
    "projects:create",
    fromTrustedFrame,
    (_event, given) =>
      changed(registry.create({ name: toText(isRecord(given) ? given["name"] : "") })),
    null,
  );
  channels.handle(
    "projects:update",
    fromTrustedFrame,
    (_event, id, patch) => changed(registry.update(toText(id), isRecord(patch) ? patch : {})),
    null,
  );
  channels.handle(
    "projects:activate",
    fromTrustedFrame,
    (_event, id) => changed(registry.activate(toText(id) || null)),
    null,
  );
  channels.handle(
    "projects:delete",
    fromTrustedFrame,
    (_event, id) => changed(registry.remove(toText(id))),
    null,
  );
  channels.handle(
    "projects:files",
    fromTrustedFrame,
    (_event, id) => ({ files: attempt(() => registry.files(toText(id))) ?? [] }),
    null,
  );
  channels.handle(
    "projects:remove-file",
    fromTrustedFrame,
    (_event, id, fileId) => changed(registry.removeFile(toText(id), toText(fileId))),
    null,
  );
  channels.handle(
    "projects:add-files",
    fromTrustedFrame,
    async (_event, id, given) => {
      const paths: unknown[] = Array.isArray(given) ? given : [];
      const { ok, refused } = issuedPaths.split(paths.filter((path) => path && toText(path)));
      try {
        return { ...(await registry.addFiles(toText(id), ok, deps.reading)), refused };
      } finally {
        attempt(deps.onChange); // also if the disk was full after some of them
      }
    },
    null,
  );
  channels.handle(
    "projects:pick-files",
    fromTrustedFrame,
    async () => {
      const picked = await deps.pickFiles(PICKER).catch(() => []);
      const paths = picked.map((path) => resolve(path));
      issuedPaths.issue(paths);
      return { paths };
    },
    null,
  );
}
