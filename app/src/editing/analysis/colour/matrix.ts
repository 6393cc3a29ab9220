/**
 * NAME     matrix: arithmetic for 3 × 3 matrices, and the eigenvectors of symmetric ones
 * SCOPE    Pure. Matrices are nine numbers, row by row.
 */
export type Vec3 = [number, number, number];
export type Matrix3 = readonly [
  ...[number, number, number],
  ...[number, number, number],
  ...[number, number, number],
];

export const IDENTITY: Matrix3 = [1, 0, 0, 0, 1, 0, 0, 0, 1];

const MAX_SWEEPS = 50;

/** Throws a RangeError when the matrix has no inverse. */
export function inv3(m: Matrix3): Matrix3 {
  const [a, b, c, d, e, f, g, h, i] = m;
  const det = a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g);
  if (!(Math.abs(det) > 1e-18)) throw new RangeError("a singular matrix");
  return [
    (e * i - f * h) / det,
    (c * h - b * i) / det,
    (b * f - c * e) / det,
    (f * g - d * i) / det,
    (a * i - c * g) / det,
    (c * d - a * f) / det,
    (d * h - e * g) / det,
    (b * g - a * h) / det,
    (a * e - b * d) / det,
  ];
}

export function times3(m: Matrix3, [x, y, z]: Readonly<Vec3>): Vec3 {
  return [
    m[0] * x + m[1] * y + m[2] * z,
    m[3] * x + m[4] * y + m[5] * z,
    m[6] * x + m[7] * y + m[8] * z,
  ];
}

export function mul3(a: Matrix3, b: Matrix3): Matrix3 {
  const [x, y, z] = [
    times3(a, [b[0], b[3], b[6]]),
    times3(a, [b[1], b[4], b[7]]),
    times3(a, [b[2], b[5], b[8]]),
  ];
  return [x[0], y[0], z[0], x[1], y[1], z[1], x[2], y[2], z[2]];
}

export function transposed(m: Matrix3): Matrix3 {
  return [m[0], m[3], m[6], m[1], m[4], m[7], m[2], m[5], m[8]];
}

export function scaleColumns(m: Matrix3, [x, y, z]: Readonly<Vec3>): Matrix3 {
  return [m[0] * x, m[1] * y, m[2] * z, m[3] * x, m[4] * y, m[5] * z, m[6] * x, m[7] * y, m[8] * z];
}

/** Scales both the rows and the columns of a symmetric matrix, as a covariance changes with its axes. */
export function scaleBoth(m: Matrix3, scales: Readonly<Vec3>): Matrix3 {
  return scaleColumns(transposed(scaleColumns(m, scales)), scales);
}

/** Mixes two matrices: 0 gives `from`, 1 gives `to`. */
export function mix3(from: Matrix3, to: Matrix3, share: number): Matrix3 {
  const at = (i: keyof Matrix3 & number) =>
    Number(from[i]) + share * (Number(to[i]) - Number(from[i]));
  return [at(0), at(1), at(2), at(3), at(4), at(5), at(6), at(7), at(8)];
}

/** Jacobi rotations. The eigenvalues are not sorted; the eigenvectors are the columns of `vectors`. */
export function eigSym3(A: Matrix3): { values: Vec3; vectors: Matrix3 } {
  let work = A;
  let vectors = IDENTITY;
  for (let sweep = 0; sweep < MAX_SWEEPS; sweep++) {
    if (Math.abs(work[1]) + Math.abs(work[2]) + Math.abs(work[5]) < 1e-12) break;
    for (const [pair, p, q] of PAIRS) {
      if (Math.abs(work[pair]) < 1e-15) continue;
      const turn = rotation(p, q, work);
      work = mul3(transposed(turn), mul3(work, turn));
      vectors = mul3(vectors, turn);
    }
  }
  return { values: [work[0], work[4], work[8]], vectors };
}

/** Applies `f` to the eigenvalues of a symmetric matrix. */
export function symFn(S: Matrix3, f: (eigenvalue: number) => number): Matrix3 {
  const { values, vectors } = eigSym3(S);
  const [x, y, z] = values;
  return mul3(scaleColumns(vectors, [f(x), f(y), f(z)]), transposed(vectors));
}

/** The place of an entry above the diagonal, with its row and its column. */
const PAIRS = [
  [1, 0, 1],
  [2, 0, 2],
  [5, 1, 2],
] as const;

/** The rotation that clears the entry in row `p` and column `q`. */
function rotation(p: 0 | 1, q: 1 | 2, m: Matrix3): Matrix3 {
  const diagonal = [m[0], m[4], m[8]] as const;
  const entry = p === 1 ? m[5] : q === 1 ? m[1] : m[2];
  const theta = (diagonal[q] - diagonal[p]) / (2 * entry);
  const t = (theta < 0 ? -1 : 1) / (Math.abs(theta) + Math.hypot(theta, 1));
  const c = 1 / Math.hypot(t, 1);
  const s = t * c;
  if (p === 1) return [1, 0, 0, 0, c, s, 0, -s, c];
  return q === 1 ? [c, s, 0, -s, c, 0, 0, 0, 1] : [c, 0, s, 0, 1, 0, -s, 0, c];
}
