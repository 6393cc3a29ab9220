/**
 * NAME     at-card: a person's hand at one of his cards
 * PURPOSE  a click counts only on a card that was read and then reached; these wait for that, however slow the machine
 * SCOPE    cardSeen, reach and pressAsMeant, for an app in the test's own process
 */
import { expect } from "vitest";
import { CONSENT_DWELL_MS } from "#main/overlay/gates/card-answer.ts";
import type { Point } from "#main/shell/contract.ts";
import type { AppHere } from "./app-here.ts";

const ELSEWHERE = { x: 40, y: 40 };
/** The app looks for the pointer by a shorter timer of this same process, so it has looked by then. */
const NOTICED_MS = 120;

const laidOutAt = ({ core }: AppHere) => core.cards.state().card?.ackAt ?? null;
export const cardSeen = (app: AppHere) => expect.poll(() => laidOutAt(app)).not.toBeNull();

/** Brings the pointer onto this part of the card from outside, once the card stands still; answers where that is. */
export async function reach(app: AppHere, selector: string): Promise<Point> {
  await cardSeen(app);
  await moveTo(app, ELSEWHERE);
  const found = await app.person.waitFor(
    "overlay.html",
    `(() => {
      const part = document.querySelector(${JSON.stringify(selector)});
      if (part.closest(".say-stack").getAnimations({ subtree: true }).some((it) => it.playState === "running")) return null;
      const { x, y, width, height } = part.getBoundingClientRect();
      return [Math.round(x + width / 2), Math.round(y + height / 2)];
    })()`,
  );
  const [x, y] = Array.isArray(found) ? found : [];
  const at = { x: Number(x), y: Number(y) };
  await moveTo(app, at);
  return at;
}

/** Reads the card for as long as a yes needs, then clicks. */
export async function pressAsMeant(app: AppHere, selector: string): Promise<void> {
  const { clock } = app.core;
  const readFor = () => clock.monotonic() - (laidOutAt(app) ?? Number.POSITIVE_INFINITY);
  await expect.poll(readFor).toBeGreaterThan(CONSENT_DWELL_MS);
  await app.person.clickAt(await reach(app, selector));
}

async function moveTo({ core, person }: AppHere, to: Point): Promise<void> {
  await person.moveTo(to);
  await new Promise<void>((done) => core.clock.after(NOTICED_MS, done));
}
