/**
 * NAME     second-app: decides whether a step may go to an app other than the run's own
 * PURPOSE  Allowed only for an app that the task names or that the run opened for it.
 * SCOPE    Exports secondApp, namedInTask and personDetailAsked.
 */
import { toText } from "#main/shared/values.ts";
import { romanWords } from "../open-target/hindi-names.ts";
import { canonShown, platformAppId, sameApp } from "../open-target/known-app.ts";
import { REFUSED_APP_RE } from "../open-target/lists.ts";
import { literal } from "../patterns.ts";
import { fold } from "../step-effect/fold.ts";
import { systemApp, systemOwner } from "../system-surface/system-apps.ts";
import type { TierContext } from "./types.ts";

const CONTACTS = "com.apple.AddressBook";

export function secondApp(
  owner: unknown,
  { secondApps, taskText }: Pick<TierContext, "secondApps" | "taskText">,
): { app: string; bundle: string } | null {
  const name = toText(owner).trim();
  if (!secondApps || !(secondApps.left > 0)) return null;
  const known = canonShown(name);
  if (!known || known.bundle === "") return null;
  if (REFUSED_APP_RE.test(name) || REFUSED_APP_RE.test(known.name)) return null;
  const bundle = platformAppId(known);
  if (systemOwner(name) || systemApp(known.bundle) || systemApp(bundle)) return null;

  const opened = [
    secondApps.start,
    ...(secondApps.permitApps ?? []),
    ...(secondApps.opened ?? []),
  ].some((app) => sameApp(app, known.name) || sameApp(app, known.bundle));
  const allowed =
    opened ||
    namedInTask(known.name, taskText) ||
    namedInTask(name, taskText) ||
    (known.bundle === CONTACTS && personDetailAsked(taskText));
  return allowed ? { app: known.name, bundle } : null;
}

/** "the word" and "my notes" alone name no app, "in my Notes" does. */
const NAME_BEFORE =
  "(?:in|into|inside|to|from|on|onto|with|using|use|via|through|at|open|launch|check|switch to)(?: (?:the|my|our))?(?: (?:apple|microsoft))?";
const NAME_AFTER =
  "app|application|window|mein|me|par|pe|se|ko|ka|ki|ke|khol|kholo|kholna|open kar";

/** Does the task name the app, as a place where something is done? */
export function namedInTask(name: unknown, task: unknown): boolean {
  const whole = fold(name);
  const words = fold(romanWords(toText(task)));
  if (whole === "" || words === "") return false;
  const last = whole.split(" ").at(-1) ?? whole;
  return [...new Set([whole, last])].some((form) => {
    const said = literal(form);
    return new RegExp(
      `(?<![\\p{L}\\p{N}])(?:${NAME_BEFORE} ${said}|${said} (?:${NAME_AFTER}))(?![\\p{L}\\p{N}])`,
      "u",
    ).test(words);
  });
}

const PERSON_DETAIL_RE =
  /(?<!\p{L})(?:(?:phone|mobile|cell|contact|home|work|whatsapp) (?:number|no\.?|details|info)|(?:e-?mail|home|postal|mailing|street|delivery|shipping|work) (?:address|id)|birthdays?|\p{L}+'s (?:number|address|e-?mail|contact)|(?:number|address|e-?mail) (?:of|for) \p{L}+|(?:ka|ke|ki) (?:phone |mobile )?(?:number|nambar|pata|email|janmdin))(?!\p{L})/u;

/** Does the task ask for somebody's number, address and the like? */
export function personDetailAsked(task: unknown): boolean {
  return PERSON_DETAIL_RE.test(fold(romanWords(toText(task))));
}
