/**
 * Adds up sounds that may end in any order. Once the first of them has ended, ffmpeg 9 gives the sum no times any more,
 * and a trim by seconds behind it ends too early or never. So its samples are counted anew.
 */
export const mixAll = (inputs: number) =>
  `amix=inputs=${inputs}:duration=longest:dropout_transition=0:normalize=0,asetpts=N/SR/TB`;
