import { useHeldClosing } from '#ui/editor/use-leave-guard.tsx';
import { Button } from '#ui/kit/button.tsx';
import { Dialog } from '#ui/kit/popup.tsx';
import { go } from '#ui/places/place.ts';
import { QUIT } from './ko-songs.ts';

const mayQuit = () => false;

/** Mounted while a song is unkept. Making it anew takes minutes, and costs again. */
export function QuitQuestion() {
  const { asked, setAsked } = useHeldClosing(mayQuit);
  if (!asked) return null;
  const stay = () => setAsked(null);
  const toSong = () => {
    stay();
    go({ screen: 'church-songs' });
  };
  return (
    <Dialog
      title={QUIT.title}
      role="alertdialog"
      onClose={stay}
      actions={
        <>
          <Button onClick={toSong}>{QUIT.toSong}</Button>
          <Button kind="danger" onClick={asked.way}>
            {QUIT.quit}
          </Button>
        </>
      }
    >
      <p>{QUIT.text}</p>
    </Dialog>
  );
}
