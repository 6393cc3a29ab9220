/**
 * NAME     frame-sampler-script: the script that has the Mac's media framework decode single pictures
 * PURPOSE  Writes each picture as raw RGBA and prints a JSON list with its size and its own time.
 * NOTES    Pictures are drawn as Rec. 709, so that such a recording keeps its own values.
 */
export const FRAME_SAMPLER = `function run([file, folder, requests]) {
  ObjC.import("AVFoundation");
  ObjC.import("CoreGraphics");
  ObjC.import("CoreMedia");
  const url = $.NSURL.fileURLWithPath($(file));
  const asset = $.AVURLAsset.URLAssetWithURLOptions(url, $());
  const space = $.CGColorSpaceCreateWithName($.kCGColorSpaceITUR_709);
  const exact = $.CMTimeMake(0, 1);

  const picture = ({ t, max, crop }, i) => {
    const generator = $.AVAssetImageGenerator.assetImageGeneratorWithAsset(asset);
    generator.appliesPreferredTrackTransform = true;
    generator.requestedTimeToleranceBefore = exact;
    generator.requestedTimeToleranceAfter = exact;
    if (max > 0) generator.maximumSize = $.CGSizeMake(max, max);
    const [shown, error] = [Ref(), Ref()];
    const time = $.CMTimeMakeWithSeconds(t, 90000);
    const whole = generator.copyCGImageAtTimeActualTimeError(time, shown, error);
    const full = [$.CGImageGetWidth(whole), $.CGImageGetHeight(whole)];
    if (!full[0] || !full[1]) return { error: "no picture" };

    const [left, top, right, bottom] = crop ?? [0, 0, 1, 1];
    const [x0, y0] = [Math.floor(left * full[0]), Math.floor(top * full[1])];
    const width = Math.max(1, Math.min(full[0], Math.ceil(right * full[0])) - x0);
    const height = Math.max(1, Math.min(full[1], Math.ceil(bottom * full[1])) - y0);
    const image = crop ? $.CGImageCreateWithImageInRect(whole, $.CGRectMake(x0, y0, width, height)) : whole;

    const premultipliedLast = 1;
    const bytes = $.NSMutableData.dataWithLength(width * height * 4);
    const canvas = $.CGBitmapContextCreate(bytes.mutableBytes, width, height, 8, width * 4, space, premultipliedLast);
    $.CGContextDrawImage(canvas, $.CGRectMake(0, 0, width, height), image);
    const path = folder + "/frame-" + i + ".rgba";
    if (!bytes.writeToFileAtomically($(path), false)) return { error: "the picture could not be saved" };
    let at;
    try { at = [Number(shown[0].value), shown[0].timescale]; } catch {}
    return { file: path, width, height, full, x0, y0, at };
  };
  const answer = JSON.parse(requests).map((request, i) => {
    try { return picture(request, i); } catch (error) { return { error: String(error).slice(0, 200) }; }
  });
  return JSON.stringify(answer);
}`;
