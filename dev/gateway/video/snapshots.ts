/**
 * NAME     snapshots: a delivered edit as its words, and as its timeline
 */
import { join } from "node:path";
import type { RenderSpecWire } from "#main/shared/render-spec-wire.ts";
import type { TimelineSnapshot, TranscriptSnapshot } from "#main/shared/video-wire.ts";
import { captionLookOf } from "./edit/caption-look.ts";
import type { Delivered } from "./edit/delivered.ts";
import { clipsIn } from "./edit/broll.ts";
import { cuesOf, languagesOf, translated } from "./edit/captions.ts";
import { editFrame, lengthOf } from "./edit/cuts.ts";
import { type Music, musicOf, musicWire } from "./edit/music.ts";
import { MAX_SCALE, shotsOf } from "./edit/punch-ins.ts";
import { chaptersOf, textsOf } from "./edit/screen-texts.ts";
import { soundsOf, targetOf } from "./edit/voice-level.ts";
import { sentencesOf } from "./edit/words.ts";

export function transcriptSnapshot(edit: Delivered): TranscriptSnapshot {
  // A removal without words of its own points to the last word that ends before it, with 0.05 s of
  // slack: for a removal from 3.00 s, a word ending at 3.04 s still counts. With no such word the
  // index is -1.
  const { recording, removals, kept, language, revision, project } = edit;
  // Words are timed in seconds of the recording, while kept counts frames. The duration is
  // therefore converted: 750 frames at 30000/1001 last 25.025 s.
  const { words, rate } = recording;
  return {
    v: 1,
    words: words.map(({ w, start, end }) => ({ w, start, end, est: true })),
    sentences: sentencesOf(words),
    removals: removals.map(({ id, from, to, kind, why, words: cut }) => ({
      id,
      from,
      to,
      kinds: [kind],
      reasons: [why],
      ...(cut ? { words: cut } : { after: words.findLastIndex(({ end }) => end <= from + 0.05) }),
      restore: true,
      tighten: kind === "pause",
    })),
    markers: chaptersOf(edit).map(({ name, sentence }) => ({
      at: words[sentencesOf(words)[sentence]?.first ?? 0]?.start ?? 0,
      sentence,
      name,
      kind: "chapter",
    })),
    ops: ["cut_words", "cut_sentences", "restore", "tighten_pause"],
    language,
    duration_s: (lengthOf(kept) * rate.den) / rate.num,
    revision,
    project,
    pause_keep_ms: 400,
  };
}

/** `version`: of the render specs that the app reads. */
export function timelineSnapshot(
  edit: Delivered,
  version: number,
  held: TimelineSnapshot["held"],
): TimelineSnapshot {
  // A cut's `at` is its place in the edit: the summed length of the clips that begin before it.
  // With clips 0–100 and 150–300 kept, the removal at frame 100 sits at 100.
  const { recording, removals, kept, punchIns, revision, project } = edit;
  const { words, rate } = recording;
  // Rounds down to the frame that is showing at that moment: 0.99 s at 25 fps is frame 24.
  // renderSpec rounds to the nearest frame instead.
  const frameAt = (seconds: number) => Math.floor((seconds * rate.num) / rate.den);
  // No captions are offered until the edit has its fixes; renderSpec follows the same rule, so
  // handles and picture agree.
  const captions = edit.fixes ? cuesOf(words, kept, rate, edit.params.source, edit.fixes) : [];
  return {
    kind: "timeline",
    revision,
    project,
    spec: renderSpec(edit, version),
    held: [
      ...held,
      ...(playedMusic(edit, version) === undefined
        ? [{ what: "the music", why: "this version of the app can't mix loops" }]
        : []),
    ],
    handles: {
      v: 1,
      words: words.map(({ w, start, end }) => {
        // Null when the word's first frame was cut away. Such a word has no place in the edit and
        // can't take a punch-in, but can still be trimmed.
        const seq = editFrame(kept, frameAt(start));
        return {
          w,
          start,
          end,
          ...(seq !== null && { seq: { start: seq }, punch: true }),
          trim: true,
        };
      }),
      cuts: removals.map(({ id, from, to, kind, words: cut }) => ({
        id,
        from,
        to,
        at: lengthOf(kept.filter((clip) => clip.from < frameAt(from))),
        ...(cut && { words: cut }),
        kinds: [kind],
        keep: true,
      })),
      captions: captions.map(({ start, words: said }, n) => ({ n, start, words: said })),
      zooms: punchIns.flatMap(({ id, from, word, scale }) => {
        // A punch-in whose first frame was cut gets no handle.
        const seq = editFrame(kept, from);
        return seq === null ? [] : [{ id, seq, word, scale, move: true }];
      }),
      punch_cap: MAX_SCALE,
      ops: ["cut_words", "lock", "caption_fix", "zoom_remove", "zoom_add"],
    },
  };
}

/** Undefined for loops that the app can't read yet. */
function playedMusic(
  { params, recording, kept }: Delivered,
  version: number,
): Music | null | undefined {
  // Undefined differs from null on purpose: timelineSnapshot tells the user about music held back
  // only for undefined, while renderSpec leaves the music out for both.
  const music = musicOf(params, { kept, rate: recording.rate });
  return music?.isLoop && version < 2 ? undefined : music;
}

/** What the app's own export makes of the edit. */
function renderSpec(edit: Delivered, version: number): RenderSpecWire {
  const { params, project, recording, kept, punchIns, fixes, cutaways, voice } = edit;
  const { file, source, outDir } = params;
  const { words, rate } = recording;
  // Running length of the edit, moved on by each shot in the map below, so the shots must be
  // visited in playing order.
  let at = 0;
  const shots = shotsOf(kept, punchIns);
  // Matched to the shots by index, so both must come from the same list.
  const sounds = soundsOf(edit, shots);
  // Apps that read less than version 3 get no loudness target, and the spec is then marked 2 or 1.
  const loudness = version >= 3 ? targetOf(params, voice !== null) : null;
  // Source frames become places in the edit without gaps: shots 0–100 and 150–300 get seq 0–100
  // and 100–250.
  const clips = shots.map(({ from, to, scale }) => {
    const start = at;
    at += to - from;
    return { seq: { start, end: at }, src: { start: from, end: to }, scale };
  });
  const spoken = fixes ? cuesOf(words, kept, rate, params.source, fixes) : [];
  // Burns a translation only if its language is among those of the request. Otherwise the spoken
  // captions are used.
  const burned = languagesOf(params).find((one) => one === params.captions?.burn_language);
  const cues = burned ? translated(spoken, burned) : spoken;
  const frameAt = (seconds: number) => Math.round((seconds * rate.num) / rate.den);
  const place =
    params.broll_layout === "pip" ? { pip: { x: 0.68, y: 0.64, scale: 0.28 } } : ("full" as const);
  // Gives even a very short word one frame. At 25 fps, 1.00 s to 1.01 s would round to 25–25 and
  // becomes 25–26.
  const framesOf = ({ start, end }: { start: number; end: number }) => ({
    start: frameAt(start),
    end: Math.max(frameAt(start) + 1, frameAt(end)),
  });
  // Asked with the same version as in timelineSnapshot, so the held notice and the spec can't
  // disagree.
  const music = playedMusic(edit, version);
  const texts = textsOf(edit);
  const chapters = chaptersOf(edit);
  // The version is the lowest that covers what the spec uses: 3 with a loudness target, even if
  // there is a loop too, 2 for a loop alone, and otherwise 1.
  return {
    v: loudness ? 3 : music?.isLoop ? 2 : 1,
    output: {
      file: join(outDir, `${project}.mp4`),
      container: "mp4",
      codec: "h264",
      width: source.width,
      height: source.height,
      captions: cues.length > 0 ? "burned" : "none",
    },
    rate,
    duration: lengthOf(kept),
    media: [
      { id: "camera", file, kind: "video" },
      ...(voice ? [{ id: "voice", file: voice.file, kind: "audio" as const }] : []),
      ...clipsIn(cutaways).map((clip) => ({
        id: clip.id,
        file: clip.file,
        kind: "video" as const,
      })),
      ...(music
        ? [
            {
              id: "song",
              file: music.sound.file,
              kind: music.isLoop ? ("loop" as const) : ("audio" as const),
            },
          ]
        : []),
    ],
    video: clips.map(({ seq, src, scale }) => ({
      media: "camera",
      seq,
      src,
      ...(scale && { zoom: { constant: scale } }),
    })),
    audio: clips.map(({ seq, src }, shot) => {
      // A shot without an entry falls back to the camera's own sound with no gain.
      const { gain_db = 0, voice_s = null } = sounds[shot] ?? {};
      // The voice file has its own clock, so its start comes from voice_s. Its end below follows
      // the shot's length, which keeps sound and picture equally long: a 100-frame shot with
      // voice_s at 12 s and 25 fps plays 300–400.
      const from = voice_s === null ? src.start : frameAt(voice_s);
      return {
        media: voice_s === null ? "camera" : "voice",
        seq,
        src: { start: from, end: from + src.end - src.start },
        ...(gain_db !== 0 && { gain_db }),
      };
    }),
    ...(cutaways.length > 0 && {
      overlays: cutaways.map(({ clip, start, end, src_in_s }) => {
        // start and end are frames of the edit, but src_in_s is seconds into the cutaway's file,
        // so only that one is converted.
        const from = frameAt(src_in_s);
        const src = { start: from, end: from + end - start };
        return { media: clip.id, seq: { start, end }, src, place };
      }),
    }),
    ...(loudness && { loudness }),
    ...(music && { music: musicWire(music, edit) }),
    ...(texts.length > 0 && {
      titles: texts.map(({ start, end, ...text }) => ({ seq: { start, end }, ...text })),
    }),
    ...(chapters.length > 0 && {
      chapters: chapters.map(({ start, name }) => ({ start, name })),
    }),
    ...(cues.length > 0 && {
      captions: {
        cues: cues.map(({ text, start, end, said }) => ({
          seq: framesOf({ start, end }),
          text,
          ...(said.length > 0 && {
            words: said.map((word) => ({ seq: framesOf(word), text: word.text })),
          }),
        })),
        look: captionLookOf(params.captions ?? {}, source),
      },
    }),
  };
}
