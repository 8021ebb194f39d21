/** The functions for the place of the video on the frame, for all code that must agree on it. */
export * from './aspects.ts';
export * from './backgrounds.ts';
export * from './crop-framing.ts';
export * from './turn-mirror.ts';
