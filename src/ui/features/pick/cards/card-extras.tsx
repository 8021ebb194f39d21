// What a card shows of the options for new clips: its music and its translated lines.

import { Download, Languages, Play, SkipForward, Square } from 'lucide-react';
import { useState } from 'react';
import type { ClipMusicChoice } from '#editing/music/music-choice.ts';
import { sentOf, translateLines } from '#editing/translation/translate-lines.ts';
import type { MusicTrack } from '#media/music/types.ts';
import { listening, toggleListening } from '#ui/features/sound/listening.ts';
import { musicTracks, readTrack } from '#ui/features/sound/music-store.ts';
import { translate, translationTurn } from '#ui/features/translate/translate-clip.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { OutcomeLine } from '#ui/kit/controls/form.tsx';
import { keepAnswer, readAnswers } from '#ui/kit/state/kept-answers.ts';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { CARD } from '../ko-pick.ts';
import styles from '../pick.module.css';

interface CardMusicProps extends ClipMusicChoice {
  track: MusicTrack;
  onNext: () => void;
  onPick: (trackId: string) => void;
}

export function CardMusic({ track, better, onNext, onPick }: CardMusicProps) {
  const isPlaying = useStore(listening, ({ id }) => id === track.id);
  const [fault, setFault] = useState<string | null>(null);
  const [ratio, setRatio] = useState<number | null>(null);
  const listen = () =>
    toggleListening(track.id, async () => {
      const { url } = await readTrack(track.id, true);
      setFault(url ? null : CARD.unheard);
      return url;
    });
  const fetchBetterTrack = async ({ id }: MusicTrack) => {
    setFault(null);
    setRatio(0);
    const leave = qxDesktop!.shorts.onBgmProgress(
      (progress) => progress.id === id && setRatio(progress.ratio),
    );
    const answer = await qxDesktop!.shorts.fetchBgm({ id }).catch(() => null);
    const isThere = answer?.ok && (await musicTracks.reload()).length > 0;
    leave();
    setRatio(null);
    if (isThere) onPick(id);
    else setFault(CARD.unfetched);
  };
  return (
    <>
      <div className={styles.music}>
        <IconButton
          icon={isPlaying ? <Square size={12} /> : <Play size={12} />}
          label={CARD.listen(track.label)}
          pressed={isPlaying}
          onClick={listen}
        />
        <span>{track.label}</span>
        <IconButton icon={<SkipForward size={12} />} label={CARD.nextTrack} onClick={onNext} />
      </div>
      {better && (
        <Button
          kind="quiet"
          icon={<Download size={12} />}
          busy={ratio !== null}
          onClick={() => fetchBetterTrack(better)}
        >
          {ratio === null ? CARD.better : `${runningPercent(ratio * 100)}%`}
        </Button>
      )}
      <OutcomeLine outcome={fault ? { text: fault, failed: true } : null} />
    </>
  );
}

const TRANSLATED_KEY = 'translated-cards';
/** By language and lines. */
const translatedCards = createStore(readAnswers<readonly string[]>(TRANSLATED_KEY));

/** `language`: the language that the lines can be translated into. */
export function CardLines({ lines, language }: { lines: readonly string[]; language?: string }) {
  const [state, setState] = useState<'going' | 'failed' | null>(null);
  // Without their times, since those of spoken words are improved in the background.
  const key = JSON.stringify([language, sentOf(lines)]);
  const translated = useStore(translatedCards, (all) => all[key]);
  const translateCandidateLines = async () => {
    setState('going');
    const answer = await translationTurn(() => translateLines({ lines, language: language!, translate }));
    if (answer.ok) {
      translatedCards.set({ [key]: answer.lines });
      keepAnswer(TRANSLATED_KEY, key, answer.lines);
    }
    setState(answer.ok ? null : 'failed');
  };
  return (
    <>
      <ol>
        {(translated ?? lines).map((line) => (
          <li key={line} dir="auto">
            {line}
          </li>
        ))}
      </ol>
      {language && !translated && (
        <Button
          kind="quiet"
          icon={<Languages size={14} />}
          busy={state === 'going'}
          onClick={translateCandidateLines}
        >
          {state === 'failed' ? CARD.translateAgain : CARD.translate}
        </Button>
      )}
    </>
  );
}
