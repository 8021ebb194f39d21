/*
 * Pins the exact ffmpeg text for an axis that moves, one that stays still, and a zoom with and
 * without an ease.
 */
import { expect, test } from 'vitest';
import { axisExpr, easeExprs } from './face-path.ts';

test('a path and its ease as expressions of time', () => {
  const keys = [
    { t: 10, alignX: 40, alignY: 50, vx: 0, vy: 0 },
    { t: 10.5, alignX: 45, alignY: 50, vx: 5, vy: 0 },
  ];
  // Over h = 0.5 with a rise of 5, c2 is 12.5 / 0.25 = 50, written as the share 0.5.
  expect(axisExpr(keys, 'alignX', 10)).toBe(
    '0.4+if(lt(t,0),0,if(lt(t,0.5),(t-0)*(0+(t-0)*(0.5+(t-0)*(-0.6))),0.05))+if(lt(t,0.5),0,(t-0.5)*0.05)',
  );
  expect(axisExpr(keys, 'alignY', 10)).toBe('0.5');

  const ease = { at: 0, seconds: 0.8, zoom: 1.2, cx: 0.5, cy: 0.5, baseW: 1, baseH: 1 };
  expect(easeExprs({ zoom: 1.5, keys, ease })?.zoom).toBe(
    'exp(0.182322+0.223144*(if(lt(t,0),0,if(lt(t,0.8),((t-0)/0.8)*((t-0)/0.8)*(3-2*((t-0)/0.8)),1))))',
  );
  expect(easeExprs({ zoom: 1.5, keys })).toBe(null);
});
