/**
 * NAME     offer-text: the words of the card that offers to take notes
 * PURPOSE  The card names the call by its calendar title and its app, and never shows an app's id.
 * SCOPE    offerText and CALL_OFFER_OWNER; pure
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { displayName } from "../call-apps/index.ts";

export const CALL_OFFER_OWNER = "nt-offer";
const CALL_TITLE_MAX = 80;

export function offerText(call: {
  title: string;
  /** The app's own name. */
  appName: string;
  /** Its name in the report of microphone users. */
  micName: string;
  bundle: string;
}): string {
  const title = shortTitle(call.title);
  const name = displayName(call.appName, call.bundle) || displayName(call.micName, call.bundle);
  const untitled = name ? `You joined a call in ${name}` : "You joined a call";
  const line = [title, title && name].filter(Boolean).join(" · ") || untitled;
  return `Take notes on this call?\n${line}`;
}

function shortTitle(title: string): string {
  const line = title.replace(/[\p{Cc}\s]+/gu, " ").trim();
  return line.length > CALL_TITLE_MAX ? `${cutText(line, CALL_TITLE_MAX - 1).trimEnd()}…` : line;
}
