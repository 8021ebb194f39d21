/** What stands behind the people: a wall in the light of a window, and shelves. */
import { box, fill, glow, line, oval, shade } from './pen.mjs';

/**
 * Must match the canvas size in `main.mjs`, as wall and table fill up to these edges.
 */
const WIDTH = 1920;
const HEIGHT = 1080;

export function drawWall(pen, { light, base, dark }) {
  pen.fillStyle = shade(
    pen,
    [0, 0, WIDTH, HEIGHT],
    [
      [0, light],
      [0.45, base],
      [1, dark],
    ],
  );
  pen.fillRect(0, 0, WIDTH, HEIGHT);
}

export function drawWindow(pen, x, y, width, height, pane) {
  // `pane` has to be written as `#rrggbb`: two digits for the alpha are added here, and `glow`
  // keeps just the first seven characters for its transparent edge.
  glow(pen, x + width / 2, y + height / 2, width * 1.9, `${pane}66`);
  const [w, h] = [(width - 14) / 2, (height - 28) / 3];
  for (let row = 0; row < 3; row++) {
    for (let column = 0; column < 2; column++) {
      box(pen, x + column * (w + 14), y + row * (h + 14), w, h, 6, pane);
    }
  }
}

const BOOKS = ['#e8765a', '#f2c879', '#5f8f8b', '#f7efe2', '#3f5f7a', '#d9a05f', '#8a5a6a'];

/** Draws a shelf of books. `plan` lists their heights, and 0 leaves a gap. */
export function drawShelf(pen, x, y, width, wood, plan) {
  box(pen, x, y, width, 16, 5, wood);
  let left = x + 26;
  for (const [index, height] of plan.entries()) {
    // Thickness runs through 22, 29 and 36, and a gap is as wide as a book would be. The plan must
    // fit into `width`: twelve entries take about 410.
    const thick = 22 + ((index * 7) % 3) * 7;
    if (height > 0) {
      // Steps of 3 through seven colours use each one once before any repeats, and the plan's
      // length picks the first.
      box(pen, left, y - height, thick, height, 4, BOOKS[(index * 3 + plan.length) % BOOKS.length]);
      box(pen, left, y - height + 14, thick, 7, 0, 'rgba(255,255,255,0.35)');
    }
    left += thick + 3;
  }
}

export function drawPlant(pen, x, y, leaf, pot) {
  for (const [turn, length] of [
    [-0.75, 92],
    [0.75, 92],
    [-0.3, 124],
    [0.35, 118],
  ]) {
    const [dx, dy] = [Math.sin(turn) * length, -Math.cos(turn) * length];
    fill(
      pen,
      `M${x} ${y - 44}Q${x + dx * 0.1 - 34} ${y - 44 + dy * 0.6} ${x + dx} ${y - 44 + dy}Q${x + dx * 0.9 + 26} ${y - 44 + dy * 0.4} ${x} ${y - 44}Z`,
      leaf,
    );
  }
  // Comes after the leaves to hide their roots, which lie 8 below the rim.
  fill(pen, `M${x - 36} ${y - 52}H${x + 36}L${x + 27} ${y}H${x - 27}Z`, pot);
}

export function drawLamp(pen, x, length, colour, isOn = true) {
  line(pen, `M${x} 0V${length}`, '#2a2a30', 5);
  if (isOn) glow(pen, x, length + 60, 330, '#ffe6b070');
  fill(pen, `M${x - 26} ${length}H${x + 26}L${x + 84} ${length + 74}H${x - 84}Z`, colour);
  oval(pen, x, length + 75, 40, 9, '#fff3d2');
}

/**
 * Covers what was drawn below `y`, so people come before it and things on the table after it.
 */
export function drawTable(pen, y, { light, dark }) {
  pen.fillStyle = shade(
    pen,
    [0, y, 0, HEIGHT],
    [
      [0, light],
      [1, dark],
    ],
  );
  pen.fillRect(0, y, WIDTH, HEIGHT - y);
  box(pen, 0, y, WIDTH, 7, 0, 'rgba(255,255,255,0.28)');
}
