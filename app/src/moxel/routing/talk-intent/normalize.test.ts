import { reads } from "#dev/test-kit/reads.ts";
import { normalize } from "./normalize.ts";

reads("normalize", normalize, [
  [{ text: "", wake: true }, "Hey Moxel! | moxel"],
  [{ text: "allow once", wake: true }, "OK Moxel, allow once"],
  [{ text: "allow once", wake: false }, "Allow   once!"],
  [{ text: "moxel's pen", wake: false }, "Moxel’s pen"],
]);
