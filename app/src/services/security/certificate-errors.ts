/**
 * NAME     certificate-errors: the app's one answer to a bad certificate
 * PURPOSE  none is ever accepted; one on a host of ours means that somebody listens in
 * SCOPE    installCertificatePinning, once at start, for every window and session
 * NOTES    the mark is never logged and never cleared
 */
import type { ShellApp } from "#main/shell/contract.ts";
import { isPinnedHost, parseUrl } from "./egress.ts";

let intercepted = false;

export function installCertificatePinning(app: Pick<ShellApp, "on">): void {
  app.on("certificate-error", (event, _page, address, _error, _certificate, trust) => {
    const url = parseUrl(address);
    if (url && isPinnedHost(url.hostname)) intercepted = true;
    event.preventDefault();
    trust(false);
  });
}

export function interceptionSeen(): boolean {
  return intercepted;
}
