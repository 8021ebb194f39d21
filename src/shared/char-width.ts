/** The usual width of a character as a share of the font size, for text that no font file can measure. */
export function estimateCharEm(character: string): number {
  if (character === ' ') return 0.19;
  if (/[\u1100-\u11ff\u3040-\u30ff\u3130-\u318f\u4e00-\u9fff\uac00-\ud7af]/.test(character)) return 0.72;
  return /[·,.]/.test(character) ? 0.24 : 0.55;
}
