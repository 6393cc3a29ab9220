/**
 * NAME     hover: lets the 3D canvas take the pointer only over painted pixels
 * PURPOSE  The canvas is larger than the figure, and a click beside Moxel belongs to the app beneath.
 * SCOPE    Exports hover3d, for every move of the pointer, and releaseHover3d, for a figure that moved away from it.
 */
import { attempt } from "#page/lib/common/attempt.ts";
import { resident, residentIsPresent } from "./state.ts";

const ON = "moxel-3d-on";

let pointer = { x: 0, y: 0 };

export function hover3d({ clientX: x, clientY: y }: MouseEvent): void {
  pointer = { x, y };
  const { body3d } = resident;
  if (body3d && !resident.held) body3d.canvas.classList.toggle(ON, isOnFigure());
}

export function releaseHover3d(): void {
  const { body3d } = resident;
  if (!body3d || resident.held || !body3d.canvas.classList.contains(ON)) return;
  if (!isOnFigure()) body3d.canvas.classList.remove(ON);
}

const isOnFigure = (): boolean =>
  residentIsPresent() && attempt(() => resident.body3d?.hit(pointer.x, pointer.y)) === true;
