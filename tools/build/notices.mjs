// Collects the licences of the packages that are bundled into the pages. Packages that stay separate carry their own, but for
// the libraries inside sharp's programs: those are listed only in a README, which is not packaged.
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";

const PACKAGE = /^(?:.*\/)?node_modules\/(?:@[^/]+\/)?[^/]+/;
const LICENCE = /^(licen[cs]e|copying|notice)/i;

const SHARP_PROGRAMS = "node_modules/@img";
const LIBRARIES = /^This software contains third-party libraries[^]+/m;

/** `inputs` are the bundled files. Returns "" if none is from a package. Throws if a package has no licence file. */
export function licenceNotices(root, inputs) {
  const folders = new Set(inputs.flatMap((file) => PACKAGE.exec(file)?.[0] ?? []));
  const notices = Array.from(folders, (folder) => {
    const { name, version, license } = JSON.parse(
      readFileSync(join(root, folder, "package.json"), "utf8"),
    );
    const texts = readdirSync(join(root, folder))
      .filter((file) => LICENCE.test(file))
      .map((file) => readFileSync(join(root, folder, file), "utf8").trim());
    if (texts.length === 0) throw new Error(`${name} is bundled, but has no licence file.`);
    return [`${name} ${version} (${license})`, ...texts, ""].join("\n\n");
  });
  return [...notices, ...librariesInSharp(root)].join(`${"-".repeat(80)}\n\n`);
}

function librariesInSharp(root) {
  const folder = join(root, SHARP_PROGRAMS);
  if (!existsSync(folder)) return [];
  const readmes = readdirSync(folder).map((name) =>
    readFileSync(join(folder, name, "README.md"), "utf8"),
  );
  const lists = readmes.flatMap((text) => LIBRARIES.exec(text) ?? []);
  if (lists.length === 0) throw new Error("sharp no longer lists the libraries in its programs.");
  return [`sharp\n\n${lists[0]}`]; // the same for each processor
}
