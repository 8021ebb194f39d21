/**
 * Adds sounds that may end in any order. Once the first has ended, ffmpeg 9 outputs the sum without timestamps, and a
 * later trim by seconds would end too early or never. So new timestamps are computed from the samples.
 */
export const mixAll = (inputs: number) =>
  `amix=inputs=${inputs}:duration=longest:dropout_transition=0:normalize=0,asetpts=N/SR/TB`;
