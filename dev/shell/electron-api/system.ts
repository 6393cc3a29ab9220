/**
 * NAME     system: Electron's operating-system modules in the development shell
 * PURPOSE  Simulates menus, the tray, dialogs, shortcuts, power events and permissions, so that tests can operate them.
 * SCOPE    Exports createSystem, which returns those modules and `controls` for the driver and the viewer.
 */
import { EventEmitter } from "node:events";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { rename } from "node:fs/promises";
import { basename, join } from "node:path";
import type * as Electron from "electron";
import { isRecord, toText } from "#main/shared/values.ts";
import { sameKeys } from "../keys.ts";
import type {
  MenuItem,
  Panels,
  Power,
  Shell,
  ShellImage,
  ShellMenu,
  ShellTray,
} from "#main/shell/contract.ts";

type PowerEvent = Parameters<Power["on"]>[0];
export const ACCESS_STATES = ["granted", "denied", "not-determined"] as const;
export type Access = (typeof ACCESS_STATES)[number];

/** A dialog that is waiting for the user. */
export interface OpenDialog {
  kind: "message" | "files";
  title: string;
  message: string;
  detail: string;
  buttons: string[];
  /** What an open panel takes. */
  takes?: Partial<Electron.OpenDialogOptions>;
  /** Closes the dialog with a button's index, the chosen files, or null to dismiss it. */
  answer(choice: number | string[] | null): void;
}

export interface SystemControls {
  readonly trays: Tray[];
  readonly panels: OpenDialog[];
  /** The URLs and files that were opened in other apps. */
  readonly opened: string[];
  /** The menu bar, and the menu that popped up last. */
  menuBar: Menu | null;
  popup: Menu | null;
  /** Presses a global shortcut. Returns false if it is not registered. */
  press(accelerator: string): boolean;
  power(event: PowerEvent): void;
  setIdle(state: "active" | "idle" | "locked", seconds?: number): void;
  /** On a Mac, the app learns of a change for the screen only once it has been opened again. */
  setAccess(kind: "microphone" | "camera" | "screen", access: Access): void;
  setTrusted(on: boolean): void;
  notifyWorkspace(name: string, info?: Record<string, unknown>): void;
}

export type System = Pick<
  Shell,
  | "Menu"
  | "Tray"
  | "dialog"
  | "shell"
  | "globalShortcut"
  | "powerMonitor"
  | "powerSaveBlocker"
  | "systemPreferences"
  | "autoUpdater"
> & {
  controls: SystemControls;
  /** Whether a capture may start now. An undecided microphone prompts the user, who allows it. */
  mayCapture: (kind: "microphone" | "screen") => boolean;
};

/** What the system does to the app. */
interface Effects {
  /** Takes the focus from the app's focused window. */
  loseFocus: () => void;
  /** Stops the main process until a message box has closed. */
  holdUp: (untilClosed: Promise<unknown>) => void;
}

/** `folder` is for the trash, and for what outlives the app's process. */
export function createSystem(
  folder: string,
  platform: string,
  initial: Access = "granted",
  { loseFocus, holdUp }: Effects = { loseFocus: () => {}, holdUp: () => {} },
): System {
  const isMac = platform === "darwin";
  const trays: Tray[] = [];
  const panels: OpenDialog[] = [];
  const opened: string[] = [];
  const shortcuts = new Map<string, () => void>();
  const power = new EventEmitter();
  const workspace = new Map<number, { name: string | null; tell: WorkspaceListener }>();
  const access = new Map<string, Access>();
  const screenFile = join(folder, "screen-access.json");
  const screen = isMac ? readScreenAccess(screenFile) : null;
  if (screen) access.set("screen", screen);
  let idle: { state: "active" | "idle" | "locked"; seconds: number } = {
    state: "active",
    seconds: 0,
  };
  let trusted = initial === "granted";
  let lastSubscription = 0;

  // Windows has no permission for capturing the screen.
  const statusOf = (kind: string) =>
    access.get(kind) ?? (kind === "screen" && !isMac ? "granted" : initial);
  const prompt = (kind: string) => {
    if (statusOf(kind) === "not-determined") access.set(kind, "granted");
    return statusOf(kind) === "granted";
  };

  const controls: SystemControls = {
    trays,
    panels,
    opened,
    menuBar: null,
    popup: null,
    press(accelerator) {
      const taken = [...shortcuts].find(([keys]) => sameKeys(keys, accelerator, platform));
      taken?.[1]();
      return taken !== undefined;
    },
    power(event) {
      if (event === "lock-screen") idle = { state: "locked", seconds: 0 };
      if (event === "unlock-screen") idle = { state: "active", seconds: 0 };
      power.emit(event);
    },
    setIdle: (state, seconds = 0) => void (idle = { state, seconds }),
    setAccess(kind, status) {
      if (kind !== "screen" || !isMac) access.set(kind, status);
      else writeFileSync(screenFile, JSON.stringify({ launcher: process.ppid, status }));
    },
    setTrusted: (on) => void (trusted = on),
    notifyWorkspace(name, info = {}) {
      for (const one of workspace.values())
        if (one.name === null || one.name === name) one.tell(name, describeApp(info), "");
    },
  };

  return {
    controls,
    // The screen can be allowed only in System Settings, not in a prompt.
    mayCapture: (kind) => (kind === "screen" ? statusOf(kind) === "granted" : prompt(kind)),
    Menu: {
      buildFromTemplate: (items) => new Menu(items, (menu) => void (controls.popup = menu)),
      setApplicationMenu: (menu) => void (controls.menuBar = menu instanceof Menu ? menu : null),
    },
    Tray: class extends Tray {
      constructor(image: ShellImage | string) {
        super(image, trays);
      }
      override press(count = 1): void {
        if (platform === "win32") loseFocus(); // to the taskbar
        super.press(count);
      }
    },
    dialog: createPanels(panels, isMac ? holdUp : () => {}),
    autoUpdater: Object.assign(new EventEmitter(), { checkForUpdates: () => undefined }),
    shell: {
      async openExternal(url) {
        opened.push(url);
      },
      async openPath(path) {
        if (!existsSync(path)) return "The file does not exist.";
        opened.push(path);
        return "";
      },
      showItemInFolder: (path) => void opened.push(path),
      beep: () => undefined,
      trashItem: (path) => rename(path, join(folder, `${Date.now()}-${basename(path)}`)),
    },
    globalShortcut: {
      register(accelerator, task) {
        if (shortcuts.has(accelerator)) return false;
        shortcuts.set(accelerator, task);
        return true;
      },
      unregister: (accelerator) => void shortcuts.delete(accelerator),
      unregisterAll: () => shortcuts.clear(),
      isRegistered: (accelerator) => shortcuts.has(accelerator),
    },
    powerMonitor: {
      getSystemIdleState: (threshold) =>
        idle.state === "active" && idle.seconds >= threshold ? "idle" : idle.state,
      getSystemIdleTime: () => idle.seconds,
      on: power.on.bind(power),
      removeListener: power.removeListener.bind(power),
    },
    // The simulated computer sleeps only when a test says so.
    powerSaveBlocker: { start: () => 1, stop: () => true },
    systemPreferences: {
      getMediaAccessStatus: statusOf,
      askForMediaAccess: async (kind) => prompt(kind),
      isTrustedAccessibilityClient: () => trusted,
      subscribeWorkspaceNotification(name, tell) {
        workspace.set(++lastSubscription, { name, tell });
        return lastSubscription;
      },
      unsubscribeWorkspaceNotification: (id) => void workspace.delete(id),
      getAnimationSettings: () => ({
        shouldRenderRichAnimation: true,
        scrollAnimationsEnabledBySystem: true,
        prefersReducedMotion: false,
        prefersAnimatedImagesStartPaused: false,
      }),
    },
  };
}

/** Returns null unless the same launcher's run has left a state. */
function readScreenAccess(file: string): Access | null {
  if (!existsSync(file)) return null;
  const { launcher, status } = JSON.parse(readFileSync(file, "utf8"));
  return launcher === process.ppid ? (ACCESS_STATES.find((one) => one === status) ?? null) : null;
}

/** Electron cannot convert an NSRunningApplication, and passes its description string instead. */
function describeApp(info: Record<string, unknown>): Record<string, unknown> {
  const app = info["NSWorkspaceApplicationKey"];
  if (!isRecord(app)) return info;
  const identity = `${toText(app["bundleIdentifier"]) || "(null)"} - ${Number(app["processIdentifier"] ?? 0)}`;
  return { ...info, NSWorkspaceApplicationKey: `<NSRunningApplication: 0x6000 (${identity})>` };
}

type WorkspaceListener = (event: string, info: Record<string, unknown>, object: string) => void;

class Menu extends EventEmitter implements ShellMenu {
  readonly items: MenuItem[];
  readonly #opened: (menu: Menu) => void;
  constructor(items: MenuItem[], opened: (menu: Menu) => void) {
    super();
    this.items = items;
    this.#opened = opened;
  }
  popup(): void {
    this.#opened(this);
  }
  /** Clicks the item at this path of labels. */
  click(...labels: string[]): void {
    let items = this.items;
    let found: MenuItem | undefined;
    for (const label of labels) {
      found = items.find((item) => item.label === label && item.visible !== false);
      if (!found) throw new Error(`The menu has no "${labels.join(" > ")}".`);
      items = found.submenu ?? [];
    }
    if (found?.enabled === false) throw new Error(`"${labels.join(" > ")}" is greyed out.`);
    this.emit("menu-will-show");
    this.emit("menu-will-close");
    found?.click?.();
  }
}

class Tray extends EventEmitter implements ShellTray {
  image: ShellImage | string;
  toolTip = "";
  menu: Menu | null = null;
  readonly #all: Tray[];
  constructor(image: ShellImage | string, all: Tray[]) {
    super();
    this.image = image;
    this.#all = all;
    all.push(this);
  }
  /** `count` is 2 for the second press of a double-click. */
  press(count = 1): void {
    this.emit(count === 2 ? "double-click" : "click");
  }
  setImage(image: ShellImage | string): void {
    this.image = image;
  }
  setToolTip(text: string): void {
    this.toolTip = text;
  }
  setContextMenu(menu: ShellMenu | null): void {
    this.menu = menu instanceof Menu ? menu : null;
  }
  popUpContextMenu(menu: ShellMenu | null = this.menu): void {
    menu?.popup();
  }
  getBounds(): Electron.Rectangle {
    return { x: 1200, y: 0, width: 24, height: 24 };
  }
  destroy(): void {
    if (!this.isDestroyed()) this.#all.splice(this.#all.indexOf(this), 1);
  }
  isDestroyed(): boolean {
    return !this.#all.includes(this);
  }
}

function createPanels(open: OpenDialog[], holdUp: Effects["holdUp"]): Panels {
  const ask = <T>(
    panel: Omit<OpenDialog, "answer">,
    read: (choice: number | string[] | null) => T,
  ): Promise<T> =>
    new Promise((done) => {
      const shown: OpenDialog = {
        ...panel,
        answer(choice) {
          open.splice(open.indexOf(shown), 1);
          done(read(choice));
        },
      };
      open.push(shown);
    });

  return {
    showMessageBox(...args: unknown[]) {
      const { title, message, detail, buttons, cancelId } = last<Electron.MessageBoxOptions>(args);
      const answer = ask(
        {
          kind: "message",
          title: title ?? "",
          message: message ?? "",
          detail: detail ?? "",
          buttons: buttons?.length ? buttons : ["OK"],
        },
        (choice) => ({ response: typeof choice === "number" ? choice : (cancelId ?? 0) }),
      );
      const hasParent = args.length > 1;
      if (!hasParent) holdUp(answer);
      return answer;
    },
    showOpenDialog(...args: unknown[]) {
      const takes = last<Electron.OpenDialogOptions>(args);
      const { title, message, buttonLabel } = takes;
      return ask(
        {
          kind: "files",
          title: title ?? "",
          message: message ?? "",
          detail: "",
          buttons: [buttonLabel ?? "Open"],
          takes,
        },
        (choice) => ({
          canceled: !Array.isArray(choice),
          filePaths: Array.isArray(choice) ? choice : [],
        }),
      );
    },
    showSaveDialog(...args: unknown[]) {
      const { title, message, buttonLabel, defaultPath } = last<Electron.SaveDialogOptions>(args);
      return ask(
        {
          kind: "files",
          title: title ?? "",
          message: message ?? "",
          detail: defaultPath ?? "",
          buttons: [buttonLabel ?? "Save"],
        },
        (choice) => {
          const [filePath = ""] = Array.isArray(choice) ? choice : [];
          return { canceled: !filePath, filePath };
        },
      );
    },
  };
}

/** Returns a dialog's options, which may follow a parent window. */
function last<T extends object>(args: unknown[]): Partial<T> {
  const options = args.at(-1);
  return typeof options === "object" && options ? options : {};
}
