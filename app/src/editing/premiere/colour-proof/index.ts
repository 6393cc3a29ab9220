/**
 * NAME     colour-proof: has Premiere Pro show once that its import keeps a colour LUT
 * PURPOSE  An edit carries colour only as an effect that this version has written and taken back itself.
 * SCOPE    createColourProof
 * NOTES    Check sequences come in as new items, each on a card of its own. What the user did not finish
 *          leaves no record, and is offered again after a later edit.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import type { GuideDefinition, GuideEnd } from "#main/editing/fcp/guide.ts";
import type { ProofFile } from "#main/editing/fcp/proof/proof-file.ts";
import { checkCube } from "#main/editing/fcp/proof/read-back/hand-exports.ts";
import type { LaneOperator, OperatorNeed } from "#main/editing/lane/operator.ts";
import type { Yes } from "#main/jobs/runner/types.ts";
import type { Clock } from "#main/shared/clock.ts";
import { isRecord, sha256 } from "#main/shared/values.ts";
import type { PremiereReadback } from "../readback/index.ts";
import { summarizeXmeml } from "../readback/xmeml.ts";
import {
  type CheckClip,
  checkXml,
  CUBE,
  CUBE_2,
  FOLDER,
  SEQUENCE,
  SEQUENCE_2,
} from "./check-files.ts";
import {
  fill,
  harvest,
  HELD_SAID,
  type HeldReason,
  type KeptEffect,
  readEntry,
  roundTrip,
} from "./harvest.ts";

const LIFT = 0.1;
const PROVEN = "Premiere Pro keeps a colour LUT. Your next edit for it can carry its colour.";

export interface ColourProofDeps {
  clock: Clock;
  operator: Pick<LaneOperator, "offer">;
  readSequence: PremiereReadback;
  /** Version of the Premiere Pro in front. */
  version: () => Promise<string | null>;
  /** By version: what was proven, or why not. */
  store: Pick<ProofFile, "read" | "write">;
  guide: (definition: GuideDefinition) => Promise<GuideEnd>;
}
export interface ColourProof {
  /** Null when there is nothing to show, or nothing to show it with. */
  offer: (edit: { media: CheckClip; dir: string }) => Promise<{ hash: string } | null>;
  /** `line`: what is said at the end. */
  run: (yes: {
    hash: string | null;
    via: Yes;
    /** Waits for Premiere Pro to be in front with a project. False when the user leaves it. */
    untilOpen: (need: ImportNeed) => Promise<boolean>;
  }) => Promise<{ line?: string }>;
  provenFor: () => Promise<KeptEffect | null>;
}

type ImportNeed = Pick<OperatorNeed, "recipe" | "args">;

interface Pending {
  hash: string;
  version: string;
  media: CheckClip;
  folder: string;
}
type Proof = Pending & Pick<Parameters<ColourProof["run"]>[0], "untilOpen">;

/** Why the check did not get to a result. */
class Unfinished extends Error {}

export function createColourProof(deps: ColourProofDeps): ColourProof {
  const { clock, store } = deps;
  let pending: Pending | null = null;
  let offers = 0;

  const recordOf = async () => {
    const version = await deps.version().catch(() => null);
    const record = version === null ? null : store.read()?.[version];
    return { version, record: isRecord(record) ? record : null };
  };

  /** Each check sequence comes in on a card of its own. */
  async function importCheck(
    { folder, media, untilOpen }: Proof,
    { sequence, filter }: { sequence: string; filter?: string },
  ): Promise<void> {
    const check = checkXml(media, { sequence, ...(filter !== undefined && { filter }) });
    if (!check.ok) throw new Unfinished();
    const project = join(folder, `${sequence} (Ottervale).xml`);
    await writeFile(project, check.xml, { mode: 0o600 });
    const need = {
      recipe: "premiere.import-files",
      args: { jobDir: folder, project, captions: [], sequence },
    };
    if (!(await untilOpen(need))) throw new Unfinished();
    offers += 1;
    const answer = await deps.operator.offer(
      {
        runId: "premiere-colour",
        jobId: undefined,
        offerId: `premiere-colour-${clock.now().toString(36)}-${offers}`,
        ...need,
        bundleId: undefined,
        post: "premiereImported",
        expect: {},
      },
      {},
    );
    const { status, why, line } = isRecord(answer) ? answer : {};
    if (why === "name-taken") {
      throw new Unfinished(
        `Your project still has “${sequence}” from an earlier check. Remove it, and I'll check after your next edit.`,
      );
    }
    if (status !== "ok") throw new Unfinished(typeof line === "string" ? line : "");
  }

  /** The user opens the sequence, and does what else is asked, before it is read back. */
  async function guidedRead(
    { folder }: Pending,
    sequence: string,
    steps: GuideDefinition["phases"],
  ): Promise<string> {
    const open = {
      title: `In the Project panel, double-click "${sequence}"`,
      targetLabel: sequence,
      doneLabel: `Program: ${sequence}`,
    };
    const goal = "Show Premiere Pro's colour effect to Ottervale once";
    const guidance = await deps.guide({ goal, phases: [open, ...steps] });
    if (guidance.status !== "shown") throw new Unfinished();
    const read = await deps.readSequence({ sequence, dir: folder }).finally(() => guidance.end());
    if (!read.ok) throw new Unfinished(read.line);
    // Another sequence tells nothing of this one.
    if (summarizeXmeml(read.text)?.sequence !== sequence) throw new Unfinished();
    return read.text;
  }

  function hold({ version }: Pending, why: HeldReason): { line: string } {
    store.write({ ...store.read(), [version]: { held: why } });
    return { line: `Colour stays out of your Premiere edits: ${HELD_SAID[why]}.` };
  }

  async function check(proof: Proof): Promise<{ line: string }> {
    const { folder, version } = proof;
    await mkdir(folder, { recursive: true });
    const [cube, cube2] = [join(folder, CUBE), join(folder, CUBE_2)];
    await writeFile(cube, checkCube(), { mode: 0o600 });
    await writeFile(cube2, checkCube(LIFT), { mode: 0o600 });

    await importCheck(proof, { sequence: SEQUENCE });
    const first = await guidedRead(proof, SEQUENCE, [
      {
        title: "In the Effects panel, search for Lumetri Color and drag it onto the clip",
        targetLabel: "Effects",
        doneLabel: "Input LUT",
      },
      {
        title: `In Effect Controls, open Input LUT, choose Browse, and pick "${CUBE}" in ${folder}`,
        targetLabel: "Input LUT",
        doneLabel: "Ottervale check",
      },
    ]);
    const harvested = harvest(first, cube, { version });
    if (!harvested.ok) return hold(proof, harvested.why);

    const filter = fill(harvested.entry, cube2);
    if (filter === null) throw new Unfinished();
    await importCheck(proof, { sequence: SEQUENCE_2, filter });
    const second = await guidedRead(proof, SEQUENCE_2, []);
    const kept = roundTrip(second, harvested.entry, cube2);
    if (!kept.ok) return hold(proof, "dropped-on-import");
    store.write({ ...store.read(), [version]: { entry: kept.entry } });
    return { line: PROVEN };
  }

  return {
    async offer({ media, dir }) {
      const { version, record } = await recordOf();
      if (version === null || record || !checkXml(media).ok) return null;
      const hash = sha256(JSON.stringify({ card: "premiere-proof", version, file: media.file }));
      pending = { hash, version, media, folder: join(dirname(dir), FOLDER) };
      return { hash };
    },
    async run({ hash, via, untilOpen }) {
      const proof = pending;
      if (!proof || proof.hash !== hash || (via !== "click" && via !== "voice")) return {};
      pending = null;
      try {
        return await check({ ...proof, untilOpen });
      } catch (error) {
        if (!(error instanceof Unfinished)) throw error;
        return error.message ? { line: error.message } : {};
      }
    },
    async provenFor() {
      const { record } = await recordOf();
      const entry = readEntry(record?.["entry"]);
      return entry?.proof === "round-trip" ? entry : null;
    },
  };
}
