/**
 * NAME     certificate-errors: rejects every invalid certificate
 * PURPOSE  An invalid certificate on one of our hosts is also recorded as interception.
 * SCOPE    installCertificatePinning, once at start, for every window and session.
 * NOTES    The interception mark is never logged or cleared.
 */
import type { ShellApp } from "#main/shell/contract.ts";
import { parseUrl, PROVIDER_HOSTS } from "./egress.ts";

/** An invalid certificate on these hosts means interception, not a misconfigured server. */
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
