/**
 * NAME     words: the texts of the Delete account cards
 * PURPOSE  Each card says what is happening, or what failed and what to do next.
 * SCOPE    cardText, CARD_IDS, DELETING, RESULT_CARDS.
 */
import { Claims } from "#page/lib/words/claims.ts";
import { PRIVACY_CONTACT } from "#page/lib/words/contacts.ts";
import type { Verdict } from "./verdict.ts";

export const CARD_IDS = { keep: "acct-delete-keep", confirm: "acct-delete-confirm" } as const;
export const DELETING = "Deleting your account…";

export function cardText(platform: "mac" | "windows"): string {
  return [
    "Delete your account?",
    "This deletes your Ottervale account for good.",
    `• ${Claims.claim("delete-account", "app.card-mac", platform)}`,
    "• You can’t undo this.",
  ].join("\n");
}

const BY_MAIL = `Write to ${PRIVACY_CONTACT} and we’ll do it within 30 days.`;

export const RESULT_CARDS: Readonly<Record<Exclude<Verdict, "retry">, string>> = {
  done: "Done. Ottervale restarts now.\nThe rest of your account is erased within 30 days.",
  "sign-in": "Nothing was deleted\nSign in again, then delete your account.",
  paused: `Deleting in the app isn’t open yet\n${BY_MAIL}`,
  wait: "Too many tries just now\nNothing was deleted. Try again in a few minutes.",
  support: `This account can’t be deleted here\n${BY_MAIL}`,
  failed: `Couldn’t delete your account\nTry again in a few minutes, or write to ${PRIVACY_CONTACT}.`,
};
