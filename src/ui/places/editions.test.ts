import { afterEach, expect, test } from 'vitest';
import { fixFlavor } from '#shared/edition.ts';
import { registered, registerFeatures } from './register.ts';

afterEach(() => fixFlavor('pomka'));

test.each([
  ['pomka', ['both']],
  ['church', ['both', 'church']],
])('the edition %s has only its own features', (flavor, ids) => {
  const bringing = (id: string) => ({ startUp: [{ id, order: 0, run() {} }] });
  fixFlavor(flavor);
  registerFeatures([bringing('both'), { edition: 'church', ...bringing('church') }]);
  expect(registered('startUp').map(({ id }) => id)).toEqual(ids);
});
