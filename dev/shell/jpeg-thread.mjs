// The thread behind jpeg.ts.
import { workerData } from "node:worker_threads";
import sharp from "sharp";

const { port, answered } = workerData;
port.on("message", async (task) => {
  port.postMessage(await run(task).catch(() => null));
  Atomics.store(answered, 0, 1);
  Atomics.notify(answered, 0);
});

async function run({ file, picture, quality }) {
  if (file) {
    const pixels = sharp(file).ensureAlpha().raw();
    const { data, info } = await pixels.toBuffer({ resolveWithObject: true });
    return { width: info.width, height: info.height, data };
  }
  // Without optimised coding, a picture takes a tenth of the time and a few per cent more space.
  const { width, height, data } = picture;
  return sharp(data, { raw: { width, height, channels: 4 } })
    .removeAlpha()
    .jpeg({ quality, chromaSubsampling: "4:4:4", optimiseCoding: false })
    .toBuffer();
}
