/**
 * NAME     account: a simulated account form
 * PURPOSE  Provides every kind of control, and a password field.
 * SCOPE    account, used by the scenes.
 */
import { button, column, field, row, text, type AppData, type Node, type Point } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/** A form with every kind of control, including a password field. Return presses Save. */
export function account(at: Point): AppData {
  // The caption has a fixed width of 96 and the gap is 14, so every control starts 110 from the
  // left edge of the content. The check passes an empty name to keep that same edge.
  const line = (name: string, control: Node): Node =>
    row(
      { gap: 14 },
      text(name, { type: "label", as: "caption", width: 96, align: "end" }),
      control,
    );
  // The window is not modal, so activate does not close it after a button with a key. Cancel
  // therefore needs its own close effect, and Save leaves the form open and shows the hidden
  // “saved” text. The two radios have a column to themselves because choosing one turns off the
  // other radios in the same box. An id used in an effect, such as “saved” or “account”, must stay
  // equal to the one on its node or window.
  return {
    name: "Accounts",
    ids: { mac: "com.inkwell.accounts", windows: "Accounts.exe" },
    pid: 5_000_655,
    menus: usualMenus({ name: "Save", keys: "cmd+s" }),
    windows: [
      {
        id: "account",
        title: "New account",
        at: { ...at, width: 460, height: 512 },
        content: column(
          { pad: [22, 28], gap: 12 },
          text("Library account", { type: "title", as: "heading" }),
          text("For the city’s eleven libraries.", { ink: "quiet" }),
          line("Name", field("Name", "Ada Winther", { id: "name", grow: 1, focused: true })),
          line("E-mail", field("E-mail", "", { grow: 1, hint: "you@example.org" })),
          line("Password", field("Password", "", { id: "password", grow: 1, secure: true })),
          line("Branch", {
            is: "pick",
            name: "Branch",
            value: "Harbour",
            options: ["Central", "Harbour", "North Hill"],
          }),
          line(
            "Card",
            column(
              { gap: 4 },
              { is: "radio", name: "Adult", on: true },
              { is: "radio", name: "Family", on: false },
            ),
          ),
          line("", { is: "check", name: "Remind me two days before", on: true }),
          text("Saved. Your card comes by post.", {
            id: "saved",
            hidden: true,
            type: "label",
            ink: "accent",
          }),
          column({ grow: 1 }),
          row(
            { pack: "end", gap: 8 },
            button("Cancel", { key: "escape", does: [{ close: "account" }] }),
            button("Save", { key: "return", look: "main", does: [{ show: "saved" }] }),
          ),
        ),
      },
    ],
  };
}
