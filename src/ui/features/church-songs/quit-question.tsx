import type { CloseReason } from '#platform/types.ts';
import { useHeldClosing } from '#ui/editor/project/use-leave-guard.tsx';
import { RiskDialog } from '#ui/kit/popups/popup.tsx';
import { go } from '#ui/places/place.ts';
import { QUIT } from './ko-songs.ts';

const mayQuit = (reason: CloseReason) => reason === 'by-system';

/** Asks before quitting while a song isn't saved. The server keeps it only for a day. */
export function QuitQuestion() {
  const { asked, stay } = useHeldClosing(mayQuit);
  if (!asked) return null;
  const toSong = () => {
    stay();
    go({ screen: 'church-songs' });
  };
  const { title, quit } = asked.reason === 'reload' ? QUIT.reload : QUIT.close;
  return (
    <RiskDialog
      title={title}
      text={QUIT.text}
      safe={QUIT.toSong}
      onSafe={toSong}
      risk={quit}
      onRisk={asked.way}
      onClose={stay}
    />
  );
}
