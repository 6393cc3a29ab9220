/**
 * NAME     claim-table: the promises that the product makes, in the words of each surface that states them
 * PURPOSE  Keeps a promise beside the facts it rests on, so that a change to one shows what else must change.
 * SCOPE    CLAIMS and CATEGORIES. Read them through claims.ts.
 */
import { deepFreeze } from "../common/deep-freeze.ts";
import { type WordEntry, type Wording, type WordMode, WORDS } from "./word-table.ts";

export const CATEGORIES = deepFreeze({
  C0: "defaults and other promises",
  C1: "asks before sending, posting or deleting",
  C2: "passwords, codes, cards and payments",
  C3: "stoppable",
  C4: "what is read and what is sent",
  C5: "the recording notice",
  C7: "data and deletion",
  C8: "platform",
});

export interface ClaimForm {
  mac: Wording;
  windows: Wording;
  mode: WordMode;
  places: readonly string[];
}

export interface Claim {
  category: keyof typeof CATEGORIES;
  /** What must stay true of the product for the words to hold. */
  facts: readonly string[];
  forms: Readonly<Record<string, ClaimForm>>;
  values?: Readonly<Record<string, number | string>>;
}

/** Builds a form whose two wordings differ at most in {computer}: "Mac" or "PC". */
function form(place: string, mode: WordMode, text: string): ClaimForm {
  return {
    mac: text.replaceAll("{computer}", "Mac"),
    windows: text.replaceAll("{computer}", "PC"),
    mode,
    places: [place],
  };
}

const kept = (text: string) => form("app/src/services/vault-recovery", "read", text);
const markup = (text: string) => form("app/renderer/index.html", "check", text);
const sameAs = ({ mac = null, windows = null, mode, places }: WordEntry): ClaimForm => ({
  mac,
  windows,
  mode,
  places,
});

export const CLAIMS = deepFreeze({
  "vault-kept": {
    category: "C7",
    facts: ["Data that cannot be opened is moved to a dated folder and never deleted."],
    forms: {
      "app.vault-kept": kept(
        "This {computer} could no longer open your saved data, so it was set aside, safe and whole. Sign in to go on.",
      ),
      "app.vault-kept-signed-in": kept(
        "This {computer} could no longer open your saved data, so it was set aside, safe and whole. You can go on as usual.",
      ),
      "app.vault-kept-sign-in": kept("Sign in"),
      "app.vault-back": kept("Your earlier data is back."),
      "app.vault-offer": kept("Your earlier data opens again on this {computer}. Bring it back?"),
      "app.vault-offer-bring": kept("Bring it back"),
      "app.vault-offer-not-now": kept("Not now"),
      "app.vault-unreadable": kept(
        "Your saved sign-ins and secrets can’t be read on this {computer}. They were left as they are.",
      ),
      "app.settings-kept": kept(
        "Your settings file was damaged, so Moxel starts with his usual settings. The old file is kept beside the new one.",
      ),
      "app.settings-unreadable": kept(
        "Your settings can’t be read right now. They were left as they are, and until they open, Moxel goes carefully and keeps no changes.",
      ),
      "app.settings-unsaved": kept(
        "That change couldn’t be saved. Your settings are as they were before.",
      ),
      "app.profile-kept": kept(
        "Your profile on this {computer} was damaged, so it starts empty. The old file is kept beside the new one.",
      ),
      "settings.vault-kept-title": kept("Kept data"),
      "settings.vault-kept-line": kept("Set aside on {date}"),
      "settings.vault-kept-button": kept("Bring back…"),
      "settings.vault-kept-about": kept(
        "Your earlier sign-ins, notes and projects lie in a folder of their own on this {computer}. Bringing them back restarts Moxel and sets aside what you use now.",
      ),
    },
  },
  "delete-account": {
    category: "C7",
    facts: ["Deleting an account ends all of its sessions at the gateway."],
    values: { erasedWithinDays: 30 },
    forms: {
      "app.card-mac": {
        mac: "You’re signed out on every Mac.",
        windows: "You’re signed out everywhere, including this PC.",
        mode: "read",
        places: ["app/src/services/auth/account-delete"],
      },
    },
  },
  "dictionary-sent": {
    category: "C4",
    facts: ["Learned words are stored locally and sent as key terms with dictated audio."],
    forms: {
      "app.dictionary-hint": markup(
        "Kept on this {computer}, and sent with your dictation so they’re spelled right",
      ),
    },
  },
  "starts-at-once": {
    category: "C1",
    facts: ["The safety gates rate every step of a task, whichever way the task was started."],
    forms: {
      "app.start-tip": markup(
        "A task you ask for starts right away. Moxel still checks with you before he sends or deletes anything you didn’t ask for, and you can stop him at any time.",
      ),
    },
  },
  "accessibility-use": {
    category: "C4",
    facts: [
      "The grant serves the input tap, reading controls, text insertion and the agent's input.",
    ],
    forms: {
      "app.permission-row": sameAs(WORDS["permission.accessibility"]),
      "app.permission-about": sameAs(WORDS["permission.accessibility-about"]),
      "app.first-run-permission-about": sameAs(WORDS["permission.accessibility-about-first-run"]),
    },
  },
} satisfies Record<string, Claim>);
