/**
 * NAME     german-answers: the German ways to say yes and no to any question of Moxel's
 * SCOPE    GERMAN_YES, GERMAN_NO, GERMAN_AROUND, GERMAN_REMARKS, refusesInGerman and withoutUmlauts. Words are in
 *          lower case, with "oe" for "ö".
 */
import { phrases } from "#main/shared/patterns.ts";

export const GERMAN_YES = phrases(
  "ja|jo|jep|jawohl|gerne|gern|klar|na klar|einverstanden|in ordnung|geht klar|passt|mach das|mach es|mach mal|ja mach|ja mach das|ja mach es|ja mach mal|tu das" +
    "|tu es|auf jeden fall|natuerlich|selbstverstaendlich|sehr gern|sehr gerne|genehmigt|erlaubt|von mir aus|meinetwegen",
);
export const GERMAN_NO = phrases(
  "nein|nee|noe|ne|lieber nicht|bitte nicht|noch nicht|jetzt nicht|auf keinen fall|abbrechen|abbruch|stopp|halt|lass|lass das|lass es" +
    "|lass mal|vergiss es|spaeter|spaeter vielleicht|vielleicht spaeter|morgen",
);
/** These answer nothing by themselves. */
export const GERMAN_AROUND = phrases(
  "bitte|danke|danke schoen|vielen dank|danke dir|doch|mal|joa|gut|genau|richtig|das ist richtig|ist in ordnung|ist okay|sicher",
);
/** After a yes, these are said to somebody in the room, are meant the other way, or ask for time. */
export const GERMAN_REMARKS = phrases(
  "super|perfekt|prima|schoen|das ist gut|sieht gut aus|das sieht gut aus|los|mach los" +
    "|mach's gut|mach es gut|ja mach es gut|danke gut|gut danke|sehr gut danke|sehr gut|toll|schatz|alles klar|ja ja|ja doch|mach gut|ja mach gut|mach doch|ja mach doch" +
    "|bitte schoen|das passt|passt so|passt gut|passt danke|danke passt|danke super|danke prima|warte|warte mal|moment|moment mal",
);

const MAX_WORDS = 12;
const REFUSES_RE =
  /(?:^| )(?:nicht|nein|nee|noe|stopp|falsche?[nrs]?|kein(?:e[nmrs]?)?|ich mache? (?:es|das) sel(?:ber|bst))(?: |$)/;
/** "Vergiss den Anhang nicht", "warum nicht", "kein Problem" */
const REFUSES_NOTHING_RE =
  /(?:^| )(?:vergiss|vergessen|warum|wieso|wahr|schlecht|problem|sorge|ahnung|angst)(?: |$)/;

/** "Schick das nicht ab" */
export function refusesInGerman(text: string): boolean {
  return (
    text.split(" ").length <= MAX_WORDS && REFUSES_RE.test(text) && !REFUSES_NOTHING_RE.test(text)
  );
}

/** Spells umlauts with plain letters, which is all that the rules read: "nö" is "noe". */
export function withoutUmlauts(text: string): string {
  return text.replace(/[äöüß]/giu, (letter) => SPELLED.get(letter.toLowerCase()) ?? letter);
}
const SPELLED: ReadonlyMap<string, string> = new Map([
  ["ä", "ae"],
  ["ö", "oe"],
  ["ü", "ue"],
  ["ß", "ss"],
]);
