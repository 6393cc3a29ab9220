/**
 * NAME     price: what an edit costs, in credits
 * NOTES    The engine counts in agent messages. Hearing the recording is priced apart, by the second.
 */
import { listenCredits } from "#main/services/gateway/vocabulary.ts";
import { isNumber } from "#main/shared/values.ts";
import { creditsFor } from "#page/lib/common/credits.ts";

const number = (value: number): string => value.toLocaleString("en-US");
const credits = (value: number, added = ""): string =>
  `${number(value)} ${added}${value === 1 ? "credit" : "credits"}`;

/** "6 more credits" */
export function amountText(messages: number): string {
  return credits(creditsFor(messages), "more ");
}

export interface Price {
  /** What the yes approves, in agent messages. */
  credits?: unknown;
  engine?: unknown;
  /** The estimate. */
  about?: unknown;
  listenS?: unknown;
}

interface Said {
  /** The words after "about", or null when no amount is known. */
  amount: string | null;
  isFree: boolean;
  isDev: boolean;
}

function priced({ credits: approved, engine, about, listenS }: Price): Said {
  const isDev = engine === "dev";
  const whole = (value: unknown) => (isNumber(value) && value >= 0 ? Math.ceil(value) : null);
  const most = whole(approved);
  const estimate = whole(about);
  const expected = most !== null && estimate !== null && estimate < most ? estimate : null;
  if (most === null) return { amount: null, isFree: false, isDev };
  if (isDev) return { amount: credits(creditsFor(expected ?? most)), isFree: false, isDev };

  const heard = isNumber(listenS) ? listenCredits(listenS) : 0;
  const total = (messages: number) => creditsFor(messages) + heard;
  if (most === 0) return { amount: credits(heard), isFree: heard === 0, isDev };
  if (!expected) return { amount: credits(total(most)), isFree: false, isDev };
  const range = `${credits(total(expected))}, ${number(total(most))} at most`;
  return { amount: range, isFree: false, isDev };
}

/** "about 73 credits, 169 at most" */
export function priceText(
  approved: unknown,
  engine?: unknown,
  about?: unknown,
  listenS?: unknown,
): string {
  const { amount, isFree, isDev } = priced({ credits: approved, engine, about, listenS });
  if (isDev) return `${amount ? `about ${amount}` : "credits"} (development build, no charge)`;
  if (!amount) return "credits unknown";
  return isFree ? "no credits" : `about ${amount}`;
}

/** The cost row of a card. */
export function costText(price: Price): string {
  const { amount, isFree, isDev } = priced(price);
  if (isDev && !amount) return "Cost: no charge (development build)";
  if (isDev) return `Cost: about ${amount} (development build, no charge)`;
  if (!amount) return "Cost: I can’t say how many credits yet";
  return isFree ? "Cost: no credits" : `Cost: about ${amount}`;
}
