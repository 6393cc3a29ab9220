/**
 * NAME     camera: turns, zooms and slides the view of the office
 * PURPOSE  The office can be looked at by pointer, wheel and keyboard.
 * SCOPE    CameraControls
 * NOTES    Dragging turns the view. With Shift or the secondary button it slides it.
 */
import { clamp, type Size } from "../../common/geometry.ts";
import { CAMERA, visibleHalfHeight } from "../math.ts";

const KEY_TURN = 0.08;
const KEY_SLIDE_PX = 40;
const TURN_PER_PX = 0.004;
const ZOOM_PER_WHEEL_PX = 0.0015;
const PAN_LIMIT = 6;
/** What the glide keeps of itself each frame. */
const GLIDE_KEPT = 0.9;
const GLIDE_LEAST = 0.0001;

export class CameraControls {
  yaw = 0;
  zoom = 1;
  pan: readonly [x: number, z: number] = [0, 0];
  readonly #size: () => Size;
  #glide = 0;
  #isDragging = false;

  constructor(stage: HTMLElement, size: () => Size) {
    this.#size = size;
    stage.addEventListener("keydown", (event) => {
      const { altKey, ctrlKey, metaKey } = event;
      if (!altKey && !ctrlKey && !metaKey && this.press(event.key)) event.preventDefault();
    });
    stage.addEventListener("pointerdown", (event) => this.#drag(stage, event));
    stage.addEventListener("contextmenu", (event) => event.preventDefault());
    stage.addEventListener(
      "wheel",
      (event) => {
        event.preventDefault();
        this.#zoomBy(Math.exp(event.deltaY * ZOOM_PER_WHEEL_PX));
      },
      { passive: false },
    );
  }

  /** Returns whether the key moves the camera. */
  press(key: string): boolean {
    switch (key.toLowerCase()) {
      case "arrowleft":
        this.#turnBy(KEY_TURN);
        return true;
      case "arrowright":
        this.#turnBy(-KEY_TURN);
        return true;
      case "+":
      case "=":
        this.#zoomBy(0.92);
        return true;
      case "-":
        this.#zoomBy(1.08);
        return true;
      case "0":
        this.yaw = this.#glide = 0;
        this.zoom = 1;
        this.pan = [0, 0];
        return true;
      case "w":
        this.slide(0, KEY_SLIDE_PX);
        return true;
      case "a":
        this.slide(KEY_SLIDE_PX, 0);
        return true;
      case "s":
        this.slide(0, -KEY_SLIDE_PX);
        return true;
      case "d":
        this.slide(-KEY_SLIDE_PX, 0);
        return true;
      default:
        return false;
    }
  }

  /** Moves the office by screen pixels, as if the pointer held it. */
  slide(dx: number, dy: number): void {
    const { w, h } = this.#size();
    const k = (2 * visibleHalfHeight(w / h) * this.zoom) / h;
    const angle = CAMERA.yaw0 + this.yaw;
    const [cos, sin] = [Math.cos(angle), Math.sin(angle)];
    const into = dy / Math.sin(CAMERA.pitch);
    const [x, z] = this.pan;
    this.pan = [
      clamp(x - k * (dx * cos + into * sin), -PAN_LIMIT, PAN_LIMIT),
      clamp(z - k * (-dx * sin + into * cos), -PAN_LIMIT, PAN_LIMIT),
    ];
  }

  /** Lets a turn run out after the pointer has let go. */
  stepGlide(reduceMotion: boolean): void {
    if (this.#isDragging || reduceMotion || Math.abs(this.#glide) <= GLIDE_LEAST) return;
    this.#turnBy(this.#glide);
    this.#glide *= GLIDE_KEPT;
  }

  #turnBy(angle: number): void {
    this.yaw = clamp(this.yaw + angle, -CAMERA.yawLimit, CAMERA.yawLimit);
  }

  #zoomBy(factor: number): void {
    this.zoom = clamp(this.zoom * factor, CAMERA.zoomMin, CAMERA.zoomMax);
  }

  #drag(stage: HTMLElement, { pointerId, clientX, clientY, shiftKey, button }: PointerEvent): void {
    const slides = shiftKey || button === 2;
    let [x, y] = [clientX, clientY];
    this.#isDragging = true;
    this.#glide = 0;
    stage.setPointerCapture(pointerId);
    const move = (event: PointerEvent) => {
      const [dx, dy] = [event.clientX - x, event.clientY - y];
      [x, y] = [event.clientX, event.clientY];
      if (slides) return this.slide(dx, dy);
      this.#glide = -dx * TURN_PER_PX;
      this.#turnBy(this.#glide);
    };
    const end = () => {
      this.#isDragging = false;
      stage.removeEventListener("pointermove", move);
    };
    stage.addEventListener("pointermove", move);
    stage.addEventListener("lostpointercapture", end, { once: true });
  }
}
