/** Runs in a page: draws any moment of a sample on the canvas. */
import { INFO } from './info.mjs';
import { clamp } from './pen.mjs';
import { poseOf } from './pose.mjs';
import { REVIEW } from './review.mjs';
import { TALK } from './talk.mjs';

const FILMS = { 'ko-review': REVIEW, 'ko-info': INFO, 'ko-talk': TALK };
const WIDTH = 1920;
const HEIGHT = 1080;
const pen = document.querySelector('canvas').getContext('2d');
const rooms = new Map();

/** Returns the background of a film. It doesn't move, so it is drawn only once for each amount of blur. */
function roomOf(film, blur) {
  const key = `${Object.values(FILMS).indexOf(film)} ${blur}`;
  if (!rooms.has(key)) {
    const [sharp, room] = [0, 1].map(() => new OffscreenCanvas(WIDTH, HEIGHT));
    film.drawRoom(sharp.getContext('2d'));
    const soft = room.getContext('2d');
    soft.filter = blur > 0 ? `blur(${blur}px)` : 'none';
    // Draws the picture slightly enlarged, since blurring fades its edges.
    soft.drawImage(sharp, -2 * blur, -1.2 * blur, WIDTH + 4 * blur, HEIGHT + 2.4 * blur);
    addGrain(soft);
    rooms.set(key, room);
  }
  return rooms.get(key);
}

/** Adds noise, since soft gradients would show steps in a small video file. */
function addGrain(soft) {
  const image = soft.getImageData(0, 0, WIDTH, HEIGHT);
  let seed = 1;
  for (let index = 0; index < image.data.length; index += 4) {
    seed = (seed * 48271) % 2147483647;
    const grain = (seed / 2147483647 - 0.5) * 3.4;
    for (let channel = 0; channel < 3; channel++) image.data[index + channel] += grain;
  }
  soft.putImageData(image, 0, 0);
}

/** Returns the shot at a moment, its start and end, and the lines that are spoken in it. */
function shotAt(lines, seconds, time) {
  const cuts = lines.filter(({ shot }) => shot);
  const index = Math.max(
    0,
    cuts.findLastIndex((line) => line.start - 0.15 <= time),
  );
  const from = index === 0 ? 0 : cuts[index].start - 0.15;
  const to = (cuts[index + 1]?.start ?? seconds + 0.15) - 0.15;
  return {
    name: cuts[index].shot,
    from,
    to,
    starts: lines.map(({ start }) => start).filter((start) => start >= from && start < to),
  };
}

globalThis.drawMoment = ({ id, lines, seconds }, time) => {
  const film = FILMS[id];
  const { name, from, to, starts } = shotAt(lines, seconds, time);
  const { view: [x, y, zoom] = [960, 540, 1], blur = 0, draw } = film.shots[name];
  // Zooms in slowly, so that no shot stands still.
  const scale = zoom * (1 + 0.045 * clamp((time - from) / Math.max(4, to - from)));
  const left = clamp(x - WIDTH / 2 / scale, 0, WIDTH - WIDTH / scale);
  const top = clamp(y - HEIGHT / 2 / scale, 0, HEIGHT - HEIGHT / scale);
  pen.setTransform(scale, 0, 0, scale, -left * scale, -top * scale);
  pen.imageSmoothingQuality = 'high';
  pen.drawImage(roomOf(film, blur), 0, 0);
  const pose = (who, how) => poseOf(lines, who, time, how);
  draw(pen, { time, starts, lines, pose });
};
