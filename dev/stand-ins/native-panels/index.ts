/**
 * NAME     index: the native panels of macOS, as windows of the development shell
 * PURPOSE  A run without the native addon still has a working bar, drawer, typing field and
 *          settings panel.
 * SCOPE    Call offerNativePanels before the app boots. The app loads the panels like the real
 *          addon.
 * NOTES    The addon's text surfaces are not simulated.
 */
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { inApp } from "#main/shared/paths.ts";
import { parseRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { Bounds, Shell, ShellWindow } from "#main/shell/contract.ts";
import type { Control, PopUpItem } from "./page.ts";

/**
 * The same tuple of left, top, width and height that the page turns into pixel styles.
 */
type Frame = Control["frame"];
type Hear = (event: object) => void;

/**
 * Only `id` is required. `selected` ends up as the control's `value` and `a11yLabel` as its
 * `label`, since the page knows no other names for them.
 */
interface Look {
  id: string;
  initial?: boolean;
  selected?: string;
  items?: PopUpItem[];
  placeholder?: string;
  a11yLabel?: string;
}

/**
 * Resolved from this module's own location, so the working directory of the run doesn't matter.
 */
const PAGE = fileURLToPath(new URL("panel.html", import.meta.url));
const KEY = "ottervale.native-panels";

/**
 * The object has to be on globalThis before the app requires the folder written here. Symbol.for
 * looks the key up in a registry shared by the whole process, so index.cjs finds the same object
 * without importing this module.
 */
export function offerNativePanels(shell: Pick<Shell, "BrowserWindow">): void {
  Reflect.set(globalThis, Symbol.for(KEY), createAddon(shell));
  const folder = inApp("native", "build", "Debug", "mac_overlay.node");
  // This is a directory although its name ends in .node. Node resolves a required directory
  // through its package.json, and the .cjs ending makes the entry CommonJS whatever the
  // surrounding package declares. The files outlive the run, hence the throw for a run in which
  // nothing was put on globalThis.
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "package.json"), '{ "main": "index.cjs" }\n');
  writeFileSync(
    join(folder, "index.cjs"),
    `module.exports = globalThis[Symbol.for("${KEY}")];
if (!module.exports) throw new Error("this run has no native panels");\n`,
  );
}

/**
 * The map on this side holds the state, and the page only mirrors it. Each change here sends the
 * full list of controls again, and what the user does in the page is merged into the map before
 * the owner hears of it.
 */
class Panel {
  readonly controls = new Map<string, Control>();
  readonly #window: ShellWindow;
  readonly #loaded: Promise<unknown>;

  constructor(
    { BrowserWindow }: Pick<Shell, "BrowserWindow">,
    /** Part of the page's URL, so that the driver can find the panel. */
    panel: string,
    bounds: Bounds,
    heard: (event: UnknownRecord) => void,
  ) {
    const look = { frame: false, transparent: true, alwaysOnTop: true };
    this.#window = new BrowserWindow({ ...bounds, ...look });
    // The page reports through its console, one JSON record per line, and other output is dropped.
    // The state is stored before `heard` runs, because the next paint sends the map again: a
    // switch that the user turned on would otherwise jump back to off as soon as another control
    // changed.
    this.#window.webContents.on("console-message", ({ message }) => {
      const event = parseRecord(message);
      if (!event) return;
      const { id, on, value } = event;
      const control = this.controls.get(String(id));
      if (control && typeof on === "boolean") control.on = on;
      if (control && typeof value === "string") control.value = value;
      heard(event);
    });
    // Kept so that paint can wait for it. Controls are added right after construction, when the
    // page has no `show` yet.
    this.#loaded = this.#window.loadFile(PAGE, { query: { panel } });
  }

  add(control: Control): void {
    this.controls.set(control.id, control);
    this.paint();
  }
  /**
   * Returns false for an unknown id and paints nothing. The stored object is changed in place, so
   * a key that is present with the value undefined would overwrite what was there.
   */
  change(id: string, change: Partial<Control>): boolean {
    const control = this.controls.get(id);
    if (!control) return false;
    Object.assign(control, change);
    this.paint();
    return true;
  }
  remove(id: string): void {
    this.controls.delete(id);
    this.paint();
  }
  /**
   * Fields that are not given keep their present value: `{ x, y }` moves the window without
   * resizing it.
   */
  move(bounds: Partial<Bounds>): void {
    if (!this.#window.isDestroyed())
      this.#window.setBounds({ ...this.#window.getBounds(), ...bounds });
  }
  paint(): void {
    // The list is serialized now and not when the page has loaded. Callbacks on one promise run in
    // the order they were attached, so the latest state is also the last one shown.
    const all = JSON.stringify([...this.controls.values()]);
    this.#loaded
      .then(() => this.#window.webContents.executeJavaScript(`show(${all})`))
      .catch(() => undefined); // the window has closed
  }
  destroy(): void {
    if (!this.#window.isDestroyed()) this.#window.destroy();
  }
}

/**
 * The three panels and the three callbacks live in this closure. Callbacks are kept apart from the
 * panels, so one that was registered before a panel exists, or before it is created anew, still
 * hears its events. Methods on an absent panel do nothing.
 */
function createAddon(shell: Pick<Shell, "BrowserWindow">) {
  let bar: Panel | null = null;
  let drawer: Panel | null = null;
  let settings: Panel | null = null;
  let hearPress: Hear | undefined;
  let hearCompose: Hear | undefined;
  let hearControl: Hear | undefined;
  /** Control ids by handle. The panel and its scroll view have handles too. */
  const handles = new Map<number, string>();
  // Counts on after `handles` is cleared, so a handle from a destroyed settings panel can't point
  // at a control of the next one. After handles 1 to 3 and a destroy, the next is 4.
  let lastHandle = 0;
  const issue = (id: string) => {
    handles.set(++lastHandle, id);
    return { ok: true, handle: lastHandle };
  };
  // The prefix tells equal ids of different panels apart: "send" in the drawer is heard as
  // "drawer:send", while "hide" in the bar stays "hide".
  const press = (prefix: string) => (event: UnknownRecord) => {
    if (event["event"] === "press") {
      hearPress?.({ button: `${prefix}${String(event["id"])}`, ts: Date.now() });
    }
  };

  // The drawer mixes buttons with the typing field, so its events are split by id.
  function typed({ id, event, text, selectionStart, selectionEnd }: UnknownRecord): void {
    if (id !== COMPOSE) return press("drawer:")({ id, event });
    const field = drawer?.controls.get(COMPOSE);
    // The page sends typed text as `text`, and Panel stores only `value`. Without this line
    // getComposeText would miss the typing, and the next paint would put the old text back into
    // the field.
    if (field && typeof text === "string") field.value = text;
    hearCompose?.({ kind: event, text, selectionStart, selectionEnd });
  }

  const buttonState = (panel: Panel | null, button: string, state: UnknownRecord) => {
    const { label, pressed, visible, disabled, selected } = state;
    // `pressed` wins whenever it is given, even as false: `{ pressed: false, selected: true }`
    // turns the button off.
    const on = pressed ?? selected;
    // A key is passed on only if its type is right, so a state that holds just a label leaves
    // visibility and the rest as they were.
    return panel?.change(button, {
      ...(typeof label === "string" && { label }),
      ...(typeof visible === "boolean" && { visible }),
      ...(typeof disabled === "boolean" && { disabled }),
      ...(typeof on === "boolean" && { on }),
    });
  };
  // Makes one creating method for each kind. Empty or missing looks are left out of the control,
  // and the page fills in its defaults.
  const control =
    (kind: Control["kind"]) =>
    (_host: number, x: number, y: number, w: number, h: number, look: Look) => {
      const { id, initial, selected, items, placeholder, a11yLabel } = look;
      settings?.add({
        id,
        kind,
        frame: [x, y, w, h],
        on: initial === true,
        ...(items && { items }),
        ...(a11yLabel && { label: a11yLabel }),
        ...(placeholder && { placeholder }),
        ...(selected && { value: selected }),
      });
      return issue(id);
    };
  // An unknown handle, like that of the panel or the scroll view, leads to the id "". The result
  // is false when no control has that id.
  const changeControl = (handle: number, change: Partial<Control>) =>
    settings?.change(handles.get(handle) ?? "", change) ?? false;
  const destroyDrawer = () => {
    drawer?.destroy();
    drawer = null;
    return true;
  };

  return {
    // A second call replaces the bar, unlike createDrawer, which keeps the drawer it has and
    // ignores the new bounds.
    createBar(x: number, y: number, width: number, height: number) {
      bar?.destroy();
      bar = new Panel(shell, "bar", { x, y, width, height }, press(""));
      for (const one of BAR) bar.add({ ...one, kind: "press" });
      return true;
    },
    destroyBar() {
      bar?.destroy();
      bar = null;
      return true;
    },
    setBarPosition: (x: number, y: number) => (bar?.move({ x, y }), true),
    setBarButtonState: (button: string, state: UnknownRecord) => buttonState(bar, button, state),
    registerButtonCallback: (hear?: Hear) => ((hearPress = hear), true),
    unregisterButtonCallback: () => ((hearPress = undefined), true),

    createDrawer(x: number, y: number, width: number, height: number) {
      if (drawer) return true;
      drawer = new Panel(shell, "drawer", { x, y, width, height }, typed);
      // Drawer buttons stay hidden until setDrawerButtonState makes them visible.
      for (const one of DRAWER) drawer.add({ ...one, kind: "press", visible: false });
      return true;
    },
    destroyDrawer,
    /** Destroys every surface. Here that is only the drawer. */
    destroyOverlay: destroyDrawer,
    setDrawerPosition: (x: number, y: number) => (drawer?.move({ x, y }), true),
    setDrawerSize: (width: number, height: number) => (drawer?.move({ width, height }), true),
    setDrawerButtonState: (button: string, state: UnknownRecord) =>
      buttonState(drawer, button, state),

    createComposeInput(x: number, y: number, w: number, h: number, look: Look) {
      const { placeholder = "" } = look;
      // Adding the field again replaces the entry under the same id, so its text starts empty.
      drawer?.add({ id: COMPOSE, kind: "text", frame: [x, y, w, h], value: "", placeholder });
      return { ok: drawer !== null };
    },
    destroyComposeInput: () => (drawer?.remove(COMPOSE), true),
    setComposeText(text: string, selectionStart: number, selectionEnd: number, how: UnknownRecord) {
      const isThere = drawer?.change(COMPOSE, { value: text }) ?? false;
      // Setting a field's value by script fires no input event in the page, so the change is
      // reported from here. That happens only when `suppressCallback` is exactly false; leaving it
      // out keeps the callback quiet.
      if (isThere && how["suppressCallback"] === false) {
        hearCompose?.({ kind: "change", text, selectionStart, selectionEnd });
      }
      return isThere;
    },
    getComposeText: () => ({ ok: true, text: drawer?.controls.get(COMPOSE)?.value ?? "" }),
    registerComposeTextCallback: (hear?: Hear) => ((hearCompose = hear), true),
    unregisterComposeTextCallback: () => ((hearCompose = undefined), true),

    createSettingsPanel(x: number, y: number, width: number, height: number) {
      settings?.destroy();
      // The wrapper looks `hearControl` up at each event. Passing the variable itself would fix
      // whatever was registered when the panel was created.
      settings = new Panel(shell, "settings", { x, y, width, height }, (event) =>
        hearControl?.(event),
      );
      return issue("");
    },
    destroySettingsPanel() {
      settings?.destroy();
      settings = null;
      handles.clear();
      return true;
    },
    setSettingsPanelFrameAnimated: (x: number, y: number, width: number, height: number) => (
      settings?.move({ x, y, width, height }),
      true
    ),
    createScrollView: () => issue(""),
    createSwitch: control("switch"),
    createPopUp: control("popup"),
    createSecureField: control("secure"),
    createTextField: control("text"),
    setSwitchState: (handle: number, on: boolean) => changeControl(handle, { on }),
    setPopUpItems: (handle: number, items: PopUpItem[]) => changeControl(handle, { items }),
    setPopUpValue: (handle: number, value: string) => changeControl(handle, { value }),
    setSecureFieldPlaceholder: (handle: number, placeholder: string) =>
      changeControl(handle, { placeholder }),
    registerSettingsControlCallback: (hear?: Hear) => ((hearControl = hear), true),
    unregisterSettingsControlCallback: () => ((hearControl = undefined), true),
  };
}

/**
 * These constants may stand below createAddon because it reads them only when called, after the
 * module has been evaluated.
 */
const COMPOSE = "compose";
/**
 * Frames are relative to the panel. "hide" ends at 388 + 60 = 448 and "gear" starts at 454, which
 * leaves a gap of 6.
 */
const BAR: { id: string; label: string; frame: Frame }[] = [
  { id: "listen", label: "Listen", frame: [8, 7, 90, 30] },
  { id: "hide", label: "Hide", frame: [388, 7, 60, 30] },
  { id: "gear", label: "Settings", frame: [454, 7, 80, 30] },
  { id: "x", label: "×", frame: [540, 7, 32, 30] },
];
/**
 * The ids are bare here and in setDrawerButtonState; the "drawer:" prefix appears only in reported
 * presses.
 */
const DRAWER: { id: string; label: string; frame: Frame }[] = [
  { id: "recap", label: "Moxel", frame: [16, 10, 90, 30] },
  { id: "cancel", label: "Cancel", frame: [540, 70, 76, 30] },
  { id: "send", label: "Send", frame: [624, 70, 76, 30] },
  { id: "assist", label: "Assist", frame: [114, 10, 80, 30] },
  { id: "say", label: "Say", frame: [202, 10, 80, 30] },
  { id: "solve", label: "Solve", frame: [290, 10, 80, 30] },
];
