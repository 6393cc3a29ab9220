/**
 * NAME     software-gpu: passes a software renderer off as a graphics card
 * PURPOSE  The 3D character refuses software renderers, and a test machine has no other.
 * SCOPE    Exports acceptSoftwareGpu. Call it in a page before anything draws in 3D.
 */
const SOFTWARE = /swiftshader|llvmpipe/i;

export function acceptSoftwareGpu(): void {
  HTMLCanvasElement.prototype.getContext = new Proxy(
    Reflect.get(HTMLCanvasElement.prototype, "getContext"),
    {
      apply: (getContext, canvas, [id, options]: [string, object?]) =>
        Reflect.apply(getContext, canvas, [
          id,
          { ...options, failIfMajorPerformanceCaveat: false },
        ]),
    },
  );
  WebGL2RenderingContext.prototype.getParameter = new Proxy(
    Reflect.get(WebGL2RenderingContext.prototype, "getParameter"),
    {
      apply(getParameter, context, args) {
        const value: unknown = Reflect.apply(getParameter, context, args);
        return typeof value === "string" && SOFTWARE.test(value) ? "Test GPU" : value;
      },
    },
  );
}
