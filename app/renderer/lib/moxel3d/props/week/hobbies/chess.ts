/**
 * NAME     chess: a small table with the end of a game on it
 * PURPOSE  The knight is lifted over and set down.
 * SCOPE    An item, and the knight's place that the clip reaches for.
 */
import type { Kit } from "../../kit.ts";
import type { PropItem } from "../../registry.ts";
import { exactBox, grow } from "../../shapes.ts";

/**
 * Square centres lie at odd multiples of half a square: the knight's x of -0.126 is -3.5 squares
 * and its z of 0.018 is half a square. The other pieces' places are written as plain numbers, so
 * they don't follow a change here.
 */
const SQUARE = 0.036;
const BOARD_Y = 0.255;
/** The board is seen edge-on, so the pieces are large for their squares. */
const PIECE = 1.5;
/** Where the knight starts, how far a square is, and how high it is lifted. */
const KNIGHT = Object.freeze({
  x: -0.126,
  y: BOARD_Y,
  z: 0.018,
  square: SQUARE,
  hop: 0.126,
});

/**
 * The profile is given before PIECE enlarges it. Its foot lies at y 0, so the scaling leaves the
 * pawn standing on the board.
 */
function pawn(kit: Kit, color: string, x: number, z: number) {
  return kit.group(
    [
      kit.lathe(
        [
          [0, 0],
          [0.014, 0],
          [0.013, 0.006],
          [0.006, 0.014],
          [0.006, 0.026],
        ],
        color,
      ),
      kit.sphere(0.0105, color, { at: [0, 0.034, 0] }),
    ],
    { at: [x, BOARD_Y, z], scale: PIECE },
  );
}

export const chessTable: PropItem = {
  params: { show: [0, 1, 1], move: [0, 2, 0], hop: [0, 1, 0] },
  box: [0.31, 0.34, 0.31],
  build(kit) {
    const { brown, wood, woodDark } = kit.COLORS;
    const [ivory, black] = ["#F6EBD2", "#2C2A29"];
    // Only the 32 dark squares are built, four to a row, and odd rows shift by one column. For i =
    // 5 the row is 1 and the column 3, which puts the centre at x -0.018 and z -0.09.
    const squares = Array.from({ length: 32 }, (_, i) => {
      const [row, column] = [Math.floor(i / 4), 2 * (i % 4) + (Math.floor(i / 4) % 2)];
      // Raised slightly above BOARD_Y, since surfaces at the same height would flicker through
      // each other.
      return kit.panel(SQUARE, SQUARE, "#9A6B45", {
        at: [(column - 3.5) * SQUARE, BOARD_Y + 0.0008, (row - 3.5) * SQUARE],
        rot: [-90, 0, 0],
      });
    });
    const base = [
      [0, 0],
      [0.017, 0],
      [0.016, 0.008],
      [0.009, 0.016],
      [0.009, 0.024],
    ] as const;
    // One closed outline, listed in order around the head. It begins at y 0.02, below the base's
    // top at 0.024, so the two overlap without a gap.
    const head = [
      [-0.012, 0.02],
      [0.012, 0.02],
      [0.013, 0.045],
      [0.004, 0.066],
      [-0.004, 0.072],
      [-0.006, 0.062],
      [-0.02, 0.05],
      [-0.018, 0.042],
      [-0.006, 0.043],
    ] as const;
    // Has no place of its own, unlike the other pieces: the update sets it, and until the first
    // update the knight stands at the table's origin.
    const knight = kit.group(
      [
        kit.lathe(base, ivory),
        kit.slab(head, 0.016, ivory, { r: 0.004 }),
        kit.sphere(0.003, black, { at: [-0.006, 0.054, 0.009] }),
      ],
      { scale: PIECE },
    );
    const king = kit.group(
      [
        kit.lathe(
          [
            [0, 0],
            [0.018, 0],
            [0.016, 0.01],
            [0.008, 0.022],
            [0.008, 0.05],
            [0.015, 0.062],
            [0, 0.068],
          ],
          black,
        ),
        exactBox(kit, 0.005, 0.02, 0.005, black, { at: [0, 0.078, 0] }),
        exactBox(kit, 0.015, 0.005, 0.005, black, { at: [0, 0.08, 0] }),
      ],
      { at: [0.054, BOARD_Y, 0.018], scale: PIECE },
    );
    const object = kit.group([
      kit.cyl(0.09, 0.1, 0.016, brown, { at: [0, 0.008, 0] }),
      kit.lathe(
        [
          [0.05, 0.014],
          [0.02, 0.04],
          [0.018, 0.12],
          [0.028, 0.15],
          [0.02, 0.19],
          [0.06, 0.232],
        ],
        brown,
      ),
      exactBox(kit, 0.33, 0.022, 0.33, woodDark, { r: 0.006, at: [0, 0.238, 0] }),
      exactBox(kit, 0.3, 0.008, 0.3, wood, { r: 0.002, at: [0, 0.2508, 0] }),
      ...squares,
      king,
      pawn(kit, black, 0.09, -0.054),
      pawn(kit, black, 0.126, 0.09),
      pawn(kit, ivory, -0.054, 0.09),
      knight,
    ]);
    // The update scales the inner group, which leaves the outer group's own transform untouched.
    return {
      object: kit.group([object]),
      // The move is counted in squares and hop is a share of the full lift. With move 2 and hop 1
      // the knight is at x -0.126 + 0.072 = -0.054 and y 0.255 + 0.126 = 0.381, tilted by 8
      // degrees. At hop 0 it stands upright on the board.
      update({ show = 1, move = 0, hop = 0 }) {
        grow(object, show);
        knight.position.set(KNIGHT.x + SQUARE * move, KNIGHT.y + KNIGHT.hop * hop, KNIGHT.z);
        knight.rotation.z = -8 * hop * kit.D2R;
      },
    };
  },
};
