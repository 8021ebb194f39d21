/** Small helpers for drawing flat shapes. `pen` is the 2D context of a canvas. */

export const clamp = (value, from = 0, to = 1) => Math.min(to, Math.max(from, value));
export const mix = (from, to, share) => from + (to - from) * share;
/** Returns 0 before `from`, 1 after `to`, and a smooth transition between them. */
export function ease(time, from, to) {
  const x = clamp((time - from) / (to - from));
  return x * x * (3 - 2 * x);
}

/** Draws with the coordinates moved, turned and scaled. */
export function at(pen, { x = 0, y = 0, scale = 1, turn = 0, alpha = 1 }, draw) {
  pen.save();
  pen.translate(x, y);
  pen.rotate(turn);
  pen.scale(scale, scale);
  pen.globalAlpha *= alpha;
  draw();
  pen.restore();
}

/** Fills an outline in SVG path syntax. */
export function fill(pen, outline, colour) {
  pen.fillStyle = colour;
  pen.fill(new Path2D(outline));
}

export function line(pen, outline, colour, width) {
  pen.strokeStyle = colour;
  pen.lineWidth = width;
  pen.lineCap = 'round';
  pen.lineJoin = 'round';
  pen.stroke(new Path2D(outline));
}

export function oval(pen, x, y, width, height, colour) {
  pen.fillStyle = colour;
  pen.beginPath();
  pen.ellipse(x, y, width, height, 0, 0, 2 * Math.PI);
  pen.fill();
}

export function box(pen, x, y, width, height, radius, colour) {
  pen.fillStyle = colour;
  pen.beginPath();
  pen.roundRect(x, y, width, height, radius);
  pen.fill();
}

/** Returns a linear gradient between two points. Stops are written as `[[0, '#fff'], [1, '#000']]`. */
export function shade(pen, [x0, y0, x1, y1], stops) {
  const gradient = pen.createLinearGradient(x0, y0, x1, y1);
  for (const [place, colour] of stops) gradient.addColorStop(place, colour);
  return gradient;
}

export function glow(pen, x, y, radius, colour) {
  const gradient = pen.createRadialGradient(x, y, 0, x, y, radius);
  gradient.addColorStop(0, colour);
  gradient.addColorStop(1, `${colour.slice(0, 7)}00`);
  pen.fillStyle = gradient;
  pen.fillRect(x - radius, y - radius, 2 * radius, 2 * radius);
}

function setFont(pen, size) {
  pen.font = `700 ${size}px Pretendard`;
  pen.letterSpacing = `${-0.02 * size}px`;
}

export function text(pen, words, x, y, { size, colour, align = 'left' }) {
  setFont(pen, size);
  pen.textAlign = align;
  pen.textBaseline = 'middle';
  pen.fillStyle = colour;
  pen.fillText(words, x, y);
}

export function widthOf(pen, words, { size }) {
  setFont(pen, size);
  return pen.measureText(words).width;
}
