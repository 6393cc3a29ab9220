/**
 * NAME     math: the camera that looks into the office
 * PURPOSE  The GPU draws the floor and the page stands the Moxels on it, so both must use one projection.
 * SCOPE    TeamWorldMath: matrices (column-major), the camera and its projection. Pure.
 * NOTES    y is up. At yaw 0, a step of +x goes right and down the page, and a step of +z left and down.
 */
import { clamp, type Point } from "../common/geometry.ts";

export type Point3 = readonly [x: number, y: number, z: number];
/** 16 numbers, column after column. */
export type Matrix = readonly number[];

export interface CameraMatrices {
  view: Matrix;
  projection: Matrix;
  viewProj: Matrix;
}

/** A Moxel's height from feet to crown, in world units. */
export const MOXEL_H = 1.5;
/** How far above the floor a Moxel's feet are drawn. */
export const FEET_UP = 0.03;

export const CAMERA = Object.freeze({
  yaw0: Math.PI / 4,
  pitch: 0.6,
  /** Beyond this turn, furniture would stand in front of the Moxels that the page draws over it. */
  yawLimit: 0.3,
  zoomMin: 0.4,
  zoomMax: 1.25,
  halfHeight: 7,
  fitHalfWidth: 8.9,
});

/** The middle of the office as the page shows it. */
const AIM: Point3 = [-0.3, 1.4, 0.45];
const EYE_DISTANCE = 40;
const DEPTH = 80;

export function normalize([x, y, z]: Point3): Point3 {
  const length = Math.hypot(x, y, z) || 1;
  return [x / length, y / length, z / length];
}

export function multiply(a: Matrix, b: Matrix): Matrix {
  return Array.from({ length: 16 }, (_, i) => {
    const [row, column] = [i % 4, i - (i % 4)];
    let sum = 0;
    for (let k = 0; k < 4; k++) sum += (a[k * 4 + row] ?? 0) * (b[column + k] ?? 0);
    return sum;
  });
}

export function orthographic(halfWidth: number, halfHeight: number, depth: number): Matrix {
  return [1 / halfWidth, 0, 0, 0, 0, 1 / halfHeight, 0, 0, 0, 0, -2 / depth, 0, 0, 0, -1, 1];
}

export function lookAt(eye: Point3, aim: Point3): Matrix {
  const back = normalize([eye[0] - aim[0], eye[1] - aim[1], eye[2] - aim[2]]);
  const right = normalize([back[2], 0, -back[0]]);
  const up: Point3 = [
    back[1] * right[2],
    back[2] * right[0] - back[0] * right[2],
    -back[1] * right[0],
  ];
  const along = ([x, y, z]: Point3) => -(x * eye[0] + y * eye[1] + z * eye[2]);
  const rows = [right, up, back];
  const column = (i: 0 | 1 | 2) => [...rows.map((row) => row[i]), 0];
  return [...column(0), ...column(1), ...column(2), ...rows.map(along), 1];
}

/** `aspect` is width over height. `pan` moves the point that the camera aims at over the floor. */
export function cameraMatrices(
  yaw: number,
  zoom: number,
  aspect: number,
  [panX, panZ]: readonly [x: number, z: number],
): CameraMatrices {
  const angle = CAMERA.yaw0 + yaw;
  const aim: Point3 = [AIM[0] + panX, AIM[1], AIM[2] + panZ];
  const flat = Math.cos(CAMERA.pitch) * EYE_DISTANCE;
  const view = lookAt(
    [
      aim[0] + Math.sin(angle) * flat,
      aim[1] + Math.sin(CAMERA.pitch) * EYE_DISTANCE,
      aim[2] + Math.cos(angle) * flat,
    ],
    aim,
  );
  const halfHeight = visibleHalfHeight(aspect) * zoom;
  const projection = orthographic(halfHeight * aspect, halfHeight, DEPTH);
  return { view, projection, viewProj: multiply(projection, view) };
}

/** At zoom 1. A narrow page shows more height, so that the office's width still fits. */
export function visibleHalfHeight(aspect: number): number {
  return Math.max(CAMERA.halfHeight, CAMERA.fitHalfWidth / Math.max(0.2, aspect));
}

/** Returns the point's place in a drawing area of that size, in CSS pixels from its top-left corner. */
export function project(m: Matrix, [x, y, z]: Point3, width: number, height: number): Point {
  const row = (i: number) =>
    (m[i] ?? 0) * x + (m[4 + i] ?? 0) * y + (m[8 + i] ?? 0) * z + (m[12 + i] ?? 0);
  const w = row(3) || 1;
  return { x: ((row(0) / w + 1) / 2) * width, y: ((1 - row(1) / w) / 2) * height };
}

export const TeamWorldMath = Object.freeze({
  CAMERA,
  clamp,
  normalize,
  multiply,
  orthographic,
  lookAt,
  cameraMatrices,
  project,
});
