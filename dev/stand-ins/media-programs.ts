/**
 * NAME     media-programs: the ffmpeg and ffprobe that read recordings
 * PURPOSE  Each is one file, and starts in a tenth of the time that the system's needs for its 200 libraries.
 * NOTES    This ffmpeg is from 2018. What needs newer filters runs the system's, by its name.
 */
import ffmpeg from "@ffmpeg-installer/ffmpeg";
import ffprobe from "@ffprobe-installer/ffprobe";

export const FFMPEG = ffmpeg.path;
export const FFPROBE = ffprobe.path;
