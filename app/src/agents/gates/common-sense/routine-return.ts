/**
 * NAME     routine-return: decides whether Return only searches or inserts a line break
 * PURPOSE  Return sends in a chat, runs a command in a terminal and breaks the line in a document.
 * SCOPE    Exports returnIsRoutine, for both lanes and for typing a rewrite over a selection; listApp.
 */
import { runningColumn } from "#main/agents/cua/key-table.ts";
import type { KeyColumn } from "#main/agents/cua/key-table.ts";
import { toText } from "#main/shared/values.ts";
import type { Box } from "#page/lib/common/geometry.ts";
import { TEXT_BOX_MIN_PT, TEXT_ROLES } from "../element-roles.ts";
import { canonShown } from "../open-target/known-app.ts";
import { isBrowser } from "../platform-browsers.ts";
import { fold, foldAddress } from "../step-effect/fold.ts";
import {
  isBesideMessage,
  isChatApp,
  isCodeEditor,
  isMailApp,
  isStartSearch,
  newlineEditor,
  returnEffect,
  WEB_DOC_HOSTS,
  WEB_MAIL_HOSTS,
} from "../step-effect/index.ts";
import type { FocusedElement } from "../step-effect/index.ts";
import {
  BODY_LABEL_RE,
  DOC_APPS_RE,
  LIST_APPS_RE,
  POSTS_LABEL_RE,
  SEARCH_LABEL_RE,
  SHEET_APPS_RE,
} from "./lists.ts";

export interface ReturnField extends FocusedElement {
  help?: unknown;
  bounds?: Box | null | undefined;
}

export interface ReturnPlace {
  bundle?: string | undefined;
  /** the page in front, in a browser */
  url?: string | undefined;
  keys?: string | undefined;
  column?: KeyColumn | undefined;
}

/** Where a step acts, as both lanes know it. */
export interface StepPlace extends Omit<ReturnPlace, "keys"> {
  app?: string | undefined;
}

export function returnIsRoutine(
  focused: ReturnField | null | undefined,
  app: unknown,
  where: ReturnPlace = {},
): boolean {
  const field = focused ?? {};
  const name = fold(app);
  const inBrowser = isBrowser(where.bundle) || isBrowser(name);
  // Start's search opens the program that it finds.
  if (isStartSearch(where.bundle)) return false;
  if (field.role === "AXSearchField" || field.subrole === "AXSearchField") return true;

  if (returnEffect(field, where) === "out") return false;
  const isText = typeof field.role === "string" && TEXT_ROLES.has(field.role);
  const words = fold([field.label, field.help].map(toText).join(" "));
  const searchAt = isText ? words.search(SEARCH_LABEL_RE) : -1;
  // The label of a code editor's terminal includes the running command, which may be "find".
  if (searchAt === 0 || (searchAt > 0 && !isCodeEditor(where.bundle))) return true;
  const url = foldAddress(where.url);
  const writesMessages =
    isMailApp(where.bundle) || isChatApp(where.bundle) || WEB_MAIL_HOSTS.test(url);
  if (writesMessages && isBesideMessage(field)) return true;
  const isArea = field.role === "AXTextArea";
  if (isArea && DOC_APPS_RE.test(name)) return true;
  if (newlineEditor(field, where)) return true;
  const isBody = isArea || isTallBody(field, where.column);
  if (isBody && isMailApp(where.bundle)) return true;
  // A zoomed page's one-line field can be as tall, so there the site must be known as well.
  if (isBody && inWebPage(field, url, inBrowser && isArea)) return true;
  const isCell = CELL_ROLES.has(field.role) && SHEET_APPS_RE.test(name);
  return isCell || (isText && listApp(name));
}

/** On Windows the text of a mail in a page, or in the new Outlook, has the role of a one-line field. */
function isTallBody({ role, label, bounds }: ReturnField, column = runningColumn()): boolean {
  const isTall = column === "win" && (bounds?.h ?? 0) >= TEXT_BOX_MIN_PT;
  return isTall && role === "AXTextField" && BODY_LABEL_RE.test(fold(label));
}

const CELL_ROLES: ReadonlySet<unknown> = new Set(["AXCell", "AXRow", "AXTable"]);

/** True for an app in which Return ends one entry and begins the next. */
export const listApp = (app: unknown): boolean =>
  LIST_APPS_RE.test(fold(canonShown(app)?.name ?? app));

function inWebPage(field: ReturnField, url: string, inBrowser: boolean): boolean {
  if (returnEffect(field, { url }) === "out") return false;
  const label = fold(field.label);
  const isBody = BODY_LABEL_RE.test(label);
  if (inBrowser && isBody) return true;
  const writes = WEB_MAIL_HOSTS.test(url) || WEB_DOC_HOSTS.test(url);
  return writes && (isBody || !POSTS_LABEL_RE.test(label));
}
