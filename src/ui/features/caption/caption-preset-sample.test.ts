import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { SAMPLES } from './caption-preset-sample.tsx';

test('the style sheet has what the sample of each animation names', () => {
  const css = readFileSync(new URL('./caption-preset-sample.module.css', import.meta.url), 'utf8');
  for (const [animation, { rest, keyframes }] of Object.entries(SAMPLES)) {
    if (rest) expect(css, animation).toContain(`.sample[data-rest="${rest}"]`);
    if (keyframes) expect(css, animation).toContain(`@keyframes ${keyframes} {`);
  }
});
