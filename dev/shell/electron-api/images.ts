/**
 * NAME     images: Electron's `nativeImage` in the development shell
 * PURPOSE  Handles icons, captures and clipboard images in the main process.
 * SCOPE    Exports images (the factory) and DevImage.
 * NOTES    Bitmaps are premultiplied BGRA, as in Electron.
 */
import { readFileSync } from "node:fs";
import type * as Electron from "electron";
import type { Bounds, ShellImage, ShellImages } from "#main/shell/contract.ts";
import type { Picture } from "../desktop-port.ts";
import { writeJpeg } from "../jpeg.ts";
import { crop, readPicture, scale } from "../pixels.ts";
import { writePng } from "../png.ts";

const EMPTY: Picture = { width: 0, height: 0, data: new Uint8Array() };

export class DevImage implements ShellImage {
  isMacTemplateImage = false;
  readonly picture: Picture;
  readonly scaleFactor: number;
  constructor(picture: Picture = EMPTY, scaleFactor = 1) {
    this.picture = picture;
    this.scaleFactor = scaleFactor;
  }

  isEmpty(): boolean {
    return this.picture.width === 0 || this.picture.height === 0;
  }
  getSize(): Electron.Size {
    const { width, height } = this.picture;
    return {
      width: Math.round(width / this.scaleFactor),
      height: Math.round(height / this.scaleFactor),
    };
  }
  getAspectRatio(): number {
    return this.isEmpty() ? 1 : this.picture.width / this.picture.height;
  }
  getScaleFactors(): number[] {
    return [this.scaleFactor];
  }
  resize({ width, height }: Electron.ResizeOptions): ShellImage {
    if (this.isEmpty()) return this;
    const size = {
      width: width ?? Math.round((height ?? 0) * this.getAspectRatio()),
      height: height ?? Math.round((width ?? 0) / this.getAspectRatio()),
    };
    if (size.width < 1 || size.height < 1) return new DevImage();
    return new DevImage(scale(this.picture, Math.round(size.width), Math.round(size.height)));
  }
  crop(rect: Bounds): ShellImage {
    const by = this.scaleFactor;
    const { x, y, width, height } = rect;
    const inPixels = { x: x * by, y: y * by, width: width * by, height: height * by };
    return new DevImage(crop(this.picture, inPixels), by);
  }
  toBitmap(): Buffer {
    const { data } = this.picture;
    const bitmap = Buffer.alloc(data.length);
    for (let i = 0; i < data.length; i += 4) {
      const alpha = data[i + 3] ?? 0;
      const share = alpha / 255;
      bitmap[i] = Math.round((data[i + 2] ?? 0) * share);
      bitmap[i + 1] = Math.round((data[i + 1] ?? 0) * share);
      bitmap[i + 2] = Math.round((data[i] ?? 0) * share);
      bitmap[i + 3] = alpha;
    }
    return bitmap;
  }
  toPNG(): Buffer {
    return this.isEmpty() ? Buffer.alloc(0) : writePng(this.picture);
  }
  toJPEG(quality: number): Buffer {
    return this.isEmpty() ? Buffer.alloc(0) : writeJpeg(this.picture, quality);
  }
  toDataURL(): string {
    return `data:image/png;base64,${this.toPNG().toString("base64")}`;
  }
  getBitmap(): void {}
  getNativeHandle(): Buffer {
    return Buffer.alloc(8);
  }
  addRepresentation(): void {}
  isTemplateImage(): boolean {
    return this.isMacTemplateImage;
  }
  setTemplateImage(on: boolean): void {
    this.isMacTemplateImage = on;
  }
}

export const images: ShellImages = {
  async createThumbnailFromPath(path, { width, height }) {
    const image = images.createFromPath(path);
    if (image.isEmpty()) throw new Error("Unable to retrieve thumbnail preview image");
    const size = image.getSize();
    const by = Math.min(1, width / size.width, height / size.height);
    return image.resize({ width: size.width * by, height: size.height * by });
  },
  createEmpty: () => new DevImage(),
  createFromPath(path) {
    try {
      return fromBytes(readFileSync(path), /@2x\.\w+$/.test(path) ? 2 : 1);
    } catch {
      return new DevImage();
    }
  },
  createFromDataURL(dataURL) {
    const [head = "", text = ""] = dataURL.split(",", 2);
    return /^data:image\/\w+;base64$/.test(head)
      ? fromBytes(Buffer.from(text, "base64"))
      : new DevImage();
  },
  createFromBuffer: (buffer, options) => fromBytes(buffer, options?.scaleFactor),
  createFromBitmap(buffer, { width, height, scaleFactor }) {
    if (buffer.length !== width * height * 4) throw new Error("invalid buffer size");
    const data = new Uint8Array(buffer.length);
    for (let i = 0; i < data.length; i += 4) {
      const alpha = buffer[i + 3] ?? 0;
      const back = alpha === 0 ? 0 : 255 / alpha;
      data[i] = Math.min(255, Math.round((buffer[i + 2] ?? 0) * back));
      data[i + 1] = Math.min(255, Math.round((buffer[i + 1] ?? 0) * back));
      data[i + 2] = Math.min(255, Math.round((buffer[i] ?? 0) * back));
      data[i + 3] = alpha;
    }
    return new DevImage({ width, height, data }, scaleFactor);
  },
};

function fromBytes(bytes: Uint8Array, scaleFactor = 1): DevImage {
  const picture = readPicture(bytes);
  return picture ? new DevImage(picture, scaleFactor) : new DevImage();
}
