/** Where the video stands on the frame, for everybody who must agree on it. */
export * from './geometry/aspects.ts';
export * from './geometry/backgrounds.ts';
export * from './geometry/crop-framing.ts';
export * from './geometry/turn-mirror.ts';
