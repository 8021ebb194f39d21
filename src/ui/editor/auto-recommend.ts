// Whether a new video's first recommendation may start by itself. It still passes the consent gate.
import { readKept, writeKept } from '#ui/kit/page-storage.ts';

const KEY = 'auto-recommend';

export const isAutoRecommendOn = () => readKept(KEY) !== false;
export const setAutoRecommend = (on: boolean) => writeKept(KEY, on);
