/**
 * NAME     system: renders a line to WAV with the macOS system voice
 * PURPOSE  A voice that needs no key and no network, and plays through the same page as any other.
 * SCOPE    systemVoice for the provider factory and the fallback; createSystemVoice; runVoice; the parsers
 * NOTES    The text goes in on standard input: every local account can read a command line, and a
 *          leading "-" would be taken for an option.
 */
import { readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { platform } from "#main/platform/index.ts";
import type { SoundArea, SystemVoiceOptions } from "#main/platform/types.ts";
import { createLog } from "#main/shared/log.ts";

const log = createLog("speech");

export const MIME = "audio/wav";
/** 16-bit PCM. The page cannot decode the voice's default, AIFF. */
export const DATA_FORMAT = "LEI16@22050";
/** Empty selects the voice chosen in System Settings. */
export const DEFAULT_VOICE = "";
export const BASE_WPM = 190;
const MIN_WPM = 95;
const MAX_WPM = 380;

export interface InstalledVoice {
  name: string;
  lang: string;
  locale: string;
}

export interface SystemLine {
  text?: string | undefined;
  voiceId?: string | undefined;
  language?: string | null | undefined;
  /** Speed multiplier. */
  rate?: number | undefined;
  signal?: AbortSignal | undefined;
}

export interface SystemVoice {
  /** Resolves null when there is nothing to play, and on any system but macOS. Never rejects. */
  speak(line: SystemLine): Promise<ReadableStream<Uint8Array> | null>;
  /** As `speak`, but resolves the whole file. */
  render(line: SystemLine): Promise<Uint8Array | null>;
  /** Resolves an empty list when the voices cannot be read. */
  listVoices(): Promise<InstalledVoice[]>;
  /** Resolves to an installed voice for the language. English is left to the user's own choice, which is DEFAULT_VOICE. */
  voiceNamed(language: string): Promise<string>;
}

interface Host {
  id: string;
  sound: Pick<SoundArea, "spawnSystemVoice" | "systemVoicesRaw">;
}

export const systemVoice = createSystemVoice(platform);

/** Numbers the temporary files of every render in this process. */
let renders = 0;

export function createSystemVoice(host: () => Host, tempFolder = tmpdir): SystemVoice {
  let voices: Promise<InstalledVoice[]> | null = null;

  return {
    render,
    listVoices,
    voiceNamed: (language) => chooseVoice({ language }),
    async speak(line) {
      const wav = await render(line);
      if (!wav) return null;
      return new ReadableStream({
        start(stream) {
          stream.enqueue(wav);
          stream.close();
        },
      });
    },
  };

  async function render(line: SystemLine): Promise<Uint8Array | null> {
    const { text, signal } = line;
    if (!text || host().id !== "mac" || signal?.aborted) return null;
    const toFile = join(tempFolder(), `ottervale-say-${process.pid}-${++renders}.wav`);
    try {
      const voice = await chooseVoice(line);
      const options = { voice, rate: wpmFor(line.rate), toFile, format: DATA_FORMAT };
      await runVoice(host().sound, options, text, signal);
      const wav = await readFile(toFile);
      return wav.length > 0 ? wav : null;
    } catch (error) {
      if (!signal?.aborted) log.warn("the system voice rendered nothing:", error);
      return null;
    } finally {
      await rm(toFile, { force: true }).catch((error) => log.warn("a render was left:", error));
    }
  }

  async function chooseVoice({ voiceId = DEFAULT_VOICE, language }: SystemLine): Promise<string> {
    if (voiceId || !language || language.toLowerCase() === "en") return voiceId;
    return voiceForLanguage(language, await listVoices());
  }

  function listVoices(): Promise<InstalledVoice[]> {
    const { id, sound } = host();
    if (id !== "mac") return Promise.resolve([]);
    voices ??= sound.systemVoicesRaw().then((answer) => {
      if (answer.ok) return parseVoiceList(answer.text);
      voices = null; // read again for the next line
      return [];
    });
    return voices;
  }
}

/** Runs the system voice on `text`. Rejects unless it exits with code 0; an abort kills it. */
export function runVoice(
  sound: Pick<SoundArea, "spawnSystemVoice">,
  options: SystemVoiceOptions,
  text: string,
  signal?: AbortSignal,
): Promise<void> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    const start = sound.spawnSystemVoice({ ...options, stdio: ["pipe", "ignore", "ignore"] });
    if (!start?.child) return reject(new Error("It did not start.", { cause: start?.error }));
    const { child } = start;
    const abort = () => {
      reject(signal?.reason);
      child.kill();
    };
    const finish = (error: Error | null) => {
      signal?.removeEventListener("abort", abort);
      if (error) reject(error);
      else resolve();
    };
    signal?.addEventListener("abort", abort);
    child.on("error", finish);
    child.once("close", (code) => finish(code === 0 ? null : new Error(`Exit code ${code}.`)));
    // A failed write is ignored: the exit code decides the outcome.
    child.stdin?.on("error", () => undefined).end(text);
  });
}

const VOICE_LINE = /^(.*\S)\s+([a-z]{2,3})[_-]([A-Za-z0-9]{2,4})\s+#/;

/** Parses the output of `say -v ?`. */
export function parseVoiceList(text: string): InstalledVoice[] {
  return text.split("\n").flatMap((line) => {
    const [, name, lang, region] = VOICE_LINE.exec(line) ?? [];
    return name && lang ? [{ name, lang, locale: `${lang}_${region}` }] : [];
  });
}

/** Returns the first listed voice of the language, or DEFAULT_VOICE. */
export function voiceForLanguage(lang: string, voices: readonly InstalledVoice[]): string {
  return voices.find((voice) => voice.lang === lang.toLowerCase())?.name ?? DEFAULT_VOICE;
}

export function wpmFor(rate = 1): number {
  if (!Number.isFinite(rate) || rate <= 0) return BASE_WPM;
  return Math.min(MAX_WPM, Math.max(MIN_WPM, Math.round(BASE_WPM * rate)));
}
