import { useEffect, useState } from 'react';
import { userTrackId } from '#media/library/path-finder.ts';
import { asRecord } from '#shared/record.ts';

/** Plays one file of the user's music at a time, for as long as its screen is shown. A second press stops it. */
export function useUserTrackPreview(): { playing: string | null; play(file: string): void } {
  const [playing, setPlaying] = useState<string | null>(null);
  useEffect(() => {
    if (playing === null) return;
    const player = new Audio();
    let isWanted = true;
    const end = () => isWanted && setPlaying(null);
    player.onended = end;
    const start = async () => {
      const answer = asRecord(await qxDesktop?.shorts.readBgm({ id: userTrackId(playing), preview: true }));
      if (!isWanted || typeof answer?.audioBase64 !== 'string' || !answer.audioBase64) return end();
      const bytes = Uint8Array.from(atob(answer.audioBase64), (letter) => letter.charCodeAt(0));
      player.src = URL.createObjectURL(new Blob([bytes], { type: String(answer.mime ?? 'audio/mpeg') }));
      await player.play();
    };
    start().catch(end);
    return () => {
      isWanted = false;
      player.pause();
      if (player.src) URL.revokeObjectURL(player.src);
    };
  }, [playing]);
  return { playing, play: (file) => setPlaying((now) => (now === file ? null : file)) };
}
