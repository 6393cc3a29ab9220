/**
 * NAME     wire-network: whom the app talks to, and which of the user's files its pages may name
 * PURPOSE  no browsing session, however it came about, keeps the shell's permissive defaults
 * SCOPE    services.issuedPaths; sessions with needs of their own are hardened again by whoever makes them
 */
import { envHatch } from "#main/app/env-hatch.ts";
import { detectCorporateProxy, warnCorporateProxy } from "#main/services/reliability/index.ts";
import { installCertificatePinning } from "#main/services/security/certificate-errors.ts";
import { hardenSession } from "#main/services/security/harden-session.ts";
import { registerFilesIpc } from "#main/services/security/ipc/files.ts";
import { createIssuedPaths, type IssuedPaths } from "#main/services/security/issued-paths.ts";
import type { Root } from "../root.ts";
import type {} from "../settings/wire.ts"; // names services.settings and panicLog

declare module "../state.ts" {
  interface Services {
    /** What the user picked or dropped; a page may have nothing else read. */
    issuedPaths: IssuedPaths;
  }
}

/** The Edit Studio's window lives in it, in memory; its media come by the app's own scheme. */
export const STUDIO_PARTITION = "studio-media";

/** Kinds of proxy that the user has heard of in this run. */
const warned = new Set<string>();

export function onLoad(root: Root): void {
  const { app } = root.shell;
  installCertificatePinning(app);
  app.on("login", (_event, _page, _request, authInfo) => noteProxy(root, authInfo));
  // an updater or an embedded page may open one that nobody here made
  app.on("session-created", (session) => hardenSession(session));
}

export function onReady({ channels, clock, fromTrustedFrame, services, shell }: Root): void {
  if (envHatch("OTTERVALE_VIDEO_EDITING") === "1") {
    hardenSession(shell.session.fromPartition(STUDIO_PARTITION), { network: "none" });
  }
  const issuedPaths = createIssuedPaths({ now: () => clock.now() });
  services.issuedPaths = issuedPaths;
  registerFilesIpc({ channels, fromTrustedFrame, issuedPaths });
}

/** A proxy asks who the user is. It gets no answer; the user learns once why some things may not work here. */
function noteProxy({ services, send }: Root, authInfo: { scheme: string }): void {
  warnCorporateProxy(detectCorporateProxy(authInfo, services.settings?.getSettings()), {
    sendNotice: (message) => send("notice", { message, kind: "warning" }),
    telemetry: {
      breadcrumb: (category, message, data) =>
        services.panicLog?.(`reliability.${category}: ${message} ${JSON.stringify(data)}`),
    },
    state: { warned },
  });
}
