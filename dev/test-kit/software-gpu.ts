/**
 * NAME     software-gpu: lets a page draw in 3D without a graphics card
 * PURPOSE  The 3D character refuses slow GPU contexts, and a machine without a screen has no other.
 * SCOPE    Exports acceptSoftwareGpu. Call it before anything draws in 3D.
 */
export function acceptSoftwareGpu(): void {
  const accept = new Proxy(Reflect.get(HTMLCanvasElement.prototype, "getContext"), {
    apply: (getContext, canvas, [id, options]: [string, object?]) =>
      Reflect.apply(getContext, canvas, [id, { ...options, failIfMajorPerformanceCaveat: false }]),
  });
  HTMLCanvasElement.prototype.getContext = accept;
}
