/**
 * NAME     message-fields: recognises the fields around a message: its recipients, its subject and a search
 * PURPOSE  Return takes a name there, and sends nothing.
 * SCOPE    Exports isAddressField and isBesideMessage.
 */
import { toText } from "#main/shared/values.ts";
import { SEARCH_LABEL_RE } from "../common-sense/lists.ts";
import { TEXT_ROLES } from "../element-roles.ts";
import { fold } from "./fold.ts";

interface Field {
  role?: unknown;
  subrole?: unknown;
  label?: unknown;
}

/** The label of a message's first address field, in the languages of the common mail apps. */
const TO_RE =
  /^(?:to|an|à|a|para|aan|till|til|do|komu|címzett|către|vastaanottaja|kime|кому|إلى|אל|宛先|收件人|收件者|받는 사람|받는사람|प्रति|ถึง|đến)(?:[ -](?:field|recipients?))?\s*[:：]?$|^recipients?\s*:?$/u;
/** Copies, the subject, and the field in which a chat takes the people of a new conversation. */
const OTHER_RE =
  /^(?:b?cc|cci|cco|ccn|copy to|kopie(?: an)?|blindkopie(?: an)?|copie à|kopia|kopi|копия|скрытая копия|抄送|密送|副本|密件副本|참조|숨은 참조|subject|betreff|objet|asunto|oggetto|assunto|onderwerp|ämne|emne|aihe|temat|předmět|predmet|tárgy|subiect|konu|θέμα|тема|נושא|الموضوع|विषय|subjek|chủ đề|เรื่อง|件名|主题|主旨|主題|제목|enter names?,.*)(?:[ -](?:field|recipients?|line))?\s*[:：]?$/u;

/** True for the field with the recipients of a message. */
export const isAddressField = ({ role, label }: Field): boolean =>
  (role === "AXTextField" || role === "AXComboBox") && TO_RE.test(fold(label));

/** A channel can be called "search-team", so a search is known by how its label begins. */
export function isBesideMessage(field: Field): boolean {
  if (field.role === "AXSearchField" || field.subrole === "AXSearchField") return true;
  const name = fold(field.label);
  return (
    TEXT_ROLES.has(toText(field.role)) &&
    (TO_RE.test(name) || OTHER_RE.test(name) || name.search(SEARCH_LABEL_RE) === 0)
  );
}
