/**
 * NAME     mail: a simulated mail app
 * PURPOSE  Provides an app with more than one window.
 * SCOPE    mail, used by the scenes.
 */
import { button, column, field, row, text, type AppData, type Node, type Point } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/** A list of messages, the open message, and a reply window. */
export function mail(at: Point): AppData {
  // The row's name joins sender and subject, as in "City Library, Two books are due", so that a
  // row can be told from another by the same sender. The texts inside are marked as captions,
  // since the row's name already says the same. Rows carry no effects: the selection is fixed by
  // the last argument and has to agree with the message written out at the right.
  const letter = (from: string, about: string, when: string, selected = false): Node =>
    column(
      { as: "row", name: `${from}, ${about}`, selected, pad: [9, 12], radius: 7 },
      row(
        { pack: "apart" },
        text(from, { type: "label", as: "caption" }),
        text(when, { type: "hint", ink: "faint", as: "caption" }),
      ),
      text(about, { type: "hint", ink: "quiet", as: "caption" }),
    );
  // `at` gives only the corner, and the size is set here. The reply starts 250 to the right and
  // 150 down, and its 520 by 380 end at 770 and 530, inside the 860 by 560 of the inbox, so it
  // covers part of the message but not the list's left side. New Message and Reply open this same
  // window by its id. Send empties "answer" before it closes the window, so the next reply starts
  // blank, while the address and the subject have no id and stay as they are.
  return {
    name: "Mail",
    ids: {
      mac: "com.apple.mail",
      windows: "microsoft.windowscommunicationsapps_8wekyb3d8bbwe!microsoft.windowslive.mail",
    },
    pid: 5_000_588,
    menus: usualMenus({ name: "New Message", keys: "cmd+n", does: [{ open: "mail-answer" }] }),
    windows: [
      {
        id: "mail",
        title: "Inbox",
        at: { ...at, width: 860, height: 560 },
        content: row(
          { align: "stretch" },
          column(
            { as: "list", name: "Messages", width: 290, fill: "side", pad: 8, gap: 2 },
            letter("Priya Nair", "The room on Thursday", "09:12", true),
            letter("Tom Weller", "Beds are cut, see photo", "08:40"),
            letter("Harbour Museum", "Your tickets for Saturday", "Mon"),
            letter("Ines Ferreira", "Minutes of the last meeting", "Mon"),
            letter("City Library", "Two books are due", "Sun"),
          ),
          column(
            { grow: 1, pad: [26, 32], gap: 12 },
            text("The room on Thursday", { type: "title", as: "heading" }),
            text("Priya Nair to you, today at 09:12", { type: "hint", ink: "faint" }),
            text(
              "Hi Ada, the large room is taken on Thursday afternoon. The small one is free from two to four, with the good screen. Shall I book it, or would you rather move to Friday?",
              { type: "read" },
            ),
            text("I need to tell the caretaker by noon.", { type: "read" }),
            column({ grow: 1 }),
            row(
              { gap: 8 },
              button("Reply", { look: "main", does: [{ open: "mail-answer" }] }),
              button("Forward"),
              button("Delete", { help: "Move this message to the bin" }),
            ),
          ),
        ),
      },
      {
        id: "mail-answer",
        title: "Re: The room on Thursday",
        at: { x: at.x + 250, y: at.y + 150, width: 520, height: 380 },
        closed: true,
        content: column(
          { pad: 16, gap: 10 },
          field("To", "priya@example.org"),
          field("Subject", "Re: The room on Thursday"),
          field("Message", "", { long: true, grow: 1, focused: true, id: "answer" }),
          row(
            { pack: "end" },
            button("Send", {
              look: "main",
              does: [{ set: "answer", to: "" }, { close: "mail-answer" }],
            }),
          ),
        ),
      },
    ],
  };
}
