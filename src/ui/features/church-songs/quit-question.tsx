import { useHeldClosing } from '#ui/editor/project/use-leave-guard.tsx';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { go } from '#ui/places/place.ts';
import { QUIT } from './ko-songs.ts';

const mayQuit = () => false;

/** Asks before quitting while a song isn't saved. Making it again takes minutes and costs again. */
export function QuitQuestion() {
  const { asked, stay } = useHeldClosing(mayQuit);
  if (!asked) return null;
  const toSong = () => {
    stay();
    go({ screen: 'church-songs' });
  };
  return (
    <RiskDialog
      title={QUIT.title}
      text={QUIT.text}
      safe={QUIT.toSong}
      onSafe={toSong}
      risk={QUIT.quit}
      onRisk={asked.way}
      onClose={stay}
    />
  );
}
