/**
 * NAME     resolve-studio: the catalog of a DaVinci Resolve Studio that has every feature
 * PURPOSE  A test changes only what it is about.
 * SCOPE    RESOLVE_STUDIO; resolveApi, for a catalog with fewer methods
 */
import { FEATURES } from "#main/editing/resolve/features/index.ts";

/** `calls`: such as "Project.RefreshLUTList". */
export function resolveApi(calls: readonly string[]) {
  return {
    classes: calls.map((call) => {
      const [name, method] = call.split(".");
      return { name, methods: [{ name: method }] };
    }),
  };
}

export const RESOLVE_STUDIO = {
  editor: "resolve",
  installed: true,
  edition: { value: "studio", source: "product-name" },
  features: { owner_ruling: "yes" },
  api: resolveApi([...FEATURES.values()].flatMap(({ calls }) => calls)),
};
