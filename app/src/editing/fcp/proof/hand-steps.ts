/**
 * NAME     hand-steps: has the user show Final Cut's effects once by hand, and reads each one back
 * PURPOSE  What no written file can prove is read from the user's own export. Nothing is clicked or typed.
 */
import { join } from "node:path";
import { sha256 } from "#main/shared/values.ts";
import type { FinalCutApp } from "../find-final-cut.ts";
import {
  CHECK_CUBE,
  type CheckMedia,
  LUT_PROJECT,
  lutClipFits,
  lutProjectXml,
} from "./check-projects.ts";
import {
  answeredCard,
  type CardAnswer,
  type HandCard,
  needsLut,
  type ProofContext,
  type Refused,
  refused,
  stampOf,
  type Via,
  whileBusy,
} from "./context.ts";
import { GUIDES } from "./hand-guides.ts";
import {
  EFFECTS,
  type EffectProof,
  type HeldEntry,
  readHandColourMask,
  readHandCurve,
  readHandCustomLut,
  readHandNoiseReduction,
} from "./read-back/index.ts";
import { importScratch, openProofFolder, readExported, writeCheckCube } from "./scratch-library.ts";
import { HAND_KINDS, type HandKind, recordingKey } from "./store.ts";

export interface HandOffer {
  kind: "hand";
  hash: string;
  kinds: readonly HandKind[];
}
/**
 * A step that was read back can still have ok false, with the reasons in held. One that never got
 * that far carries why instead, so test for "why" before using held.
 */
export type HandStepEnd =
  | { kind: HandKind; ok: boolean; held: readonly HeldEntry[] }
  | { kind: HandKind; ok: false; why: string; line?: string };
export type HandEnd = { ok: true; done: HandStepEnd[]; declined?: true } | Refused;

/** The steps that this version has not seen yet. None after a "not now". */
export function handKinds(
  proof: ProofContext,
  version: string,
  media: Partial<CheckMedia> | null,
): HandKind[] {
  const { store } = proof;
  const entry = store.get(version);
  // A version without an entry gets no steps from here. The Custom LUT for a film can still be
  // offered then, by offerProof itself.
  if (!entry || entry.handDeclined) return [];
  // True as well when the effect has no proof at all, not just when this one value is absent.
  const lacks = (effect: keyof typeof EFFECTS, value: string) =>
    !entry.effects[effect]?.params[value];
  const hasProject = Boolean(entry.project);
  const file = media?.file;
  // Kept as functions so that each condition runs only when the filter asks for it. The first
  // three need the imported check project, while the Custom LUT needs its own project or a clip to
  // make one from.
  const isOpen: Record<HandKind, () => boolean> = {
    "noise-reduction": () =>
      hasProject && (lacks("noise-reduction", "amount") || lacks("noise-reduction", "sharpness")),
    curves: () => hasProject && (lacks("color-curves", "luma") || lacks("hs-curves", "hueVsSat")),
    "skin-colour": () =>
      hasProject &&
      file !== undefined &&
      // The check project may show another person, whose skin colour must not go into this edit.
      entry.recording === recordingKey(file) &&
      !store.provenFor(version, { media: file })?.skinColourMask,
    "custom-lut": () => needsLut(proof) && Boolean(entry.lutProject ?? fittingClip(media)),
  };
  // The order of HAND_KINDS becomes the order of the card, and so the order in which the user is
  // walked through the steps.
  return HAND_KINDS.filter((kind) => isOpen[kind]());
}

/** A clip that a Custom LUT check project can be made of. */
export function fittingClip(media: Partial<CheckMedia> | null): CheckMedia | null {
  const { file, width, height, fps, duration_s } = media ?? {};
  // Zero counts as unknown here: a clip with 0 fps or a duration of 0 can't carry a project.
  if (!file || !width || !height || !fps || !duration_s) return null;
  const clip = { file, width, height, fps, duration_s };
  return lutClipFits(clip) ? clip : null;
}

/** Puts up the card for the open steps, or takes the pending card away when there are none. */
export function handOffer(
  proof: ProofContext,
  card: {
    version: string;
    finalCut: FinalCutApp;
    media: CheckMedia | null;
    project: string | null;
  },
): HandOffer | null {
  const kinds = handKinds(proof, card.version, card.media);
  // Cleared before the check for open steps, so that an older card can't be answered once this
  // offer was made.
  proof.pending = null;
  if (kinds.length === 0) return null;
  const { version: ver } = card;
  // The time is part of the hash, so the same steps offered again later make a different card, and
  // an answer to the earlier one no longer fits.
  const hash = sha256(JSON.stringify({ card: "proof-hand", ver, kinds, at: proof.clock.now() }));
  proof.pending = { kind: "hand", hash, kinds, ...card };
  return { kind: "hand", hash, kinds };
}

export async function runHandSteps(
  proof: ProofContext,
  { yes, ...answer }: CardAnswer & { yes: boolean },
): Promise<HandEnd> {
  const answered = answeredCard(proof, "hand", answer);
  if (!answered.ok) return answered;
  const { card } = answered;
  // A no is taken even while a check is running, since it only changes the record.
  if (!yes) {
    proof.pending = null;
    proof.store.declineHand(card.version);
    return { ok: true, done: [], declined: true };
  }
  // Comes before the card is taken down, so a yes that is refused as busy can be given again.
  if (proof.isBusy) return refused("busy");
  proof.pending = null;
  return whileBusy(proof, () => walk(proof, card, answer.via));
}

async function walk(proof: ProofContext, card: HandCard, via: Via): Promise<HandEnd> {
  const folder = await openProofFolder(proof);
  if (!folder) return refused("no-folder");
  const done: HandStepEnd[] = [];
  for (const kind of card.kinds) {
    const project = await projectFor(proof, { card, kind, folder, via });
    // With a single step its refusal is the whole answer. With more, it becomes one entry in done
    // and the remaining steps still get their turn.
    if (!project.ok && card.kinds.length === 1) return project;
    const end: HandStepEnd = project.ok
      ? await handStep(proof, card, { kind, folder, project: project.name })
      : { kind, ...project };
    done.push(end);
    if ("why" in end && end.why === "declined") break;
    // The new project is remembered only after its step succeeded. After a failure the next try
    // makes and imports another one under a new stamp.
    if (end.ok && project.ok && project.isNew) proof.store.lutProject(card.version, project.name);
  }
  return { ok: true, done };
}

/** The project to show the step on. A Custom LUT's is made and imported when there is none yet. */
async function projectFor(
  proof: ProofContext,
  {
    card: { version, finalCut, media, project },
    kind,
    folder,
    via,
  }: { card: HandCard; kind: HandKind; folder: string; via: Via },
): Promise<{ ok: true; name: string; isNew: boolean } | Refused> {
  const known = proof.store.get(version);
  if (kind !== "custom-lut") {
    const name = known?.project ?? project;
    return name ? { ok: true, name, isNew: false } : refused("no-check-project");
  }
  // Written even when the project is already known, because the guide sends the user to this
  // folder to pick the file.
  await writeCheckCube(folder);
  if (known?.lutProject) return { ok: true, name: known.lutProject, isNew: false };
  const clip = fittingClip(media);
  const name = `${LUT_PROJECT} ${stampOf(proof)}`;
  // Null when no clip fits, which differs from a project that could not be made: that one brings
  // its own refusal.
  const made = clip && lutProjectXml(clip, { library: proof.scratchLibrary(), name });
  if (!made) return refused("no-clip-facts");
  if (!made.ok) return made;
  const { xml, frameDuration, duration } = made;
  const expect = { frameDuration, duration };
  const place = { finalCut, folder, via };
  const imported = await importScratch(proof, place, { xml, project: made.project, expect });
  return imported.ok ? { ok: true, name: made.project, isNew: true } : imported;
}

async function handStep(
  proof: ProofContext,
  card: HandCard,
  { kind, folder, project }: { kind: HandKind; folder: string; project: string },
): Promise<HandStepEnd> {
  // A guide that throws is treated like one that could not be shown.
  const guidance = await proof.guide(GUIDES[kind]({ project, folder })).catch(() => null);
  if (guidance?.status !== "shown") return { kind, ok: false, why: "not-shown" };
  // The guide stays up while the export is awaited, and is taken down whether it arrives or not.
  const exported = await readExported(proof, { project, folder }).finally(() => guidance.end());
  if (!exported.ok) return { kind, ...exported };
  return { kind, ...keepStep(proof, card, { kind, folder, text: exported.text }) };
}

function keepStep(
  { store }: ProofContext,
  { version, media }: HandCard,
  { kind, folder, text }: { kind: HandKind; folder: string; text: string },
): { ok: boolean; held: readonly HeldEntry[] } | Refused {
  // Stores the outcome even when something is held, so a partial result is recorded with ok false.
  const keep = (effects: Record<string, EffectProof>, held: readonly HeldEntry[]) => {
    const ok = held.length === 0;
    store.hand(version, kind, { ok, effects, held });
    return { ok, held };
  };
  switch (kind) {
    case "noise-reduction": {
      const read = readHandNoiseReduction(text);
      return read.ok ? keep({ [kind]: read.effect }, read.held) : read;
    }
    case "curves": {
      const effects: Record<string, EffectProof> = {};
      const held: HeldEntry[] = [];
      // One unreadable curve doesn't discard the other. If Color Curves reads well and
      // Hue/Saturation Curves does not, effects has one entry, held gains the second's label and
      // reason, and the step ends with ok false.
      for (const id of ["color-curves", "hs-curves"] as const) {
        const read = readHandCurve(text, id);
        if (read.ok) effects[id] = read.effect;
        held.push(...(read.ok ? read.held : [{ what: EFFECTS[id].label, why: read.why }]));
      }
      return keep(effects, held);
    }
    case "skin-colour": {
      const read = readHandColourMask(text);
      // A picked colour is kept per recording, so a mask that reads well is still refused when the
      // card has no media.
      if (!read.ok || !media) return read.ok ? refused("no-recording") : read;
      store.keepColourMask(version, media.file, read.entry);
      // The mask itself is stored above. This call marks the step as done, with no effect values
      // to add.
      return keep({}, []);
    }
    case "custom-lut": {
      const read = readHandCustomLut(text, join(folder, CHECK_CUBE));
      if (!read.ok) return read;
      store.keepCustomLut(version, read.entry);
      return keep({}, []);
    }
  }
}
