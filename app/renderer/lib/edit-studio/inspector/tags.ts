/**
 * NAME     tags: a list of words
 */
import { button, el, pict } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { EditStudioView, type ViewRow } from "../view/index.ts";
import { keepRefused, typedField } from "./typed-field.ts";

const LIST_MAX = 20;

export function tags(page: StudioPage, row: ViewRow): HTMLElement {
  const { key, label, path, disabled, max = LIST_MAX, placeholder } = row;
  const words = Array.isArray(row.value) ? row.value.map(String) : [];
  const isFull = words.length >= max;
  const chips = words.map((word, at) => {
    const look = {
      key: `${key}.remove.${at}`,
      label: pict("close", 12),
      name: `Remove ${word}`,
      class: "ot-icon",
      disabled,
    };
    const remove = () =>
      void page
        .changeField(path, (value) => EditStudioView.tagsRemove({ value }, word))
        .then(() => page.focusKey(key));
    return el("span", {}, word, button(look, remove));
  });
  const look = {
    key,
    name: `Add to ${label.toLowerCase()}`,
    value: "",
    placeholder: isFull ? "The list is full" : (placeholder ?? "Add…"),
    disabled: disabled || isFull,
  };
  const field = typedField(page, look, (typed) => {
    const next = EditStudioView.tagsAdd(row, typed);
    if (!("value" in next)) return next.why === "empty";
    const added = page.changeField(path, (value) => {
      const now = EditStudioView.tagsAdd({ ...row, value }, typed);
      return "value" in now ? now.value : value;
    });
    void keepRefused(page, { [key]: typed }, added);
    return true;
  });
  return el("div", { class: "ws-tags", role: "group", "aria-label": label }, chips, field);
}
