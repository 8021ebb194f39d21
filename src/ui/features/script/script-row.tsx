/*
 * Draws one line of the script with its time, its spoken and omitted words, the pauses between
 * them and the tools of the row. The row splits its parts into captions and omitted words, and
 * each caption is either a list of tokens or, while it is open in the script store, a text field.
 * Presses go to the edit functions, and the changed project comes back as new props. Rows and
 * captions are memoised and select small values from the stores, so that playback and selection
 * render little.
 */
import { Eye, EyeOff, RotateCcw } from 'lucide-react';
import { Fragment, memo, type ReactNode, useState } from 'react';
import type { PauseBand } from '#editing/cuts/pause-batch.ts';
import { pauseKeyAfter, pauseKeyBefore } from '#editing/script/script-cuts.ts';
import type { Transcript } from '#shared/project/project-types.ts';
import { clockText } from '#shared/time-text.ts';
import { pauses, usePauses } from '#ui/editor/controls/workspace-actions.ts';
import { LineField } from '#ui/editor/lines/line-field.tsx';
import { script, usePickedIn } from '#ui/editor/lines/script-store.ts';
import { heard } from '#ui/features/timeline/timeline-store.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { SCRIPT_TEXTS } from './ko-script.ts';
import { ScriptPausePill } from './pause-pill.tsx';
import styles from './script.module.css';
import { bringPartBack, pauseLock, shortenPause, toggleRow } from './script-edits.ts';
import { findWords } from './script-find.ts';
import { type OutPart, type SaidPart, type ScriptLine, tokensOf } from './script-rows.ts';

interface ScriptRowProps {
  clipId: string;
  row: ScriptLine;
  transcript: Transcript | undefined;
  /** The pauses by their keys. */
  bands: ReadonlyMap<string, PauseBand>;
  query: string;
  /** Called after a line was edited, with the direction in which the user continues, if any. */
  onEdited: (captionId: string, next?: 1 | -1) => void;
}

export const ScriptRowView = memo(function ScriptRowView(props: ScriptRowProps) {
  // Everything except the row is passed on to the captions. Passing the row too would defeat their
  // memo, because a trim changes it.
  const { row, ...shared } = props;
  const [isOver, setOver] = useState(false);
  const said = row.parts.filter((part) => part.kind === 'said');
  // The selector gives a boolean, so the row renders when the spoken caption enters or leaves it,
  // not for every word.
  const isHeard = useStore(heard, ({ captionId }) =>
    said.some((part) => part.caption.captionId === captionId),
  );
  // The length check is needed because every is true for an empty list. A row that holds only
  // omitted words would otherwise count as hidden.
  const isHidden = said.length > 0 && said.every(({ caption }) => caption.hidden || caption.excluded);
  return (
    <div
      className={classes(styles.row, isHeard && styles.now, isHidden && styles.hidden)}
      onPointerEnter={() => setOver(true)}
      onPointerLeave={() => setOver(false)}
    >
      <time>{row.at !== null && clockText(row.at)}</time>
      <p>
        {row.parts.map((part) =>
          part.kind === 'said' ? (
            <Said
              key={part.caption.captionId}
              {...shared}
              caption={part.caption}
              first={part.first}
              count={part.count}
            />
          ) : (
            <Out key={`out-${part.words.from}`} part={part} query={props.query} />
          ),
        )}
      </p>
      {(isOver || isHeard || isHidden) && <RowTools row={row} said={said} isHidden={isHidden} />}
    </div>
  );
});

interface RowToolsProps {
  row: ScriptLine;
  said: readonly SaidPart[];
  isHidden: boolean;
}

function RowTools({ row, said, isHidden }: RowToolsProps) {
  // Without a caption there is nothing to hide, so the row's first part consists of omitted words
  // and the button brings those back.
  if (said.length === 0) {
    return (
      <span className={styles.rowTools}>
        <IconButton
          icon={<RotateCcw size={14} />}
          label={SCRIPT_TEXTS.bringBack}
          onClick={() => bringPartBack(row.parts[0] as OutPart)}
        />
      </span>
    );
  }
  return (
    <span className={styles.rowTools}>
      <IconButton
        icon={isHidden ? <EyeOff size={15} /> : <Eye size={15} />}
        label={SCRIPT_TEXTS[isHidden ? 'show' : 'hide']}
        pressed={isHidden}
        onClick={() => toggleRow(said)}
      />
    </span>
  );
}

/**
 * The fields of the part are passed one by one, so the memo compares them and not the part object
 * around them.
 */
type SaidProps = Omit<ScriptRowProps, 'row'> & Pick<SaidPart, 'caption' | 'first' | 'count'>;

/** Memoised, because a trim changes the time of every later row but not its words. */
const Said = memo(function Said(props: SaidProps) {
  const { clipId, caption, first, count, transcript, bands, query, onEdited } = props;
  const { captionId } = caption;
  const picked = usePickedIn(first, count);
  // Other captions get null before and after, so opening a line renders only the captions
  // concerned.
  const edit = useStore(script, ({ edit }) => (edit?.captionId === captionId ? edit : null));
  // This return must stay below both hooks, because React needs the same hooks in every render.
  // What follows it are plain calls.
  if (edit) {
    const close = (next?: 1 | -1) => onEdited(captionId, next);
    return <LineField clipId={clipId} caption={caption} marked={edit.marked} onClose={close} />;
  }
  const tokens = tokensOf(props, transcript);
  // The hits are places within this caption, starting at 0, while data-token counts through the
  // whole script. With first 12, hit 2 marks token 14. A match can span several tokens, but not
  // two captions.
  const hits = findWords(
    tokens.map(({ text }) => text),
    query,
  );
  return tokens.map(({ text, words }, place) => {
    const token = first + place;
    // Tokens of a corrected text may have no transcript words. They then have no place in the
    // sound to look up a pause for.
    const [before, after] = words
      ? [bands.get(pauseKeyBefore(words.from)), bands.get(pauseKeyAfter(words.to))]
      : [];
    // Both ends belong to the selection. For tokens 5 to 7, all three are picked and 5 and 6 are
    // also joined to the token after them.
    const isPicked = picked !== null && token >= picked.from && token <= picked.to;
    return (
      <Fragment key={token}>
        {before && <Pause band={before} />}
        <span
          data-token={token}
          className={classes(
            isPicked && styles.picked,
            isPicked && token < picked.to && styles.joined,
            hits.has(place) && styles.hit,
          )}
        >
          {text}
        </span>{' '}
        {after && <Pause band={after} />}
      </Fragment>
    );
  });
});

function Pause({ band }: { band: PauseBand }) {
  // Selecting only this pause's own state keeps the other pauses from rendering when one is
  // switched.
  const off = usePauses((state) => state.off.has(band.key));
  return (
    <ScriptPausePill
      band={band}
      seconds={band.pauseSeconds}
      off={off}
      lockOf={pauseLock}
      onToggle={pauses.toggle}
      onShorten={shortenPause}
    />
  );
}

/** Words that the clip leaves out. Pressing them adds them again. */
function Out({ part, query }: { part: OutPart; query: string }): ReactNode {
  // A span has no key handling of its own, so Enter is handled here next to the click.
  return (
    <>
      {/* biome-ignore lint/a11y/useSemanticElements: a button would not break with the line it stands in */}
      <span
        role="button"
        tabIndex={0}
        className={classes(styles.out, findWords([part.text], query).size > 0 && styles.hit)}
        title={SCRIPT_TEXTS.pressToBringBack}
        onClick={() => bringPartBack(part)}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return;
          // Enter would otherwise bubble up to the script, where scriptKey takes it as opening the
          // current line.
          event.stopPropagation();
          bringPartBack(part);
        }}
      >
        {part.text}
      </span>{' '}
    </>
  );
}
