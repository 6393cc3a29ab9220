/**
 * NAME     lines: what an export or decode job tells its host, as lines of JSON
 * PURPOSE  The exporter of macOS writes the same lines, and one runner reads both.
 * SCOPE    RenderHelperLines, and runJob, which turns every failure into an error line
 */
import { cutText } from "#page/lib/common/cut-text.ts";
import { isRecord } from "#page/lib/common/records.ts";

const MAX_MESSAGE = 300;

export type RenderHelperLines =
  | { type: "start"; frames: number }
  | { type: "progress"; frame: number; frac: number; eta_s: number }
  | { type: "warning"; code: "font_missing"; font: string }
  | { type: "measure"; pass: number; frac: number }
  | ({ type: "done" } & Readonly<Record<string, unknown>>)
  | { type: "error"; code: string; message?: string; media?: string; needed?: number };

type ExitStatus = 0 | 1 | 2;

/** Never rejects. `job` returns the fields of the last line. */
export async function runJob(
  emit: (line: RenderHelperLines) => void,
  job: () => Promise<Readonly<Record<string, unknown>>>,
): Promise<ExitStatus> {
  try {
    emit({ type: "done", ...(await job()) });
    return 0;
  } catch (error) {
    const line = errorLine(error);
    emit(line);
    return line.code === "cancelled" ? 2 : 1;
  }
}

function errorLine(error: unknown): Extract<RenderHelperLines, { type: "error" }> {
  const { code, message, media, needed } = isRecord(error) ? error : {};
  const known = typeof code === "string" && /^[a-z_]+$/.test(code) ? code : "render_failed";
  const text = typeof message === "string" && message ? message : "the export stopped";
  return {
    type: "error",
    code: known,
    ...(known !== "cancelled" && { message: cutText(text, MAX_MESSAGE) }),
    ...(typeof media === "string" && { media }),
    ...(typeof needed === "number" && Number.isFinite(needed) && { needed }),
  };
}
