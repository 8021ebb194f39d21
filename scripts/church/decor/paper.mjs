// Draws paper with clouds of pulp, fine grain, fibres and a few specks. It has almost no colour, since the stage blends
// it with the palette's paper colour: light paper is multiplied with it, and of dark paper only the brightness is used.
import { mottled, times } from './svg.mjs';

const PAPERS = {
  'paper-cream': { ground: '#F7F5F0', strength: 1, dark: '#8A7654', light: '#FFFFFF', fibre: 0.3 },
  'paper-dark': { ground: '#242322', strength: 0.8, dark: '#000000', light: '#8C8880', fibre: 0.24 },
};

export function paper(kind, { width, height }, random) {
  const { ground, strength, dark, light, fibre } = PAPERS[kind];
  const place = () => `${random() * width} ${random() * height}`;
  const fibres = times(2600, (index) => {
    const length = 8 + 46 * random() ** 2.5;
    const bend = () => (random() - 0.5) * length * 0.7;
    return `<path transform="translate(${place()}) rotate(${360 * random()})" fill="none" stroke-linecap="round"
      d="M0 0C${length / 3} ${bend()} ${length / 1.5} ${bend()} ${length} 0" stroke="${index % 2 ? dark : light}"
      stroke-width="${0.6 + 0.8 * random()}" opacity="${fibre * (0.25 + random())}"/>`;
  });
  const specks = times(
    220,
    () =>
      `<circle transform="translate(${place()})" r="${0.5 + 1.5 * random() ** 3}" fill="${dark}" opacity="${0.5 * random()}"/>`,
  );
  const pulp = mottled('pulp', [0.004, 0.05 * strength], [0.045, 0.075 * strength], [0.38, 0.17 * strength]);
  return `${pulp}<rect width="${width}" height="${height}" fill="${ground}" filter="url(#pulp)"/>${fibres}${specks}`;
}
