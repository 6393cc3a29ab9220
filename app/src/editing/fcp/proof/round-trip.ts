/**
 * NAME     round-trip: imports the check project, and stores what Final Cut's own export gave back
 * PURPOSE  An effect goes into the user's edits only once their Final Cut has shown that it keeps it.
 */
import { readFile, stat } from "node:fs/promises";
import { extname, isAbsolute } from "node:path";
import { sha256 } from "#main/shared/values.ts";
import { LUT_PROJECT, scratchXml } from "./check-projects.ts";
import {
  answeredCard,
  type CardAnswer,
  type ProofCard,
  type ProofContext,
  type Refused,
  refused,
  stampOf,
  whileBusy,
} from "./context.ts";
import { type HandOffer, handOffer } from "./hand-steps.ts";
import { checkFacts, compareProof, type EffectId, EFFECTS } from "./read-back/index.ts";
import { importScratch, openProofFolder, readExported, writeCheckCube } from "./scratch-library.ts";

/**
 * 8,388,608 bytes; a file of exactly this size is still read.
 */
const MAX_CHECK_BYTES = 8 * 1024 * 1024;

export type RoundTripEnd =
  | {
      ok: true;
      /** The effects' names in Final Cut. */
      proven: string[];
      held: { what: string; why: string }[];
      /**
       * Never set together with hand: the look comes when the mask keys survived, the hand offer
       * when they didn't.
       */
      look: { hash: string } | null;
      hand: HandOffer | null;
    }
  | Refused;

/**
 * Every failure gives null: a relative path, an ending other than lower-case .fcpxml, a folder, a
 * file over the limit or a failed read. The size is checked before the text is loaded.
 */
export async function readCheck(file: string): Promise<string | null> {
  if (!isAbsolute(file) || extname(file) !== ".fcpxml") return null;
  const found = await stat(file).catch(() => null);
  if (!found?.isFile() || found.size > MAX_CHECK_BYTES) return null;
  return readFile(file, "utf8").catch(() => null);
}

export interface ProofYes extends CardAnswer {
  /** Has the user open the check project. Resolves to false when it stays closed. */
  untilOpen?: (project: string) => Promise<boolean>;
}

/**
 * The busy check comes before pending is cleared, so a refused answer leaves the card in place.
 * Once the run starts the card is used up, even if the run fails.
 */
export async function runProof(proof: ProofContext, answer: ProofYes): Promise<RoundTripEnd> {
  const answered = answeredCard(proof, "proof", answer);
  if (!answered.ok) return answered;
  if (proof.isBusy) return refused("busy");
  proof.pending = null;
  return whileBusy(proof, () => roundTrip(proof, answered.card, answer));
}

/**
 * Copies the check project, imports the copy, reads the user's export and compares the two. Each
 * early return comes before store.record, so a run that breaks off records nothing.
 */
async function roundTrip(
  proof: ProofContext,
  card: ProofCard,
  { via, untilOpen }: ProofYes,
): Promise<RoundTripEnd> {
  const { store, clock } = proof;
  const { version, finalCut, media } = card;
  const folder = await openProofFolder(proof);
  if (!folder) return refused("no-folder");
  const text = await readCheck(card.check);
  // The answer was given for the text whose hash the card holds; a file edited since then must not
  // be imported on the strength of it.
  if (text === null || sha256(text) !== card.sha) return refused("check-changed");
  const written = checkFacts(text);
  const stamp = stampOf(proof);
  // The stamp goes into the project's name, as in "Check (proof <stamp>)", by which readExported
  // later picks this run out of an export that holds earlier ones. If the text gave no name, the
  // spread adds nothing and scratchXml gets no projectName.
  const copy = scratchXml(text, {
    library: proof.scratchLibrary(),
    lut: card.needsLut,
    lutName: `${LUT_PROJECT} ${stamp}`,
    ...(written.ok && written.project && { projectName: `${written.project} (proof ${stamp})` }),
  });
  if (!copy.ok) return copy;
  // These facts, which come with the scratch copy, are the ones compared with the export, not
  // those in `written`.
  const { xml, project, lutProject, facts } = copy;
  if (lutProject) await writeCheckCube(folder);
  const { frameDuration, duration } = facts;
  const expect = { frameDuration, duration };
  const imported = await importScratch(proof, { finalCut, folder, via }, { xml, project, expect });
  if (!imported.ok) return imported;

  // A caller that gives no untilOpen goes straight on to the export.
  if (untilOpen && !(await untilOpen(project))) return refused("not-open");
  const exported = await readExported(proof, { project, folder });
  if (!exported.ok) return exported;
  const back = checkFacts(exported.text);
  if (!back.ok) return refused("unreadable");
  const { proven, maskKeys, held } = compareProof(facts, back);
  const { effects } = proven;
  const recording = media?.file ?? null;
  // Recorded even when some or all of it was held, and before a card or hand offer is made, so
  // that the result doesn't hang on the user's next answer.
  store.record(version, { effects, maskKeys, held, project, media: recording, lutProject });
  const end = {
    ok: true as const,
    proven: Object.keys(effects).map((id) => EFFECTS[id as EffectId].label),
    held: held.map(({ what, why }) => ({ what, why })),
  };
  // Without mask keys there is no mask to judge by eye, so the hand steps are offered at once.
  if (!maskKeys) {
    return { ...end, look: null, hand: handOffer(proof, { version, finalCut, media, project }) };
  }
  // The time makes each look card's hash its own. The same hash goes into pending and back to the
  // caller, so that an answer can be matched to this card.
  const hash = sha256(JSON.stringify({ card: "proof-look", ver: version, at: clock.now() }));
  proof.pending = { kind: "look", hash, version, finalCut, media, project };
  return { ...end, look: { hash }, hand: null };
}
