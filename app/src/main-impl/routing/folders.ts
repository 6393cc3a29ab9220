/**
 * NAME     folders: connects the folder step to spoken and typed turns
 * PURPOSE  Both share one step, so "Which one?" can be answered either way.
 * SCOPE    wireFolders, for routing/wire.ts
 */
import type { Neighbours, OsPlaces } from "#main/moxel/routing/neighbours.ts";
import { createFolderStep, type FolderStep } from "#main/moxel/routing/turn/folder-step.ts";
import { platform } from "#main/platform/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Core } from "../core/contract.ts";
import type { Features } from "../wires.ts";

export function wireFolders(
  core: Core,
  { talk, knowledge }: Pick<Features, "talk" | "knowledge">,
  neighbours: Neighbours,
): FolderStep {
  const { clock, cards, screen } = core;
  const step = createFolderStep({
    clock,
    neighbours,
    platform: platform().id === "mac" ? "mac" : "windows",
    places: () => osPlaces(core),
    showWork: (key, wish) => cards.showWork(key, wish),
    clearWork: (key) => cards.clearWork(key),
    frontFolder: () => platform().apps.frontFolder(),
    readScene: (sinceAt) =>
      screen.sceneReads.read({
        ...(sinceAt ? { maxAgeMs: clock.now() - sinceAt } : { force: true }),
        options: { menus: false, pid: screen.appInUse() },
      }),
  });
  talk.parts.contribute({
    folderStep: (turn) => step.turnFolderStep({ ...turn, say: (line) => turn.say(line, "en") }),
  });
  knowledge.parts.contribute({ folderStep: step });
  core.onAccountMove("forget", () => step.forget());
  return step;
}

function osPlaces({ shell }: Core): OsPlaces {
  const places: OsPlaces = {};
  for (const name of ["desktop", "documents", "downloads"] as const) {
    const path = attempt(() => shell.app.getPath(name));
    if (path) places[name] = path;
  }
  return places;
}
