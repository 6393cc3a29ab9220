/**
 * NAME     app: Electron's `app` in the development shell
 * PURPOSE  Implements the life cycle: ready, the quit sequence and the single-instance lock.
 * SCOPE    Exports DevApp. Its paths are under the run's data folder, so that copies can run side by side.
 */
import { randomUUID } from "node:crypto";
import { EventEmitter } from "node:events";
import { mkdirSync, linkSync, readFileSync, rmSync, watch, writeFileSync } from "node:fs";
import { homedir, tmpdir } from "node:os";
import { dirname, join } from "node:path";
import type * as Electron from "electron";
import { writeFileAtomicSync } from "#main/shared/files.ts";
import type { ShellApp, ShellImage } from "#main/shell/contract.ts";
import { images } from "./images.ts";

export interface AppOptions {
  /** The folder for all of the app's data. */
  data: string;
  /** The folder of the app's package.json. */
  root: string;
  version: string;
  platform: string;
  argv: string[];
  /** Ends the process, or the run in a test. `again` is true if the app asked to be restarted. */
  exit(code: number, again: boolean): void;
  /** Brings a Mac's app to the front. */
  comeForward(): void;
  /** Takes the focus from the app's focused window. */
  loseFocus(): void;
  closeWindows(): boolean;
  destroyWindows(): void;
}

/** The user's own folders are the real ones. */
const OWN_FOLDERS = new Map([
  ["desktop", "Desktop"],
  ["documents", "Documents"],
  ["downloads", "Downloads"],
]);
/** The file by which a second launch notifies the first. */
const NOTE = /^second-launch-[\w-]+\.json$/;

type LoginItem = Pick<Electron.Settings, "openAtLogin" | "name">;

export class DevApp extends EventEmitter implements ShellApp {
  readonly isPackaged = false;
  readonly commandLine;
  readonly dock;
  readonly #options: AppOptions;
  readonly #paths = new Map<string, string>();
  readonly #loginItems = new Map<string, boolean>();
  #name = "Ottervale";
  #ready = false;
  #quitting: "no" | "asked" | "over" = "no";
  #again = false;
  #lock: (() => void) | null = null;

  constructor(options: AppOptions) {
    super();
    this.setMaxListeners(0);
    this.#options = options;
    const switches = new Map<string, string>();
    for (const arg of options.argv) {
      const [, name, value] = /^--([\w-]+)(?:=(.*))?$/s.exec(arg) ?? [];
      if (name) switches.set(name, value ?? "");
    }
    this.commandLine = {
      appendSwitch: (name: string, value = "") => void switches.set(name, value),
      hasSwitch: (name: string) => switches.has(name),
      getSwitchValue: (name: string) => switches.get(name) ?? "",
    };
    let isTileVisible = true;
    const dock = {
      async show() {
        isTileVisible = true;
        options.loseFocus(); // Electron activates the Dock to make the tile appear
      },
      hide: () => void (isTileVisible = false),
      isVisible: () => isTileVisible,
      setIcon: (_image: ShellImage | string) => undefined,
    };
    this.dock = options.platform === "darwin" ? dock : undefined;
  }

  // ---- life cycle ---------------------------------------------------------------------------------------------------

  isReady(): boolean {
    return this.#ready;
  }
  whenReady(): Promise<void> {
    if (this.#ready) return Promise.resolve();
    return new Promise((done) => this.once("ready", () => done()));
  }
  becomeReady(): void {
    this.#ready = true;
    this.emit("ready");
  }
  quit(): void {
    if (this.#quitting !== "no") return;
    this.#quitting = "asked";
    const stays = this.#asks("before-quit") || !this.#options.closeWindows();
    if (stays) this.#quitting = "no";
    else this.#finish();
  }
  /** Called when the last window has closed. Quits unless a listener handles `window-all-closed`. */
  windowsGone(): void {
    if (this.#quitting !== "no") return;
    if (this.listenerCount("window-all-closed") === 0) this.quit();
    else this.emit("window-all-closed");
  }
  exit(code = 0): void {
    if (this.#quitting === "over") return;
    this.#quitting = "over";
    this.#options.destroyWindows();
    this.emit("quit", {}, code);
    this.#lock?.();
    this.#options.exit(code, this.#again);
  }
  relaunch(): void {
    this.#again = true;
  }
  #finish(): void {
    if (this.#asks("will-quit")) this.#quitting = "no";
    else this.exit(0);
  }
  #asks(event: string): boolean {
    let stays = false;
    this.emit(event, { preventDefault: () => void (stays = true) });
    return stays;
  }

  // ---- single-instance lock -----------------------------------------------------------------------------------------

  requestSingleInstanceLock(handed?: object): boolean {
    if (this.#lock) return true;
    const folder = this.getPath("userData");
    mkdirSync(folder, { recursive: true });
    // Watch before taking the lock, so that no later launch is missed.
    const watcher = watch(folder, (_event, name) => {
      const visit = name && NOTE.test(name) ? readNote(join(folder, name)) : null;
      if (visit) this.emit("second-instance", {}, visit.argv, visit.folder, visit.handed);
    });
    watcher.unref();
    const lock = join(folder, "running");
    if (!takeLock(lock)) {
      watcher.close();
      const note = { argv: this.#options.argv, folder: process.cwd(), handed };
      writeFileAtomicSync(join(folder, `second-launch-${randomUUID()}.json`), JSON.stringify(note));
      return false;
    }
    this.#lock = () => {
      watcher.close();
      rmSync(lock, { force: true });
      this.#lock = null;
    };
    return true;
  }
  releaseSingleInstanceLock(): void {
    this.#lock?.();
  }

  // ---- names and folders -----------------------------------------------------------------------------------------------

  getVersion(): string {
    return this.#options.version;
  }
  getName(): string {
    return this.#name;
  }
  setName(name: string): void {
    this.#name = name;
  }
  getAppPath(): string {
    return this.#options.root;
  }
  getLocale(): string {
    return "en-US";
  }
  getPreferredSystemLanguages(): string[] {
    return ["en-US"];
  }
  /** The simulated desktop has Chrome, and no mail app of its own. Finder may show an app's extension. */
  getApplicationNameForProtocol(url: string): string {
    if (!/^https?:/.test(url)) return "";
    return this.#options.platform === "darwin" ? "Google Chrome.app" : "Google Chrome";
  }
  setPath(name: string, path: string): void {
    this.#paths.set(name, path);
  }
  getPath(name: string): string {
    const set = this.#paths.get(name);
    if (set) return set;
    const { data } = this.#options;
    if (name === "home") return homedir();
    const own = OWN_FOLDERS.get(name);
    if (own) return join(homedir(), own);
    if (name === "temp") return tmpdir();
    if (name === "exe") return process.execPath;
    if (name === "appData") return data;
    if (name === "userData" || name === "sessionData") return join(data, this.#name);
    return join(data, "home", name);
  }

  // ---- system integration, simulated --------------------------------------------------------------------------------

  isInApplicationsFolder(): boolean {
    return true;
  }
  moveToApplicationsFolder(): boolean {
    return false;
  }
  getLoginItemSettings(options?: Electron.LoginItemSettingsOptions): Electron.LoginItemSettings {
    const openAtLogin = this.#loginItems.get(options?.serviceName ?? "") ?? false;
    return {
      openAtLogin,
      wasOpenedAtLogin: false,
      status: openAtLogin ? "enabled" : "not-registered",
      executableWillLaunchAtLogin: openAtLogin,
      launchItems: [],
    };
  }
  setLoginItemSettings({ openAtLogin = false, name = "" }: LoginItem): void {
    this.#loginItems.set(name, openAtLogin);
  }
  /** No simulated app has a file. */
  getFileIcon(): Promise<ShellImage> {
    return Promise.resolve(images.createEmpty());
  }
  isAccessibilitySupportEnabled(): boolean {
    return false;
  }
  focus(): void {
    this.#options.comeForward();
  }
  hide(): void {}
  setAppUserModelId(): void {}
  setActivationPolicy(): void {}
  disableHardwareAcceleration(): void {}
}

/**
 * Takes the lock by creating a hard link, which is atomic and already names the owner.
 * A lock whose owner died is taken over.
 */
function takeLock(path: string): boolean {
  const own = `${path}-${process.pid}`;
  writeFileSync(own, identify(process.pid));
  try {
    for (let tries = 0; tries < 2; tries++) {
      try {
        linkSync(own, path);
        return true;
      } catch {
        if (isAlive(readText(path))) return false;
        rmSync(path, { force: true });
      }
    }
    return false;
  } finally {
    rmSync(own, { force: true });
  }
}

/** Process ids are reused, in a container even by the next run. So on Linux the start time is added. */
function identify(pid: number): string {
  const stat = readText(`/proc/${pid}/stat`);
  const afterName = stat.slice(stat.lastIndexOf(")") + 2).split(" ");
  return `${pid} ${afterName[19] ?? ""}`;
}

function isAlive(owner: string): boolean {
  const pid = Number.parseInt(owner, 10);
  if (!(pid > 0) || owner !== identify(pid)) return false;
  try {
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

function readText(path: string): string {
  try {
    return readFileSync(path, "utf8");
  } catch {
    return "";
  }
}

/** Returns null if the file was already read: the watcher can report it more than once. */
function readNote(path: string): { argv: string[]; folder: string; handed: unknown } | null {
  const text = readText(path);
  if (!text) return null;
  rmSync(path, { force: true });
  const { argv, folder, handed } = JSON.parse(text);
  return { argv: Array.isArray(argv) ? argv.map(String) : [], folder: String(folder), handed };
}

export function packageVersion(root: string): string {
  for (let folder = root; folder !== dirname(folder); folder = dirname(folder)) {
    const text = readText(join(folder, "package.json"));
    if (text) return String(JSON.parse(text).version ?? "0.0.0");
  }
  return "0.0.0";
}
