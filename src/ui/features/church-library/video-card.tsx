import { Download, Play } from 'lucide-react';
import { useState } from 'react';
import type { LibraryRow } from '#church/library/requests.ts';
import { mediaSrc } from '#shared/media-src.ts';
import { clockText } from '#shared/time-text.ts';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import { Button } from '#ui/kit/controls/button.tsx';
import { Switch } from '#ui/kit/controls/fields.tsx';
import { Spinner } from '#ui/kit/controls/progress.tsx';
import { FilmDialog } from '#ui/kit/films/film-dialog.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { sizeText } from '#ui/kit/words/size-text.ts';
import { CardDialog } from './card-dialog.tsx';
import { ASPECTS, SEASONS, SHELF, SLOTS } from './ko-library.ts';
import styles from './library.module.css';
import { downloadVideo, libraryJob } from './library-job.ts';

const tellFailure = (text: string) => libraryJob.set({ outcome: { text, failed: true } });

function Preview({ row: { id, title, thumb, durationS } }: { row: LibraryRow }) {
  const [isFetching, setFetching] = useState(false);
  const [url, setUrl] = useState<string | null>(null);
  const play = async () => {
    setFetching(true);
    const answer = await answered(church().libraryPreview({ id }));
    setFetching(false);
    if (answer.ok) setUrl(answer.url);
    else tellFailure(SHELF.previewFailed);
  };
  return (
    <>
      <button type="button" className={styles.picture} aria-label={SHELF.preview(title)} onClick={play}>
        {thumb && <img src={mediaSrc(thumb)} alt="" loading="lazy" decoding="async" draggable={false} />}
        <span className={styles.play}>
          {isFetching ? <Spinner /> : <Play size={18} fill="currentColor" />}
        </span>
        <span className={styles.length}>{clockText(durationS)}</span>
      </button>
      {url && <FilmDialog title={SHELF.preview(title)} url={url} onClose={() => setUrl(null)} />}
    </>
  );
}

interface VideoCardProps {
  row: LibraryRow;
  /** Given only for administrators. */
  onPublished?(published: boolean): void;
}

function AdminLine({ row, onPublished }: Required<VideoCardProps>) {
  const { id, title, published = true, downloads = 0, hasOriginal } = row;
  const [isSending, setSending] = useState(false);
  const show = async (wanted: boolean) => {
    setSending(true);
    const { ok } = await answered(church().libraryShow({ id, published: wanted }));
    setSending(false);
    if (ok) onPublished(wanted);
    else tellFailure(SHELF.publishFailed);
  };
  return (
    <div className={styles.admin}>
      <span>
        {[SHELF.downloads(downloads), hasOriginal && SHELF.hasOriginal].filter(Boolean).join(' · ')}
      </span>
      {published ? SHELF.published : SHELF.hidden}
      <Switch label={SHELF.publish(title)} on={published} disabled={isSending} onToggle={show} />
    </div>
  );
}

export function VideoCard({ row, onPublished }: VideoCardProps) {
  const { id, title, season, slot, aspect, sizeBytes } = row;
  const off = useStore(libraryJob, (job) => job.title !== null) && SHELF.busy;
  const [isNaming, setNaming] = useState(false);
  return (
    <li className={styles.card} aria-label={title} data-hidden={row.published === false || undefined}>
      <Preview row={row} />
      <div>
        <strong title={title}>{title}</strong>
        <span className={styles.facts}>
          {[SEASONS[season], SLOTS[slot], ASPECTS[aspect], sizeText(sizeBytes)].join(' · ')}
        </span>
      </div>
      <div className={styles.actions}>
        <Button
          icon={<Download size={15} />}
          off={off}
          onClick={() => downloadVideo(title, { id, kind: 'plain' })}
        >
          {SHELF.plain}
        </Button>
        <Button off={off} onClick={() => setNaming(true)}>
          {SHELF.named}
        </Button>
      </div>
      {onPublished && <AdminLine row={row} onPublished={onPublished} />}
      {isNaming && <CardDialog row={row} onClose={() => setNaming(false)} />}
    </li>
  );
}
