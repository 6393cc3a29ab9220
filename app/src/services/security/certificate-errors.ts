/**
 * NAME     certificate-errors: the app's one answer to a bad certificate
 * PURPOSE  none is ever accepted; one on a host of ours means that somebody listens in
 * SCOPE    installCertificatePinning, once at start, for every window and session
 * NOTES    the mark is never logged and never cleared
 */
import type { ShellApp } from "#main/shell/contract.ts";
import { parseUrl, PROVIDER_HOSTS } from "./egress.ts";

/** A bad certificate here means interception, not a badly kept server. */
const CERT_PINS: ReadonlySet<string> = new Set(PROVIDER_HOSTS);

let intercepted = false;

export function installCertificatePinning(appInstance: Pick<ShellApp, "on">): void {
  appInstance.on("certificate-error", (event, _page, address, _error, _certificate, trust) => {
    const url = parseUrl(address);
    if (url && CERT_PINS.has(url.hostname)) intercepted = true;
    event.preventDefault();
    trust(false);
  });
}

export function interceptionSeen(): boolean {
  return intercepted;
}
