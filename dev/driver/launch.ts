/**
 * NAME     launch: starts the built app for a journey
 * PURPOSE  Runs it in its own process with its own data folder, and cleans both up.
 * SCOPE    Exports launchApp, and finishSetup for an app that runs in the test's own process.
 */
import { fork } from "node:child_process";
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { connectDesktop, type RemoteDesktop } from "#dev/desktop/connect.ts";
import type { Person } from "./person.ts";
import type { Access } from "#dev/shell/electron-api/system.ts";
import { projectRoot } from "#dev/shell/project-root.ts";
import { createCaller, MICROPHONE_FILE, SYSTEM_SOUND_FILE } from "./remote.ts";

export interface LaunchOptions {
  /** The data folder, kept after the run. Default: a temporary one. */
  data?: string;
  platform?: "darwin" | "win32";
  scene?: string;
  /** A WAV file to use as the microphone, instead of the default one in the data folder. */
  microphone?: string;
  /** The state that the system's permissions start in. Default: granted. */
  permissions?: Access;
  /** True starts with the setup of a new user. Default: the user of an empty data folder has finished it. */
  newUser?: boolean;
  /** False runs the app without any native helper, as on a Mac or Windows checkout. */
  helpers?: boolean;
  env?: Record<string, string>;
}
export interface RunningApp extends Person {
  /** The simulated desktop, to inspect and change. */
  readonly desktop: RemoteDesktop;
  /**
   * The microphone's WAV file. It plays from the start each time a page opens the microphone; end it with silence. Remove it
   * to unplug the microphone.
   */
  readonly microphone: string;
  /** The WAV file used as the system's audio output. The native capture on a Mac also plays it when it is replaced. */
  readonly systemSound: string;
  /** The id of the app's main process. */
  readonly pid: number | undefined;
  /** Returns the app's console output so far. */
  readonly output: () => string;
  readonly ended: Promise<number | null>;
  /** Moves the main process's clock forward. See skip-time.ts. */
  skipTime(ms: number): Promise<void>;
  quit(): Promise<void>;
  /** Ends the Windows session, which tells the app's windows and not the app. */
  logOff(): Promise<void>;
}

/**
 * By default, V8 compiles a regular expression to bytecode on its first use and to machine code on its second. For the app's
 * long word rules, the bytecode takes three times as long as all else, at each start.
 */
const NODE_FLAGS = ["--no-regexp-tier-up"];

/** Much longer than the app's and the browser's grace periods, so that only a hung app is killed. */
const QUIT_MS = 120_000;

export async function launchApp(options: LaunchOptions = {}): Promise<RunningApp> {
  const program = join(projectRoot(), "dist/dev/shell/run.js");
  if (!existsSync(program)) throw new Error("Build the app first: npm run build");
  const data = options.data ?? mkdtempSync(join(tmpdir(), "ottervale-run-"));
  if (!options.newUser) finishSetup(data);
  const microphone = options.microphone ?? join(data, MICROPHONE_FILE);
  const args = [`--data=${data}`, `--platform=${options.platform ?? "win32"}`];
  if (options.scene) args.push(`--scene=${options.scene}`);
  if (options.microphone) args.push(`--microphone=${microphone}`);
  if (options.permissions) args.push(`--permissions=${options.permissions}`);
  if (options.helpers === false) args.push("--no-helpers");
  const child = fork(program, args, {
    stdio: ["ignore", "pipe", "pipe", "ipc"],
    execArgv: NODE_FLAGS, // not the test runner's own
    env: { ...process.env, OTTERVALE_DEBUG: "1", OTTERVALE_QUIET_START: "1", ...options.env },
    serialization: "advanced",
  });
  let output = "";
  for (const stream of [child.stdout, child.stderr])
    stream?.setEncoding("utf8").on("data", (text: string) => void (output += text));
  const ended = new Promise<number | null>((done) =>
    child.once("exit", (code) => {
      if (!options.data) rmSync(data, { recursive: true, force: true, maxRetries: 5 });
      done(code);
    }),
  );
  const call = createCaller(child);
  const address = await new Promise<string>((done, fail) => {
    child.once("message", (ready: { value: string }) => done(ready.value));
    void ended.then((code) => fail(new Error(`The app did not start (${code}).\n${output}`)));
  });
  async function end(how: "quit" | "logOff"): Promise<void> {
    const timer = setTimeout(() => child.kill("SIGKILL"), QUIT_MS);
    call(how).catch(() => undefined); // it may exit before it responds
    await ended;
    clearTimeout(timer);
  }
  const own = {
    desktop: await connectDesktop(address),
    microphone,
    systemSound: join(data, SYSTEM_SOUND_FILE),
    pid: child.pid,
    output: () => output,
    ended,
    quit: () => end("quit"),
    logOff: () => end("logOff"),
  };
  call("begin").catch(() => undefined); // as with quit
  return new Proxy(own as RunningApp, {
    get: (target, name) =>
      name in own || name === "then" || typeof name !== "string"
        ? Reflect.get(target, name)
        : (...args_: unknown[]) => call(name, ...args_),
  });
}

/** Makes the user of an empty data folder one who has finished setup. */
export function finishSetup(data: string): void {
  const folder = join(data, "Ottervale");
  const settings = join(folder, "settings.json");
  if (existsSync(settings)) return;
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeFileSync(settings, JSON.stringify({ onboardingDone: true }), { mode: 0o600 });
}
