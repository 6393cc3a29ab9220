/**
 * NAME     avatar-pick: cuts a chosen picture file to the small photo that the settings store
 * PURPOSE  A photo from a camera fits the store's limit, and a file that is no picture is refused in words.
 * SCOPE    AvatarPick. Saves nothing.
 * NOTES    The file is read as a data address, because the page's content policy refuses object addresses.
 */
import { createLog } from "../common/log.ts";

const log = createLog("photo");

/** Characters of the whole data address. The store takes less than 64 KiB. */
export const AVATAR_CAP = 60 * 1024;
export const MAX_SOURCE_BYTES = 20 * 1024 * 1024;
export const TYPES: readonly string[] = ["image/png", "image/jpeg", "image/webp"];
/** The photo is shown at 64 points, so 128 pixels are sharp at double density. */
const TRIES = [
  { side: 128, quality: 0.85 },
  { side: 96, quality: 0.8 },
];
const PAPER = "#fff";

type Refusal = "type" | "too-large" | "unreadable";
export type Picked = { ok: true; data: string } | { ok: false; reason: Refusal };

const UNREADABLE = "Couldn’t open that picture. Try another one.";
const MESSAGES: ReadonlyMap<string, string> = new Map([
  ["type", "Choose a PNG, JPEG or WebP picture."],
  ["too-large", "That picture is too large. Try a smaller one."],
]);

export function message(reason: string): string {
  return MESSAGES.get(reason) ?? UNREADABLE;
}

/** Never rejects. */
export async function pick(file: File, doc: Document = document): Promise<Picked> {
  if (!TYPES.includes(file.type)) return { ok: false, reason: "type" };
  if (!(file.size <= MAX_SOURCE_BYTES)) return { ok: false, reason: "too-large" };
  try {
    const picture = await decode(doc, await readAsDataUrl(file));
    for (const { side, quality } of TRIES) {
      const data = square(doc, picture, side, quality);
      if (data.length <= AVATAR_CAP) return { ok: true, data };
    }
    return { ok: false, reason: "too-large" };
  } catch (error) {
    log.warn("picture not read:", error);
    return { ok: false, reason: "unreadable" };
  }
}

export const AvatarPick = Object.freeze({ pick, message, AVATAR_CAP, MAX_SOURCE_BYTES, TYPES });

function readAsDataUrl(file: File): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.addEventListener("load", () =>
      resolve(typeof reader.result === "string" ? reader.result : ""),
    );
    reader.addEventListener("error", () => reject(reader.error ?? new Error("not read")));
    reader.readAsDataURL(file);
  });
}

async function decode(doc: Document, address: string): Promise<HTMLImageElement> {
  const picture = doc.createElement("img");
  picture.src = address;
  await picture.decode();
  if (!picture.naturalWidth || !picture.naturalHeight) throw new Error("the picture has no size");
  return picture;
}

/** Draws the picture's central square. */
function square(doc: Document, picture: HTMLImageElement, side: number, quality: number): string {
  const { naturalWidth: width, naturalHeight: height } = picture;
  const cut = Math.min(width, height);
  const canvas = doc.createElement("canvas");
  canvas.width = canvas.height = side;
  const context = canvas.getContext("2d");
  if (!context) throw new Error("no canvas");
  context.fillStyle = PAPER; // a JPEG would turn see-through parts black
  context.fillRect(0, 0, side, side);
  context.drawImage(picture, (width - cut) / 2, (height - cut) / 2, cut, cut, 0, 0, side, side);
  const data = canvas.toDataURL("image/jpeg", quality);
  if (!data.startsWith("data:image/jpeg;base64,")) throw new Error("not encoded");
  return data;
}
