/*
 * Shows a check for adding music automatically, which reads its value from the taste store and
 * writes through setAutoMusic.
 */
import { Check } from '#ui/kit/controls/form.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { MUSIC_TEXTS } from './ko-sound.ts';
import { musicTaste, setAutoMusic } from './music-store.ts';

export function AutoMusicCheck() {
  const auto = useStore(musicTaste, (taste) => taste.auto);
  return (
    <Check checked={auto} onChange={setAutoMusic}>
      {MUSIC_TEXTS.auto}
    </Check>
  );
}
