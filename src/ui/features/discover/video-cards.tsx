/*
 * Draws videos as cards with a picture, a line of facts and a bookmark button, and builds the
 * saved list from the same cards. Cards read whether a video is saved from the store of the Saved
 * object they are given, so a change there reaches each of them. The saved list adds an editable
 * note to each card and moves the keyboard focus after a removal. Pictures are requested one at a
 * time through the bridge as cards come into view.
 */
import { ArrowUpRight, Bookmark, ImageOff } from 'lucide-react';
import { type ReactNode, useEffect, useState } from 'react';
import { SAVED_NOTE_MAX } from '#channel/discover/discover-request.ts';
import type { VideoRow } from '#channel/discover/found-records.ts';
import type { SavedVideo } from '#channel/discover/requests.ts';
import { clockText } from '#shared/time-text.ts';
import { useInView } from '#ui/features/export-library/use-in-view.ts';
import { dateText } from '#ui/features/home/home-lines.ts';
import { IconButton } from '#ui/kit/controls/button.tsx';
import { TextField } from '#ui/kit/controls/fields.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { countText } from '#ui/kit/words/count-text.ts';
import styles from './discover.module.css';
import { DISCOVER } from './ko-discover.ts';
import type { Saved } from './use-saved.ts';

/**
 * Empty parts drop out together with their separator. Views are compared with null and not tested
 * for truth, so a count of 0 still gets its text.
 */
export const videoFacts = ({ channelTitle, publishedAt, views }: Omit<VideoRow, 'id' | 'title'>) =>
  [channelTitle, dateText(publishedAt, new Date()), views !== null && DISCOVER.views(countText(views))]
    .filter(Boolean)
    .join(' · ');

/** Loads its picture only when it is visible. */
function VideoThumbCell({ video: { id, seconds } }: { video: VideoRow }) {
  const [ref, isSeen] = useInView<HTMLSpanElement>();
  // Undefined means no answer yet, false means the picture couldn't be loaded, and a string is its
  // address. Only undefined lets the effect ask, so a failure shows the icon and isn't requested
  // again.
  const [url, setUrl] = useState<string | false>();
  useEffect(() => {
    if (!isSeen || url !== undefined) return;
    qxDesktop!.shorts.discover.thumb({ id }).then(
      (answer) => setUrl(answer.ok && answer.url),
      () => setUrl(false),
    );
  }, [isSeen, id, url]);
  return (
    <span ref={ref} className={styles.thumb} data-disc-thumb={id}>
      {url ? <img src={url} alt="" /> : url === false && <ImageOff size={20} />}
      {seconds !== undefined && (
        <b role="img" aria-label={DISCOVER.length(clockText(seconds))} data-disc-len>
          {clockText(seconds)}
        </b>
      )}
      <span aria-hidden>
        <ArrowUpRight size={16} />
        {DISCOVER.open}
      </span>
    </span>
  );
}

interface SaveProps {
  video: VideoRow;
  saved: Saved;
  /**
   * The caller supplies the action because the saved list has to move the focus after a removal.
   */
  onToggle(): unknown;
}

export function SaveButton({ video, saved, onToggle }: SaveProps) {
  const isSaved = useStore(
    saved.store,
    ({ list }) => !!list?.ok && list.items.some(({ id }) => id === video.id),
  );
  return (
    <IconButton
      icon={<Bookmark size={16} className={isSaved ? styles.saved : undefined} />}
      label={(isSaved ? DISCOVER.unsave : DISCOVER.save)(video.title)}
      onClick={onToggle}
    />
  );
}

export function VideoCard({ children, ...props }: SaveProps & { children?: ReactNode }) {
  const { video, saved } = props;
  return (
    <li className={styles.card}>
      <button
        type="button"
        title={DISCOVER.openHint}
        data-disc-open={video.id}
        onClick={() => saved.open(video.id)}
      >
        <VideoThumbCell video={video} />
        <strong>{video.title}</strong>
      </button>
      <div>
        <span className="figures">{videoFacts(video)}</span>
        <SaveButton {...props} />
      </div>
      {children}
    </li>
  );
}

function SavedNote({ video, saved }: { video: SavedVideo; saved: Saved }) {
  // Null means the field shows the stored note. A string is text typed since then, which stays in
  // the field when saving fails.
  const [draft, setDraft] = useState<string | null>(null);
  // Runs on blur and on Enter, except for an Enter that only confirms composed input such as
  // Korean. An unchanged draft is dropped without a request. After a save the draft is cleared
  // only if it is still the text that was sent: if "ab" is being saved and the user types "abc",
  // "abc" stays.
  const save = async () => {
    if (draft !== null && (draft === video.note || (await saved.saveNote(video.id, draft))))
      setDraft((now) => (now === draft ? null : now));
  };
  return (
    <TextField
      label={DISCOVER.note}
      placeholder={DISCOVER.note}
      maxLength={SAVED_NOTE_MAX}
      value={draft ?? video.note}
      onChange={setDraft}
      onBlur={save}
      onKeyDown={(event) => event.key === 'Enter' && !event.nativeEvent.isComposing && save()}
    />
  );
}

export function SavedVideos({ saved }: { saved: Saved }) {
  const list = useStore(saved.store, (state) => state.list);
  if (!list) return <PanelState kind="loading" title={DISCOVER.savedLoading} />;
  if (!list.ok) {
    const action = { label: DISCOVER.retry, onClick: saved.read };
    return <PanelState kind="failed" title={DISCOVER.savedUnreadable} action={action} />;
  }
  // A corrupt list still counts as ok, so it needs its own check before the empty one.
  if (list.corrupt) return <PanelState kind="failed" title={DISCOVER.savedBroken} />;
  const { items } = list;
  if (items.length === 0) {
    const icon = <Bookmark size={22} />;
    return <PanelState kind="empty" icon={icon} title={DISCOVER.savedEmpty} text={DISCOVER.savedEmptyNext} />;
  }
  const unsaveWithFocus = async (video: SavedVideo, index: number) => {
    // Picked before the removal, while the positions still hold. With three rows, removing index 2
    // finds nothing at 3 and falls back to index 1.
    const neighbour = items[index + 1] ?? items[index - 1];
    if (!(await saved.toggleSaved(video, video.seenAt ?? video.savedAt))) return;
    // The pressed button disappears with its card, which would lose the keyboard focus. It goes to
    // the neighbour's open button, or to the selected tab when no card is left.
    const next = neighbour ? `[data-disc-open="${neighbour.id}"]` : 'main [role="tab"][aria-selected="true"]';
    document.querySelector<HTMLElement>(next)?.focus({ preventScroll: true });
  };
  return (
    <ul className={styles.cards}>
      {items.map((video, index) => (
        <VideoCard
          key={video.id}
          video={video.expired ? { ...video, title: DISCOVER.expired } : video}
          saved={saved}
          onToggle={() => unsaveWithFocus(video, index)}
        >
          <SavedNote video={video} saved={saved} />
        </VideoCard>
      ))}
    </ul>
  );
}
