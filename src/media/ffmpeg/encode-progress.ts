/** Returns the seconds encoded so far from a piece of ffmpeg's `-progress` output. Both keys hold microseconds. */
export function parseProgress(text: string): number | null {
  const microseconds = [...text.matchAll(/^\s*out_time_[um]s=(\d+)\s*$/gm)].at(-1)?.[1];
  return microseconds === undefined ? null : Number(microseconds) / 1e6;
}
