/**
 * NAME     guide-link: connects the guide to first run's steps
 * PURPOSE  Moxel stands at the rail's foot until the guide walks, and again when the guide has no room.
 * SCOPE    frGuideStart, frGuideShow
 */
import { FirstRunGuide } from "#page/lib/first-run/guide/index.ts";
import { FirstRunGuide3D } from "#page/lib/first-run/guide-3d.ts";
import { MoxelCharacter } from "#page/lib/moxel/character/index.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { fr, stepName } from "./state.ts";

export function frGuideStart(): void {
  const root = byId("firstrun");
  fr.guide = FirstRunGuide.createGuide({
    doc: document,
    host: root,
    paper: () => root.querySelector(".fr-form"),
    column: () => byId("fr-slot"),
    character: MoxelCharacter,
    skin: pageState.skin,
    reduceMotion: () => matchMedia("(prefers-reduced-motion: reduce)").matches,
    life: () => pageState.settings?.moxelLife,
    guide3d: FirstRunGuide3D,
    look: () => pageState.settings?.moxelLook ?? "2d",
    from: () => byId("fr-rail-moxel").getBoundingClientRect(),
    onSkip() {
      root.classList.remove("fr-guided", "fr-guide-away");
      byId("fr-next").focus();
    },
  });
  root.classList.add("fr-guided");
}

/** Call it whenever something that the guide speaks about has changed. */
export function frGuideShow(): void {
  const { guide, flow, emailForm, context } = fr;
  if (fr.held || !guide || guide.skipped() || byId("firstrun").hidden) return;
  if (flow)
    context.perms = Object.fromEntries(PlatformFace.grants.map((kind) => [kind, flow.phase(kind)]));
  context.codeSent = emailForm?.state.sent ?? false;
  const { shown } = guide.show(stepName(), context);
  const isResting = guide.el.dataset["state"] === "resting";
  byId("firstrun").classList.toggle("fr-guide-away", !shown && !isResting);
}
