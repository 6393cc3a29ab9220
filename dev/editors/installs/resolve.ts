/**
 * NAME     resolve: an installed DaVinci Resolve as files: the app, its scripting documents and its templates
 * SCOPE    writeResolve; writeResolveTemplates for the user's own; writePython, which its scripting needs;
 *          runLookup answers the app's search for it
 * NOTES    The scripting module itself comes from `resolve-scripting.ts`, which answers it.
 */
import { existsSync, mkdirSync, symlinkSync } from "node:fs";
import { join } from "node:path";
import { runInNewContext } from "node:vm";
import { SUPPORT } from "#main/editing/catalog/resolve/places.ts";
import { infoPlist, writeFiles } from "./write.ts";

export const RESOLVE_ID = "com.blackmagic-design.DaVinciResolve";

/**
 * writeResolve and runLookup both take the place from here, so the app is looked up where it was
 * written.
 */
export const resolvePath = (root: string): string =>
  join(root, "Applications/DaVinci Resolve/DaVinci Resolve.app");

/** Below a system's root. Returns the app's path. */
export function writeResolve(root: string, { version = "20.2.1" } = {}): string {
  const appPath = resolvePath(root);
  writeFiles(appPath, {
    "Contents/Info.plist": infoPlist({
      id: RESOLVE_ID,
      name: "DaVinci Resolve",
      version,
      CFBundleDocumentTypes: [{ CFBundleName: "Project" }],
    }),
  });
  // SUPPORT is a relative path: it is joined to the system's root here and to the user's home in
  // writeResolveTemplates, so both trees have the same layout below it. Otters.drfx has no bytes,
  // so just its name and place can be read, and the LUT has its size line without any colour rows.
  writeFiles(join(root, SUPPORT), {
    "Developer/Scripting/README.txt": README,
    "Fusion/Templates/Edit/Titles/Lower Thirds/Line.setting": setting("Line", "Name"),
    "Fusion/Templates/Edit/Transitions/Ink.setting": setting("Ink", "Colour"),
    "Fusion/Templates/Otters.drfx": "",
    "LUT/Film Looks/Rec709 Warm.cube": "LUT_3D_SIZE 2\n",
  });
  // This plug-in lies outside the app and outside SUPPORT, so a search of those two alone misses
  // it.
  writeFiles(join(root, "Library/OFX/Plugins"), {
    "Grain.ofx.bundle/Contents/Info.plist": infoPlist({
      id: "com.otters.grain",
      name: "Grain",
      version: "1.0",
    }),
  });
  return appPath;
}

export function writeResolveTemplates(home: string): void {
  // The label has braces in it, which a reader of the setting must take as part of the quoted
  // string and not as the end or start of a table.
  writeFiles(join(home, SUPPORT), {
    "Fusion/Templates/Edit/Titles/Mine.setting": setting("Mine", "Title {1}"),
    "LUT/Mine.cube": "LUT_3D_SIZE 2\n",
  });
}

/** Where a Mac's user installs one. */
export function writePython(root: string): void {
  const folder = join(root, "usr/local/bin");
  // With recursive set, a folder that is there already is no error, so this can run again on the
  // same root.
  mkdirSync(folder, { recursive: true });
  const python = join(folder, "python3");
  // symlinkSync throws when something has that name already. The check lets a second call pass and
  // keeps a python3 that was put there before.
  if (!existsSync(python)) symlinkSync("/usr/bin/python3", python);
}

/** Runs an osascript program that asks the system for Resolve's place. */
export function runLookup(root: string, args: readonly string[]): string {
  // The program is the argument after -e, and what follows it goes to the program. With ["-l",
  // "JavaScript", "-e", program, "x"], indexOf gives 2, source is 3 and argv becomes ["x"].
  // Callers must pass -e, since indexOf would otherwise give -1 and the first argument would be
  // run.
  const source = args.indexOf("-e") + 1;
  // The disk is asked on each run, so a test can add or remove the app between two lookups. The
  // Info.plist counts, not the folder alone.
  const isInstalled = existsSync(join(resolvePath(root), "Contents/Info.plist"));
  // This has the shape that JavaScript for Automation gives to an Objective-C object: isNil is a
  // function, and a string is unwrapped through js.
  const url = { isNil: () => false, path: { js: resolvePath(root) } };
  const sharedWorkspace = {
    // An unknown id, or a missing app, gets an object whose isNil returns true, and not null. The
    // program can thus call isNil on either answer, but there is no path to read on this one.
    URLForApplicationWithBundleIdentifier: (id: string) =>
      isInstalled && id === RESOLVE_ID ? url : { isNil: () => true },
  };
  // The program must define a global function run. The added last line calls it, and its value is
  // what runInNewContext returns. The new context has JavaScript's built-ins and the three names
  // given here, so a program that uses more of the bridge, or Node's own globals, throws.
  const printed: unknown = runInNewContext(`${args[source]}\nrun(argv)`, {
    ObjC: { import: () => undefined },
    $: { NSWorkspace: { sharedWorkspace } },
    argv: args.slice(source + 1),
  });
  // osascript ends its output with a line break, so a caller has to trim it here as well. String
  // turns a result that isn't text into text, so undefined is printed as a word.
  return `${String(printed)}\n`;
}

/**
 * Both values go into the text as they are. The name becomes a key of the Tools table and must be
 * a plain identifier, and the label stands in quotes and must not contain one. Of the two text
 * inputs, just the first has a Name: for "Line" and "Name" it is shown as "Name", while the size
 * input leaves its own unnamed.
 */
function setting(name: string, label: string): string {
  return `{
  Tools = ordered() {
    ${name} = MacroOperator {
      Inputs = ordered() {
        MainInput1 = InstanceInput { SourceOp = "Merge1", Source = "Background", },
        Input1 = InstanceInput {
          SourceOp = "Text1",
          Source = "StyledText",
          Name = "${label}",
          Default = "Otter",
        },
        Input2 = InstanceInput { SourceOp = "Text1", Source = "Size", Default = 0.08, },
      },
    },
  },
}
`;
}

/** In the form of Resolve's own, with a function that is listed again where it lost its old arguments. */
const README = `Last Updated: 5 January 2026
----------------------------
In this package, you will find a brief introduction to the Scripting API for DaVinci Resolve Studio.

Overview
--------
Scripts can be run from a console. An example (in Python) prints the name of the open project.

Basic Resolve API
-----------------
Some commonly used API functions are described below.

Resolve
  GetProjectManager()                             --> ProjectManager     # Returns the project manager object.
  GetProductName()                                --> string             # Returns product name.
  GetVersionString()                              --> string             # Returns product version.

ProjectManager
  GetCurrentProject()                             --> Project            # Returns the currently loaded project.
  ArchiveProject(projectName,
                 filePath,
                 isArchiveSrcMedia=True)          --> Bool               # Archives project to provided file path.

Project
  GetName()                                       --> string             # Returns project name.
  GetCurrentTimeline()                            --> Timeline           # Returns the currently loaded timeline.
  SetRenderSettings({settings})                   --> Bool               # Sets given settings for rendering.
  AddRenderJob()                                  --> string             # Adds a render job, returns its unique id.
  StartRendering(jobId1, jobId2, ...)             --> Bool               # Starts rendering jobs.
  RefreshLUTList()                                --> Bool               # Refreshes LUT List

Timeline
  GetName()                                       --> string             # Returns the timeline name.
  GetTrackCount(trackType)                        --> int                # Returns the number of tracks.
  GetItemListInTrack(trackType, index)            --> [items...]         # Returns the items on that track.
  GetNodeGraph()                                  --> Graph              # Returns the timeline's node graph object.
  SetVoiceIsolationState(trackIndex, {state})     --> Bool               # Sets Voice Isolation on an audio track.
  DetectSceneCuts()                               --> Bool               # Detects and makes scene cuts.

TimelineItem
  Stabilize()                                     --> Bool               # Returns True if stabilization succeeds
  SmartReframe()                                  --> Bool               # Performs Smart Reframe.

Graph
  SetLUT(nodeIndex, lutPath)                      --> Bool               # Sets LUT on the node at that index.

Deprecated Resolve API Functions
--------------------------------
The following API functions are deprecated.

TimelineItem
  SetLUT(nodeIndex, lutPath)                      --> Bool               # Use the item's node graph instead.

Unsupported Resolve API Functions
---------------------------------
The following API (functions and parameters) are no longer supported. Use job IDs instead of indices.

Project
  StartRendering(index1, index2, ...)             --> Bool               # Please use unique job ids instead.
  DeleteRenderJobByIndex(idx)                     --> Bool               # Please use unique job ids instead.
`;
