/**
 * NAME     vault-notices: tells the user once what happened to data that did not open
 * PURPOSE  Shows one line after start-up, with the action that helps.
 * SCOPE    tellVaultKept, called when the user can read it; the handlers of its "vault-…" card buttons.
 * NOTES    The offer to restore needs both buttons, so without cards only the row in Settings makes it.
 */
import { wordPlatform } from "#main/platform/word-platform.ts";
import { type KeptForm, keptWord } from "#main/services/vault-recovery/kept-words.ts";
import { chooseBack, markTold, notNow, untold } from "#main/services/vault-recovery/kept-vault.ts";
import type { Core } from "../core/contract.ts";

const CARD_MS = 30_000;
/** The offer then stands on the Account page. */
const NOT_BROUGHT = "Couldn’t bring your earlier data back. Try again in Settings, under Account.";

type Deps = Pick<
  Core,
  | "account"
  | "cards"
  | "window"
  | "keptVault"
  | "state"
  | "dataFolder"
  | "clock"
  | "restart"
  | "send"
>;

/**
 * Returns the line to send as a notice, or null if a card showed it or there is nothing to say. Pass `alone: false`
 * when another notice follows, which would replace the card.
 */
export function tellVaultKept(core: Deps, { alone = true } = {}): KeptForm | null {
  const { account, keptVault, dataFolder } = core;
  const name = untold(dataFolder);
  if (name) {
    markTold(dataFolder, name);
    if (account.auth.status().signedIn) return "app.vault-kept-signed-in";
    const signIn = { "vault-sign-in": "app.vault-kept-sign-in" } as const;
    return alone && showsCard(core, "app.vault-kept", signIn) ? null : "app.vault-kept";
  }
  if (keptVault.back) return "app.vault-back";
  if (keptVault.offer) {
    showsCard(core, "app.vault-offer", {
      "vault-bring-back": "app.vault-offer-bring",
      "vault-not-now": "app.vault-offer-not-now",
    });
  }
  return null;
}

function showsCard(core: Deps, text: KeptForm, buttons: Record<string, KeptForm>): boolean {
  const { cards } = core;
  if (!core.state.notchMode) return false;
  const card = {
    icon: "info.circle",
    kind: "info",
    text: keptWord(text, wordPlatform()),
    actions: Object.entries(buttons).map(([id, label]) => ({
      id,
      label: keptWord(label, wordPlatform()),
    })),
    timeoutMs: CARD_MS,
  };
  cards.ask({ owner: "vault", rank: "offer", card }).onAnswered(({ id }) => answered(core, id));
  return true;
}

function answered(core: Deps, id: string): void {
  const { keptVault, dataFolder, clock } = core;
  if (id === "vault-sign-in") return core.window.present("account");
  if (!keptVault.offer) return;
  const name = keptVault.offer;
  keptVault.offer = null;
  if (id === "vault-not-now") notNow(dataFolder, name, clock.now());
  else if (chooseBack(dataFolder, name)) core.restart(); // the chosen vault is restored during the next start-up
  else {
    keptVault.offer = name;
    core.send("notice", { message: NOT_BROUGHT, kind: "warning" });
  }
}
