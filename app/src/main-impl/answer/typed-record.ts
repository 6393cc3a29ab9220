/**
 * NAME     typed-record: makes the record of a typed question
 * PURPOSE  The question is about the app that the user was in when the box opened, and keeps that while it is queued.
 * SCOPE    createTypedRecords, for answer/wire.ts; listControls
 */
import { buildLedger } from "#main/moxel/grounding/scene-ledger/build-ledger.ts";
import { formatLedger } from "#main/moxel/grounding/scene-ledger/index.ts";
import type { Question, ScreenPicture, Work } from "#main/moxel/question/question.ts";
import type { AxScene } from "#main/screen/ax/reader/types.ts";
import { withTimeout } from "#main/shared/async.ts";
import type { Core } from "../core/contract.ts";
import { readable, windowDisplay, workOf } from "../screen/work.ts";

/** If a new read takes longer, the one from when the box opened is used. */
const FRESH_MS = 2_000;
/** The first read tells which display the app is on. It began when the box opened. */
const DISPLAY_WAIT_MS = 500;

export interface TypedRecords {
  /** Call when a question box opens, or its first letter is typed. */
  boxOpened: () => void;
  /** Call when the question is sent. Takes the picture. */
  asked: (words: string) => Question;
}

type Deps = Pick<Core, "clock" | "questions" | "screen" | "shell">;

export function createTypedRecords(
  core: Deps,
  capture: (question: Question) => Promise<ScreenPicture | null>,
): TypedRecords {
  const { clock, questions, screen } = core;
  let opened: Work | null = null;

  function look(): Work {
    const pid = screen.frontApps.last().pid;
    const scene = screen.sceneReads.read({ force: true, options: { pid } });
    return workOf(core, { scene, selection: { pid: pid ?? undefined } });
  }

  /** The controls as they are now, which is when the picture is taken. */
  async function lookAgain(work: Work): Promise<AxScene | null> {
    const pid = screen.frontApps.last().pid === work.pid ? screen.appInUse() : work.pid;
    const fresh = screen.sceneReads.read({ force: true, options: { pid } });
    return readable(await withTimeout(clock, FRESH_MS, fresh)) ?? work.scene;
  }

  /** The pointer may be on another display by now, such as that of the notch. */
  async function takePicture(question: Question, { scene }: Work): Promise<ScreenPicture | null> {
    const seen = await withTimeout(clock, DISPLAY_WAIT_MS, scene);
    if (question.work) question.work.display = windowDisplay(core, seen) ?? question.work.display;
    return capture(question);
  }

  // The answer's marks are placed by its own read, unless another app is there by now. Shortly after the start, the app may
  // have been unknown.
  questions.onBegin(({ by, work }) => {
    if (by !== "typing" || !work) return;
    void work.scene.then((scene) => {
      if (questions.current()?.work !== work) return;
      const isThere = work.pid === null || screen.frontApps.last().pid === work.pid;
      screen.setLastRead(isThere ? scene : null);
    });
  });

  return {
    boxOpened() {
      opened = look();
    },
    asked(words) {
      const work = opened?.pid ? opened : look(); // the app may have become known since
      const question = questions.open({ by: "typing", words, work });
      question.work = { ...work, scene: lookAgain(work) };
      question.picture = takePicture(question, work);
      question.picture.catch(() => {}); // whoever answers tells it; a refused question needs no picture
      return question;
    },
  };
}

/** Lists the app's controls and menu commands, in the pixels of a picture of the given scale. */
export async function listControls({
  words,
  work,
}: Question): Promise<(imageScale: number) => string> {
  const scene = await work?.scene;
  if (!work || !scene) return () => "";
  const { display, cursor } = work;
  return (resizeScale) =>
    formatLedger(buildLedger(scene, { display, resizeScale, cursor }), { said: words });
}
