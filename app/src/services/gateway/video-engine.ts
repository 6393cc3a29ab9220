/**
 * NAME     video-engine: the gateway's video routes
 * PURPOSE  The gateway plans and steps a video job. The app only holds the job's sealed state between steps.
 * SCOPE    createVideoEngine for the job runner, stepBodyOf (also for the development host engine), encodeWindow.
 * NOTES    Responses are passed through; the job runner validates them.
 */
import { isRecord, type UnknownRecord } from "#main/shared/values.ts";
import type { GatewayClient } from "./client.ts";

const MAX_KEY = 512;

interface Cancel {
  signal?: AbortSignal;
}
/** The part of a recording that the engine requested. */
export interface AudioWindow {
  /** The engine's own key for the recording. */
  key: string;
  index: number;
  /** Where it starts, in seconds. */
  offset_s: number;
}

export interface VideoEngine {
  plan(params: unknown, options?: Cancel): Promise<unknown>;
  step(body: unknown, options?: Cancel): Promise<unknown>;
  audio(wav: unknown, window: AudioWindow, options?: Cancel): Promise<unknown>;
  style(body: unknown, options?: Cancel): Promise<unknown>;
}

/** Null when signed out. */
export function createVideoEngine(gateway: GatewayClient | null): VideoEngine | null {
  if (!gateway) return null;
  return {
    plan: (params, { signal } = {}) =>
      gateway.post("/v1/video/plan", { params: isRecord(params) ? params : {} }, { signal }),
    step: (body, { signal } = {}) =>
      gateway.post("/v1/video/step", stepBodyOf(isRecord(body) ? body : {}), { signal }),
    async audio(wav, window, { signal } = {}) {
      const header = encodeWindow(window);
      if (!(wav instanceof Uint8Array)) {
        throw new TypeError("video: the audio window must be WAV bytes");
      }
      return gateway.send("/v1/video/audio", {
        body: new Uint8Array(wav),
        contentType: "audio/wav",
        headers: { "x-ottervale-video-window": header },
        signal,
      });
    },
    style: (body, { signal } = {}) =>
      gateway.post("/v1/video/style", styleBodyOf(isRecord(body) ? body : {}), { signal }),
  };
}

export function encodeWindow({ key, index, offset_s }: AudioWindow): string {
  if (typeof key !== "string" || key === "" || key.length > MAX_KEY) {
    throw new TypeError("video: a window needs the key the engine gave");
  }
  if (!Number.isInteger(index) || index < 0) {
    throw new TypeError("video: a window index is a whole number from 0");
  }
  if (!Number.isFinite(offset_s) || offset_s < 0) {
    throw new TypeError("video: a window offset is seconds from 0");
  }
  return Buffer.from(JSON.stringify({ key, index, offset_s })).toString("base64url");
}

/** Copies only the fields that the gateway expects. */
export function stepBodyOf(given: UnknownRecord = {}): UnknownRecord {
  const { state, run_id, run_room, approve, facts, caps, render_spec, answers, snapshot } = given;
  const revise = reviseOf(given["revise"]);
  return {
    ...(state !== undefined && { state }),
    ...(typeof run_id === "string" && { run_id }),
    ...(Number.isInteger(run_room) && Number(run_room) >= 0 && { run_room }),
    ...(isRecord(approve) && {
      approve: {
        via: approve["via"],
        credits: approve["credits"],
        ...(approve["plan_hash"] ? { plan_hash: approve["plan_hash"] } : {}),
      },
    }),
    ...(facts !== undefined && { facts }),
    ...(given["restart"] === true && { restart: true }),
    ...(Array.isArray(caps) && { caps: [...caps] }),
    ...([1, 2, 3].some((version) => version === render_spec) && { render_spec }),
    ...(isRecord(answers) && { answers: { ...answers } }),
    ...(revise && { revise }),
    ...((snapshot === true || snapshot === "timeline") && { snapshot }),
  };
}

/** A transcript editor change is sent as its steps, never as text. */
function reviseOf(revise: unknown): UnknownRecord | null {
  if (!isRecord(revise)) return null;
  const { ops, via, request, projects } = revise;
  if (Array.isArray(ops)) {
    return { ops: ops.map((op: unknown) => (isRecord(op) ? { ...op } : op)), via };
  }
  return { request, via, ...(Array.isArray(projects) && { projects: [...projects] }) };
}

function styleBodyOf({ name, projects, transcripts, references }: UnknownRecord): UnknownRecord {
  const hasReferences = Array.isArray(references) && references.length > 0;
  return {
    ...(typeof name === "string" && name && { name }),
    projects: Array.isArray(projects) ? projects : [],
    transcripts: Array.isArray(transcripts) ? transcripts : [],
    ...(hasReferences && {
      references: references.map((reference: unknown) => {
        const { facts, windows } = isRecord(reference) ? reference : {};
        return { facts, ...(Array.isArray(windows) && { windows }) };
      }),
    }),
  };
}
