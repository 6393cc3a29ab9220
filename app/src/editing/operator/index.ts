/**
 * NAME     operator: takes one step inside an editor, from its card to its proof
 * PURPOSE  It presses nothing itself. The user's tap starts the steps, and what is there afterwards proves them.
 * SCOPE    createOperator. One need at a time.
 * NOTES    A step that an earlier run of the app began is looked for before it is offered again.
 */
import { isDeepStrictEqual } from "node:util";
import { sleep } from "#main/shared/async.ts";
import type { Clock } from "#main/shared/clock.ts";
import { createLog } from "#main/shared/log.ts";
import { isNumber, isRecord, sha256, type UnknownRecord } from "#main/shared/values.ts";
import type { FlowRun, OperatorPlan } from "../operator-flows/index.ts";
import type { EditorCatalog } from "../catalog/record/index.ts";
import type { HelperCaps } from "../operator-flows/index.ts";
import type { Observed } from "../operator-wiring/observed.ts";
import { type AwakeTime, startAwakeTime } from "./awake-time.ts";
import { type JudgeDeps, judgeNeed } from "./judge.ts";
import { LIMITS, type Limits } from "./limits.ts";
import { createOffers, type OfferResult, type SendOffer, type Surface } from "./offer.ts";
import { judge, type StepJudged } from "./verdict.ts";

export { checkPreconditions } from "./judge.ts";
export { LIMITS, LINES } from "./limits.ts";
export { gatherMovie } from "./movie-watch.ts";
export { startAwakeTime } from "./awake-time.ts";

const log = createLog("operator");

export interface OperateNeed {
  id: string;
  recipe: string;
  args: UnknownRecord;
  /** What the step is held to. */
  expect: UnknownRecord;
  /** What proves the steps, such as a timeline that was read back. */
  evidence: (post: string, context: EvidenceContext) => unknown;
}
/** How one need sees its editor, and puts up its card. A read that fails refuses the step. */
export interface EditorView {
  observe: () => Later<Partial<Observed> | null>;
  catalog: () => Later<EditorCatalog | null>;
  send: SendOffer;
}
export interface EvidenceContext {
  expect: UnknownRecord;
  since: number;
  signal: AbortSignal;
  /** Looks once, instead of waiting for what may never come. */
  once?: true;
  /** For a movie to be written. All checks of one offer share it. */
  time?: AwakeTime;
  /** How the steps ended, in the session's own word. */
  ended?: string;
  /** Every part of a plan in parts has run. */
  ranAll?: true;
}
export interface RunResult {
  status: "verified" | "unverified" | "blocked" | "declined" | "failed" | "stopped" | "timeout";
  why: string | null;
  post: string | null;
  verdict: StepJudged | null;
  consent: { via: Surface; sessionId: string } | null;
  /** Why it was not offered, in words for the user. */
  line?: string;
  /** How many parts of the plan did not run. */
  left?: number;
}

type Later<Value> = Value | Promise<Value>;

/** Reads may fail: their usual value then refuses the step. Actions may fail without a word. */
export interface OperatorDeps {
  clock: Clock;
  agentMode: () => Later<boolean>;
  /** What the input helper can do. */
  caps: () => Later<HelperCaps | null>;
  withdraw: (offer: { offerId: string }) => unknown;
  sessionStatus: (id: string) => string | null;
  vetoSession: (id: string) => unknown;
  /** Outlives the app. */
  store: {
    get: (key: string) => unknown;
    set: (key: string, record: UnknownRecord | null) => unknown;
  };
  audit: (entry: UnknownRecord) => unknown;
  newId?: () => string;
  limits?: Partial<Limits>;
}

interface Asked {
  need: OperateNeed;
  view: EditorView;
  signal: AbortSignal;
}

/** A second try would do these again, or make a second timeline. */
const ONCE_ONLY = /^(?:resolve\.|premiere\.(?!export-media)|fcp\.(?!export|confirm))/;

/** The steps of an export have run, and its movie has not appeared. */
const NO_FILE = "no-file";

export function createOperator(deps: OperatorDeps) {
  const { clock } = deps;
  const limits: Limits = { ...LIMITS, ...deps.limits };
  let made = 0;
  /** The part of a need that waits for its tap. */
  let onCard: (Asked & { at: number; steps: FlowRun["steps"] }) | null = null;

  const read = async <Value>(ask: () => Later<Value>, usual: Value): Promise<Value> => {
    try {
      return (await ask()) ?? usual;
    } catch (error) {
      log.debug("a read failed:", error);
      return usual;
    }
  };
  const act = (action: () => unknown): void => void read(action, null);

  const offers = createOffers({
    clock,
    limits,
    newId: deps.newId ?? (() => `op-${clock.now().toString(36)}-${(made += 1)}`),
    withdraw: (offer) => act(() => deps.withdraw(offer)),
    sessionStatus: deps.sessionStatus,
    vetoSession: (id) => act(() => deps.vetoSession(id)),
    audit: (entry) => act(() => deps.audit(entry)),
  });
  const judgingWith = (view: Pick<EditorView, "observe" | "catalog">): JudgeDeps => ({
    agentMode: () => read(deps.agentMode, false),
    catalog: () => read(view.catalog, null),
    caps: () => read(deps.caps, null),
    observe: () => read(view.observe, null),
    now: () => clock.now(),
  });

  async function verify(
    need: OperateNeed,
    post: string,
    context: EvidenceContext,
  ): Promise<StepJudged> {
    const evidence = await read(() => need.evidence(post, context), null);
    const { ended } = context;
    const truth = isRecord(evidence)
      ? {
          ...evidence,
          expect: {
            ...(isRecord(evidence["expect"]) ? evidence["expect"] : {}),
            ...context.expect,
          },
          ...(ended !== undefined && { ended }),
        }
      : null;
    const verdict = judge(post, truth);
    act(() => deps.audit({ kind: "operator-verdict", ...verdict }));
    return verdict;
  }

  /** One need at a time. The signal stops it. */
  async function run(need: OperateNeed, view: EditorView, signal: AbortSignal): Promise<RunResult> {
    const key = keyOf(need);
    const end = await take({ need, view, signal }, key);
    // Only a step that a quit cut short is looked for again.
    await read(() => deps.store.set(key, null), null);
    return end;
  }

  async function take(asked: Asked, key: string): Promise<RunResult> {
    const { need, view, signal } = asked;
    const result = (
      status: RunResult["status"],
      why: string | null,
      more: Partial<RunResult> = {},
    ): RunResult => ({ status, why, post: null, verdict: null, consent: null, ...more });

    const earlier = await read(() => deps.store.get(key), null);
    if (isRecord(earlier)) {
      const found = await findEarlier(need, earlier, signal);
      if (found) return result("verified", null, found);
    }
    const tries = ONCE_ONLY.test(need.recipe) ? 1 : limits.offers;
    const strikes = tries === 1 ? 1 : limits.strikes;
    let failed = 0;
    for (let offered = 0; offered < tries; offered += 1) {
      if (signal.aborted) return result("stopped", "stopped");
      const judged = await judgeNeed(judgingWith(view), need.recipe, need.args);
      if (!judged.ok) {
        return result("blocked", judged.why, judged.line ? { line: judged.line } : {});
      }
      const { plan } = judged;
      const { post } = plan;
      const expect = { ...plan.expect, ...need.expect };
      const since = clock.now();
      await read(() => deps.store.set(key, { post, expect, since }), null);
      if (signal.aborted) return result("stopped", "stopped", { post });
      const { offer, left } = await offerParts(asked, plan);
      const consent =
        offer.sessionId && offer.via ? { via: offer.via, sessionId: offer.sessionId } : null;
      if (!consent) {
        const isUnanswered = offer.status === "timeout";
        if (isUnanswered) return result("blocked", "no-answer", { post });
        const status = offer.status === "ok" ? "failed" : offer.status;
        return result(status, offer.why ?? offer.status, { post });
      }
      const { ended } = offer;
      // What the steps have opened is the user's now, whose own hand ends them.
      const isHandedOver = ended === "vetoed" && typeof plan["user"] === "string";
      if (offer.status === "stopped" && !isHandedOver) {
        return result("stopped", "stopped", { post, consent });
      }
      const context: EvidenceContext = {
        expect,
        since,
        signal,
        time: startAwakeTime(clock, limits.renderMs),
        ...(ended !== undefined && { ended }),
        ...(plan.runs && left === 0 && { ranAll: true }),
      };
      const hasRun = offer.status === "ok" || isHandedOver;
      if (!hasRun) await pause(signal);
      for (;;) {
        const verdict = hasRun
          ? await verify(need, post, context)
          : await lookOnce(need, post, context);
        if (verdict.verdict === "verified")
          return result("verified", null, { post, verdict, consent, ...(left > 0 && { left }) });
        if (signal.aborted) return result("stopped", "stopped", { post, verdict, consent });
        failed += 1;
        if (strikes === 1) {
          const status = !hasRun && verdict.verdict === "failed" ? "failed" : "unverified";
          return result(status, verdict.why, { post, verdict, consent });
        }
        if (failed >= strikes) {
          const why = hasRun && verdict.why === NO_FILE ? NO_FILE : "escalated";
          return result("blocked", why, { post, verdict, consent });
        }
        // Steps that broke off are offered again. Those that ran may only need more time.
        if (!hasRun) break;
        await pause(signal);
      }
    }
    return result("blocked", "escalated");
  }

  const pause = (signal: AbortSignal) => sleep(clock, limits.recheckMs, signal).catch(() => {});

  /** For steps that may never have come to the end: only a movie that is being written is waited for. */
  async function lookOnce(
    need: OperateNeed,
    post: string,
    context: EvidenceContext,
  ): Promise<StepJudged> {
    const verdict = await verify(need, post, { ...context, once: true });
    return verdict.why === "still-writing" ? verify(need, post, context) : verdict;
  }

  /** Each part has a card and a tap of its own. `left` counts those that did not run. */
  async function offerParts(
    asked: Asked,
    plan: OperatorPlan,
  ): Promise<{ offer: OfferResult; left: number }> {
    const { view, signal } = asked;
    const { recipe } = plan;
    const offerPlan = (part: object) => offers.offerPlan(part, view.send, signal);
    const parts = plan.runs ?? [plan];
    let last: OfferResult | null = null;
    for (const [at, planned] of parts.entries()) {
      const left = parts.length - at;
      const part = last && plan.post === "premiereImported" ? await partNow(asked, at) : planned;
      if (last && !part) return { offer: last, left };
      if (signal.aborted && last) return { offer: { ...last, status: "stopped" }, left };
      onCard = { ...asked, at, steps: (part ?? planned).steps };
      const offer = await offerPlan({ recipe, ...(part ?? planned) });
      onCard = null;
      const isOptional = planned.optional && last?.status === "ok";
      if (offer.status !== "ok") return { offer: isOptional && last ? last : offer, left };
      last = offer;
      if (signal.aborted) return { offer: { ...offer, status: "stopped" }, left };
    }
    return { offer: last ?? (await offerPlan(plan)), left: 0 };
  }

  /**
   * A later part as the editor takes it now. It may still be busy with the one before. If Moxel has begun work in
   * another app, the user has the time of a card to come back to the editor.
   */
  async function partNow({ need, view, signal }: Asked, at: number): Promise<FlowRun | null> {
    const judging = judgingWith(view);
    const time = startAwakeTime(clock, limits.offerMs);
    let wasBusy = false;
    async function observe() {
      const seen = await judging.observe();
      if (seen?.idle === false) wasBusy = true;
      return seen;
    }
    for (let look = 0; look < limits.strikes || (wasBusy && !time.isOver()); look += 1) {
      const judged = await judgeNeed({ ...judging, observe }, need.recipe, need.args, {
        isLater: true,
      });
      if (judged.ok) return judged.plan.runs?.[at] ?? null;
      await sleep(clock, limits.recheckMs, signal).catch(() => {}); // seen by the caller
      if (signal.aborted) return null;
    }
    return null;
  }

  async function findEarlier(
    need: OperateNeed,
    { post, since, expect }: UnknownRecord,
    signal: AbortSignal,
  ): Promise<Pick<RunResult, "post" | "verdict"> | null> {
    if (typeof post !== "string" || !isNumber(since) || !isRecord(expect)) return null;
    const context = { expect: { ...expect, ...need.expect }, since, signal };
    const verdict = await lookOnce(need, post, context);
    return verdict.verdict === "verified" ? { post, verdict } : null;
  }

  return {
    run,
    /** A plan whose result its caller judges. */
    offerPlan: offers.offerPlan,
    /** Whether the need would be offered now. It only reads. */
    async check(
      need: Pick<OperateNeed, "recipe" | "args">,
      view: Pick<EditorView, "observe" | "catalog">,
    ) {
      const judged = await judgeNeed(judgingWith(view), need.recipe, need.args);
      return judged.ok ? { ok: true as const } : judged;
    },
    /** Whether the steps on the card would be offered again as they are. */
    async stillFits(): Promise<boolean> {
      if (!onCard) return true;
      const { need, view, at, steps } = onCard;
      const judged = await judgeNeed(judgingWith(view), need.recipe, need.args, {
        isLater: at > 0,
      });
      return judged.ok && isDeepStrictEqual((judged.plan.runs?.[at] ?? judged.plan).steps, steps);
    },
    started: (report: unknown) => offers.started(report),
    ended: (report: unknown) => offers.ended(report),
    busy: () => offers.busy(),
  };
}

/** The same need has the same key after a restart, though its offer has another id. */
function keyOf({ recipe, args }: OperateNeed): string {
  const { dir, project, name, file, timeline, sequence } = args;
  return sha256(JSON.stringify([recipe, dir, project, name, file, timeline, sequence]));
}
