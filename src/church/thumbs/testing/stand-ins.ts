// Replaces the segmentation model and a photo in tests and benchmarks.
import sharp from 'sharp';
import { onnxGraph } from '#kit/models/testing/onnx-graph.ts';

/** A model with the real one's input and output. It marks everything that is more red than blue as a person. */
export const warmthModel = () =>
  onnxGraph({
    inputs: { input_image: [1, 3, 1024, 1024] },
    outputs: { output_image: [1, 1, 1024, 1024] },
    constants: { weights: { floats: [60, 0, -60], dims: [1, 3, 1, 1] } },
    nodes: [
      ['Conv', ['input_image', 'weights'], ['warmth']],
      ['Sigmoid', ['warmth'], ['output_image']],
    ],
  });

/** Place of the person in `portrait`. */
export const PORTRAIT_BOX = { x: 240, y: 70, width: 320, height: 530 };

const PERSON = `
  <path d="M240 600V430Q240 340 350 320H450Q560 340 560 430V600Z" fill="#5a3a2c"/>
  <path d="M355 318L400 470L445 318Z" fill="#fff4dc"/><path d="M390 345H410L418 430L400 470L382 430Z" fill="#b3261e"/>
  <path d="M368 270H432V318L400 348L368 318Z" fill="#d9a07c"/><ellipse cx="400" cy="190" rx="82" ry="104" fill="#eeb994"/>
  <path d="M316 190C296 30 504 30 484 190Q470 120 380 126Q330 130 316 190" fill="#3d2214"/>
  <g fill="#3d2214"><circle cx="368" cy="195" r="7"/><circle cx="432" cy="195" r="7"/></g>
  <path d="M370 240Q400 266 430 240" fill="none" stroke="#9c3a2a" stroke-width="6" stroke-linecap="round"/>
  <rect x="40" y="40" width="50" height="30" fill="#e8b020"/>`;

/** A picture of 800×600: a person in warm colours in front of a blue wall with a warm logo. */
export const portrait = (hasPerson = true) =>
  sharp(
    Buffer.from(
      `<svg xmlns="http://www.w3.org/2000/svg" width="800" height="600"><rect width="800" height="600" fill="#5f7f9c"/>${hasPerson ? PERSON : ''}</svg>`,
    ),
  )
    .png()
    .toBuffer();
