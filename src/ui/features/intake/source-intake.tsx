import { CircleAlert, Link } from 'lucide-react';
import type { FormEvent } from 'react';
import { isChurch } from '#shared/edition.ts';
import { clockText } from '#shared/time-text.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { ProgressBar } from '#ui/kit/controls/progress.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { Slot } from '#ui/places/placed.tsx';
import styles from './intake.module.css';
import type { Intake } from './intake.ts';
import type { IntakeState, PeekCard } from './intake-work.ts';
import { CONVERSION, INTAKE, LINK_HINTS, SECTION } from './ko-intake.ts';
import { LocalSectionCard, SectionPick } from './section-pick.tsx';
import { isPageLink, isSourceLink, linkFault } from './source-links.ts';

declare module '#ui/places/feature.ts' {
  interface Slots {
    /** On the card of a link or a long file, below the choice of its section. */
    'intake-card': { intake: Intake };
  }
}

const wayIn = () => (isChurch() ? CONVERSION : INTAKE);

interface SourceIntakeProps {
  intake: Intake;
  isOver: boolean;
}

export function SourceIntake({ intake, isOver }: SourceIntakeProps) {
  const state = useStore(intake, (all) => all);
  const { busy, card, file, section, coming, progress, conversion, takesLinks } = state;
  const isComing = busy === 'download' || (busy === 'file' && (coming ?? progress ?? conversion) !== null);
  return (
    <section className={classes(styles.zone, isOver && !isComing && styles.over)}>
      {isComing ? (
        <Coming state={state} onStop={intake.stop} />
      ) : card ? (
        <LinkCard intake={intake} card={card} state={state} />
      ) : file ? (
        <LocalSectionCard
          file={file}
          section={section}
          busy={busy !== false}
          onChange={intake.setSection}
          onGo={intake.takeFile}
          onBack={intake.closeCard}
        >
          <Slot name="intake-card" props={{ intake }} />
        </LocalSectionCard>
      ) : (
        <>
          <strong className={styles.ask}>{isOver ? INTAKE.dropNow : wayIn().drop}</strong>
          <div className={styles.ways}>
            <Button kind="main" size="large" busy={busy === 'file'} onClick={intake.pickFile}>
              {INTAKE.pick}
            </Button>
            {takesLinks && <LinkField intake={intake} state={state} />}
          </div>
          <HintLine state={state} />
        </>
      )}
    </section>
  );
}

function LinkField({ intake, state: { busy, link } }: { intake: Intake; state: IntakeState }) {
  const submit = (event: FormEvent) => {
    event.preventDefault();
    void intake.submitLink();
  };
  return (
    <form className={styles.link} onSubmit={submit}>
      <TextField
        label={INTAKE.link}
        placeholder={INTAKE.link}
        icon={<Link size={15} />}
        size="large"
        value={link}
        onChange={intake.setLink}
      />
      {link.trim() && (
        <Button type="submit" size="large" busy={busy === 'link'}>
          {INTAKE.linkGo}
        </Button>
      )}
    </form>
  );
}

function HintLine({ state }: { state: IntakeState }) {
  const { busy, link, failure, fileFault, stopped } = state;
  const fault = busy ? null : (fileFault ?? linkFault(link, failure));
  if (busy === 'link') return <p className={styles.hint}>{INTAKE.peeking}</p>;
  if (isPageLink(link)) return <p className={styles.hint}>{LINK_HINTS.page}</p>;
  // A text that isn't a link causes no error by itself, but the button can't use it.
  const isNoLink = link.trim() !== '' && !isSourceLink(link);
  const atRest = isNoLink ? LINK_HINTS['not-youtube'] : wayIn().formats;
  if (!fault) return <p className={styles.hint}>{stopped ? INTAKE.stopped : atRest}</p>;
  return (
    <>
      <p className={styles.fault} role="alert">
        <CircleAlert size={15} />
        {fault}
      </p>
      {fileFault && <p className={styles.hint}>{wayIn().formats}</p>}
    </>
  );
}

function Coming({ state, onStop }: { state: IntakeState; onStop: () => void }) {
  const { busy, coming, progress, conversion, startedAt, endsAt } = state;
  const now = useNow(1000);
  const { phase, receivedBytes, totalBytes, etaSeconds, early } = progress ?? {};
  // Rounded down, so that 100 means complete.
  const exact = conversion ? 100 * (conversion.ratio ?? 0) : progress?.percent;
  const percent = typeof exact === 'number' ? Math.floor(exact) : null;
  const isRead = busy === 'file' && (percent === null || percent >= 100);
  const isMerging = phase === 'merge';
  const downloading = isMerging ? INTAKE.merging : INTAKE.downloading;
  const taking = conversion ? CONVERSION[conversion.kind] : INTAKE.taking(coming ?? '');
  const title = busy === 'download' ? downloading : taking;
  const lastStep = isRead ? INTAKE.opening : isMerging && INTAKE.almost;
  const sizes = totalBytes && `${sizeText(receivedBytes ?? 0)} / ${sizeText(totalBytes)}`;
  const left = etaSeconds ?? (endsAt !== null && endsAt > now ? (endsAt - now) / 1000 : null);
  const time = left
    ? INTAKE.left(left)
    : busy === 'download' && startedAt && INTAKE.elapsed(clockText((now - startedAt) / 1000));
  return (
    <div className={styles.coming} role="status">
      <strong className={styles.ask}>{title}</strong>
      <ProgressBar percent={lastStep ? null : percent} label={title} />
      <div>
        <p className={classes(styles.hint, 'figures')}>
          {lastStep ||
            [percent !== null && `${runningPercent(percent)}%`, sizes, time].filter(Boolean).join(' · ')}
        </p>
        {busy === 'download' && <p className={styles.early}>{early && INTAKE.early}</p>}
      </div>
      <Button kind="quiet" onClick={onStop}>
        {INTAKE.stop}
      </Button>
    </div>
  );
}

function LinkCard({ intake, card, state }: { intake: Intake; card: PeekCard; state: IntakeState }) {
  const { section } = state;
  const { url, title, channel, durationSeconds, thumbnail } = card;
  return (
    <div className={styles.card}>
      {thumbnail && <img src={thumbnail} alt="" draggable={false} />}
      <div className={styles.cardText}>
        <strong>{title}</strong>
        <p className={styles.hint}>
          {[channel, durationSeconds !== null && clockText(durationSeconds)].filter(Boolean).join(' · ')}
        </p>
        <SectionPick durationSeconds={durationSeconds ?? 0} section={section} onChange={intake.setSection} />
        <Slot name="intake-card" props={{ intake }} />
        <div className={styles.ways}>
          <Button
            kind="main"
            busy={card.sermon === 'looking'}
            onClick={() => void intake.startYouTubeDownload(url, section)}
          >
            {section ? SECTION.goPart : SECTION.goWhole}
          </Button>
          <Button kind="quiet" onClick={intake.closeCard}>
            {INTAKE.cardClose}
          </Button>
        </div>
      </div>
    </div>
  );
}
