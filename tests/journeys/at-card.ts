/**
 * NAME     at-card: clicks on Moxel's cards as a user does
 * PURPOSE  A click counts only after the card has been visible and the pointer has entered it.
 *          These functions wait for both.
 * SCOPE    askOnCard, clearCards, cardSeen, reach and pressAsMeant, for an app in the test's own process;
 *          pressInLaunched for any other
 */
import { setTimeout as pause } from "node:timers/promises";
import { expect } from "vitest";
import type { RunningApp } from "#dev/driver/launch.ts";
import { CONSENT_DWELL_MS } from "#main/overlay/gates/card-answer.ts";
import type { ShownCard } from "#main/overlay/card-desk/contract.ts";
import type { Point } from "#main/shell/contract.ts";
import type { AppHere } from "./app-here.ts";

/** Asks what the agent would ask. */
export function askOnCard(
  { core }: AppHere,
  text: string,
  actions: readonly { id: string; label: string }[],
): ShownCard {
  return core.cards.ask({ owner: "agent-ask", rank: "question", card: { text, actions } });
}

/** Ends every card, also those that wait. */
export function clearCards({ core: { cards } }: AppHere): void {
  cards.withdrawQuestions();
  cards.accountLeft();
}

const ELSEWHERE = { x: 40, y: 40 };

const laidOutAt = ({ core }: AppHere) => core.cards.state().card?.ackAt ?? null;
export const cardSeen = (app: AppHere) => expect.poll(() => laidOutAt(app)).not.toBeNull();

/**
 * Moves the pointer from outside onto this part of the card, once the card is still. Returns the
 * position.
 */
export async function reach(app: AppHere, selector: string, page = "overlay.html"): Promise<Point> {
  await cardSeen(app);
  await app.person.moveTo(ELSEWHERE);
  const found = await app.person.waitFor(
    page,
    `(() => {
      const part = document.querySelector(${JSON.stringify(selector)});
      if (part.closest(".say-stack").getAnimations({ subtree: true }).some((it) => it.playState === "running")) return null;
      const { x, y, width, height } = part.getBoundingClientRect();
      return [Math.round(x + width / 2), Math.round(y + height / 2)];
    })()`,
  );
  const [x, y] = Array.isArray(found) ? found : [];
  const at = { x: Number(x), y: Number(y) };
  await app.person.moveTo(at);
  return at;
}

/** Waits for the consent dwell time, then clicks. With several displays, `page` names the overlay of Moxel's. */
export async function pressAsMeant(app: AppHere, selector: string, page?: string): Promise<void> {
  const { clock } = app.core;
  const readFor = () => clock.monotonic() - (laidOutAt(app) ?? Number.POSITIVE_INFINITY);
  await expect.poll(readFor).toBeGreaterThan(CONSENT_DWELL_MS);
  await app.person.clickAt(await reach(app, selector, page));
}

/** The app hears from the page what the card shows. */
const REPORTED_MS = 300;

/** Comes from outside, as the pointer of someone who means it. */
export async function pressInLaunched(
  app: RunningApp,
  id: string,
  page = "overlay.html",
): Promise<void> {
  const place = `(() => {
    const button = document.querySelector('[data-action="${id}"]');
    const isStill = button && !button.closest(".say-stack").getAnimations({ subtree: true }).some((it) => it.playState === "running");
    const { x, y, width, height } = button?.getBoundingClientRect() ?? {};
    return isStill && [x + width / 2, y + height / 2];
  })()`;
  await app.waitFor(page, place);
  await app.moveTo(ELSEWHERE);
  await pause(CONSENT_DWELL_MS + REPORTED_MS);
  const [x, y] = Object(await app.waitFor(page, place));
  const at = { x: Math.round(x), y: Math.round(y) };
  await app.clickAt(at);
}
