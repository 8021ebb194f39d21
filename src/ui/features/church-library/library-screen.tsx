import { LibraryBig, RefreshCw, Upload } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { LibraryRequests, LibraryRow } from '#church/library/requests.ts';
import { refreshAuth } from '#ui/account/auth-store.ts';
import { churchReasonText } from '#ui/features/church-home/ko-church.ts';
import { ScreenHead } from '#ui/features/church-home/screen-head.tsx';
import { ServerLine, useServerLack } from '#ui/features/church-home/server-line.tsx';
import { answered, church } from '#ui/features/church-thumbs/core-calls.ts';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { choicesOf, Segmented, Select } from '#ui/kit/controls/fields.tsx';
import { PanelState } from '#ui/kit/controls/panel.tsx';
import { useStore } from '#ui/kit/state/store.ts';
import { JobLine } from './job-line.tsx';
import { SEASONS, SHELF, SLOTS, UPLOAD } from './ko-library.ts';
import styles from './library.module.css';
import { libraryJob } from './library-job.ts';
import { UploadDialog } from './upload-dialog.tsx';
import { VideoCard } from './video-card.tsx';

type Listed = ReturnType<LibraryRequests['church:library-list']>;
type Filter = { [Field in 'season' | 'slot']: LibraryRow[Field] | 'all' };

const EVERYTHING: Filter = { season: 'all', slot: 'all' };
const SEASON_CHOICES = choicesOf({ all: SHELF.allSeasons, ...SEASONS });
const SLOT_CHOICES = choicesOf({ all: SHELF.allSlots, ...SLOTS });

/** Loads the list when the user is signed in, and again after an upload. Returns null until then. */
function useList(canAsk: boolean) {
  const [listed, setListed] = useState<Listed | null>(null);
  const [reloads, setReloads] = useState(0);
  const uploads = useStore(libraryJob, (job) => job.uploads);
  // biome-ignore lint/correctness/useExhaustiveDependencies: both counts ask for a new reading
  useEffect(() => {
    if (!canAsk) return setListed(null);
    let isCurrent = true;
    void answered(church().libraryList()).then((answer) => {
      if (isCurrent) setListed(answer);
      if (!answer.ok) void refreshAuth();
    });
    return () => {
      isCurrent = false;
    };
  }, [canAsk, reloads, uploads]);
  return {
    listed,
    reload() {
      setListed(null);
      setReloads(reloads + 1);
    },
    notePublished: (id: string, published: boolean) =>
      setListed((now) =>
        now?.ok
          ? { ...now, items: now.items.map((row) => (row.id === id ? { ...row, published } : row)) }
          : now,
      ),
  };
}

export function LibraryScreen() {
  const lack = useServerLack();
  const { listed, reload, notePublished } = useList(lack === null);
  const [filter, setFilter] = useState(EVERYTHING);
  const [isUploadOpen, setUploadOpen] = useState(false);
  const isBusy = useStore(libraryJob, (job) => job.title !== null);
  const { admin = false, items = [] } = listed?.ok ? listed : {};
  const rows = items.filter(
    ({ season, slot }) => ['all', season].includes(filter.season) && ['all', slot].includes(filter.slot),
  );
  const sign = <LibraryBig size={28} />;
  return (
    <div className={styles.screen}>
      <ScreenHead title={SHELF.title} hint={SHELF.hint}>
        {admin && (
          <Button
            kind="main"
            size="large"
            icon={<Upload size={16} />}
            off={isBusy && SHELF.busy}
            onClick={() => setUploadOpen(true)}
          >
            {UPLOAD.title}
          </Button>
        )}
      </ScreenHead>
      <ServerLine what={SHELF.title} />
      {!lack && (
        <div className={styles.filters}>
          <Segmented
            label={SHELF.season}
            value={filter.season}
            choices={SEASON_CHOICES}
            onChange={(season) => setFilter({ ...filter, season })}
          />
          <Select
            label={SHELF.slot}
            value={filter.slot}
            choices={SLOT_CHOICES}
            onChange={(slot) => setFilter({ ...filter, slot })}
          />
          <IconButton label={SHELF.reload} icon={<RefreshCw size={15} />} onClick={reload} />
        </div>
      )}
      {!lack && !listed && <PanelState kind="loading" title={SHELF.loading} />}
      {listed?.ok === false && (
        <PanelState
          kind="failed"
          title={churchReasonText(listed.reason ?? 'unreachable')}
          action={{ label: SHELF.retry, onClick: reload }}
        />
      )}
      {listed?.ok && items.length === 0 && (
        <PanelState kind="empty" icon={sign} title={SHELF.empty} text={SHELF.emptyHint} />
      )}
      {items.length > 0 && rows.length === 0 && (
        <PanelState
          kind="empty"
          icon={sign}
          title={SHELF.noMatch}
          action={{ label: SHELF.showAll, onClick: () => setFilter(EVERYTHING) }}
        />
      )}
      <ul className={styles.videos}>
        {rows.map((row) => (
          <VideoCard
            key={row.id}
            row={row}
            onPublished={admin ? (published) => notePublished(row.id, published) : undefined}
          />
        ))}
      </ul>
      <JobLine />
      {isUploadOpen && <UploadDialog onClose={() => setUploadOpen(false)} />}
    </div>
  );
}
