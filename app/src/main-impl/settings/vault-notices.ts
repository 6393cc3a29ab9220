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
import type { Root } from "../root.ts";
import type {} from "../overlay/cards.ts";
import type {} from "../window/window-surface.ts";
import type {} from "../account/wire.ts";
import type {} from "./wire.ts";

const CARD_MS = 30_000;

type Parts = Pick<Root, "services" | "state" | "dataFolder" | "clock" | "shell">;

/**
 * Answers the line that is left for a notice; null when a card has said it, or there is nothing to say. Not `alone`: a
 * notice follows, which would take the card's place.
 */
export function _tellVaultKept(root: Parts, { alone = true } = {}): KeptForm | null {
  const { services, dataFolder } = root;
  const name = untold(dataFolder);
  if (name) {
    markTold(dataFolder, name);
    if (services.auth?.status().signedIn) return "app.vault-kept-signed-in";
    const signIn = { "vault-sign-in": "app.vault-kept-sign-in" } as const;
    return alone && showsCard(root, "app.vault-kept", signIn) ? null : "app.vault-kept";
  }
  if (services.keptVault?.back) return "app.vault-back";
  if (services.keptVault?.offer) {
    showsCard(root, "app.vault-offer", {
      "vault-bring-back": "app.vault-offer-bring",
      "vault-not-now": "app.vault-offer-not-now",
    });
  }
  return null;
}

function showsCard(root: Parts, text: KeptForm, buttons: Record<string, KeptForm>): boolean {
  const { cards } = root.services;
  if (!root.state.notchMode || !cards) return false;
  cards.onCardAnswer(Object.keys(buttons), ({ id }) => answered(root, id));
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

function answered(root: Parts, id: string): void {
  const { services, dataFolder, clock } = root;
  if (id === "vault-sign-in") return services.windowSurface?.present("account");
  const { keptVault } = services;
  if (!keptVault?.offer) return;
  const name = keptVault.offer;
  keptVault.offer = null;
  if (id === "vault-not-now") notNow(dataFolder, name, clock.now());
  else if (chooseBack(dataFolder, name)) restartApp(root);
}

/** Whose words to take. */
export function keptPlatform(): KeptPlatform {
  return platform().id === "windows" ? "windows" : "mac";
}

/** What was chosen comes back while the app starts. */
export function restartApp({ shell }: Pick<Root, "shell">): void {
  shell.app.relaunch();
  shell.app.quit();
}
