import { ChevronLeft, ChevronRight } from 'lucide-react';
import { type DragEvent, useRef, useState } from 'react';
import type { LedgerView } from '#channel/publish/requests.ts';
import {
  addDays,
  isAhead,
  isChangeable,
  jobTime,
  scheduleText,
} from '#channel/publish/rules/calendar-days.ts';
import { saysOldNumber } from '#channel/publish/rules/earlier-films.ts';
import { jobLabel, jobRetryState, jobTone } from '#channel/publish/rules/job-reasons.ts';
import {
  fitHelp,
  fitLine,
  parseTags,
  platformFit,
  tagTextOf,
  takenTags,
} from '#channel/publish/rules/platform-fit.ts';
import { localDay } from '#shared/local-time.ts';
import { same } from '#shared/project/checks/fields.ts';
import {
  PLATFORM_NAMES,
  POST_LIMITS,
  type PostTexts,
  SCHEDULE_LEAD_MS,
  type SocialJob,
} from '#shared/social.ts';
import { useTypedText } from '#ui/editor/project/use-leave-guard.tsx';
import { POSTS } from '#ui/features/posts/ko-posts.ts';
import { CancelPostButton, HandUploadButton, PostLink, ToneLine } from '#ui/features/posts/post-parts.tsx';
import { useSendGuard } from '#ui/features/posts/post-store.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { OutcomeLine, TextArea } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { reasonText } from '#ui/kit/words/ko-reasons.ts';
import { calendarWork, cancelJob, editJob, repeatJob } from './job-actions.ts';
import { CALENDAR_COPY, JOB_EDIT } from './ko-schedule.ts';
import styles from './schedule.module.css';

export interface DragProps {
  draggable: boolean;
  onDragStart(event: DragEvent): void;
  onDragEnd(): void;
}

interface JobRowProps {
  job: SocialJob;
  /** The post has a film from before a correction. */
  isEarlier: boolean;
  ledger: LedgerView;
  now: number;
  drag: DragProps;
  onMove(key: string): void;
}

export function JobRow({ job, isEarlier, ledger, now, drag, onMove }: JobRowProps) {
  const working = useStore(calendarWork, (state) => state.working);
  const [isEdited, setEdited] = useState(false);
  const { entry, retried, byHand, retry, direct } = jobRetryState(job, ledger, now);
  const title = job.title || entry?.text.title || CALENDAR_COPY.untitled;
  // The texts on the server may be newer than those in the ledger. An edit without description or tags would delete
  // them.
  const { description = entry?.text.description, tags = entry?.text.tags } = job;
  const texts = description !== undefined && tags ? { title, description, tags } : null;
  const canChange = isChangeable(job, now);
  const off = working !== null && reasonText('busy');
  const sendOff = (useSendGuard() && POSTS.sendingOther) || off;
  const isOld = isEarlier ? retry || job.status !== 'failed' : saysOldNumber(job, ledger, now);
  const warning = isOld && (isEarlier ? POSTS.earlierFilm : POSTS.oldText);
  const instead = retried ?? (byHand && 'hand');
  const moveBy = (days: number) => onMove(localDay(addDays(new Date(jobTime(job)), days)));
  // Stays open when the post's time comes, so that nothing typed is lost.
  const isEditing = isEdited && texts;
  return (
    <li className={styles.job} data-job={job.id} {...drag} draggable={drag.draggable && !isEditing}>
      <small className="figures">
        {scheduleText(jobTime(job))} · {PLATFORM_NAMES[job.platform]}
      </small>
      <strong title={title}>{title}</strong>
      {instead ? (
        <ToneLine tone={instead === 'unsure' ? 'plain' : 'wait'}>{CALENDAR_COPY.retried[instead]}</ToneLine>
      ) : (
        <ToneLine tone={jobTone({ job }, now)}>{jobLabel(job, now)}</ToneLine>
      )}
      {warning && (
        <div>
          <Chip tone="warn">{warning}</Chip>
        </div>
      )}
      {job.status === 'failed' && entry?.fileOk === false && <small>{CALENDAR_COPY.noFile}</small>}
      {isEditing ? (
        <JobEditForm job={job} texts={texts} isLate={!canChange} onClose={() => setEdited(false)} />
      ) : (
        <div className={styles.tools}>
          {canChange && (
            <>
              <IconButton
                icon={<ChevronLeft size={16} />}
                label={CALENDAR_COPY.earlier(title)}
                off={off}
                onClick={() => moveBy(-1)}
              />
              <IconButton
                icon={<ChevronRight size={16} />}
                label={CALENDAR_COPY.later(title)}
                off={off}
                onClick={() => moveBy(1)}
              />
            </>
          )}
          {canChange && <CancelPostButton job={job} off={off} onCancel={() => cancelJob(job)} />}
          {canChange && texts && (
            <Button kind="quiet" onClick={() => setEdited(true)}>
              {JOB_EDIT.open}
            </Button>
          )}
          {retry && (
            <Button data-again busy={working?.jobId === job.id} off={sendOff} onClick={() => repeatJob(job)}>
              {isAhead(job.scheduledAt, now, SCHEDULE_LEAD_MS) ? POSTS.again : POSTS.now}
            </Button>
          )}
          {direct && texts && (
            <HandUploadButton
              platform={job.platform}
              job={job}
              texts={texts}
              off={sendOff}
              onOutcome={(outcome) => calendarWork.set({ outcome })}
            />
          )}
          <PostLink job={job} />
        </div>
      )}
    </li>
  );
}

interface JobEditProps {
  job: SocialJob;
  texts: PostTexts;
  isLate: boolean;
  onClose(): void;
}

function JobEditForm({ job, texts, isLate, onClose }: JobEditProps) {
  const isBusy = useStore(calendarWork, ({ working }) => working !== null);
  const [title, setTitle] = useState(texts.title);
  const [description, setDescription] = useState(texts.description);
  const [tagText, setTagText] = useState(tagTextOf(texts.tags));
  useTypedText(description === texts.description ? '' : description);
  const draft = { title: title.trim(), description, tags: parseTags(tagText) };
  const latest = useRef(draft);
  latest.current = draft;
  const save = async () => {
    const sent = { ...draft, tags: takenTags(job.platform, draft.tags) };
    // What was typed while the server answered isn't saved yet.
    if ((await editJob(job, sent)) && same(latest.current, draft)) onClose();
  };
  const fit = platformFit(job.platform, draft);
  const fault = draft.title ? fit.level === 'over' && fitHelp(fit) : JOB_EDIT.noTitle;
  return (
    <div className={styles.edit}>
      <small className="figures">{`${JOB_EDIT.title} ${title.length}/${POST_LIMITS.title}`}</small>
      <TextField
        autoFocus
        label={JOB_EDIT.title}
        placeholder={JOB_EDIT.titleHint}
        maxLength={POST_LIMITS.title}
        value={title}
        onChange={setTitle}
      />
      <small className="figures">{`${JOB_EDIT.description} ${description.length}/${POST_LIMITS.description}`}</small>
      <TextArea
        label={JOB_EDIT.description}
        placeholder={JOB_EDIT.descriptionHint}
        rows={3}
        maxLength={POST_LIMITS.description}
        value={description}
        onChange={setDescription}
      />
      <small className="figures">{`${JOB_EDIT.tags} ${draft.tags.length}/${POST_LIMITS.tags}`}</small>
      <TextField
        label={JOB_EDIT.tags}
        placeholder={JOB_EDIT.tagsHint}
        maxLength={(POST_LIMITS.tag + 1) * POST_LIMITS.tags}
        value={tagText}
        onChange={setTagText}
      />
      {fit.level !== 'ok' && (
        <small>
          <Chip tone={fit.level === 'over' ? 'fail' : 'warn'}>{fitLine(fit)}</Chip> {fitHelp(fit)}
        </small>
      )}
      <OutcomeLine outcome={isLate ? { text: JOB_EDIT.late, failed: true } : null} />
      <div className={styles.tools}>
        <Button kind="main" off={isLate ? JOB_EDIT.late : fault} busy={isBusy} onClick={save}>
          {JOB_EDIT.save}
        </Button>
        <Button kind="quiet" onClick={onClose}>
          {JOB_EDIT.cancel}
        </Button>
      </div>
    </div>
  );
}
