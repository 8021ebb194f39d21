import { ArrowLeft } from 'lucide-react';
import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { captionKey } from '#church/photo-stage/plan/photo-content.ts';
import { takesTyping } from '#ui/editor/controls/keys.ts';
import { useChurch } from '#ui/features/church-home/church-store.ts';
import frame from '#ui/features/church-thumbs/editor/editor.module.css';
import { Button, IconButton } from '#ui/kit/controls/button.tsx';
import { classes } from '#ui/kit/controls/classes.ts';
import { Tabs } from '#ui/kit/controls/panel.tsx';
import { useFileDrop } from '#ui/kit/pointer/use-file-drop.ts';
import { isPopupOpen } from '#ui/kit/popups/popup-keys.ts';
import { useStore } from '#ui/kit/state/store.ts';
import { go, placeNow } from '#ui/places/place.ts';
import { droppedPaths } from '../flow/files-in.ts';
import { createPlayer, type Player } from '../flow/player.ts';
import { arrangementOf } from '../flow/state.ts';
import { handed, type Work } from '../flow/work.ts';
import { WORK } from '../ko-photo.ts';
import { MusicTab, ShotTab, TextsTab } from './content-tabs.tsx';
import { JobProgress, jobTitle, NoticeBox } from './job-views.tsx';
import { LookTab } from './look-tab.tsx';
import { Preview } from './preview.tsx';
import { Strip } from './strip.tsx';
import styles from './work.module.css';

const VIEWS = { look: LookTab, texts: TextsTab, shot: ShotTab, music: MusicTab };
type TabName = keyof typeof VIEWS;
const TABS = (Object.keys(VIEWS) as TabName[]).map((value) => ({ value, label: WORK.tabs[value] }));

function Head({ work }: { work: Work }) {
  const title = useStore(work.store, ({ content }) => content.title.trim());
  const { shown } = useStore(work.store, arrangementOf);
  const clips = shown.filter(({ look }) => look.video).length;
  const job = useStore(work.store, (state) => state.job);
  const off = shown.length === 0 ? WORK.empty : job && jobTitle(job);
  return (
    <header className={frame.head}>
      <IconButton
        label={WORK.back}
        icon={<ArrowLeft size={17} />}
        onClick={() => go({ screen: 'photoVideo' })}
      />
      <strong>{title || WORK.unnamed}</strong>
      <span className={styles.count}>{WORK.count(shown.length - clips, clips)}</span>
      <Button kind="main" off={off} onClick={work.save}>
        {WORK.save}
      </Button>
    </header>
  );
}

/** The space bar plays and pauses, except in text fields and on buttons focused by keyboard. */
function useSpaceBar(player: Player): void {
  useEffect(() => {
    let isByKeys = false;
    const stop = new AbortController();
    const onKey = (event: KeyboardEvent) => {
      isByKeys ||= event.key === 'Tab';
      if (event.code !== 'Space' || takesTyping(event.target) || isPopupOpen()) return;
      if (isByKeys && event.target instanceof HTMLButtonElement) return;
      event.preventDefault();
      if (!event.repeat) player.toggle();
    };
    const onPointer = () => {
      isByKeys = false;
    };
    window.addEventListener('keydown', onKey, stop);
    window.addEventListener('pointerdown', onPointer, stop);
    return () => stop.abort();
  }, [player]);
}

export function WorkScreen() {
  const [work] = useState(handed.work!);
  const [player] = useState(() => createPlayer(work));
  const [tab, setTab] = useState<TabName>('look');
  const notice = useStore(work.store, (state) => state.notice);
  const job = useStore(work.store, (state) => state.job);
  const churchName = useChurch().church?.name ?? '';
  const isOver = useFileDrop(async (files) => isPopupOpen() || work.add(await droppedPaths(files)));
  useSpaceBar(player);
  useEffect(() => work.offerChurch(churchName), [work, churchName]);
  useEffect(() => {
    // Development builds mount every view twice, so the work is closed only when the screen was really left.
    return () => void (placeNow().screen !== 'photo-work' && work.close());
  }, [work]);

  function pickShot(id: string): void {
    work.pick(id);
    setTab('shot');
    player.showMedia(id);
  }

  function goToField(key: string): void {
    const cell = work.store.get().content.media.find(({ id }) => captionKey(id) === key);
    const { t } = player.store.get();
    flushSync(() => (cell ? pickShot(cell.id) : setTab('texts')));
    document.getElementsByName(key)[0]?.focus();
    // A text may appear in several scenes, so the preview stays at the one that was clicked.
    player.seek(t);
  }

  const View = VIEWS[tab];
  return (
    <div className={classes(frame.screen, styles.screen)}>
      <Head work={work} />
      <main className={styles.work} data-over={isOver || undefined}>
        {notice && <NoticeBox notice={notice} onClose={() => work.tell(null)} />}
        {job && (
          <section className={styles.job} aria-label={jobTitle(job)}>
            <strong>{jobTitle(job)}</strong>
            <JobProgress job={job} onStop={work.stop} />
          </section>
        )}
        <Preview work={work} player={player} onText={goToField} />
        <Strip work={work} onPick={pickShot} />
      </main>
      <aside className={frame.side}>
        <Tabs label={WORK.tools} value={tab} tabs={TABS} toEnds onChange={setTab} />
        <div key={tab} role="tabpanel" aria-label={WORK.tabs[tab]}>
          <View work={work} player={player} />
        </div>
      </aside>
    </div>
  );
}
