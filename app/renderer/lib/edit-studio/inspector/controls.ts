/**
 * NAME     controls: one control for each kind of row
 * PURPOSE  A changed value goes to the main process, and its answer is drawn.
 */
import { isRecord } from "#page/lib/common/records.ts";
import { isOk } from "../shell/answers.ts";
import { button, el } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { EditStudioView, type ViewOption, type ViewRow } from "../view/index.ts";
import { arrows, stopOf } from "./radios.ts";
import { range } from "./range.ts";
import { tags } from "./tags.ts";
import { keepRefused, typedField } from "./typed-field.ts";

export function control(page: StudioPage, row: ViewRow): HTMLElement {
  switch (row.kind) {
    case "menu":
      return menu(page, row);
    case "segmented":
      return segmented(page, row);
    case "switch":
      return switchOf(page, row);
    case "stepper":
      return stepper(page, row);
    case "slider":
      return slider(page, row);
    case "text":
      return text(page, row);
    case "choose":
      return choose(page, row);
    case "tags":
      return tags(page, row);
    case "range":
      return range(page, row);
  }
}

/** The focus moves at once: a slow answer must not take it from where the user has gone on. */
function setRow(page: StudioPage, { path }: ViewRow, value: unknown, key: string): void {
  page.focusKey(key);
  void page.setField(path, value);
}

function menu(page: StudioPage, row: ViewRow): HTMLElement {
  const made = el(
    "select",
    { class: "ot-select", "data-key": row.key, "aria-label": row.label, disabled: row.disabled },
    row.options.map(({ label, selected, disabled }, at) =>
      el("option", { value: at, selected, disabled }, label),
    ),
  );
  made.addEventListener("change", () => {
    const option = row.options[Number(made.value)];
    if (option) setRow(page, row, option.value, row.key);
  });
  return made;
}

function segmented(page: StudioPage, row: ViewRow): HTMLElement {
  const { options } = row;
  const stop = stopOf(options);
  const pick = (option: ViewOption) => setRow(page, row, option.value, option.key);
  const radios = options.map((option) => {
    const { key, label, selected, disabled } = option;
    const attributes = {
      role: "radio",
      "aria-checked": String(selected),
      tabindex: option === stop ? 0 : -1,
    };
    const radio = button({ key, label, class: "", disabled, attributes }, () => {
      if (!selected) pick(option);
    });
    arrows(radio, options, option, pick);
    return radio;
  });
  return el("div", { class: "ot-seg", role: "radiogroup", "aria-label": row.label }, radios);
}

function switchOf(page: StudioPage, row: ViewRow): HTMLElement {
  const { key, label, disabled, values } = row;
  const isOn = values ? isSameValue(row.value, values.on) : row.value === true;
  const next = values ? (isOn ? values.off : values.on) : !isOn;
  const attributes = { role: "switch", "aria-checked": String(isOn) };
  const look = { key, label: "", name: label, class: "ot-switch", disabled, attributes };
  return button(look, () => setRow(page, row, next, key));
}

const isSameValue = (value: unknown, on: unknown): boolean =>
  value === true || JSON.stringify(value) === JSON.stringify(on);

const readout = ({ value, unit }: ViewRow): string =>
  typeof value === "number" ? `${value}${unit ? ` ${unit}` : ""}` : "–";

function stepper(page: StudioPage, row: ViewRow): HTMLElement {
  const { key, label, disabled, min = -Infinity, max = Infinity, step = 1 } = row;
  const value = Number(row.value ?? (Number.isFinite(min) ? min : 0));
  const stepButton = (way: "down" | "up", sign: string, next: number) =>
    button(
      {
        key: `${key}.${way}`,
        label: sign,
        name: `${label}: ${way === "up" ? "more" : "less"}`,
        disabled: disabled || next < min || next > max,
      },
      () => setRow(page, row, Number(next.toFixed(6)), `${key}.${way}`),
    );
  return el(
    "div",
    { class: "ws-stepper", role: "group", "aria-label": label },
    stepButton("down", "−", value - step),
    el("output", {}, readout(row)),
    stepButton("up", "+", value + step),
  );
}

function slider(page: StudioPage, row: ViewRow): HTMLElement {
  const { key, label, disabled, min = 0, max = 100, step = 1 } = row;
  const input = el("input", {
    type: "range",
    "data-key": key,
    "aria-label": label,
    min,
    max,
    step,
    disabled,
    value: Number(row.value ?? min),
  });
  const output = el("output", {}, readout(row));
  input.addEventListener("input", () => {
    output.textContent = readout({ ...row, value: Number(input.value) });
  });
  input.addEventListener("change", () => setRow(page, row, Number(input.value), key));
  return el("div", { class: "ws-range" }, input, output);
}

function text(page: StudioPage, row: ViewRow): HTMLElement {
  const { key, label, disabled, max, placeholder, item } = row;
  const value = typeof row.value === "string" ? row.value : "";
  const look = { key, name: label, value, placeholder, disabled, max };
  return typedField(page, look, (typed) => {
    if (typed === value) return true;
    if (item && !EditStudioView.itemValue(row, typed)) return true;
    const sent = item
      ? page.changeField(row.path, (list) => EditStudioView.changedList(row, typed, list))
      : page.setField(row.path, typed.trim() || null);
    void keepRefused(page, { [key]: typed }, sent);
    return true;
  });
}

function choose(page: StudioPage, row: ViewRow): HTMLElement {
  const { key, path, pick, chosen, action, disabled } = row;
  const { state, studio } = page;
  const label = action?.label ?? "Choose…";
  const name = action?.name;
  const ask = button({ key, label, name, disabled: disabled || state.picking }, () =>
    chooseFile(page, key, () => (pick ? studio.pick(pick) : studio.choose(path))),
  );
  return el("div", { class: "ws-choose" }, chosen ? el("small", {}, chosen) : null, ask);
}

/** `open` brings the main process's file panel up. The focus goes back to the control with the key. */
export async function chooseFile(
  page: StudioPage,
  key: string,
  open: () => Promise<unknown>,
): Promise<void> {
  const { state } = page;
  state.picking = true;
  page.render();
  const answer = await page.send(open().finally(() => (state.picking = false)));
  const { line, why } = isRecord(answer) ? answer : {};
  if (typeof line === "string") page.say(line);
  else if (state.st && (!isOk(answer) || why === "failed")) page.say("I couldn’t keep that choice");
  page.returnTo(key);
}
