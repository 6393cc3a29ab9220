/*
 * Checks that the second half of a double-click does no harm, first on the button that opens the
 * account menu and then on Sign Out inside it. Presses are synthetic mouse events whose detail
 * carries the click count.
 */
import { expect, test, vi } from "vitest";
import { openMainWindow } from "#dev/test-kit/page/main-window.chromium.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { bindAccountMenu, isAccountMenuOpen } from "./account-menu.ts";

test("a double-click opens the menu, and one on Sign Out reaches nothing under the closed menu", async () => {
  // Never settles, so whatever awaits it goes no further during the test.
  const lastWords = vi.fn(() => new Promise(() => {}));
  openMainWindow({ ov: { lastWords } });
  Object.assign(pageState, { auth: { signedIn: true, email: "ada@ottervale.example" } });
  bindAccountMenu();
  const press = (type: "mousedown" | "click", element: Element | null, detail: number) =>
    element?.dispatchEvent(new MouseEvent(type, { detail, bubbles: true, cancelable: true }));

  // Detail 1 toggles the menu open and detail 2 is ignored; a second toggle would close it again.
  for (const detail of [1, 2]) press("mousedown", byId("set-account-foot"), detail);
  expect(isAccountMenuOpen()).toBe(true);

  const onMark = vi.fn();
  byId("set-nav-draw").addEventListener("click", onMark);
  press("click", byId("set-account-menu").querySelector('[data-action="sign-out"]'), 1);
  press("click", byId("set-nav-draw"), 2);
  expect([lastWords.mock.calls.length, onMark.mock.calls.length]).toEqual([1, 0]);
  await vi.waitFor(() => expect(byId("set-account-menu").hidden).toBe(true));
});
