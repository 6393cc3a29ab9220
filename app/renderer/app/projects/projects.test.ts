/*
 * Drives the projects page through its elements, against a fake `ov` whose calls read and change
 * the `projects` array. Before each test the array is refilled, the window opened, the page
 * started and the list loaded, in that order. Tests press buttons or dispatch events, then poll
 * with `vi.waitFor`, since the fake answers through promises. They check the page's text and
 * focus, the calls that reached `ov`, or what `projects` holds afterwards.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import { Claims } from "#page/lib/words/claims.ts";
import { createFace } from "#page/lib/words/platform-face.ts";
import { completeRows } from "../controls/rows.ts";
import { byId, field } from "../elements.ts";
import { flushCommits, hasUnsaved } from "../saving/index.ts";
import { refreshProjects, startProjects } from "./index.ts";

interface Project {
  id: string;
  name: string;
  instructions: string;
  searchGeneral: boolean;
  active: boolean;
  fileCount: number;
  indexedCount: number;
}
/**
 * The name defaults to the id, and `open` relies on it: it finds the row by id, then waits for
 * that same text in the name field.
 */
const projectOf = (id: string, rest: Partial<Project> = {}): Project => ({
  id,
  name: id,
  instructions: "",
  searchGeneral: true,
  active: false,
  fileCount: 0,
  indexedCount: 0,
  ...rest,
});

let projects: Project[];
const ov = {
  sessionEpoch: async () => 1,
  // Hands out copies, so a change that the page makes to a listed project can't pass for a saved
  // one.
  projectsList: async () => ({ projects: projects.map((project) => ({ ...project })) }),
  projectsCreate: vi.fn(async () => {
    projects.push(projectOf("New project"));
    return projects.at(-1);
  }),
  projectsActivate: vi.fn(async () => true),
  projectsUpdate: vi.fn(async (id: string, patch: Partial<Project>) =>
    Object.assign(projects.find((project) => project.id === id) ?? {}, patch),
  ),
  projectsDelete: vi.fn(async (id: string) => {
    projects = projects.filter((project) => project.id !== id);
    return true;
  }),
  // Gives the same two files for whatever project is open, so the editor's counts come from here
  // and not from `fileCount`.
  projectsFiles: async () => ({
    files: [
      { id: "1", name: "a.md", bytes: 1536, extract: { ok: true } },
      { id: "2", name: "b.pdf", bytes: 0, extract: { ok: false, reason: "locked" } },
    ],
  }),
  projectsRemoveFile: async () => Promise.reject(new Error("disk full")),
  projectsPickFiles: async () => ({ paths: ["/a", "/b"] }),
  projectsAddFiles: vi.fn(async () => ({
    added: 2,
    skipped: 0,
    folders: 0,
    overLimit: 3,
    refused: 0,
  })),
};
const press = (id: string) => byId(id).click();
const row = (id: string) => byId("prj-list").querySelector<HTMLElement>(`[data-id="${id}"]`);
/**
 * A message can appear in either place. Joining both spares a test from knowing which, and an
 * exact match also fails if the other one speaks too.
 */
const says = () => [byId("set-status").textContent, byId("notice").textContent.trim()].join("");

async function open(id: string): Promise<void> {
  row(id)?.click();
  // Without this wait a test could type into an editor that is not filled yet.
  await vi.waitFor(() => expect(field("prj-name").value).toBe(id));
}

afterEach(() => void vi.useRealTimers());
beforeEach(async () => {
  vi.useFakeTimers(); // a message fades after the test has ended
  // Forgets the calls but keeps the implementations given to `vi.fn`, so the fake still answers in
  // the next test.
  vi.clearAllMocks();
  projects = [
    projectOf("Film", { active: true, fileCount: 3, indexedCount: 2 }),
    projectOf("Book"),
  ];
  openMainWindow({ ov });
  completeRows();
  startProjects();
  await refreshProjects();
});

test("lists what could not be read, here and in the editor", async () => {
  // Film has 3 files with 2 indexed, which leaves 3 - 2 = 1 not readable.
  expect(row("Film")?.textContent).toContain("2 of 3 documents indexed · 1 not readable");
  await open("Film");
  expect(byId("prj-use").textContent).toBe("Stop Using");
  await vi.waitFor(() =>
    expect(byId("prj-count").textContent).toBe("1 of 2 searchable · 1 could not be read"),
  );
  // 1536 bytes are 1.5 KB, shown as 2 KB.
  expect(byId("prj-files").textContent).toMatch(/a\.md2 KB.*locked with a password0 KB/);
  press("prj-drop");
  await vi.waitFor(() => expect(says()).toBe("Added 2. Left out 3: the project is full."));
});

test.each([
  { way: "Done", leave: async () => press("prj-done") },
  { way: "another project", leave: async () => open("Book") },
  { way: "closing the window", leave: flushCommits },
])("$way saves the last edit first", async ({ leave }) => {
  await open("Film");
  field("prj-instructions").value = "Be brief.";
  // Setting `value` from code fires no event, so the edit has to be announced by hand.
  byId("prj-instructions").dispatchEvent(new Event("input"));
  await leave();
  await vi.waitFor(() => expect(projects[0]?.instructions).toBe("Be brief."));
  expect(projects[1]?.instructions).toBe("");
});

test("an edit that could not be saved stays in the editor until it is", async () => {
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Fails one save only. The second press of Done gets the normal implementation and succeeds.
  ov.projectsUpdate.mockRejectedValueOnce(new Error("disk full"));
  await open("Film");
  field("prj-instructions").value = "Be kind.";
  byId("prj-instructions").dispatchEvent(new Event("input"));
  press("prj-done");
  await vi.waitFor(() => expect(says()).toContain("Couldn’t save the project."));
  // Moves the clock by nothing but lets waiting promise callbacks run, so an editor that closes
  // just after the message is caught too.
  await vi.advanceTimersByTimeAsync(0);
  expect([byId("prj-editor").hidden, hasUnsaved()]).toEqual([false, true]);
  press("prj-done");
  await vi.waitFor(() => expect(byId("prj-editor").hidden).toBe(true));
  expect([projects[0]?.instructions, hasUnsaved()]).toEqual(["Be kind.", false]);
});

test("an edit made for another account is dropped", async () => {
  await open("Film");
  byId("prj-name").dispatchEvent(new Event("input"));
  push("auth:changed", { epoch: 2 });
  // Had the edit survived the change to epoch 2, this flush would send it.
  await flushCommits();
  expect(ov.projectsUpdate).not.toHaveBeenCalled();
  expect(byId("prj-editor").hidden).toBe(true);
});

test("a project is deleted only on the second, deliberate press", async () => {
  await open("Film");
  press("prj-delete");
  expect(document.activeElement).toBe(byId("prj-keep"));
  byId("page-projects").hidden = false;
  // The user has clicked beside the question.
  document.body.dispatchEvent(new KeyboardEvent("keydown", { key: "Escape", bubbles: true }));
  expect([byId("prj-confirm").hidden, document.activeElement]).toEqual([true, byId("prj-delete")]);
  press("prj-delete");
  press("prj-delete-now");
  await vi.waitFor(() => expect(row("Film")).toBeNull());
  expect(projects).toHaveLength(1);
});

test("the second click of a double-click changes nothing", async () => {
  const secondClick = (element: HTMLElement | null) => {
    const init = { detail: 2, bubbles: true, cancelable: true };
    // `dispatchEvent` returns false when a handler cancelled the event. A cancelled mousedown
    // neither moves the focus nor selects text.
    const takesFocus = element?.dispatchEvent(new MouseEvent("mousedown", init));
    element?.dispatchEvent(new MouseEvent("click", init));
    return takesFocus;
  };
  byId("prj-new").dispatchEvent(new MouseEvent("click", { detail: 1 }));
  await vi.waitFor(() => expect(document.activeElement).toBe(byId("prj-name")));
  expect(secondClick(byId("prj-new"))).toBe(false);
  expect(secondClick(byId("prj-drop"))).toBe(false);
  expect(ov.projectsCreate).toHaveBeenCalledOnce();
  expect(ov.projectsAddFiles).not.toHaveBeenCalled();

  byId("prj-name").dispatchEvent(new MouseEvent("mousedown", { detail: 1, bubbles: true }));
  expect(secondClick(byId("prj-name"))).toBe(true); // selects a word

  row("Film")?.dispatchEvent(new MouseEvent("click", { detail: 1 }));
  secondClick(row("Book")); // the list has scrolled
  await vi.waitFor(() => expect(field("prj-name").value).toBe("Film"));

  press("prj-use");
  await vi.waitFor(() => expect(ov.projectsActivate).toHaveBeenCalledOnce());
  secondClick(byId("prj-use"));
  press("prj-delete");
  secondClick(byId("prj-delete-now"));
  // The checks below are about calls that must not happen, so the save queue is drained first.
  await flushCommits();
  expect(ov.projectsActivate).toHaveBeenCalledOnce();
  expect(ov.projectsDelete).not.toHaveBeenCalled();
});

test("a document that can't be removed is not left without a word", async () => {
  await open("Film");
  await vi.waitFor(() => expect(byId("prj-files").childElementCount).toBe(2));
  byId("prj-files").querySelector("button")?.click();
  await vi.waitFor(() => expect(says()).toBe("Couldn’t save the project. Try again."));
});

test("the drop zone invites only kinds of documents that this computer can read", () => {
  // The wording is written into the document itself, so each platform starts from a new window.
  // Otherwise the second check could read text left by the first.
  const words = (platform: "mac" | "windows") => {
    openMainWindow();
    createFace(platform).apply(document, Claims);
    return byId("prj-drop").textContent;
  };
  expect(words("mac")).toContain("PDF,");
  expect(words("windows")).not.toContain("PDF,"); // Windows has no reader for them
});
