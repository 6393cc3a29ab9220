/**
 * NAME     items: decides whether a phrase names a whole item or only a part of one
 * PURPOSE  Approval to delete a sentence of a letter does not cover deleting the letter.
 * SCOPE    Exports isItem and partOf, and for delete-asked namesPart and noThing.
 */
const words = (list: string): string => list.trim().split(/\s+/u).join("|");

/** Items that can be selected and deleted individually. */
const ITEMS = words(`
  file folder photo picture image video clip recording song track playlist album event meeting appointment reminder task
  to-do contact card bookmark tab layer slide app application download attachment screenshot copy copie duplicate backup
  version project board thread conversation chat post comment tweet shortcut invoice item thing object shape chart table
  row column entry entrie channel group calendar note-?book page`);
const DOCS = words(`
  document doc note email e-?mail mail message letter draft report essay spreadsheet presentation memo list form article
  book paper`);
/** Parts of a text. */
const PARTS = words(`
  words? sentences? paragraphs? lines? texts? typos? spaces? commas? characters? headings? headers? footers? titles?
  captions? quotes? links? urls? formatting intro introduction conclusion sections? bullets? emojis? footnotes?
  signatures? phrases? highlights? numbers? names? subject selection spelling`);

/** "the file's name" and "the message text" name a part, not the item. */
const NO_PART_AFTER = `(?!'s? |['-]\\p{L}| (?:${PARTS})(?!\\p{L}))`;
const ITEM_RE = new RegExp(`(?<![\\p{L}-])(?:NAME|(?:${ITEMS})s?)(?!\\p{L})${NO_PART_AFTER}`, "gu");
const DOC_RE = new RegExp(`(?<![\\p{L}-])(?:${DOCS})s?(?!\\p{L})${NO_PART_AFTER}`, "gu");
const PART_RE = new RegExp(`(?<![\\p{L}-])(?:${PARTS})(?!\\p{L})`, "u");

const PART_OF_RE =
  /(?<!\p{L})(?:of|in|inside|within|from|on|off|at|after|before|between|above|below|under|beside|near)(?!\p{L})/gu;
const PART_ANY_RE =
  /(?<!\p{L})(?:of|in|inside|within|from|on|off|at|after|before|between|above|below|under|beside|near|to|for|with|about|through|across)(?!\p{L})/gu;

const COUNTS = "\\p{N}+|two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|dozen";
/** "a copy of the report" is a thing of its own. */
const KIND_LAST_RE =
  /(?<!\p{L})(?:cop(?:y|ies)|kinds?|types?|sorts?|pairs?|sets?|groups?|batch|pile|bunch|stack|couple|lot|rest|versions?|folders?|albums?|all|both|each|one|some|any|most|half|none)$/u;
const HOW_MANY_RE = new RegExp(`(?<!\\p{L})(?:${COUNTS}|several|few|many)$`, "u");
const howMany = (lead: string): boolean => HOW_MANY_RE.test(lead);
const COUNT_TAIL_RE = new RegExp(` (?:${COUNTS})$`, "u");

/** Trailing adverbials, which say nothing about the object. */
const HOW_TAIL_RE =
  /(?:^| )(?:for (?:you|me|us|good|now|ever)|from (?:here|there|your (?:mac|computer|pc|disk))|permanently|forever|now|then|too|as well|right away|completely|entirely|altogether|again|please|anyway|instead|today|first|or not|as you asked)$/u;
const POINTS_RE = /(?<!\p{L})(it|this|that|one|ones|them|these|those|both|all|each|everything)$/u;
const WHOLE = new Set(["it", "this", "that", "one"]);

export const PRONOUN_ONLY_RE =
  /^(?:all of |both of |each of )?(?:it|this|that|them|these|those|both|all)(?: all| both| too)?$/u;

export function isItem(phrase: string): boolean {
  const text = stripAdverbials(names(phrase));
  if (text === "") return true;
  for (const { 0: word, index } of text.matchAll(ITEM_RE)) {
    const many = word !== "NAME" && word.endsWith("s");
    if (!partOf(text, index, PART_OF_RE, many, false)) return true;
  }
  const doc = text.matchAll(DOC_RE).next().value;
  if (doc && !partOf(text, doc.index, PART_ANY_RE, doc[0].endsWith("s"), false)) return true;
  return [text, text.replace(COUNT_TAIL_RE, "")].some((pointing) => {
    const found = POINTS_RE.exec(pointing);
    const isWhole = WHOLE.has(found?.[1] ?? "");
    return found !== null && !partOf(pointing, found.index, PART_OF_RE, !isWhole, isWhole);
  });
}

/** True when the word at this index only owns a part: "the title of the note". */
export function partOf(
  text: string,
  at: number,
  re: RegExp,
  many: boolean,
  whole: boolean,
): boolean {
  for (const { 0: word, index } of text.slice(0, at).matchAll(re)) {
    const lead = text.slice(0, index).trimEnd();
    if (word !== "of") return true;
    const isItself = whole
      ? /(?<!\p{L})all$/u.test(lead)
      : KIND_LAST_RE.test(lead) || (many && howMany(lead));
    if (!isItself) return true;
  }
  return false;
}

/** Pieces that are no thing by themselves, whatever they are a piece of. */
const PIECE_RE =
  /(?<!\p{L})(?:half|parts?|piece|bit|rest|remainder|end|beginning|start|middle|top|bottom|clauses?|verses?|stanzas?|passages?|excerpts?|letters|digits?|symbols?|accents?|gaps?|blanks?)(?!\p{L})/u;

export function namesPart(said: string): boolean {
  const text = names(said);
  return PART_RE.test(text) || PIECE_RE.test(text);
}

/** True when the words name a part of a text and no whole item. */
export function noThing(said: string): boolean {
  const text = names(said);
  return PART_RE.test(text) && !isItem(text.replaceAll("NAME", ""));
}

export function stripAdverbials(phrase: string): string {
  let text = phrase.replace(/[\s.,;:!?…]+$/u, "");
  for (let rest = ""; rest !== text;) {
    rest = text;
    text = text.replace(HOW_TAIL_RE, "").trimEnd();
  }
  return text;
}

/** Lower-cases a phrase and replaces each name (quoted, capitalised or with a file extension) with NAME. */
export function names(phrase: string): string {
  return phrase
    .replace(/[“"][^“”"]{1,200}[”"]/gu, "NAME")
    .split(" ")
    .map((word) => {
      const [, bare = "", tail = ""] =
        /^([\p{L}\p{N}._-]*?)((?:'s)?[^\p{L}\p{N}]*)$/u.exec(word) ?? [];
      const isName = /^\p{Lu}/u.test(bare) || /^.+\.[A-Za-z][A-Za-z0-9]{1,4}$/u.test(bare);
      return isName && bare !== "I" ? `NAME${tail}` : word.toLowerCase();
    })
    .join(" ");
}
