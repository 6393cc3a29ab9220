/**
 * NAME     sound: who has the microphone, the speakers' volume and Windows' own voice
 * PURPOSE  The input helper reads the microphone and the speakers. PowerShell provides the fallback
 *          voice.
 * SCOPE    createSound; sapiRate
 * NOTES    The text is passed on standard input, since arguments are visible to the user's other
 *          programs.
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord } from "#main/shared/values.ts";
import { NO_ADDON } from "../contract.ts";
import { helperDeadline, type PlatformIo } from "../io.ts";
import type { MicUser, SoundArea } from "../types.ts";
import {
  MIC_USERS_EVENT,
  MIC_USERS_VERB,
  MIC_WATCH_VERB,
  UNMUTE_VERB,
  VOLUME_VERB,
} from "./helpers/helper-verbs.ts";
import type { InputHelper } from "./helpers/input-helper.ts";
import { createKeptWatch } from "./helpers/kept-watch.ts";
import { systemTool } from "./system-folder.ts";

const USERS_MS = 2000;
/** Inside the 800 ms that speech waits for it. */
const VOLUME_MS = 700;
const UNMUTE_MS = 1500;
const MAX_USERS = 32;
const MAX_APP_ID = 200;
const MAX_NAME = 80;
const USUAL_WORDS = 190;
/** The raw stream is read, since a hidden console has no code page that could be set to UTF-8. */
const VOICE_SCRIPT = [
  "$ErrorActionPreference = 'Stop'",
  "$words = (New-Object IO.StreamReader([Console]::OpenStandardInput(), [Text.Encoding]::UTF8)).ReadToEnd()",
  "Add-Type -AssemblyName System.Speech",
  "$voice = New-Object System.Speech.Synthesis.SpeechSynthesizer",
  "$voice.Rate = {rate}",
  "if ($words.Trim()) { $voice.Speak($words) }",
].join("; ");

export function createSound(
  { spawn, env, clock }: Pick<PlatformIo, "spawn" | "env" | "clock">,
  helper: InputHelper,
): SoundArea {
  const onUsers = createKeptWatch(helper, clock, {
    verb: MIC_WATCH_VERB,
    event: MIC_USERS_EVENT,
    stateVerb: MIC_USERS_VERB, // a call may be under way already
    read: cleanUsers,
    restartMs: 1000,
  });
  return {
    spawnSystemVoice(opts) {
      try {
        const shell = systemTool(env, "WindowsPowerShell", "v1.0", "powershell.exe");
        const script = VOICE_SCRIPT.replace("{rate}", String(sapiRate(opts?.rate)));
        const args = ["-NoLogo", "-NoProfile", "-NonInteractive", "-Command", script];
        const child = spawn(shell, args, { stdio: opts?.stdio ?? "pipe", windowsHide: true });
        return { child, why: null };
      } catch (error) {
        return { child: null, why: "spawn-failed", error };
      }
    },
    // Choosing among installed voices is not supported here.
    systemVoicesRaw: (_opts) => Promise.resolve({ ok: false, reason: "unsupported" }),
    outputVolumeRaw: () =>
      new Promise((resolve) => {
        // Speech waits for this, also while the helper is still starting.
        const cancel = clock.after(helperDeadline(VOLUME_MS), () =>
          resolve({ ok: false, reason: "timeout" }),
        );
        void helper.ask(VOLUME_VERB, {}, { deadlineMs: VOLUME_MS }).then((reply) => {
          cancel();
          if (!reply.ok) return resolve(reply);
          const text = volumeLine(reply.data);
          resolve(text ? { ok: true, text } : { ok: false, reason: "bad-reply" });
        });
      }),
    async unmuteOutput() {
      const reply = await helper.ask(UNMUTE_VERB, {}, { deadlineMs: UNMUTE_MS });
      return reply.ok ? { ok: true } : reply;
    },
    async micUsers() {
      const reply = await helper.ask(MIC_USERS_VERB, {}, { deadlineMs: USERS_MS });
      if (!reply.ok) return reply;
      const users = cleanUsers(reply.data);
      return users ? { ok: true, users } : { ok: false, reason: "bad-reply" };
    },
    onMicUsers: (cb) => (helper.ready().ok ? onUsers(cb) : null),
    captureVia: () => "renderer",
    hasSystemVoice: () => true,
    nativeCapture: () => NO_ADDON,
  };
}

/** Formats the volume as the part of the macOS line that speech reads; null for invalid data. */
function volumeLine(data: unknown): string | null {
  const { level, muted } = isRecord(data) ? data : {};
  const isLevel = Number.isInteger(level) && Number(level) >= 0 && Number(level) <= 100;
  if (!isLevel || typeof muted !== "boolean") return null;
  return `output volume:${Number(level)}, output muted:${muted}`;
}

function cleanUsers(data: unknown): MicUser[] | null {
  const users = isRecord(data) ? data["users"] : null;
  if (!Array.isArray(users)) return null;
  return users.slice(0, MAX_USERS).flatMap((user: unknown) => {
    const { pid, app, name, since } = isRecord(user) ? user : {};
    if (typeof pid !== "number" || !Number.isInteger(pid) || pid <= 0) return [];
    if (typeof app !== "string" || !app) return [];
    return [
      {
        pid,
        app: cutText(app, MAX_APP_ID),
        name: typeof name === "string" ? cutText(name, MAX_NAME) : "",
        since: typeof since === "number" && since >= 0 ? Math.floor(since) : 0,
      },
    ];
  });
}

/** Words a minute on the voice's own scale, where 0 is about 180 of them. */
export function sapiRate(words = 0): number {
  const wanted = words > 0 ? words : USUAL_WORDS;
  return Math.max(-10, Math.min(10, Math.round((wanted - 180) / 18))) + 0; // never -0
}
