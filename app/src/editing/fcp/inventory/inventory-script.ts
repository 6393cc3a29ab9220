/**
 * NAME     inventory-script: reads what Final Cut Pro has open through its scripting dictionary
 * PURPOSE  It only gets values, and never launches Final Cut.
 * NOTES    Runs under osascript. Past `MAX_SEQUENCES` projects are still listed, without their times.
 */

/** The only terms of the dictionary that the script gets. "running" is answered by the system. */
export const READ_VERBS = [
  "running",
  "libraries",
  "events",
  "projects",
  "sequence",
  "name",
  "id",
  "file",
  "frameDuration",
  "duration",
  "startTime",
  "timecodeFormat",
] as const;

const MAX_SEQUENCES = 300;

/**
 * Arguments: bundle id, library path, library name, event, project. An empty text means any. With "events-only" as
 * a sixth, projects are left out: Final Cut answers each of their values by itself, which takes long for years of them.
 */
export const INVENTORY_SCRIPT = `
ObjC.import("AppKit");
function run([bundleId, libraryPath, libraryName, eventName, projectName, extent]) {
  const installed = $.NSWorkspace.sharedWorkspace.URLForApplicationWithBundleIdentifier(bundleId);
  if (installed.isNil()) return JSON.stringify({ state: "not-installed" });
  const finalCut = Application(bundleId);
  if (!finalCut.running()) return JSON.stringify({ state: "not-running" });

  let sequences = 0;
  let truncated = false;
  // An item can be deleted while it is being read.
  const read = (get) => {
    try {
      return get();
    } catch (error) {
      return null;
    }
  };
  const text = (get) => {
    const value = read(get);
    return value === null || value === undefined ? "" : String(value).normalize("NFC");
  };
  const time = (get) => {
    const value = read(get);
    return value ? { value: value.value, timescale: value.timescale, flags: value.flags } : null;
  };
  const isWanted = (library) => {
    if (libraryPath && library.file.startsWith("/"))
      return library.file.replace(/\\/+$/, "") === libraryPath;
    return !libraryName || library.name === libraryName;
  };
  const named = (items, wanted) =>
    items
      .map((item) => ({ item, name: text(() => item.name()) }))
      .filter(({ name }) => !wanted || name === wanted);

  const projectOf = ({ item, name }) => {
    const project = { name, id: text(() => item.id()) };
    if (sequences >= ${MAX_SEQUENCES}) {
      truncated = true;
      return project;
    }
    sequences += 1;
    const sequence = read(() => item.sequence());
    if (!sequence) return project;
    project.frameDuration = time(() => sequence.frameDuration());
    project.duration = time(() => sequence.duration());
    project.start = time(() => sequence.startTime());
    project.tcFormat = text(() => sequence.timecodeFormat());
    return project;
  };
  const libraries = finalCut
    .libraries()
    .map((item) => ({ item, name: text(() => item.name()), file: text(() => item.file()) }))
    .filter(isWanted)
    .map(({ item, name, file }) => ({
      name,
      file,
      events: named(item.events(), eventName).map((event) => ({
        name: event.name,
        projects:
          extent === "events-only"
            ? []
            : named(event.item.projects(), projectName).map(projectOf),
      })),
    }));
  return JSON.stringify({ state: "ok", libraries, truncated });
}
`;
