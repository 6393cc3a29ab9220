/**
 * NAME     icons: the icons of the simulated apps
 * PURPOSE  Provides controls without labels. Each icon is 16 points square.
 * SCOPE    icon
 */
const paths = {
  back: "M10 3.5L5.500 8l4.500 4.500",
  forward: "M6 3.5L10.500 8 6 12.500",
  down: "M4.500 6.500L8 10l3.500-3.500",
  reload: "M12.800 8a4.800 4.800 0 1 1-1.500-3.500M12.800 2.600v2.600h-2.600",
  plus: "M8 3.500v9M3.500 8h9",
  search: "M7 2.800a4.200 4.200 0 1 0 0 8.400 4.200 4.200 0 0 0 0-8.400M10.100 10.100l3.200 3.200",
  share: "M8 10V2.500M5.200 5.200L8 2.500l2.800 2.700M3.500 8.500v4.500h9V8.500",
  lock: "M4.500 7.500h7v5.500h-7zM6 7.500V5.300a2 2 0 0 1 4 0v2.200",
  tick: "M4 8.300l2.700 2.700L12 5.300",
  sound:
    "M3 6.300v3.400h2.200L8.300 12V4L5.200 6.300zM10.500 6a3 3 0 0 1 0 4M12.300 4.300a5.300 5.300 0 0 1 0 7.400",
  net: "M2.200 6.400a8.300 8.300 0 0 1 11.600 0M4.300 8.600a5.300 5.300 0 0 1 7.400 0M6.500 10.800a2.200 2.200 0 0 1 3 0",
  close: "M4.500 4.500l7 7M11.500 4.500l-7 7",
  minimise: "M4 8.500h8",
  zoom: "M4.500 4.500h7v7h-7z",
  start: "M3 3h4.500v4.500H3zM8.500 3H13v4.500H8.500zM3 8.500h4.500V13H3zM8.500 8.500H13V13H8.500z",
} as const;
/**
 * The names are the keys of `paths`, so a new icon needs only an entry there, and a name without a
 * path fails to compile.
 */
export type IconName = keyof typeof paths;

/**
 * Returns a bare `path`, without an `svg` around it, and its coordinates assume the 16-point box
 * that `paintIcon` supplies. Shapes are stroked and not filled. `ink` goes into the markup
 * unchanged, so it must already be a colour and not a tone name.
 */
export function icon(name: IconName, ink: string): string {
  return `<path d="${paths[name]}" fill="none" stroke="${ink}" stroke-width="1.6" stroke-linecap="round" stroke-linejoin="round"/>`;
}
