/**
 * NAME     kept: the Settings row for data that was set aside
 * PURPOSE  The user decides when to restore it, and confirms once.
 * SCOPE    registerKeptIpc, called once by the composition root.
 */
import type { KeptBringAnswer, KeptNotNowAnswer, KeptRow } from "#bridge/types/settings.ts";
import type { ChannelRegistry, SenderCheck } from "#main/app/channel-registry.ts";
import { attempt } from "#main/shared/errors.ts";
import type { KeptForm, KeptPlatform, KeptWords } from "../kept-words.ts";

export type KeptQuestion = Omit<Extract<KeptRow, { kind: "kept" }>, "kind">;

export interface KeptIpcDeps {
  channels: ChannelRegistry;
  fromTrustedFrame: SenderCheck;
  platform: string;
  words: KeptWords;
  locale?: string;
  /** The set that can be brought back, and when it was set aside. */
  row(): { name: string; at: string | null } | null;
  /** Returns true if the set will be restored at the next start. */
  back(name: string): boolean;
  /** Asks the user. Only `true` confirms. */
  confirm(question: KeptQuestion): Promise<boolean>;
  restart(): void;
  /** The set offered at launch, while the offer is unanswered. */
  offer?(): string | null;
  /** A card can show the offer, so the row does not. */
  cardSurface?(): boolean;
  notNow?(name: string): boolean;
  offerTaken?(): void;
}

export function registerKeptIpc(deps: KeptIpcDeps): void {
  const { channels, fromTrustedFrame } = deps;
  const refused = { ok: false, reason: "refused" } as const;
  channels.handle(
    "vault:kept-row",
    fromTrustedFrame,
    () => offerHere(deps)?.row ?? keptRow(deps)?.row ?? null,
    null,
  );
  channels.handle("vault:kept-bring", fromTrustedFrame, () => bring(deps), refused);
  channels.handle("vault:kept-not-now", fromTrustedFrame, () => notNow(deps), refused);
}

async function bring(deps: KeptIpcDeps): Promise<KeptBringAnswer> {
  const offered = offerHere(deps);
  const kept = offered ? null : keptRow(deps);
  const name = offered?.name ?? kept?.name;
  if (!name) return { ok: false, reason: "none" };
  // Pressing the offer's own button counts as confirmation.
  if (kept && !(await saysYes(deps, kept.row))) return { ok: false, reason: "cancelled" };
  if (!attempt(() => deps.back(name))) return { ok: false, reason: "failed" };
  if (offered) attempt(() => deps.offerTaken?.());
  attempt(() => deps.restart()); // The set is restored at the next start even if this fails.
  return { ok: true };
}

function notNow(deps: KeptIpcDeps): KeptNotNowAnswer {
  const offered = offerHere(deps);
  if (!offered) return { ok: false, reason: "none" };
  const noted = attempt(() => deps.notNow?.(offered.name));
  attempt(() => deps.offerTaken?.());
  return noted === true ? { ok: true } : { ok: false, reason: "failed" };
}

function offerHere(deps: KeptIpcDeps): { name: string; row: KeptRow } | null {
  const name = deps.offer?.();
  if (!name || deps.cardSurface?.()) return null;
  const title = word(deps, "settings.vault-kept-title");
  const line = word(deps, "app.vault-offer");
  const yes = word(deps, "app.vault-offer-bring");
  const no = word(deps, "app.vault-offer-not-now");
  if (!title || !line || !yes || !no) return null;
  return { name, row: { kind: "offer", title, line, bring: yes, notNow: no } };
}

function keptRow(
  deps: KeptIpcDeps,
): { name: string; row: Extract<KeptRow, { kind: "kept" }> } | null {
  const set = deps.row();
  const date = set?.at && longDate(set.at, deps.locale);
  if (!set?.name || !date) return null;
  const title = word(deps, "settings.vault-kept-title");
  const line = word(deps, "settings.vault-kept-line");
  const button = word(deps, "settings.vault-kept-button");
  const about = word(deps, "settings.vault-kept-about");
  if (!title || !line || !button || !about) return null;
  return {
    name: set.name,
    row: { kind: "kept", title, line: line.replaceAll("{date}", () => date), button, about },
  };
}

function word({ words, platform }: KeptIpcDeps, form: KeptForm): string {
  const column: KeptPlatform = platform === "windows" ? "windows" : "mac";
  const text = attempt(() => words(form, column));
  return typeof text === "string" ? text : "";
}

function longDate(at: string, locale: string | undefined): string {
  try {
    const style = { day: "numeric", month: "long", year: "numeric" } as const;
    return new Intl.DateTimeFormat(locale, style).format(new Date(at));
  } catch {
    return "";
  }
}

async function saysYes(
  deps: KeptIpcDeps,
  row: Extract<KeptRow, { kind: "kept" }>,
): Promise<boolean> {
  const { kind: _kind, ...question } = row;
  try {
    return (await deps.confirm(question)) === true;
  } catch {
    return false;
  }
}
