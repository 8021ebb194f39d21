/** Runs in a page. Draws a picture of the church edition, and returns it as a PNG in Base64. */
import { BACKDROPS } from './backdrops.mjs';
import { MARKS } from './marks.mjs';
import { drawSermon } from './pulpit.mjs';

const PICTURES = { ...BACKDROPS, ...MARKS, sermon: drawSermon };

globalThis.drawPicture = (id, width, height, time) => {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  PICTURES[id](canvas.getContext('2d'), time);
  return canvas.toDataURL().split(',')[1];
};
