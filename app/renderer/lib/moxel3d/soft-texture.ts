/**
 * NAME     soft-texture: a white dot that fades to its edge
 * PURPOSE  Dust, steam and drops are drawn with it.
 * SCOPE    Exports softTexture.
 */
import type { CanvasTexture } from "three";
import type { Library } from "./library.ts";

/** Returns null where there is no document. */
export function softTexture(T: Library, size: number): CanvasTexture | null {
  if (typeof document === "undefined") return null;
  const canvas = document.createElement("canvas");
  canvas.width = canvas.height = size;
  const paint = canvas.getContext("2d");
  if (!paint) return null;
  const r = size / 2;
  const gradient = paint.createRadialGradient(r, r, 0, r, r, r);
  gradient.addColorStop(0, "rgba(255, 255, 255, 1)");
  gradient.addColorStop(1, "rgba(255, 255, 255, 0)");
  paint.fillStyle = gradient;
  paint.fillRect(0, 0, size, size);
  const texture = new T.CanvasTexture(canvas);
  texture.colorSpace = T.SRGBColorSpace;
  return texture;
}
