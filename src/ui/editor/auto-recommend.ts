// Whether a new video's first recommendation may start by itself. It still passes the consent gate.
import { readKept, writeKept } from '#ui/kit/page-storage.ts';

const KEY = 'auto-recommend';

export const isAutoRecommendOn = () => readKept(KEY) !== false;
export const setAutoRecommend = (on: boolean) => writeKept(KEY, on);

/** A video that came in for a long cut begins there, and gets no proposals by itself. */
export const isLongProject = (projectId: string) => readKept(`long-path:${projectId}`) === true;
export const markLongProject = (projectId: string) => writeKept(`long-path:${projectId}`, true);
