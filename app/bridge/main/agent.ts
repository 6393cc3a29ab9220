/**
 * NAME     agent: the surface `cua`, the character's work in other apps
 * PURPOSE  whatever acts needs the person's yes to this very run; there is no bare click or type
 * SCOPE    createCua, placed into the main window's and the overlays' pages
 */
import {
  asIs,
  isRecord,
  maybeList,
  maybeNumber,
  maybeText,
  maybeWhole,
  record,
  yes,
} from "../coerce.ts";
import type { Bound } from "../wire.ts";

export function createCua({ ask, asks }: Bound) {
  const job = record({ boxMs: maybeNumber, resume: maybeText(32) });
  const options = record({
    pid: maybeWhole,
    app: maybeText(80),
    displayId: (value) => (typeof value === "number" ? value : maybeText()(value)),
    turnId: maybeText(64),
    job: (value) => (isRecord(value) ? job(value) : undefined),
  });
  return {
    planPreview: asks("cua:plan-preview", asIs),
    /** `plan` is the one the person approved on its card. */
    run: asks("cua:run", asIs, yes, maybeList),
    /** Their tap on the button beside the pointed place is the yes. */
    actuatePoint: asks("cua:actuate-point", asIs, yes),
    macroSave: asks("cua:macro-save", asIs, asIs),
    macroList: asks("cua:macro-list"),
    macroDelete: asks("cua:macro-delete", asIs),
    macroRun: asks("cua:macro-run", asIs, yes),
    formFill: asks("cua:form-fill", asIs, yes),
    /** `hint`: a region they pinned, which helps choosing a target and never creates a place. */
    execStart: asks("cua:exec-start", asIs, yes, asIs),
    execVeto: asks("cua:exec-veto", asIs),
    execState: asks("cua:exec-state", asIs),
    typePayload: asks("cua:type-payload", asIs, yes),
    computerRun: (task: unknown, consent: boolean, opts?: Parameters<typeof options>[0]) =>
      ask("cua:computer-run", task, yes(consent), options(opts)),
    computerEnable: asks("cua:computer-enable"),
  };
}
