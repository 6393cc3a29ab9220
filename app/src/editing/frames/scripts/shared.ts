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

/** Saves a picture as a JPEG, at the best quality that fits. When none does, the last one stands. */
export const JPEG = `
  ObjC.import("AppKit");
  const saveJpeg = (image, path, qualities, maxBytes) => {
    const picture = $.NSBitmapImageRep.alloc.initWithCGImage(image);
    const jpeg = 3;
    for (const [i, quality] of qualities.entries()) {
      const settings = $.NSDictionary.dictionaryWithObjectForKey($(quality), $.NSImageCompressionFactor);
      const bytes = picture.representationUsingTypeProperties(jpeg, settings);
      if (bytes.length > maxBytes && i < qualities.length - 1) continue;
      if (!bytes.writeToFileAtomically($(path), false)) throw new Error("the picture could not be saved");
      return quality;
    }
  };`;
