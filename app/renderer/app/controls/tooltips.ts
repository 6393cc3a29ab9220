/**
 * NAME     tooltips: one floating tip for every element with `data-tip`
 * PURPOSE  The tip appears after a pause and always stays inside the window.
 * SCOPE    startTooltips
 */
import { byId } from "../elements.ts";

const TIP_DELAY_MS = 350;
const GAP_PX = 6;
const MARGIN_PX = 4;

export function startTooltips(): void {
  const tip = byId("set-tip");
  let current: HTMLElement | null = null;
  let timer = 0;

  function hide(): void {
    window.clearTimeout(timer);
    tip.hidden = true;
  }

  function pointAt(element: HTMLElement | null): void {
    if (element === current) return;
    current = element;
    hide();
    if (!element) return;
    timer = window.setTimeout(() => {
      tip.textContent = element.dataset["tip"] ?? "";
      tip.hidden = tip.textContent === "";
      placeTip(tip, element);
    }, TIP_DELAY_MS);
  }

  document.addEventListener("pointerover", ({ target }) =>
    pointAt(target instanceof Element ? target.closest<HTMLElement>("[data-tip]") : null),
  );
  document.documentElement.addEventListener("pointerleave", () => pointAt(null));
  for (const type of ["pointerdown", "keydown", "scroll", "blur"])
    window.addEventListener(type, hide, true);
}

function placeTip(tip: HTMLElement, element: HTMLElement): void {
  const { left, width, top, bottom } = element.getBoundingClientRect();
  const centred = left + (width - tip.offsetWidth) / 2;
  const fitsBelow = bottom + GAP_PX + tip.offsetHeight <= innerHeight - MARGIN_PX;
  const y = fitsBelow ? bottom + GAP_PX : top - GAP_PX - tip.offsetHeight;
  tip.style.left = `${Math.max(MARGIN_PX, Math.min(centred, innerWidth - MARGIN_PX - tip.offsetWidth))}px`;
  tip.style.top = `${Math.max(MARGIN_PX, y)}px`;
}
