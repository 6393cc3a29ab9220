/**
 * NAME     command-names: tells the names of commands from those of sections, views and harmless acts
 * PURPOSE  Where something is at stake, "Settle it" asks, and "Opening hours", "View photo" and "Not now" don't.
 * SCOPE    Exports isCommand, which reads a label as it stands, and the checks of folded names for binding-page.
 */
import * as words from "../effect-lexicon/binding-words.ts";
import { CANCELS, DECLINES, DISMISSALS, KEEPS } from "../effect-lexicon/index.ts";
import { isAct, LOOKS } from "./binding-acts.ts";
import { INFO_LEAD_RE, LOOK_LEAD_RE, OPTIONS_RE, VERB_ENDING_RE } from "./effect-lists.ts";
import { fold } from "./fold.ts";
import { isListWord, quietOnPage } from "./money-name.ts";
import { matcher, setOf } from "./phrases.ts";
import type { PhraseMatcher } from "./phrases.ts";

const HARMLESS = matcher(words.HARMLESS, words.REBOOKS);
const VIEWS = matcher(words.VIEWS);
export const TAKES = matcher(words.TAKES);
export const REFUSALS = setOf([...CANCELS, ...DECLINES]);
export const KEPT = setOf(KEEPS);
const QUIET_NAMES = new Set([...REFUSALS, ...KEPT]);
const NO = setOf(DISMISSALS);
/** "No, go back" */
export const startsWithNo = (name: string): boolean =>
  NO.has(/^[\p{L}\p{M}]+(?=[,.;!、，]|$)/u.exec(name)?.[0] ?? "");

const COMMANDS: ReadonlySet<string> = new Set(words.COMMANDS);
const NOUNS = setOf(words.NOUNS);
/** "Settle it", "I'm moving out", "Ich bin verhindert", "Je bloque la date" */
const SAYS_WHO_RE =
  /^(?:i|i'm|i'll|we|my|ich|wir|bin|je|j'\p{L}+|nous|yo|eu|io|quiero|quero|voglio|confirmo|मैं)(?!\p{L})|(?<!\p{L})(?:it|me|us|them)$/iu;
const FIRST_VERB_RES: readonly RegExp[] = [
  // "Donner un avis", but not "Peter Miller" or "October 2027"
  /^(?:[Ll][aeo]s? )?\p{L}{2,}(?:[aeiî]r|re|ez|emos|amos)(?:se|me|te|lo|la|le|mi|ti)? \p{Ll}/u,
  // "Asistiré", "Doy mi plaza"
  /^\p{L}{2,}[aei]ré(?!\p{L})|^(?:doy|adelante) /iu,
  // "Affida la delega", "Tienimi un posto"
  /^\p{L}+(?:[ai]|mi|ti|lo|la) (?:l'|(?:il|lo|la|i|gli|le|un|uno|una) )/iu,
  /(?:ть|ться|ти|йте)(?!\p{L})|^\p{L}+(?:uj|aj|ij|ź|ć)(?!\p{L})/iu,
];
const LAST_VERB_RES: readonly RegExp[] = [
  // "Gerät übernehmen", but not "Unterlagen"
  / \p{Ll}+(?:en|ern|eln)$/u,
  /^(?:an|auf|aus|ab|be|bei|ein|er|ent|ver|zer|mit|nach|vor|zu|raus|rein|los|frei|fest|um|über|hin|her)(?!.*(?:ung|zeit|lag|gab|dat|kost)en$)\p{L}+(?:en|ern|eln)$/iu,
  /(?:^| )\S*ें$| \S*(?:एं|एँ|ो|पक्की|पक्का)$|(?:する|ます|ません|[うくすつぬむるぐぶ])$/u,
];

/** Alone, a word with such an ending is as often a name: "Silver", "October", "Peter". */
const VERB_ALONE_RE = /^\p{L}+(?:[aeiî]r|re|ez)(?:se|me)?$/u;

/** True for a label that tells to do something, and names no section of a page. */
export function isCommand(label: string): boolean {
  const text = /\p{Ll}/u.test(label) ? label : label.toLowerCase();
  const said = text.trim().replace(/^(?:yes|ja|oui|sí|sì|sim|now|jetzt)[, ]+/iu, "");
  const name = fold(said);
  const all = name.split(" ");
  const [first = ""] = all;
  const mayBe = (word: string, res: readonly RegExp[]): boolean =>
    !NOUNS.has(word) && res.some((re) => re.test(said));
  return (
    COMMANDS.has(first.replace(/[^a-z].*$/u, "")) ||
    SAYS_WHO_RE.test(said) ||
    (VERB_ALONE_RE.test(name) && isAct(name)) ||
    mayBe(first, FIRST_VERB_RES) ||
    mayBe(all.at(-1) ?? "", LAST_VERB_RES)
  );
}

/** "Add Rahul Mehta", "Añadir a Pablo" */
const ADDS_PERSON_RE =
  /^(?:Añadir|Agregar) a \p{Lu}|^(?:Add|Invite|Ajouter|Inviter|Aggiungi|Invita|Adicionar|Convidar) (?!New |All |To |Another )\p{Lu}\p{Ll}+(?: \p{Lu}\p{Ll}+){1,2}$|^\p{Lu}\p{Ll}+ \p{Lu}\p{Ll}+ (?:hinzufügen|einladen)$|\S को (?:जोड़ें|शामिल करें)$|さんを(?:追加|招待)|님 (?:추가|초대)/u;
export const addsPerson = (label: string): boolean => ADDS_PERSON_RE.test(label.normalize("NFC"));

/** They change nothing: "Keep training", "Quiero quedarme", "Mitglied bleiben". "Quero ficar com ele" takes something. */
export const STAYS_RE =
  /^(?:i(?:'ll| want to|'d like to)? )?(?:(?:stay|remain)(?!\p{L})|(?:keep|continue) \p{L}+ing(?!\p{L}))|^(?:(?:quiero|prefiero|me) )?(?:quedarme|quedo|permanecer|seguir|continuar)(?: \p{L}+ndo| aquí|(?<=quedarme|quedo|permanecer)$)|^(?:(?:quero|prefiro|vou) )?(?:ficar|permanecer|continuar)(?: \p{L}+ndo| aqui|(?<=ficar|permanecer)$)|^(?:permanecer|permanece|mantener|manter) |^(?:je (?:veux )?)?rest(?:er?|ons)(?!\p{L})|^continuer (?:à|de) |^(?:voglio |preferisco )?(?:rest(?:a|o|are)|riman(?:i|go|ere)|continua(?:re)? a)(?!\p{L})|(?<!\p{L})bleiben?$|^weiter \p{L}+en$|(?:बने रहें|रहना है|रहना चाहता हूं|रहना चाहती हूं)$|(?:続ける|残る|ままにする)$|इन रहें$/u;

/** Names that look at something, go somewhere, choose or write: "View photo", "Order history", "Monthly". */
export function isQuiet(name: string): boolean {
  if (quietOnPage(name) && !takesOffer(name)) return true;
  if ([HARMLESS, LOOKS].some((acts) => opensOrEnds(name, acts))) return true;
  if (VIEWS.test(name) || QUIET_RES.some((re) => re.test(name))) return true;
  const said = name.split(/[^\p{L}\p{M}'-]+/u).filter(Boolean);
  const [first = ""] = said;
  const isPlace = isListWord(first) || (said.length <= 2 && isListWord(said.at(-1) ?? ""));
  return isPlace || QUIET_NAMES.has(said.join(" "));
}

/** "Change to Premium" and "Choose this plan", but not "Change seat" or "Choose a photo" */
function takesOffer(name: string): boolean {
  const taken = TAKES.exec(name);
  return taken?.index === 0 && taken.text.includes(" ");
}

/** What a name says beside its harmless act. */
export const withoutHarmless = (name: string): string =>
  [...HARMLESS.all(name)].reduce((rest, { text }) => rest.replace(text, " "), name);

/** German and Hindi put the verb last. */
function opensOrEnds(name: string, acts: PhraseMatcher): boolean {
  const ends = new Set([name.length, name.replace(VERB_ENDING_RE, "").length]);
  return [...acts.all(name)].some(
    ({ text, index }) => index === 0 || ends.has(index + text.length),
  );
}

const QUIET_RES = [
  /(?:details|übersicht|daten|einstellungen|verlauf|liste)$/u,
  LOOK_LEAD_RE,
  INFO_LEAD_RE,
  OPTIONS_RE,
  STAYS_RE,
  /^(?:andere|meer) /u,
  // "Add delivery instructions", but not "Add my name"
  /^add (?!me |my |us )/u,
  /^(?:[^\p{L}\p{M}]|(?<![\p{L}\p{M}])[a-z]{1,2}(?![a-z]))*$/u,
];

/** They put off. */
export const LATER_RE =
  /(?<!\p{L})(?:later|später|plus tard|más tarde|più tardi|mais tarde|बाद में)(?![\p{L}\p{M}])|後で|あとで|稍后|稍後|나중에/u;
