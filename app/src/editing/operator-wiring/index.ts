/**
 * NAME     operator-wiring: connects the Operator to the editing lane and to the card in the main window
 * PURPOSE  One need at a time drives the input. A session that starts for anything else is stopped.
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
} from "../lane/deps.ts";
import { createPremiereReadback } from "../premiere/readback/index.ts";
import { createOperator, type OperatorDeps, type RunResult } from "../operator/index.ts";
import type { QcDeps } from "../render-qc.ts";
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
  laneOfferId: string;
  hooks: OperatorHooks;
  /** Of the Operator's own offers for this need. */
  ids: Set<string>;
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
  /** The need whose timeline this one reads back. */
  outer: NeedContext | null;
  /** A timeline may be read back on a card of its own while this need is judged. */
  readback: boolean;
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
  let live: NeedContext | null = null;
  let movie: VerifiedMovie | null = null;
  /** The card that waits for its tap. */
  let card: Parameters<OperatorWiringDeps["sendToMain"]>[1] | null = null;
  const issued = new Set<string>();
  let made = 0;

  const operator = createOperator({
    clock,
    agentMode: deps.agentMode,
    caps: deps.caps,
    sessionStatus: deps.sessionStatus,
    vetoSession: deps.vetoSession,
    store: deps.store,
    audit: deps.audit,
    catalog: () => deps.catalog(live?.editor ?? "finalcut"),
    async observe() {
      const context = live;
      const { editor = "finalcut", project = null } = context ?? {};
      const seen = await deps.observe({ editor, project });
      if (context) {
        context.inputBusy = seen?.idle === false;
        context.isInFront = seen?.frontmost === true;
      }
      if (context && !context.hasBegun && seen?.scene) context.before = seen.scene;
      return seen;
    },
    newId() {
      const id = `op-${clock.now().toString(36)}-${(made += 1)}`;
      live?.ids.add(id);
      issued.add(id);
      return id;
    },
    send({ offerId, task, plan }) {
      const { editor = "finalcut" } = live ?? {};
      card = { offerId, task, plan, editor };
      if (!deps.sendToMain("editing:operator-offer", card)) throw new Error("no main window");
      attempt(() => live?.hooks.onOffered?.());
    },
    withdraw({ offerId }) {
      card = null;
      deps.sendToMain("editing:operator-stop", { offerId });
    },
    evidence: createEvidence({
      ...deps.media,
      clock,
      resolveFinish: deps.resolveFinish,
      onRender: (by) => attempt(() => live?.hooks.onRender?.(by)),
      async lookAtPremiere() {
        const seen = await deps.observe({ editor: "premiere", project: null });
        return { scene: seen?.scene ?? null, before: live?.before ?? null };
      },
    }),
  });
  /** A check is under way. It is short, so whatever else needs an editor waits for it. */
  let looking: Promise<unknown> | null = null;
  /** The lane's offers that wait for it. */
  const waiting = new Set<string>();
  const isBusy = (): boolean => (live !== null && looking === null) || operator.busy();

  function contextOf(
    need: Pick<OperatorNeed, "recipe" | "bundleId" | "args">,
    laneOfferId: string,
    hooks: OperatorHooks = {},
  ): NeedContext {
    const editor = editorOfRecipe(need.recipe);
    const isFinalCut = editor === "finalcut";
    // What is imported is not open yet.
    const { args } = need;
    const opened = need.recipe === "premiere.import-files" ? undefined : args.sequence;
    const project = (isFinalCut ? args.project : opened) ?? null;
    return {
      laneOfferId,
      hooks,
      ids: new Set(),
      project,
      needsProject: project !== null && need.recipe !== "fcp.confirm-import",
      editor,
      bundleId: isFinalCut ? (need.bundleId ?? null) : null,
      readback: hooks.readback === true,
      before: null,
      inputBusy: false,
      isInFront: false,
      hasBegun: false,
      outer: null,
    };
  }

  /** What a plan writes into `dir` never replaces what is there. Resolve renders beside its project file. */
  const argsOf = (recipe: string, { out_dir, ...args }: StepArgs): UnknownRecord => {
    const { file } = args;
    const dir = editorOfRecipe(recipe) === "resolve" && file ? dirname(file) : out_dir;
    return dir === undefined ? { ...args } : { ...args, dir };
  };

  async function offer(need: OperatorNeed, hooks: OperatorHooks): Promise<OfferAnswer> {
    waiting.add(need.offerId);
    while (looking) await looking;
    const isWanted = waiting.delete(need.offerId);
    if (!isWanted) return { status: "stopped", why: "stopped", consent: null };
    if (isBusy()) return { status: "blocked", why: "busy", consent: null };
    if (!OFFER_ID.test(need.offerId)) return { status: "blocked", why: "bad-offer", consent: null };
    const context = contextOf(need, need.offerId, hooks);
    live = context;
    const { recipe, args, expect } = need;
    const { evidence } = hooks;
    const end = await operator
      .run({
        id: need.offerId,
        recipe,
        args: argsOf(recipe, args),
        expect: { ...expect },
        ...(evidence && { evidence }),
      })
      .catch((error: unknown) => {
        log.warn("a step in an editor failed:", error);
        return null;
      });
    if (live === context) live = null;
    if (!end) return { status: "failed", why: "error", consent: null };
    const { out_dir } = args;
    const { verdict } = end;
    if (end.status === "verified" && verdict && end.post === "movieRendered") {
      movie = { ...verdict, dir: out_dir ?? "", at: clock.now() };
    }
    const isUnanswered = end.status === "blocked" && end.why === "no-answer";
    const status = isUnanswered ? "timeout" : (LANE_STATUS.get(end.status) ?? "failed");
    // A tap on either surface is a click.
    const consent = end.consent && ({ via: "click" } as const);
    const hasEvidence = context.editor !== "finalcut" && verdict;
    return {
      status,
      why: end.why,
      consent,
      ...(hasEvidence && { evidence: verdict.evidence }),
      ...(end.line && { line: end.line }),
      ...(end.left && { left: end.left }),
    };
  }

  async function check(need: StepCheck): ReturnType<LaneOperator["check"]> {
    while (looking) await looking;
    if (isBusy()) return { ok: false, why: "busy" };
    const { recipe, args } = need;
    const context = (live = contextOf(need, "look"));
    const look = operator.check({ recipe, args: argsOf(recipe, args) }).catch(() => null);
    looking = look;
    const answer = await look;
    looking = null;
    live = null;
    if (answer?.ok) return { ok: true };
    // Another app is in front during Moxel's work there. That doesn't mean that the editor is closed.
    if (context.inputBusy) return { ok: false, why: "input-busy" };
    const why = answer?.why ?? "error";
    const isBehind = context.editor === "finalcut" && !context.isInFront && MENU_REFUSALS.has(why);
    return { ok: false, why: isBehind ? "final-cut-not-running" : why };
  }

  const lane: LaneOperator = {
    offer,
    check,
    withdraw(offerId) {
      waiting.delete(offerId);
      if ((live?.outer ?? live)?.laneOfferId === offerId) operator.stop();
    },
    vetoSession: deps.vetoSession,
    isBusy,
    async renderWatch(request) {
      const seen = renderWatch(movie, request);
      // After a restart, the lane asks once for a movie that this process has not seen exported.
      if (seen.status === "verified" || request.timeoutMs !== 0) return seen;
      movie = (await findMovie(request, deps)) ?? movie;
      return renderWatch(movie, request);
    },
    renderQc: (request) => renderQc(movie, request, deps.media),
  };

  /** For reading a timeline back. Its folder is the truth, so nothing is judged here. */
  async function offerPlan(
    plan: { recipe: string; task: string; steps: readonly unknown[]; args?: StepArgs },
    signal?: AbortSignal,
  ) {
    while (looking) await looking;
    if (signal?.aborted) return { status: "stopped" };
    const outer = live?.readback && !operator.busy() ? live : null;
    if ((live && !outer) || operator.busy()) return { status: "blocked", why: "busy" };
    const { recipe, args = {} } = plan;
    const context = contextOf(
      { recipe, args, bundleId: undefined },
      `rb${clock.now().toString(36)}`,
    );
    context.outer = outer;
    live = context;
    const stop = () => operator.stop();
    signal?.addEventListener("abort", stop);
    const answer = await operator.offerPlan(plan).catch(() => ({ status: "failed", why: "error" }));
    signal?.removeEventListener("abort", stop);
    if (live === context) live = outer;
    return answer;
  }

  /** The card's tap has started a session. */
  function started(given: unknown) {
    const { offerId, sessionId, via } = isRecord(given) ? given : {};
    const isSession = typeof sessionId === "string" && SESSION_ID.test(sessionId);
    if (typeof offerId !== "string" || !offerId || !isSession) {
      return { ok: false, error: "bad-session" };
    }
    if (live?.ids.has(offerId) && operator.started({ offerId, sessionId, via })) {
      live.hasBegun = true;
      card = null;
      attempt(() => live?.hooks.onSession?.(sessionId));
      return { ok: true };
    }
    if (!issued.has(offerId)) return { ok: false, error: "no-offer" };
    attempt(() => deps.vetoSession(sessionId)); // the offer is over
    return { ok: true, vetoed: true };
  }

  /** Brings the editor to the front, after the tap and before anything is pressed. */
  async function prepare(given: unknown): Promise<{ ok: true } | { ok: false; reason: string }> {
    const { offerId } = isRecord(given) ? given : {};
    const context = live;
    if (!context || typeof offerId !== "string" || !context.ids.has(offerId)) {
      return { ok: false, reason: "no-offer" };
    }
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
      if (card && live?.ids.has(card.offerId)) deps.sendToMain("editing:operator-offer", card);
    },
  };
}
