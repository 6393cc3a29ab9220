/**
 * NAME     handwriting: lays out notes in Moxel's handwriting
 * PURPOSE  Any short note or formula becomes pen strokes, with the ink's width and colour.
 * SCOPE    the public exports of this folder; pure, native pixels in and out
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
