/**
 * NAME     motion-state: which zooms, colours and skin controls can be carried out, and why not
 * PURPOSE  A control that would have no effect, or a soft picture, is held with its reason.
 * SCOPE    motionState, zoomRoomOf, zoomRooms. Pure.
 * NOTES    The bounds and the film looks are the video engine's own.
 */
import { zoomTitleUse } from "#main/editing/gates/cards/zoom-title.ts";
import { editorHas } from "#main/jobs/video-options/index.ts";
import { isNumber } from "#main/shared/values.ts";
import type { EditorId } from "#main/shared/video-wire.ts";

/** One pixel of the recording covers at most this many of the movie's, across. */
const PUNCH_CAP = 1.2;
/**
 * Caps large recordings: 3840 pixels in a 1080 frame would otherwise allow 4.26.
 */
const MAX_ZOOM = 3;
/** A smaller zoom isn't worth making. */
const MIN_PUNCH = 1.05;
/**
 * Relative, so a shape within one percent of the frame's counts as the same. 1700×956 passes as
 * 16:9.
 */
const SHAPE_TOLERANCE = 0.01;
/** Keeps 1.05 from being rounded down to 1.04. */
const EPS = 1e-9;

/** Final Cut Pro must prove where it moves the picture before a zoom may aim at the face. */
export const FACE_ANCHOR_PROVEN = false;

export const FILM_LOOKS = [
  { id: "soft-print", label: "Soft Print" },
  { id: "warm-sun", label: "Warm Sun" },
  { id: "cool-dusk", label: "Cool Dusk" },
  { id: "faded-matte", label: "Faded Matte" },
  { id: "teal-amber", label: "Teal & Amber" },
  { id: "steel", label: "Steel" },
] as const;

export interface Size {
  width: number;
  height: number;
}

/**
 * An aspect that has no entry here, such as "source", keeps the recording's own size as the frame.
 */
const FRAMES: ReadonlyMap<string, Size> = new Map([
  ["9:16", { width: 1080, height: 1920 }],
  ["16:9", { width: 1920, height: 1080 }],
  ["1:1", { width: 1080, height: 1080 }],
  ["4:5", { width: 1080, height: 1350 }],
]);
const SHAPES = ["source", ...FRAMES.keys()];

export interface Room {
  /** The closest zoom. */
  cap: number;
  /**
   * True when `cap` reaches MIN_PUNCH. When false, the punch-in controls are held.
   */
  room: boolean;
  /** The movie's frame. */
  out: Size;
}

type Source = Partial<Record<keyof Size, number | null>> | null | undefined;

/**
 * Zero, negative and missing sides all make the size unknown, so the divisions that follow never
 * meet a zero.
 */
function sizeOf(source: Source): Size | null {
  const { width, height } = source ?? {};
  const isKnown = isNumber(width) && isNumber(height) && width > 0 && height > 0;
  return isKnown ? { width, height } : null;
}

/**
 * Picks the movie's frame: the recording itself, the fixed frame, or for a landscape shape the
 * largest cut of the recording that still beats the fixed frame.
 */
function frameFor(source: Size, aspect: string): Size {
  const frame = FRAMES.get(aspect);
  if (!frame) return source;
  const { width, height } = source;
  const ratio = frame.width / frame.height;
  const shape = width / height;
  // The same shape needs no cut. 3840×2160 stays as it is, while 1280×720 is made in the 1920×1080
  // frame.
  if (Math.abs(shape / ratio - 1) <= SHAPE_TOLERANCE) return width >= frame.width ? source : frame;
  // Past this line both the frame and the recording are wider than tall. Portrait and square
  // frames never grow with the recording.
  if (ratio <= 1 || shape <= 1) return frame;
  // Rounds down to an even number of pixels. EPS keeps a product that lands just under an even
  // number from losing two.
  const even = (side: number) => 2 * Math.floor(side / 2 + EPS);
  // Keeps the side that limits the cut. 3000×1500 is wider than 16:9, so the height stays 1500 and
  // the width becomes 2666, from 2666.67.
  const inside =
    shape > ratio
      ? { width: even(height * ratio), height: even(height) }
      : { width: even(width), height: even(width / ratio) };
  return inside.width > frame.width && inside.height > frame.height ? inside : frame;
}

/** Returns null when the recording's size isn't known. */
export function zoomRoomOf(source: Source, aspect = "9:16"): Room | null {
  const size = sizeOf(source);
  if (!size) return null;
  const out = frameFor(size, aspect);
  // Rounded down to thousandths before the clamp: 1.2 * 1920 / 1080 gives 2.133, and the next line
  // makes it 2.13. Rounding down keeps the cap from promising more than the recording has.
  const most = Math.floor(((PUNCH_CAP * size.width) / out.width) * 1000 + EPS) / 1000;
  const cap = Math.floor(Math.min(MAX_ZOOM, Math.max(1, most)) * 100 + EPS) / 100;
  return { cap, room: cap >= MIN_PUNCH, out };
}

/**
 * Gives the room for each shape on offer, keyed by its aspect. The size is either known for all
 * shapes or for none, so the result is complete or null.
 */
export function zoomRooms(source: Source): Record<string, Room> | null {
  const rooms = SHAPES.flatMap((shape) => {
    const room = zoomRoomOf(source, shape);
    return room ? [[shape, room] as const] : [];
  });
  return rooms.length > 0 ? Object.fromEntries(rooms) : null;
}

/** Where Final Cut's one-time check of the skin touch-up stands. */
export interface SkinProof {
  ran?: boolean;
  /**
   * Only "proven" opens the touch-up. A missing value is reported as "not-run".
   */
  masks?: string | null;
  /** Labels of the effects that were proven. */
  proven?: readonly string[];
  held?: readonly { what: string; why?: string }[];
  handOpen?: readonly string[];
  retry?: readonly string[];
}

/**
 * `why` exists only on a held control, so check `state` before reading it.
 */
export type Control =
  | { state: "working"; needs?: string; after?: string; without?: string[] }
  | { state: "held"; why: string };

/**
 * Every fact may be missing. A missing LUT or skin proof holds the controls that need it, but a
 * missing recording size holds nothing.
 */
export interface MotionFacts {
  editor?: EditorId;
  source?: Source;
  aspect?: string;
  /** The user's own zoom title. */
  zoomTitle?: unknown;
  /** The keys of Final Cut's Custom LUT effect are known. */
  customLut?: boolean;
  /** Premiere Pro was shown to keep a LUT. */
  lumetri?: boolean;
  /** "no" switches Final Cut's own features off. */
  nativeRuling?: string;
  proof?: SkinProof | null;
  /**
   * Changes only the reason that is shown. It neither opens nor closes the touch-up.
   */
  skinCheckOff?: boolean;
}

const WORKING: Control = { state: "working" };
const held = (why: string): Control => ({ state: "held", why });

export function motionState(facts: MotionFacts) {
  // A missing aspect is passed on as undefined, so zoomRoomOf falls back to 9:16.
  const { editor = "finalcut", source, aspect } = facts;
  return {
    zoom: zoomState(facts, zoomRoomOf(source, aspect)),
    transitions: transitionState(editor),
    colour: colourState(editor, facts),
    skin: { strength: skinState(editor, facts), proof: proofState(editor, facts.proof) },
  };
}

function zoomState({ source, zoomTitle }: MotionFacts, room: Room | null) {
  // One verdict serves all the punch-in controls, so they are held or open together. An unknown
  // room counts as working.
  const punch = room && !room.room ? held(noRoom(source, room)) : WORKING;
  const { template, held: unproven } = zoomTitleUse(zoomTitle);
  return {
    room,
    punch,
    ease: punch,
    fallback: punch,
    maskJumpCuts: punch,
    towardFace: towardFace(punch, FACE_ANCHOR_PROVEN),
    zoomTitle: unproven
      ? held(
          `${unproven.name || "your zoom title"} is held until it is proven in Final Cut; punch-ins use Final Cut's own zoom`,
        )
      : template && WORKING,
  };
}

/**
 * Called only when there is a room, which means that both sides of the source are known numbers.
 */
function noRoom(source: Source, { out }: Room): string {
  const frame = `${out.width}×${out.height}`;
  return `the ${source?.width}×${source?.height} recording already fills the ${frame} frame, so a zoom would go soft`;
}

/**
 * The missing proof is named before a lack of room, since more pixels wouldn't open this control.
 */
function towardFace(punch: Control, isProven: boolean): Control {
  if (!isProven) return held("waits until Final Cut proves where it moves the picture");
  return punch.state === "held" ? punch : { ...punch, needs: "a skin touch-up (its face read)" };
}

function transitionState(editor: EditorId): Record<"fade" | "chapterDissolves", Control> {
  if (editor !== "finalcut")
    return {
      fade: held("the fades are Final Cut's own transitions"),
      chapterDissolves: held("the dissolves are Final Cut's own transitions"),
    };
  const needs = "chapters, and a pause cut before each";
  return { fade: WORKING, chapterDissolves: { state: "working", needs } };
}

function colourState(editor: EditorId, { customLut, lumetri, nativeRuling }: MotionFacts) {
  // Only an explicit true ends the wait. Editors other than Final Cut and Premiere Pro have
  // nothing to wait for here.
  const lutWaits =
    editor === "finalcut" && customLut !== true
      ? "until Final Cut's Custom LUT effect is read from one of your own projects (a one-time step after your next colour edit)"
      : editor === "premiere" && lumetri !== true
        ? "until Premiere Pro proves it keeps a LUT"
        : null;
  const carried = lutWaits ? held(lutWaits) : WORKING;
  // An editor without the feature gets that as its reason. The LUT wait is given only where the
  // feature exists.
  const grade = editorHas(editor, "grade")
    ? carried
    : held("this editor takes no grade from the edit");
  const look = editorHas(editor, "look")
    ? carried
    : held("this editor takes no film look from the edit");
  return {
    correct: grade,
    warm: grade,
    cool: grade,
    reference: grade,
    lut: grade,
    looks: FILM_LOOKS.map((film) => ({ ...film, ...look })),
    finalCutOwn: finalCutOwn(editor, nativeRuling),
  };
}

function finalCutOwn(editor: EditorId, ruling: string | undefined): Control {
  // Checked before the ruling, so another editor is never told that a switch is the cause.
  if (editor !== "finalcut") return held("a Final Cut feature");
  if (ruling === "no") return held("Final Cut's own features are switched off");
  return { state: "working", after: "the import, on its own card" };
}

function skinState(editor: EditorId, { proof, skinCheckOff }: MotionFacts): Control {
  if (editor === "premiere") return held("Premiere Pro has no skin smoothing of its own");
  if (editor !== "finalcut") return held("Resolve's Face Refinement is added by hand");
  // Both are needed: proven masks without Noise Reduction in the list still leave the touch-up
  // held.
  if (proof?.masks === "proven" && proof.proven?.includes("Noise Reduction")) {
    const without = (proof.held ?? []).map(({ what }) => what);
    return { state: "working", ...(without.length > 0 && { without }) };
  }
  return held(
    skinCheckOff
      ? "held in this version. Nothing from your recording leaves this Mac"
      : "goes in a separate check project until Final Cut confirms it once on this Mac",
  );
}

/**
 * Fills the gaps so that the page always gets full lists. The lists are copies, so adding to them
 * doesn't change the facts. Null means that the editor has no such check.
 */
function proofState(editor: EditorId, proof: SkinProof | null | undefined) {
  if (editor !== "finalcut") return null;
  return {
    ran: proof?.ran === true,
    masks: proof?.masks ?? "not-run",
    proven: [...(proof?.proven ?? [])],
    held: [...(proof?.held ?? [])],
    handOpen: [...(proof?.handOpen ?? [])],
    retry: [...(proof?.retry ?? [])],
  };
}
