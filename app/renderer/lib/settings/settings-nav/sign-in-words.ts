/**
 * NAME     sign-in-words: the texts of a failed sign-in and of first run's account step
 * PURPOSE  The Account page and first run word each failure alike and offer the same way on.
 * SCOPE    Pure, except for signInLine, which writes to the element it is handed.
 */
import { PRIVACY_CONTACT, SUPPORT_CONTACT } from "../../words/contacts.ts";

export const BROWSER_FALLBACK_LABEL = "Continue in your browser";
export const UPDATE_FALLBACK_LABEL = "Update Ottervale";

type Code = string | null | undefined;

const TIMED_OUT = "Sign-in timed out. Try again.";
const UNAVAILABLE = "Sign-in isn’t available right now. Try again in a moment.";
const ERROR_TEXTS = new Map<Code, string>([
  ["sign_in_cancelled", ""],
  ["cancelled", ""],
  ["sign_in_timeout", TIMED_OUT],
  ["timeout", TIMED_OUT],
  ["invalid_email", "Check the email address and try again."],
  ["invalid_code", "That code is not right, or it expired. Ask for a new one."],
  ["too_many_attempts", "Too many tries. Ask for a new code."],
  ["rate_limited", "Too many codes right now. Wait a minute, or continue in your browser."],
  ["service_unavailable", UNAVAILABLE],
  ["network_error", UNAVAILABLE],
  ["client_update_required", "Update Ottervale to sign in."],
  ["session_unsaved", "Your sign-in couldn’t be saved. Make room on the disk, then try again."],
  ["region_unavailable", "Ottervale isn’t available in your country yet."],
  ["account_suspended", `This account is suspended. Write to ${SUPPORT_CONTACT}.`],
  ["account_closed", `This account is being deleted. Write to ${PRIVACY_CONTACT} to keep it.`],
]);

/** Returns "" for a cancelled sign-in. */
export function signInErrorText(code?: Code): string {
  return ERROR_TEXTS.get(code) ?? "Couldn’t sign in. Try again.";
}

/** The limit on e-mailed codes counts all users of the gateway together; a browser sign-in is counted apart. */
export function signInFallback(code?: Code): boolean {
  return code === "rate_limited" || code === "client_update_required";
}

export function signInFallbackLabel(code?: Code): string {
  return code === "client_update_required" ? UPDATE_FALLBACK_LABEL : BROWSER_FALLBACK_LABEL;
}

export function firstRunAnswers() {
  return {
    managedOnly: true,
    provider: "managed",
    providers: [],
    keyField: false,
    required: true,
    title: "Create your account",
    sub: "Every plan needs an account, Free included",
    signedIn: { title: "Your account", sub: "" },
    signInLabel: "Continue with Google",
    emailLabel: "Continue with email",
    show: ["Your Ottervale account", "Every answer runs through your account."],
    agree: {
      lead: "By signing up, I confirm I’m 18 or older and agree to Ottervale’s ",
      terms: "Terms of Service",
      between: " and ",
      privacy: "Privacy Policy",
      end: ".",
    },
    updates: { label: "Update emails", line: "What’s new in each update." },
  } as const;
}

/** Keeps a failure in the row's own line. A browser sign-in fails while the user is away, so a fading status would be missed. */
export function signInLine(element: Element | null) {
  const ownText = element?.textContent ?? "";
  let shown = "";
  return {
    get shown() {
      return shown;
    },
    show(code?: Code): boolean {
      const text = signInErrorText(code);
      if (!element || text === "") return false;
      shown = text;
      element.setAttribute("role", "status");
      element.setAttribute("data-tone", "warning");
      element.textContent = text;
      return true;
    },
    clear(): void {
      if (!element || shown === "") return;
      shown = "";
      element.removeAttribute("role");
      element.removeAttribute("data-tone");
      element.textContent = ownText;
    },
  };
}
