/*
 * Fills each of two lists with 60 rows under the page's own stylesheets, and checks that the
 * content exceeds 1000 pixels while the visible box stays below 600.
 */
import { expect, test } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import "#page/look/tokens.css";
import "#page/look/ui.css";
import "../settings.css";
import { byId } from "../elements.ts";

test.each(["skills-list", "prj-files"])(
  "a long #%s scrolls, so that what follows it stays near",
  (id) => {
    openMainWindow();
    const list = byId(id);
    // Inside a hidden ancestor the list has no layout, and both heights would be zero.
    for (let each: HTMLElement | null = list; each; each = each.parentElement) each.hidden = false;
    for (let row = 0; row < 60; row += 1) {
      const item = document.createElement("li");
      item.className = id === "skills-list" ? "ot-row" : "";
      item.innerHTML = `<div><b>Export a picture ${row}</b><small>Learned</small></div>`;
      list.append(item);
    }
    expect(list.scrollHeight).toBeGreaterThan(1000);
    expect(list.clientHeight).toBeLessThan(600);
  },
);
