/**
 * NAME     typed-target-check: validates a typed reply's marks against their labels
 * PURPOSE  The overlay finds a mark by its token alone, so a wrong token must be corrected first.
 * SCOPE    labelCheckTypedTargets
 */
import type { SceneBeat } from "#bridge/types/overlay.ts";
import { labelCheckedHit } from "./index.ts";
import { type LedgerTarget, resolveViaLedger, type SceneLedger } from "../scene-ledger/index.ts";
import { attempt } from "#main/shared/errors.ts";
import type { Beat } from "#page/lib/moxel/script/beats/beat.ts";

/** The accessibility read that was sent to the model. */
export interface TypedRead extends Pick<SceneLedger, "windows"> {
  app?: string;
  targets: readonly LedgerTarget[];
}

export function labelCheckTypedTargets(
  beats: readonly Beat[],
  read: TypedRead | null | undefined,
): readonly SceneBeat[] {
  if (!read?.targets.length) return beats;
  const ledger = { targets: read.targets, menus: [], bundle: read.app ?? "" };
  return beats.map((beat) => attempt(() => checked(beat, ledger)) ?? beat);
}

function checked(beat: Beat, ledger: SceneLedger): SceneBeat {
  if (beat.kind !== "target" || "bounds" in beat || !beat.token || !beat.label) return beat;
  const { token, label, edge } = beat;
  const found = resolveViaLedger({ token, label, edge }, ledger);
  if (found?.match !== "token") return beat;
  const held = labelCheckedHit(found, label, edge, ledger);
  if (!held) return { kind: "target", withheld: "label-not-token" };
  return held.token === found.token ? beat : { ...beat, token: held.token };
}
