import { expect, test, vi } from "vitest";
import { testFolder } from "#dev/test-kit/folder.ts";
import { defaultSpec } from "#main/jobs/edit-spec/index.ts";
import { createBrandKitStore } from "../brand-kit/index.ts";
import { createStudioStore } from "../store.ts";
import { createStudioSession, type SessionDeps } from "./index.ts";

const folder = testFolder();

test("a plan that nobody has changed opens with its price, also if the brand kit has a mood for music", async () => {
  const accountFiles = { accountDir: () => folder("account"), now: () => 0 };
  const kit = createBrandKitStore(accountFiles);
  expect(kit.write({ defaults: { mood: "calm" } }).ok).toBe(true);
  const setAside = vi.fn();
  const deps = {
    lane: {
      // As after "Edit my video": without music, its mood is not part of the plan.
      studioSeed: (runId: string) => ({
        ok: true,
        runId,
        spec: defaultSpec(),
        cameras: [],
        folders: [],
      }),
      status: () => ({ state: "awaiting-approval" }),
      priceOnCard: () => ({ credits: 7, eta_s: 60 }),
      setAside,
    },
    context: { build: async () => ({ editor: "finalcut" }) },
    stills: { forSeed: async () => ({ ok: true, stills: [] }) },
    media: { clear: vi.fn() },
    kit,
    store: createStudioStore(accountFiles),
  };
  const session = createStudioSession(deps as unknown as SessionDeps);
  expect(await session.open("edit-1")).toMatchObject({ ok: true, price: { state: "priced" } });
  expect(setAside).not.toHaveBeenCalled(); // the card with Start stays
});
