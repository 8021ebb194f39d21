/** Where the video stands on the frame, for everybody who must agree on it. */
export * from './aspects.ts';
export * from './backgrounds.ts';
export * from './crop-framing.ts';
export * from './turn-mirror.ts';
