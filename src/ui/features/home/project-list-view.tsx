import { Ellipsis, Film, X } from 'lucide-react';
import { type FormEvent, useRef, useState } from 'react';
import { isTag } from '#projects/keep-rules.ts';
import type { ProjectRow } from '#projects/requests.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { clockText } from '#shared/time-text.ts';
import { heardPercent, projectJobLine } from '#ui/features/jobs/job-lines.ts';
import { jobs } from '#ui/features/jobs/job-store.ts';
import { knownPreparation, type PreparationState } from '#ui/features/prepare/preparation.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { TELLING_SHARE, VideoStill } from '#ui/kit/films/video-still.tsx';
import { MenuItem, Popover } from '#ui/kit/popups/popup.tsx';
import { createStore, useStore } from '#ui/kit/state/store.ts';
import { useNow } from '#ui/kit/state/use-now.ts';
import { runningPercent } from '#ui/kit/words/count-text.ts';
import { useIsAutoDraft } from './draft-store.ts';
import styles from './home.module.css';
import { dateText } from './home-lines.ts';
import { AUTO_DRAFT, HOME, PROJECT } from './ko-home.ts';
import type { ProjectList as List } from './project-list.ts';

const FIRST_ROWS = 8;
const MAX_TAGS = 5;
const CARD_ASPECT = 16 / 9;
/**
 * For upright videos, the card crops this percentage of the hidden height above the visible part, because faces are
 * near the top.
 */
const HEADS_AT = 15;

interface ProjectListProps {
  list: List;
  onOpen: (project: ProjectRow) => void;
  /** Opens the choice of scenes for a project that already has clips. */
  onPick: (project: ProjectRow) => void;
}

export function ProjectList({ list, onOpen, onPick }: ProjectListProps) {
  const rows = useStore(list, (state) => state.rows);
  const tags = useStore(list, (state) => state.tags);
  const [isWhole, setWhole] = useState(false);
  const [tag, setTag] = useState<string | null>(null);
  // The cards tell how long ago a project was changed.
  useNow(60_000);
  if (!rows) return <ComingProjects />;
  if (rows.length === 0) return null;
  const known = [...new Set(rows.flatMap(({ id }) => tags[id] ?? []))].sort();
  const wanted = tag !== null && known.includes(tag) ? tag : null;
  const shown = rows.filter(({ id }) => wanted === null || tags[id]?.includes(wanted));
  return (
    <section className={styles.area}>
      <div className={styles.head}>
        <h2 className={styles.title}>{HOME.projects}</h2>
        {known.length > 0 && (
          <div className={styles.filter}>
            {[null, ...known].map((each) => (
              <button
                key={each ?? ''}
                type="button"
                aria-pressed={each === wanted}
                onClick={() => setTag(each)}
              >
                {each === null ? PROJECT.anyTag : `#${each}`}
              </button>
            ))}
          </div>
        )}
        {shown.length > FIRST_ROWS && (
          <Button kind="quiet" onClick={() => setWhole(!isWhole)}>
            {isWhole ? HOME.fewer : HOME.all}
          </Button>
        )}
      </div>
      <ul className={styles.cards}>
        {(isWhole ? shown : shown.slice(0, FIRST_ROWS)).map((project) => (
          <ProjectCard
            key={project.id}
            project={project}
            tags={tags[project.id] ?? []}
            list={list}
            onOpen={() => onOpen(project)}
            onPick={() => onPick(project)}
          />
        ))}
      </ul>
    </section>
  );
}

/** Placeholders for a list that loads slowly. They have the same size as the projects. */
const ComingProjects = () => (
  <section className={styles.area} aria-busy="true">
    <div className={styles.head}>
      <h2 className={styles.title}>{HOME.projects}</h2>
    </div>
    <div className={styles.cards}>
      {Array.from({ length: FIRST_ROWS }, (_, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: they are all the same
        <span key={place} className={styles.card}>
          <span className={styles.still}>
            <Film size={22} />
          </span>
          <strong>&nbsp;</strong>
          <small>&nbsp;</small>
        </span>
      ))}
    </div>
  </section>
);

interface ProjectCardProps {
  project: ProjectRow;
  tags: readonly string[];
  list: List;
  onOpen: () => void;
  onPick: () => void;
}

function ProjectCard({ project, tags, list, onOpen, onPick }: ProjectCardProps) {
  const { id, name, updatedAt, clipCount, coverUrl, coverAspect = CARD_ASPECT } = project;
  const { exportedCount, sourceUrl, durationSeconds } = project;
  // The cover contains several pictures side by side. It is enlarged so that the first one fills the card.
  const zoom = Math.max(1, CARD_ASPECT / coverAspect);
  const isDraft = useIsAutoDraft(id);
  const [menu, setMenu] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const close = () => {
    setMenu(false);
    list.disarm();
  };
  return (
    <li className={styles.project}>
      <button type="button" className={styles.card} onClick={onOpen}>
        <span className={styles.still}>
          <Film size={22} />
          {coverUrl && (
            <img
              src={mediaSrc(coverUrl)}
              className={styles.cover}
              style={{ height: `${100 * zoom}%`, top: `${HEADS_AT * (1 - zoom)}%` }}
              alt=""
              draggable={false}
            />
          )}
          {sourceUrl && <VideoStill src={sourceUrl} at={TELLING_SHARE * (durationSeconds ?? 0)} />}
          {durationSeconds ? <span className={styles.length}>{clockText(durationSeconds)}</span> : null}
          {isDraft && <span className={classes(styles.length, styles.draft)}>{AUTO_DRAFT.mark}</span>}
          <JobBar projectId={id} />
        </span>
        <strong title={name}>{name}</strong>
        <JobLine projectId={id}>
          {[
            clipCount > 0 ? PROJECT.clips(clipCount) : PROJECT.noClips,
            exportedCount > 0 && PROJECT.exported(exportedCount),
            dateText(updatedAt, new Date()),
            ...tags.map((tag) => `#${tag}`),
          ]
            .filter(Boolean)
            .join(' · ')}
        </JobLine>
      </button>
      <IconButton
        ref={button}
        className={styles.more}
        icon={<Ellipsis size={17} />}
        label={PROJECT.more(name)}
        aria-expanded={menu}
        onClick={() => (menu ? close() : setMenu(true))}
      />
      {menu && (
        <Popover anchor={button} label={PROJECT.more(name)} onClose={close}>
          <TagEditor tags={tags} onChange={(next) => void list.setProjectTagsNow(id, next)} />
          {clipCount > 0 && <MenuItem onClick={onPick}>{PROJECT.pick}</MenuItem>}
          <RemoveItem id={id} list={list} />
        </Popover>
      )}
    </li>
  );
}

function useJobs(projectId: string) {
  const rows = useStore(jobs, (state) => state.rows);
  const held = useStore(jobs, (state) => state.held[projectId]);
  // Work that ended while its project was open needs no mention.
  const own = rows.filter((row) => row.projectId === projectId && !(row.seen && row.endedAt !== null));
  const running = own.find((row) => row.state === 'running');
  const now = useNow(1000, running !== undefined);
  return { own, held: held ?? [], running, now };
}

const NO_PREPARATION = createStore<Pick<PreparationState, 'model'>>({ model: null });

/** Download progress of the speech model that the project waits for. */
function useModelPercent(projectId: string): number | null {
  return useStore(knownPreparation(projectId) ?? NO_PREPARATION, ({ model }) =>
    model === null ? null : runningPercent((100 * model.done) / model.of),
  );
}

function JobLine({ projectId, children }: { projectId: string; children: string }) {
  const { own, held, now } = useJobs(projectId);
  const model = useModelPercent(projectId);
  const line =
    model === null
      ? projectJobLine(own, projectId, held, now)
      : ({ text: PROJECT.model(model), state: 'running' } as const);
  return <small className={line ? styles[line.state] : undefined}>{line?.text ?? children}</small>;
}

function JobBar({ projectId }: { projectId: string }) {
  const { running, now } = useJobs(projectId);
  if (!running) return null;
  const percent = running.kind === 'transcribe' ? heardPercent(running, now) : (running.percent ?? 0);
  return <span className={styles.bar} style={{ transform: `scaleX(${percent / 100})` }} />;
}

function RemoveItem({ id, list }: { id: string; list: List }) {
  const isArmed = useStore(list, (state) => state.armed === id);
  return (
    <div className={classes(isArmed && styles.armed)}>
      <MenuItem onClick={() => void list.removeProjectWithSources(id)}>
        {isArmed ? PROJECT.removeArmed : PROJECT.remove}
      </MenuItem>
    </div>
  );
}

function TagEditor({ tags, onChange }: { tags: readonly string[]; onChange: (tags: string[]) => void }) {
  const [text, setText] = useState('');
  const tag = text.trim().replace(/^#/, '');
  const isWrong = tag !== '' && !isTag(tag);
  const isFull = tags.length >= MAX_TAGS;
  const add = (event: FormEvent) => {
    event.preventDefault();
    if (!tag || isWrong || isFull) return;
    onChange([...new Set([...tags, tag])]);
    setText('');
  };
  return (
    <form className={styles.tags} onSubmit={add}>
      {tags.map((each) => (
        <button
          key={each}
          type="button"
          name="remove-tag"
          title={PROJECT.removeTag(each)}
          aria-label={PROJECT.removeTag(each)}
          onClick={() => onChange(tags.filter((other) => other !== each))}
        >
          #{each}
          <X size={12} />
        </button>
      ))}
      {isFull ? (
        <small>{PROJECT.tagsFull}</small>
      ) : (
        <TextField
          label={PROJECT.addTag}
          placeholder={PROJECT.addTag}
          value={text}
          wrong={isWrong}
          title={isWrong ? PROJECT.badTag : undefined}
          onChange={setText}
        />
      )}
    </form>
  );
}
