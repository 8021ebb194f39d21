import type { ReactNode } from 'react';
import { MIN_SECTION_SECONDS, MIN_SECTION_SOURCE_SECONDS } from '#projects/sources/source-section.ts';
import type { QxVideoFile } from '#projects/sources/video-file.ts';
import { clockText } from '#shared/time-text.ts';
import type { TranscribeSection } from '#transcribe/types.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { RangeSlider } from '#ui/kit/controls/range-slider.tsx';
import { VideoStill } from '#ui/kit/films/video-still.tsx';
import styles from './intake.module.css';
import { SECTION } from './ko-intake.ts';

/** The suggested part, as a share of the whole length. */
const FIRST_SHARE = 0.3;

interface SectionPickProps {
  durationSeconds: number;
  /** Null for the whole video. */
  section: TranscribeSection | null;
  onChange: (section: TranscribeSection | null) => void;
  copy?: typeof SECTION;
}

/** Chooses between the whole video and a part of it. Short videos offer no choice. */
export function SectionPick({ durationSeconds, section, onChange, copy = SECTION }: SectionPickProps) {
  if (durationSeconds < MIN_SECTION_SOURCE_SECONDS) return null;
  const propose = () =>
    onChange({ from: 0, to: Math.max(MIN_SECTION_SECONDS, Math.round(FIRST_SHARE * durationSeconds)) });
  const length = section
    ? copy.partLength(clockText(section.from), clockText(section.to), clockText(section.to - section.from))
    : copy.wholeLength(clockText(durationSeconds));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset cannot be a grid in every engine
    <div className={styles.section} role="group" aria-label={copy.label}>
      <div className={styles.sectionLine}>
        <Button pressed={!section} onClick={() => onChange(null)}>
          {copy.whole}
        </Button>
        <Button pressed={section !== null} onClick={() => !section && propose()}>
          {copy.part}
        </Button>
        <span className="figures">{length}</span>
      </div>
      {section && (
        <>
          <RangeSlider
            labels={copy}
            {...section}
            max={Math.ceil(durationSeconds)}
            gap={MIN_SECTION_SECONDS}
            textOf={clockText}
            onChange={onChange}
          />
          <p className={styles.hint}>{copy.note}</p>
        </>
      )}
    </div>
  );
}

interface LocalSectionCardProps extends Omit<SectionPickProps, 'durationSeconds'> {
  file: Pick<QxVideoFile, 'name' | 'mediaInfo' | 'playbackUrl'>;
  busy: boolean;
  onGo: () => void;
  onBack: () => void;
  children?: ReactNode;
}

export function LocalSectionCard({
  file: { name, mediaInfo, playbackUrl },
  section,
  onChange,
  copy = SECTION,
  busy,
  onGo,
  onBack,
  children,
}: LocalSectionCardProps) {
  const seconds = mediaInfo?.durationSeconds ?? 0;
  return (
    <div className={styles.card}>
      {playbackUrl && (
        <span className={styles.cardStill} aria-hidden="true">
          <VideoStill src={playbackUrl} at={1} />
        </span>
      )}
      <div className={styles.cardText}>
        <strong>{copy.ask}</strong>
        <p className={styles.hint}>
          {name} · {clockText(seconds)}
        </p>
        <SectionPick durationSeconds={seconds} section={section} onChange={onChange} copy={copy} />
        {children}
        <div className={styles.ways}>
          <Button kind="main" busy={busy} onClick={onGo}>
            {section ? copy.goPart : copy.goWhole}
          </Button>
          <Button kind="quiet" onClick={onBack}>
            {copy.back}
          </Button>
        </div>
      </div>
    </div>
  );
}
