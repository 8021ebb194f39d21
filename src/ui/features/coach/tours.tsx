import { useEffect } from 'react';
import { useEditor } from '#ui/editor/project/editor-store.ts';
import { useIsPopupOpen } from '#ui/kit/popups/popup-keys.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { tabFor } from '#ui/places/register.ts';
import { Balloon } from './balloon.tsx';
import { coach } from './coach.ts';

export function Tours() {
  const tab = useEditor((state) => state.tab);
  const { record, tour } = useStore(coach, (state) => state);
  const isPopupOpen = useIsPopupOpen();
  useEffect(() => void coach.read(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: leaving the tab ends its tour
  useEffect(() => () => coach.onCoachStep('moved'), [tab]);
  useEffect(() => {
    if (record && !isPopupOpen) coach.offer(tab, tabFor(tab)?.tour ?? []);
  }, [tab, record, isPopupOpen]);
  return tour && !isPopupOpen && <Balloon key={`${tour.panel}:${tour.index}`} tour={tour} />;
}
