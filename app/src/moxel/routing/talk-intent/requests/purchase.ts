/**
 * NAME     purchase: the words that an ask to buy something runs as
 * PURPOSE  The agent finds the product and stops at its page; the user does the buying.
 * SCOPE    taskWordsFor
 */
import { lowerCased, type Transcript, withoutWake } from "../normalize.ts";
import { LEAD, POLITE, WANT } from "#main/shared/said-words/openers.ts";
import { DO_VERB } from "./acts.ts";
import { anyOf, singleSpaced, someWords } from "#main/shared/patterns.ts";

/** "Order these by date" sorts. */
const NOT_SORTING = `(?! of | ${someWords(0, 5)}(?:alphabetically|chronologically|(?:by (?:date|name|size|price|length)|from [^ ]+ to)))
  (?! ${someWords(0, 2)}(?:slides?|tabs|rows|columns|list|playlist|names|files|photos|pages|layers|sections|paragraphs|steps|songs|tasks|chapters|questions|bookmarks|icons|apps)(?: |$))`;
/** "Order cancel karo", "order status": the order was placed before. */
const NOT_PLACED = `(?! (?:cancel|track(?! pants| suit)|return|wapa?s|vapa?s|status|history|details?|summary|page|form|confirmation|number|for|from|up|place|nahin?|mat|na)(?: |$))`;
const BUY_VERB = anyOf`buy|purchase(?! order)|(?:re-?)?order${NOT_SORTING}${NOT_PLACED}|(?:would|do) you mind (?:buying|ordering)`;
const BUY_ASK_RE = new RegExp(`^(?:(?:${LEAD}|${POLITE}|${WANT}|go|go and) ){0,8}${BUY_VERB} (.+)`);

/** A search for these words would find nothing: they mean something on the screen, a ride, or a second act. */
const NO_SEARCH_RE = new RegExp(
  anyOf`^(?:it|this|that|these|those|them|now|something|anything|some$|more$)(?: |$)|^(?:[^ ]+ of )(?:these|those|them)(?: |$)
  |^(?:the |another )(?:first|second|third|last|next|other|cheapest|same|top)?(?: ?(?:one|again))?$
  |^the (?:[^ ]+ ){0,3}ones?(?: |$)|^the same(?: |$)|^both(?: |$)
  |^an? (?:uber(?! eats)|cab|taxi|ride|lyft|ola|refund|replacement(?! [^ ]+)|replacement for (?:it|this|that))(?: |$)| (?:and|then) ${DO_VERB} `,
);

/** Null when the words ask to buy nothing, or nothing that a search could find. */
export function taskWordsFor(transcript?: Transcript): string | null {
  // Not `normalize`: a site's address keeps its dots, and a product's name its hyphens.
  const kept = lowerCased(transcript).replace(/[^a-z0-9'.\s-]|\.(?![a-z0-9])/g, " ");
  const bought = BUY_ASK_RE.exec(withoutWake(singleSpaced(kept)))?.[1]
    ?.replace(
      /^(?:me|us)(?: |$)|^kar(?:o|na|wa)? (?:(?:do|dena|dijiye|hai) )?| kar(?:o|na| do| dena| dijiye)$/g,
      "",
    )
    .replace(/(?:^| )(?:for me please|for me|please)$/, "");
  return bought && !NO_SEARCH_RE.test(bought)
    ? `Look for ${bought} and open the best match’s product page`
    : null;
}
