/**
 * NAME     finish: first run's last step, and the end of first run
 * PURPOSE  Moxel draws once on the real screen, then goes to the notch or beside the clock.
 * SCOPE    buildDone, frFinish
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { FirstRunResume } from "#page/lib/first-run/resume.ts";
import { PlatformFace } from "#page/lib/words/platform-face.ts";
import { adoptSettings } from "../appearance.ts";
import { byId, keycaps } from "../elements.ts";
import { clearNotice, showStatus } from "../status.ts";
import { cardRow, heading, showError, switchButton } from "./frame.ts";
import { frGuideShow } from "./guide-link.ts";
import { fr, isAt } from "./state.ts";

const log = createLog("first-run");
/** The guide stays away while Moxel stands on the overlay. Longer than a demonstration is ever shown. */
const DEMO_REST_MS = 17_000;
/** Moxel is on the way to the notch or the clock. Longer than Finish ever takes. */
const FINISH_REST_MS = 60_000;

export function buildDone(): Node[] {
  const demo = textButton("Draw for me", (button) => void playDemo(button));
  demo.classList.add("fr-demo");
  demo.dataset["guide"] = "demo";
  const rows = [cardRow("Watch him draw", "He marks the Finish button", demo)];
  if (!fr.context.keysBlocked) {
    const caps = make(
      document,
      "span",
      { class: "ot-keys" },
      ...keycaps(PlatformFace.caps("talk")),
    );
    rows.push(cardRow("Ask out loud", "Hold these keys, in any app", caps));
  }
  const typing = fr.context.keysBlocked ? "Type a question" : "Or type";
  const hint = fr.hasNotch ? "first-run.type-hint" : "first-run.type-hint-icon";
  rows.push(cardRow(typing, PlatformFace.say(hint)));
  if (PlatformFace.pinStep) {
    const open = textButton("Taskbar settings", () => void window.ov.permOpenSettings("taskbar"));
    rows.push(cardRow("Keep him in sight", PlatformFace.say("first-run.pin-icon"), open));
  }
  if (fr.login?.available) {
    const label = "Open at login";
    const toggle = switchButton(label, fr.openAtLogin, (on) => (fr.openAtLogin = on));
    rows.push(cardRow(label, PlatformFace.say("settings.login-hint"), toggle));
  }
  return [
    ...heading("You’re all set", PlatformFace.say("first-run.done-lead")),
    make(document, "div", { class: "fr-card" }, ...rows),
  ];
}

function textButton(label: string, press: (button: HTMLButtonElement) => void): HTMLButtonElement {
  const button = make(document, "button", { type: "button", class: "ot-btn" }, label);
  button.addEventListener("click", () => press(button));
  return button;
}

/** Asks whether the app can be opened at login, which only an installed app can. */
export async function readLoginItem(): Promise<void> {
  fr.login = await window.ov.hostLoginItem().catch(() => null);
  fr.openAtLogin = fr.login?.on === true;
}

export async function frFinish(): Promise<void> {
  const { ov } = window;
  const next = byId("fr-next");
  fr.busy = true;
  showError("");
  next.toggleAttribute("disabled", true);
  next.textContent = "Finishing…";
  fr.guide?.rest(FINISH_REST_MS);
  try {
    if (document.body.dataset["packaged"] === "true") await useAccountForAnswers();
    if (fr.login?.available) await ov.loginItemSet(fr.openAtLogin).catch(() => null);
    const answer = await ov.onboardingFinish();
    if (!answer.ok) throw new Error(answer.reason);
    leave();
    if (answer.home === "settings")
      showStatus(PlatformFace.say("notice.panel-failed"), { sticky: true });
  } catch (error) {
    log.error("setup did not finish:", error);
    showError("Setup couldn’t finish. Try again.");
    next.toggleAttribute("disabled", false);
    next.textContent = "Finish";
    next.focus();
    fr.guide?.rest(0);
  } finally {
    fr.busy = false;
  }
}

async function useAccountForAnswers(): Promise<void> {
  try {
    adoptSettings(await window.ov.settingsSet({ provider: "managed" }));
  } catch (error) {
    log.warn("the provider was not saved:", error);
  }
}

function leave(): void {
  FirstRunResume.clear(attempt(() => window.localStorage));
  byId("firstrun").hidden = true;
  byId("settings").hidden = false;
  clearNotice(); // from a sign-in during setup
  fr.guide?.release();
  fr.flow?.dispose();
  void window.ov.releaseFocus().catch(() => undefined);
}

/** Call it when the demonstration has left the screen. */
export function demoCleared(): void {
  if (!fr.busy) fr.guide?.rest(0);
}

async function playDemo(button: HTMLButtonElement): Promise<void> {
  button.disabled = true;
  button.textContent = "Drawing…";
  const { x, y, width: w, height: h } = byId("fr-next").getBoundingClientRect();
  fr.context.demoShown = true;
  fr.guide?.rest(DEMO_REST_MS);
  frGuideShow();
  const answer = await window.ov
    .onboardingDrawDemo({ rect: { x, y, w, h } })
    .catch((error: unknown) => log.warn("the demo failed:", error));
  const isShown =
    typeof answer === "object" && answer !== null && "ok" in answer && answer.ok === true;
  button.textContent = isShown ? "Show me again" : "Couldn’t draw right now";
  button.disabled = false;
  if (isAt("done")) button.focus();
}
