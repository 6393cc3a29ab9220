/**
 * NAME     typing: the focused field, changes to its text, and undo
 * PURPOSE  Keys, pasted text and the app's helpers all write into a field through `edit`.
 * SCOPE    createTyping, used by createDesktop
 */
import type { Terminals } from "./apps/terminal-session.ts";
import type { DesktopEvent, FocusedField } from "./contract.ts";
import type { Editing } from "./edit-text.ts";
import type { DesktopState, FieldFocus } from "./drawing/frame.ts";
import type { Field, Node } from "./scene.ts";
import type { Windows } from "./windows.ts";

export type Typing = ReturnType<typeof createTyping>;

interface TypingDeps {
  state: DesktopState;
  node: (id: string) => Node | undefined;
  windows: Pick<Windows, "appOf" | "frontWindowOf">;
  terminals: Pick<Terminals, "edit">;
  redraw: () => void;
  tell: (event: DesktopEvent) => void;
}

type Typed = "letters" | "run" | false;

export function createTyping({ state, node, windows, terminals, redraw, tell }: TypingDeps) {
  /** By field: the texts to go back to. */
  const undoSteps = new Map<string, { text: Editing; typed: Typed }[]>();

  /** Returns the focused field of the given app, or else of the front app. */
  function focusedField(pid?: number): FocusedField | null {
    const app = windows.appOf(pid);
    const window = windows.frontWindowOf(app);
    const focus = window && state.focus.get(window.id);
    const field = focus && node(focus.id);
    if (!app || !focus || field?.is !== "field" || field.hidden) return null;
    return {
      app,
      window,
      field,
      text: { value: field.value, ...clamp(inTerminal(field, focus), field.value.length) },
    };
  }

  function edit(change: (text: Editing) => Editing, pid?: number, { isPasted = false } = {}): void {
    const focused = focusedField(pid);
    if (!focused) return;
    const { field, window } = focused;
    if (field.shell) {
      terminals.edit(focused, change);
      state.focus.set(window.id, { id: field.id ?? "", anchor: 0, caret: 0 });
      return redraw();
    }
    const next = flat(change(focused.text), field);
    if (next.value !== focused.text.value) remember(focused, next, isPasted);
    store(focused, next);
    if (focused.app === state.notch?.app)
      tell({ is: "notch", what: "typed", id: field.id ?? "", text: next.value });
  }

  function remember({ field, text }: FocusedField, next: Editing, isPasted: boolean): void {
    const steps = undoSteps.get(field.id ?? "") ?? [];
    const typed = !isPasted && howTyped(text.value, next.value);
    // consecutive typing is undone in one step
    if (!typed || steps.at(-1)?.typed !== typed) steps.push({ text, typed });
    undoSteps.set(field.id ?? "", steps);
  }

  function undo(focused: FocusedField): void {
    const last = undoSteps.get(focused.field.id ?? "")?.pop();
    if (last) store(focused, last.text);
  }

  function store({ field, window }: FocusedField, text: Editing): void {
    field.value = text.value;
    state.focus.set(window.id, { id: field.id ?? "", anchor: text.anchor, caret: text.caret });
    redraw();
  }

  return { focusedField, edit, store, undo };
}

/** The app types a longer text in runs, which break off within a sentence. */
function howTyped(before: string, after: string): Typed {
  const added = after.length - before.length;
  if (added === 1) return "letters";
  return added > 1 && !/[.!?…]\s*$/.test(before) && "run";
}

/** A terminal's cursor stays where the user types. */
function inTerminal({ cursor: caret }: Field, focus: FieldFocus): FieldFocus {
  return caret === undefined || focus.anchor !== focus.caret
    ? focus
    : { ...focus, anchor: caret, caret };
}

function clamp({ anchor, caret }: FieldFocus, most: number) {
  return { anchor: Math.min(anchor, most), caret: Math.min(caret, most) };
}

/** A single-line field turns line breaks into spaces. */
function flat(text: Editing, field: Field): Editing {
  return field.long ? text : { ...text, value: text.value.replaceAll("\n", " ") };
}
