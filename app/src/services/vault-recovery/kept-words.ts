/**
 * NAME     kept-words: the texts shown when saved data is set aside or restored
 * PURPOSE  Each says what happened, that nothing is lost and what to do.
 * SCOPE    keptWord, for the launch notices and the Settings row.
 */
import type { CLAIMS } from "#page/lib/words/claim-table.ts";
import { Claims } from "#page/lib/words/claims.ts";

export type KeptForm = keyof (typeof CLAIMS)["vault-kept"]["forms"];
export type KeptPlatform = "mac" | "windows";
/** Looks up a text. Returns no text for an unknown form. */
export type KeptWords = (form: KeptForm, platform: KeptPlatform) => unknown;

export function keptWord(form: KeptForm, platform: KeptPlatform): string {
  return Claims.claim("vault-kept", form, platform) || "";
}
