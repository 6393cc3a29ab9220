/**
 * NAME     run-words: recognises words about an edit that is under way
 * PURPOSE  They never start a screen-control run or a new edit. Only a clean form that names the edit
 *          may start it or spend.
 */
import {
  changesAsk,
  clausesOf,
  isNoCommand,
  LEAD,
  NEGATED_RE,
  norm,
  REPORTED_RE,
  type Rest,
  restOf,
  stopWith,
  wordsIn,
} from "./clauses.ts";
import { type Form, FORMS, type RunWordKind } from "./forms.ts";

export { controlShape } from "./control-shape.ts";
export { RUN_WORD_KINDS, type RunWordKind } from "./forms.ts";

export interface RunWord {
  kind: RunWordKind;
  /** The words name the edit. */
  names: boolean;
  /** Nothing else in the turn changes what is asked. */
  clean: boolean;
}

const MAX_WORDS = 34;

/** `live`: the lane holds an edit that the words could mean. */
export function runWord(text: unknown, { live = false }: { live?: boolean } = {}): RunWord | null {
  const turn = norm(text);
  if (!turn || wordsIn(turn) > MAX_WORDS) return null;
  const asks = isNoCommand(turn);
  const clauses = clausesOf(turn);
  for (let at = 0; at < (asks ? 1 : clauses.length); at += 1) {
    const before = clauses.slice(0, at);
    if (!asks && NEGATED_RE.test(clauses.slice(0, at + 1).join(" | "))) return null;
    const here = clauses.slice(at).join(" | ").replace(LEAD, "");
    for (const form of FORMS) {
      if ((form.kind === "status") !== asks || (form.held && !live)) continue;
      const match = form.said.exec(here);
      const found = match && read(form, restOf(here.slice(match[0].length)), before, live);
      if (found) return found;
    }
  }
  return null;
}

function read(
  { kind, names }: Form,
  rest: Rest,
  before: readonly string[],
  live: boolean,
): RunWord | null {
  const result = (clean: boolean): RunWord => ({ kind, names, clean });
  if (kind === "status") return rest.is === "end" ? result(true) : null;
  if (kind !== "stop") return rest.is === "more" ? null : result(!changesAsk(before, rest));
  if (rest.is === "more" && !(live && names)) return null;
  const stops = stopWith(rest);
  return stops && result(stops === "stop" && !REPORTED_RE.test(before.join(" | ")));
}
