import { useMemo, useState } from 'react';
import { nextSpot, type SpotPlace, type WordSpot, wordSpots } from '#editing/script/dictionary-hints.ts';
import type { Clip } from '#shared/project/project-types.ts';
import { captionEdits } from '#ui/editor/controls/workspace-actions.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { SCRIPT_TEXTS } from './ko-script.ts';
import styles from './script.module.css';

interface ReplaceRowProps {
  clip: Clip;
  query: string;
  /** The lines of the row that the search has selected. */
  captionIds: readonly string[];
  onNext: (captionId: string) => void;
}

/** Replaces the search text at the selected place and moves to the next, or replaces it in all clips. */
export function ReplaceRow({ clip, query, captionIds, onNext }: ReplaceRowProps) {
  const clips = useEditor(({ project }) => project.clips);
  const [text, setText] = useState('');
  /** The last replaced place. `end`: after it, only newly replaced words follow. */
  const [last, setLast] = useState<(SpotPlace & { end: string | null }) | null>(null);
  const word = query.trim();
  const spots = useMemo(() => wordSpots(clips, word), [clips, word]);
  if (spots.length === 0) return null;

  const next = text.trim();
  const isHere = ({ captionId }: { captionId: string }) => captionIds.includes(captionId);
  const own = spots.filter(({ clipId }) => clipId === clip.id);
  const behindLast = last && isHere(last) ? last : null;
  const endOf = (left: readonly WordSpot[], id?: string) =>
    [word, next, left.find(({ captionId }) => captionId === id)?.text].join('\n');
  const isEnd = behindLast?.end === endOf(own, behindLast?.captionId);
  const here = behindLast ? own[nextSpot(editor.get().project, own, behindLast)] : own.find(isHere);
  const spot = isEnd ? undefined : here;
  const off = !next && SCRIPT_TEXTS.replaceOff;

  const replaceOne = () => {
    if (!spot || off) return;
    captionEdits.replace([spot], word, next);
    const { clipId, captionId, at } = spot;
    const behind = { clipId, captionId, at: at + next.length };
    const { project, clip: now } = editor.get();
    const left = wordSpots(now ? [now] : [], word);
    const place = nextSpot(project, left, behind);
    const written = next.split(word).length - 1;
    // After the last match the search continues from the beginning, but skips words that were just replaced.
    const goesOn = written === 0 || place >= own.indexOf(spot) + written;
    setLast({ ...behind, end: goesOn ? null : endOf(left, captionId) });
    if (goesOn && left[place]) onNext(left[place].captionId);
  };
  return (
    <div className={styles.replace}>
      <TextField
        label={SCRIPT_TEXTS.replace}
        placeholder={SCRIPT_TEXTS.replace}
        value={text}
        onChange={setText}
        onKeyDown={(event) => {
          if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
          event.preventDefault();
          replaceOne();
        }}
      />
      <Button off={off || (!spot && SCRIPT_TEXTS.notHere)} onClick={replaceOne}>
        {SCRIPT_TEXTS.replaceOne}
      </Button>
      <Button
        off={off}
        title={SCRIPT_TEXTS.replaceAllTip}
        onClick={() => captionEdits.replace(spots, word, next)}
      >
        {SCRIPT_TEXTS.replaceAll(spots.length)}
      </Button>
    </div>
  );
}
