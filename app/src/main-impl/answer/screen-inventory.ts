/**
 * NAME     screen-inventory: lists the controls and menu commands of the app in front for a typed question
 * PURPOSE  The model can name real controls, and the answer's marks are placed by the same read.
 * SCOPE    readScreenInventory, for answer/wire.ts.
 */
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import { formatLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Point } from "#main/shell/contract.ts";
import type { Core } from "../core/contract.ts";

/** If a new read takes longer, the one from when the user began to type is used. */
const FRESH_MS = 2_000;
const WHILE_TYPED = { maxAgeMs: 60_000 };

/**
 * Resolves to a function that formats the list in the pixels of a picture of the given scale. With
 * `begun`, the previous answer's marks are placed by its own read until that resolves. `typedOver`
 * is what was read of an app that the user has left, with the pointer as it was.
 */
export async function readScreenInventory(
  { screen, shell, clock }: Pick<Core, "screen" | "shell" | "clock">,
  words: string,
  begun?: Promise<void>,
  typedOver?: { scene: Promise<AxScene>; cursor: Point },
): Promise<(imageScale: number) => string> {
  const previous = screen.lastRead();
  const cursor = typedOver?.cursor ?? shell.screen.getCursorScreenPoint();
  const display = shell.screen.getDisplayNearestPoint(cursor);
  const fresh =
    typedOver?.scene ??
    screen.sceneReads.read({ force: true, options: { pid: screen.appInUse() } });
  const earlier = () => (typedOver ? null : screen.sceneReads.peek(WHILE_TYPED));
  const scene = (await withTimeout(clock, FRESH_MS, fresh)) ?? earlier();
  const read = scene?.available && scene.granted ? scene : null;
  // Even when null: an older read would put marks where another app's controls were.
  const placesMarks = typedOver ? null : read;
  if (!begun) screen.setLastRead(placesMarks);
  void begun?.then(() => {
    if (screen.lastRead() === previous) screen.setLastRead(placesMarks); // otherwise a spoken turn has begun
  });
  if (!read) return () => "";
  return (resizeScale) =>
    formatLedger(buildLedger(read, { display, resizeScale, cursor }), { said: words });
}
