/**
 * NAME     message-fields: recognises the fields around a message: its recipients, its subject and a search
 * PURPOSE  Return takes a name there, and sends nothing.
 * SCOPE    Exports isAddressField, isSearchField and isBesideMessage.
 */
import { toText } from "#main/shared/values.ts";
import { SEARCH_LABEL_RE } from "../common-sense/lists.ts";
import { OTHER_FIELDS, TO_FIELDS } from "../effect-lexicon/index.ts";
import { TEXT_ROLES } from "../element-roles.ts";
import { fold } from "./fold.ts";

interface Field {
  role?: unknown;
  subrole?: unknown;
  label?: unknown;
}

const toNames: ReadonlySet<string> = new Set(TO_FIELDS.map(fold));
const otherNames: ReadonlySet<string> = new Set(OTHER_FIELDS.map(fold));
/** Teams asks for the people of a new chat in this way. */
const NAMES_RE = /^enter names?,/u;

const nameOf = (label: unknown): string =>
  fold(label).replace(/[ -](?:field|recipients?|line)(?=[\s:：]*$)|[\s:：]+$/gu, "");

/** True for the field with the recipients of a message. */
export const isAddressField = ({ role, label }: Field): boolean =>
  (role === "AXTextField" || role === "AXComboBox") &&
  (toNames.has(nameOf(label)) || NAMES_RE.test(fold(label)));

export function isBesideMessage(field: Field): boolean {
  if (isSearchField(field)) return true;
  if (!TEXT_ROLES.has(toText(field.role))) return false;
  const name = nameOf(field.label);
  return isAddressField(field) || toNames.has(name) || otherNames.has(name);
}

/** A channel can be called "search-team", so the label must begin with the word. */
export const isSearchField = ({ role, subrole, label }: Field): boolean =>
  role === "AXSearchField" ||
  subrole === "AXSearchField" ||
  (TEXT_ROLES.has(toText(role)) && fold(label).search(SEARCH_LABEL_RE) === 0);
