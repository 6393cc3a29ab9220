/**
 * NAME     shared: the opening of every script that reads pictures through the Mac's media framework
 * PURPOSE  Opens a recording, and decodes the picture shown at a time.
 * NOTES    Pictures are drawn as Rec. 709, so that such a recording keeps its own values. A picture that is copied from
 *          the framework must be released, or an hour of them fills the memory.
 */
export const OPENING = `
  ObjC.import("AVFoundation");
  ObjC.import("CoreGraphics");
  ObjC.import("CoreMedia");
  const open = (file) => {
    const url = $.NSURL.fileURLWithPath($(file));
    const asset = $.AVURLAsset.URLAssetWithURLOptions(url, $());
    if (asset.tracksWithMediaType($("vide")).count < 1) throw new Error("the recording has no picture");
    const generator = $.AVAssetImageGenerator.assetImageGeneratorWithAsset(asset);
    generator.appliesPreferredTrackTransform = true;
    return generator;
  };
  const pictureAt = (generator, time, tolerance, [width, height]) => {
    generator.requestedTimeToleranceBefore = tolerance;
    generator.requestedTimeToleranceAfter = tolerance;
    generator.maximumSize = $.CGSizeMake(width, height);
    const [shown, error] = [Ref(), Ref()];
    const image = generator.copyCGImageAtTimeActualTimeError(time, shown, error);
    const size = [$.CGImageGetWidth(image), $.CGImageGetHeight(image)];
    if (!size[0] || !size[1]) throw new Error("no picture");
    return { image, size, time: shown[0], at: [Number(shown[0].value), shown[0].timescale] };
  };
  const each = (list, read) => list.map((item, i) => {
    try { return read(item, i); } catch (error) { return { error: String(error.message || error).slice(0, 120) }; }
  });`;
