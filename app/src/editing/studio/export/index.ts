/**
 * NAME     export: makes the user's own movie of an edit, saved where they choose
 * PURPOSE  The page sees the progress and the movie's name, never a path.
 * SCOPE    createStudioExport. One export at a time.
 */
import { existsSync } from "node:fs";
import { basename, join } from "node:path";
import type { RenderRunner } from "#main/editing/render/runner/index.ts";
import { wordsFor } from "#main/editing/render/runner/words.ts";
import type { Platform } from "#main/platform/types.ts";
import { attempt } from "#main/shared/errors.ts";
import { createLog } from "#main/shared/log.ts";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import type { ExportState } from "#page/lib/edit-studio/studio-state.ts";
import { type Place, placeFor, placeMovie } from "./place-movie.ts";
import type { WorkFiles } from "./work-files.ts";

const log = createLog("studio");

export const CODECS = ["h264", "hevc"] as const;
export const CAPTIONS = ["burned", "sidecar", "none"] as const;

export type Codec = (typeof CODECS)[number];
export type CaptionsKind = (typeof CAPTIONS)[number];
/** Which file of the edit can't be read. */
export type Missing = "logo" | "loop" | "other";

const GONE_WORDS: Readonly<Record<Missing, string>> = {
  logo: "I can’t find this edit’s logo in your brand kit any more",
  loop: "I can’t find one of this edit’s music loops any more",
  other: "I couldn’t make this movie: part of the edit can’t be exported yet",
};

export interface ExportRequest {
  /** With the real path of each file that was checked. */
  spec: RenderSpecWire;
  allowed: (file: string) => boolean;
  /** Suggested in the save panel. */
  name: string;
  dir: string;
  codec: Codec;
  captions: CaptionsKind;
  missing: Missing | null;
  /** Called with the movie's path once it is in place. */
  saved: (file: string) => void;
  /** Sends the edit to Final Cut Pro once the movie is whole. Returns null when the window no longer shows the edit. */
  after: (() => unknown) | null;
}

type Answer<Why extends string> = { ok: true } | { ok: false; why: Why };

export interface StudioExport {
  /** Resolves when the export has ended. */
  start(request: ExportRequest): Promise<Answer<"busy">>;
  state(): ExportState;
  cancel(): Answer<"panel" | "idle">;
  /** Shows the movie in the system's file browser. */
  reveal(): Answer<"no-movie">;
  /** Puts a finished export away. */
  dismiss(): Answer<"busy">;
}

/** For whoever is there after the account that exported was left. */
const NAMELESS = {
  done: { kind: "done", text: "The exported movie is ready." },
  failed: { kind: "warning", text: "The export stopped before the movie was finished." },
} as const;

/** Null for an end that the user asked for. `wasToSend`: the edit was to go into Final Cut Pro after its movie. */
function endText(
  end: ExportState,
  wasToSend = false,
): { kind: "done" | "warning"; text: string } | null {
  if (end.state === "done" && (end.srtMissed || end.fontsMissed || wasToSend)) {
    const missed = [
      end.fontsMissed && `it has another font in place of ${end.fontsMissed}`,
      end.srtMissed && "its captions file couldn’t be saved",
      wasToSend && "the edit wasn’t sent to Final Cut Pro",
    ];
    const way = wasToSend ? " Say “open my last edit” and send it from there." : "";
    const text = `“${end.name}” is ready, but ${missed.filter(Boolean).join(", and ")}.${way}`;
    return { kind: "warning", text };
  }
  if (end.state === "done") return { kind: "done", text: `“${end.name}” is ready.` };
  if (end.state !== "failed") return null;
  const why = end.words ?? "The export stopped";
  return { kind: "warning", text: `${why}. Say “open my last edit” and export it again.` };
}

export function createStudioExport(deps: {
  runner: Pick<RenderRunner, "render" | "cancel">;
  platform: Pick<Platform, "id">;
  workFiles: WorkFiles;
  /** Resolves to null when the panel was cancelled. */
  saveDialog: (options: { defaultPath: string }) => Promise<string | null>;
  reveal: (file: string) => void;
  /** An export that was started has ended, however it went. */
  onEnd: () => void;
  /** The state has left `idle`, or come back to it. */
  onSheet: () => void;
  /** The Studio's window is open, and shows how the export goes. */
  isSeen: () => boolean;
  /** The account that is signed in. An export goes on when it is left, but its movie is not named to the next one. */
  account: () => unknown;
  /** Tells the end of an export whose window was closed meanwhile. */
  tell: (end: { kind: "done" | "warning"; text: string }) => void;
}): StudioExport {
  const { runner, platform, workFiles, saveDialog, onEnd, onSheet, account, isSeen, tell } = deps;
  let current: ExportState = { state: "idle" };
  let movie: string | null = null;
  let isStopped = false;

  const isBusy = () => current.state === "choosing" || current.state === "running";
  function enter(next: ExportState): void {
    const isMove = (current.state === "idle") !== (next.state === "idle");
    current = next;
    if (isMove) attempt(onSheet);
  }

  async function make(request: ExportRequest, place: Place): Promise<ExportState> {
    const { spec, codec, captions } = request;
    const output = { ...spec.output, file: place.work, container: place.container };
    const fonts = new Set<string>();
    const made = await runner.render(
      { ...spec, output: { ...output, codec, captions } },
      {
        onProgress({ frac, eta_s }) {
          if (current.state === "running") current = { state: "running", frac, eta_s };
        },
        onWarning({ code, font }) {
          if (code === "font_missing" && font) fonts.add(font);
        },
      },
    );
    if (!made.ok && made.code !== "cancelled") return { state: "failed", words: made.words };
    if (!made.ok || isStopped) return { state: "stopped" };
    const { duration_s, bytes } = made;
    const placed = await placeMovie(place, made.srt).catch((error: unknown) => {
      log.warn("the movie could not be put in place:", error);
      return null;
    });
    if (!placed) {
      const words = wordsFor({ code: "out_unwritable" }, { output }, platform.id);
      return { state: "failed", words };
    }
    movie = placed.file;
    const isMissed = captions === "sidecar" && !placed.hasCaptions;
    const name = basename(placed.file);
    const fontsMissed = new Intl.ListFormat("en-GB").format(fonts);
    return {
      state: "done",
      name,
      duration_s,
      bytes,
      ...(isMissed && { srtMissed: true }),
      ...(fontsMissed && { fontsMissed }),
    };
  }

  return {
    async start(request) {
      if (isBusy()) return { ok: false, why: "busy" };
      movie = null;
      isStopped = false;
      const { spec, allowed, dir, name, captions, missing, saved, after } = request;
      const reads = spec.media.map(({ file }) => file);
      if (missing || !reads.every((file) => allowed(file))) {
        enter({ state: "failed", words: GONE_WORDS[missing ?? "other"] });
        return { ok: true };
      }
      enter({ state: "choosing" });
      const startedBy = account();
      const defaultPath = join(dir, `${name}.mp4`);
      const chosen = await saveDialog({ defaultPath }).catch((error: unknown) => {
        log.warn("the save panel failed:", error);
        return null;
      });
      if (!chosen || account() !== startedBy) {
        enter({ state: "idle" });
        return { ok: true };
      }
      enter({ state: "running", frac: 0, eta_s: null });
      const place = placeFor(chosen, { reads, withCaptions: captions === "sidecar" });
      workFiles.begin(place.work, basename(chosen));
      const end = await make(request, place);
      workFiles.end(end.state === "done");
      if (account() !== startedBy) {
        movie = null;
        enter({ state: "idle" });
        attempt(onEnd);
        if (endText(end)) tell(end.state === "done" ? NAMELESS.done : NAMELESS.failed);
        return { ok: true };
      }
      enter(end);
      const file = movie;
      if (file) attempt(() => saved(file));
      attempt(onEnd);
      const isSent = end.state !== "done" || after === null || attempt(after) !== null;
      const unseen = isSeen() && isSent ? null : endText(end, !isSent);
      if (unseen) tell(unseen);
      return { ok: true };
    },
    state: () => ({ ...current }),
    cancel() {
      if (current.state === "choosing") return { ok: false, why: "panel" };
      if (current.state !== "running") return { ok: false, why: "idle" };
      isStopped = true;
      attempt(() => runner.cancel());
      return { ok: true };
    },
    reveal() {
      const file = current.state === "done" ? movie : null;
      const isShown =
        file !== null && existsSync(file) && attempt(() => (deps.reveal(file), true)) === true;
      return isShown ? { ok: true } : { ok: false, why: "no-movie" };
    },
    dismiss() {
      if (isBusy()) return { ok: false, why: "busy" };
      movie = null;
      enter({ state: "idle" });
      return { ok: true };
    },
  };
}
