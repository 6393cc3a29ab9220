/**
 * NAME     scripted-operator: the steps inside an editor, which end as a test says
 */
import { expect, vi } from "vitest";
import type {
  LaneOperator,
  MovieChecksAsk,
  MovieSeen,
  OfferAnswer,
  OperatorHooks,
  OperatorNeed,
} from "#main/editing/lane/operator.ts";

type Check = Awaited<ReturnType<LaneOperator["check"]>>;
export type Ended = Pick<OfferAnswer, "status"> & Partial<OfferAnswer>;
interface Offer {
  need: OperatorNeed;
  hooks: OperatorHooks;
  end: (answer: Ended) => void;
}

/** Each offer waits until the test ends it. */
export function scriptOperator() {
  const offers: Offer[] = [];
  const vetoed: string[] = [];
  const checked: MovieChecksAsk[] = [];
  const state = {
    /** Whether the steps could begin now. */
    check: { ok: true } as Check,
    /** What an export left, in place of a movie that is as it should be. */
    watch: null as MovieSeen | null,
  };
  const operator = {
    offer: (need, hooks) =>
      new Promise((resolve) => {
        const end = (answer: Ended) => resolve({ why: null, consent: null, ...answer });
        offers.push({ need, hooks, end });
        hooks.onOffered?.();
      }),
    check: vi.fn<LaneOperator["check"]>(async () => state.check),
    withdraw: (offerId) =>
      offers.find(({ need }) => need.offerId === offerId)?.end({ status: "stopped" }),
    vetoSession: (id) => void vetoed.push(id),
    isBusy: () => false,
    renderWatch: async ({ dir, name }) =>
      state.watch ?? {
        status: "verified",
        file: `${dir}/${name}.mov`,
        evidence: { duration_s: 9, fps: "25/1" },
      },
    async renderQc(request) {
      checked.push(request);
      const ids = ["frame-rate", "length", "picture", "sound"];
      return { checks: ids.map((id) => ({ id, status: "passed", what: id })) };
    },
  } satisfies LaneOperator;
  /** Waits until so many were offered, and returns the last. */
  async function offered(count: number): Promise<Offer> {
    await vi.waitFor(() => expect(offers).toHaveLength(count));
    const last = offers.at(-1);
    if (!last) throw new Error("nothing was offered");
    return last;
  }
  return { operator, state, offers, vetoed, checked, offered };
}
