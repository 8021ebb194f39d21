// Whether proposals for a new video may be requested automatically. The user's consent is still required.
import { readKept, writeKept } from '#ui/kit/state/page-storage.ts';

const KEY = 'auto-recommend';

export const isAutoRecommendOn = () => readKept(KEY) !== false;
export const setAutoRecommend = (on: boolean) => writeKept(KEY, on);

/** Videos imported for a long cut start there and get no automatic proposals. */
export const isLongProject = (projectId: string) => readKept(`long-path:${projectId}`) === true;
export const markLongProject = (projectId: string) => writeKept(`long-path:${projectId}`, true);
