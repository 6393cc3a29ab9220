/**
 * NAME     wire-network: restricts what pages may reach on the network and on disk
 * PURPOSE  No browsing session keeps the shell's permissive defaults, however it was created.
 * SCOPE    wireNetwork, part of Core. Code that creates a session with special needs hardens it again.
 */
import { envHatch } from "#main/app/env-hatch.ts";
import { detectCorporateProxy, warnCorporateProxy } from "#main/services/reliability/index.ts";
import { hardenSession } from "#main/services/security/harden-session.ts";
import { registerFilesIpc } from "#main/services/security/ipc/files.ts";
import { createIssuedPaths, type IssuedPaths } from "#main/services/security/issued-paths.ts";
import { followSystemProxy } from "#main/services/security/system-proxy.ts";
import type { RootWith } from "../core/contract.ts";

/** The in-memory session of the Edit Studio's window. Its media load through the app's own scheme. */
export const STUDIO_PARTITION = "studio-media";

export function wireNetwork(root: RootWith<"settings" | "screen">): IssuedPaths {
  const { channels, clock, fromTrustedFrame, shell } = root;
  warnOfProxies(root);
  followSystemProxy(shell);
  hardenSession(shell.session.defaultSession, {
    request: ["media", "display-capture"],
    check: ["media"],
    displayMedia: root.screen.answerCapture,
  });
  if (envHatch("OTTERVALE_VIDEO_EDITING") === "1") {
    hardenSession(shell.session.fromPartition(STUDIO_PARTITION), { network: "none" });
  }
  const issuedPaths = createIssuedPaths({ now: () => clock.now() });
  registerFilesIpc({ channels, fromTrustedFrame, issuedPaths });
  return issuedPaths;
}

/** Never gives a proxy credentials. Tells the user once for each kind of proxy why some features may not work. */
export function warnOfProxies({ shell, settings, send, panicLog }: RootWith<"settings">): void {
  const warned = new Set<string>();
  shell.app.on("login", function onLoginRequest(_event, _page, _request, authInfo) {
    warnCorporateProxy(detectCorporateProxy(authInfo, settings.getSettings()), {
      sendNotice: (message) => send("notice", { message, kind: "warning" }),
      telemetry: {
        breadcrumb: (category, message, data) =>
          panicLog(`reliability.${category}: ${message} ${JSON.stringify(data)}`),
      },
      state: { warned },
    });
  });
}
