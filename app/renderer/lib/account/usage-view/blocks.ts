/**
 * NAME     blocks: the Usage page's four blocks, before any answer
 * PURPOSE  Keeps the ids that render fills beside the code that fills them.
 * SCOPE    The caller inserts the root, wires its buttons and mounts the sign-in form.
 */
import { make, makeSvg } from "../../dom/make.ts";

/**
 * Sits in the collapsed details element at the end of the ready block.
 */
const ABOUT =
  "Counts come from your account and refresh when you open this page. Each request uses credits by what it costs to run: a typed question a few, a spoken lesson more.";

/**
 * Builds the loading, signed-out, error and ready blocks together. Later paints change data-state
 * on the root and fill elements by id, so no block is added or removed afterwards. Render skips an
 * id it can't find: renaming usage-period, usage-meters or usage-notice here would leave that part
 * blank without an error.
 */
export function createRoot(page: Document): HTMLElement {
  // The explicit type keeps a click from submitting a form if the root is ever placed inside one.
  const button = (id: string, label: string, style = "ot-btn") =>
    make(page, "button", { id, type: "button", class: style }, label);
  // The starting data-state and aria-busy match what render sets for a result that is still null.
  // The three empty bars of the loading block carry no text, so they are hidden from assistive
  // technology.
  return make(
    page,
    "div",
    { id: "usage-root", class: "usage", "data-state": "loading", "aria-busy": "true" },
    make(
      page,
      "div",
      { class: "usage-loading", "aria-hidden": "true" },
      make(page, "i"),
      make(page, "i"),
      make(page, "i"),
    ),
    make(
      page,
      "div",
      { class: "usage-signed-out" },
      makeSvg(
        page,
        "svg",
        { viewBox: "0 0 24 24", "aria-hidden": "true" },
        makeSvg(page, "circle", { cx: 12, cy: 8, r: 4 }),
        makeSvg(page, "path", { d: "M4 21a8 6 0 0 1 16 0" }),
      ),
      make(page, "h2", {}, "See your usage"),
      make(page, "p", {}, "Sign in to see what you’ve used this month."),
      button("usage-sign-in", "Continue with Google", "ot-btn is-primary"),
      make(page, "p", {}, "Or sign in with a code emailed to you."),
      make(page, "div", { id: "usage-email-form", class: "usage-form" }),
    ),
    make(
      page,
      "div",
      { id: "usage-error", class: "usage-error", role: "status" },
      make(page, "h2", {}, "Couldn’t load"),
      make(page, "p", { id: "usage-error-text" }),
      button("usage-retry", "Try Again"),
    ),
    make(
      page,
      "div",
      { class: "usage-ready" },
      make(
        page,
        "div",
        { class: "usage-head" },
        make(
          page,
          "div",
          {},
          make(page, "h2", {}, "This month"),
          make(page, "p", { id: "usage-period" }),
        ),
        button("usage-refresh", "Refresh"),
      ),
      make(page, "div", { id: "usage-notice", class: "ot-note usage-notice", hidden: true }),
      make(page, "div", { id: "usage-meters" }),
      make(page, "p", {}, "Counts refresh when you open this page"),
      make(
        page,
        "details",
        {},
        make(page, "summary", {}, "About usage"),
        make(page, "p", {}, ABOUT),
      ),
    ),
  );
}
