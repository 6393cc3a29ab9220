/**
 * NAME     process-events: answers a page's request to capture a screen or the system's sound
 * PURPOSE  Only the main window gets the far side of a call, and asking never raises a permission dialog.
 * SCOPE    createCaptureAnswer, for screen/wire.ts. The shell's other events: a second launch in window/wire.ts, a
 *          proxy's login in host/wire-network.ts, the final quit in quit.ts.
 */
import type { SenderCheck } from "#main/app/channel-registry.ts";
import type { ScreenShareAnswer, SharedStreams } from "#main/services/security/harden-session.ts";
import { createLog } from "#main/shared/log.ts";
import type { PageFrame, Shell } from "#main/shell/contract.ts";
import type { FarSidePermit } from "#main/speech/gates/far-side-answer.ts";

const log = createLog("capture");

interface Deps {
  fromTrustedFrame: SenderCheck;
  /** True where the main window captures the system's sound itself. */
  isPageCapture: () => boolean;
  permit: Pick<FarSidePermit, "answer">;
  captureGranted: () => boolean;
  desktopCapturer: Shell["desktopCapturer"];
  primaryDisplayId: () => number;
}

export function createCaptureAnswer(deps: Deps): ScreenShareAnswer {
  const isOwnFrame = (senderFrame: PageFrame | null) => deps.fromTrustedFrame({ senderFrame });

  async function streamsFor<Frame extends PageFrame>(request: {
    frame: Frame | null;
  }): Promise<SharedStreams<Frame> | null> {
    if (deps.isPageCapture()) return deps.permit.answer(request, isOwnFrame);
    // Without the grant, listing the screens would raise the system's dialog.
    if (!isOwnFrame(request.frame) || !deps.captureGranted()) return null;
    const thumbnailSize = { width: 0, height: 0 };
    const screens = await deps.desktopCapturer.getSources({ types: ["screen"], thumbnailSize });
    const primary = String(deps.primaryDisplayId());
    const video = screens.find(({ display_id }) => display_id === primary) ?? screens[0];
    return video ? { video, audio: "loopback" } : null;
  }

  return function answerCaptureRequest(request, answer) {
    streamsFor(request)
      .catch((error: unknown) => {
        log.warn("refused a request that could not be decided:", error);
        return null;
      })
      .then(answer)
      .catch((error: unknown) => log.warn("the answer was not accepted:", error));
  };
}
