import { expect, test } from "vitest";
import { preparePlanRequests } from "#dev/test-kit/agent/plan-requests.ts";
import { formFill } from "./form-fill.ts";

const FIELDS = ["First name", "Last name", "Street", "City", "Country", "Company", "Title"];

test.each([6, 7])("a form of %i named fields is filled", async (count) => {
  const { deps, finish, sessions } = preparePlanRequests();
  const names = FIELDS.slice(0, count);
  const front = await deps.readFront();
  const [first = expect.fail("The window is empty.")] = front.targets;
  const targets = names.map((label) => ({ ...first, label, role: "AXTextField", enabled: true }));
  const readFront = async () => ({ ...front, targets });
  const words = names.map((name) => `set the ${name} to Oak`).join(" and ");
  expect(await finish(formFill(words, true, { ...deps, readFront }))).toMatchObject({ ok: true });
  const [session] = sessions.listSessions();
  expect(session?.result?.results?.at(-1)?.reason).not.toBe("too-many-steps");
});
