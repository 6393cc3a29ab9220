/**
 * NAME     skills: the user's own skills, and the form that adds one
 * PURPOSE  A skill that was added is on at once. The page says so only if that is true.
 * SCOPE    bindSkillImport, refreshSkillsList
 */
import { createLog, noAnswerIn } from "#page/lib/common/log.ts";
import { make } from "#page/lib/dom/make.ts";
import { onSinglePress } from "#page/lib/dom/single-press.ts";
import { KnowledgeView, type SkillRow } from "#page/lib/settings/knowledge-view.ts";
import { whileBusy } from "../controls/busy.ts";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { clearNotice, showStatus } from "../status.ts";

const noAnswer = noAnswerIn(createLog("skills"));
const MAX_ACTIVE = 32;
/** The notice that offers to undo. */
const REMOVED = "skill-removed";

let painting = 0;
/** Each change sends the whole list, so it starts from what the previous one stored. Never rejects. */
let changing: Promise<unknown> = Promise.resolve();

export function bindSkillImport(): void {
  const text = field("skill-text");
  const file = field("skill-file");
  onSinglePress(byId("skill-paste"), () => {
    showForm(Boolean(byId("skill-form").hidden));
    note("");
  });
  byId("skill-cancel").addEventListener("click", () => {
    closeForm();
    note("");
  });
  byId("skill-add").addEventListener("click", () => {
    if (!text.value.trim()) {
      note("Paste the skill’s text first.", "warn");
      return text.focus();
    }
    void whileBusy(byId("skill-add"), "Adding", async () => {
      if (await addSkill(text.value, "")) closeForm();
    });
  });
  byId("skill-choose").addEventListener("click", () => {
    file.value = ""; // so that the same file can be chosen again
    file.click();
  });
  file.addEventListener("change", () => {
    const chosen = file instanceof HTMLInputElement ? file.files?.[0] : null;
    if (chosen) void addFile(chosen);
  });
}

/** Never rejects. */
export async function refreshSkillsList(): Promise<void> {
  const { ov } = window;
  const mine = ++painting;
  await changing; // or the switches would go back for a moment
  const [listed, apps, active] = await Promise.all([
    ov.skillsList({}).catch(noAnswer),
    ov.appSkillsList().catch(noAnswer),
    readActive(),
  ]);
  if (mine !== painting) return;
  const appSkills = apps?.ok ? apps.skills : [];
  byId("skills-built-in").hidden = !KnowledgeView.builtInShown(apps);
  byId("skills-built-in-line").textContent = KnowledgeView.builtInLine(appSkills);
  const rows = KnowledgeView.ownSkillRows(
    listed?.ok ? listed.skills : [],
    appSkills,
    new Set(active),
  );
  const focused = document.activeElement?.closest("#skills-list button");
  byId("skills-list").replaceChildren(...rows.map(makeRow));
  if (focused) focusSame(focused);
  byId("skills-list").hidden = rows.length === 0;
}

/** The list is also painted again when the user returns to the window. */
function focusSame(gone: Element): void {
  const nameOf = (button: Element) => button.ariaLabel ?? button.getAttribute("aria-labelledby");
  const buttons = [...byId("skills-list").querySelectorAll("button")];
  buttons.find((button) => nameOf(button) === nameOf(gone))?.focus();
}

function makeRow(row: SkillRow): HTMLElement {
  const labelId = `skill-${row.kind}-${row.slug}`;
  const item = make(
    document,
    "li",
    { class: "ot-row" },
    make(
      document,
      "div",
      {},
      make(document, "b", { id: labelId }, row.name),
      row.hint ? make(document, "small", {}, row.hint) : null,
    ),
  );
  if (row.remove) {
    const button = make(
      document,
      "button",
      { class: "ot-btn is-quiet", "aria-label": `Remove ${row.name}` },
      "Remove",
    );
    onSinglePress(button, () => void whileBusy(button, "Removing", () => remove(row)));
    item.append(button);
  }
  if (row.toggle) {
    const toggle = make(document, "button", {
      class: "ot-switch",
      role: "switch",
      "aria-checked": String(row.on),
      "aria-labelledby": labelId,
    });
    toggle.addEventListener("click", () => void flip(row, toggle));
    item.firstElementChild?.addEventListener("click", () => toggle.click());
    item.append(toggle);
  }
  return item;
}

async function flip({ slug, name }: SkillRow, toggle: HTMLElement): Promise<void> {
  const on = toggle.ariaChecked !== "true";
  toggle.ariaChecked = String(on);
  const isSet = await setActive(slug, on);
  note(isSet ? "" : `Couldn’t switch ${name} ${on ? "on" : "off"}. ${whyNot(on)}`, "warn");
  if (!isSet) await refreshSkillsList();
}

async function remove(skill: SkillRow): Promise<void> {
  const { kind, slug, name } = skill;
  const { ov } = window;
  const request = kind === "app" ? ov.appSkillsDelete(slug) : ov.skillsRemove(slug);
  const answer = await request.catch(noAnswer);
  if (answer?.ok && kind === "playbook") await setActive(slug, false);
  note(answer?.ok ? "" : `Couldn’t remove ${name}. Try again.`, "warn");
  await refreshSkillsList();
  byId("skill-paste").focus();
  if (answer?.ok) offerUndo(skill);
}

function offerUndo(skill: SkillRow, { hasFailed = false } = {}): void {
  const { kind, slug, name, on } = skill;
  async function undo(): Promise<void> {
    const answer = await window.ov.skillsRestore().catch(noAnswer);
    if (!answer?.ok) offerUndo(skill, { hasFailed: true });
    else if (kind === "playbook" && on) await setActive(slug, true);
    await refreshSkillsList();
  }
  const what = hasFailed ? `Couldn’t bring ${name} back.` : `${name} removed.`;
  showStatus(what, {
    key: REMOVED,
    ...(hasFailed && { kind: "error" }),
    action: { label: hasFailed ? "Try Again" : "Undo", run: undo },
  });
}

async function addFile(file: File): Promise<void> {
  const problem = KnowledgeView.skillFileProblem(file);
  if (problem) return note(problem, "warn");
  const text = await file.text().catch(noAnswer);
  if (text === null) return note("That file couldn’t be read.", "warn");
  await addSkill(text, file.name);
}

async function addSkill(markdown: string, fileName: string): Promise<boolean> {
  clearNotice(REMOVED); // it may be the same skill again
  const answer = await window.ov.skillsImport({ markdown, fileName }).catch(noAnswer);
  if (!answer?.ok) {
    note(answer?.reason || "Couldn’t add the skill.", "warn");
    return false;
  }
  const isOn = await setActive(answer.slug, true);
  const name = answer.name || "your skill";
  if (isOn) note(`Added ${name}. It’s on.`, "ok");
  else note(`Added ${name}, but it’s off. ${whyNot(true)}`, "warn");
  await refreshSkillsList();
  return true;
}

/** Resolves to whether the stored list holds the change. */
function setActive(slug: string, on: boolean): Promise<boolean> {
  const change = changing.then(() => changeActive(slug, on));
  changing = change;
  return change;
}

/** Sends the whole list, so skills without a row here keep their state. */
async function changeActive(slug: string, on: boolean): Promise<boolean> {
  const others = (await readActive()).filter((one) => one !== slug);
  if (on && others.length >= MAX_ACTIVE) return false;
  const answer = await window.ov.skillsSetActive(on ? [...others, slug] : others).catch(noAnswer);
  if (!answer?.ok) return false;
  if (pageState.settings) pageState.settings.activeSkills = answer.activeSkills;
  return answer.activeSkills.includes(slug) === on;
}

/** A skill can be switched on outside this page. */
async function readActive(): Promise<readonly string[]> {
  const stored = await window.ov.settingsGet().catch(noAnswer);
  if (stored && pageState.settings) pageState.settings.activeSkills = stored.activeSkills;
  return stored?.activeSkills ?? pageState.settings?.activeSkills ?? [];
}

function whyNot(on: boolean): string {
  const isFull = (pageState.settings?.activeSkills.length ?? 0) >= MAX_ACTIVE;
  return on && isFull ? `${MAX_ACTIVE} skills are on. Switch one off first.` : "Try again.";
}

function showForm(open: boolean): void {
  byId("skill-form").hidden = !open;
  byId("skill-paste").ariaExpanded = String(open);
  if (!open) return;
  byId("skill-form").scrollIntoView({ block: "nearest" });
  field("skill-text").focus({ preventScroll: true });
}

function closeForm(): void {
  showForm(false);
  field("skill-text").value = "";
  byId("skill-paste").focus();
}

/** The line stands at the end of the page, often below the part that is in view. */
function note(text: string, tone = ""): void {
  const line = byId("skill-note");
  line.textContent = text;
  line.dataset["tone"] = tone;
  if (text) line.scrollIntoView({ block: "nearest" });
}
