/**
 * NAME     operator-wiring: connects the Operator to the editing lane and to the card in the main window
 * PURPOSE  A session that starts for anything but the card of a need is stopped.
 * SCOPE    createOperatorWiring, once. It gives no consent and presses nothing.
 */
import { dirname } from "node:path/posix";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";
import type { EditorCatalog } from "../catalog/record/index.ts";
import type {
  LaneOperator,
  OfferAnswer,
  OperatorHooks,
  OperatorNeed,
  StepArgs,
  StepCheck,
} from "../lane/operator.ts";
import { createPremiereReadback } from "../premiere/readback/index.ts";
import {
  createOperator,
  type EditorView,
  type OperateNeed,
  type OperatorDeps,
  type RunResult,
} from "../operator/index.ts";
import type { QcDeps } from "../render-qc.ts";
import { createEditorLock } from "./editor-lock.ts";
import { createEvidence, type EvidenceDeps } from "./evidence.ts";
import type { Observed } from "./observed.ts";
import { findMovie, renderQc, renderWatch, type VerifiedMovie } from "./render-checks.ts";

export { observedFrom, type Observed } from "./observed.ts";

const log = createLog("operator");

const OFFER_ID = /^[\w-]{1,80}$/;
const SESSION_ID = /^[\w.:-]{1,128}$/;
/** For the editor to come to the front. */
export const PREPARE_MS = 5000;
const PREPARE_POLL_MS = 250;
/** Final Cut's menus show only in front. Behind another app, these say nothing about them. */
const MENU_REFUSALS: ReadonlySet<string> = new Set([
  "command-unverified",
  "default-unseen",
  "command-disabled",
]);
export const LANE_STATUS: ReadonlyMap<RunResult["status"], OfferAnswer["status"]> = new Map([
  ["verified", "ok"],
  ["declined", "declined"],
  ["blocked", "blocked"],
  ["unverified", "unverified"],
  ["stopped", "stopped"],
]);

export function editorOfRecipe(recipe: string): EditorId {
  if (recipe.startsWith("resolve.")) return "resolve";
  return recipe.startsWith("premiere.") ? "premiere" : "finalcut";
}

interface NeedContext {
  hooks: OperatorHooks;
  project: string | null;
  editor: EditorId;
  bundleId: string | null;
  /** The steps need that project in the timeline. */
  needsProject: boolean;
  /** What the screen showed last before the steps began. */
  before: UnknownRecord | null;
  /** Something drove the input when the screen was read last. */
  inputBusy: boolean;
  /** The editor was in front then. */
  isInFront: boolean;
  hasBegun: boolean;
}

export interface OperatorWiringDeps extends Pick<
  OperatorDeps,
  "agentMode" | "caps" | "sessionStatus" | "vetoSession" | "store" | "audit"
> {
  clock: Clock;
  media: QcDeps;
  resolveFinish: EvidenceDeps["resolveFinish"];
  /** Returns false when there is no main window. */
  sendToMain: (
    channel: "editing:operator-offer" | "editing:operator-stop",
    payload: { offerId: string; task?: string; plan?: readonly unknown[]; editor?: EditorId },
  ) => boolean;
  observe: (of: {
    editor: EditorId;
    project: string | null;
  }) => Observed | null | Promise<Observed | null>;
  catalog: (editor: EditorId) => EditorCatalog | null | Promise<EditorCatalog | null>;
  /** The Final Cut Pro among these ids, or any. */
  finalCut: (bundleIds?: readonly string[]) => Promise<{ bundleId: string } | null>;
  editorApp: (editor: EditorId) => Promise<{ bundleId: string } | null>;
  openApp: (bundleId: string) => Promise<unknown>;
  frontmost: () => Promise<string | null>;
}

export type OperatorWiring = ReturnType<typeof createOperatorWiring>;

export function createOperatorWiring(deps: OperatorWiringDeps) {
  const { clock } = deps;
  const lock = createEditorLock();
  let movie: VerifiedMovie | null = null;
  /** The card that waits for its tap. */
  let card: Parameters<OperatorWiringDeps["sendToMain"]>[1] | null = null;
  /** Every card's need, by the card's id. Null once it is over. */
  const cards = new Map<string, NeedContext | null>();
  /** Stops the lane's offers, by their ids. */
  const stops = new Map<string, AbortController>();

  const operator = createOperator({
    clock,
    agentMode: deps.agentMode,
    caps: deps.caps,
    sessionStatus: deps.sessionStatus,
    vetoSession: deps.vetoSession,
    store: deps.store,
    audit: deps.audit,
    withdraw({ offerId }) {
      card = null;
      deps.sendToMain("editing:operator-stop", { offerId });
    },
  });
  const gather = createEvidence({
    ...deps.media,
    clock,
    resolveFinish: deps.resolveFinish,
    lookAtPremiere: async () =>
      (await deps.observe({ editor: "premiere", project: null }))?.scene ?? null,
  });

  /** How a need sees its editor, and puts up its card. */
  function viewOf(context: NeedContext): EditorView {
    const { editor, project, hooks } = context;
    return {
      catalog: () => deps.catalog(editor),
      async observe() {
        const seen = await deps.observe({ editor, project });
        context.inputBusy = seen?.idle === false;
        context.isInFront = seen?.frontmost === true;
        if (!context.hasBegun && seen?.scene) context.before = seen.scene;
        return seen;
      },
      send({ offerId, task, plan }) {
        cards.set(offerId, context);
        card = { offerId, task, plan, editor };
        if (!deps.sendToMain("editing:operator-offer", card)) throw new Error("no main window");
        attempt(() => hooks.onOffered?.());
      },
    };
  }

  /** A session that starts for one of its cards is stopped from now on. */
  function close(context: NeedContext): void {
    for (const [id, owner] of cards) if (owner === context) cards.set(id, null);
  }

  function contextOf(
    { recipe, bundleId, args }: Pick<OperatorNeed, "recipe" | "bundleId" | "args">,
    hooks: OperatorHooks = {},
  ): NeedContext {
    const editor = editorOfRecipe(recipe);
    const isFinalCut = editor === "finalcut";
    // What is imported is not open yet.
    const opened = recipe === "premiere.import-files" ? undefined : args.sequence;
    const project = (isFinalCut ? args.project : opened) ?? null;
    return {
      hooks,
      project,
      needsProject: project !== null && recipe !== "fcp.confirm-import",
      editor,
      bundleId: isFinalCut ? (bundleId ?? null) : null,
      before: null,
      inputBusy: false,
      isInFront: false,
      hasBegun: false,
    };
  }

  /** What a plan writes into `dir` never replaces what is there. Resolve renders beside its project file. */
  const argsOf = (recipe: string, { out_dir, ...args }: StepArgs): UnknownRecord => {
    const { file } = args;
    const dir = editorOfRecipe(recipe) === "resolve" && file ? dirname(file) : out_dir;
    return dir === undefined ? { ...args } : { ...args, dir };
  };

  const notRun = (status: OfferAnswer["status"], why: string): OfferAnswer => ({
    status,
    why,
    consent: null,
  });

  async function offer(need: OperatorNeed, hooks: OperatorHooks): Promise<OfferAnswer> {
    const { offerId } = need;
    if (!OFFER_ID.test(offerId)) return notRun("blocked", "bad-offer");
    const stop = new AbortController();
    const { signal } = stop;
    stops.set(offerId, stop);
    const answer = await lock.hold({ signal }, async () =>
      signal.aborted ? notRun("stopped", "stopped") : runNeed(need, hooks, signal),
    );
    stops.delete(offerId);
    if (answer) return answer;
    return signal.aborted ? notRun("stopped", "stopped") : notRun("blocked", "busy");
  }

  async function runNeed(
    { offerId, recipe, bundleId, args, expect }: OperatorNeed,
    hooks: OperatorHooks,
    signal: AbortSignal,
  ): Promise<OfferAnswer> {
    const context = contextOf({ recipe, bundleId, args }, hooks);
    const steps: OperateNeed = {
      id: offerId,
      recipe,
      args: argsOf(recipe, args),
      expect: { ...expect },
      evidence: hooks.evidence ?? ((post, given) => gather(post, given, context)),
    };
    const end = await operator.run(steps, viewOf(context), signal).catch((error: unknown) => {
      log.warn("a step in an editor failed:", error);
      return null;
    });
    close(context);
    if (!end) return notRun("failed", "error");
    const { verdict } = end;
    if (end.status === "verified" && verdict && end.post === "movieRendered") {
      movie = { ...verdict, dir: args.out_dir ?? "", at: clock.now() };
    }
    const isUnanswered = end.status === "blocked" && end.why === "no-answer";
    const hasEvidence = context.editor !== "finalcut" && verdict;
    return {
      status: isUnanswered ? "timeout" : (LANE_STATUS.get(end.status) ?? "failed"),
      why: end.why,
      consent: end.consent && { via: "click" }, // a tap on either surface
      ...(hasEvidence && { evidence: verdict.evidence }),
      ...(end.line && { line: end.line }),
      ...(end.left && { left: end.left }),
    };
  }

  async function check({ recipe, bundleId, args }: StepCheck): ReturnType<LaneOperator["check"]> {
    const context = contextOf({ recipe, bundleId, args });
    const { signal } = new AbortController();
    const answer = await lock.hold({ signal, isLook: true }, () =>
      operator
        .check({ recipe, args: argsOf(recipe, args) }, viewOf(context))
        .catch(() => ({ ok: false as const, why: "error" })),
    );
    if (!answer) return { ok: false, why: "busy" };
    if (answer.ok) return answer;
    // Another app is in front during Moxel's work there. That doesn't mean that the editor is closed.
    if (context.inputBusy) return { ok: false, why: "input-busy" };
    const { why } = answer;
    const isBehind = context.editor === "finalcut" && !context.isInFront && MENU_REFUSALS.has(why);
    return { ok: false, why: isBehind ? "final-cut-not-running" : why };
  }

  const lane: LaneOperator = {
    offer,
    check,
    withdraw: (offerId) => stops.get(offerId)?.abort(),
    vetoSession: deps.vetoSession,
    isBusy: lock.isHeld,
    async renderWatch(request) {
      const seen = renderWatch(movie, request);
      // After a restart, the lane asks once for a movie that this process has not seen exported.
      if (seen.status === "verified" || request.timeoutMs !== 0) return seen;
      movie = (await findMovie(request, deps)) ?? movie;
      return renderWatch(movie, request);
    },
    renderQc: (request) => renderQc(movie, request, deps.media),
  };

  /**
   * For reading a timeline back. Its folder is the truth, so nothing is judged here. A need that has the editors reads
   * with its own signal.
   */
  async function offerPlan(
    plan: { recipe: string; task: string; steps: readonly unknown[]; args?: StepArgs },
    signal: AbortSignal = new AbortController().signal,
  ): Promise<{ status: string; why?: string }> {
    if (signal.aborted) return { status: "stopped" };
    const { recipe, args = {} } = plan;
    const context = contextOf({ recipe, args, bundleId: undefined });
    const read = () =>
      operator
        .offerPlan(plan, viewOf(context).send, signal)
        .catch(() => ({ status: "failed", why: "error" }));
    const answer = lock.isHeldBy(signal) ? await read() : await lock.hold({ signal }, read);
    close(context);
    return answer ?? { status: "blocked", why: "busy" };
  }

  /** The card's tap has started a session. */
  function started(given: unknown) {
    const { offerId, sessionId, via } = isRecord(given) ? given : {};
    const isSession = typeof sessionId === "string" && SESSION_ID.test(sessionId);
    if (typeof offerId !== "string" || !offerId || !isSession) {
      return { ok: false, error: "bad-session" };
    }
    const context = cards.get(offerId);
    if (context && operator.started({ offerId, sessionId, via })) {
      context.hasBegun = true;
      card = null;
      attempt(() => context.hooks.onSession?.(sessionId));
      return { ok: true };
    }
    if (context === undefined) return { ok: false, error: "no-offer" };
    attempt(() => deps.vetoSession(sessionId)); // the offer is over
    return { ok: true, vetoed: true };
  }

  /** Brings the editor to the front, after the tap and before anything is pressed. */
  async function prepare(given: unknown): Promise<{ ok: true } | { ok: false; reason: string }> {
    const { offerId } = isRecord(given) ? given : {};
    const context = typeof offerId === "string" ? cards.get(offerId) : null;
    if (!context) return { ok: false, reason: "no-offer" };
    const { editor, bundleId } = context;
    const find = () =>
      editor === "finalcut"
        ? deps.finalCut(bundleId ? [bundleId] : undefined)
        : deps.editorApp(editor);
    const app = await find().catch(() => null);
    if (!app || (bundleId && app.bundleId !== bundleId)) {
      return { ok: false, reason: editor === "finalcut" ? "no-final-cut" : `no-${editor}` };
    }
    try {
      await deps.openApp(app.bundleId);
    } catch {
      return { ok: false, reason: "open-failed" };
    }
    const since = clock.now();
    for (;;) {
      const isInFront = (await deps.frontmost().catch(() => null)) === app.bundleId;
      if (isInFront && (await isAsOffered(context))) return { ok: true };
      if (clock.now() - since >= PREPARE_MS)
        return { ok: false, reason: isInFront ? "project-not-open" : "not-frontmost" };
      await sleep(clock, PREPARE_POLL_MS);
    }
  }

  /** Menus, panels and the names in the edit's folder can have changed, too. */
  async function isAsOffered(context: NeedContext): Promise<boolean> {
    return (await showsProject(context)) && operator.stillFits();
  }

  /** The card may have waited for minutes, and the user may have opened another project meanwhile. */
  async function showsProject({ editor, project, needsProject }: NeedContext): Promise<boolean> {
    if (!needsProject) return true;
    const observed = await Promise.resolve(deps.observe({ editor, project })).catch(() => null);
    return typeof observed?.project === "string";
  }

  const readSequence = createPremiereReadback({
    clock,
    catalog: async () => deps.catalog("premiere"),
    async scene() {
      const seen = await deps.observe({ editor: "premiere", project: null });
      return seen?.scene ?? null;
    },
    caps: async () => deps.caps(),
    offerPlan,
  });

  return {
    lane,
    offerPlan,
    readSequence,
    started,
    prepare,
    ended(report: unknown) {
      const ok = operator.ended(report);
      if (ok) card = null;
      return { ok };
    },
    /** The main window's page has lost its cards when it was loaded again. */
    pageLoaded(): void {
      if (card) deps.sendToMain("editing:operator-offer", card);
    },
  };
}
