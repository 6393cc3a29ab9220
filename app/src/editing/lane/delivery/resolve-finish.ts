/**
 * NAME     resolve-finish: records what DaVinci Resolve did by itself after an import
 */
import { featureStatus } from "#main/editing/resolve/features/index.ts";
import type { FinishResult } from "#main/editing/resolve/finish/index.ts";
import type { Lane } from "../context.ts";
import { addGap } from "../export/finish.ts";
import type { EditRun } from "../run/run-record.ts";
import { record } from "../run/run-steps.ts";
import { catalogNow } from "./resolve-import.ts";

/**
 * Lower-case words joined by single hyphens. "not-studio" passes, while a message with spaces or
 * capitals doesn't and is never recorded as a reason.
 */
const CODE = /^[a-z]+(?:-[a-z]+)*$/;
const ACTED_ON: ReadonlyMap<string | null, string> = new Map([
  ["no-python", "resolve-python"],
  ["not-studio", "resolve-studio"],
  ["free-edition", "resolve-studio"],
  ["scripting-off", "resolve-scripting"],
  ["not-connected", "resolve-scripting"],
]);

/** Why the import's card asked Resolve for nothing that was planned: it had not shown itself to be Studio. */
export async function unrunFinish(lane: Lane, run: EditRun): Promise<FinishResult | null> {
  // The first planned feature other than the render speaks for the rest. With none, the catalog
  // isn't asked for.
  const wanted = run.resolveFinish?.features.find((name) => name !== "render");
  const catalog = wanted === undefined ? null : await catalogNow(lane);
  if (!catalog?.installed) return null;
  const status = featureStatus(catalog, wanted);
  if (status.ok) return null;
  const probed = status.why === "edition-unconfirmed" ? catalog.probe?.why : null;
  // The probe's reason is used only when the edition is unconfirmed. A probe of "not-connected"
  // becomes "scripting-off", which leads to the gap "resolve-scripting".
  const why =
    probed === "no-python" ? probed : probed === "not-connected" ? "scripting-off" : status.why;
  return CODE.test(why) ? { ran: false, why, outcome: {}, render: false } : null;
}

/** Records what Resolve did by itself after the import, and what it left out. */
export function noteFinish(lane: Lane, run: EditRun, answer: FinishResult | null): void {
  const { delivery, resolveFinish } = run;
  const planned = (resolveFinish?.features ?? []).filter((name) => name !== "render");
  const outcome = answer?.outcome ?? {};
  const done = Object.keys(outcome).filter((name) => outcome[name]?.status === "done");
  const missed = planned.filter((name) => !done.includes(name));
  // An answer is recorded even if nothing was missed. Without one, there must be a planned feature
  // to report.
  if (!delivery || (!answer && missed.length === 0)) return;
  const ends = missed.map((name) => outcome[name]);
  const codes = [answer?.why, ...ends.map((end) => end && "why" in end && end.why)];
  // The answer's own reason goes before those of the missed features. With none there and a grade
  // that failed as "refused", why is "refused".
  const why = codes.find((code) => code && CODE.test(code) && code !== "nothing") || null;
  delivery.finish = { ran: answer?.ran === true, why, done, missed };
  for (const name of missed) {
    addGap(delivery, name === "grade" || name === "look" ? "resolve-lut" : "resolve-tool");
  }
  if (outcome["render"]?.status === "failed") addGap(delivery, "resolve-render");
  // A cause is named only if something was missed. "refused" has no entry in the map, so a refused
  // grade adds "resolve-lut" alone.
  const cause = missed.length > 0 ? ACTED_ON.get(why) : undefined;
  if (cause) addGap(delivery, cause);
  record(lane, run, {
    type: "fact",
    fact: "resolve-finish",
    met: missed.length === 0,
    why,
    blocked: missed,
  });
}
