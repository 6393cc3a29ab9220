/**
 * NAME     team-welcome-row: the button in Settings that plays the team's welcome again
 * PURPOSE  A click plays at most one welcome: the button rests until a little after the answer.
 * SCOPE    Exports TeamWelcomeRow.
 */
import { attempt } from "#page/lib/common/attempt.ts";

const ID = "team-welcome-play";
const REST_MS = 1500;

export const TeamWelcomeRow = Object.freeze({ ID, REST_MS, wire });

/** Returns false if the page has no such button. `play` resolves with the main process's answer. */
function wire(doc: Document, play: () => Promise<unknown>): boolean {
  const button = doc.getElementById(ID);
  let isBusy = false;

  async function click(): Promise<void> {
    if (isBusy || !button) return;
    isBusy = true;
    button.setAttribute("disabled", "");
    button.setAttribute("aria-busy", "true");
    // Whether it played is seen on the screen: Moxel waves if it cannot.
    await attempt(play)?.catch(() => null);
    setTimeout(() => {
      isBusy = false;
      button.removeAttribute("disabled");
      button.removeAttribute("aria-busy");
    }, REST_MS);
  }

  button?.addEventListener("click", () => void click());
  return button !== null;
}
