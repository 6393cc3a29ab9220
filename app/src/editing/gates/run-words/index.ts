/**
 * NAME     run-words: recognises words about an edit that is under way
 * PURPOSE  They never start a screen-control run or a new edit. Only a clean form that names the edit
 *          may start it or spend.
 */
import {
  clausesOf,
  LATER_RE,
  LEAD,
  NEGATED_RE,
  norm,
  NOT_A_STOP_MORE_RE,
  NOT_COMMAND_RE,
  type Rest,
  restOf,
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
/** Words that change what a start or a carry-on asks for. */
const CHANGES_RE =
  /(?:^|[ |])(?:but|except|instead|without|with|only|first|unless|make|add|remove|cut|change|use|put|not|shorter|longer|no)(?= |$)/;

/** `live`: the lane holds an edit that the words could mean. */
export function runWord(text: unknown, { live = false }: { live?: boolean } = {}): RunWord | null {
  const turn = norm(text);
  if (!turn || wordsIn(turn) > MAX_WORDS) return null;
  const asks = NOT_COMMAND_RE.test(turn);
  if (!asks && NEGATED_RE.test(turn)) return null;
  const clauses = clausesOf(turn);
  for (let at = 0; at < (asks ? 1 : clauses.length); at += 1) {
    const before = clauses.slice(0, at).join(" ");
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

function read({ kind, names }: Form, rest: Rest, before: string, live: boolean): RunWord | null {
  const result = (clean: boolean): RunWord => ({ kind, names, clean });
  if (kind === "status") return rest.is === "end" ? result(true) : null;
  if (kind !== "stop") {
    return rest.is === "more" ? null : result(!CHANGES_RE.test(`${before} ${rest.words}`));
  }
  if (rest.is !== "more") return result(true);
  if (!live || !names) return null;
  if (LATER_RE.test(rest.words)) return result(false);
  return NOT_A_STOP_MORE_RE.test(rest.words) ? null : result(true);
}
