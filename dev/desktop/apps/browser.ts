/**
 * NAME     browser: a simulated browser
 * PURPOSE  Provides pages with addresses, links and a form.
 * SCOPE    browser, used by the scenes.
 */
import {
  button,
  column,
  field,
  row,
  text,
  type AppData,
  type Box,
  type Node,
  type Rect,
} from "../scene.ts";
import { usualMenus } from "./menus.ts";

/** A browser on a museum's site: a start page, opening hours, and tickets with a form. */
export function browser(at: Rect): AppData {
  // The base of every page address and link here. The address field starts with the same address
  // typed out in short form, so a change here must be made there too. The scheme makes no
  // difference when a link is followed, because go strips it from both sides.
  const home = "https://harbourmuseum.example";
  // The three pages are siblings in one window and just the first starts visible. A link names an
  // address, and go hides the others, puts the page's name in the title and fills the address
  // field. A new page therefore needs a name, its own address and hidden set to true, or two would
  // show at the start. The drawing is 96 narrower than the window to fit the page's side padding
  // of 48 twice: a window of 1000 gives 904. “Continue to payment” has a key, but the window is
  // not modal, so it stays open and shows the note.
  return {
    name: "Chrome",
    ids: { mac: "com.google.Chrome", windows: "Chrome" },
    pid: 5_000_640,
    chromium: true,
    menus: usualMenus({ name: "New Tab", keys: "cmd+t" }, { name: "New Window", keys: "cmd+n" }),
    windows: [
      {
        id: "browser",
        title: "Harbour Museum",
        at,
        content: column(
          {},
          row(
            { as: "toolbar", name: "Navigation", pad: [7, 10], gap: 4, fill: "side" },
            button("Back", { icon: "back", look: "quiet", does: [{ go: home }] }),
            button("Forward", { icon: "forward", look: "quiet", disabled: true }),
            button("Reload", { icon: "reload", look: "quiet" }),
            field("", "harbourmuseum.example", {
              grow: 1,
              address: true,
              help: "Address and search bar",
            }),
            button("New Tab", { icon: "plus", look: "quiet" }),
          ),
          { is: "line" },
          page(
            { name: "Harbour Museum", address: home },
            {
              is: "drawing",
              name: "The harbour at dusk",
              width: at.width - 96,
              height: 190,
              radius: 10,
              svg: harbour,
            },
            text("The harbour, told by the people who worked it", {
              type: "heading",
              as: "heading",
            }),
            text(
              "Four floors of boats, maps and voices on the old grain quay. Bring the family: the crane on the second floor is there to be driven.",
              { type: "read", ink: "quiet" },
            ),
            row(
              { gap: 10 },
              button("Buy tickets", { look: "main", does: [{ go: `${home}/tickets` }] }),
              button("Opening hours", { does: [{ go: `${home}/hours` }] }),
            ),
            row(
              { gap: 28, align: "start", pad: [14, 0] },
              story("New this month", "Lamps and lanterns: how ships spoke at night."),
              story("For schools", "Free mornings on Tuesdays, with a guide."),
              story("Getting here", "Ten minutes on foot from the central station."),
            ),
          ),
          page(
            { name: "Opening hours", address: `${home}/hours`, hidden: true },
            text("Opening hours", { type: "heading", as: "heading" }),
            text("Tuesday to Friday, 10:00 to 17:00. Saturday and Sunday, 10:00 to 18:00.", {
              type: "read",
            }),
            text("Closed on Mondays, and on 24 and 25 December.", { type: "read" }),
            text("Back to the start", { as: "link", type: "read", does: [{ go: home }] }),
          ),
          page(
            { name: "Tickets", address: `${home}/tickets`, hidden: true },
            text("Tickets", { type: "heading", as: "heading" }),
            text("Name", { type: "label", as: "caption" }),
            field("Name", "", { width: 340 }),
            text("E-mail", { type: "label", as: "caption" }),
            field("E-mail", "", { width: 340, hint: "you@example.org" }),
            text("Day", { type: "label", as: "caption" }),
            {
              is: "pick",
              name: "Day",
              value: "Saturday",
              options: ["Friday", "Saturday", "Sunday"],
            },
            { is: "check", name: "Children’s guide, free", on: true },
            button("Continue to payment", {
              look: "main",
              key: "return",
              does: [{ show: "ticket-note" }],
            }),
            text("Thank you. We have kept your tickets for an hour.", {
              id: "ticket-note",
              hidden: true,
              ink: "accent",
              type: "label",
            }),
          ),
        ),
      },
    ],
  };
}

/**
 * The role “page” is what go searches for, so a box without it can't be reached by address. The
 * caller's settings are spread last and win over these defaults: passing hidden or another gap
 * works, but passing another role would take the page out of that search.
 */
function page(more: Omit<Box, "is" | "children">, ...children: Node[]): Node {
  return column(
    { as: "page", grow: 1, scroll: true, pad: [32, 48], gap: 14, align: "start", ...more },
    ...children,
  );
}

/**
 * Each story grows by the same share, so those in one row split its width evenly, whatever the
 * length of their words.
 */
function story(title: string, words: string): Node {
  return column(
    { grow: 1, gap: 4 },
    text(title, { type: "lead", as: "heading" }),
    text(words, { ink: "quiet" }),
  );
}

/**
 * Shapes are painted in order, so the sky comes first and the sun sits behind the hills. With
 * “slice” the picture fills its box and the overflow is cut off evenly on both sides. In a box of
 * 904 by 190 the scale is 904 / 900, about 1.004, so the picture is about 201 high and loses some
 * 5 at the top and bottom. A box of 704 by 190 scales by 0.95 to 855 wide and loses about 75 at
 * each side.
 */
const harbour = `<svg width="100%" height="100%" viewBox="0 0 900 200" preserveAspectRatio="xMidYMid slice"><path fill="#D9C3B0" d="M0 0h900v200H0z"/><circle cx="640" cy="92" r="30" fill="#F3E3CF"/><path fill="#B39F97" d="M0 108c140-26 260 6 400-8s300-22 500 2v98H0z"/><path fill="#66737C" d="M0 136h900v64H0z"/><path fill="#46525B" d="M96 136V70h8v66zM72 78l28-22 66 22-66-6zM250 136l14 22h104l18-22zM300 136V92l42 40zM296 136v-30l-24 28zM690 136l10 16h74l12-16zM728 136v-32l28 30z"/><path stroke="#8A979F" stroke-width="2" d="M120 176h120M420 168h170M660 182h90"/></svg>`;
