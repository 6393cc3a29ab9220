/**
 * NAME     index: the composition root
 * PURPOSE  starts the app: its identity, then every domain, then what the user sees
 * SCOPE    boot(shell), called by the entry and by the development shell
 * NOTES    To add a domain, write `<feature>/wire.ts` and list it in wires.ts:
 *
 *            declare module "../state.ts" {
 *              interface Services { notes: NotesStore }       // what other domains may ask for
 *            }
 *            export function onReady(root: Root): void {      // or onLoad, onWindow, onHome: see wires.ts
 *              const notes = createNotes({ folder: root.dataFolder });
 *              root.services.notes = notes;
 *              registerNotesIpc({ channels: root.channels, fromTrustedFrame: root.fromTrustedFrame, notes });
 *              root.onQuit("stores", () => notes.close());
 *            }
 */
import { installWebRtcPolicy } from "#main/app/webrtc-policy.ts";
import { hardenSession } from "#main/services/security/harden-session.ts";
import { startedByLoginAgent } from "#main/shared/login-agent.ts";
import type { Shell } from "#main/shell/contract.ts";
import { settleIdentity } from "./core/identity.ts";
import { buildMainWindow, firstShow } from "./window/main-window.ts";
import { createRoot, type Root } from "./root.ts";
import { loadWires, type Wires } from "./wires.ts";

export interface Booted {
  root: Root;
  /** Start-up has shown the user what it should. */
  home: Promise<void>;
}

/**
 * Answers as soon as all is done that the shell wants done before it is ready: an entry that waited for more would keep
 * the shell from ever getting there. Null when the app runs already; that one reopens.
 */
export async function boot(shell: Shell): Promise<Booted | null> {
  const { app } = shell;
  const identity = settleIdentity(app);
  if (!app.requestSingleInstanceLock({ unasked: startedByLoginAgent() })) {
    app.exit(0);
    return null;
  }
  installWebRtcPolicy(app, (error) => console.error("[webrtc] a page was closed:", error));
  const root = createRoot(shell, identity);
  const wires = await loadWires(root.clock);
  await wires.run("onLoad", root);
  return { root, home: start(root, wires) };
}

async function start(root: Root, wires: Wires): Promise<void> {
  const { shell, services } = root;
  await shell.app.whenReady();
  root.tick.start();
  hardenSession(shell.session.defaultSession, {
    request: ["media", "display-capture"],
    check: ["media"],
    displayMedia: (request, answer) =>
      services.answerCapture ? services.answerCapture(request, answer) : answer(null),
  });
  await wires.run("onReady", root);
  buildMainWindow(root);
  await wires.run("onWindow", root);
  await firstShow(root);
  root.state.settled = true;
  await wires.run("onHome", root);
}
