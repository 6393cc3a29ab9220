/*
 * Drives the knowledge page and the conversation context through the real main window markup, with
 * the bridge replaced by the ov object below. Before each test the window is opened, the handlers
 * are bound, the account changes and the page is read once. A test then presses elements by id,
 * overrides single bridge answers where it needs a refusal or a delay, and reads the outcome from
 * the page's text. The account epoch keeps climbing from test to test, while the list of active
 * skills is emptied.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { FolderListing } from "#bridge/types/content-sources.ts";
import { openMainWindow, push } from "#dev/test-kit/page/main-window.chromium.ts";
import { deferred } from "#main/shared/async.ts";
import { byId, field } from "../elements.ts";
import { pageState } from "../page-state.ts";
import { flushCommits, hasUnsaved } from "../saving/index.ts";
import { refreshKnowledgePage, startKnowledge } from "./index.ts";
import { bindMeetingContext, refreshMeetingContext } from "./meeting-context.ts";

/**
 * Never reset, so that each changeAccount pushes a number not used before. Pushing the current
 * number again means the same account.
 */
let accountEpoch = 0;
const changeAccount = () => push("auth:changed", { epoch: ++accountEpoch });
const fail = async () => Promise.reject(new Error("gone"));
const persona = { dir: "/p", fileCount: 1, bytes: 1536, truncated: false, files: ["a.md"] };
/**
 * The bar for "Almost full" is 90% of 16,384, which is 14,745.6, so 14,746 is the smallest whole
 * count that reaches it.
 */
const agenda = { text: "Agenda", bytes: 14_746, maxBytes: 16_384 };
const form = { name: "Ada", style: "own", styleOwn: "Kind", words: ["Lovelace", "Babbage"] };

/**
 * Written by skillsSetActive and read by settingsGet, so a switched skill is found again by the
 * next read.
 */
let activeSkills: string[] = [];
const ov = {
  sessionEpoch: async () => accountEpoch,
  settingsGet: async () => ({ activeSkills }),
  settingsSet: async () => ({}),
  // Gives both texts of the first test: 2 of 3 files read, and 1 locked PDF.
  knowledgeStatus: async () => ({ dir: "/home/ada/Work", fileCount: 2, filesSeen: 3, locked: 1 }),
  knowledgeBrowse: vi.fn(async (): Promise<FolderListing> => ({
    path: "/home/ada",
    parent: "/home",
    folders: [],
    home: "/home/ada",
  })),
  knowledgeSetPath: vi.fn(async (): Promise<object> => ({ error: "That path is not a folder." })),
  personaStatus: vi.fn(async () => persona),
  personaForm: vi.fn(async (): Promise<object> => ({ form, inUse: true, styles: [] })),
  personaSetPath: vi.fn(async (): Promise<object> => persona),
  personaReload: vi.fn(async () => persona),
  personaSaveForm: vi.fn(async (_form: object): Promise<object> => ({ ok: true, empty: false })),
  skillsList: vi.fn(async (): Promise<object> => ({ ok: true, skills: [] })),
  appSkillsList: async () => ({ ok: true, skills: [] }),
  skillsImport: vi.fn(async (): Promise<object> => ({ ok: true, slug: "new", name: "New" })),
  skillsSetActive: vi.fn(async (slugs: string[]): Promise<object> => {
    activeSkills = slugs;
    return { ok: true, activeSkills };
  }),
  meetingStatus: vi.fn(async () => agenda),
  meetingSet: vi.fn(async (): Promise<object> => ({ bytes: 6 })),
  meetingClear: vi.fn(async (): Promise<object> => fail()),
};
const press = (id: string) => byId(id).click();
/**
 * Assigning a value from script fires no input event, and the page learns of an edit by that
 * event. It is therefore dispatched by hand.
 */
function type(id: string, text: string): void {
  field(id).value = text;
  byId(id).dispatchEvent(new Event("input"));
}
/**
 * Joins the two places where a message can appear. An exact match on the result thus also proves
 * that the other place is empty.
 */
const says = () => [byId("set-status").textContent, byId("notice").textContent.trim()].join("");

afterEach(() => void vi.useRealTimers());
beforeEach(async () => {
  // vi.waitFor moves fake timers forward itself between its attempts, so the tests can still wait
  // for a result.
  vi.useFakeTimers(); // a message fades after the test has ended
  // Forgets the recorded calls but keeps the functions given to vi.fn, so the default answers
  // still hold and call counts belong to one test.
  vi.clearAllMocks();
  activeSkills = [];
  vi.spyOn(console, "warn").mockImplementation(() => {});
  openMainWindow({ ov });
  pageState.settings = null;
  // Binding comes before changeAccount, since the handlers must already be listening to hear the
  // change.
  startKnowledge();
  bindMeetingContext();
  changeAccount(); // forgets the edits of the last test
  await refreshKnowledgePage();
});

test("shows the folder, what was left out of it, and the saved persona", () => {
  expect(byId("kb-status").textContent).toBe("Work: 2 of 3 files read");
  expect(byId("kb-left-out").textContent).toBe("1 locked PDF");
  expect(field("persona-words").value).toBe("Lovelace\nBabbage");
  expect(byId("persona-note").textContent).toContain("In use.");
});

test("a folder that is refused leaves the picker open and says why until another is chosen", async () => {
  press("kb-browse");
  await vi.waitFor(() => expect(byId("kb-picker").hidden).toBe(false));
  expect(byId("kb-folders").textContent).toBe("No subfolders here.");
  expect(byId("kb-up").hasAttribute("disabled")).toBe(true); // no folder above the home folder may be chosen
  // The default answer of knowledgeSetPath is a refusal, so adoptFolder resolves to false and the
  // picker stays open.
  press("kb-use");
  press("kb-use"); // a second press while the first is under way
  await vi.waitFor(() => expect(says()).toContain("That path is not a folder."));
  expect(byId("kb-picker").hidden).toBe(false);
  expect(ov.knowledgeSetPath).toHaveBeenCalledOnce();
  // Holds for one call only. The new choice clears the sticky refusal first, which is why the
  // message can be compared exactly.
  ov.knowledgeSetPath.mockResolvedValueOnce({ dir: "/home/ada/Law", fileCount: 4, filesSeen: 4 });
  press("kb-use");
  await vi.waitFor(() => expect(says()).toBe("Folder set. 4 files read."));
});

test("Escape closes the folder list, and not the window around it", async () => {
  press("kb-browse");
  await vi.waitFor(() => expect(byId("kb-picker").hidden).toBe(false));
  // It must bubble, because the handler sits on the row around the field, and be cancelable, or
  // defaultPrevented would stay false.
  const escape = new KeyboardEvent("keydown", { key: "Escape", bubbles: true, cancelable: true });
  byId("kb-cur").dispatchEvent(escape);
  expect([byId("kb-picker").hidden, escape.defaultPrevented]).toEqual([true, true]);
  // Opening an empty list put the focus in the path field, and closing hands it back to the button
  // that opened the picker.
  expect(document.activeElement).toBe(byId("kb-browse"));
});

test("a folder that was still being indexed reports nothing once the default one is in use", async () => {
  const indexed = deferred<object>();
  ov.knowledgeSetPath.mockReturnValueOnce(indexed.promise);
  press("kb-browse");
  await vi.waitFor(() => expect(byId("kb-picker").hidden).toBe(false));
  press("kb-use");
  // The button is hidden here, as there are no settings, but click() from script still reaches its
  // handler. The reset raises the count of choices, which makes the pending one out of date.
  press("kb-default");
  await vi.waitFor(() => expect(says()).toContain("Using the default folder."));
  indexed.resolve({ error: "That folder does not exist or is not readable." });
  // Gives the late answer time to be handled. Without this the check below would pass before
  // anything could have been shown.
  await vi.advanceTimersByTimeAsync(100);
  expect(says()).not.toContain("does not exist");
});

// Only two listings are queued. If the second click on a folder counted too, the default answer
// would come next and the field would show /home/ada again.
test("a double-click opens the folder list, and goes one folder down", async () => {
  for (const path of ["/home/ada", "/home/ada/In"])
    ov.knowledgeBrowse.mockResolvedValueOnce({
      path,
      parent: null,
      folders: [{ name: "In", path: `${path}/In` }],
      home: "/home/ada",
    });
  // The second click of a double-click carries detail 2. The target is looked up anew for each
  // click, because a new listing replaces the folder buttons.
  const doubleClick = async (find: () => Element | null) => {
    for (const detail of [1, 2]) {
      find()?.dispatchEvent(new MouseEvent("click", { detail }));
      await vi.advanceTimersByTimeAsync(100);
    }
  };
  await doubleClick(() => byId("kb-browse"));
  expect(byId("kb-picker").hidden).toBe(false);
  await doubleClick(() => byId("kb-folders").querySelector("button"));
  expect(field("kb-cur").value).toBe("/home/ada/In");
});

test("a typed path that can't be opened stays, instead of the home folder that was listed", async () => {
  press("kb-browse");
  await vi.waitFor(() => expect(byId("kb-picker").hidden).toBe(false));
  // The default listing answers with the home folder. The typed path is neither "~" nor /home/ada,
  // so the picker takes the listing for a replacement and leaves the field alone.
  field("kb-cur").value = "~/Gardn";
  byId("kb-cur").dispatchEvent(new KeyboardEvent("keydown", { key: "Enter" }));
  await vi.waitFor(() => expect(byId("kb-folders").textContent).toContain("can’t be opened"));
  expect(field("kb-cur").value).toBe("~/Gardn");
});

test("a re-read or a sign-in to the same account keeps what is being typed, another account doesn't", async () => {
  type("persona-always", "Use metric units.");
  await refreshKnowledgePage();
  // The same epoch as before, so the edit must survive.
  push("auth:changed", { epoch: accountEpoch });
  expect(field("persona-always").value).toBe("Use metric units.");
  changeAccount();
  expect([field("persona-always").value, field("persona-name").value]).toEqual(["", ""]);
});

test("words that have not been saved are not said to be in use", async () => {
  const note = () => byId("persona-note").textContent;
  expect(note()).toBe("In use. Moxel reads this before every answer.");
  type("persona-never", "Make no jokes.");
  // A soft check records a failure and lets the test go on to the saving steps.
  expect.soft(note()).not.toContain("Moxel reads this");
  press("persona-save");
  await vi.waitFor(() => expect(note()).toContain("Saved. Moxel reads this"));
  type("persona-never", "Make no jokes, and no rhymes.");
  expect(note()).not.toContain("Saved.");
});

test("leaving the window replaces a folder of notes only once Save has been pressed", async () => {
  // The persona now in use did not come from the form, so typing alone must not save over it. The
  // first flush therefore has to send nothing.
  ov.personaForm.mockResolvedValueOnce({ form, inUse: false, styles: [] });
  await refreshKnowledgePage();
  type("persona-never", "Make no jokes.");
  await flushCommits();
  expect(ov.personaSaveForm).not.toHaveBeenCalled();

  press("persona-save");
  type("persona-never", "Make no jokes, and no rhymes."); // while the first text is being saved
  await flushCommits();
  // lastCall is the list of arguments of the latest save, which must hold the text typed after the
  // press and not the one that was sent first.
  expect(ov.personaSaveForm.mock.lastCall).toMatchObject([
    { never: "Make no jokes, and no rhymes." },
  ]);
  expect(hasUnsaved()).toBe(false);
});

test("a form that was read for the previous account is not shown to the next", async () => {
  const status = deferred<typeof persona>();
  ov.personaStatus.mockReturnValueOnce(status.promise);
  const reading = refreshKnowledgePage();
  // Lets the settled promises run on, so that the form's answer is in while the status is still
  // pending. The account then changes between the two.
  await vi.advanceTimersByTimeAsync(0); // the form has been read
  changeAccount();
  status.resolve(persona);
  await reading;
  expect(field("persona-name").value).toBe("");
});

test("a conversation context that was read for the previous account is not shown to the next", async () => {
  const status = deferred<typeof agenda>();
  ov.meetingStatus.mockReturnValueOnce(status.promise);
  const reading = refreshMeetingContext();
  // Raises the reading number, so the pending refresh finds its own number out of date and returns
  // before it writes to the box.
  changeAccount();
  status.resolve(agenda);
  await reading;
  expect(field("mc-text").value).toBe("");
});

test.each([
  { box: "persona-always", button: "persona-save", save: ov.personaSaveForm },
  { box: "mc-text", button: "mc-use", save: ov.meetingSet },
])("text typed into $box while it is being saved is kept", async ({ box, button, save }) => {
  const answer = deferred<object>();
  save.mockReturnValueOnce(answer.promise);
  type(box, "Metric units");
  press(button);
  type(box, "Metric units, and kelvin");
  // One answer serves both rows: the persona form gets ok and empty, the conversation context gets
  // bytes.
  answer.resolve({ ok: true, empty: false, bytes: 12 });
  await vi.advanceTimersByTimeAsync(0);
  // In the context's case the box no longer equals the text that was sent, so it still counts as
  // edited and this re-read must not overwrite it.
  await Promise.all([refreshKnowledgePage(), refreshMeetingContext()]);
  expect(field(box).value).toBe("Metric units, and kelvin");
});

test("a context that is cleared at once is no longer said to apply", async () => {
  field("mc-text").value = "Agenda";
  press("mc-use");
  await vi.waitFor(() => expect(says()).toContain("It applies until you clear it."));
  ov.meetingClear.mockResolvedValueOnce({ bytes: 0 });
  press("mc-clear");
  // The exact match also shows that the notice of the context being in use has gone.
  await vi.waitFor(() => expect(says()).toBe("Conversation context cleared."));
});

test("a reload of a persona folder without readable files says so", async () => {
  ov.personaReload.mockResolvedValueOnce({ ...persona, fileCount: 0 });
  press("persona-reload");
  await vi.waitFor(() => expect(says()).toContain("No persona files could be read in /p"));
});

test("a failed clear is not called a success", async () => {
  ov.personaSetPath.mockRejectedValueOnce(new Error("gone"));
  press("persona-clear");
  await vi.waitFor(() => expect(says()).toContain("Couldn’t do that with the persona."));
  await refreshMeetingContext();
  expect(byId("mc-state").textContent).toBe("Almost full");
  // The default answer of meetingClear is a rejection. The handler returns before it touches the
  // box, so "Agenda" is still there at the end.
  press("mc-clear");
  await vi.waitFor(() => expect(says()).toContain("Couldn’t clear the context."));
  expect(field("mc-text").value).toBe("Agenda");
});

test.each([
  { case: "is on", on: 0, told: "Added New. It’s on." },
  { case: "is off, because 32 are on", on: 32, told: "Added New, but it’s off. 32 skills are on." },
])("an added skill $case", async ({ on, told }) => {
  // With on set to 32 this gives s0 to s31. The added skill is then stored but must not join the
  // active ones.
  activeSkills = Array.from({ length: on }, (_, at) => `s${at}`);
  pageState.settings = { activeSkills } as unknown as typeof pageState.settings;
  press("skill-paste");
  // Pressed with an empty box first, which must ask for the text.
  press("skill-add");
  expect(byId("skill-note").textContent).toBe("Paste the skill’s text first.");
  field("skill-text").value = "# New\n\nText";
  press("skill-add");
  await vi.waitFor(() => expect(byId("skill-note").textContent).toContain(told));
  expect(activeSkills.includes("new")).toBe(on === 0);
});

test("two skills that are switched at once are both stored", async () => {
  const own = ["a", "b"].map((slug) => ({ slug, name: slug, description: "", source: "added" }));
  ov.skillsList.mockResolvedValueOnce({ ok: true, skills: own });
  await refreshKnowledgePage();
  // Both clicks happen before either answer arrives. If the second list were built without the
  // first switch, only one slug would be left at the end.
  for (const toggle of byId("skills-list").querySelectorAll<HTMLElement>('[role="switch"]'))
    toggle.click();
  await vi.waitFor(() => expect(activeSkills).toEqual(["a", "b"]));
});

test("while the saved form cannot be read, none can be saved over it", async () => {
  // Forgets the form that beforeEach read, so that the failing read has no earlier form to fall
  // back on.
  changeAccount();
  ov.personaForm.mockRejectedValueOnce(new Error("gone"));
  await refreshKnowledgePage();
  expect(byId("persona-save").closest("[inert]")).not.toBeNull();
  // The rejection was queued for one call, so this read succeeds and must make the form usable
  // again.
  await refreshKnowledgePage();
  expect(byId("persona-save").closest("[inert]")).toBeNull();
});

test("a refused skill keeps its text, and the reason is in view", async () => {
  ov.skillsImport.mockResolvedValueOnce({ ok: false, reason: "That file isn’t text." });
  press("skill-paste");
  field("skill-text").value = "x";
  const scrollsTo = vi.spyOn(byId("skill-note"), "scrollIntoView");
  press("skill-add");
  await vi.waitFor(() => expect(byId("skill-note").textContent).toBe("That file isn’t text."));
  expect(scrollsTo).toHaveBeenCalled(); // the line is below the fold
  expect([byId("skill-form").hidden, field("skill-text").value]).toEqual([false, "x"]);
});
