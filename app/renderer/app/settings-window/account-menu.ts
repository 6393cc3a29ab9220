/**
 * NAME     account-menu: the menu at the foot of the sidebar
 * PURPOSE  Leads to the account's pages and signs in or out, by pointer or keyboard.
 * SCOPE    bindAccountMenu, closeAccountMenu, isAccountMenuOpen
 */
import { make } from "#page/lib/dom/make.ts";
import { onSolePress } from "#page/lib/dom/single-press.ts";
import type { AccountMenuItem } from "#page/lib/settings/settings-nav/account.ts";
import { SettingsNav } from "#page/lib/settings/settings-nav/index.ts";
import { signInOnAccountPage } from "../account/index.ts";
import { signOutAccount } from "../account/sign-in.ts";
import { byId } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { showSettingsPage } from "./pages.ts";
import { createListKeys } from "./type-ahead.ts";

/**
 * How long the menu stays drawn with the is-closing class before it is hidden.
 */
const ACCOUNT_MENU_EXIT_MS = 120;

type Action = Extract<AccountMenuItem, { action: string }>["action"];

/**
 * The pending hide of the last close. openAccountMenu cancels it.
 */
let closingTimer = 0;

const button = () => byId("set-account-foot");
const menu = () => byId("set-account-menu");
const items = () => [...menu().querySelectorAll<HTMLElement>('[role="menuitem"]')];

/**
 * The attribute on the button is the only record of the state. It turns false as soon as closing
 * begins, while the menu is still visible for its exit.
 */
export const isAccountMenuOpen = (): boolean => button().getAttribute("aria-expanded") === "true";

export function bindAccountMenu(): void {
  const toggle = (focus?: "first") =>
    isAccountMenuOpen() ? closeAccountMenu(true) : openAccountMenu(focus);
  // A pointer opens the menu on mousedown, and the click that follows has a detail of 1 or more,
  // so the click listener below ignores it. Without that split one press would toggle twice.
  button().addEventListener("mousedown", (event) => {
    if (event.button !== 0) return;
    event.preventDefault(); // or the button would take the focus from the menu
    if (event.detail < 2) toggle(); // a double-click opens it and leaves it open
  });
  // Return and Space click without a pointer.
  button().addEventListener("click", ({ detail }) => detail === 0 && toggle("first"));
  button().addEventListener("keydown", (event) => {
    const focus = SettingsNav.menuOpenFocus(event.key);
    if (!focus) return;
    event.preventDefault();
    openAccountMenu(focus);
  });
  const itemFor = createListKeys(SettingsNav.menuStep);
  // Tab closes the menu just as Escape does and returns the focus to the button. The other keys go
  // to the list keys, which may name an item to focus.
  menu().addEventListener("keydown", (event) => {
    if (event.key !== "Escape" && event.key !== "Tab") return itemFor(event, items())?.focus();
    event.preventDefault();
    closeAccountMenu(true);
  });
  document.addEventListener("pointerdown", (event) => {
    // The button counts as inside. Pointerdown comes before mousedown, so closing here would let
    // the button's own toggle open the menu again at once.
    if (!event.composedPath().some((it) => it === menu() || it === button())) closeAccountMenu();
  });
}

export function closeAccountMenu(returnFocus = false): void {
  // Keeps a call on a closed menu from taking the focus or starting a second timer. Blur and
  // outside presses call this whatever the state.
  if (!isAccountMenuOpen()) return;
  button().setAttribute("aria-expanded", "false");
  if (returnFocus) button().focus();
  menu().classList.add("is-closing");
  closingTimer = window.setTimeout(() => (menu().hidden = true), ACCOUNT_MENU_EXIT_MS);
}

function openAccountMenu(focus?: "first" | "last"): void {
  // If the menu is opened again 50 ms into its exit, the old timer would otherwise hide it 70 ms
  // later.
  window.clearTimeout(closingTimer);
  menu().classList.remove("is-closing");
  buildAccountMenu();
  // Must come before the focus call below, since a hidden element cannot take the focus.
  menu().hidden = false;
  button().setAttribute("aria-expanded", "true");
  const item = focus && items().at(focus === "first" ? 0 : -1);
  // Without a requested end, as after a pointer press, the menu itself is asked to take the focus
  // instead of an item.
  (item ?? menu()).focus();
}

/**
 * Runs at every opening, so the name, email and items follow the current pageState without any
 * listener for account changes.
 */
function buildAccountMenu(): void {
  const { settings, auth } = pageState;
  const name = SettingsNav.footerName(settings, auth);
  byId("set-menu-head").hidden = !auth?.signedIn;
  byId("set-menu-name").textContent = name;
  byId("set-menu-email").textContent = auth?.email === name ? "" : (auth?.email ?? "");
  byId("set-menu-items").replaceChildren(...SettingsNav.accountMenuItems(auth).map(makeItem));
}

function makeItem(item: AccountMenuItem): HTMLElement {
  if ("separator" in item) return make(document, "hr");
  const attributes = { role: "menuitem", tabindex: -1, "data-action": item.action };
  const element = make(document, "button", attributes, item.label);
  onSolePress(element, () => runAccountMenu(item.action));
  // Pointer and arrow keys share one highlight, the focus. preventScroll keeps the list from
  // jumping under the pointer.
  element.addEventListener("pointermove", () => element.focus({ preventScroll: true }));
  return element;
}

function runAccountMenu(action: Action): void {
  // The menu closes before the action runs. Every choice but sign-in hands the focus back to the
  // button.
  closeAccountMenu(action !== "sign-in");
  if (action === "sign-out") void signOutAccount();
  else if (action === "sign-in") void signInOnAccountPage();
  else showSettingsPage(action);
}
