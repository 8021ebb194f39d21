/*
 * Shows the log of typed requests with the result of each one: progress, what was done, questions
 * to answer, and what was missed. The turns come from the `sayTurns` store, while the undo state
 * of a turn is worked out from the editor's history at each render. Buttons act on the editor or
 * pass a choice to `runPlannedCard`, and nothing is written to the store here. `write` comes from
 * the parent and puts the user back in the text box.
 */
import { Check, Info, Undo2 } from 'lucide-react';
import { useLayoutEffect, useRef } from 'react';
import { actions } from '#ui/editor/controls/workspace-actions.ts';
import { editor, useEditor } from '#ui/editor/project/editor-store.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { tabFor } from '#ui/places/register.ts';
import { SAY_TEXTS } from './ko-say.ts';
import styles from './say.module.css';
import { type SayTurn, sayTurns } from './say-turns.ts';
import { fitsOpenClip, runPlannedCard } from './typed-requests.ts';

interface Writing {
  /** Returns the focus to the text box, optionally with a new text. */
  write(text?: string): void;
}

export function TurnList({ write }: Writing) {
  const turns = useStore(sayTurns, (state) => state.turns);
  const list = useRef<HTMLDivElement>(null);
  // A layout effect runs after the new turn is in the DOM but before the browser paints, so
  // `scrollHeight` already includes it and the list doesn't visibly jump. The examples shown for
  // an empty log aren't scrolled.
  useLayoutEffect(() => {
    if (turns.length > 0) list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [turns]);
  return (
    <div ref={list} className={styles.turns} role="log" aria-label={SAY_TEXTS.turns}>
      {turns.map((turn) => (
        <Turn key={turn.id} turn={turn} write={write} />
      ))}
      {turns.length === 0 && (
        <div className={styles.turn}>
          <p className={styles.quiet}>{SAY_TEXTS.tryThese}</p>
          <div className={styles.buttons}>
            {SAY_TEXTS.examples.map((example) => (
              <Button key={example} onClick={() => write(example)}>
                {example}
              </Button>
            ))}
          </div>
        </div>
      )}
    </div>
  );
}

/**
 * Takes the palette ids that `sayMissLines` puts in `go`: `tab:layout` opens the tab `layout`, and
 * `control:splitCut` runs the action `splitCut`. Only the text between the first and second colon
 * is used as the target.
 */
function goTo(rowId: string) {
  const [kind, target] = rowId.split(':') as [string, string];
  if (kind === 'tab') editor.openTab(target);
  else actions.run(target);
}

function Turn({ turn, write }: Writing & { turn: SayTurn }) {
  const { text, state, steps, lines, misses, undoKey, tabs } = turn;
  // `latest` means that the turn's edit is the newest one, `past` that other edits lie on top of
  // it, and `undone` that no project up to the present carries its key. The undo button depends on
  // `latest`.
  const standing = useEditor(({ history: { present, past } }) => {
    const isOwn = (project: typeof present) => editor.steps.get(project)?.key === undoKey;
    return isOwn(present) ? 'latest' : past.some(isOwn) ? 'past' : 'undone';
  });
  const tab = tabs.map(tabFor).find(Boolean);
  // `editor.undo` takes back the newest edit, whichever it is. The button is rendered only while
  // this turn is `latest`, so that edit is its own.
  const undo = () => {
    editor.undo();
    write();
  };
  return (
    <div className={styles.turn} data-turn={state}>
      <p className={styles.said}>{text}</p>
      {state === 'asking' && (
        <p className={styles.line}>
          <Spinner />
          {steps.length > 0 ? SAY_TEXTS.doing : SAY_TEXTS.asking}
        </p>
      )}
      {lines.map((line) => (
        <p key={line} className={styles.line} data-standing={standing}>
          <Check size={14} />
          {line}
        </p>
      ))}
      {state === 'done' && standing === 'undone' && <p className={styles.quiet}>{SAY_TEXTS.undone}</p>}
      {state === 'done' && standing === 'latest' && (
        <div className={styles.buttons}>
          <Button icon={<Undo2 size={13} />} onClick={undo}>
            {SAY_TEXTS.undo}
          </Button>
          {tab && misses.length === 0 && (
            <Button onClick={() => editor.openTab(tab.id)}>{SAY_TEXTS.goTo(tab.name)}</Button>
          )}
        </div>
      )}
      {state === 'plan' && <Questions turn={turn} write={write} />}
      {misses.map(({ line, why, go }) => (
        <div key={line + why} className={styles.miss}>
          <p className={styles.line}>
            <Info size={14} />
            <span>
              {line && <span className={styles.clause}>{line}</span>}
              {why}
            </span>
          </p>
          <div className={styles.buttons}>
            {go.map(({ id, label }) => (
              <Button key={id} onClick={() => goTo(id)}>
                {label}
              </Button>
            ))}
          </div>
        </div>
      ))}
    </div>
  );
}

function Questions({ turn, write }: Writing & { turn: SayTurn }) {
  // Choices are switched off while the plan doesn't fit the open clip, and come back when it does.
  const fits = useEditor(() => fitsOpenClip(turn, turn.steps));
  // The questions are shown only in the state `plan`, so the clicked button can disappear. The
  // focus goes to the text box first.
  const pick = (at: number, value: string) => {
    write();
    void runPlannedCard(turn.id, { [at]: value });
  };
  // `at` is the index among all steps, not among the questions. If step 0 needs no choice and step
  // 1 asks, the pick is `{ 1: value }`, as `picks` expects.
  return [...turn.steps.entries()].map(
    ([at, { ask }]) =>
      ask && (
        <fieldset key={at} className={styles.question}>
          <legend>{ask.question}</legend>
          <div className={styles.buttons}>
            {ask.choices.map(({ value, label }) => (
              <Button
                key={value}
                pressed={turn.picks[at] === value}
                off={!fits && SAY_TEXTS.otherClip}
                onClick={() => pick(at, value)}
              >
                {label}
              </Button>
            ))}
          </div>
        </fieldset>
      ),
  );
}
