/**
 * NAME     named-acts: acts that a button names and that the user repeats in an answer
 * PURPOSE  To "Want me to cancel it?", "Yes, cancel it" is a yes, while "Cancel" alone closes the card.
 * SCOPE    Exports namedAct, for the card's question, and withoutAct, for the answer.
 */

const word = (list: string, joined: string): RegExp =>
  new RegExp(`(?<![\\p{L}\\p{M}])(?:${list})(?![\\p{L}\\p{M}])|${joined}`, "iu");

/** "Yes, leave it" may mean to change nothing, and "Leave a comment" writes one. */
const NOT_IT =
  "(?! (?:it|that|this|them|everything|an?|your|feedback|comments?|reviews?)(?!\\p{L}))";
/** "Don't cancel", "Invite others to join" */
const OTHER_ACT_RE = /(?<!\p{L})(?:not|don['’]t|to|à|de|zu|nicht) $/iu;

const ACTS: ReadonlyMap<string, RegExp> = new Map([
  [
    "cancel",
    word(
      "cancel(?: it| that| this)?|call (?:it )?off|stornier(?:en|e|)|absagen|sage? (?:\\p{L}+ ){0,2}ab|kündig(?:en|e)|annul(?:er|ez|e|are|la|lalo|lala)|résili(?:er|ez|e)|cancel(?:ar|e|a|o)|cancél[ae]l[ao]|anul(?:ar|a)|anúlal[ao]|disdi(?:re|ci)|desmar(?:car|que|ca)|रद्द (?:करें|करो|कर दो|कर दीजिए)|कैं(?:सल|सिल) (?:करें|करो|कर दो)",
      "(?:キャンセル|解約)(?:する|して(?:ください)?)?|取り消(?:す|して(?:ください)?)|取消",
    ),
  ],
  [
    "leave",
    word(
      `leave${NOT_IT}|verlass(?:en|e|)|quitt(?:er|ez|e)|abandon(?:ar|a|ne)|sal(?:ir|te)|sair|saia|esci|छोड़ें|छोड़ दो`,
      "(?:退出|退会)(?:する|して(?:ください)?)?",
    ),
  ],
  [
    "decline",
    word(
      "decline(?: it| that| this)?|ablehnen|lehne? (?:\\p{L}+ ){0,2}ab|refuse[rz]?|rechaz(?:ar|a)|rifiuta|recus(?:ar|e|a)|अस्वीकार (?:करें|करो|कर दो)",
      "辞退(?:する|して(?:ください)?)?",
    ),
  ],
  [
    "join",
    word(
      "join|beitreten|teilnehmen|tritt (?:\\p{L}+ ){0,2}bei|rejoin(?:dre|s|ts)|unir(?:se|me)|únete|partecipa|unisciti|participar|participe|शामिल (?:हों|हो जाओ)",
      "参加(?:する|して(?:ください)?)?",
    ),
  ],
]);

/** Returns the English verb for what a button says it does, at its start or, as in German, at its end. */
export function namedAct(label: string): string | null {
  const said = label.replace(/^\P{L}+|[^\p{L}\p{M}]+$/gu, "");
  for (const [act, re] of ACTS) {
    const found = re.exec(said);
    if (!found) continue;
    const isLast = found.index + found[0].length === said.length;
    if (found.index === 0 || (isLast && !OTHER_ACT_RE.test(said.slice(0, found.index)))) return act;
  }
  return null;
}

/** Returns what an answer says beside the act that the card asks about: "Yes, it" of "Yes, cancel it". */
export function withoutAct(turn: string, act: string): string | null {
  const re = ACTS.get(act);
  return re?.test(turn) ? turn.replace(re, " ") : null;
}
