/**
 * NAME     lut: finds the LUT that the user named among those they registered
 */
import type { EditChoices } from "#main/shared/video-wire.ts";
import { cutText } from "#page/lib/common/cut-text.ts";
import type { NotDone } from "../types.ts";

export interface LutDeps {
  /** Each one is checked against the file on disk. */
  read: () => Promise<{
    luts: readonly { id: string; sha256: string; label: string | null; input: string | null }[];
    missing: readonly { id: string; label: string | null; why: string }[];
  }>;
  /** Registers a Custom LUT of Final Cut Pro by its exact name. `why` is null when none has it. */
  register: (name: string) => Promise<{ ok: true } | { ok: false; why: string | null }>;
  isWindows: boolean;
}

type Grade = Extract<NonNullable<EditChoices["grade"]>, { kind: "lut" }>;
interface Named {
  id: string;
  label: string | null;
}

const MAX_NAME = 40;
const MAX_LABEL = 80;
const MAX_WHY = 160;

export async function lutOf(
  given: string | null,
  deps: LutDeps | null,
): Promise<Grade | Omit<NotDone, "kind">> {
  const name = given?.trim().toLowerCase() ?? "";
  const not = (why: string, named = name) => ({
    ask: named ? `your LUT “${cutText(named, MAX_NAME)}”` : "your LUT",
    why: why.slice(0, MAX_WHY),
  });
  let known = await deps?.read().catch(() => null);
  if (!deps || !known) return not("this app cannot read your LUTs here");

  // "Teal Night" is another LUT than "Teal", although the names match.
  const likeness = (lut: Named) => (name === "" ? "same" : likenessOf(lut, name));
  const isSame = (lut: Named) => likeness(lut) === "same";
  const isNamed = (lut: Named) => likeness(lut) !== null;
  const likes = [...known.luts, ...known.missing].map(likeness);
  if (name && likes.every((like) => like === null || like === "shorter")) {
    const added = await deps.register(name);
    if (added.ok) known = await deps.read();
    else if (added.why !== null) return not(added.why);
  }
  const isMeant = [...known.luts, ...known.missing].some(isSame) ? isSame : isNamed;
  const found = known.luts.filter(isMeant);
  const [lut] = found;
  if (lut && found.length === 1) {
    const { id, sha256, input } = lut;
    return {
      kind: "lut",
      lut: { id, sha256, label: cutText(lut.label || id, MAX_LABEL), input },
    };
  }
  if (found.length > 1) return not("more than one of your LUTs has that name");
  const missing = known.missing.find(isMeant);
  if (missing) return not(`refused: ${missing.why}`, missing.label || missing.id);
  if (known.luts.length > 0) return not("none of your registered LUTs has that name");
  return not(`no LUT is registered on this ${deps.isWindows ? "PC" : "Mac"} yet`);
}

/** Compares the LUT's name with the one that was said. Returns null when neither contains the other. */
function likenessOf({ id, label }: Named, name: string): "same" | "longer" | "shorter" | null {
  const [said, known] = [plain(name), plain(label ?? "")];
  if (id === name) return "same";
  if (said === "" || known === "") return null;
  if (said === known) return "same";
  if (known.includes(said)) return "longer";
  return said.includes(known) ? "shorter" : null;
}

const plain = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, " ")
    .trim();
