/**
 * NAME     luts: the LUT files in the user's Final Cut folders
 */
import { open } from "node:fs/promises";
import { basename, extname, join, relative, sep } from "node:path";
import { errorMessage } from "#main/shared/errors.ts";
import { plain } from "../record/plain-text.ts";
import type { CatalogLut, LutInput } from "../record/types.ts";
import { walk } from "../walk.ts";

/** Below the user's home folder. */
export const PROAPPS = "Library/Application Support/ProApps";
export const LUT_ROOTS = [
  ["Custom LUTs", "custom"],
  ["Camera LUTs", "camera"],
] as const;
const LUT_EXT = /\.(?:cube|mga)$/i;
/** A `.cube` file's keywords stand before its table. */
const HEAD_BYTES = 16 * 1024;

export async function readLuts({ home }: { home: string | null }): Promise<CatalogLut[]> {
  const luts: CatalogLut[] = [];
  // Without a home folder the loop has nothing to run over, so the empty fallback in the join
  // below is not reached.
  for (const [folder, source] of home ? LUT_ROOTS : []) {
    const root = join(home ?? "", PROAPPS, folder);
    const { entries } = await walk(root, { match: LUT_EXT, maxDepth: 4, max: 5000 });
    // The walk may find 5000 files, but at most 2000 from each root are opened and listed.
    for (const { path, depth } of entries.slice(0, 2000)) {
      const name = plain(basename(path).replace(LUT_EXT, ""), 160);
      // The first folder below the root is the pack. For a file right in the root that first part
      // would be the file's own name, hence the check of the depth.
      const [pack = ""] = depth > 0 ? relative(root, path).split(sep) : [];
      // What headOf returns is spread into the entry, so a file that can't be read is still
      // listed, with a problem in place of size and title.
      luts.push({
        name,
        pack: plain(pack, 120) || null,
        source,
        file: path,
        format: extname(path).slice(1).toLowerCase(),
        input: lutInputOf(name),
        ...(await headOf(path)),
        verified: "static",
      });
    }
  }
  return luts;
}

async function headOf(file: string): Promise<Partial<CatalogLut>> {
  try {
    const handle = await open(file, "r");
    // The handle is closed even when the read fails. A short file fills part of the buffer, so the
    // text is cut at bytesRead to keep the zero bytes after it out.
    const { buffer, bytesRead } = await handle
      .read(Buffer.alloc(HEAD_BYTES), 0, HEAD_BYTES, 0)
      .finally(() => handle.close());
    const head = buffer.subarray(0, bytesRead).toString("utf8");
    const cube = /^[ \t]*LUT_3D_SIZE[ \t]+(\d{1,4})[ \t]*\r?$/m.exec(head);
    // The 1D size is looked for when there is no 3D size, so a file that has both counts as 3D.
    const curve = cube ?? /^[ \t]*LUT_1D_SIZE[ \t]+(\d{1,6})[ \t]*\r?$/m.exec(head);
    const title = plain(/^[ \t]*TITLE[ \t]+"([^"\n]{0,200})"/m.exec(head)?.[1], 120);
    return {
      ...(curve ? { dimension: cube ? "3d" : "1d", size: Number(curve[1]) } : {}),
      ...(title ? { title } : {}),
    };
  } catch (error) {
    return { problem: plain(errorMessage(error), 120) || "unreadable" };
  }
}

/** Camera makers write "SLog3SGamut3.CineToLC-709" and "DJI_D-Log M to Rec.709". */
const OUTPUT =
  /[\s_.-]+(?:to|To|TO)[\s_.-]+|(?<=[a-z\d])To(?=[A-Z\d])|->|→|(?<=[A-Za-z])2(?=[Rr]ec|REC|BT|709)/;
/** Compared without spaces and signs. The more exact name stands first. */
const LOG_INPUTS: readonly (readonly [encoding: string, name: RegExp])[] = [
  ["apple-log-2", /\b(?:apple ?|a)log ?2/],
  ["apple-log", /apple ?log/],
  ["s-log3-cine", /gamut ?3 ?cine(?!ma)|\bsl3 ?sg3 ?c|s ?log ?3 ?cine(?!ma)/],
  ["s-log3", /s ?log ?3/],
  ["s-log2", /s ?log ?2/],
  ["s-cinetone", /s ?cinetone/],
  ["d-log-m", /\bd ?log ?m\b/],
  ["d-log-2", /\bd ?log ?2/],
  ["d-log", /\bd ?log\b/],
  ["gp-log", /\bgp ?log\b/],
  ["protune-flat", /\bprotune\b/],
];
/** These also name what a LUT makes, so they count only before a "to". */
const DISPLAY_INPUTS: typeof LOG_INPUTS = [
  ["hlg", /\bhlg\b/],
  ["pq", /\b(?:pq|st ?2084)\b/],
  ["rec709", /\b(?:rec|bt) ?709\b/],
];

/** The encoding that a LUT's name says it expects. */
export function lutInputOf(name: string): LutInput | null {
  // The name is cut at the first sign of an output. "DLog2Rec709" is cut at the 2 and leaves
  // "DLog", which gives d-log; uncut, it would match d-log-2.
  const output = OUTPUT.exec(name);
  const input = output ? name.slice(0, output.index) : name;
  // "SLog3SGamut3.CineToLC-709" arrives here as "SLog3SGamut3.Cine" and becomes "slog3sgamut3
  // cine", so the patterns need to know just lower case and single spaces.
  const words = input.replace(/[\s_.-]+/g, " ").toLowerCase();
  // The first match wins, so a broad pattern placed above a narrow one would hide it. "Rec709
  // warm" has no output part, so the display patterns are not tried and the result is null.
  for (const [encoding, pattern] of [...LOG_INPUTS, ...(output ? DISPLAY_INPUTS : [])]) {
    // The evidence is a piece of the folded words, not of the name as it was written.
    const evidence = pattern.exec(words)?.[0];
    if (evidence) return { encoding, evidence };
  }
  return null;
}
