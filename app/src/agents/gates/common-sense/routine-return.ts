/**
 * NAME     routine-return: does Return here only search, or start a new line?
 * PURPOSE  in a chat it sends, in a terminal it runs, in a letter it breaks the line
 * SCOPE    returnIsRoutine, for both lanes and for typing a rewrite over a selection
 * NOTES    a browser's address field searches for words and opens what looks like an address: a site that the user did
 *          not name is asked about, for an address can carry what stands on the screen away
 */
import type { KeyColumn } from "#main/agents/cua/key-table.ts";
import { textOf } from "#main/shared/text-of.ts";
import { TEXT_ROLES } from "../element-roles.ts";
import { opensUnnamedSite } from "../open-target/sites.ts";
import { isBrowser } from "../platform-browsers.ts";
import { fold, foldAddress } from "../step-effect/fold.ts";
import {
  newlineEditor,
  returnEffect,
  textEffect,
  WEB_DOC_HOSTS,
  WEB_MAIL_HOSTS,
} from "../step-effect/index.ts";
import type { FocusedElement } from "../step-effect/index.ts";
import { BODY_LABEL_RE, DOC_APPS, LIST_APPS, POSTS_LABEL_RE, SEARCH_LABEL_RE } from "./lists.ts";

export interface ReturnField extends FocusedElement {
  help?: unknown;
  value?: unknown;
}

export interface ReturnPlace {
  bundle?: string | undefined;
  /** the page in front, in a browser */
  url?: string | undefined;
  keys?: string | undefined;
  /** what Return would enter; the field's own value when absent */
  text?: string | undefined;
  /** the user's own words, which may name a site */
  taskText?: string | undefined;
}

/** What both lanes know of the place a step acts in. */
export interface StepPlace extends Pick<ReturnPlace, "bundle" | "url" | "taskText"> {
  app?: string | undefined;
  column?: KeyColumn | undefined;
}

export function returnIsRoutine(
  focused: ReturnField | null | undefined,
  app: unknown,
  where: ReturnPlace = {},
): boolean {
  const field = focused ?? {};
  const name = fold(app);
  const inBrowser = isBrowser(where.bundle) || isBrowser(name);
  if (inBrowser && opensUnnamedSite(where.text ?? field.value, where.taskText)) return false;
  if (field.role === "AXSearchField" || field.subrole === "AXSearchField") return true;

  const isText = typeof field.role === "string" && TEXT_ROLES.has(field.role);
  const words = fold([field.label, field.help].map(textOf).join(" "));
  // "Search people to invite" does more than search
  if (isText && SEARCH_LABEL_RE.test(words) && textEffect(words) === null) return true;
  const isArea = field.role === "AXTextArea";
  if (isArea && DOC_APPS.has(name)) return true;
  if ((isArea || !field.role) && newlineEditor(field, where)) return true;
  if (isArea && inWebPage(field, foldAddress(where.url), inBrowser)) return true;
  return isText && LIST_APPS.has(name);
}

function inWebPage(field: ReturnField, url: string, inBrowser: boolean): boolean {
  if (returnEffect(field, { url }) === "out") return false;
  const label = fold(field.label);
  const isBody = BODY_LABEL_RE.test(label);
  if (inBrowser && isBody) return true;
  const writes = WEB_MAIL_HOSTS.test(url) || WEB_DOC_HOSTS.test(url);
  return writes && (isBody || !POSTS_LABEL_RE.test(label));
}
