// Helpers for writing SVG.

export const times = (count, make) => Array.from({ length: count }, (_, index) => make(index)).join('');

/** Each stop is [offset, colour, opacity]. */
const stops = (list) =>
  list
    .map(
      ([offset, colour, opacity = 1]) =>
        `<stop offset="${offset}" stop-color="${colour}" stop-opacity="${opacity}"/>`,
    )
    .join('');

export const across = (id, ...list) => `<linearGradient id="${id}">${stops(list)}</linearGradient>`;
/**
 * A linear gradient runs from left to right unless told otherwise, so `x2` has to be cleared as
 * well as `y2` set.
 */
export const down = (id, ...list) =>
  `<linearGradient id="${id}" x2="0" y2="1">${stops(list)}</linearGradient>`;
export const radial = (id, ...list) => `<radialGradient id="${id}">${stops(list)}</radialGradient>`;

/** A light that fades out without a visible edge. */
export const glow = (id, colour, strength) =>
  radial(
    id,
    ...Array.from({ length: 13 }, (_, step) => [step / 12, colour, strength * (1 - step / 12) ** 2.4]),
  );

/**
 * The area is three times as wide and high as the shape, since a blur would otherwise be cut off
 * in a straight line near the shape's edges.
 */
export const blur = (id, radius) =>
  `<filter id="${id}" x="-100%" y="-100%" width="300%" height="300%"><feGaussianBlur stdDeviation="${radius}"/></filter>`;

/** Varies the brightness of a shape with noise. Each layer is [frequency, strength]. */
export function mottled(id, ...layers) {
  // Each layer turns noise into grey and adds `strength * (noise - 0.5)` to the result of the
  // layer before, so the average brightness stays about the same. With strength 0.12, noise of
  // 0.75 adds 0.03. The seeds differ so that layers don't repeat each other's pattern.
  const steps = layers.map(
    ([frequency, strength], index) => `
      <feTurbulence type="fractalNoise" baseFrequency="${frequency}" numOctaves="4" seed="${index + 3}"/>
      <feColorMatrix values="1 0 0 0 0  1 0 0 0 0  1 0 0 0 0  0 0 0 0 1"/>
      <feComposite in2="${index === 0 ? 'solid' : `step${index - 1}`}" operator="arithmetic"
        k2="${strength}" k3="1" k4="${-strength / 2}"/>
      <feColorMatrix values="1 0 0 0 0  0 1 0 0 0  0 0 1 0 0  0 0 0 0 1" result="step${index}"/>`,
  );
  // The picture is made opaque first, so that the sums work on plain colours. The last step cuts
  // it back to the outline of the shape.
  return `<filter id="${id}" x="0" y="0" width="1" height="1" color-interpolation-filters="sRGB">
    <feColorMatrix values="1 0 0 0 0  0 1 0 0 0  0 0 1 0 0  0 0 0 0 1" result="solid"/>${steps.join('')}
    <feComposite in2="SourceAlpha" operator="in"/></filter>`;
}
