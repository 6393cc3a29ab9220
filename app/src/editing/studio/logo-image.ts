/**
 * NAME     logo-image: makes a small PNG of the brand kit's logo
 * PURPOSE  The Edit Studio draws it where the movie will have it.
 * SCOPE    createLogoImage. Resolves to null for a picture that can't be used.
 */
import { isAbsolute } from "node:path";
import { isPositiveCount } from "#main/shared/values.ts";
import type { ShellImage, ShellImages } from "#main/shell/contract.ts";

const MAX_SIDE = 512;
const MAX_BYTES = 512 * 1024;

export interface LogoImage {
  dataUrl: string;
  /** Of the picture that was read. Only their proportion counts. */
  width: number;
  height: number;
}

export type ReadLogo = (file: string) => Promise<LogoImage | null>;

export function createLogoImage(
  images: Pick<ShellImages, "createThumbnailFromPath" | "createFromPath">,
): ReadLogo {
  /** The system decodes the picture outside this process where it can. */
  async function read(file: string): Promise<ShellImage> {
    const size = { width: MAX_SIDE, height: MAX_SIDE };
    const thumbnail = await images.createThumbnailFromPath(file, size).catch(() => null);
    return thumbnail && !thumbnail.isEmpty() ? thumbnail : images.createFromPath(file);
  }

  return async (file) => {
    if (!isAbsolute(file)) return null;
    try {
      const image = await read(file);
      const { width, height } = image.getSize();
      if (image.isEmpty() || !isPositiveCount(width) || !isPositiveCount(height)) return null;
      const scale = Math.min(1, MAX_SIDE / Math.max(width, height));
      const scaled = (side: number) => Math.max(1, Math.round(side * scale));
      const size = { width: scaled(width), height: scaled(height), quality: "best" as const };
      const png = (scale < 1 ? image.resize(size) : image).toPNG();
      if (png.length === 0 || png.length > MAX_BYTES) return null;
      return { dataUrl: `data:image/png;base64,${png.toString("base64")}`, width, height };
    } catch {
      return null;
    }
  };
}
