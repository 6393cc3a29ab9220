/**
 * NAME     terminal-session: what a simulated terminal shows, and the line being typed in it
 * PURPOSE  Only the last line can be edited, wherever the user has clicked.
 * SCOPE    createTerminals, used by createDesktop
 */
import type { FocusedField } from "../contract.ts";
import { type Editing, insert } from "../edit-text.ts";
import type { AppData, Field, Tone, WindowData } from "../scene.ts";
import { createShell, type Shell, type ShellDeps } from "./terminal-shell.ts";

export interface Terminals {
  /** Runs the commands that the scene lists, so that their output is on the screen. */
  start(field: Field, window: WindowData, app: AppData): void;
  /** Edits the line being typed. A line break runs it. */
  edit(at: FocusedField, change: (text: Editing) => Editing): void;
  /** Returns false if the key has no special meaning in a terminal. */
  press(at: FocusedField, key: string, held: ReadonlySet<string>): boolean;
}

interface Session {
  shell: Shell;
  /** Where the line being typed begins. */
  from: number;
  /** The shown line's position in the history, counted from its end. */
  back: number;
}

const INKS = new Map<string, Tone>([
  ["31", "#F0887C"],
  ["90", "faint"],
  ["91", "#F0887C"],
  ["93", "#E6C36A"],
  ["94", "#8DB4E2"],
  ["96", "#7CC7C3"],
]);

export function createTerminals(deps: Omit<ShellDeps, "files">): Terminals {
  const isMac = deps.system === "mac";
  const sessions = new WeakMap<Field, Session>();
  const sessionOf = (field: Field): Session => {
    const session = sessions.get(field);
    if (!session) throw new Error("This field is no terminal.");
    return session;
  };

  /** Writes at the end. Escape codes become colours. */
  function write(field: Field, text: string): void {
    const inks = (field.inks ??= []);
    const [plain = "", ...coloured] = text.split("\u001B[");
    field.value += plain;
    for (const part of coloured) {
      const codeEnd = part.indexOf("m");
      const ink = INKS.get(part.slice(0, codeEnd));
      const start = field.value.length;
      field.value += part.slice(codeEnd + 1);
      if (ink) inks.push({ start, end: field.value.length, ink });
    }
  }

  function showPrompt(field: Field, window: WindowData): void {
    const session = sessionOf(field);
    write(field, session.shell.prompt());
    session.from = field.cursor = field.value.length;
    session.back = 0;
    window.title = session.shell.title();
  }

  function setLine(field: Field, line: string, cursor = line.length): void {
    const { from } = sessionOf(field);
    field.value = field.value.slice(0, from) + line;
    field.cursor = from + cursor;
    field.inks = (field.inks ?? []).filter(({ end }) => end <= from);
    // PowerShell colours a command while it is typed
    const [command = ""] = isMac ? [] : (/^\s*\S+/.exec(line) ?? []);
    if (command) field.inks.push({ start: from, end: from + command.length, ink: "#E6C36A" });
  }

  function runLine(field: Field, window: WindowData): void {
    const { shell, from } = sessionOf(field);
    const { printed, clear } = shell.run(field.value.slice(from));
    write(field, "\n");
    if (clear) Object.assign(field, { value: "", inks: [] });
    write(field, printed);
    showPrompt(field, window);
  }

  function browse(field: Field, by: number): void {
    const session = sessionOf(field);
    const { history } = session.shell;
    session.back = Math.min(Math.max(session.back + by, 0), history.length);
    setLine(field, session.back > 0 ? (history.at(-session.back) ?? "") : "");
  }

  function edit({ field, window }: FocusedField, change: (text: Editing) => Editing): void {
    const { from } = sessionOf(field);
    const at = (field.cursor ?? from) - from;
    const { value, caret } = change({ value: field.value.slice(from), anchor: at, caret: at });
    const lines = value.split("\n");
    const last = lines.pop() ?? "";
    for (const line of lines) {
      setLine(field, line);
      runLine(field, window);
    }
    setLine(field, last, lines.length > 0 ? last.length : caret);
  }

  return {
    start(field, window, app) {
      const files = field.shell?.files ?? {};
      sessions.set(field, { shell: createShell({ ...deps, files }), from: 0, back: 0 });
      if (!isMac) {
        field.name = "PowerShell";
        app.menus = [];
        window.hasTabs = true;
      }
      write(field, isMac ? "Last login: Mon Sep 14 18:20:07 on ttys001\n" : "PowerShell 7.4.6\n");
      showPrompt(field, window);
      const at = { app, window, field, text: { value: "", anchor: 0, caret: 0 } };
      for (const line of field.shell?.ran ?? []) edit(at, (text) => insert(text, `${line}\n`));
    },
    edit,
    press(at, key, held) {
      const { field, window, text } = at;
      const { shell, from } = sessionOf(field);
      const copies = !isMac && text.anchor !== text.caret;
      if (held.has("ctrl") && key === "c" && !copies) {
        write(field, "^C\n");
        showPrompt(field, window);
        return true;
      }
      if (held.has("ctrl") || held.has("cmd")) return false;
      if (key === "return") runLine(field, window);
      else if (key === "up") browse(field, 1);
      else if (key === "down") browse(field, -1);
      else if (key === "tab") setLine(field, shell.complete(field.value.slice(from)));
      else if (key === "escape" && !isMac) setLine(field, "");
      else return key === "escape";
      return true;
    },
  };
}
