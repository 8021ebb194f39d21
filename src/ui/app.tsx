import { useEffect } from 'react';
import { withTypedText } from '#ui/editor/controls/keys.ts';
import { HomeFrame } from '#ui/features/home/home-frame.tsx';
import { FailedPressToast } from '#ui/kit/popups/failed-press-toast.tsx';
import { HOME_PLACE, usePlace } from '#ui/places/place.ts';
import { Parts, Placed } from '#ui/places/placed.tsx';
import { useRegistered } from '#ui/places/register.ts';

export function App() {
  const place = usePlace();
  const screens = useRegistered('screens');
  const dialogs = useRegistered('dialogs');
  const screenOf = (wanted: string) => screens.find(({ id }) => id === wanted);
  const { id, view, pageClass = '', row } = screenOf(place.screen) ?? screenOf(HOME_PLACE.screen)!;
  useEffect(() => {
    document.documentElement.className = pageClass;
  }, [pageClass]);
  useEffect(() => {
    // Before the open project, which saves itself at the same event.
    const store = () => withTypedText(document.activeElement, () => {});
    window.addEventListener('close-request', store, true);
    return () => window.removeEventListener('close-request', store, true);
  }, []);

  const screen = <Placed id={id} view={view} props={{ place }} failure={row ? 'panel' : 'screen'} />;
  return (
    <>
      {row ? <HomeFrame screenId={id}>{screen}</HomeFrame> : screen}
      <Parts parts={dialogs} props={{}} failure="none" />
      <FailedPressToast />
    </>
  );
}
