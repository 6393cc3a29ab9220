/**
 * NAME     operator: builds the Operator over the agent's sessions, the screen and the editors
 */
import { join } from "node:path";
import { findFinalCut } from "#main/editing/fcp/find-final-cut.ts";
import { openSequence } from "#main/editing/operator-flows/premiere-reach.ts";
import {
  createOperatorWiring,
  observedFrom,
  type OperatorWiring,
} from "#main/editing/operator-wiring/index.ts";
import { KNOWN_IDS } from "#main/jobs/editor-app.ts";
import { EDITOR_LABELS } from "#main/jobs/video-options/editors.ts";
import { createFileStore } from "#main/jobs/store/file-store.ts";
import { platform } from "#main/platform/index.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord } from "#main/shared/values.ts";
import { planKey } from "#main/agents/cua/plan-approval/index.ts";
import type { Agent } from "../agent/contract.ts";
import type { Core } from "../core/contract.ts";
import type { Catalogs } from "./catalogs.ts";

const log = createLog("operator");

/**
 * Joins the agent, the screen and the catalogs into one wiring. `offered` links its parts:
 * `sendToMain` sets it, `openApp` adds the app, and the agent reads it through `lanePlan`.
 */
export function createOperator(core: Core, agent: Agent, catalogs: Catalogs): OperatorWiring {
  const { clock, settings, screen, dataFolder } = core;
  const { sessions, helper } = agent;
  const steps = createFileStore(join(dataFolder, "editing", "steps"), {
    secureStore: core.shell.safeStorage,
    now: () => clock.now(),
  });
  /** The plan on the card, which may run as it is and not otherwise. `app`: the editor, once it was opened for it. */
  let offered: { key: string; app: string | null; editor: string } | null = null;
  // Compares the key of task and plan together, so a plan with one changed step, or the same steps
  // under another task, gets null.
  agent.parts.contribute({
    lanePlan: (task, plan) => (offered?.key === planKey(task, plan) ? offered : null),
  });

  // The window that already has a load listener. Without it, every message to the page would add
  // another listener, and one reload would call `pageLoaded` several times.
  let watched: Core["state"]["win"] = null;
  const wiring = createOperatorWiring({
    clock,
    media: { platform: platform() },
    resolveFinish: (request) => catalogs.others.resolveFinish(request),
    agentMode: () => settings.getSettings().cua.enabled === true,
    async caps() {
      const answer = await helper.caps();
      return answer.ok ? { ok: true, caps: answer.caps } : null;
    },
    sessionStatus: (id) => sessions.getSession(id)?.status ?? null,
    vetoSession: (id) => sessions.vetoSession(id),
    store: {
      get: (key) => steps.load(key),
      // A null record means that the entry is removed, not that null is saved.
      set: (key, record) => (record ? steps.save(key, record) : steps.remove(key)),
    },
    audit: (entry) => log.debug("step in an editor:", entry),
    // False tells the wiring that there was no window to show anything in. In that case `offered`
    // stays as it was.
    sendToMain(channel, { offerId, task = "", plan = [], editor = "finalcut" }) {
      const { win } = core.state;
      if (!win || win.isDestroyed()) return false;
      if (win !== watched) win.webContents.on("did-finish-load", () => wiring.pageLoaded());
      watched = win;
      if (channel === "editing:operator-offer") {
        const name = editor === "finalcut" ? "Final Cut" : EDITOR_LABELS[editor];
        // Set before the message goes out, so the plan is known by the time the page can answer.
        // An offer for Final Cut starts as { app: null, editor: "Final Cut" }, and `app` becomes
        // the bundle id once `openApp` has succeeded.
        offered = { key: planKey(task, plan), app: null, editor: name };
        core.send(channel, { offerId, task, plan });
      } else {
        if (offered) offered.app = null; // it may not start any more
        core.send(channel, { offerId });
      }
      return true;
    },
    // Forces a fresh scene, since an older one may show the editor before the last step. The menus
    // are read for Premiere alone, where `openSequence` looks for the open sequence in the same
    // scene.
    async observe({ editor, project }) {
      const scene = await screen.sceneReads.read({
        force: true,
        options: { menus: editor === "premiere" },
      });
      return observedFrom(scene, {
        project,
        ...(editor === "premiere" && { open: openSequence(scene) }),
        listsProjects: editor === "finalcut",
        bundles:
          editor === "finalcut" ? KNOWN_IDS.finalcut : catalogs.others.bundlesOf(editor, scene),
        inputBusy: sessions.inputBusy(),
        keepScene: editor !== "finalcut",
      });
    },
    catalog: (editor) =>
      editor === "finalcut" ? catalogs.liveFinalCut() : catalogs.others.catalog(editor),
    finalCut: (ids) => findFinalCut({ ...(ids && { ids }) }),
    editorApp: (editor) => catalogs.others.app(editor),
    async openApp(bundleId) {
      const answer = await platform().apps.openById(bundleId);
      // Thrown before `offered` is touched, so an app that did not open is never recorded as the
      // plan's app.
      if (!answer.ok) throw new Error(answer.reason);
      if (offered) offered.app = bundleId;
    },
    // A scene that is no record, or that names no app, gives null and not an error.
    async frontmost() {
      const scene = await screen.sceneReads.read({ force: true, options: { menus: false } });
      return isRecord(scene) && typeof scene["app"] === "string" ? scene["app"] : null;
    },
  });
  return wiring;
}
