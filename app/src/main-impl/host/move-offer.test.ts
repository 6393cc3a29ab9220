import { EventEmitter } from "node:events";
import { afterEach, expect, test } from "vitest";
import { createTestClock } from "#dev/test-kit/clock.ts";
import { setRealPackaged } from "#main/shared/build-policy.ts";
import { createMoveOffer } from "./move-offer.ts";
import type { Core } from "../core/contract.ts";
import { createState } from "../state.ts";

afterEach(() => setRealPackaged(null));

function start({ choice = 0, declined = false, there = false, packaged = true } = {}) {
  setRealPackaged(packaged);
  const clock = createTestClock();
  const done: string[] = [];
  let visible = false;
  const win = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    isVisible: () => visible,
  });
  const root = {
    clock,
    state: { ...createState(), win },
    shell: {
      app: {
        isInApplicationsFolder: () => there,
        moveToApplicationsFolder: () => done.push("moved"),
      },
      dialog: { showMessageBox: async () => (done.push("asked"), { response: choice }) },
    },
    settings: {
      getSettings: () => ({ moveOfferDeclined: declined }),
      setSettings: (patch: object) => done.push(JSON.stringify(patch)),
    },
  };
  createMoveOffer(root as unknown as Core).scheduleMoveOffer();
  const show = async () => {
    await clock.advance(10);
    expect(done).toEqual([]);
    visible = true;
    win.emit("show");
    await clock.advance(10);
    return done;
  };
  return show();
}

test("offers the move once the window is visible, and remembers a refusal", async () => {
  await expect(start()).resolves.toEqual(["asked", "moved"]);
  await expect(start({ choice: 1 })).resolves.toEqual(["asked", '{"moveOfferDeclined":true}']);
  for (const quiet of [{ declined: true }, { there: true }, { packaged: false }])
    await expect(start(quiet)).resolves.toEqual([]);
});
