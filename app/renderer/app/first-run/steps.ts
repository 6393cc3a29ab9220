/**
 * NAME     steps: builds each step of first run, and moves between them
 * PURPOSE  A step is built from the current state each time it is shown, so it can be revisited.
 * SCOPE    frPaint, frNext, frSkip, frBack, frSaveAbout, syncSignedIn
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import { createLog } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { FirstRunResume } from "#page/lib/first-run/resume.ts";
import { MoxelCharacter } from "#page/lib/moxel/character/index.ts";
import { lidPolygon } from "#page/lib/moxel/character/life/lids.ts";
import { MoxelLanguages } from "#page/lib/words/languages.ts";
import type { MoxelSkin } from "#bridge/types/settings.ts";
import { adoptSettings, paintSkin } from "../appearance.ts";
import { enhanceSelect } from "../controls/select-box.ts";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { bindSkinPicker, chooseSkin, SKIN_NOT_SAVED } from "../settings-pages/skin-picker.ts";
import { agreement, buildAccount, paintWaysIn, readSignedIn } from "./account-step.ts";
import { buildDone } from "./finish.ts";
import {
  drawIcon,
  frPaintBars,
  frPaintRail,
  frPaintSkip,
  heading,
  MICROPHONE_ICON,
  showError,
} from "./frame.ts";
import { buildPermissions } from "./grants.ts";
import { frGuideShow } from "./guide-link.ts";
import { buildKeys } from "./keys-step.ts";
import { fr, FR_STEPS, isAt, type StepName, stepName } from "./state.ts";

const log = createLog("first-run");
const MAX_NAME = 80;
const MAX_ROLE = 120;
const ANY_LANGUAGE = "auto";
const HAPPY = { lo: 0.34, bend: 0.8 };
/** The account for which the About step was built. */
let aboutEpoch: number | undefined;
/** What its fields showed then, or what was last saved from them. The account's own values can arrive later. */
let aboutSaved = { userName: "", role: "", sttLanguage: ANY_LANGUAGE };
const SKINS: Record<MoxelSkin, string> = {
  turquoise: "Turquoise",
  coral: "Coral",
  yellow: "Yellow",
  purple: "Purple",
  white: "White",
};

const STEPS: Record<StepName, { build: () => Node[]; next?: string }> = {
  welcome: { build: buildWelcome, next: "Get started" },
  answers: { build: () => buildAccount(frNext) },
  about: { build: buildAbout },
  permissions: { build: buildPermissions },
  keys: { build: buildKeys },
  consent: { build: buildConsent, next: "I understand" },
  done: { build: buildDone, next: "Finish" },
};

const FACTS = [
  {
    icon: "M1.5 8C3 5.2 5.2 3.7 8 3.7s5 1.5 6.5 4.3c-1.5 2.8-3.7 4.3-6.5 4.3S3 10.8 1.5 8zM8 6.2a1.8 1.8 0 1 0 0 3.6 1.8 1.8 0 0 0 0-3.6",
    title: "He looks when you ask",
    line: "A picture of your screen goes out with your question, to get you the answer.",
  },
  {
    icon: MICROPHONE_ICON,
    title: "He listens while you hold his keys",
    line: "And in anything you start yourself, such as a conversation.",
  },
  {
    icon: "M5.2 5.2h5.6v5.6H5.2zM8 1.8a6.2 6.2 0 1 0 0 12.4A6.2 6.2 0 0 0 8 1.8",
    title: "You can always cut in",
    line: "Hold the talk keys while he speaks. He stops and listens.",
  },
  {
    icon: "M8 1.8a6.2 6.2 0 1 0 0 12.4A6.2 6.2 0 0 0 8 1.8M5.4 8.2l1.8 1.8 3.4-3.8",
    title: "He asks before it matters",
    line: "Tell him what to do in an app. He asks before he sends or deletes anything.",
  },
];

export function frPaint(): void {
  const name = stepName();
  const { build, next = "Continue" } = STEPS[name];
  const needsAccount = name === "answers" && !fr.context.signedIn;
  FirstRunResume.save(
    attempt(() => window.localStorage),
    name,
    Date.now(),
  );
  frPaintRail((step) => void goTo(step));
  frPaintBars();
  showError("");
  byId("fr-slot").replaceChildren(...build());
  paintSkin(pageState.skin); // marks the swatch
  byId("fr-next").textContent = next;
  byId("fr-next").toggleAttribute("disabled", needsAccount);
  frPaintSkip();
  byId("fr-back").hidden = fr.step === 0;
  byId("fr-legal").hidden = !needsAccount;
  byId("fr-form").scrollTop = 0;
  if (name === "answers") {
    byId("fr-legal").replaceChildren(...agreement());
    paintWaysIn();
    void syncSignedIn();
  }
  frGuideShow();
}

/** Builds the account step anew if the user has been signed in or out meanwhile. */
export async function syncSignedIn(): Promise<void> {
  if (!(await readSignedIn()) || !isAt("answers")) return;
  frPaint();
  focusStep();
}

export function frNext(): void {
  void goTo(Math.min(fr.step + 1, FR_STEPS.length - 1));
}

/** Moves on without the step's answers. */
export function frSkip(): void {
  if (!fr.busy) show(Math.min(fr.step + 1, FR_STEPS.length - 1));
}

export function frBack(): void {
  if (fr.step > 0) void goTo(fr.step - 1);
}

/** Does nothing on other steps. A failure is only logged: Settings has the same fields. */
export async function frSaveAbout(): Promise<void> {
  if (!isAt("about") || !pageState.settings) return;
  const text = (id: string, max: number) => cutText(field(id).value.trim(), max);
  const [userName, role] = [text("fr-name", MAX_NAME), text("fr-role", MAX_ROLE)];
  const sttLanguage = field("fr-lang").value;
  const patch = {
    ...(userName !== aboutSaved.userName && { userName }),
    ...(role !== aboutSaved.role && { account: { role } }),
    ...(sttLanguage !== aboutSaved.sttLanguage && { sttLanguage }),
  };
  if (Object.keys(patch).length === 0) return;
  try {
    const answer = await window.ov.settingsSet(patch, aboutEpoch);
    adoptSettings(answer);
    if (!answer._writeError) aboutSaved = { userName, role, sttLanguage };
  } catch (error) {
    log.warn("About you was not saved:", error);
  }
}

/** Answers are saved on the way back too. */
async function goTo(step: number): Promise<void> {
  if (fr.busy || fr.held) return;
  fr.busy = true; // a second press must not skip a step
  await frSaveAbout();
  fr.busy = false;
  show(step);
}

function show(step: number): void {
  if (fr.held) return;
  fr.step = step;
  frPaint();
  focusStep();
}

/** Starts the keyboard at the step's first control, which the guide usually stands beside. */
function focusStep(): void {
  const first = byId("fr-slot").querySelector<HTMLElement>(
    "button:not([tabindex='-1'], [hidden], [aria-disabled]), input",
  );
  (first ?? byId("fr-next")).focus({ preventScroll: true });
}

function buildWelcome(): Node[] {
  const swatches = Object.entries(SKINS).map(([skin, label]) => {
    const drawing = make(document, "span", { "aria-hidden": "true" });
    drawing.innerHTML = MoxelCharacter.markup({ uid: `fr-${skin}`, size: 120, skin, title: "" });
    for (const side of ["l", "r"] as const)
      drawing.style.setProperty(`--happy-${side}`, lidPolygon(side, HAPPY));
    const attributes = { type: "button", role: "radio", class: "fr-skin", "data-skin": skin };
    return make(document, "button", attributes, drawing, label);
  });
  const group = make(
    document,
    "div",
    {
      class: "fr-card fr-skins",
      role: "radiogroup",
      "aria-label": "Moxel’s colour",
      "data-guide": "skins",
    },
    ...swatches,
  );
  bindSkinPicker(group, (skin) => void pick(skin));
  return [...heading("Meet Moxel", "He answers out loud and draws to show you the way."), group];
}

async function pick(skin: MoxelSkin): Promise<void> {
  const saving = chooseSkin(skin);
  fr.context.picked = true;
  fr.guide?.setSkin(skin);
  frGuideShow();
  const isSaved = await saving;
  if (isAt("welcome")) showError(isSaved ? "" : SKIN_NOT_SAVED);
  fr.guide?.setSkin(pageState.skin);
}

function buildAbout(): Node[] {
  const { settings } = pageState;
  aboutEpoch = settings?.accountEpoch;
  const language = make(
    document,
    "select",
    { id: "fr-lang", "aria-label": "Language you speak" },
    make(document, "option", { value: ANY_LANGUAGE }, "Any language (automatic)"),
    ...MoxelLanguages.MOXEL_LANGUAGES.map((it) =>
      make(document, "option", { value: it.code }, MoxelLanguages.label(it)),
    ),
  );
  const card = make(
    document,
    "div",
    { class: "fr-card fr-fields" },
    textField("fr-name", "Name", settings?.userName, MAX_NAME, "What Moxel calls you"),
    textField("fr-role", "Role", settings?.account.role, MAX_ROLE, "Such as teacher or designer"),
    make(
      document,
      "div",
      { class: "fr-field" },
      make(document, "b", {}, "Language you speak"),
      language,
    ),
  );
  enhanceSelect(language);
  language.value = settings?.sttLanguage ?? ANY_LANGUAGE;
  aboutSaved = {
    userName: settings?.userName ?? "",
    role: settings?.account.role ?? "",
    sttLanguage: language.value,
  };
  return [...heading("About you", "You can change any of this later in Settings."), card];
}

function textField(id: string, label: string, value = "", maxlength: number, placeholder: string) {
  const input = make(document, "input", {
    id,
    class: "ot-field",
    maxlength,
    placeholder,
    autocomplete: "off",
    "data-guide": id === "fr-name" && "name",
  });
  input.value = value;
  return make(
    document,
    "div",
    { class: "fr-field" },
    make(document, "label", { for: id }, label),
    input,
  );
}

function buildConsent(): Node[] {
  const facts = FACTS.map(({ icon, title, line }) =>
    make(
      document,
      "li",
      {},
      drawIcon(icon, 20),
      make(document, "div", {}, make(document, "h2", {}, title), make(document, "p", {}, line)),
    ),
  );
  return [
    ...heading("Good to know", "You decide when Moxel looks, listens and acts."),
    make(document, "ul", { class: "fr-card fr-facts" }, ...facts),
  ];
}
