// Whether a setting that a clip and its cuts both have is changed for the whole clip or for one cut.
import type { Clip } from '#shared/project/project-types.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';

export type CutSetting = 'framing' | 'layout' | 'person';

/** The settings for which the user has chosen "only this cut". That holds for every cut until the user changes it. */
export const onlyThisCut = createStore<Record<CutSetting, boolean>>({
  framing: false,
  layout: false,
  person: false,
});

/** `hasOwn`: the cut has its own value and ignores the clip's. */
export const changesCut = ({ segments }: Clip, setting: CutSetting, hasOwn: boolean) =>
  hasOwn || (segments.length > 1 && onlyThisCut.get()[setting]);

export function useChangesCut(clip: Clip, setting: CutSetting, hasOwn: boolean): boolean {
  useStore(onlyThisCut, (chosen) => chosen[setting]);
  return changesCut(clip, setting, hasOwn);
}
