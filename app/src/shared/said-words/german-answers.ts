/**
 * NAME     german-answers: the German ways to say yes and no to any question of Moxel's
 * SCOPE    GERMAN_YES, GERMAN_NO, GERMAN_AROUND, refusesInGerman and withoutUmlauts. Words are in lower case, with "oe" for "ö".
 */
const phrases = (text: string): readonly string[] => text.split("|");

export const GERMAN_YES = phrases(
  "ja|jo|jep|jawohl|gerne|gern|klar|na klar|einverstanden|in ordnung|geht klar|passt|mach das|mach es|mach mal|mach|tu das" +
    "|tu es|los geht's|auf jeden fall|natuerlich|selbstverstaendlich|genehmigt|erlaubt|von mir aus|meinetwegen",
);
export const GERMAN_NO = phrases(
  "nein|nee|noe|ne|lieber nicht|bitte nicht|noch nicht|jetzt nicht|auf keinen fall|abbrechen|abbruch|stopp|halt|lass|lass das|lass es" +
    "|lass mal|vergiss es|spaeter|spaeter vielleicht|vielleicht spaeter|morgen",
);
/** These answer nothing by themselves. */
export const GERMAN_AROUND = phrases(
  "bitte|danke|danke schoen|vielen dank|danke dir|doch|mal|jetzt|los|joa|alles klar|gut|sehr gut|super|perfekt|prima|toll|schoen|genau|richtig" +
    "|das ist gut|das ist richtig|das passt|passt so|passt danke|sieht gut aus|das sieht gut aus",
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
