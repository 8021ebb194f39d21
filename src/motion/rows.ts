/** Lists the templates for the picker. It imports no drawers, so the page can load it alone. */

import { MOTION_TEMPLATES } from './catalogue.ts';
import { DATA_ROWS } from './data/ko-rows.ts';
import { FUN_ROWS } from './fun/ko-rows.ts';
import { INFO_ROWS } from './info/ko-rows.ts';
import type { MotionRow } from './row.ts';
import { SCENE_ROWS } from './scene/ko-rows.ts';
import { SET_ROWS } from './sets/ko-rows.ts';

export const ROWS_BY_DRAWER: Readonly<Record<string, readonly MotionRow[]>> = {
  fun: FUN_ROWS,
  info: INFO_ROWS,
  scene: SCENE_ROWS,
  data: DATA_ROWS,
  sets: SET_ROWS,
};

const rowsById = new Map(Object.values(ROWS_BY_DRAWER).flatMap((rows) => rows.map((row) => [row.id, row])));

export const motionRow = (template: string): MotionRow | undefined => rowsById.get(template);

/** In the order of the catalogue. */
export const MOTION_ROWS: readonly MotionRow[] = MOTION_TEMPLATES.flatMap((id) => motionRow(id) ?? []);
