/**
 * NAME     probe-script: the script that asks the Mac's media framework about a file
 * PURPOSE  Prints one JSON object with the file's length, picture, sound, colour and camera metadata.
 * NOTES    Each detail is read by itself, so that none can break the rest.
 */
import { MEDIA_META_KEYS, QUICKTIME_PREFIX } from "#page/lib/common/movie-keys.ts";

/** The framework's name for QuickTime's own metadata. */
const MEDIA_META_PREFIX = `mdta/${QUICKTIME_PREFIX}`;

/**
 * Runs as JavaScript for Automation, with the file's path as its argument. The wanted keys are
 * written into the text as JSON when this module loads. A time's value is sent as a string, which
 * numberOf in media-probe accepts. The display size is the stored size put through the transform,
 * so its sides can be negative. The codec number is unpacked from its highest byte down:
 * 0x61766331 becomes "avc1". Picture fields are absent without a video track, and the readers turn
 * absent fields into null. QuickTime items come before the "common." ones, which matters because
 * metaOf reads a limited number of pairs.
 */
export const MEDIA_PROBE = `function run([file]) {
  ObjC.import("AVFoundation");
  ObjC.import("CoreMedia");
  const attempt = (read) => { try { return read(); } catch { return null; } };
  const plain = (value) => (value === undefined || value.isNil() ? null : ObjC.deepUnwrap(value));
  const time = (t) => [String(t.value), t.timescale, t.flags];
  const asset = $.AVURLAsset.URLAssetWithURLOptions($.NSURL.fileURLWithPath($(file)), $());
  const tracks = (type) => ObjC.unwrap(asset.tracksWithMediaType($(type)));
  const [video, audio] = [tracks("vide"), tracks("soun")];
  const answer = { duration: time(asset.duration), videoTracks: video.length, audioTracks: audio.length };

  const describe = (track) => {
    const descriptions = track.formatDescriptions;
    return descriptions.count > 0 ? descriptions.objectAtIndex(0) : null;
  };
  const [picture] = video;
  if (picture) {
    answer.fps = picture.nominalFrameRate;
    answer.frameDuration = attempt(() => time(picture.minFrameDuration));
    const { a, b, c, d } = picture.preferredTransform;
    answer.transform = [a, b, c, d];
    const { width, height } = picture.naturalSize;
    Object.assign(answer, { width, height });
    answer.display = [a * width + c * height, b * width + d * height];
    const format = describe(picture);
    const extension = (name) => attempt(() => plain($.CMFormatDescriptionGetExtension(format, $(name))));
    const code = attempt(() => $.CMFormatDescriptionGetMediaSubType(format));
    answer.codec = code && [24, 16, 8, 0].map((bits) => String.fromCharCode((code >>> bits) & 255)).join("");
    answer.color = {
      primaries: extension("CVImageBufferColorPrimaries"),
      transfer: extension("CVImageBufferTransferFunction"),
      matrix: extension("CVImageBufferYCbCrMatrix"),
      log: extension("LogTransferFunction"),
      bits: extension("BitsPerComponent"),
      alt: extension("AlternativeTransferCharacteristics"),
      full: extension("FullRangeVideo"),
    };
    answer.hdr = attempt(() => picture.hasMediaCharacteristic($("AVMediaCharacteristicContainsHDRVideo")));
  }
  const [sound] = audio;
  if (sound) {
    attempt(() => {
      const format = $.CMAudioFormatDescriptionGetStreamBasicDescription(describe(sound))[0];
      answer.audioRate = format.mSampleRate;
      answer.audioChannels = format.mChannelsPerFrame;
    });
  }
  answer.protected = attempt(() => asset.hasProtectedContent);
  answer.meta = attempt(() => {
    const wanted = ${JSON.stringify(MEDIA_META_KEYS.map((key) => MEDIA_META_PREFIX + key))};
    const found = [];
    for (const item of ObjC.unwrap(asset.metadata)) {
      const id = plain(item.identifier) ?? "";
      if (wanted.includes(id)) found.push([id.slice("mdta/".length), plain(item.value)]);
    }
    for (const item of ObjC.unwrap(asset.commonMetadata)) {
      found.push(["common." + plain(item.commonKey), plain(item.value)]);
    }
    return found;
  });
  return JSON.stringify(answer);
}`;
