import { reads } from "#dev/test-kit/reads.ts";
import { directiveKey } from "./verdict.ts";

reads("directiveKey", directiveKey, [
  ["teach", "video | Teach | "],
  ["rewrite", "rewrite"],
]);
