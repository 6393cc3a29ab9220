/**
 * NAME     kit-choices: changes the brand kit from the Studio, and lays it on the open edit
 * NOTES    The user's own panel names the kit's files, never the page.
 */
import { applyLayers, keepFixed } from "#main/jobs/edit-spec/index.ts";
import { attempt } from "#main/shared/errors.ts";
import { isSameData, type UnknownRecord } from "#main/shared/values.ts";
import { type BrandKit, brandKitLayer, setKitField } from "../brand-kit/index.ts";
import { keepSpec, onPlan } from "./plan-steps.ts";
import { stateOf } from "./state.ts";
import { type Answer, CLOSED, type OpenEdit, refused, type Studio } from "./types.ts";

const MAX_ERRORS = 3;

type Slot = "logo" | "intro" | "outro";
type Choice = { does: "pick" | "clear"; slot: Slot } | { does: "apply" };

/**
 * The keys are unknown because the id comes unchecked from the page: whatever isn't listed here
 * finds nothing and is refused as a bad request.
 */
const CHOOSE: ReadonlyMap<unknown, Choice> = new Map<unknown, Choice>([
  ["kit.logo", { does: "pick", slot: "logo" }],
  ["kit.intro", { does: "pick", slot: "intro" }],
  ["kit.outro", { does: "pick", slot: "outro" }],
  ["kit.clear-logo", { does: "clear", slot: "logo" }],
  ["kit.clear-intro", { does: "clear", slot: "intro" }],
  ["kit.clear-outro", { does: "clear", slot: "outro" }],
  ["kit.apply", { does: "apply" }],
]);

/**
 * The kit is written first, so a refused write leaves the plan as it was. Only the layer of the
 * changed path is then laid, built from the kit that the write gave back.
 */
export function setKitPath(
  studio: Studio,
  edit: OpenEdit,
  kitPath: string,
  value: unknown,
): Answer {
  const { kit } = studio.deps;
  if (!kit.hasAccount()) return refused("no-kit");
  const changed = setKitField(kit.read().kit, kitPath, value);
  if (!changed.ok) return refused(changed.why);
  const written = kit.write(changed.kit);
  if (!written.ok) return refused(written.why);
  lay(studio, edit, brandKitLayer(written.kit, kitPath));
  return stateOf(studio, edit);
}

/** Under everything that the user set or named. */
function lay(studio: Studio, edit: OpenEdit, layer: UnknownRecord): void {
  const { spec } = edit;
  const laid = attempt(() => applyLayers(spec, layer, keepFixed(spec)));
  // Without a laid spec, or with one that holds the same data, the plan isn't kept anew. The kit
  // keeps its new value either way.
  if (laid && !isSameData(laid, spec)) keepSpec(studio, edit, laid);
}

export async function choose(studio: Studio, id: unknown): Promise<Answer<{ picked?: boolean }>> {
  return onPlan(studio, async (edit): Promise<Answer<{ picked?: boolean }>> => {
    const { kit, pickKitFile } = studio.deps;
    const choice = CHOOSE.get(id);
    if (!choice) return refused("bad-request");
    if (!kit.hasAccount()) return refused("no-kit");
    if (choice.does === "apply") {
      lay(studio, edit, brandKitLayer(kit.read().kit));
      return stateOf(studio, edit);
    }
    const { slot } = choice;
    let file: string | null = null;
    if (choice.does === "pick") {
      file = await pickKitFile(slot === "logo" ? "image" : "movie").catch(() => null);
      // The panel can stay up while another edit is opened. The file is then dropped before the
      // kit is written.
      if (studio.open !== edit) return CLOSED;
      // A panel that fails counts as one that was cancelled: the kit stays as it is.
      if (!file) return { ...stateOf(studio, edit), picked: false };
    }
    // The kit is read only now, after the wait, so a change made to it while the panel was up
    // isn't overwritten.
    const written = kit.write(withFile(kit.read().kit, slot, file));
    if (written.ok) return { ...stateOf(studio, edit), ...(file && { picked: true }) };
    // Not every refusal carries errors. Of five, the page would get the first three.
    const errors = "errors" in written ? written.errors.slice(0, MAX_ERRORS) : [];
    return { ...refused(written.why), ...(errors.length > 0 && { errors }) };
  });
}

/** A new logo keeps the corner, the size and the opacity of the old one. */
function withFile(kit: BrandKit, slot: Slot, file: string | null): object {
  if (!file) return { ...kit, [slot]: null };
  // Spreading a null logo adds nothing, so a first logo is just its file.
  return { ...kit, [slot]: slot === "logo" ? { ...kit.logo, file } : { file } };
}
