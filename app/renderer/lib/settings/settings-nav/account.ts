/**
 * NAME     account: how the Settings window names and orders the account
 * PURPOSE  The sidebar's footer, the account menu and the Account page agree on who is signed in.
 * SCOPE    Pure. A missing record counts as empty.
 */
import type { AccountStatus } from "#bridge/types/account.ts";
import type { StoredSettings } from "#bridge/types/settings.ts";

type Auth = Partial<AccountStatus> | null | undefined;
type Profile = Partial<Pick<StoredSettings, "account" | "userName">> | null | undefined;

export type AccountMenuItem =
  | { separator: true }
  | { label: string; action: "profile" | "usage" | "sign-in" | "sign-out" };

const NOT_SIGNED_IN = "Not signed in";

export function accountOrder(auth: Auth): ("profile" | "account")[] {
  return auth?.signedIn ? ["profile", "account"] : ["account", "profile"];
}

export function profileName(settings: Profile): string {
  const names = [settings?.account?.firstName, settings?.account?.lastName];
  const fullName = names
    .map((name) => name?.trim())
    .filter(Boolean)
    .join(" ");
  return fullName || (settings?.userName?.trim() ?? "");
}

export function footerName(settings: Profile, auth: Auth): string {
  return profileName(settings) || (auth?.signedIn ? auth.email || "Signed in" : NOT_SIGNED_IN);
}

export function footerLabel(name: string): string {
  return name ? `${name}, account menu` : "account menu";
}

/** Null when signed out. A page is told an account's address but never its id. */
export function identityOf(auth: Auth): string | null {
  return auth?.signedIn ? (auth.email ?? "") : null;
}

export function identityChanged(previous: string | null | undefined, auth: Auth): boolean {
  return identityOf(auth) !== previous;
}

/** An e-mail address is one word, so it gives one letter. */
export function initials(name: unknown): string {
  if (typeof name !== "string" || name === NOT_SIGNED_IN) return "";
  const letters = name
    .trim()
    .split(/\s+/)
    .map(([first = ""]) => first.toUpperCase());
  return letters.filter((_, index) => index === 0 || index === letters.length - 1).join("");
}

/** The letters of the profile's photo tile. */
export function profileInitials(account: StoredSettings["account"], displayName: string): string {
  const { firstName = "", lastName = "", email = "" } = account;
  const first = ([letter = ""]: string) => letter.toUpperCase();
  const words = displayName.trim().split(/\s+/).slice(0, 2);
  return (
    [firstName.trim(), lastName.trim()].map(first).join("") ||
    words.map(first).join("") ||
    first(email.trim())
  );
}

export function accountMenuItems(auth: Auth): AccountMenuItem[] {
  const pages: AccountMenuItem[] = [
    { label: "Account", action: "profile" },
    { label: "Usage & plan", action: "usage" },
  ];
  if (!auth) return pages;
  return [
    ...pages,
    { separator: true },
    auth.signedIn
      ? { label: "Sign Out", action: "sign-out" }
      : { label: "Sign In…", action: "sign-in" },
  ];
}
