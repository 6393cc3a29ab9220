/**
 * NAME     vault-notices: tells the user, once, what became of data that did not open
 * PURPOSE  a calm line after the start, with the one step that helps beside it
 * SCOPE    _tellVaultKept, as soon as the user can read it; the answers "vault-…" of its cards
 * NOTES    an offer needs both of its answers: where no card can stand, the row in Settings makes it
 */
import { platform } from "#main/platform/index.ts";
import {
  type KeptForm,
  type KeptPlatform,
  keptWord,
} from "#main/services/vault-recovery/kept-words.ts";
import { chooseBack, markTold, notNow, untold } from "#main/services/vault-recovery/kept-vault.ts";
import type { Core } from "../core/contract.ts";

const CARD_MS = 30_000;

type Deps = Pick<
  Core,
  "account" | "cards" | "window" | "keptVault" | "state" | "dataFolder" | "clock" | "shell"
>;

/**
 * Answers the line that is left for a notice; null when a card has said it, or there is nothing to say. Not `alone`: a
 * notice follows, which would take the card's place.
 */
export function _tellVaultKept(core: Deps, { alone = true } = {}): KeptForm | null {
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
  cards.onCardAnswer(Object.keys(buttons), ({ id }) => answered(core, id));
  return cards.card({
    icon: "info.circle",
    kind: "info",
    text: keptWord(text, keptPlatform()),
    actions: Object.entries(buttons).map(([id, label]) => ({
      id,
      label: keptWord(label, keptPlatform()),
    })),
    timeoutMs: CARD_MS,
  });
}

function answered(core: Deps, id: string): void {
  const { keptVault, dataFolder, clock } = core;
  if (id === "vault-sign-in") return core.window.present("account");
  if (!keptVault.offer) return;
  const name = keptVault.offer;
  keptVault.offer = null;
  if (id === "vault-not-now") notNow(dataFolder, name, clock.now());
  else if (chooseBack(dataFolder, name)) restartApp(core);
}

/** Whose words to take. */
export function keptPlatform(): KeptPlatform {
  return platform().id === "windows" ? "windows" : "mac";
}

/** What was chosen comes back while the app starts. */
export function restartApp({ shell }: Pick<Core, "shell">): void {
  shell.app.relaunch();
  shell.app.quit();
}
