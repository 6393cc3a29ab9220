/**
 * NAME     agent: the surface `cua`, the character's work in other apps
 * PURPOSE  Every action needs the user's consent for this run. There is no raw click or type.
 * SCOPE    createCua, exposed in the main window's and the overlays' pages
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

export function createCua({ invoke, invokes }: Bound) {
  const job = record({ boxMs: maybeNumber, resume: maybeText(32) });
  const options = record({
    pid: maybeWhole,
    app: maybeText(80),
    displayId: (value) => (typeof value === "number" ? value : maybeText()(value)),
    turnId: maybeText(64),
    job: (value) => (isRecord(value) ? job(value) : undefined),
  });
  return {
    planPreview: invokes("cua:plan-preview", asIs),
    /** `plan` is the one the user approved on its card. */
    run: invokes("cua:run", asIs, yes, maybeList),
    /** The user's tap on the button beside the point is the consent. */
    actuatePoint: invokes("cua:actuate-point", asIs, yes),
    macroSave: invokes("cua:macro-save", asIs, asIs),
    macroList: invokes("cua:macro-list"),
    macroDelete: invokes("cua:macro-delete", asIs),
    macroRun: invokes("cua:macro-run", asIs, yes),
    formFill: invokes("cua:form-fill", asIs, yes),
    /** `hint`: a region that the user pinned. It helps to choose a target and never creates one. */
    execStart: invokes("cua:exec-start", asIs, yes, asIs),
    execVeto: invokes("cua:exec-veto", asIs),
    execState: invokes("cua:exec-state", asIs),
    typePayload: invokes("cua:type-payload", asIs, yes),
    computerRun: (task: unknown, consent: boolean, opts?: Parameters<typeof options>[0]) =>
      invoke("cua:computer-run", task, yes(consent), options(opts)),
    computerEnable: invokes("cua:computer-enable"),
  };
}
