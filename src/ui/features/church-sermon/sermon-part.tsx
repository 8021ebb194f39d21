import { Check, CircleAlert, Info } from 'lucide-react';
import type { SermonRangeAnswer } from '#church/sermon/requests.ts';
import { overAnalysisCap } from '#church/sermon/sermon-section.ts';
import type { Intake } from '#ui/features/intake/intake.ts';
import { Segmented } from '#ui/kit/controls/fields.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { PART } from './ko-sermon.ts';
import styles from './sermon.module.css';

const ICONS = {
  wait: <Spinner />,
  ok: <Check size={15} />,
  plain: <Info size={15} />,
  warn: <CircleAlert size={15} />,
};

function Note({ tone, text }: { tone: keyof typeof ICONS; text: string }) {
  return (
    <p className={styles.note} data-tone={tone} role="status">
      {ICONS[tone]}
      {text}
    </p>
  );
}

function Found({ found }: { found: SermonRangeAnswer | 'looking' | null }) {
  if (found === 'looking') return <Note tone="wait" text={PART.looking} />;
  if (!found?.range || !found.section) return <Note tone="plain" text={PART.notFound} />;
  if (found.checkEnd) return <Note tone="warn" text={PART.checkEnd} />;
  return <Note tone="ok" text={PART.chapter(found.range.label)} />;
}

/** For a long video, shows where its sermon is and in which quality it is downloaded. */
export function SermonPart({ intake }: { intake: Intake }) {
  const { card, file, section, quality } = useStore(intake, (state) => state);
  const seconds = (card ?? file?.mediaInfo)?.durationSeconds ?? 0;
  const found = card?.sermon ?? null;
  return (
    <>
      {card && <Found found={found} />}
      {/* Checks the current section, so that the note disappears when the user has shortened it. */}
      {found !== 'looking' && overAnalysisCap(section, seconds) && <Note tone="warn" text={PART.overCap} />}
      {card && (
        <div className={styles.quality}>
          {PART.quality}
          <Segmented
            label={PART.quality}
            value={quality}
            choices={PART.qualities}
            onChange={intake.setQuality}
          />
        </div>
      )}
    </>
  );
}
