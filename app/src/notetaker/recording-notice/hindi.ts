/**
 * NAME     hindi: reads one clause of a Hindi answer to the consent card
 * PURPOSE  "Band karo" ends the recording, "band mat karo" keeps it, and "wo meeting mein nahi hai" says neither.
 * SCOPE    hiPart and hiNamesRec, for spoken.ts
 */
import {
  type Kind,
  keepsGoing,
  naTag,
  saidKey,
  type SaidToken,
} from "#main/shared/said-words/index.ts";

/** What a clause says. `other`: Hindi and English mixed in a way that no rule reads. */
export type HindiReading = "carry" | "yes" | "refuse" | "none" | "other";

const NOT_NOW = new Set(["baad mein", "baad me", "phir kabhi", "kabhi aur"]);
/** "Koi baat nahi" and "koi problem nahi" are a yes. */
const HI_YES_SET = new Set(
  "baat dikkat problem issue tension fark farak takleef pareshani aitraaz harz chinta mushkil"
    .split(" ")
    .map(saidKey),
);
const NEGATIVE = kinds("no", "na", "mat");
const PLAIN_NO = kinds("no", "na", "fill", "time", "this", "post", "person", "rec");
const WISH_OR_ACT = kinds(
  ...(["write", "listen", "consent", "want", "start", "take", "make", "do", "give"] as const),
);
const TO_BE = ["hona", "hone", "honi"];

export function hiPart(tokens: readonly SaidToken[]): HindiReading {
  if (keepsGoing(tokens)) return "carry";
  if (hasKind(tokens, kinds("yes")) || saysYes(tokens)) return "yes";
  const isHindi = isHindiOnly(tokens);
  const pairs = tokens.slice(1).map(({ w }, before) => `${tokens[before]?.w} ${w}`);
  if (pairs.some((pair) => NOT_NOW.has(pair))) return isHindi ? "refuse" : "other";
  if (!isHindi) return "other";
  if (tokens.some(isRefusal)) return "refuse";
  if (!hasKind(tokens, kinds("no"))) return "none";
  if (tokens.every(({ c }) => c !== null && PLAIN_NO.has(c))) return "refuse";
  const isWish = hasKind(tokens, WISH_OR_ACT) || tokens.some(({ w }) => TO_BE.includes(w));
  return isWish ? "refuse" : "none";
}

export function hiNamesRec(tokens: readonly SaidToken[]): boolean {
  return hasKind(tokens, kinds("rec", "write"));
}

export function hasKind(tokens: readonly SaidToken[], among: ReadonlySet<Kind>): boolean {
  return tokens.some(({ c }) => c !== null && among.has(c));
}

function saysYes(tokens: readonly SaidToken[]): boolean {
  return tokens.some(({ w }, at) => {
    const rest = tokens.slice(at + 1);
    if (w === "theek") return !hasKind(rest, NEGATIVE);
    const [thing, ...after] = rest;
    return (
      w === "koi" && !!thing && HI_YES_SET.has(saidKey(thing.w)) && hasKind(after, kinds("no"))
    );
  });
}

function isRefusal({ c, w }: SaidToken, at: number, tokens: readonly SaidToken[]): boolean {
  if (c === "na") return !naTag(tokens, at);
  return c === "stop" || c === "leave" || c === "mat" || ["dont", "later", "mana"].includes(w);
}

/** English words count only where the lexicon knows them. */
function isHindiOnly(tokens: readonly SaidToken[]): boolean {
  return (
    tokens.some(({ hi }) => hi) && tokens.every(({ hi, c, w }) => hi || c !== null || w === "mana")
  );
}

export function kinds(...list: Kind[]): ReadonlySet<Kind> {
  return new Set(list);
}
