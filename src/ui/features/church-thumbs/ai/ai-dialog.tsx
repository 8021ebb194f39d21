import { Link } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import type { SermonStill } from '#church/thumbs/requests.ts';
import type { OkAnswer } from '#shared/answer.ts';
import { clockText } from '#shared/time-text.ts';
import { signedCall } from '#ui/account/signed-call.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { Check, type Outcome, OutcomeLine, useAnswer } from '#ui/kit/controls/form.tsx';
import { StatusRow } from '#ui/kit/controls/status-row.tsx';
import { Dialog } from '#ui/kit/popups/popup.tsx';
import { goToCard } from '../editor/open-card.ts';
import { AI, EDITOR, failureOf, LIST } from '../ko-thumbs.ts';
import styles from '../list/cards.module.css';
import { modelBytesDue, usePictureUrl } from '../pictures.ts';
import { TextFields } from '../text-fields.tsx';
import { gatherStills, makeCard, readSermon, type Sermon, type Stills, type Watcher } from './ai-road.ts';

interface StillProps {
  still: SermonStill;
  isBest: boolean;
  isChosen: boolean;
  onChoose: () => void;
}

function Still({ still: { t, bytes }, isBest, isChosen, onChoose }: StillProps) {
  const url = usePictureUrl(String(t), async () => ({ ok: true, bytes, mime: 'image/jpeg' }));
  return (
    <button
      type="button"
      className={styles.picture}
      aria-label={AI.still(clockText(t))}
      aria-pressed={isChosen}
      onClick={onChoose}
    >
      {url && <img src={url} alt="" draggable={false} />}
      <span className="figures">{isBest ? AI.best : clockText(t)}</span>
    </button>
  );
}

/**
 * Makes a thumbnail in three steps: link, title and still. `onCardLeft` receives a card that was finished after the
 * dialog closed.
 */
export function AiDialog({ onClose, onCardLeft }: { onClose: () => void; onCardLeft: () => void }) {
  const [step, setStep] = useState<'link' | 'check' | 'choose'>('link');
  const [link, setLink] = useState('');
  const [sermon, setSermon] = useState<Sermon | null>(null);
  const [found, setFound] = useState<Stills | null>(null);
  const [t, choose] = useState(0);
  const [cuts, setCuts] = useState(true);
  const [bytesDue] = useAnswer(modelBytesDue);
  const [work, setWork] = useState<{ label: string; percent: number | null } | null>(null);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  const running = useRef<AbortController>(null);
  useEffect(() => () => running.current?.abort(), []);

  async function run<Fields extends object>(
    piece: (watcher: Watcher) => Promise<OkAnswer<Fields>>,
    onDone: (fields: Fields, isLeft: boolean) => void,
  ) {
    running.current = new AbortController();
    const { signal } = running.current;
    setOutcome(null);
    const tell: Watcher['tell'] = (name, percent = null) => setWork({ label: AI.work[name], percent });
    const answer = await signedCall(() => piece({ tell, signal }));
    setWork(null);
    if (answer.ok) onDone(answer as Fields, signal.aborted);
    else setOutcome(failureOf(answer));
  }

  const next = {
    link: () =>
      run(
        (watcher) => readSermon(link, watcher),
        ({ sermon: read, note }) => {
          setSermon(read);
          setFound(null);
          setOutcome(note ? { failed: true, text: note } : null);
          setStep('check');
        },
      ),
    check: () =>
      found && found.best !== undefined
        ? setStep('choose')
        : run(
            (watcher) => gatherStills(sermon!, watcher, found?.stills),
            ({ stills, best }) => {
              setFound({ stills, best });
              // A still that the user has seen chosen stays.
              if (!found) choose(best ?? stills[stills.length >> 1]!.t);
              setStep('choose');
            },
          ),
    choose: () =>
      run(
        (watcher) => makeCard(sermon!, { t, cuts }, watcher),
        ({ id, notes }, isLeft) =>
          isLeft
            ? onCardLeft()
            : goToCard(id, notes.length > 0 ? { failed: true, text: notes.join('. ') } : null),
      ),
  }[step];

  return (
    <Dialog
      title={step === 'link' ? LIST.ai : AI[step]}
      wide
      onClose={onClose}
      actions={
        <>
          {step !== 'link' && !work && (
            <Button onClick={() => setStep(step === 'choose' ? 'check' : 'link')}>{AI.back}</Button>
          )}
          <Button kind="main" busy={work !== null} onClick={next}>
            {step === 'choose' ? AI.make : AI.next}
          </Button>
        </>
      }
    >
      <div className={styles.form}>
        {step === 'link' && (
          <>
            <p>{AI.linkHint}</p>
            <TextField
              label={AI.link}
              placeholder={AI.link}
              data-start
              size="large"
              icon={<Link size={16} />}
              value={link}
              readOnly={work !== null}
              onChange={setLink}
              onKeyDown={({ key }) => key === 'Enter' && !work && next()}
            />
          </>
        )}
        {step === 'check' && sermon && (
          <TextFields
            text={sermon.text}
            onChange={(change) => setSermon({ ...sermon, text: { ...sermon.text, ...change } })}
          />
        )}
        {step === 'choose' && found && (
          <>
            <div className={styles.stills} inert={work !== null}>
              {found.stills.map((still) => (
                <Still
                  key={still.t}
                  still={still}
                  isBest={still.t === found.best}
                  isChosen={still.t === t}
                  onChoose={() => choose(still.t)}
                />
              ))}
            </div>
            <Check checked={cuts} disabled={work !== null} onChange={setCuts}>
              {EDITOR.cutOut}
              {bytesDue ? ` · ${EDITOR.modelDue(bytesDue)}` : ''}
            </Check>
          </>
        )}
        {work && <StatusRow text={work.label} progress={work} />}
        <OutcomeLine outcome={outcome} />
      </div>
    </Dialog>
  );
}
