import { Star, X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { madeBucketOf, RATING_NOTE_MAX, type RatingChip } from '#diagnostics/feedback/formats.ts';
import { failed } from '#shared/answer.ts';
import { ratingPromptTexts } from '#ui/features/news/ko-news.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { type Outcome, OutcomeLine } from '#ui/kit/controls/form.tsx';
import { Toast } from '#ui/kit/popups/popup.tsx';
import styles from './feedback.module.css';
import { failureText } from './feedback-store.ts';
import { rating } from './rating.ts';

const SCORES = [1, 2, 3, 4, 5];
const THANKS_MS = 3000;

const close = () => rating.set({ made: null });

/** A question beside the screen, because the user has just finished a video and is busy with it. */
export function RatingPrompt() {
  const texts = ratingPromptTexts(document.title);
  const [score, setScore] = useState(0);
  const [chips, setChips] = useState<RatingChip[]>([]);
  const [note, setNote] = useState('');
  const [step, setStep] = useState<'sending' | 'sent' | null>(null);
  const [outcome, setOutcome] = useState<Outcome | null>(null);
  useEffect(() => {
    if (step !== 'sent') return;
    const timer = setTimeout(close, THANKS_MS);
    return () => clearTimeout(timer);
  }, [step]);
  if (step === 'sent') return <Toast text={texts.thanks} />;

  const toggle = (chip: RatingChip) =>
    setChips(chips.includes(chip) ? chips.filter((each) => each !== chip) : [...chips, chip]);
  const send = async () => {
    setStep('sending');
    const made = madeBucketOf(rating.get().made ?? 1);
    const answer = await qxDesktop!.shorts.feedback
      .rate({ score, chips, note, made })
      .catch(() => failed('failed'));
    setStep(answer.ok ? 'sent' : null);
    if (!answer.ok) setOutcome({ text: failureText(answer.reason), failed: true });
  };
  return (
    <section className={styles.rating} aria-label={texts.title}>
      <header>
        <h3>{texts.title}</h3>
        <IconButton icon={<X size={16} />} label={texts.close} onClick={close} />
      </header>
      <div className={styles.stars}>
        {SCORES.map((each) => (
          <IconButton
            key={each}
            label={texts.scoreLabel(each)}
            data-lit={each <= score || undefined}
            aria-current={each === score}
            icon={<Star size={20} />}
            onClick={() => setScore(each)}
          />
        ))}
      </div>
      <div className={styles.stars}>
        <small>{texts.low}</small>
        <small>{texts.high}</small>
      </div>
      {score > 0 && (
        <>
          <small>{texts.chipsLabel}</small>
          <div className={styles.buttons}>
            {(Object.entries(texts.chips) as [RatingChip, string][]).map(([chip, label]) => (
              <Button key={chip} pressed={chips.includes(chip)} onClick={() => toggle(chip)}>
                {label}
              </Button>
            ))}
          </div>
          <TextField
            label={texts.notePlaceholder}
            placeholder={texts.notePlaceholder}
            maxLength={RATING_NOTE_MAX}
            value={note}
            onChange={setNote}
          />
          <OutcomeLine outcome={outcome} />
          <Button kind="main" busy={step === 'sending'} onClick={send}>
            {texts.send}
          </Button>
        </>
      )}
    </section>
  );
}
