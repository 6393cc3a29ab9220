/**
 * NAME     folder-name: how well a folder's name answers the name that the user said
 * PURPOSE  "q three reports" is the folder "Q3_Reports", and "tax twenty twenty five" is "Tax 2025".
 * SCOPE    nameScore, numbers. Pure.
 */

/** Words of a spoken name that are not part of it. */
const FILLER = new Set(
  "the a an my our your folder folders directory called named please".split(" "),
);
const UNITS = (
  "zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen " +
  "eighteen nineteen"
).split(" ");
const TENS = "twenty thirty forty fifty sixty seventy eighty ninety".split(" ");

/** 3: the same name. 2: each word begins a word of the name. 1: the same letters, spaced otherwise. 0: another name. */
export function nameScore(said: string, name: string): 0 | 1 | 2 | 3 {
  const wanted = words(said).filter((word) => word && !FILLER.has(word));
  const own = words(name);
  if (wanted.length === 0 || own.length === 0) return 0;
  if (own.join(" ") === wanted.join(" ")) return 3;
  if (wanted.every((word) => own.some((it) => it.startsWith(word)))) return 2;
  return own.join("").includes(wanted.join("")) ? 1 : 0;
}

/** Writes spoken numbers as digits, and years as people say them. */
export function numbers(text: string): string {
  const written: (string | number)[] = [];
  let pending: number[] = [];
  const flush = (): void => {
    for (let at = 0; at < pending.length; at += 1) {
      const [value = 0, next = 0] = [pending[at], pending[at + 1]];
      const isYear = (value === 19 || value === 20) && next >= 10 && next <= 99;
      written.push(isYear ? value * 100 + next : value);
      if (isYear) at += 1;
    }
    pending = [];
  };
  const said = text.split(" ");
  for (let at = 0; at < said.length; at += 1) {
    const word = said[at] ?? "";
    const tens = (TENS.indexOf(word) + 2) * 10;
    const unit = UNITS.indexOf(tens > 10 ? (said[at + 1] ?? "") : word);
    if (tens > 10) {
      const isOneNumber = unit >= 1 && unit <= 9;
      pending.push(isOneNumber ? tens + unit : tens);
      if (isOneNumber) at += 1;
    } else if (unit >= 0) pending.push(unit);
    else {
      flush();
      written.push(word);
    }
  }
  flush();
  return written.join(" ");
}

function words(text: string): string[] {
  const plain = text
    .normalize("NFKD")
    .replace(/[\u0300-\u036f'’]/g, "")
    .normalize("NFC")
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, " ")
    .trim();
  return plain ? numbers(plain).split(" ") : [];
}
