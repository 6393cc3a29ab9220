/**
 * NAME     wire-network: whom the app talks to, and which of the user's files its pages may name
 * PURPOSE  no browsing session, however it came about, keeps the shell's permissive defaults
 * SCOPE    services.issuedPaths; sessions with needs of their own are hardened again by whoever makes them
 */
import { installCertificatePinning } from "#main/services/security/certificate-errors.ts";
import { hardenSession } from "#main/services/security/harden-session.ts";
import { registerFilesIpc } from "#main/services/security/ipc/files.ts";
import { createIssuedPaths, type IssuedPaths } from "#main/services/security/issued-paths.ts";
import type { Root } from "./root.ts";

declare module "./state.ts" {
  interface Services {
    /** What the user picked or dropped; a page may have nothing else read. */
    issuedPaths: IssuedPaths;
  }
}

export function onLoad({ shell: { app } }: Root): void {
  installCertificatePinning(app);
  // an updater or an embedded page may open one that nobody here made
  app.on("session-created", (session) => hardenSession(session));
}

export function onReady({ channels, clock, fromTrustedFrame, services }: Root): void {
  const issuedPaths = createIssuedPaths({ now: () => clock.now() });
  services.issuedPaths = issuedPaths;
  registerFilesIpc({ channels, fromTrustedFrame, issuedPaths });
}
