/*
 * Renders the library's list entries: a group shows a clip's latest film as a row and folds its
 * older versions behind a button. Rows hold no list state; they report picking, playing and
 * opening details through the actions object and send file work to the library. The state chip,
 * file buttons and state icons are exported so that the detail view treats a file's state in the
 * same way. Thumbnails are fetched row by row, once a row has rested in view.
 */
import {
  ChevronDown,
  EyeOff,
  FileX,
  FolderOpen,
  HardDrive,
  Info,
  Layers,
  Play,
  Scissors,
} from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import type { PostStatus } from '#channel/publish/rules/publish-seen.ts';
import type { LibraryItem } from '#exports/library/requests.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { clockText } from '#shared/time-text.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { PostStatusChip } from '#ui/features/posts/post-status.tsx';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { Check } from '#ui/kit/controls/form.tsx';
import { Chip } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { go } from '#ui/places/place.ts';
import { Slot } from '#ui/places/placed.tsx';
import { LIBRARY } from './ko-export-library.ts';
import styles from './library.module.css';
import { projectLabel } from './library-list.ts';
import { useInView } from './use-in-view.ts';
import type { Library } from './use-library.ts';

/** Milliseconds a row must stay in view before its picture is loaded. */
const REST_MS = 100;

/**
 * Looked up directly by fileState, so a new state needs an icon here or the thumbnail has no
 * component to render.
 */
export const STATE_ICONS = { ok: Play, gone: FileX, unmounted: HardDrive, overwritten: Layers };

/**
 * What the screen hands to its rows. It is rebuilt on each render of the screen, so picks and post
 * states reach the rows as plain props.
 */
export interface RowActions {
  library: Library;
  picked: ReadonlySet<string>;
  statusOf(item: LibraryItem): PostStatus;
  /** Whether the clip was changed after the film was made. */
  isOutdated(item: LibraryItem): boolean;
  onPick(item: LibraryItem, isPicked: boolean): void;
  onPlay(item: LibraryItem): void;
  onInfo(item: LibraryItem): void;
}

export function FilmGroup({
  versions,
  actions,
}: {
  /**
   * The tuple type rules out an empty group. The first entry is taken as the latest, so callers
   * must put it there.
   */
  versions: [LibraryItem, ...LibraryItem[]];
  actions: RowActions;
}) {
  // Older versions with the latest film's digest are skipped below, as they are the same content.
  // Of the rest, the first with a real post status wins: for statuses none, scheduled, posted it
  // is the scheduled one. The row shows it only while folded, because an open group's older rows
  // carry their own chips.
  const [latest, ...older] = versions;
  const [isOpen, setOpen] = useState(false);
  // A scheduled post keeps the film that it was given, although there is a newer one.
  const olderPost = older
    .filter(({ digest }) => digest !== latest.digest)
    .map(actions.statusOf)
    .find(({ kind }) => kind !== 'none' && kind !== 'loading');
  return (
    <li className={styles.group}>
      <FilmRow item={latest} actions={actions} olderPost={isOpen ? undefined : olderPost}>
        {older.length > 0 && (
          <Button
            kind="quiet"
            className={styles.fold}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            {LIBRARY.older(older.length)}
            <ChevronDown size={14} />
          </Button>
        )}
      </FilmRow>
      {isOpen && older.map((item) => <FilmRow key={item.id} item={item} actions={actions} />)}
    </li>
  );
}

function FilmRow({
  item,
  actions,
  olderPost,
  children,
}: {
  item: LibraryItem;
  actions: RowActions;
  olderPost?: PostStatus;
  children?: ReactNode;
}) {
  const { id, title, fileState, latest, durationSeconds } = item;
  const { library } = actions;
  // Falsy entries are filtered out before joining, so no stray separator appears. An older version
  // leaves out the project label, which its group's latest row already shows, and the version
  // number appears only when the clip has more than one.
  const facts = [
    latest && projectLabel(item),
    item.versions > 1 && LIBRARY.version(item.version),
    dateText(item.doneAt, new Date()),
    durationSeconds && clockText(durationSeconds),
    sizeText(item.size),
  ];
  return (
    <div className={styles.row} title={title} data-state={fileState} data-older={!latest || undefined}>
      <Check checked={actions.picked.has(id)} onChange={(isPicked) => actions.onPick(item, isPicked)}>
        <span className={styles.spoken}>{LIBRARY.pick(title)}</span>
      </Check>
      <Thumb item={item} onPlay={() => actions.onPlay(item)} />
      <div className={styles.about}>
        <strong>{title}</strong>
        <span className="figures">{facts.filter(Boolean).join(' · ')}</span>
        <StateChip item={item} />
        {latest && actions.isOutdated(item) && <Chip tone="warn">{LIBRARY.outdated}</Chip>}
        <PostStatusChip status={actions.statusOf(item)} />
        {olderPost && <PostStatusChip status={{ ...olderPost, text: LIBRARY.olderPost(olderPost.text) }} />}
      </div>
      <div className={styles.tools}>
        {children}
        <Slot name="export-row" props={{ item }} />
        {isLost(item) && <Button onClick={() => library.relink(item)}>{LIBRARY.relink}</Button>}
        <FileTools item={item} library={library} />
        <IconButton
          icon={<Info size={16} />}
          label={LIBRARY.info(title)}
          data-lib-info={id}
          onClick={() => actions.onInfo(item)}
        />
      </div>
    </div>
  );
}

/**
 * One item with several versions is enough to switch the label for the whole selection.
 */
export const hideLabel = (items: readonly LibraryItem[]) =>
  items.some(({ versions }) => versions > 1) ? LIBRARY.hideAll : LIBRARY.hide;

/**
 * An overwritten file is not counted as lost, so it gets no relink button.
 */
export const isLost = ({ fileState }: LibraryItem) => fileState === 'gone' || fileState === 'unmounted';

export function StateChip({ item: { fileState, differs } }: { item: LibraryItem }) {
  // A file that is present gets a chip only if it differs; otherwise this renders nothing. For the
  // other states, overwritten takes the neutral tone and the lost ones take the warning tone.
  if (fileState === 'ok') return differs && <Chip tone="warn">{LIBRARY.differs}</Chip>;
  return <Chip tone={fileState === 'overwritten' ? undefined : 'warn'}>{LIBRARY.states[fileState]}</Chip>;
}

export function FileTools({
  item,
  library,
  withNames,
}: {
  item: LibraryItem;
  library: Library;
  withNames?: true;
}) {
  const { fileState, projectId, clipId } = item;
  // The selector returns a boolean, which is false both for an item without a project and for one
  // whose project is no longer in the list.
  const hasProject = useStore(
    library.store,
    ({ projectIds }) => projectId !== null && projectIds.has(projectId),
  );
  // Each off value is either false or the text that says why the tool can't be used. For a project
  // that was deleted, hasProject is false and projectId is set, so the text is projectGone; with a
  // null projectId it is noProject.
  const tools = [
    {
      label: LIBRARY.reveal,
      Icon: FolderOpen,
      off: fileState !== 'ok' && LIBRARY.states[fileState],
      run: () => library.reveal(item),
    },
    {
      label: LIBRARY.openProject,
      Icon: Scissors,
      off: !hasProject && (projectId ? LIBRARY.projectGone : LIBRARY.noProject),
      // The assertion on projectId relies on off: the button is enabled only when hasProject is
      // true, which requires a projectId that isn't null.
      run: () => go({ screen: 'editor', projectId: projectId!, clipId: clipId ?? undefined }),
    },
    { label: hideLabel([item]), Icon: EyeOff, run: () => library.hide([item]) },
  ];
  return tools.map(({ label, Icon, off, run }) =>
    withNames ? (
      <Button key={label} icon={<Icon size={16} />} off={off} onClick={run}>
        {label}
      </Button>
    ) : (
      <IconButton key={label} icon={<Icon size={16} />} label={label} off={off} onClick={run} />
    ),
  );
}

/** Loads its picture only when it is visible. */
function Thumb({ item, onPlay }: { item: LibraryItem; onPlay: () => void }) {
  const { id, title, fileState, url: film } = item;
  const [ref, isSeen] = useInView<HTMLButtonElement>();
  const [thumb, setThumb] = useState<{ film: string; url: string } | null>(null);
  // A picture counts only for the film it was fetched for. When the item's url changes, the old
  // picture stops matching at once and the effect below asks for a new one.
  const url = thumb?.film === film ? thumb.url : null;
  useEffect(() => {
    // Having url among the conditions stops a second request once the picture is there. A failed
    // request stores nothing, so the next try comes when the row leaves the view and returns.
    if (!isSeen || !film || url) return;
    const ask = () =>
      qxDesktop!.shorts.library
        .thumb({ id })
        .then((answer) => answer.ok && setThumb({ film, url: answer.url }))
        .catch(() => {});
    // Leaving the view within 100 ms clears the timer, so scrolling quickly past rows sends no
    // requests for them.
    const timer = setTimeout(ask, REST_MS);
    return () => clearTimeout(timer);
  }, [isSeen, id, film, url]);
  const Icon = STATE_ICONS[fileState];
  return (
    <button
      ref={ref}
      type="button"
      className={styles.thumb}
      aria-label={LIBRARY.play(title)}
      disabled={!film}
      onClick={onPlay}
    >
      {url && <img src={mediaSrc(url)} alt="" />}
      <Icon size={18} />
    </button>
  );
}
