/**
 * NAME     call: a simulated call app
 * PURPOSE  Provides a call that uses the microphone, with participants, an active speaker and captions.
 * SCOPE    call, used by the scenes; CALL_TEXTS, for `Desktop.change`; CALL_LINES, for who gives the call its sound
 * NOTES    The speakers are read by the texts that Microsoft Teams shows, so this app has its ids.
 */
import { button, column, row, text, type AppData, type Node, type Point } from "../scene.ts";
import { usualMenus } from "./menus.ts";

/** The texts that change with the speaker. */
export const CALL_TEXTS = { monitor: "call-monitor", caption: "call-caption" } as const;

/** A short meeting, with something to put into its summary, which needs five turns. */
export const CALL_LINES = [
  { speaker: "Ana Lima", text: "We agreed to ship the new release on Friday." },
  { speaker: "Jonas Weber", text: "I will write the release notes by Thursday." },
  { speaker: "Priya Nair", text: "Who tells the customers about the change?" },
  { speaker: "Ben Roth", text: "I will call the three big customers." },
  { speaker: "Priya Nair", text: "Thank you." },
  { speaker: "Ana Lima", text: "Let’s meet again on Monday morning." },
  { speaker: "Jonas Weber", text: "I will book the big meeting room." },
] as const;

/**
 * The first four names are the speakers in CALL_LINES, and the lobby's “Ana Lima, Jonas Weber and
 * 2 others” counts the same four. “You” is compared by name when the tiles are built, so renaming
 * it there loses its special label. An empty role is allowed.
 */
const PEOPLE = [
  { name: "Ana Lima", role: "Organiser", colour: "#8A5A44" },
  { name: "Jonas Weber", role: "Guest", colour: "#4A6B5B" },
  { name: "Priya Nair", role: "", colour: "#7A5C7E" },
  { name: "Ben Roth", role: "", colour: "#6B6A45" },
  { name: "You", role: "", colour: "#4F5D78" },
];

/**
 * The lobby and the room are two columns in one window, and one of them is hidden at a time. “Join
 * now” swaps them and turns the microphone on, and Leave undoes all three effects. A new way in or
 * out needs the same three, or the microphone would no longer match what is shown.
 */
export function call(at: Point): AppData {
  // All measures are shares of the size, so one drawing serves the stage at 84 and the list at 26.
  // At 84 the head has its centre at 42, 33.6 and a radius of 14.28, so it ends at 47.88. The
  // shoulders are half an ellipse that peaks at 84 − 30.24 = 53.76, just below it. Their width of
  // 0.6 must stay twice the radius of 0.3. The name is empty because the box around the face
  // carries it.
  const face = (colour: string, size: number): Node => ({
    is: "drawing",
    name: "",
    width: size,
    height: size,
    radius: size / 2,
    svg: `<rect width="${size}" height="${size}" fill="${colour}"/>
<circle cx="${size / 2}" cy="${size * 0.4}" r="${size * 0.17}" fill="#F2E9DF"/>
<path d="M${size * 0.2} ${size}a${size * 0.3} ${size * 0.36} 0 0 1 ${size * 0.6} 0Z" fill="#F2E9DF"/>`,
  });
  // The name for accessibility differs from the caption: your own tile reads “Ada (You), video on”
  // but shows “You”.
  const tile = ({ name, colour }: (typeof PEOPLE)[number]): Node =>
    column(
      {
        as: "group",
        name: name === "You" ? "Ada (You), video on" : `${name}, video on`,
        grow: 1,
        height: 210,
        fill: "control",
        radius: 10,
        align: "center",
        pack: "center",
        gap: 12,
      },
      face(colour, 84),
      text(name, { type: "label", as: "caption" }),
    );
  // Filtering drops an empty role, so the names are “Ana Lima, Organiser” but plain “Priya Nair”,
  // without a stray comma. The visible second line falls back to “In this call” instead, which
  // keeps the rows equally high.
  const person = ({ name, role, colour }: (typeof PEOPLE)[number]): Node =>
    row(
      {
        as: "row",
        name: [name, role].filter(Boolean).join(", "),
        gap: 10,
        pad: [7, 10],
        align: "center",
      },
      face(colour, 26),
      column(
        { gap: 1 },
        text(name, { type: "label", as: "caption" }),
        text(role || "In this call", { type: "hint", ink: "faint", as: "caption" }),
      ),
    );
  // The width of 900 is shared out closely. The list takes 210 and the stage's padding 32, which
  // leaves 658. Four gaps of 12 between five tiles leave 610, or 122 for each, enough for a face
  // of 84. Another participant or a wider list narrows every tile. The monitor and caption texts
  // start empty, and their ids come from CALL_TEXTS so that whoever fills them uses the same ones.
  return {
    name: "Microsoft Teams",
    ids: { mac: "com.microsoft.teams2", windows: "ms-teams.exe" },
    pid: 5_000_815,
    chromium: true,
    menus: usualMenus({ name: "New Meeting", keys: "cmd+n" }),
    windows: [
      {
        id: "call",
        title: "Release planning | Microsoft Teams",
        at: { ...at, width: 900, height: 450 },
        dark: true,
        content: column(
          {},
          column(
            { id: "call-lobby", grow: 1, align: "center", pack: "center", gap: 16, height: 400 },
            text("Release planning", { type: "title", as: "heading" }),
            text("Ana Lima, Jonas Weber and 2 others are in this call", {
              type: "hint",
              ink: "quiet",
            }),
            button("Join now", {
              look: "main",
              does: [{ hide: "call-lobby" }, { show: "call-room" }, { microphone: true }],
            }),
          ),
          column(
            { id: "call-room", hidden: true },
            row(
              {
                as: "toolbar",
                name: "Call controls",
                pad: [9, 14],
                gap: 8,
                align: "center",
                fill: "side",
              },
              text("", { id: CALL_TEXTS.monitor, type: "label" }),
              column({ grow: 1 }),
              button("Mute"),
              button("Camera"),
              button("Share"),
              button("Leave", {
                look: "main",
                does: [{ hide: "call-room" }, { show: "call-lobby" }, { microphone: false }],
              }),
            ),
            row(
              { align: "stretch" },
              column(
                { grow: 1, pad: 16, gap: 16 },
                row({ as: "group", name: "Participants on stage", gap: 12 }, ...PEOPLE.map(tile)),
                column(
                  {
                    as: "list",
                    name: "Live Captions",
                    fill: "side",
                    radius: 8,
                    pad: [12, 16],
                    height: 96,
                  },
                  text("", { id: CALL_TEXTS.caption, type: "read" }),
                ),
              ),
              column(
                { as: "list", name: "Participants", width: 210, fill: "side", pad: 10, gap: 2 },
                text("In this call", { type: "small", ink: "quiet", as: "caption" }),
                ...PEOPLE.map(person),
              ),
            ),
          ),
        ),
      },
    ],
  };
}
