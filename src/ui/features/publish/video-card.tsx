import { BookOpen, Play, Scissors } from 'lucide-react';
import { useCallback, useState } from 'react';
import { scheduleText } from '#channel/publish/rules/calendar-days.ts';
import type { ClipFacts } from '#channel/publish/rules/clip-facts.ts';
import { JOB_LABELS } from '#channel/publish/rules/ko-jobs.ts';
import { countedMarks } from '#channel/publish/rules/publish-seen.ts';
import {
  type PostStats,
  publishedStats,
  type ReviewLine,
  reviewLines,
} from '#channel/publish/rules/upload-review.ts';
import { SWAP_TEXTS } from '#editing/scratch/made/ko-swap.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { POST_LIMITS } from '#shared/social.ts';
import { clockText } from '#shared/time-text.ts';
import { ToneLine } from '#ui/features/posts/post-parts.tsx';
import { posts } from '#ui/features/posts/post-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { useAnswer } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { FilmDialog } from '#ui/kit/films/film-dialog.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { go } from '#ui/places/place.ts';
import { changeTitle } from './form-actions.ts';
import { changeItem, openCheckClip, startReExport } from './hand-off.ts';
import { TEXTS, VIDEO } from './ko-publish.ts';
import styles from './publish.module.css';
import type { PublishItem } from './publish-store.ts';
import { TextPair } from './text-fields.tsx';
import type { FilmFacts } from './use-page-facts.ts';

/** The chapters of the diagnosis book that explain each review line. */
const CHAPTERS: Record<ReviewLine['id'], string> = {
  'title-chars': '04-title',
  'rights-over-minute': '07-rights',
  'reach-low': '01-read',
  'reach-good': '08-routine',
};

function factChips(facts: ClipFacts): { text: string; tone?: 'ok' | 'warn' }[] {
  const { firstSpeech, hookWeight, hookCandidates, longPauses, captionsOn, readShort, titleLines } = facts;
  const concepts = facts.titleConcepts.flatMap((concept) => VIDEO.concepts[concept] ?? []);
  const chips = [
    firstSpeech !== null && { text: VIDEO.firstSpeech(firstSpeech) },
    hookWeight !== null && ({ text: VIDEO.hook, tone: 'ok' } as const),
    hookWeight === null && hookCandidates > 0 && { text: VIDEO.hookCandidates(hookCandidates) },
    longPauses > 0 && ({ text: VIDEO.longPauses(longPauses), tone: 'warn' } as const),
    !captionsOn && { text: VIDEO.noCaptions },
    captionsOn && readShort > 0 && ({ text: VIDEO.readShort(readShort), tone: 'warn' } as const),
    { text: titleLines > 0 ? [VIDEO.titleLines(titleLines), ...concepts].join(' · ') : VIDEO.noTitle },
    { text: facts.hasMusic ? VIDEO.music : VIDEO.noMusic },
  ];
  return chips.filter((chip) => chip !== false);
}

interface VideoCardProps {
  item: PublishItem;
  index: number;
  facts: FilmFacts | undefined;
  stats: PostStats | null;
  time: Date | undefined;
}

export function VideoCard({ item, index, facts, stats, time }: VideoCardProps) {
  const { row, title, description, tagText = '', creditsOff = [] } = item;
  const [isPlayed, setPlayed] = useState(false);
  const [thumb] = useAnswer(useCallback(() => qxDesktop!.shorts.library.thumb({ id: row.id }), [row.id]));
  const jobs = useStore(posts, (all) => all.jobs);
  const posted = publishedStats({ marks: countedMarks(row.marks, jobs) }, stats, Date.now());
  const notes = [
    facts?.outdated,
    facts?.youtubeStandard && VIDEO.standard,
    facts?.isVoiceOld && SWAP_TEXTS.voiceOld,
    (row.aiKinds?.length || row.aiMarks?.length || row.aiVoice) && VIDEO.ai,
    item.reExportFailed && VIDEO.reExportFailed,
    facts?.chapterSkip && VIDEO.chapterSkips[facts.chapterSkip],
  ].filter((note) => typeof note === 'string');
  const about = [
    row.durationSeconds && clockText(row.durationSeconds),
    `${TEXTS.title} ${title.length}/${POST_LIMITS.title}`,
    posted && VIDEO.views(posted.views),
    time && JOB_LABELS.scheduled(scheduleText(time.toISOString())),
  ];
  const toggleCredit = (line: string) =>
    changeItem(index, {
      creditsOff: creditsOff.includes(line)
        ? creditsOff.filter((off) => off !== line)
        : [...creditsOff, line],
    });
  return (
    <li className={styles.video}>
      <button
        type="button"
        className={styles.thumb}
        aria-label={VIDEO.play(title)}
        onClick={() => setPlayed(true)}
      >
        {thumb?.ok && <img src={mediaSrc(thumb.url)} alt="" />}
        <Play size={18} />
      </button>
      <div className={styles.stack}>
        <div className={styles.line}>
          <TextField
            label={`${TEXTS.title} ${index + 1}`}
            placeholder={TEXTS.titleHint}
            maxLength={POST_LIMITS.title}
            wrong={!title.trim()}
            value={title}
            onChange={(text) => changeTitle(index, text)}
          />
          {facts?.clip && (
            <IconButton
              icon={<Scissors size={16} />}
              label={VIDEO.openClip}
              onClick={() => openCheckClip(index)}
            />
          )}
        </div>
        <small className="figures">{about.filter(Boolean).join(' · ')}</small>
        <div className={styles.wrap}>
          {facts?.clip &&
            !facts.stale &&
            factChips(facts.clip).map(({ text, tone }) => (
              <Chip key={text} tone={tone}>
                {text}
              </Chip>
            ))}
        </div>
        {facts?.clip && (facts.stale || item.unsure) && (
          <div className={styles.line}>
            <ToneLine tone="plain">{facts.stale ? VIDEO.stale : VIDEO.unsure}</ToneLine>
            <Button onClick={() => startReExport(index)}>{VIDEO.reExport}</Button>
          </div>
        )}
        {reviewLines(title, row.durationSeconds, posted).map(({ id, level, line }) => (
          <div key={id} className={styles.line}>
            <ToneLine tone={level === 'good' ? 'done' : 'plain'}>{line}</ToneLine>
            <Button
              kind="quiet"
              icon={<BookOpen size={14} />}
              onClick={() => go({ screen: 'ebooks', id: `diagnosis/${CHAPTERS[id]}` })}
            >
              {VIDEO.read}
            </Button>
          </div>
        ))}
        {notes.map((note) => (
          <ToneLine key={note} tone="plain">
            {note}
          </ToneLine>
        ))}
        {facts?.chapters && (
          <details className={styles.chapters}>
            <summary>{VIDEO.chapters(facts.chapters.split('\n').length)}</summary>
            <p className="figures">{facts.chapters}</p>
          </details>
        )}
        <div className={styles.wrap}>
          {facts?.credits.map((line) => (
            <Button
              key={line}
              title={line === row.credit ? VIDEO.sourceCredit : VIDEO.creditChoice}
              pressed={!creditsOff.includes(line)}
              onClick={() => toggleCredit(line)}
            >
              {line}
            </Button>
          ))}
        </div>
        {description !== undefined && (
          <TextPair
            name={TEXTS.descriptionOf(index + 1)}
            texts={{ description, tagText }}
            onChange={(change) => changeItem(index, change)}
          >
            <Button
              kind="quiet"
              onClick={() => changeItem(index, { description: undefined, tagText: undefined })}
            >
              {TEXTS.useShared}
            </Button>
          </TextPair>
        )}
      </div>
      {isPlayed && row.url && <FilmDialog title={title} url={row.url} onClose={() => setPlayed(false)} />}
    </li>
  );
}
