/**
 * NAME     player: plays a made edit from the user's own recordings
 * PURPOSE  Cuts swap two elements, the next clip waiting at its start on the hidden one.
 * NOTES    The elements are made once. A redraw moves them into the new frame and playing goes on.
 */
import { isRecord } from "#page/lib/common/records.ts";
import { panFor } from "#page/lib/render-engine/plan.ts";
import { EditStudioEdited, type EditLayout, type VideoItem } from "../edited/index.ts";
import { percentAt } from "../edited/ruler.ts";
import { css, el } from "../shell/elements.ts";
import type { StudioPage } from "../shell/page-state.ts";
import { movePlayhead, showPlayhead } from "../timeline/playhead.ts";
import { barsBeside, insetOf } from "./crop-shape.ts";
import { logoNode } from "./logo-node.ts";
import { createMovieText } from "./movie-text.ts";
import { type Song, songOf } from "./song.ts";

const { clipAt, zoomAt, cutsOf, timecodeOf } = EditStudioEdited;
/** Wide enough for the moment that it is seen. */
const STILL_MAX_PX = 1280;
/** Sound that slipped further from the picture is set back. */
const MUSIC_SLIP_S = 0.15;
const VOICE_SLIP_S = 0.08;

/** What a sound's own element plays. */
interface Sounding {
  url: string;
  at_s: number;
  volume: number;
}

export interface Player {
  canPlay(): boolean;
  isPlaying(): boolean;
  frame(): number;
  seek(frame: number): void;
  stop(): void;
  /** Another version is shown, or its recordings have new addresses. */
  reset(): void;
  transport(id: string): void;
  syncMusic(): void;
  /** The picture with everything over it. */
  playerFrame(label: string): HTMLElement;
}

export function createPlayer(page: StudioPage, root: HTMLElement): Player {
  const video = () =>
    el("video", {
      class: "ws-picture",
      playsinline: true,
      preload: "auto",
      disablepictureinpicture: true,
      "aria-hidden": "true",
      tabindex: -1,
    });
  const elements = [video(), video()] as const;
  elements[1].muted = true;
  /** The last version's picture, until the new one has its own. */
  const still = el("canvas", { class: "ws-picture", "aria-hidden": "true" });
  still.hidden = true;
  for (const element of elements)
    for (const event of ["seeked", "error"])
      element.addEventListener(event, () => (still.hidden ||= element === shown()));
  for (const element of elements)
    element.addEventListener("loadedmetadata", () => {
      const edit = playable();
      if (edit) paintPlayer(edit); // its bars depend on its shape
    });
  const music = el("audio", { preload: "auto", "aria-hidden": "true" });
  /** A separate recording that is the voice. The camera's sound is muted then. */
  const voice = el("audio", { preload: "auto", "aria-hidden": "true" });
  const text = createMovieText();
  let on: 0 | 1 = 0;
  let frame = 0;
  let clip = 0;
  let playing = false;
  let timer = 0;
  let song: { of: EditLayout; plays: Song | null } | null = null;

  /** Inside the frame that begins then: an exact boundary can show the frame before. */
  const within = (edit: EditLayout, seconds: number) => seconds + 0.25 / edit.fps.exact;
  const shown = () => elements[on];
  const hidden = () => elements[on === 0 ? 1 : 0];

  function urlOf(id: unknown): string | null {
    const spec = page.state.st?.edit?.spec;
    const media: unknown = spec && Reflect.get(spec, "media");
    const entry = (Array.isArray(media) ? media : []).find(
      (it: unknown) => isRecord(it) && it["id"] === id,
    );
    const url: unknown = isRecord(entry) ? entry["url"] : null;
    return typeof url === "string" ? url : null;
  }

  /** A bed's preview has the movie's own length and levels. */
  function musicAt(edit: EditLayout): Sounding | null {
    const { bed, edit: made } = page.state.st ?? {};
    if (bed?.state === "ready") return { url: bed.url, at_s: frame / edit.fps.exact, volume: 1 };
    if (song?.of !== edit) song = { of: edit, plays: made ? songOf(made.spec, edit) : null };
    const url = urlOf(song.plays?.media);
    return song.plays && url ? { url, ...song.plays.at(frame) } : null;
  }

  /** Null while the recording that is shown is also heard. */
  function voiceAt(edit: EditLayout): Sounding | null {
    const heard = edit.tracks.voice.find(({ start, end }) => frame >= start && frame < end);
    if (!heard || heard.start_s === null || heard.media === edit.tracks.video[clip]?.media)
      return null;
    const url = urlOf(heard.media);
    const at_s = heard.start_s + (frame - heard.start) / edit.fps.exact;
    return url ? { url, at_s, volume: 1 } : null;
  }

  function playable(): EditLayout | null {
    const edit = page.edit();
    const plays = ({ media, src }: VideoItem) => src !== undefined && urlOf(media) !== null;
    return edit?.tracks.video.every(plays) ? edit : null;
  }

  /** An element that already has the file goes on playing. `again` retries one that failed: its disk may be back. */
  function load(element: HTMLMediaElement, url: string | null, again = true): void {
    const isDue = element.getAttribute("src") !== url || (again && element.error !== null);
    if (url && isDue) element.setAttribute("src", url);
  }

  function unload(element: HTMLMediaElement): void {
    element.pause();
    if (!element.hasAttribute("src")) return;
    element.removeAttribute("src");
    element.load();
  }

  function begin(element: HTMLMediaElement): void {
    element.play().catch((error: unknown) => {
      // A newer play or pause replaced this one.
      if (error instanceof DOMException && error.name === "AbortError") return;
      if (playing && element === shown()) giveUp();
    });
  }

  function giveUp(): void {
    stop();
    page.say("Your recording can’t be played just now");
  }

  function preloadNext(edit: EditLayout, after: number): void {
    const next = edit.tracks.video[after + 1];
    if (!next?.src) return;
    const element = hidden();
    element.pause();
    load(element, urlOf(next.media));
    element.currentTime = within(edit, next.src.start_s);
  }

  function seek(wanted: number): void {
    const edit = playable();
    const found = edit && clipAt(edit, wanted);
    if (!edit || !found) return;
    frame = Math.min(Math.max(0, Math.floor(wanted)), edit.frames - 1);
    clip = found.index;
    const element = shown();
    load(element, urlOf(found.media));
    element.currentTime = within(edit, found.source_s);
    preloadNext(edit, clip);
    if (playing) begin(element);
    soundTo(edit, true);
    paintPlayer(edit);
    showPlayhead(root);
  }

  function stop(): void {
    playing = false;
    cancelAnimationFrame(timer);
    for (const element of [...elements, music, voice]) element.pause();
  }

  function keepPicture(): void {
    const { videoWidth, videoHeight, readyState, style } = shown();
    if (readyState < HTMLMediaElement.HAVE_CURRENT_DATA) return;
    const scale = Math.min(1, STILL_MAX_PX / videoWidth);
    still.width = videoWidth * scale;
    still.height = videoHeight * scale;
    still.getContext("2d")?.drawImage(shown(), 0, 0, still.width, still.height);
    still.style.cssText = style.cssText; // its crop and zoom
    still.hidden = false;
  }

  function reset(): void {
    keepPicture();
    stop();
    on = 0;
    frame = 0;
    clip = 0;
    for (const element of [...elements, music, voice]) unload(element);
    elements[0].muted = false;
    elements[1].muted = true;
  }

  function transport(id: string): void {
    const edit = playable();
    if (!edit) return;
    if (id === "play" && playing) {
      stop();
      seek(frame);
    } else if (id === "play") {
      playing = true;
      seek(frame >= edit.frames - 1 ? 0 : frame);
      schedule();
    } else {
      const cuts = cutsOf(edit);
      const next = cuts.find((cut) => cut > frame) ?? edit.frames - 1;
      seek(id === "next" ? next : (cuts.findLast((cut) => cut < frame - 1) ?? 0));
    }
    page.render();
  }

  function schedule(): void {
    cancelAnimationFrame(timer);
    timer = requestAnimationFrame(tick);
  }

  function tick(): void {
    const edit = playable();
    if (!playing || !edit) return stop();
    if (shown().error) return giveUp();
    const halfFrame = 0.5 / edit.fps.exact;
    const current = edit.tracks.video[clip];
    const source = current?.src;
    if (source && (shown().currentTime >= source.end_s - halfFrame || shown().ended)) {
      const next = edit.tracks.video[clip + 1];
      if (!next?.src) {
        stop();
        seek(edit.frames - 1); // a slow tick has run past it
        return page.render();
      }
      const isContiguous =
        next.media === current.media && Math.abs(next.src.start_s - source.end_s) <= halfFrame;
      if (!isContiguous) swap();
      clip += 1;
      preloadNext(edit, clip);
    }
    const item = edit.tracks.video[clip];
    if (item?.src) {
      // A hair more than the exact time: a frame's own time can fall just below its boundary.
      const into = Math.floor((shown().currentTime - item.src.start_s) * edit.fps.exact + 1e-3);
      frame = Math.min(Math.max(item.start, item.start + into), item.end - 1);
    }
    soundTo(edit, false);
    paintPlayer(edit);
    schedule();
  }

  function swap(): void {
    const old = shown();
    on = on === 0 ? 1 : 0;
    begin(shown());
    old.muted = true;
    old.pause();
  }

  function soundTo(edit: EditLayout, isExact: boolean): void {
    const own = voiceAt(edit);
    shown().muted = own !== null;
    follow(voice, own, VOICE_SLIP_S, isExact);
    follow(music, musicAt(edit), MUSIC_SLIP_S, isExact);
  }

  function follow(
    element: HTMLAudioElement,
    sound: Sounding | null,
    slip_s: number,
    isExact: boolean,
  ): void {
    if (!sound) return unload(element);
    const { url, at_s, volume } = sound;
    load(element, url, isExact);
    element.volume = volume;
    const isSilent = at_s < 0 || at_s >= element.duration;
    if (!isSilent && (isExact || Math.abs(element.currentTime - at_s) > slip_s))
      element.currentTime = at_s;
    if (!playing || isSilent) element.pause();
    else if (element.paused && !element.ended) element.play().catch(() => {}); // the next tick tries again
  }

  /** Only the player's own layers: the page isn't drawn for each frame. */
  function paintPlayer(edit: EditLayout): void {
    const { scale, anchor } = zoomAt(edit, frame);
    const pan = panFor(anchor, scale);
    const { crop, barred } = edit.tracks.video[clip] ?? {};
    for (const element of elements) {
      element.style.setProperty("object-view-box", crop ? insetOf(crop) : "");
      element.style.objectFit = barred ? "contain" : "";
      const { videoWidth: w, videoHeight: h } = element;
      element.style.clipPath = crop && barred && w ? barsBeside(crop, { w, h }, edit.shape) : "";
      element.classList.toggle("is-shown", element === shown());
      element.style.transform =
        scale === 1 ? "" : `translate(${pan.x * 100}%, ${pan.y * 100}%) scale(${scale})`;
    }
    const { st } = page.state;
    if (st?.edit) text.show(edit, st.edit.spec, frame, st.ctx.fontStandIns);
    const clock = root.querySelector(".ws-time b");
    if (clock) clock.textContent = timecodeOf(frame, edit.fps);
    movePlayhead(root, percentAt(frame, edit.frames));
  }

  function playerFrame(label: string): HTMLElement {
    const edit = playable();
    if (!edit) return el("figure", { class: "ws-frame" });
    if (!shown().hasAttribute("src")) seek(frame);
    const logo = logoNode(edit, page.state.logo.picture);
    const figure = el("figure", { class: "ws-frame" }, elements, still, logo, text.node);
    figure.setAttribute("aria-label", `${label}, at ${timecodeOf(frame, edit.fps)}`);
    queueMicrotask(() => paintPlayer(edit));
    return css(figure, { "aspect-ratio": `${edit.shape.w} / ${edit.shape.h}` });
  }

  return {
    canPlay: () => playable() !== null,
    isPlaying: () => playing,
    frame: () => frame,
    seek,
    stop,
    reset,
    transport,
    syncMusic() {
      const edit = playable();
      if (edit) soundTo(edit, true);
    },
    playerFrame,
  };
}
