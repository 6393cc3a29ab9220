/**
 * NAME     do-it: offers to press the control that Moxel has just pointed at
 * PURPOSE  One tap is the consent for one click. The main process checks everything again.
 * SCOPE    startDoIt
 * NOTES    The offer stands in the host of the agent's card, which this window keeps hidden.
 */
import type { GroundedPoint, OverlayShow } from "#bridge/types/overlay.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { make } from "#page/lib/dom/make.ts";
import { pageState } from "../page-state.ts";
import { showStatus } from "../status.ts";

const OFFER_MS = 15_000;
const LABEL_MAX = 40;

let offer: HTMLElement | null = null;

export function startDoIt(): void {
  window.ov.on("moxel:talk:answer:point", (show) => {
    offer?.remove();
    const { beats = [] }: Partial<OverlayShow> = Object(show);
    const point = beats.find(({ kind }) => kind === "point");
    if (point) offerClick(point as GroundedPoint);
  });
}

function offerClick(point: GroundedPoint): void {
  const { enabled, actuate } = pageState.settings?.cua ?? {};
  const label = point.groundLabel?.trim();
  const isExact = point.grounded === true && point.groundMatch === "exact";
  if (!enabled || !actuate || !isExact || !label) return;
  const words = `Do it: ${cutText(label, LABEL_MAX)}`;
  const button = make(document, "button", { class: "ot-btn is-primary" }, words);
  button.addEventListener("click", () => void click(button, point, label));
  document.querySelector("#agent-card-host")?.append(button);
  offer = button;
  window.setTimeout(() => button.remove(), OFFER_MS);
}

async function click(
  button: HTMLButtonElement,
  point: GroundedPoint,
  label: string,
): Promise<void> {
  button.disabled = true;
  let answer: { ok?: boolean; reason?: string };
  try {
    answer = Object(await window.cua.actuatePoint(point, true));
  } catch {
    answer = {};
  }
  button.remove();
  const { ok, reason = "failed" } = answer;
  showStatus(ok ? `Clicked ${label}` : `Couldn't do it (${reason})`);
}
