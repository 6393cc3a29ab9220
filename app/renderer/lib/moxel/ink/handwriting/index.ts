/**
 * NAME     handwriting: his notes in his own hand
 * PURPOSE  any short note or formula becomes pen strokes, with the ink's width and colour
 * SCOPE    everything another module may take of it; pure, native pixels in and out
 */
export {
  contrast,
  type Ink,
  inkFor,
  inkPath,
  inkWidths,
  sizeFor,
  type SizeOptions,
} from "./ink.ts";
export {
  canWrite,
  HAND,
  layout,
  type LayoutOptions,
  type Note,
  type NoteStroke,
  type Unwritable,
} from "./layout.ts";
