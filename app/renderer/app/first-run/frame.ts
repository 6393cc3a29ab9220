/**
 * NAME     frame: the parts of first run that every step shares
 * PURPOSE  The rail of steps, the counter, the heading and the error line look the same throughout.
 * SCOPE    frPaintRail, frPaintBars, frPaintSkip, and the pieces that steps build their bodies with
 */
import { make, makeSvg } from "#page/lib/dom/make.ts";
import { FirstRunGuide } from "#page/lib/first-run/guide/index.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { byId } from "../elements.ts";
import { fr, FR_STEPS, isAt, type StepName } from "./state.ts";

const TICK = "M3.5 8.5l3 3 6-6.5";
const BOX_ICON =
  "M4 3.2h8a2.2 2.2 0 0 1 2.2 2.2v5.2a2.2 2.2 0 0 1-2.2 2.2H4a2.2 2.2 0 0 1-2.2-2.2V5.4A2.2 2.2 0 0 1 4 3.2z";

export const MICROPHONE_ICON =
  "M8 1.8a2.2 2.2 0 0 0-2.2 2.2v3.6a2.2 2.2 0 0 0 4.4 0V4A2.2 2.2 0 0 0 8 1.8zM3.6 7.4a4.4 4.4 0 0 0 8.8 0M8 11.8v2.4";
const LOCK_ICON =
  "M5 7h6a2 2 0 0 1 2 2v3a2 2 0 0 1-2 2H5a2 2 0 0 1-2-2V9a2 2 0 0 1 2-2zM5.3 7V4.9a2.7 2.7 0 0 1 5.4 0V7";
const asksForMore = PlatformFace.grants.length > 1;

const RAIL: Record<StepName, { title: string; line: string; icon: string }> = {
  welcome: {
    title: "Welcome",
    line: "Pick his colour",
    icon: "M8 1.8c2.6 2.9 4.4 5.2 4.4 7.8a4.4 4.4 0 0 1-8.8 0C3.6 7 5.4 4.7 8 1.8z",
  },
  answers: {
    title: "Account",
    line: "Sign in or sign up",
    icon: `${BOX_ICON}M4.3 6.2L8 8.8l3.7-2.6`,
  },
  about: {
    title: "About you",
    line: "Name and language",
    icon: "M8 2.4a2.8 2.8 0 1 0 0 5.6 2.8 2.8 0 0 0 0-5.6M2.8 13.8c.6-2.3 2.5-3.4 5.2-3.4s4.6 1.1 5.2 3.4",
  },
  permissions: {
    title: asksForMore ? "Permissions" : "Microphone",
    line: asksForMore ? "What he may use" : "So he can hear you",
    icon: asksForMore ? LOCK_ICON : MICROPHONE_ICON,
  },
  keys: {
    title: "Your keys",
    line: "Try all three",
    icon: `${BOX_ICON}M4.7 6.4h.1M8 6.4h.1M11.2 6.4h.1M5.5 9.6h5`,
  },
  consent: {
    title: "Good to know",
    line: "When he looks and listens",
    icon: "M1.5 8C3 5.2 5.2 3.7 8 3.7s5 1.5 6.5 4.3c-1.5 2.8-3.7 4.3-6.5 4.3S3 10.8 1.5 8zM8 6.2a1.8 1.8 0 1 0 0 3.6 1.8 1.8 0 0 0 0-3.6",
  },
  done: {
    title: "Ready",
    line: "Watch him draw",
    icon: "M2.5 13.5l.8-3.4 7.3-7.3a1.5 1.5 0 0 1 2.1 0l.5.5a1.5 1.5 0 0 1 0 2.1l-7.3 7.3zM9.5 4l2.5 2.5",
  },
};

/** A finished step is a button that leads back to it. */
export function frPaintRail(goTo: (step: number) => void): void {
  const entries = FR_STEPS.map((name, index) => {
    const isPast = index < fr.step;
    const { title, line, icon } = RAIL[name];
    const inside = [
      make(document, "i", {}, drawIcon(isPast ? TICK : icon)),
      make(document, "b", {}, title),
      make(document, "small", {}, line),
    ];
    if (!isPast) {
      const current = index === fr.step && "step";
      return make(document, "div", { class: "fr-step", "aria-current": current }, ...inside);
    }
    const button = make(document, "button", { type: "button", class: "fr-step" }, ...inside);
    button.addEventListener("click", () => goTo(index));
    return button;
  });
  byId("fr-steps").replaceChildren(...entries.map((entry) => make(document, "li", {}, entry)));
}

export function frPaintBars(): void {
  byId("fr-count").textContent = `Step ${fr.step + 1} of ${FR_STEPS.length}`;
  byId("fr-bars").replaceChildren(
    ...FR_STEPS.map((_, index) => make(document, "i", { class: index <= fr.step && "is-on" })),
  );
}

/** Offers "Skip for now" while the step has something left to do. */
export function frPaintSkip(): void {
  const skip = byId("fr-skip");
  const hadFocus = skip === document.activeElement;
  skip.hidden = !hasSomethingToSkip();
  if (hadFocus && skip.hidden) byId("fr-next").focus();
}

function hasSomethingToSkip(): boolean {
  const { flow, context } = fr;
  if (isAt("permissions"))
    return PlatformFace.grants.some((kind) => flow?.phase(kind) !== "granted");
  if (isAt("keys")) return FirstRunGuide.CHORDS.some((chord) => !context.chords?.[chord]);
  return isAt("about");
}

/** `isNews`: the line tells of something that goes well. */
export function showError(message: string, { isNews = false } = {}): void {
  byId("fr-err").textContent = message;
  byId("fr-err").classList.toggle("is-news", isNews);
}

/** The slot is named by the heading, so a screen reader says it when the focus moves into a new step. */
export function heading(title: string, lead: string): Node[] {
  return [
    make(document, "h1", { id: "fr-title" }, title),
    make(document, "p", { class: "fr-lead" }, lead),
  ];
}

export function drawIcon(d: string, size = 16): SVGElement {
  const box = { width: size, height: size, viewBox: "0 0 16 16" };
  const path = makeSvg(document, "path", { d });
  return makeSvg(document, "svg", { class: "set-glyph", "aria-hidden": "true", ...box }, path);
}

/** One row of a card: what it is about, and its control. */
export function cardRow(title: string, line: string, ...control: Node[]): HTMLElement {
  const words = make(
    document,
    "div",
    {},
    make(document, "b", {}, title),
    make(document, "small", {}, line),
  );
  return make(document, "div", { class: "ot-row" }, words, ...control);
}

export function switchButton(
  label: string,
  on: boolean,
  onChange: (on: boolean) => void,
): HTMLElement {
  const button = make(document, "button", {
    type: "button",
    class: "ot-switch",
    role: "switch",
    "aria-checked": String(on),
    "aria-label": label,
  });
  button.addEventListener("click", () => {
    const next = button.getAttribute("aria-checked") !== "true";
    button.setAttribute("aria-checked", String(next));
    onChange(next);
  });
  return button;
}
