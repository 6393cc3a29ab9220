/**
 * NAME     video-wire: what the app and the gateway's video engine send each other
 * PURPOSE  Both sides take the names, the limits and the order of a job from here.
 * SCOPE    Requests and responses of the four /v1/video/ routes. Types and limits only: the job
 *          runner checks every response.
 * NOTES    All money is in agent messages, also where a field is named `credits`.
 */
import type { EditorId } from "#page/lib/video-lane/edit-rules.ts";
import type { RateWire, RenderSpecWire } from "./render-spec-wire.ts";

export {
  type EditorId,
  INSERT_ID,
  MAX_OPS,
  MAX_PROPOSALS,
  SET_HASH,
} from "#page/lib/video-lane/edit-rules.ts";

export const PLAN_HASH = /^(?:sha256:)?[0-9a-f]{64}$/;
export const NEED_ID = /^[0-9a-f]{16,64}$/;

/** A request body's size, with its sealed state. */
export const STEP_MAX_BYTES = 4 * 1024 * 1024;
/** What a job over a pile of clips may send as facts in one step. */
export const PILE_FACTS_MAX_BYTES = 1024 * 1024;
export const MAX_UNMET = 64;
export const MAX_REQUEST = 2000;
export const MAX_RESULT_FILES = 256;
/** Size of one set of result files, unpacked. */
export const MAX_WRITE_BYTES = 64 * 1024 * 1024;
/** Sound is measured in windows of this length. */
export const WINDOW_S = 60;
export const LEVEL_STEP_MS = 10;

// ---- Plan

export type Via = "click" | "voice" | "typed" | "desk";

/** `POST /v1/video/plan` */
export interface PlanRequest {
  params: EditParams | StoryParams;
}

export interface EditParams extends EditChoices {
  kind?: undefined;
  /** A full path. The engine never opens it. */
  file: string;
  source: RecordingFacts;
  outDir: string;
  editor: EditorId;
  /** The edit's name. */
  name?: string;
  revision?: number;
  /** The user's own words for the edit. */
  request?: string;
  via?: Via;
  /** A separate recording, played as the voice. */
  audio?: { file: string; duration_s?: number; channels?: number; rate?: number };
  angles?: {
    file: string;
    duration_s?: number;
    width?: number;
    height?: number;
    fps?: string;
    tc_start_s?: number;
  }[];
  music?: { file: string; duration_s: number } | { loops: LoopFile[] };
  broll?: { roots: string[]; clips: LibraryClip[] };
  importOptions?: {
    library: string;
    event: string;
    copy_assets: 0 | 1;
    suppress_warnings: 0 | 1;
  };
  /** A style that the engine learned. */
  style?: LearnedStyle;
  reference?: { use: "style" | "colour"; style: LearnedStyle };
  /** Captions from the user's own file. */
  cues?: { start_s: number; end_s: number; text: string }[];
  /** Final Cut's own features, run after the import. */
  native?: { recipe: string }[];
  zoomTemplate?: Record<string, unknown>;
  /** Premiere Pro's own colour effect, with a slot for a LUT's path in the form that it writes. */
  lumetri?: { filter: string; slot: string };
  /** What the user's Final Cut Pro was shown to keep of a skin touch-up. */
  skin?: {
    effects?: Record<
      string,
      { uid?: string; params: Record<string, { name: string; key: string }> }
    >;
    maskShape?: { state: string };
    /** The skin colour that the user picked on this recording. */
    skinColourMask?: object;
  };
  patchMode?: boolean;
}

/** A sound on the user's computer that an edit lays in. */
export interface SoundFile {
  file: string;
  duration_s: number;
  name?: string;
  channels?: number;
  rate?: number;
}

/** What the user chose. Absent means the engine's own default. */
export interface EditChoices {
  aspect?: string;
  layout?: string;
  /** Stretches of the recording with a layout of their own. */
  scenes?: { from_s: number; to_s: number; layout: string }[];
  follow?: boolean;
  scope?: "edit" | "captions-only";
  clarity?: "off" | "light" | "medium" | "heavy";
  pauses?: boolean;
  fillers?: boolean;
  retakes?: boolean;
  /** The language the recording is spoken in. */
  language?: string | null;
  captions?: CaptionChoices;
  zooms?: { mode: "off" | "punch" | "ease"; every_s?: number; scale?: number };
  moves?: ("mask" | "fade" | "chapter-dissolves" | "zoom-through" | "push" | "toward-face")[];
  /** A named loudness, one in LUFS, or "off" to keep the sound as recorded. */
  level?: string | number | null;
  ride?: boolean;
  sound?: {
    isolate?: boolean;
    clean?: boolean;
    mute?: string[];
    bleep?: "bleep" | "mute";
    effects?: string;
  };
  /** Covers the muted words. */
  bleep?: { tone: SoundFile };
  /** For the punch-ins and the titles. */
  effects?: Partial<Record<"whoosh" | "hit", SoundFile>>;
  mix?: { gain_db?: number; duck_db?: number; fade_in_s?: number; fade_out_s?: number };
  grade?:
    | { kind: "correct" | "warm" | "cool" | "reference"; strength?: number }
    | {
        kind: "lut";
        lut: { id: string; sha256: string; label: string; input: string | null };
        strength?: number;
      };
  look?: string;
  look_strength?: number;
  broll_layout?: string;
  retouch?: "subtle" | "natural" | "stronger";
  chapters?: boolean;
  /** Also write a title and a description for posting. */
  write?: boolean;
  clips?: ClipChoices;
  texts?: TextChoice[];
}

export interface CaptionChoices {
  /** False keeps the captions out of the picture; the subtitle files are still written. */
  burn?: boolean;
  style?: string;
  languages?: string[];
  burn_language?: string | null;
  font?: string;
  /** The installed fonts that `font` can stand for. */
  fonts?: string[];
  title?: { kind: "finalcut" | "pack"; item?: number; template?: Record<string, unknown> };
  animate?: string;
  words_per_caption?: number;
  position?: string;
  uppercase?: boolean;
  motion?: string;
  lines?: 1 | 2;
  passes?: ("proofread" | "keywords" | "emoji" | "speakers" | "kids")[];
  script?: "roman" | "native";
  bilingual?: string;
  glossary?: string[];
  colours?: { shadow?: string; glow?: string };
  word_box?: boolean;
}

export interface ClipChoices extends ClipFindParams {
  count: number;
  aspect?: string;
  reel?: boolean;
  headline?: boolean;
}

/** What the clip finder looks for. */
export interface ClipFindParams {
  min_s?: number;
  max_s?: number;
  genre?: string;
  shape?: string;
  /** Each clip opens on its hook. */
  hookFirst?: true;
  /** The clips come in the edit's own event. */
  together?: true;
  find?: string;
  /** Words that a clip must say. */
  keywords?: string[];
  /** The stretch of the recording to look in. */
  range?: { from_s: number; to_s: number };
}

export interface TextChoice {
  kind: "headline" | "overlay" | "lower-third";
  text: string;
  sub?: string;
  /** Seconds of the recording. */
  from_s: number;
  to_s: number;
  overrides?: Record<string, string | boolean | null>;
}

/** What the computer read of a recording. */
export interface RecordingFacts {
  duration_s: number;
  /** The picture as shown. */
  width: number;
  height: number;
  audio_rate: number;
  audio_channels: number;
  /** "num/den" */
  fps: string;
  /** The first frame's timecode, in seconds. Absent when the recording has none. */
  tc_start_s?: number;
  /** Names the values that were assumed. */
  assumed: ("size" | "audio rate" | "audio channels")[];
  /** Only when there is more than one. */
  audio_tracks?: number;
}

export interface LoopFile {
  file: string;
  duration_s: number;
  bpm?: number;
  key?: string;
  mood?: string[];
}

export interface LibraryClip {
  id: string;
  file: string;
  name: string;
  origin: "library";
  duration_s: number;
  fps: string;
  width: number;
  height: number;
  has_audio: boolean;
  /** The first frame's timecode, in seconds. Absent when the file has none. */
  tc_start_s?: number;
}

export interface StoryParams {
  kind: "story" | "organise";
  /** The story's name. */
  story: string;
  /** How many clips the pile holds. */
  clips: number;
  outDir: string;
  editor: EditorId;
  words?: string;
  existing_events?: string[];
  import_options?: { library_url?: string; copy_assets: boolean };
  /** References of the user's own songs. */
  songs?: string[];
  target_s?: number;
  aspect?: "16:9" | "9:16" | "both";
  style?: string;
  no_vision?: boolean;
  no_music?: boolean;
  /** The camera that the others are matched to. */
  hero?: string;
}

export type PlanResponse =
  | { state: string; summary: JobSummary; estimate: Estimate }
  | { errors: string[] };

export interface Estimate {
  /** What the approval must reach. */
  budget: number;
  messages: number;
  p50_s: number;
}

// ---- Step

/** `POST /v1/video/step` */
export interface StepRequest {
  /** Sealed by the engine for the account, opaque to the app. */
  state: string;
  /** The first step of a launch. */
  restart?: true;
  run_id?: string;
  /** How many messages the open run still holds. */
  run_room?: number;
  approve?: { via: Via; credits: number; plan_hash?: string };
  revise?: ReviseRequest;
  caps?: Capability[];
  render_spec?: 1 | 2 | 3;
  facts?: Facts;
  /** By the id of the question. */
  answers?: Record<string, boolean>;
  snapshot?: true | "timeline";
}

export type ReviseRequest =
  | { ops: (EditOp | StoryboardOp)[]; via: Via }
  | { request: string; via: Via; projects?: string[] };

export type StepResponse =
  | {
      state: string;
      summary?: JobSummary;
      status: StepStatus;
      reason?: string;
      needs?: Need[];
      /** Model calls, and the messages that they cost. */
      calls?: number;
      messages?: number;
      retry_after_s?: number;
    }
  | { snapshot: TranscriptSnapshot | TimelineSnapshot };

export type StepStatus = "working" | "need" | "done" | "failed" | "invalid" | "stopped";

export type StageStatus = "pending" | "running" | "waiting" | "done" | "skipped" | "failed";
export const UNDER_WAY: ReadonlySet<string> = new Set<StageStatus>(["running", "waiting"]);

export interface Stage {
  id: string;
  status: StageStatus;
  attempts: number;
  cost: number;
  error?: string;
  /** Who works on it, for a stage whose id doesn't say so. */
  role?: string;
  label?: string;
}

export interface JobSummary {
  kind: "video-edit" | "video-story" | "video-organise";
  title: string;
  stages: Stage[];
  /** How many stages have finished. */
  done: number;
  eta: { p50_s: number } | null;
  spent: number;
  budget: number;
  /** Notes for the user to check, one sentence each. */
  review?: { failures: { stage: string; why: string }[]; pass: boolean };
  revision?: {
    status: "mapping" | "priced" | "failed" | "blocked";
    error?: string;
    blocked?: Blocked[];
  };
  /** The project file's name, which opens the result. */
  open?: string;
  /** The project that an edit makes in its editor, such as "C0004 (Ottervale r1)". */
  project?: string;
  /** False for an edit that the editor can't import. */
  importable?: boolean;
  notes?: PlanNotes;
  /** What the words asked for that this plan won't do. */
  blocked?: (Blocked & { kind: string })[];
  organise?: {
    event: string[];
    clips: number;
    raw_s: number;
    cameras: number;
    skipped: SkipCounts;
  };
  story?: {
    /** This revision's own project file. */
    file: string;
    /** The project's name for each kind of movie. */
    projects: Record<string, string>;
    revision: number;
    event: string;
    footage: Storyboard["footage"];
  };
  price?: StoryPrice;
  questions?: { kind: string; camera?: string }[];
  storyboard?: Storyboard;
}

/** One sentence or more for each part of an edit. The plan card puts them in its own words. */
export interface PlanNotes {
  sound?: string;
  music?: string;
  skin?: string;
  colour?: string;
  logo?: string;
  broll?: string;
  font?: string;
}

export interface Blocked {
  ask: string;
  why: string;
}

export type SkipReason =
  | "shaky"
  | "blurry"
  | "dark"
  | "clipped"
  | "obstruction"
  | "handling"
  | "duplicate"
  | "too-short"
  | "protected"
  | "unreadable";
/** How many clips were left out, by what is wrong with them. */
export type SkipCounts = Partial<Record<SkipReason, number>>;

export interface StoryPrice {
  hash: string;
  credits: number;
  eta_s: number;
  clips: number;
  raw_s: number;
  cameras: number;
  skipped: SkipCounts;
  /** Contact sheets that the engine will look at. */
  sheets: number;
  /** Seconds of speech that it will hear. */
  stt_s: number;
  /** Cameras whose colour encoding is unknown. */
  unknown_encodings: string[];
  songs: number;
  no_vision: boolean;
}

export interface Storyboard {
  hash: string;
  rows: { chapter: string; title?: string; tiles: StoryTile[] }[];
  logline?: string;
  label?: string;
  curve?: { event: string; valence: number }[];
  clock: {
    kind: "song" | "loops" | "phrase";
    length_s: number;
    bpm?: number;
    bars?: number;
    sections?: { label: string; s: number; e: number }[];
  };
  quotes?: Record<string, { text: string }>;
  footage: { used_s: number; raw_s: number; ratio: number };
  cameras?: { id: string; model: string; encoding: string }[];
  blocked?: Blocked[];
  skipped?: ({ shot: string; why: string } | { reason: SkipReason; count: number })[];
  change?: { credits: number };
  candidates: { id: string; total: number }[];
  /** The candidate shown. */
  plan: string;
  songs?: string[];
  music?: { ref: string };
  settings: { target_s: number; aspect: string; look: string };
  /** The sheet and the tile that show a shot. */
  thumbs?: Record<string, [sheet: string, tile: string]>;
}

export interface StoryTile {
  slot: string;
  shot: string;
  clip?: string;
  stage?: string;
  secs?: number;
  reason?: string;
  must_have?: boolean;
  alternates?: string[];
}

// ---- Needs: what the engine asks of the computer

export type Need =
  | { kind: "transcript"; key: string; file: string; language?: string }
  | { kind: "features"; key: string; file: string }
  | { kind: "run" }
  | { kind: "write"; id: string; of: number; pieces: ResultPiece[] }
  | BrollSheetNeed
  | BrollChoiceNeed
  | ConfirmNeed
  | GateNeed
  | LaneNeed;

/** A question before the job changes something of the user's. The next step's `answers` have true for a yes. */
export interface ConfirmNeed {
  kind: "confirm";
  id: string;
  ask: string;
  why: string;
  stage: string;
}

/** A result file arrives gzipped, in pieces. */
export interface ResultPiece {
  /** The file's index, below `of`. */
  i: number;
  name: string;
  role: ResultRole | null;
  /** Where the piece starts in the gzipped file, and that file's whole size. */
  at: number;
  size: number;
  /** Base64. */
  gz: string;
}

export type ResultRole = "project" | "captions" | "notes" | "lut";

export interface BrollSheetNeed {
  kind: "broll-sheet";
  id: string;
  clip: string;
  file: string;
  duration_s: number;
  fps: string;
  width: number;
  height: number;
  tiles: { id: string }[];
}

export interface BrollChoiceNeed {
  kind: "broll-choice";
  id: string;
  set_hash: string;
  coverage: number | null;
  proposals: BrollProposal[];
}

export interface BrollProposal {
  id: string;
  said: string;
  clip: string;
  name: string;
  at_s: number;
  dur_s: number;
  src_in_s: number;
  confidence: number;
  seen: string;
  why: string;
  sound: boolean;
}

/** The job stops until the user has answered. */
export type GateNeed =
  | { kind: "approve"; credits: number }
  | { kind: "revision"; plan_hash: string; credits: number; stages: string[] }
  | { kind: "gate"; gate: "price" | "storyboard"; plan_hash: string; credits: number };

/**
 * Needs that the editing lane answers. `file` is one of the job's own recordings.
 * `StoryAnswers` in story-wire has the answers to a story's needs.
 */
export type LaneNeed = { id: string } & (
  | {
      kind: "refine";
      file: string;
      rate: RateWire;
      clock?: { offset_s: number; drift_ppm: number };
      points: { t: number; lo: number; hi: number }[];
    }
  | {
      kind: "frames";
      file: string;
      rate: RateWire;
      /** Source frames: the last one before each cut, and the first one after it. */
      cuts: { id: string; last: number; first: number }[];
    }
  | { kind: "timeline"; project: string }
  | ({ kind: "grade" } & GradeAsk)
  | { kind: "faces"; file: string; source: PictureFacts; times: number[]; max_bytes?: number }
  | ({ kind: "skin"; file: string; source: PictureFacts } & SkinAsk)
  | { kind: "clip-facts" | "clip-analysis"; first: number; count: number }
  | { kind: "clip-features"; key: `clip:${string}` }
  | {
      kind: "sheets";
      event: string;
      sheet: string;
      tiles: { id: string; shot: string; at_s: number; clip: string }[];
    }
  | { kind: "motion"; clip: string; t: number; reach: number }
  | { kind: "song-features"; ref: string }
  /** `clip-audio` is transcribed, `tracks` is measured. */
  | { kind: "clip-audio" | "tracks"; clip: string; spans: [number, number][]; language?: string }
  | ({ kind: "colour" } & ColourAsk)
  /** "offer" names the event, its file and the time that the film still takes. */
  | {
      kind: "organise-card";
      phase: "offer" | "check";
      event?: string;
      file?: string;
      eta_s?: number;
    }
);

export interface PictureFacts {
  width: number;
  height: number;
  fps: string;
}

export type GradeAsk =
  | {
      mode: "correct" | "warm" | "cool" | "reference";
      file: string;
      source: { width: number; height: number; duration_s: number };
      target?: Record<string, unknown>;
      strength?: number;
    }
  | { mode: "lut"; lut_id: string; sha256: string };

export type SkinAsk =
  | {
      phase: "samples";
      frames: { t: number; box: { x: number; y: number; w: number; h: number } }[];
    }
  | {
      phase: "facts";
      frames: { t: number; shapes: Record<string, unknown> }[];
      colour: Record<string, unknown>;
    };

export type ColourAsk =
  | { phase: "folder" }
  | { phase: "measure"; clips: { clip: string; at_s: number; lut?: string }[] }
  /** `gz` is base64. */
  | { phase: "write"; cubes: { name: string; gz: string }[] };

/** The group of a step's facts that holds the answers to a kind of need, by the need's id. */
export const FACT_GROUPS = {
  refine: "refined",
  frames: "frames",
  timeline: "timelines",
  grade: "grades",
  faces: "faces",
  skin: "skin",
  "clip-facts": "clip_facts",
  "clip-analysis": "clip_analysis",
  "clip-features": "clip_features",
  sheets: "sheets",
  motion: "motion",
  "song-features": "songs",
  "clip-audio": "clip_speech",
  tracks: "clip_tracks",
  colour: "colour",
  "organise-card": "organise_card",
  "broll-sheet": "broll_sheets",
  "broll-choice": "broll_choices",
} as const satisfies Record<(LaneNeed | BrollSheetNeed | BrollChoiceNeed)["kind"], string>;

/** Offered only when every need behind it can be met. */
export type Capability = "refine" | "frames" | "timeline" | "grade" | "story" | "broll";

/** A kind's answers, by the id of the need. */
type ByNeed = Record<string, Record<string, unknown>>;

export type Facts = Partial<Record<(typeof FACT_GROUPS)[keyof typeof FACT_GROUPS], ByNeed>> & {
  /** By the key of the need. */
  transcript?: Record<string, Transcript>;
  features?: Record<string, { windows: SoundWindow[] }>;
  written?: WrittenFacts;
  /** What the computer could not do. Only the stages that need it fail. */
  unmet?: { kind: string; key?: string; id?: string; error: string }[];
};

export interface WrittenFacts {
  id: string;
  of: number;
  files: { i: number; path: string }[];
  /** Where the engine goes on. After a restart it sends a half-received file from 0 again. */
  next: { i: number; at: number };
}

export interface Transcript {
  language: string | null;
  chunks: {
    offset_s: number;
    duration_s: number;
    language: string | null;
    text: string;
    /** Timed from the chunk's own start. */
    segments: { start_s: number; end_s: number; text: string }[];
  }[];
}

// ---- Sound and styles

/** `POST /v1/video/audio`: the measure of one window. */
export interface SoundWindow {
  key?: string;
  index?: number;
  duration_s: number;
  /** In dB, one for each LEVEL_STEP_MS; -100 is digital silence. */
  levels: number[];
}

/** `POST /v1/video/style` */
export interface StyleRequest {
  name?: string;
  /** Editor projects, gzipped, in base64. */
  projects: { name: string; gz: string }[];
  transcripts: Transcript[];
  references?: { facts: Record<string, unknown>; windows?: SoundWindow[] }[];
}

export interface StyleResponse {
  style?: LearnedStyle;
  errors?: string[];
}

export interface LearnedStyle {
  name: string;
  aspect?: string;
  zooms?: Record<string, unknown>;
  captions?: { style?: string; words_per_caption?: number };
  cut?: Record<string, unknown>;
  colour?: Record<string, unknown>;
  evidence: { kind: string }[];
}

// ---- A delivered edit

/** Word and sentence numbers count from 0. Ranges are inclusive. */
export type EditOp =
  | { op: "restore"; removal_id: string }
  | { op: "tighten_pause"; removal_id: string; keep_ms: number }
  | { op: "cut_sentences" | "cut_words"; first: number; last: number; why: string }
  | {
      op: "lock";
      range: { from: number; to: number };
      why: string;
      /** Absent, the lock only protects the span from later changes. */
      edit?: "cut" | "keep";
    }
  | { op: "caption_fix"; caption: number; from: string; to: string }
  | { op: "zoom_remove"; id: string }
  | { op: "zoom_add"; word: number; scale: number };

export type StoryboardOp =
  | { op: "drop_shot" | "restore_skipped" | "must_have" | "set_hook"; shot: string }
  | { op: "swap_shot"; slot: string; shot: string }
  | { op: "use_candidate"; id: string }
  | { op: "set_length"; seconds: number }
  | { op: "set_aspect"; aspect: string }
  | { op: "colour_look"; look: string }
  | { op: "set_music"; ref: string; attest?: true };

export interface TranscriptSnapshot {
  v: 1;
  /** `est`: the time is an estimate. */
  words: { w: string; start: number; end: number; est?: true }[];
  sentences: { first: number; last: number }[];
  removals: {
    id: string;
    from: number;
    to: number;
    kinds: string[];
    reasons: string[];
    words?: [number, number];
    /** The word that a pause follows, or -1. */
    after?: number;
    restore: boolean;
    tighten: boolean;
  }[];
  markers?: { at: number; sentence: number; name: string; kind?: string }[];
  locks?: { words: [number, number] }[];
  suggestions?: {
    kind: "filler" | "retake";
    first: number;
    last: number;
    sentence?: number;
    why: string;
  }[];
  ops?: string[];
  language: string;
  duration_s: number;
  revision: number;
  project: string;
  pause_keep_ms?: number;
}

export interface TimelineSnapshot {
  kind: "timeline";
  revision: number;
  project: string;
  spec: RenderSpecWire;
  /** What the app's own export leaves out. */
  held: { what: string; why: string }[];
  handles: TimelineHandles | null;
  handlesOmitted?: "size";
}

/** What can be changed by hand, and where. `at` and `seq` are frames of the movie. */
export interface TimelineHandles {
  v: 1;
  words: {
    w: string;
    /** Seconds of the recording. */
    start: number;
    end: number;
    /** Absent when the edit leaves the word out. */
    seq?: { start: number };
    trim?: boolean;
    punch?: boolean;
  }[];
  cuts: {
    id: string;
    from: number;
    to: number;
    at: number;
    words?: [number, number];
    kinds: string[];
    keep: boolean;
  }[];
  /** `start` is in seconds of the movie. */
  captions: { n: number; start: number; words: number[] }[];
  zooms: { id: string; seq: number; word: number; scale: number; move: boolean }[];
  punch_cap: number;
  ops?: EditOp["op"][];
}
