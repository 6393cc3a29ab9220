/**
 * NAME     new-secret: whether the user asks Moxel to make up a password or a code
 * PURPOSE  Such an answer repeats nothing from the screen, so it is given in full.
 * SCOPE    asksForNewSecret and isFirstGuess, for the record of secrets. Covers the languages that Moxel speaks.
 */
import { SECRET_NAME_RE } from "#main/agents/gates/secret-text/words.ts";

/** Verbs that ask for something new, whatever their object. */
const MAKES = [
  "think (?:of|up)|(?:make|come|dream) up|generate|create|invent|suggest|propose|recommend",
  "denk|überleg\\p{L}*|ausdenken|erstell\\p{L}*|erzeug\\p{L}*|generier\\p{L}*|erfind\\p{L}*|schlag",
  "imagine\\p{L}*|invente\\p{L}*|génère\\p{L}*|générer|crée[rz]?|propose[rz]?|trouve[rz]?",
  "piensa|inventa\\p{L}*|genera\\p{L}*|crea\\p{L}*|sugiere\\p{L}*|propón\\p{L}*",
  "pens[ae]|ger[ae]r?|cri[ae]r?|sugir[ae]|sugere|pensa\\p{L}*|suggerisc\\p{L}*|proponi\\p{L}*",
  "bana(?:o|iye|do|kar)?|soch(?:o|iye|kar)?|sujha(?:o|iye)?|बना\\p{L}*\\p{M}*|सोच\\p{L}*\\p{M}*|सुझा\\p{L}*\\p{M}*",
].join("|");
/** With these, only "a password" is new. "The password" exists. */
const GIVES = [
  "(?:give|get|make|write|tell|find|pick|choose)(?: me)?|(?:i |we )?(?:need|want)|i['’]d like",
  "gib mir|mach mir|nenn mir|ich brauche|ich möchte|donne[- ]moi|fais[- ]moi|il me faut|j['’]ai besoin d['’e]",
  "dame|hazme|necesito|quiero|me d[êáeai]|faça|preciso de|quero|dammi|fammi|mi serve|voglio",
].join("|");
const A = [
  "an?|some|another|\\d+|two|three|four|five|ten|new|strong|secure|random|good",
  "eine?n?|neues|sicheres|starkes|une?|nouveau|una?|uno|otr[ao]|nuev[ao]|uma?|outr[ao]|nov[ao]|un['’]|altr[ao]|nuov[ao]",
].join("|");

const SPACED_RE = new RegExp(
  `(?<![\\p{L}\\p{M}])(?:(?:${MAKES})(?![\\p{L}\\p{M}])|(?:${GIVES}) ?(?:${A})(?![\\p{L}\\p{M}]))`,
  "iu",
);
const UNSPACED_RE =
  /考え|作って|作成|生成|提案|決めて|想(?:一|个|個|出)|编一|編一|创建|創建|设计|設計|推荐|推薦|来一?个|來一?個/u;
/** "Make it longer", "another one" */
const FOLLOW_UP_WORDS_MAX = 7;

/** `earlier` are the words of the questions before, oldest first. */
export function asksForNewSecret(words: string, earlier: readonly string[] = []): boolean {
  const namesSecret = words.search(SECRET_NAME_RE) !== -1;
  if (namesSecret) {
    return words
      .split(/[.!?。！？]\s*/u)
      .some((sentence) => SPACED_RE.test(sentence) || UNSPACED_RE.test(sentence));
  }
  const before = earlier.at(-1);
  return (
    before !== undefined &&
    words.split(/\s+/u).length <= FOLLOW_UP_WORDS_MAX &&
    asksForNewSecret(before, earlier.slice(0, -1))
  );
}

/** What everybody tries first, and what devices come with. */
export const isFirstGuess = (value: string): boolean =>
  /^(?:(\d)\1{3,7}|0?1234(?:5(?:6(?:7(?:89?0?)?)?)?)?|(?:admin|password|passw0rd|guest|user|root|default|changeme|letmein|welcome|qwerty|abc|test)(?:1|123)?)$/iu.test(
    value,
  );
